/** What an Excel file shows, read without the program's own reader: the texts and numbers of its visible cells. */

import { strFromU8, unzipSync } from 'fflate';
import { parseXml } from '../../src/formats/xml.ts';

/** Built-in formats that show a number as a number. */
const NUMBER_FORMAT_IDS = new Set([0, 1, 2, 3, 4, 9, 10, 11, 37, 38, 39, 40, 48]);
/** Dates, times, fractions, thousands left out, and sections that show no digits. */
const NO_PLAIN_NUMBER = /[dmyhs/]|[0#],+(?![0#])|(^|;)[^0#?@;]*(;|$)/i;

/**
 * A missing root gives an empty list, so a workbook without styles or shared strings needs no
 * check of its own.
 */
const all = (root: Element | undefined, selector: string) => Array.from(root?.querySelectorAll(selector) ?? []);

function visibleCells(sheet: Element | undefined): Element[] {
  const hidden = all(sheet, 'col[hidden="1"], col[hidden="true"]').map((column) =>
    ['min', 'max'].map((end) => Number(column.getAttribute(end))),
  );
  return all(sheet, 'row:not([hidden="1"], [hidden="true"]) > c').filter((cell) => {
    const letters = /^[A-Z]*/.exec(cell.getAttribute('r') ?? '')![0];
    // Reads the letters as a number in base 26 with A as 1: `AB12` gives 1 * 26 + 2 = 28, which
    // compares with the `min` and `max` of hidden columns. A cell without a reference gets 0 and
    // so lies in no hidden range.
    const column = Array.from(letters).reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0);
    return !hidden.some(([first, last]) => column >= first && column <= last);
  });
}

export function readSheetSource(bytes: Uint8Array): { strings: Element[]; numbers: number[] } {
  const parts = unzipSync(bytes, { filter: ({ name }) => /\.(xml|rels)$/.test(name) });
  const part = (name: string) => parts[`xl/${name}`] && parseXml(strFromU8(parts[`xl/${name}`]));
  const targets = all(part('_rels/workbook.xml.rels'), 'Relationship');
  // The ending matches both `hidden` and `veryHidden`.
  const cells = all(part('workbook.xml'), 'sheet:not([state$="idden"])').flatMap((sheet) => {
    const id = Array.from(sheet.attributes).find(({ localName }) => localName === 'id')?.value;
    const target = targets.find((entry) => entry.getAttribute('Id') === id)?.getAttribute('Target') ?? '';
    // Targets are written from the package's root or relative to `xl`: `/xl/worksheets/sheet1.xml`
    // and `worksheets/sheet1.xml` both become the latter, which `part` expects.
    return visibleCells(part(target.replace(/^\/?xl\//, '')));
  });

  const styles = part('styles.xml');
  const showsNumber = all(styles, 'cellXfs > xf').map((format) => {
    const id = Number(format.getAttribute('numFmtId'));
    const code = styles?.querySelector(`numFmt[numFmtId="${id}"]`)?.getAttribute('formatCode');
    // Quoted words, brackets and escaped characters go first, since their letters would pass for
    // date codes: `0.0 "days"` is a number although it holds a d and a y.
    return code ? !NO_PLAIN_NUMBER.test(code.replace(/"[^"]*"|\[[^\]]*\]|[\\_*]./g, '')) : NUMBER_FORMAT_IDS.has(id);
  });
  const shared = all(part('sharedStrings.xml'), 'si');
  const valuesOf = (wanted: (cell: Element) => boolean) =>
    cells.filter(wanted).map((cell) => Number.parseFloat(cell.querySelector('v')?.textContent ?? ''));
  // A cell without a type is a number, and one without a style takes the first, as `Number(null)`
  // is 0. Only an explicit `false` excludes, so cells still count when the style is missing.
  const isNumber = (cell: Element) =>
    (cell.getAttribute('t') ?? 'n') === 'n' && showsNumber[Number(cell.getAttribute('s'))] !== false;
  return {
    strings: valuesOf((cell) => cell.getAttribute('t') === 's').flatMap((index) => shared[index] ?? []),
    numbers: valuesOf(isNumber).filter(Number.isFinite),
  };
}

/** Those that the text doesn't show with their sign, however it rounds them. */
export function missingNumbers(numbers: readonly number[], text: string): number[] {
  const shown = Array.from(
    text.matchAll(/([-(]?)(\d[\d.]*)(?:,(\d+))?(?:E([+-]?\d+))?\)?( %)?/g),
    ([, minus, whole, fraction = '', exponent = '0', percent]) => {
      // The unit is the value of the last digit shown, in German notation: `12,5 %` has the digits
      // 125 and the unit 10 ** (0 - 1 - 2) = 0.001, so its value is 0.125.
      const unit = 10 ** (Number(exponent) - fraction.length - (percent ? 2 : 0));
      return { value: (minus ? -1 : 1) * Number(whole.replaceAll('.', '') + fraction) * unit, unit };
    },
  );
  // Half a unit is what rounding may take away: 2.346 counts as shown by `2,35`, being 0.004 off
  // with 0.005 allowed. The small extras absorb floating-point error.
  const isShown = (number: number) =>
    shown.some(({ value, unit }) => Math.abs(value - number) <= 0.5001 * unit + 1e-14 * Math.abs(number));
  return [...new Set(numbers)].filter((number) => !isShown(number));
}
