/** Reads and changes an annotation that a page already has. Each change gives false when the id addresses nothing. */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject } from '@cantoo/pdf-lib';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { deleteEntries, dictAt, entryAt, hasName, itemsOf, readNumberArray } from '../../pdf/objects/dict-entries.ts';
import { pdfDate, pdfText } from '../../pdf/pdf-strings.ts';
import { colorAt, opacityOf, pointsOf, rectOf, setEntries, textOf } from '../appearances/annotation-entries.ts';
import { freeTextStyle, setFreeTextColor } from '../appearances/free-text.ts';
import { isMeasurement } from '../appearances/measurement.ts';
import { redrawAnnotation } from '../appearances/redraw.ts';
import { paleColor } from '../appearances/shapes.ts';
import { annotationName } from './annotation-names.ts';
import { annotsToChange, getAnnotationDict, listPageAnnotations } from './find-annotation.ts';
import { noteComments } from './settled-comments.ts';

const isFreeText = (annot: PDFDict) => hasName(annot, 'Subtype', 'FreeText');

export function readAnnotationStyle(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
): { color: Rgb | null; opacity: number; author: string; rect: Rect } | null {
  const annot = getAnnotationDict(doc, pageIndex, id);
  if (!annot) return null;
  // A text box's own colour entry is its background.
  const color = isFreeText(annot) ? freeTextStyle(annot).color : (colorAt(annot, 'C') ?? null);
  return { color, opacity: opacityOf(annot), author: textOf(annot, 'T'), rect: rectOf(annot) };
}

/** Without a name, other copies of the document would know it only by what it was, and take the changed one for another. */
function annotToChange(doc: PDFDocument, pageIndex: number, id: string): PDFDict | undefined {
  const annot = getAnnotationDict(doc, pageIndex, id);
  if (!annot) return undefined;
  setEntries(annot, { NM: pdfText(annotationName(annot, pageIndex)) });
  return annot;
}

/** Readers show a member of a group with the text of the group's first annotation. */
export function wordedTogether(annot: PDFDict): PDFDict[] {
  const leader = hasName(annot, 'RT', 'Group') ? dictAt(annot, 'IRT') : undefined;
  return leader ? [annot, leader] : [annot];
}

export async function setAnnotationContents(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  text: string,
): Promise<boolean> {
  const annot = annotToChange(doc, pageIndex, id);
  if (!annot) return false;
  for (const dict of wordedTogether(annot)) {
    // The rich text would win over the new one.
    setEntries(dict, { Contents: pdfText(text), M: pdfDate(), RC: undefined });
    const popup = dictAt(dict, 'Popup');
    // Some programs store the text there.
    if (popup) deleteEntries(popup, 'Contents', 'RC');
    if (isFreeText(dict) || isMeasurement(dict)) await redrawAnnotation(doc, dict, doc.getPage(pageIndex));
  }
  return true;
}

const POINTS = ['QuadPoints', 'Vertices', 'L', 'CL', 'InkList'];

/** What an annotation is drawn from has to go along, or it would jump back as soon as it is drawn anew. */
function mapPoints(annot: PDFDict, keys: readonly string[], map: (point: Point) => Point): void {
  const mapped = (list: PDFObject | undefined) => pointsOf(readNumberArray(list) ?? []).flatMap(map);
  for (const key of keys) {
    const list = entryAt(annot, key);
    if (list instanceof PDFArray)
      setEntries(annot, { [key]: key === 'InkList' ? itemsOf(list).map(mapped) : mapped(list) });
  }
}

/** Readers stretch the appearance onto the new rectangle. */
export function setAnnotationRect(doc: PDFDocument, pageIndex: number, id: string, wanted: readonly number[]): boolean {
  const annot = annotToChange(doc, pageIndex, id);
  if (!annot) return false;
  const [old, rect] = [rectOf(annot), normalizeRect(wanted)];
  const stretch = (value: number, axis: 0 | 1) => {
    const length = old[axis + 2] - old[axis];
    return rect[axis] + (value - old[axis]) * (length > 0 ? (rect[axis + 2] - rect[axis]) / length : 1);
  };
  mapPoints(annot, POINTS, ([x, y]) => [stretch(x, 0), stretch(y, 1)]);
  setEntries(annot, { Rect: rect, M: pdfDate() });
  return true;
}

