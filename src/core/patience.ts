/**
 * A signal for `fetch` that ends a request, its answer's body included, once it has taken this long. Nobody else would: a
 * phone that walked out of reach can wait for minutes.
 */
export function giveUpAfter(ms: number): AbortSignal {
  const limit = new AbortController();
  setTimeout(() => limit.abort(new Error("no answer in time")), ms);
  return limit.signal;
}
