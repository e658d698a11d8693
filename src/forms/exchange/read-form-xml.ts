/** Reads form data written as XML: XFDF, and plain XML with one element per value. */

import { childrenNamed, parseXml, richTextOf } from '../../formats/xml.ts';
import type { FormValues } from './form-values.ts';

/** Marks the field's own name where an element can't carry it. */
export const XFDF_TRANSITION_NS = 'http://ns.adobe.com/xfdf-transition/';

function parseRoot(text: string): Element {
  const root = parseXml(text);
  if (!root) throw new Error('Die Datei ist kein gültiges XML.');
  return root;
}

function readFields(parent: Element, prefix: string, values: FormValues): void {
  for (const field of childrenNamed(parent, 'field')) {
    const name = prefix + (field.getAttribute('name') ?? '');
    const plain = childrenNamed(field, 'value').map(({ textContent }) => textContent ?? '');
    const rich = childrenNamed(field, 'value-richtext').map(richTextOf);
    // Of fields with formatted text some programs write nothing else, or an empty text beside it.
    const texts = plain.some(Boolean) || rich.length === 0 ? plain : rich;
    if (texts.length > 0) values.set(name, texts.length === 1 ? texts[0] : texts);
    readFields(field, `${name}.`, values);
  }
}

export function readXfdf(text: string): FormValues {
  const root = parseRoot(text);
  const fields = root.localName === 'fields' ? root : root.getElementsByTagNameNS('*', 'fields')[0];
  const values: FormValues = new Map();
  if (fields) readFields(fields, '', values);
  return values;
}

export function readFormXml(text: string): FormValues {
  const found = new Map<string, string[]>();
  for (const element of parseRoot(text).children) {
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
