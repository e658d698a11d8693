/** Finds fields that were filled in after a signature and show something else than they hold. */

import { PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { chosenValues, fieldOptions, fieldValueText } from '../../forms/fields/field-value.ts';
import { acroFormOf, allFields, type FormField, hasFlag, isTick } from '../../forms/fields/form-fields.ts';
import { appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, flagAt, numberArray, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { annotationGlyphs, isPale, type PlacedGlyph } from './annotation-glyphs.ts';
import { drawnBoxes } from './annotation-shapes.ts';
import { type IsLater, laterLooks } from './drawn-later.ts';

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

interface Shown {
  text: string;
  /** Lines or a picture that are no frame. Drawn as such, a text field may show anything. */
  hasShapes: boolean;
}

/** What frames and arrows leave of a field at the least, along its text. */
const ROOM = 0.7;

/** A field cuts off an entry that is too long for it. Of one that has room, nothing may be missing. */
function lettersInSight(glyphs: readonly PlacedGlyph[], width: number, height: number): PlacedGlyph[] {
  if (!glyphs.some(({ isCut }) => isCut)) return [...glyphs];
  const [x1, y1, x2, y2] = boundingRect(
    glyphs.flatMap(({ matrix, width: own }) =>
      cornersOf([0, 0, own, 0.5]).map((corner) => transformPoint(matrix, corner)),
    ),
  );
  const fits = x2 - x1 <= ROOM * width && y2 - y1 <= ROOM * height;
  return glyphs.filter(({ isCut }) => !(fits && isCut));
}

/** Of the largest letters in a field. Smaller ones are overlooked beside them. */
const SMALLEST_SHARE = 0.5;

const heightOf = ({ matrix }: PlacedGlyph) => Math.hypot(matrix[2], matrix[3]);

function whatShows(doc: PDFDocument, widget: PDFDict): Shown {
  const [x1, y1, x2, y2] = numberArray(entryAt(widget, 'Rect'), 4) ?? [0, 0, 0, 0];
  const boxes = drawnBoxes(doc, widget).filter((box) => Math.min(box[2] - box[0], box[3] - box[1]) > 1);
  const isWide = (box: Rect) => box[2] - box[0] >= WIDEST * Math.abs(x2 - x1);
  const all = annotationGlyphs(doc, widget, 'Widget');
  const largest = Math.max(...all.map(heightOf));
  const drawn = all.filter(
    (glyph) => !glyph.isLost && heightOf(glyph) >= SMALLEST_SHARE * largest && (!isPale(glyph) || boxes.some(isWide)),
  );
  const glyphs = lettersInSight(drawn, Math.abs(x2 - x1), Math.abs(y2 - y1));
  return {
    text: letters(glyphs.map(({ text }) => text).join('')),
    // Bar codes are made of what the field holds.
    hasShapes: !entryAt(widget, 'PMD') && !boxes.every(isWide),
  };
}

/** Of a button: as it is, under the mouse and while it is pressed. */
export const CAPTIONS = ['CA', 'RC', 'AC'];

/** `mayBeBlank`: readers draw the fields themselves, from what they hold. */
function showsOther(doc: PDFDocument, field: FormField, widget: PDFDict, mayBeBlank: boolean): boolean {
  if (!appearanceStreamOf(doc, widget)) return false;
  const { text, hasShapes } = whatShows(doc, widget);
  if (isTick(field)) return text.length > 1;
  if (field.type === 'button') {
    const style = dictAt(widget, 'MK');
    return !!text && !CAPTIONS.some((key) => text === letters(decodePdfText(entryAt(style, key))));
  }
  if (field.type === 'list') {
    const offered = fieldOptions(field).map((option) => option.text);
    return !letters(offered.join('')).includes(text);
  }
  const held = heldTexts(doc, field).map(letters);
  if (!text) return hasShapes || (!mayBeBlank && held.some(Boolean));
  if (held.some((value) => value === text)) return false;
  const isFormatted = dictAt(dictAt(widget, 'AA') ?? dictAt(field.dict, 'AA'), 'F') !== undefined;
  return !(isFormatted && held.some((value) => digits(value) === digits(text)));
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

export function laterFieldsShowOther(doc: PDFDocument, isLater: IsLater): boolean {
  const mayBeBlank = flagAt(acroFormOf(doc), 'NeedAppearances') === true;
  const refs = widgetRefs(doc);
  return allFields(doc).some((field) => {
    if (['signature', 'unknown'].includes(field.type) || hasFlag(field.dict, 'password')) return false;
    return field.widgets.some((widget) => {
      const ref = refs.get(widget) ?? field.ref;
      return !!ref && laterLooks(doc, ref, widget, isLater).some((look) => showsOther(doc, field, look, mayBeBlank));
    });
  });
}
