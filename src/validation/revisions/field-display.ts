/** Finds fields that were filled in after a signature and show something else than they hold. */

import { PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { chosenValues, fieldOptions, fieldValueText } from '../../forms/fields/field-value.ts';
import { acroFormOf, allFields, type FormField, hasFlag } from '../../forms/fields/form-fields.ts';
import { appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, flagAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { annotationGlyphs } from './annotation-glyphs.ts';

const letters = (text: string) => text.normalize('NFKC').replace(/[\s\u00ad]+/g, '');
/** A format of the form may write "1234.5" as "1.234,50 €", or a date in another order. */
const digits = (text: string) => [...text.replace(/\D/g, '')].sort().join('').replace(/^0+/, '');

function heldTexts(doc: PDFDocument, field: FormField): string[] {
  if (field.type === 'text') return [fieldValueText(doc, field)];
  const chosen = chosenValues(doc, field);
  const options = fieldOptions(field);
  return chosen.flatMap((value) => [value, options.find((option) => option.value === value)?.text ?? value]);
}

function showsOther(doc: PDFDocument, field: FormField, widget: PDFDict): boolean {
  if (!appearanceStreamOf(doc, widget)) return false;
  const shown = letters(
    annotationGlyphs(doc, widget, 'Widget')
      .map(({ text }) => text)
      .join(''),
  );
  // A drawing without letters may show the value as a picture.
  if (!shown) return false;
  const held = heldTexts(doc, field).map(letters);
  if (held.some((text) => text === shown)) return false;
  const isFormatted = dictAt(dictAt(widget, 'AA') ?? dictAt(field.dict, 'AA'), 'F') !== undefined;
  return !(isFormatted && held.some((text) => digits(text) === digits(shown)));
}

/** The references of all widgets, which fields don't always know. */
function widgetRefs(doc: PDFDocument): Map<PDFDict, PDFRef> {
  const refs = new Map<PDFDict, PDFRef>();
  for (const page of doc.getPages()) {
    for (const item of resolveItems(doc, page.node.get(pdfName('Annots')))) {
      const annotation = doc.context.lookup(item);
      if (item instanceof PDFRef && annotation instanceof PDFDict) refs.set(annotation, item);
    }
  }
  return refs;
}

export function laterFieldsShowOther(doc: PDFDocument, isLater: (ref: PDFRef) => boolean): boolean {
  // Readers then draw every field themselves, from what it holds.
  if (flagAt(acroFormOf(doc), 'NeedAppearances')) return false;
  const refs = widgetRefs(doc);
  return allFields(doc).some((field) => {
    // A list shows all that it offers.
    if (!['text', 'combo'].includes(field.type) || hasFlag(field.dict, 'password')) return false;
    return field.widgets.some((widget) => {
      const parts = [refs.get(widget), field.ref, appearanceStreamOf(doc, widget)?.ref];
      return parts.some((ref) => ref && isLater(ref)) && showsOther(doc, field, widget);
    });
  });
}
