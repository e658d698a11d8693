/** Form fields for a file that must look the same for ever: each with a drawing of its own, in embedded fonts. */

import type { PDFDict, PDFDocument, PDFField } from '@cantoo/pdf-lib';
import { drawField } from '../../pdf/field-appearances.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { forgetForm } from '../../pdf/library/private-members.ts';
import { deleteEntries, dictAt, entryAt, flagAt, hasName, nameAt } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { missingAppearanceFonts } from './missing-fonts.ts';

const MAX_FIELD_DEPTH = 30;

/** "Tx", "Btn", "Ch" or "Sig", which a widget may inherit; undefined for other annotations. */
export function fieldTypeOf(annot: PDFDict): string | undefined {
  let field = hasName(annot, 'Subtype', 'Widget') ? annot : undefined;
  for (let depth = 0; field && depth < MAX_FIELD_DEPTH; depth++) {
    if (entryAt(field, 'FT')) return nameAt(field, 'FT');
    field = dictAt(field, 'Parent');
  }
  return undefined;
}

/** Such a widget can be drawn anew, so its fonts don't stand in the way: most ticks are in a font that no file holds. */
export const isRedrawable = (annot: PDFDict) => ['Tx', 'Btn', 'Ch'].includes(fieldTypeOf(annot) ?? '');

/** Its pages are only a note that the form needs another reader. */
export function isDynamicXfa({ catalog }: PDFDocument): boolean {
  return flagAt(catalog, 'NeedsRendering') === true && entryAt(dictAt(catalog, 'AcroForm'), 'XFA') !== undefined;
}

function fieldsOf(doc: PDFDocument): PDFField[] {
  try {
    return doc.getForm().getFields();
  } catch {
    // The fields of a malformed form stay as they are; the check afterwards says what they lack.
    return [];
  }
}

/** Call it after the substitute fonts are in: fields that are drawn well keep their look. */
export async function fixFieldAppearances(doc: PDFDocument): Promise<void> {
  const form = dictAt(doc.catalog, 'AcroForm');
  if (!form) return;
  const mayBeStale = flagAt(form, 'NeedAppearances') === true;
  const isDue = (widget: PDFDict) =>
    isRedrawable(widget) &&
    (!entryAt(dictAt(widget, 'AP'), 'N') ||
      (mayBeStale && fieldTypeOf(widget) !== 'Btn') ||
      missingAppearanceFonts(doc, widget).length > 0);
  deleteEntries(form, 'XFA', 'NeedAppearances');
  deleteEntries(doc.catalog, 'NeedsRendering');
  for (const field of fieldsOf(doc)) {
    if (field.acroField.getWidgets().some(({ dict }) => isDue(dict))) drawField(field, await embedAppFont(doc));
    await breathe();
  }
  forgetForm(doc);
  await doc.flush();
}
