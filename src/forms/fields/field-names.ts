/** Names for new form fields, made from their labels, and the names of other programs as people read them. */

import { listWithMore } from '../../formats/list-text.ts';

/** Letters beyond ASCII as bytes of UTF-8: office programs write "Straße" as "Stra#C3#9Fe". */
const WRITTEN_AS_BYTES = /(?:#[C-F][\dA-F](?:#[89AB][\dA-F])+)+/g;

export function readableFieldName(name: string): string {
  return name.replace(WRITTEN_AS_BYTES, (bytes) => {
    try {
      return decodeURIComponent(bytes.replaceAll('#', '%'));
    } catch {
      return bytes;
    }
  });
}

/** For a sentence: the first few, then how many more there are. */
export const listFieldNames = (names: readonly string[]) => listWithMore(names.map(readableFieldName));

/** In letters, before the number that makes it unique. */
export const LONGEST_NAME = 40;

/** A name that is not in the set yet; it joins the set. */
export function uniqueFieldName(text: string, usedNames: Set<string>): string {
  const plain = text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/ß/g, 'ss')
    .toLowerCase();
  const base =
    plain
      .replace(/[^a-z0-9]+/g, '_')
      .replace(/^_|_$/g, '')
      .slice(0, LONGEST_NAME) || 'feld';
  let name = base;
  for (let number = 2; usedNames.has(name); number++) name = `${base}_${number}`;
  usedNames.add(name);
  return name;
}
