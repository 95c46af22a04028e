// Words that are spelt almost alike.

/** Whether a becomes b by at most `edits` slips: a letter too many, missing or wrong, or two neighbours swapped. */
export function isNear(a: string, b: string, edits: number): boolean {
  return Math.abs(a.length - b.length) <= edits && nearFrom(a, 0, b, 0, edits);
}

function nearFrom(a: string, i: number, b: string, j: number, edits: number): boolean {
  while (i < a.length && a[i] === b[j]) {
    i += 1;
    j += 1;
  }
  const left = Math.max(a.length - i, b.length - j);
  if (left <= edits) return true;
  if (!edits) return false;
  return (
    nearFrom(a, i + 1, b, j + 1, edits - 1) ||
    nearFrom(a, i + 1, b, j, edits - 1) ||
    nearFrom(a, i, b, j + 1, edits - 1) ||
    (i + 1 < a.length && a[i] === b[j + 1] && a[i + 1] === b[j] && nearFrom(a, i + 2, b, j + 2, edits - 1))
  );
}
