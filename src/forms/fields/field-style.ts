/** How a widget says it should look: its place, colours, border and type size. */

import { type PDFDict, type PDFDocument, PDFNumber, type PDFPage, PDFString } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import {
  dictAt,
  entryAt,
  hasName,
  itemsOf,
  numberArray,
  numberAt,
  pdfName,
  readNumberArray,
} from '../../pdf/objects/dict-entries.ts';
import { decodePdfText, escapePdfString } from '../../pdf/pdf-strings.ts';
import { acroFormOf, inherited } from './form-fields.ts';

export function widgetRect(widget: PDFDict | undefined): Rect {
  return normalizeRect(numberArray(entryAt(widget, 'Rect'), 4) ?? [0, 0, 0, 0]);
}

/** Where the page has form fields. */
export function fieldRects(page: PDFPage): Rect[] {
  return pageAnnots(page)
    .filter((annot) => hasName(annot, 'Subtype', 'Widget'))
    .map(widgetRect);
}

/** BC is the border, BG the fill. One, three or four parts; none for no colour. */
export function widgetColor(widget: PDFDict | undefined, key: 'BC' | 'BG'): number[] {
  return readNumberArray(entryAt(dictAt(widget, 'MK'), key)) ?? [];
}

export function borderWidthOf(widget: PDFDict): number {
  const older = itemsOf(entryAt(widget, 'Border'))[2];
  return numberAt(dictAt(widget, 'BS'), 'W') ?? (older instanceof PDFNumber ? older.asNumber() : 1);
}

/** The operators that set font and colour: the widget's own, else those of its field, its groups, the form. */
export function defaultAppearance(doc: PDFDocument, widget: PDFDict): string {
  return decodePdfText(inherited(widget, 'DA') ?? entryAt(acroFormOf(doc), 'DA'));
}

export const FONT_SIZE = /[\d.]+(?=\s+Tf)/;

/** 0 lets the text adapt to the field. */
export function fontSizeOf(appearance: string): number {
  return Number(FONT_SIZE.exec(appearance)?.[0]) || 0;
}

/** What is typed from now on grows with the widget; an automatic size does so by itself. */
export function scaleFontSize(doc: PDFDocument, widget: PDFDict, factor: number): void {
  const appearance = defaultAppearance(doc, widget);
  const size = fontSizeOf(appearance);
  if (!size) return;
  const scaled = appearance.replace(FONT_SIZE, formatPdfNumber(size * factor));
  widget.set(pdfName('DA'), PDFString.of(escapePdfString(scaled)));
}

const COLOR_PARTS: Partial<Record<string, number>> = { g: 1, rg: 3, k: 4 };

export function textColorOf(appearance: string): number[] {
  const words = appearance.replaceAll('/', ' /').split(/\s+/);
  const at = words.findLastIndex((word) => COLOR_PARTS[word] !== undefined);
  const parts = at < 0 ? [] : words.slice(Math.max(0, at - COLOR_PARTS[words[at]]!), at).map(Number);
  return parts.length > 0 && parts.every(Number.isFinite) ? parts : [0];
}
