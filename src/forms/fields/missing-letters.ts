/**
 * Some programs store an entry and leave the field's old drawing as it was, draw it in a font without the letters of
 * "Nguyễn", or set its second line far above the field. The entry is whole, but paper and a flattened form would show the
 * drawing.
 */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { drawnText, hasTextOutside } from '../../pdf/annotations/drawn-text.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { fieldValueText } from './field-value.ts';
import { type FormField, hasFlag } from './form-fields.ts';

export const lettersOf = (text: string) => text.replace(/[^\p{L}\p{N}]/gu, '');

/** Letters that the standard fonts lack. */
const RARE = /(?![a-zA-Z0-9ªµºÀ-ÖØ-öø-ÿŒœŠšŸŽžƒ])[\p{L}\p{N}]/gu;

export const hasRareLetters = (text: string) => text.search(RARE) >= 0;

/** Text, curved lines that may be text, and pictures. */
const MARKS = /\b(?:Tj|TJ|Do|BI|sh|c|v|y)\b|\)\s*['"]/;

export function lacksLetters(doc: PDFDocument, field: FormField, widget: PDFDict): boolean {
  if (!['text', 'combo'].includes(field.type) || hasFlag(field.dict, 'password')) return false;
  // Only a mistaken tree hands an entry on to further fields, which other readers leave empty.
  if (!field.dict.has(pdfName('V'))) return false;
  const letters = lettersOf(fieldValueText(doc, field));
  const look = letters && appearanceStreamOf(doc, widget);
  if (!look) return false;
  // What doesn't fit below is cut in any program; a longer line would go on in the next.
  if (hasFlag(field.dict, 'multiline') && hasTextOutside(doc, look.stream)) return true;
  const hasMarks = MARKS.test(new TextDecoder('latin1').decode(tryDecodeStream(doc, look.stream)));
  // Reading what is drawn would take a second in a form of thousands of fields.
  if (hasMarks && !hasRareLetters(letters)) return false;
  const drawn = lettersOf(drawnText(doc, widget));
  if (!drawn && !hasMarks) return true;
  return drawn !== letters && drawn === letters.replace(RARE, '');
}

/** Whether other programs would show less of the field's entry than this one. */
export const isDrawnShort = (doc: PDFDocument, field: FormField) =>
  field.widgets.some((widget) => lacksLetters(doc, field, widget));
