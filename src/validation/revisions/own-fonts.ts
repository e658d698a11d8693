/** Finds entries that were drawn anew in a font that came with the drawing, whose letters may look like others. */

import { PDFArray, PDFDict, PDFName, type PDFObject, PDFRawStream, PDFRef } from '@cantoo/pdf-lib';
import type { ObjectView } from './revision.ts';
import { dictOf, nameAt } from './view-entries.ts';

/** Letters of their own, or other texts than their names say. */
const OWN = ['FontFile', 'FontFile2', 'FontFile3', 'ToUnicode', 'CharProcs', 'DescendantFonts'];
const ASIDE = ['Parent', 'P'];
const MAX_DEPTH = 12;

type Visit = (dict: PDFDict, isNew: boolean) => boolean;

/** Visits the dictionaries that a drawing leads to. Both views share the objects that stayed. */
function leadsTo(before: ObjectView, after: ObjectView, start: PDFObject | undefined, visit: Visit): boolean {
  const seen = new Set<PDFObject>();
  const walk = (item: PDFObject | undefined, isNew: boolean, depth: number): boolean => {
    const object = after.resolve(item);
    if (!object || seen.has(object) || depth > MAX_DEPTH) return false;
    seen.add(object);
    const isLater = item instanceof PDFRef ? before.resolve(item) !== object : isNew;
    if (object instanceof PDFArray) return object.asArray().some((part) => walk(part, isLater, depth + 1));
    const dict = object instanceof PDFRawStream ? object.dict : object;
    if (!(dict instanceof PDFDict)) return false;
    if (visit(dict, isLater)) return true;
    return dict.entries().some(([key, part]) => !ASIDE.includes(key.decodeText()) && walk(part, isLater, depth + 1));
  };
  return walk(start, false, 0);
}

export function bringsOwnFont(before: ObjectView, after: ObjectView, widget: PDFDict): boolean {
  const look = dictOf(after, widget.get(PDFName.of('AP')))?.get(PDFName.of('N'));
  const hasOwnLetters: Visit = (dict, isNew) => isNew && OWN.some((key) => dict.has(PDFName.of(key)));
  return leadsTo(before, after, look, (dict, isNew) => {
    if (nameAt(after, dict, 'Type') !== 'Font' && !dict.has(PDFName.of('BaseFont'))) return false;
    return hasOwnLetters(dict, isNew) || leadsTo(before, after, dict, hasOwnLetters);
  });
}
