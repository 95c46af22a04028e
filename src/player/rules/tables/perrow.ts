/**
 * A reading that is done once a catalogue row. Rows never change, and every repaint builds a sheet from the same ones: what
 * takes long to read from a row's text goes through here. Readers share the answer and change nothing in it.
 */
export function perRow<Row extends object, Value>(read: (row: Row) => Value): (row: Row) => Value {
  const known = new WeakMap<Row, { value: Value }>();
  return (row) => {
    const before = known.get(row);
    if (before) return before.value;
    const value = read(row);
    known.set(row, { value });
    return value;
  };
}
