/** What a cell of an OpenDocument spreadsheet says when its program wrote a value but no text for it. */

import { attribute } from '../package/office-package.ts';
import { formatSheetNumber, isoDateText, plainNumberText } from './sheet-numbers.ts';

/** "PT12H30M00S" */
const DURATION = /^(-?)PT?(?:(\d+)H)?(?:(\d+)M)?(?:(\d+)(?:[.,]\d+)?S)?$/;

/**
 * Hours, minutes and seconds that are missing count as "00", and seconds of "00" are dropped:
 * "PT12H30M00S" gives "12:30", "PT5M7S" gives "00:05:07". Hours aren't wrapped into days, and text
 * that doesn't match comes back unchanged.
 */
function durationText(value: string): string {
  const found = DURATION.exec(value);
  if (!found) return value;
  const [hours, minutes, seconds] = found.slice(2).map((part = '') => part.padStart(2, '0'));
  return `${found[1]}${hours}:${minutes}${seconds === '00' ? '' : `:${seconds}`}`;
}

/**
 * Needed by `readRow` for cells without a paragraph. An unknown or missing type gives empty text.
 */
export function valueText(cell: Element): string {
  const value = attribute(cell, 'office:value') ?? '';
  const number = Number(value);
  switch (attribute(cell, 'office:value-type')) {
    case 'string':
      return attribute(cell, 'office:string-value') ?? '';
    case 'boolean':
      return attribute(cell, 'office:boolean-value') === 'true' ? 'WAHR' : 'FALSCH';
    case 'date':
      return isoDateText(attribute(cell, 'office:date-value') ?? '');
    case 'time':
      return durationText(attribute(cell, 'office:time-value') ?? '');
    case 'percentage':
      // `value` is tested as well because `Number('')` is 0, which would show an absent value as a
      // zero. A stored 0.19 becomes "19 %".
      return value && Number.isFinite(number) ? `${plainNumberText(number * 100)} %` : value;
    case 'currency': {
      const currency = attribute(cell, 'office:currency') ?? '';
      const sign = currency === 'EUR' ? '€' : currency;
      // Without a currency, `trim` removes the space left at the end.
      return value && Number.isFinite(number) ? `${formatSheetNumber(number, '#,##0.00')} ${sign}`.trim() : value;
    }
    case 'float':
      return value && Number.isFinite(number) ? plainNumberText(number) : value;
  }
  return '';
}
