/**
 * Amounts in the tables of OpenDocument files that only their red colour shows to be less than zero. The PDF has no colours,
 * so that they get a minus.
 */

import { attribute, children, isIn, type OfficePackage } from './office-package.ts';

/** By their names. */
export type NumberFormats = ReadonlyMap<string, Element>;

export function readNumberFormats(opened: OfficePackage): NumberFormats {
  const formats = new Map<string, Element>();
  for (const path of ['styles.xml', 'content.xml']) {
    for (const element of opened.part(path)?.querySelectorAll('*|styles > *, *|automatic-styles > *') ?? []) {
      if (isIn(element, 'number')) formats.set(attribute(element, 'style:name') ?? '', element);
    }
  }
  return formats;
}

/** "value()>=0" */
const CONDITION = /^value\(\)([<>]=?|=|!=)(-?[\d.]+)$/;

function holds(condition: string, value: number): boolean {
  const [, sign = '', digits] = CONDITION.exec(condition.replaceAll(' ', '')) ?? [];
  const limit = Number(digits);
  if (sign === '!=') return value !== limit;
  return (
    (sign.includes('<') && value < limit) ||
    (sign.includes('>') && value > limit) ||
    (sign.endsWith('=') && value === limit)
  );
}

/** What the format writes beside the number, such as "kg" or "Haben". */
function wordsBeside(formats: NumberFormats, name: string, value: number): string {
  const format = formats.get(name);
  const map = children(format, 'style:map').find((one) => holds(attribute(one, 'style:condition') ?? '', value));
  const chosen = map ? formats.get(attribute(map, 'style:apply-style-name') ?? '') : format;
  const texts = children(chosen, 'number:text').map(({ textContent }) => textContent ?? '');
  return texts.join('').replace(/\P{L}/gu, '');
}

/** Before the number or behind it; "1.500,--" has none. */
const MINUS = /[-\u2212–(]\D*\d|[^,.-]\s*[-\u2212]\s*$/;

/** `text` is what the cell shows, `format` the name of its number format. */
export function withMinus(text: string, cell: Element, format: string | undefined, formats: NumberFormats): string {
  const value = Number(attribute(cell, 'office:value'));
  if (!(value < 0) || !/[1-9]/.test(text) || MINUS.test(text)) return text;
  const name = format ?? '';
  // "5,00 Haben" and "minus 5,00" say it in words.
  if (wordsBeside(formats, name, value) !== wordsBeside(formats, name, -value)) return text;
  return text.replace(/\d/, '-$&');
}
