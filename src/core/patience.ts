/**
 * A signal for `fetch` that ends a request, its answer's body included, once it has taken this long. Nobody else would: a
 * phone that walked out of reach can wait for minutes.
 */
export function giveUpAfter(ms: number): AbortSignal {
  const limit = new AbortController();
  setTimeout(() => limit.abort(new Error("no answer in time")), ms);
  return limit.signal;
}

/** Fetches a text that may be long, and gives up once nothing of it has come for `ms`. Null when the server refuses. */
export async function fetchLong(path: string, ms: number): Promise<string | null> {
  const limit = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const wait = () => {
    clearTimeout(timer);
    timer = setTimeout(() => limit.abort(new Error("no answer in time")), ms);
  };
  wait();
  try {
    const answer = await fetch(path, { signal: limit.signal });
    if (!answer.ok) return null;
    const pieces: Uint8Array<ArrayBuffer>[] = [];
    const reader = answer.body?.getReader();
    for (let next = await reader?.read(); next?.value; next = await reader?.read()) {
      pieces.push(next.value);
      wait();
    }
    return await new Blob(pieces).text();
  } finally {
    clearTimeout(timer);
  }
}
