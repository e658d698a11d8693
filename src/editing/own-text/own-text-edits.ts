/** New text and changes of own texts, each as one undoable step. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { unbrokenWidth } from '../rich-text/draw-rich-text.ts';
import type { RichRun, TextLayout, TextStyle } from '../rich-text/rich-runs.ts';
import { lettersForBoxes } from './letters-for-boxes.ts';
import { addOwnText, deleteOwnText, type OwnTextChanges, randomId, updateOwnText } from './own-text.ts';

/** How new texts are found again, and the texts in whose place they come. */
export interface TextIds {
  ids: readonly string[];
  instead?: readonly string[];
}

function removeTexts(document: PDFDocument, page: number, { instead = [] }: TextIds): void {
  for (const id of instead) deleteOwnText(document, page - 1, id);
}

/** `page` counts from 1; `angle` in degrees against the clock. */
export function addText(
  documentId: string,
  page: number,
  point: Point,
  text: string,
  style: TextStyle,
  angle: number,
  layout: TextLayout = {},
  runs?: readonly RichRun[],
  known: TextIds = { ids: [randomId()] },
): Promise<true | undefined> {
  return editDocument(documentId, 'Text hinzufügen', (document) => {
    removeTexts(document, page, known);
    return addOwnText(document, page - 1, point, text, style, angle, known.ids[0], layout, runs);
  });
}

/** One letter into each box of a row; `middles` are on the baseline, and have an id each. */
export function addLetters(
  documentId: string,
  page: number,
  middles: readonly Point[],
  text: string,
  style: TextStyle,
  angle: number,
  known: TextIds,
  century?: string,
): Promise<true | undefined> {
  return editDocument(documentId, text.trim() ? 'Text hinzufügen' : 'Text löschen', (document) => {
    removeTexts(document, page, known);
    const letters = lettersForBoxes(text, middles.length, century);
    if (letters.length > middles.length) throw new Error('Der Text hat mehr Zeichen, als die Reihe Kästchen hat.');
    return writeLetters(document, page, middles, letters, style, angle, known.ids);
  });
}

export async function writeLetters(
  document: PDFDocument,
  page: number,
  middles: readonly Point[],
  letters: readonly string[],
  style: TextStyle,
  angle: number,
  ids: readonly string[],
): Promise<void> {
  const radians = (angle * Math.PI) / 180;
  for (const [index, letter] of letters.entries()) {
    if (!letter.trim()) continue;
    const half = (await unbrokenWidth(document, [{ text: letter }], style)) / 2;
    const [x, y] = middles[index];
    const start = [x - half * Math.cos(radians), y - half * Math.sin(radians)] as const;
    await addOwnText(document, page - 1, start, letter, style, angle, ids[index]);
  }
}

export const TEXT_IS_GONE = 'Der Text steht nicht mehr auf der Seite.';

/** Ids are unique on their page only. A text that is gone can't be changed, and the person hears of it. */
export function changeText(
  documentId: string,
  page: number,
  id: string,
  changes: OwnTextChanges,
): Promise<true | undefined> {
  const label = changes.text !== undefined && !changes.text.trim() ? 'Text löschen' : 'Text ändern';
  return editDocument(documentId, label, async (document) => {
    if (!(await updateOwnText(document, page - 1, id, changes))) {
      throw new Error(TEXT_IS_GONE);
    }
  });
}
