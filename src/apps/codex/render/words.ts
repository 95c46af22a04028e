// Reading records that may come from anywhere.
import { record as fieldsOf } from "../../../core/board/read";
import { listOf, textOf } from "../fields";

export type Fields = Readonly<Record<string, unknown>>;

/** A list's records that have a name. */
export function namedOf(value: unknown): (Fields & { name: string })[] {
  return listOf(value)
    .map((one) => ({ ...fieldsOf(one), name: textOf(fieldsOf(one).name) }))
    .filter(({ name }) => name);
}
