// Large bodies wait for each other: taken apart, one can fill thirty times its size, and a hundred at once all of the memory.
import { inTurn } from "../disk";

/** Bodies from this size on, in bytes, and how many of them are taken apart at the same time. */
export const LARGE = 65_536;
const AT_ONCE = 3;

/** Records, lists and entries of a body: the fullest character has a few thousand, and its texts and pictures are its size. */
const PARTS_MAX = 100_000;

const [QUOTE, BACKSLASH, COMMA, RECORD, LIST] = [...'"\\,{['].map((letter) => letter.charCodeAt(0));

/** Whether a JSON text would take seconds to take apart, told from its bytes alone. */
export function hasTooManyParts(json: Uint8Array): boolean {
  let [parts, isText] = [0, false];
  for (let at = 0; at < json.length && parts <= PARTS_MAX; at++) {
    const byte = json[at];
    if (byte === QUOTE) isText = !isText;
    else if (isText && byte === BACKSLASH) at++;
    else if (!isText && (byte === COMMA || byte === RECORD || byte === LIST)) parts++;
  }
  return parts > PARTS_MAX;
}

let places = AT_ONCE;
const waiting: (() => void)[] = [];

/** Takes a large body apart, and does what belongs to it. All of it has come: nobody waits for a slow phone. */
export async function whenThereIsRoom<Gain>(work: () => Promise<Gain>): Promise<Gain> {
  if (places > 0) places--;
  else await new Promise<void>((done) => waiting.push(done));
  try {
    return await work();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else places++;
  }
}

const lines = new Map<string, { run: ReturnType<typeof inTurn>; count: number }>();

/** Does this for a device when all is done that it asked for before. So the bodies of one wait only for each other. */
export async function inLineOf<Gain>(device: string, work: () => Promise<Gain>): Promise<Gain> {
  const line = lines.get(device) ?? { run: inTurn(), count: 0 };
  lines.set(device, line);
  line.count++;
  try {
    return await line.run(work);
  } finally {
    if (--line.count === 0) lines.delete(device);
  }
}
