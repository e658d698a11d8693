/**
 * Proposed changes of the text. They are ordinary strike-outs and carets that any program shows, with one private entry
 * by which this one finds the text again. Carrying one out is left to `apply-suggestion.ts`.
 */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { boundingRect } from '../../pdf/geometry/rect.ts';
import { entryAt } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { pointsOf, textOf } from '../appearances/annotation-entries.ts';
import { caretRect, drawCaret } from '../appearances/note-and-caret.ts';
import { distance, drawTextMarkup } from '../appearances/text-markup.ts';
import { addAnnotation, annotationFields } from '../builders/annotation-fields.ts';
import { removeThread } from '../builders/change-annotation.ts';
import { listPageAnnotations } from '../builders/find-annotation.ts';

/** The entries that hold the text which a suggestion replaces, or stands behind. */
export const SUGGESTION_ANCHORS = ['PVOriginal', 'PVBefore'] as const;

/**
 * Red, green and blue as shares from 0 to 1.
 */
const SUGGESTION_COLOR: Rgb = [0.85, 0.15, 0.2];

export interface SuggestionItem {
  /** The annotation's name (NM). */
  id: string;
  pageIndex: number;
  /**
   * Not stored as such: it follows from which of the two private entries the annotation carries.
   */
  kind: 'replace' | 'insert';
  /** The text to replace, or the text before the insertion. */
  anchor: string;
  text: string;
  author: string;
}

/**
 * Writes two annotations, a strike-out over the old text and a caret at its end. `quads` must hold
 * at least one quad, and the last one must be where the text ends, since the caret is placed by
 * it.
 */
export function addReplaceSuggestion(
  doc: PDFDocument,
  pageIndex: number,
  quads: readonly (readonly number[])[],
  original: string,
  text: string,
  author?: string,
): void {
  // Shared by both annotations, so either of them shows the new text and the author.
  const style = { color: SUGGESTION_COLOR, contents: text, subject: 'Text ersetzen', author };
  const QuadPoints = quads.flat();
  const corners = pointsOf(QuadPoints);
  // The private entry goes on the strike-out alone. `pageSuggestions` looks for it, so the pair is
  // listed once.
  const struck = { IT: 'StrikeOutTextEdit', QuadPoints, PVOriginal: pdfText(original) };
  const IRT = addAnnotation(
    doc,
    pageIndex,
    annotationFields('StrikeOut', boundingRect(corners), style, struck),
    drawTextMarkup,
  );

  // Each quad gives four points, so the last four are the last line of the text: upper left, upper
  // right, then the start and end of its lower edge.
  const [upperLeft, , start, end] = corners.slice(-4);
  // The direction of the lower edge, rounded to quarter turns: text running straight up has an
  // angle of π/2 and gives 1, text running straight down gives -1.
  const quarterTurns = Math.round(Math.atan2(end[1] - start[1], end[0] - start[0]) / (Math.PI / 2));
  // Adding 4 keeps the remainder from being negative: -1 becomes 3 and so 270 degrees, where `-1 %
  // 4` alone would stay -1.
  const rotation = ((quarterTurns + 4) % 4) * 90;
  // The left side of the last quad serves as the line's height, so the caret fits that line even
  // if earlier ones are larger.
  const rect = caretRect(end, distance(upperLeft, start), rotation);
  // `IRT` needs the reference of the strike-out, which is why that one is added first. `RT:
  // 'Group'` makes the two one unit instead of a comment and its reply.
  const grouped = { IT: 'Replace', IRT, RT: 'Group', Rotate: rotation || undefined };
  addAnnotation(doc, pageIndex, annotationFields('Caret', rect, style, grouped), drawCaret);
}

/** `point` lies on the baseline of a line of that height. */
export function addInsertSuggestion(
  doc: PDFDocument,
  pageIndex: number,
  point: Point,
  height: number,
  before: string,
  text: string,
  author?: string,
): void {
  const style = { color: SUGGESTION_COLOR, contents: text, subject: 'Text einfügen', author };
  // A single point has no direction to measure, unlike the quads of a replacement, so the turn
  // comes from the page.
  const rotation = pageRotation(doc.getPage(pageIndex));
  const extra = { PVBefore: pdfText(before), Rotate: rotation || undefined };
  addAnnotation(doc, pageIndex, annotationFields('Caret', caretRect(point, height, rotation), style, extra), drawCaret);
}

function pageSuggestions(doc: PDFDocument, pageIndex: number): { item: SuggestionItem; dict: PDFDict }[] {
  return listPageAnnotations(doc, pageIndex).flatMap(({ dict }) => {
    // Annotations with neither entry are skipped, which includes ordinary strike-outs and the
    // caret of a replacement. If both were there, `PVOriginal` would win, as it comes first in the
    // list.
    const key = SUGGESTION_ANCHORS.find((name) => entryAt(dict, name));
    if (!key) return [];
    // The order of the entry names must match the names on the left.
    const [id, anchor, text, author] = ['NM', key, 'Contents', 'T'].map((name) => textOf(dict, name));
    return [{ dict, item: { id, pageIndex, kind: key === 'PVOriginal' ? 'replace' : 'insert', anchor, text, author } }];
  });
}

/**
 * Runs through the pages in order and leaves the dictionaries out, so the items can outlive the
 * document they were read from.
 */
export function listSuggestions(doc: PDFDocument): SuggestionItem[] {
  return doc.getPageIndices().flatMap((pageIndex) => pageSuggestions(doc, pageIndex).map(({ item }) => item));
}

/**
 * Gives the dictionary along with the item, for callers that change the annotation. Only the given
 * page is searched, and the first match counts.
 */
export function findSuggestion(doc: PDFDocument, pageIndex: number, id: string) {
  return pageSuggestions(doc, pageIndex).find(({ item }) => item.id === id);
}

/**
 * Does nothing when the suggestion is no longer on the page.
 */
export function removeSuggestion(doc: PDFDocument, pageIndex: number, id: string): void {
  const found = findSuggestion(doc, pageIndex, id);
  if (found) removeThread(doc, pageIndex, found.dict);
}
