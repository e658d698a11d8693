/** Finds fields that were filled in after a signature and show something else than they hold. */

import { PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { readActionScript } from '../../forms/fields/field-scripts.ts';
import { chosenValues, fieldOptions, fieldValueText } from '../../forms/fields/field-value.ts';
import { acroFormOf, allFields, type FormField, hasFlag, isTick } from '../../forms/fields/form-fields.ts';
import { appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, flagAt, numberArray, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { annotationGlyphs, isPale, type PlacedGlyph } from './annotation-glyphs.ts';
import { drawnBoxes } from './annotation-shapes.ts';
import { type IsLater, laterLooks } from './drawn-later.ts';
import { showsFormatted } from './formatted-entries.ts';
import { readsOtherwise } from './turned-letters.ts';

const letters = (text: string) => text.normalize('NFKC').replace(/[\s\u00ad]+/g, '');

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
  /** Its letters are turned or set so that people read others. */
  isTurned: boolean;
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

/** `pageTurn`: by how many degrees the page is shown turned. */
function whatShows(doc: PDFDocument, widget: PDFDict, pageTurn: number): Shown {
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
    isTurned: readsOtherwise(glyphs, [pageTurn, numberAt(dictAt(widget, 'MK'), 'R') ?? 0]),
  };
}

/** Of a button: as it is, under the mouse and while it is pressed. */
export const CAPTIONS = ['CA', 'RC', 'AC'];

interface Surroundings {
  /** Readers draw the fields themselves, from what they hold. */
  mayBeBlank: boolean;
  pageTurn: number;
}

function showsOther(doc: PDFDocument, field: FormField, widget: PDFDict, around: Surroundings): boolean {
  if (!appearanceStreamOf(doc, widget)) return false;
  const { text, hasShapes, isTurned } = whatShows(doc, widget, around.pageTurn);
  if (isTick(field)) return text.length > 1;
  if (isTurned) return true;
  if (field.type === 'button') {
    const style = dictAt(widget, 'MK');
    return !!text && !CAPTIONS.some((key) => text === letters(decodePdfText(entryAt(style, key))));
  }
  if (field.type === 'list') {
    const offered = fieldOptions(field).map((option) => option.text);
    return !letters(offered.join('')).includes(text);
  }
  const held = heldTexts(doc, field).map(letters);
  if (!text) return hasShapes || (!around.mayBeBlank && held.some(Boolean));
  if (held.some((value) => value === text)) return false;
  const format = readActionScript(doc, widget, 'F') ?? readActionScript(doc, field.dict, 'F');
  return format === undefined || !held.some((value) => showsFormatted(value, text, format));
}

/** The references of all widgets, which fields don't always know, and by how many degrees their pages are shown turned. */
function widgetPlaces(doc: PDFDocument): Map<PDFDict, { ref: PDFRef; pageTurn: number }> {
  const places = new Map<PDFDict, { ref: PDFRef; pageTurn: number }>();
  for (const page of doc.getPages()) {
    const pageTurn = pageRotation(page);
    for (const item of resolveItems(doc, page.node.get(pdfName('Annots')))) {
      const annotation = doc.context.lookup(item);
      if (item instanceof PDFRef && annotation instanceof PDFDict) places.set(annotation, { ref: item, pageTurn });
    }
  }
  return places;
}

export function laterFieldsShowOther(doc: PDFDocument, isLater: IsLater): boolean {
  const mayBeBlank = flagAt(acroFormOf(doc), 'NeedAppearances') === true;
  const places = widgetPlaces(doc);
  return allFields(doc).some((field) => {
    if (['signature', 'unknown'].includes(field.type) || hasFlag(field.dict, 'password')) return false;
    return field.widgets.some((widget) => {
      const { ref, pageTurn } = places.get(widget) ?? { ref: field.ref, pageTurn: 0 };
      const around = { mayBeBlank, pageTurn };
      return !!ref && laterLooks(doc, ref, widget, isLater).some((look) => showsOther(doc, field, look, around));
    });
  });
}
