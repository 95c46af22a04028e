// Large bodies wait for each other: taken apart, one can fill thirty times its size, and a hundred at once all of the memory.

/** Bodies from this size on, in bytes, and how many of them are taken apart at the same time. */
export const LARGE = 65_536;
const AT_ONCE = 3;

let places = AT_ONCE;
const waiting: (() => void)[] = [];
const lines = new Map<string, Promise<unknown>>(); // the last of each device, so that none keeps the others waiting

async function inPlace<Gain>(work: () => Promise<Gain>): Promise<Gain> {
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

/** Does what belongs to a large body, one of a device after the other. Until then nothing of the body is read. */
export async function whenThereIsRoom<Gain>(device: string, work: () => Promise<Gain>): Promise<Gain> {
  const own = (lines.get(device) ?? Promise.resolve()).then(() => inPlace(work));
  const over = own.catch(() => {}); // its own caller hears of it
  lines.set(device, over);
  try {
    return await own;
  } finally {
    if (lines.get(device) === over) lines.delete(device);
  }
}
