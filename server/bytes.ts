// Texts on their way to many windows. However slowly those read, they share one copy: a thousand that wait for four megabytes
// each would take four gigabytes.

/** A text from this size on is never copied for a window. */
export const LARGE = 16_384;

/** Makes something when it is first asked for. */
export function once<Value>(make: () => Value): () => Value {
  let made: Value | undefined;
  return () => {
    made ??= make();
    return made;
  };
}

/** Pieces of a text as the body of an answer. */
export function bodyOf(pieces: readonly Buffer[]): BodyInit {
  const size = pieces.reduce((sum, { length }) => sum + length, 0);
  if (size < LARGE) return new Uint8Array(Buffer.concat(pieces));
  let next = 0;
  return new ReadableStream<Uint8Array>({
    pull: (to) => {
      const piece = pieces[next++];
      if (piece) to.enqueue(piece);
      else to.close();
    },
  });
}

/** A text that is kept, with its bytes, which are made for the first window that asks. */
export interface Kept {
  body: string;
  bytes: () => Buffer;
}

export const keptText = (body: string): Kept => ({ body, bytes: once(() => Buffer.from(body)) });
