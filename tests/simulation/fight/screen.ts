// As much of a page as the cards of a fight need: elements that hold others, and buttons to press.

export class Piece {
  className = "";
  textContent = "";
  disabled = false;
  parent: Piece | null = null;
  children: Piece[] = [];
  style = { setProperty: () => {} };
  dataset = {};
  private presses: (() => void)[] = [];

  constructor(readonly tag: string) {}

  get classList() {
    return { contains: (name: string) => this.className.split(" ").includes(name) };
  }
  get isConnected(): boolean {
    return this.tag === "body" || this.parent?.isConnected === true;
  }
  append(...added: (Piece | string)[]): void {
    for (const one of added) {
      if (typeof one === "string") continue;
      one.remove();
      one.parent = this;
      this.children.push(one);
    }
  }
  replaceChildren(...next: (Piece | string)[]): void {
    for (const one of this.children) one.parent = null;
    this.children = [];
    this.append(...next);
  }
  remove(): void {
    if (this.parent) this.parent.children = this.parent.children.filter((one) => one !== this);
    this.parent = null;
  }
  contains(other: Piece | null): boolean {
    return other === this || this.children.some((one) => one.contains(other));
  }
  setAttribute(name: string, value: string): void {
    if (name === "class") this.className = value;
  }
  addEventListener(event: string, fn: (event: object) => void): void {
    if (event === "click" && this.tag === "button") this.presses.push(() => fn({ detail: 0 }));
  }
  querySelectorAll(tag: string): Piece[] {
    return this.children.flatMap((one) => [...(one.tag === tag ? [one] : []), ...one.querySelectorAll(tag)]);
  }
  focus(): void {}

  press(): void {
    if (!this.disabled) for (const fn of this.presses) fn();
  }
  /** All words on it. */
  get words(): string {
    return this.children.length ? this.children.map((one) => one.words).join(" ") : this.textContent;
  }
}

/** A page with an empty body. */
export function openScreen() {
  const body = new Piece("body");
  return {
    body,
    activeElement: null,
    createElement: (tag: string) => new Piece(tag),
    getElementById: () => null,
  };
}