/** An area in the line's colour, plain or pale, goes along with it. Any other stays. */
function interiorFor(annot: PDFDict, color: Rgb): { IC?: Rgb } {
  const [line, interior] = [colorAt(annot, 'C'), colorAt(annot, 'IC')];
  const follows = (shade: (line: Rgb) => Rgb) =>
    !!line && !!interior && shade(line).every((part, index) => Math.abs(part - interior[index]) < 0.01);
  if (follows((same) => same)) return { IC: color };
  return follows(paleColor) ? { IC: paleColor(color) } : {};
}

export async function setAnnotationStyle(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  { color, opacity, author }: { color?: Rgb; opacity?: number; author?: string },
): Promise<boolean> {
  const annot = annotToChange(doc, pageIndex, id);
  if (!annot) return false;
  if (color && isFreeText(annot)) setFreeTextColor(annot, color);
  else if (color) setEntries(annot, { C: color, ...interiorFor(annot, color) });
  if (opacity !== undefined) setEntries(annot, { CA: Math.min(1, Math.max(0, opacity)) });
  if (author !== undefined) setEntries(annot, { T: pdfText(author) });
  if (color || opacity !== undefined) await redrawAnnotation(doc, annot, doc.getPage(pageIndex));
  setEntries(annot, { M: pdfDate() });
  return true;
}

/** With its pop-up. */
export function shiftAnnotation(annot: PDFDict, dx: number, dy: number): void {
  const shift = ([x, y]: Point): Point => [x + dx, y + dy];
  mapPoints(annot, ['Rect', ...POINTS], shift);
  const popup = dictAt(annot, 'Popup');
  if (popup) mapPoints(popup, ['Rect'], shift);
}

export function moveAnnotation(doc: PDFDocument, pageIndex: number, id: string, dx: number, dy: number): boolean {
  const annot = annotToChange(doc, pageIndex, id);
  if (!annot) return false;
  shiftAnnotation(annot, dx, dy);
  setEntries(annot, { M: pdfDate() });
  return true;
}

/** An annotation with all that hangs on it on its page: replies at every depth, its group, their pop-ups. */
export function threadOf(doc: PDFDocument, pageIndex: number, first: PDFDict): PDFDict[] {
  const all = listPageAnnotations(doc, pageIndex);
  const thread = new Set([first]);
  for (const member of thread) {
    const popup = dictAt(member, 'Popup');
    for (const { dict } of all) {
      if (dict === popup || (dictAt(dict, 'IRT') ?? dictAt(dict, 'Parent')) === member) thread.add(dict);
    }
  }
  return [...thread];
}

/** Takes an annotation off its page with all that hangs on it there. */
export function removeThread(doc: PDFDocument, pageIndex: number, first: PDFDict): void {
  noteComments(doc, [pageIndex]);
  const thread = new Set<PDFObject | undefined>(threadOf(doc, pageIndex, first));
  const all = listPageAnnotations(doc, pageIndex);
  const annots = annotsToChange(doc, pageIndex);
  for (let index = annots.size() - 1; index >= 0; index--) if (thread.has(annots.lookup(index))) annots.remove(index);
  // The structure tree may still lead to them, which would keep their text in the file.
  for (const { dict, ref } of all) if (ref && thread.has(dict)) doc.context.delete(ref);
}

export function deleteAnnotation(doc: PDFDocument, pageIndex: number, id: string): boolean {
  const annot = getAnnotationDict(doc, pageIndex, id);
  if (annot) removeThread(doc, pageIndex, annot);
  return !!annot;
}
