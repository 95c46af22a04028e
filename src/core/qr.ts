// A short text as a QR code, to be read from a screen: bytes, with the least error correction, in one block.

/** Codewords of text and of correction, by version from 1 on. */
const SIZES = [
  [19, 7],
  [34, 10],
  [55, 15],
  [80, 20],
  [108, 26],
] as const;

/** Which squares each mask turns over. */
const MASKS: readonly ((x: number, y: number) => number)[] = [
  (x, y) => (x + y) % 2,
  (_, y) => y % 2,
  (x) => x % 3,
  (x, y) => (x + y) % 3,
  (x, y) => (Math.floor(x / 3) + Math.floor(y / 2)) % 2,
  (x, y) => ((x * y) % 2) + ((x * y) % 3),
  (x, y) => (((x * y) % 2) + ((x * y) % 3)) % 2,
  (x, y) => (((x + y) % 2) + ((x * y) % 3)) % 2,
];

/** Rows of squares, true for a dark one, without the quiet edge; null for a text of more than 106 bytes. */
export function qrCode(text: string): boolean[][] | null {
  const bytes = [...new TextEncoder().encode(text)];
  const version = 1 + SIZES.findIndex(([room]) => bytes.length + 2 <= room);
  if (!version) return null;
  const [room, correction] = SIZES[version - 1]!;
  // Four bits say that these are bytes, eight how many, and four zeros end them.
  const bits = [0, 1, 0, 0, ...[bytes.length, ...bytes].flatMap(bitsOf), 0, 0, 0, 0];
  const words = Array.from({ length: bits.length / 8 }, (_, i) =>
    Number.parseInt(bits.slice(8 * i, 8 * i + 8).join(""), 2),
  );
  for (let pad = 0xec; words.length < room; pad ^= 0xec ^ 0x11) words.push(pad);
  const stream = [...words, ...remainder(words, correction)].flatMap(bitsOf);
  const all = MASKS.map((_, mask) => draw(version, stream, mask));
  return all.reduce((best, one) => (blocksOf(one) < blocksOf(best) ? one : best));
}

const bitsOf = (byte: number) => Array.from({ length: 8 }, (_, i) => (byte >> (7 - i)) & 1);

// ---------------------------------------------------------------- correction

/** Multiplies in the field of 256 elements that the codes reckon in. */
function times(a: number, b: number): number {
  let product = 0;
  for (let i = 7; i >= 0; i--) {
    product = (product << 1) ^ ((product >> 7) * 0x11d);
    product ^= ((b >> i) & 1) * a;
  }
  return product;
}

/** The codewords by which a reader finds what it misread. */
function remainder(words: readonly number[], count: number): number[] {
  let divisor = [1];
  for (let i = 0, root = 1; i < count; i++, root = times(root, 2)) {
    const shifted = [...divisor, 0];
    divisor = shifted.map((factor, at) => factor ^ times(divisor[at - 1] ?? 0, root));
  }
  const rest = Array<number>(count).fill(0);
  for (const word of words) {
    const lead = word ^ rest.shift()!;
    rest.push(0);
    for (const [i, factor] of divisor.slice(1).entries()) rest[i]! ^= times(factor, lead);
  }
  return rest;
}

// ---------------------------------------------------------------- squares

function draw(version: number, stream: readonly number[], mask: number): boolean[][] {
  const size = 17 + 4 * version;
  const squares: (boolean | undefined)[][] = Array.from({ length: size }, () => Array(size).fill(undefined));
  const set = (x: number, y: number, isDark: boolean) => {
    if (x >= 0 && y >= 0 && x < size && y < size) squares[y]![x] = isDark;
  };
  const rings = (x: number, y: number, reach: number, light: readonly number[]) => {
    for (let dy = -reach; dy <= reach; dy++)
      for (let dx = -reach; dx <= reach; dx++)
        set(x + dx, y + dy, !light.includes(Math.max(Math.abs(dx), Math.abs(dy))));
  };
  for (let i = 0; i < size; i++) {
    set(6, i, i % 2 === 0);
    set(i, 6, i % 2 === 0);
  }
  for (const [x, y] of [
    [3, 3],
    [size - 4, 3],
    [3, size - 4],
  ] as const)
    rings(x, y, 4, [2, 4]);
  if (version > 1) rings(size - 7, size - 7, 2, [1]);
  drawFormat(size, mask, set);

  let at = 0;
  for (let right = size - 1; right > 0; right -= right === 8 ? 3 : 2) {
    const isUp = ((right < 6 ? right + 1 : right) - size + 1) % 4 === 0;
    for (let i = 0; i < size; i++) {
      const y = isUp ? size - 1 - i : i;
      for (const x of [right, right - 1]) {
        if (squares[y]![x] !== undefined) continue;
        set(x, y, ((stream[at++] ?? 0) === 1) !== (MASKS[mask]!(x, y) === 0));
      }
    }
  }
  return squares as boolean[][];
}

/** Tells the reader twice how much correction there is, and which mask. */
function drawFormat(size: number, mask: number, set: (x: number, y: number, isDark: boolean) => void): void {
  const told = (1 << 3) | mask;
  let rest = told;
  for (let i = 0; i < 10; i++) rest = (rest << 1) ^ ((rest >> 9) * 0x537);
  const bits = ((told << 10) | rest) ^ 0x5412;
  const bit = (i: number) => ((bits >> i) & 1) === 1;
  for (let i = 0; i < 15; i++) {
    if (i < 8) set(8, i < 6 ? i : i + 1, bit(i));
    else set(i === 8 ? 7 : 14 - i, 8, bit(i));
    if (i < 8) set(size - 1 - i, 8, bit(i));
    else set(8, size - 15 + i, bit(i));
  }
  set(8, size - 8, true);
}

/** Blocks of four equal squares, which are hard to tell apart. */
function blocksOf(squares: readonly (readonly boolean[])[]): number {
  return squares.reduce((sum, row, y) => {
    const below = squares[y + 1];
    if (!below) return sum;
    return (
      sum + row.filter((one, x) => x > 0 && [row[x - 1], below[x], below[x - 1]].every((other) => other === one)).length
    );
  }, 0);
}
