/** New text and changes of own texts, each as one undoable step. */

import type { Point } from '../../pdf/geometry/matrix.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import type { RichRun, TextLayout, TextStyle } from '../rich-text/rich-runs.ts';
import { addOwnText, type OwnTextChanges, randomId, updateOwnText } from './own-text.ts';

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
): Promise<true | undefined> {
  return editDocument(documentId, 'Text hinzufügen', (document) =>
    addOwnText(document, page - 1, point, text, style, angle, randomId(), layout, runs),
  );
}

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
      throw new Error('Der Text steht nicht mehr auf der Seite.');
    }
  });
}
