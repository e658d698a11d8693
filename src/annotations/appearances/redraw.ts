/** Brings an annotation's appearance in line with its entries after these have changed. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { deleteEntries, hasName, nameAt } from '../../pdf/objects/dict-entries.ts';
import { drawRedactionMark } from '../../protection/redaction/redaction-marks.ts';
import { isSeenThrough } from './drawing.ts';
import { drawFreeText } from './free-text.ts';
import { drawLikeReaders } from './left-to-readers.ts';
import { drawMeasurement, isMeasurement } from './measurement.ts';
import { drawCaret, drawNote } from './note-and-caret.ts';
import { drawLine, drawShape } from './shapes.ts';
import { drawInk, drawTextMarkup, FREE_HIGHLIGHT } from './text-markup.ts';

type Draw = (doc: PDFDocument, annot: PDFDict, page: PDFPage) => unknown;

const leaveToReaders: Draw = (_, annot) => deleteEntries(annot, 'AP');

/** Stamps and whatever else is missing here keep the look they have. */
const DRAW_BY_SUBTYPE = new Map<string | undefined, Draw>([
  ['Square', drawShape],
  ['Circle', drawShape],
  ['Line', drawLine],
  ['Highlight', drawTextMarkup],
  ['Underline', drawTextMarkup],
  ['StrikeOut', drawTextMarkup],
  ['Text', drawNote],
  ['Caret', drawCaret],
  ['FreeText', drawFreeText],
  ['Redact', drawRedactionMark],
  // Some readers draw a straight stroke as thin as can be, however wide it is.
  ['Ink', drawLikeReaders],
  // Some leave its last side open, and few draw clouds.
  ['Polygon', drawLikeReaders],
  ['PolyLine', leaveToReaders],
  ['Squiggly', leaveToReaders],
]);

export async function redrawAnnotation(doc: PDFDocument, annot: PDFDict, page: PDFPage): Promise<void> {
  if (isMeasurement(annot)) await drawMeasurement(doc, annot, page);
  else if (hasName(annot, 'Subtype', 'Ink') && (hasName(annot, 'IT', FREE_HIGHLIGHT) || isSeenThrough(annot)))
    drawInk(doc, annot);
  else await DRAW_BY_SUBTYPE.get(nameAt(annot, 'Subtype'))?.(doc, annot, page);
}
