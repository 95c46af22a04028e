// A reader of XML documents for records that lie side by side below one root. It hands over one record at a time, so that
// the memory it takes does not grow with the file. Declarations are skipped: it expands no entities of a document's own
// and loads nothing.

export interface XmlElement {
  name: string; // as written
  attributes: ReadonlyMap<string, string>;
  content: (XmlElement | string)[]; // in document order, entities resolved
}

/** The root's name, or null when there is none; a document that breaks the rules of XML gives a reason instead. */
export type XmlResult = { root: string | null } | { error: string };

const DEEPEST = 256;
const NO_ATTRIBUTES: ReadonlyMap<string, string> = new Map();

const TAG_NAME = /[^\s<>/='"!?]+/y;
const ATTRIBUTE = /\s+([^\s<>/='"]+)\s*=\s*("[^"<]*"|'[^'<]*')/y;
const TAG_END = /\s*(\/?)>/y;
const CLOSING = /<\/([^\s<>/]+)\s*>/y;

/** What is skipped whole, by how it begins and ends. */
const SKIPPED: readonly (readonly [begins: string, ends: string])[] = [
  ["<!--", "-->"],
  ["<?", "?>"],
];

/** Reads a document and passes on every element right below the root, once it is complete. */
export function readXml(source: string, take: (element: XmlElement) => void): XmlResult {
  const open: XmlElement[] = [];
  let root: string | null = null;
  let at = 0;

  const fault = (why: string) => ({ error: `line ${source.slice(0, at).split("\n").length}: ${why}` });
  const match = (pattern: RegExp): RegExpExecArray | null => {
    pattern.lastIndex = at;
    const found = pattern.exec(source);
    if (found) at = pattern.lastIndex;
    return found;
  };
  const addText = (text: string) => {
    if (open.length > 1 && text) open.at(-1)!.content.push(text); // text beside the records says nothing
  };
  const close = () => {
    const element = open.pop()!;
    if (open.length === 1) take(element);
    else open.at(-1)?.content.push(element);
  };

  while (at < source.length) {
    if (source[at] !== "<") {
      const next = source.indexOf("<", at);
      const text = source.slice(at, next < 0 ? source.length : next);
      if (!open.length && text.trim()) return fault("text outside of the root element");
      addText(resolveEntities(text));
      at += text.length;
      continue;
    }
    const skipped = SKIPPED.find(([begins]) => source.startsWith(begins, at));
    const end = skipped ? source.indexOf(skipped[1], at + skipped[0].length) : -1;
    if (skipped) {
      if (end < 0) return fault(`${skipped[0]} without its ${skipped[1]}`);
      at = end + skipped[1].length;
    } else if (source.startsWith("<![CDATA[", at)) {
      const closes = source.indexOf("]]>", at);
      if (closes < 0) return fault("<![CDATA[ without its ]]>");
      addText(source.slice(at + 9, closes));
      at = closes + 3;
    } else if (source.startsWith("<!", at)) {
      const after = afterDeclaration(source, at);
      if (after < 0 || root) return fault("a declaration where none may stand");
      at = after;
    } else if (source[at + 1] === "/") {
      const closing = match(CLOSING);
      const element = open.at(-1);
      if (!closing || closing[1] !== element?.name)
        return fault(element ? `<${element.name}> is not closed` : "an element is closed that was never opened");
      close();
    } else {
      if (root && !open.length) return fault("a second root element");
      if (open.length === DEEPEST) return fault("elements are nested too deeply");
      at++;
      const name = match(TAG_NAME)?.[0];
      if (!name) return fault("a < that begins no element");
      const attributes = new Map<string, string>();
      for (let found = match(ATTRIBUTE); found; found = match(ATTRIBUTE))
        attributes.set(found[1]!, resolveEntities(found[2]!.slice(1, -1)));
      const tagEnd = match(TAG_END);
      if (!tagEnd) return fault(`the tag <${name}> is malformed`);
      root ??= name;
      open.push({ name, attributes: attributes.size ? attributes : NO_ATTRIBUTES, content: [] });
      if (tagEnd[1]) close();
    }
  }
  return open.length ? fault(`<${open.at(-1)!.name}> is not closed`) : { root };
}

/** Where a document type declaration ends, its own list of declarations included; -1 when it does not. */
function afterDeclaration(source: string, at: number): number {
  const end = source.indexOf(">", at);
  const list = source.indexOf("[", at);
  if (list < 0 || list > end) return end + 1 || -1;
  const closes = source.indexOf("]", list);
  return closes < 0 ? -1 : source.indexOf(">", closes) + 1 || -1;
}

const ENTITIES = new Map([
  ["lt", "<"],
  ["gt", ">"],
  ["amp", "&"],
  ["quot", '"'],
  ["apos", "'"],
]);

/** An entity that is none of XML's own stays as it is written. */
function resolveEntities(text: string): string {
  if (!text.includes("&")) return text;
  return text.replace(/&(?:#x([\da-f]{1,6})|#(\d{1,7})|([a-z]+));/gi, (whole, hex, decimal, name) => {
    if (name) return ENTITIES.get(name) ?? whole;
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal);
    return code <= 0x10ffff ? String.fromCodePoint(code) : whole;
  });
}
