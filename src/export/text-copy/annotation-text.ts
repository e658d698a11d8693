/** The engine tells only the text of a page's own content, not what fields, text boxes, stamps and signatures show. */

import type { PDFDict, PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { redrawAnnotation } from '../../annotations/appearances/redraw.ts';
import { drawWidget } from '../../forms/fields/draw-field.ts';
import { allFields, type FormField, partialName, toFormField } from '../../forms/fields/form-fields.ts';
import { needsDrawing } from '../../forms/fields/remove-fields.ts';
import { ANNOT_FLAGS, annotFlags, appearanceStreamOf, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { drawAnnotsIntoPage, removeAnnotsFromPage } from '../../pdf/annotations/flatten-annotations.ts';
import { hasName, nameAt } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';

/** Comments whose drawing may hold words. */
const SUBTYPES_WITH_TEXT = new Set(['FreeText', 'Stamp', 'Watermark', 'Line', 'PolyLine', 'Polygon']);

const isShown = (annot: PDFDict) => !(annotFlags(annot) & (ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView));

/** Those beneath the last text go along, or they would come to lie over it: a white box under a correction. */
async function drawnComments(doc: PDFDocument, page: PDFPage, comments: PDFDict[]): Promise<PDFDict[]> {
  const last = comments.findLastIndex((annot) => SUBTYPES_WITH_TEXT.has(nameAt(annot, 'Subtype') ?? ''));
  const beneath = comments.slice(0, last + 1).filter((annot) => !hasName(annot, 'Subtype', 'Text'));
  for (const annot of beneath) if (!appearanceStreamOf(doc, annot)) await redrawAnnotation(doc, annot, page);
  return beneath;
}

/** Ticks stay as they are: as text they would be whichever letter their font keeps them under. */
async function drawnFields(doc: PDFDocument, widgets: PDFDict[], fields: Map<PDFDict, FormField>): Promise<PDFDict[]> {
  const drawn: PDFDict[] = [];
  for (const widget of widgets) {
    const field = fields.get(widget) ?? toFormField(partialName(widget), widget, [widget]);
    if (field.type === 'checkbox' || field.type === 'radio') continue;
    if (!needsDrawing(doc, field, widget) || (await drawWidget(doc, field, widget))) drawn.push(widget);
    await breathe();
  }
  return drawn;
}

/** True when something became part of its page. What can't be drawn here stays an annotation, and so a picture. */
export async function drawAnnotationText(doc: PDFDocument, pages: readonly PDFPage[], signal?: AbortSignal) {
  const fields = new Map(allFields(doc).flatMap((field) => field.widgets.map((widget) => [widget, field] as const)));
  let count = 0;
  for (const page of pages) {
    const shown = pageAnnots(page).filter(isShown);
    const widgets = shown.filter((annot) => hasName(annot, 'Subtype', 'Widget'));
    const comments = shown.filter((annot) => !hasName(annot, 'Subtype', 'Widget'));
    // The engine draws fields over comments, whatever their order.
    const annots = [...(await drawnComments(doc, page, comments)), ...(await drawnFields(doc, widgets, fields))];
    const drawable = annots.filter((annot) => appearanceStreamOf(doc, annot));
    count += drawAnnotsIntoPage(doc, page, drawable);
    removeAnnotsFromPage(doc, page, drawable);
    await breathe();
    signal?.throwIfAborted();
  }
  return count > 0;
}
