/** In a file for the print shop, every mark that prints is part of its page. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { flattenForm } from '../../forms/fields/remove-fields.ts';
import {
  ANNOT_FLAGS,
  annotFlags,
  appearanceStreamOf,
  isPrintableAnnot,
  pageAnnots,
} from '../../pdf/annotations/annotation-look.ts';
import { flattenPageAnnots } from '../../pdf/annotations/flatten-annotations.ts';
import { nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { fixAppearances, isWidget } from '../pdfa/fixed-looks.ts';

/** When a field prints the whole form goes; its fields that don't print go without being drawn. */
async function flattenPrintedForm(doc: PDFDocument): Promise<number> {
  const widgets = doc.getPages().flatMap(pageAnnots).filter(isWidget);
  const printed = widgets.filter(isPrintableAnnot).length;
  if (printed === 0) return 0;
  // Flattening goes by what the screen shows.
  for (const widget of widgets) {
    const flags = isPrintableAnnot(widget) ? annotFlags(widget) & ~ANNOT_FLAGS.noView : ANNOT_FLAGS.hidden;
    widget.set(pdfName('F'), doc.context.obj(flags));
  }
  await flattenForm(doc);
  return printed;
}

/** Gives how many comments and fields were drawn, and how many comments went because they have no drawing. */
export async function flattenPrintables(doc: PDFDocument, leaveAlone: (annot: PDFDict) => boolean) {
  await fixAppearances(doc);
  const counts = { drawn: await flattenPrintedForm(doc), lost: 0 };
  const isLost = (annot: PDFDict) =>
    isPrintableAnnot(annot) &&
    !leaveAlone(annot) &&
    !appearanceStreamOf(doc, annot) &&
    !['Link', 'Popup'].includes(nameAt(annot, 'Subtype') ?? '');
  for (const page of doc.getPages()) {
    counts.lost += pageAnnots(page).filter(isLost).length;
    counts.drawn += flattenPageAnnots(doc, page, leaveAlone);
    await breathe();
  }
  return counts;
}
