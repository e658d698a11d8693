/**
 * The engine's editor knows a text box as bare text. One that came with a frame, a colour behind it or a line to what it is
 * about would lose them as soon as a word changes. They come back from what it was before.
 */

import { type PDFDict, type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { rgbBytesToHex } from '../../../pdf/geometry/colors.ts';
import type { Point } from '../../../pdf/geometry/matrix.ts';
import { pdfText } from '../../../pdf/pdf-strings.ts';
import type { TypedTextBox } from '../../../workspace/files/converters.ts';
import { borderWidthOf, colorAt, numbersOf, rectOf, setEntries, textOf } from '../../appearances/annotation-entries.ts';
import { drawFreeText } from '../../appearances/free-text.ts';
import { shiftAnnotation } from '../../builders/change-annotation.ts';
import { getAnnotationDict } from '../../builders/find-annotation.ts';

export interface FramedTextBox {
  box: TypedTextBox;
  before: PDFDict;
  /** The lines that the engine saw in it. */
  lines: string[];
  /** How far it was moved. */
  shift: Point;
}

export const isFramed = (annot: PDFDict) =>
  !!colorAt(annot, 'C') || borderWidthOf(annot, 0) > 0 || numbersOf(annot, 'CL').length > 0;

/** Where the first line stands in a box that the engine has written. */
function firstBase({ rect = [], fontSize = 0, rotation = 0 }: TypedTextBox): Point {
  const [left, bottom, right, top] = rect;
  if (rotation === 90) return [left + fontSize, bottom];
  if (rotation === 180) return [right, bottom + fontSize];
  return rotation === 270 ? [right - fontSize, top] : [left, top - fontSize];
}

/** Less is what rounding leaves, in points. */
const LEAST_SHIFT = 1;

/** Those of `typed` that `file` has with more than their text. */
export async function findFramed(
  typed: readonly TypedTextBox[],
  file: { bytes: Uint8Array; proxy: PDFDocumentProxy; password?: string },
): Promise<FramedTextBox[]> {
  const known = typed.filter(({ id }) => id);
  if (known.length === 0) return [];
  const doc = await pdfDocumentCache(file.bytes, file.password);
  const framed: FramedTextBox[] = [];
  for (const box of known) {
    const before = getAnnotationDict(doc, box.pageIndex, box.id!);
    if (!before || !isFramed(before)) continue;
    const annotations = await (await file.proxy.getPage(box.pageIndex + 1)).getAnnotations();
    const { rect, textPosition, textContent = [] } = annotations.find(({ id }) => id === box.id) ?? {};
    const base = firstBase(box);
    const [dx, dy] = textPosition ? [0, 1].map((axis) => base[axis] - rect[axis] - textPosition[axis]) : [0, 0];
    const isMoved = Math.hypot(dx, dy) > LEAST_SHIFT;
    framed.push({ box, before, lines: textContent, shift: isMoved ? [dx, dy] : [0, 0] });
  }
  return framed;
}

/** For each of the lines, whether it ended only because the box did. None where the text is another. */
function wrappedLines(lines: readonly string[], contents: string): boolean[] {
  let at = 0;
  return lines.map((line) => {
    for (const letter of line.replace(/\s/g, '')) {
      while (/\s/.test(contents.charAt(at))) at++;
      if (!contents.startsWith(letter, at)) at = contents.length;
      at += letter.length;
    }
    return /^ +(?=\S)/.test(contents.slice(at));
  });
}

/** The engine takes each line that it sees for one of its own. Those that were wrapped go on, and are wrapped anew. */
export function withoutWraps(value: string, lines: readonly string[], contents: string): string {
  const now = value.split('\n');
  const wrapped = wrappedLines(lines, contents);
  const added = now.length - lines.length;
  const changed = now.findIndex((line, index) => line !== lines[index]);
  const formerIndex = (index: number) => (added && index >= changed ? index - added : index);
  return now.reduce((text, line, index) => text + (wrapped[formerIndex(index - 1)] ? ' ' : '\n') + line);
}

export async function restoreFrame(doc: PDFDocument, { box, before, lines, shift }: FramedTextBox): Promise<void> {
  const annot = getAnnotationDict(doc, box.pageIndex, box.id!);
  if (!annot) return;
  const color = rgbBytesToHex(box.color) ?? '#000000';
  setEntries(annot, {
    Rect: rectOf(before),
    Contents: pdfText(withoutWraps(box.value, lines, textOf(before, 'Contents'))),
    // The frame's look, and the text's.
    DA: PDFString.of(textOf(before, 'DA')),
    DS: PDFString.of(`font: Helvetica,sans-serif ${box.fontSize}pt; color: ${color}`),
  });
  shiftAnnotation(annot, ...shift);
  await drawFreeText(doc, annot, doc.getPage(box.pageIndex));
}
