/** Reads form data written as XML: XFDF, and plain XML with one element per value. */

import type { FormValues } from './form-values.ts';

export type ParseXml = (text: string) => Document;

const parseWithPlatform: ParseXml = (text) => new DOMParser().parseFromString(text, 'application/xml');

/** Marks the field's own name where an element can't carry it. */
const XFDF_TRANSITION_NS = 'http://ns.adobe.com/xfdf-transition/';

const NO_XML = 'Die Datei ist kein gültiges XML.';

function parseRoot(text: string, parseXml: ParseXml): Element {
  // Entities may stand for endless text, and no form data needs them.
  if (text.includes('<!ENTITY')) throw new Error(NO_XML);
  // The text is decoded already, whatever encoding it declares.
  const xml = parseXml(text.trimStart().replace(/^<\?xml\s[^>]*>/, ''));
  const root = xml.documentElement;
  // A file that breaks off keeps everything up to the break, with the report somewhere inside.
  if (!root || xml.getElementsByTagNameNS('*', 'parsererror').length > 0) throw new Error(NO_XML);
  return root;
}

const childrenNamed = (element: Element, name: string) =>
  Array.from(element.children).filter(({ localName }) => localName === name);

function readFields(parent: Element, prefix: string, values: FormValues): void {
  for (const field of childrenNamed(parent, 'field')) {
    const name = prefix + (field.getAttribute('name') ?? '');
    const texts = childrenNamed(field, 'value').map(({ textContent }) => textContent ?? '');
    if (texts.length > 0) values.set(name, texts.length === 1 ? texts[0] : texts);
    readFields(field, `${name}.`, values);
  }
}

export function readXfdf(text: string, parseXml: ParseXml = parseWithPlatform): FormValues {
  const root = parseRoot(text, parseXml);
  const fields = root.localName === 'fields' ? root : root.getElementsByTagNameNS('*', 'fields')[0];
  const values: FormValues = new Map();
  if (fields) readFields(fields, '', values);
  return values;
}

export function readFormXml(text: string, parseXml: ParseXml = parseWithPlatform): FormValues {
  const found = new Map<string, string[]>();
  for (const element of parseRoot(text, parseXml).children) {
    const name =
      element.getAttributeNS(XFDF_TRANSITION_NS, 'original') ??
      element.getAttribute('xfdf:original') ??
      element.localName;
    const texts = found.get(name) ?? [];
    texts.push(element.textContent ?? '');
    found.set(name, texts);
  }
  return new Map(Array.from(found, ([name, texts]) => [name, texts.length === 1 ? texts[0] : texts]));
}
