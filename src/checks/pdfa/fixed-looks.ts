/** For a file that must look the same everywhere: each field and comment with a drawing of its own, in embedded fonts. */

import { type PDFDict, type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { drawBareComments, hasAppearance } from '../../annotations/appearances/bare-comments.ts';
import { drawWidget } from '../../forms/fields/draw-field.ts';
import { acroFormOf, allFields, inherited, partialName, toFormField } from '../../forms/fields/form-fields.ts';
import { lacksLetters } from '../../forms/fields/missing-letters.ts';
import { completeTicks, storeShownStates } from '../../forms/fields/typed-appearances.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { requireEmbeddedFonts } from '../../pdf/fonts/standard-fonts.ts';
import { deleteEntries, entryAt, flagAt, hasName, nameAt } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { missingAppearanceFonts } from './missing-fonts.ts';

export const isWidget = (annot: PDFDict) => hasName(annot, 'Subtype', 'Widget');

/** "Tx", "Btn", "Ch" or "Sig"; undefined for other annotations. */
export function fieldTypeOf(annot: PDFDict): string | undefined {
  const type = isWidget(annot) && inherited(annot, 'FT');
  return type instanceof PDFName ? type.decodeText() : undefined;
}

/** Such a widget can be drawn anew, so its fonts don't stand in the way: most ticks are in a font that no file holds. */
export const isRedrawable = (annot: PDFDict) => ['Tx', 'Btn', 'Ch'].includes(fieldTypeOf(annot) ?? '');

/** Its pages are only a note that the form needs another reader. */
export function isDynamicXfa(doc: PDFDocument): boolean {
  return flagAt(doc.catalog, 'NeedsRendering') === true && entryAt(acroFormOf(doc), 'XFA') !== undefined;
}

/** Readers draw such a widget themselves. `mayBeStale` is the form's request to do so for all of them. */
export const isLeftToReaders = (widget: PDFDict, mayBeStale: boolean) =>
  !hasAppearance(widget) || (mayBeStale && fieldTypeOf(widget) !== 'Btn');

/** Draws the comments without a look, and the widgets that are due. False when a field's text can't be drawn. */
export async function drawMissingLooks(doc: PDFDocument, isDue: (widget: PDFDict) => boolean): Promise<boolean> {
  requireEmbeddedFonts(doc);
  const fieldOf = new Map(allFields(doc).flatMap((field) => field.widgets.map((widget) => [widget, field] as const)));
  let areAllDrawn = true;
  for (const page of doc.getPages()) {
    await drawBareComments(doc, page);
    for (const widget of pageAnnots(page).filter((annot) => isRedrawable(annot) && isDue(annot))) {
      const field = fieldOf.get(widget) ?? toFormField(partialName(widget), widget, [widget]);
      const onState = hasName(widget, 'AS', 'Off') ? undefined : nameAt(widget, 'AS');
      if (!(await drawWidget(doc, field, widget, onState))) areAllDrawn = false;
      await breathe();
    }
  }
  return areAllDrawn;
}

/** Call it after the substitute fonts are in: what is drawn well keeps its look. */
export async function fixAppearances(doc: PDFDocument): Promise<void> {
  const form = acroFormOf(doc);
  const mayBeStale = flagAt(form, 'NeedAppearances') === true;
  if (mayBeStale) completeTicks(doc, allFields(doc));
  storeShownStates(doc);
  const incomplete = allFields(doc).flatMap((field) => field.widgets.filter((one) => lacksLetters(doc, field, one)));
  const areAllDrawn = await drawMissingLooks(
    doc,
    (widget) =>
      isLeftToReaders(widget, mayBeStale) ||
      incomplete.includes(widget) ||
      missingAppearanceFonts(doc, widget).length > 0,
  );
  // Else it stays, and the check afterwards says so: the old drawing may show an old value.
  if (areAllDrawn) deleteEntries(form, 'NeedAppearances');
  deleteEntries(form, 'XFA');
  deleteEntries(doc.catalog, 'NeedsRendering');
  await doc.flush();
}
