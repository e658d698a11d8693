/** A known comment that was moved, recoloured or drawn anew since, as an XFDF file has it. */

import { PDFDict, type PDFDocument, type PDFRef } from '@cantoo/pdf-lib';
import { textsBelow } from '../../../formats/xml.ts';
import { entryAt, itemsOf, nameAt, readNumberArray } from '../../../pdf/objects/dict-entries.ts';
import { colorAt, numbersOf, rectOf } from '../../appearances/annotation-entries.ts';
import { removeAnnotation } from '../../builders/find-annotation.ts';
import { SUGGESTION_ANCHORS } from '../../review/suggestions.ts';
import { addCommentElement } from './xfdf-elements.ts';
import { colorOf, parseNumberList } from './xfdf-look.ts';

/** What other comments, the page and the program's own lists know it by. */
const KEPT = [
  ...['Subtype', 'P', 'Popup', 'IRT', 'RT', 'NM', 'CreationDate', 'StructParent', 'OC', 'Measure'],
  ...SUGGESTION_ANCHORS,
];

/** By a point or more, as programs round differently. */
const isElsewhere = (given: readonly number[], stored: readonly number[]) =>
  given.length > 0 &&
  (given.length !== stored.length || given.some((value, index) => Math.abs(value - stored[index]) >= 1));

export function looksOther(element: Element, annot: PDFDict): boolean {
  const kind = element.localName.toLowerCase();
  if (nameAt(annot, 'Subtype')?.toLowerCase() !== kind) return false;
  const numbers = (...names: string[]) => names.flatMap((name) => parseNumberList(element.getAttribute(name)));
  const below = (name: string) => textsBelow(element, name).flatMap(parseNumberList);
  const [color, stored] = [colorOf(element, 'color'), colorAt(annot, 'C')];
  const [left, , , top] = numbers('rect');
  const [storedLeft, , , storedTop] = rectOf(annot);
  // Only the corner: notes and text boxes have a size of their own here.
  const isPlacedByRect = ['text', 'freetext', 'square', 'circle', 'caret'].includes(kind) && top !== undefined;
  return (
    (!!color && !!stored && color.some((part, index) => Math.abs(part - stored[index]) > 0.01)) ||
    (isPlacedByRect && isElsewhere([left, top], [storedLeft, storedTop])) ||
    (['square', 'circle'].includes(kind) && isElsewhere(numbers('rect'), rectOf(annot))) ||
    isElsewhere(numbers('coords'), numbersOf(annot, 'QuadPoints')) ||
    isElsewhere(numbers('start', 'end'), numbersOf(annot, 'L')) ||
    isElsewhere(below('vertices'), numbersOf(annot, 'Vertices')) ||
    isElsewhere(
      below('gesture'),
      itemsOf(entryAt(annot, 'InkList')).flatMap((path) => readNumberArray(path) ?? []),
    )
  );
}

/** False when the element makes no comment. */
export async function takeLookAnew(
  doc: PDFDocument,
  pageIndex: number,
  element: Element,
  ref: PDFRef,
): Promise<boolean> {
  const made = await addCommentElement(doc, pageIndex, element);
  if (!made) return false;
  const [known, copy] = [ref, made].map((one) => doc.context.lookup(one, PDFDict));
  removeAnnotation(doc, pageIndex, copy);
  doc.context.delete(made);
  const isReplaced = (key: { decodeText(): string }) => !KEPT.includes(key.decodeText());
  for (const key of known.keys()) if (isReplaced(key)) known.delete(key);
  for (const [key, value] of copy.entries()) if (isReplaced(key)) known.set(key, value);
  return true;
}
