/**
 * A reading that is done once a catalogue row or list. These never change, and every repaint builds a sheet from the same
 * ones: what takes long to read from them goes through here. Readers share the answer and change nothing in it. Whatever
 * else the reading is given must follow from the row.
 */
export function perRow<Row extends object, Value, More extends unknown[]>(
  read: (row: Row, ...more: More) => Value,
): (row: Row, ...more: More) => Value {
  const known = new WeakMap<Row, { value: Value }>();
  return (row, ...more) => {
    const before = known.get(row);
    if (before) return before.value;
    const value = read(row, ...more);
    known.set(row, { value });
    return value;
  };
}
