/** Finds fields that were filled in after a signature and show something else than they hold. */

import { PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { chosenValues, fieldOptions, fieldValueText } from '../../forms/fields/field-value.ts';
import { acroFormOf, allFields, type FormField, hasFlag } from '../../forms/fields/form-fields.ts';
import { appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, flagAt, numberArray, pdfName } from '../../pdf/objects/dict-entries.ts';
import { annotationGlyphs } from './annotation-glyphs.ts';
import { drawnBoxes } from './annotation-shapes.ts';

const letters = (text: string) => text.normalize('NFKC').replace(/[\s\u00ad]+/g, '');
/** A format of the form may write "1234.5" as "1.234,50 €", or a date in another order. */
const digits = (text: string) => [...text.replace(/\D/g, '')].sort().join('').replace(/^0+/, '');

function heldTexts(doc: PDFDocument, field: FormField): string[] {
  if (field.type === 'text') return [fieldValueText(doc, field)];
  const chosen = chosenValues(doc, field);
  const options = fieldOptions(field);
  return chosen.flatMap((value) => [value, options.find((option) => option.value === value)?.text ?? value]);
}

/** Of a field's width: its frame, its ground and the lines between its characters have all of it or none. */
const WIDEST = 0.8;

/** Drawn as outlines or as a picture, a text field may show anything. Bar codes are made of what it holds. */
function showsShapes(doc: PDFDocument, widget: PDFDict): boolean {
  const rect = numberArray(entryAt(widget, 'Rect'), 4);
  if (!rect || entryAt(widget, 'PMD')) return false;
  return drawnBoxes(doc, widget).some(([x1, y1, x2, y2]) => {
    return Math.min(x2 - x1, y2 - y1) > 1 && x2 - x1 < WIDEST * Math.abs(rect[2] - rect[0]);
  });
}

function showsOther(doc: PDFDocument, field: FormField, widget: PDFDict): boolean {
  if (!appearanceStreamOf(doc, widget)) return false;
  const shown = letters(
    annotationGlyphs(doc, widget, 'Widget')
      .map(({ text }) => text)
      .join(''),
  );
  const isTick = ['checkbox', 'radio'].includes(field.type);
  if (isTick) return shown.length > 1;
  if (!shown) return showsShapes(doc, widget);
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
    if (!['text', 'combo', 'checkbox', 'radio'].includes(field.type) || hasFlag(field.dict, 'password')) return false;
    return field.widgets.some((widget) => {
      const parts = [refs.get(widget), field.ref, appearanceStreamOf(doc, widget)?.ref];
      return parts.some((ref) => ref && isLater(ref)) && showsOther(doc, field, widget);
    });
  });
}
