// A list of things to fill in, one under the other.
import { button, h } from "../../../core/elements";
import { toast } from "../../shared/shell";

/** A list and how one of its items is written. */
export interface ListOf<Item> {
  items: Item[]; // changed in place
  add: string; // on the button for a new one
  max: number; // how many there may be
  blank: () => Item;
  fields: (item: Item) => HTMLElement[]; // which write into the item
  onChange?: () => void; // after every change of an item or of the list
}

/** Says that a list is full. */
export function tooMany(max: number): void {
  toast(`That is plenty: ${max} at most.`, { kind: "warn" });
}

/** The items with their fields, and a button for one more. */
export function listEditor<Item>({ items, add, max, blank, fields, onChange }: ListOf<Item>): HTMLElement {
  const boxOf = (item: Item) => {
    const box = h("div", { class: "dm-item jw-stack" }, [
      ...fields(item),
      h("div", { class: "jw-row jw-row-end" }, [
        button(
          "Remove",
          () => {
            items.splice(items.indexOf(item), 1);
            const next = box.nextElementSibling ?? box.previousElementSibling;
            box.remove();
            (next?.querySelector<HTMLElement>("button") ?? more).focus({ preventScroll: true });
            onChange?.();
          },
          "quiet",
        ),
      ]),
    ]);
    return box;
  };
  const list = h("div", null, items.map(boxOf));
  if (onChange) list.addEventListener("input", onChange);
  const more = button(add, () => {
    if (items.length >= max) return tooMany(max);
    const item = blank();
    items.push(item);
    const box = boxOf(item);
    list.append(box);
    box.querySelector<HTMLElement>("input, textarea")?.focus();
    onChange?.();
  });
  return h("div", { class: "jw-stack" }, [list, more]);
}
