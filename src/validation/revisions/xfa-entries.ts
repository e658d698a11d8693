/** Tells whether an XFA form still holds the figures that had been entered when it was signed. */

import { decodePDFRawStream, type PDFArray, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import type { ObjectView } from './revision.ts';

/** The parts of the form that hold what was filled in. */
const ENTRIES = ['datasets', 'form'];
const ENTRY = /<([\w:.-]+)(?:\s[^<>]*)?>([^<]*[1-9][^<]*)<\/\1\s*>/g;

function hasLabel(name: string[], label: PDFObject): boolean {
  return name.includes((label as { decodeText?: () => string }).decodeText?.() ?? '');
}

/** The list names each part and then gives it. */
export function partsBesideEntries(list: PDFArray): PDFObject[] {
  return list.asArray().filter((_, index, all) => !hasLabel(ENTRIES, all[index - (index % 2)]));
}

function figuresIn(view: ObjectView, list: PDFArray, name: string): string[] {
  const items = list.asArray();
  const part = view.resolve(items[items.findIndex((item, index) => index % 2 === 0 && hasLabel([name], item)) + 1]);
  if (!(part instanceof PDFRawStream)) return [];
  const text = new TextDecoder().decode(decodePDFRawStream(part).decode());
  return [...text.matchAll(ENTRY)].map(([, field, value]) => `${field} ${value.trim()}`);
}

export function keepsFigures(before: ObjectView, old: PDFArray, after: ObjectView, now: PDFArray): boolean {
  return ENTRIES.every((name) => {
    const left = figuresIn(after, now, name);
    return figuresIn(before, old, name).every((figure) => {
      const at = left.indexOf(figure);
      if (at >= 0) left.splice(at, 1);
      return at >= 0;
    });
  });
}
