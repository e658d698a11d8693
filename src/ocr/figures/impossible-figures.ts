/** Figures that can't be what was printed, however sure the engine is: they are offered for review. */

import { parseCellValue } from '../../export/sheets/cell-value.ts';
import { DOUBTFUL, type PixelBox, type RecognizedLine } from '../words/words.ts';

/** ".715,28" lost its thousands. */
const HEADLESS = /^[+−-]?[.,‚„]\d{3}[.,‚]\d/;
/** "1.5,12" is neither an amount nor a day. */
const MIXED = /^[+−-]?\d\d?([.,])\d\d?(?!\1)[.,]\d\d?(?!\d)/;
/** "4.1:3" is "4,13", whose letters are torn. */
const TORN = /\d[.,:]%|^[+−–-]?\d+(?:[.,]\d+:\d|:\d+,\d|:\d:\d)|^\d[.,]\d[.,]\d\d[.,]\d{4}$/u;
/** So is "3.5.8" as a value, and not as the number of a section. */
const TORN_VALUE = /^[+−–-]?\d(?:[.,]\d){2}[+−–-]?$/u;
/** A speck behind a figure. */
const STAINED = /\d\d['‘’´`"]$/;
const DATE = /(?<![\d.,])(\d\d?)[.,:](\d\d?)[.,:]((?:19|20)\d\d)(?!\d)/;
/** As "13.11.", or "13." where the engine parted it, and what either may be misread as. */
const DAY = /^(?:\d\d|(?:0[1-9]|[12]\d|3[01])\.(?:0[1-9]|1[0-2]))\.$/;
const LIKE_DAY = /^[\dIilOo|]{2}(?:[.,:](?:[\dIilOo|]{2}[.,:]?)?)?$/;
/** A column of days has so many of them, and more than of others. */
const FEWEST_DAYS = 3;
/** On a bank statement every amount has a sign: one without lost it. */
const [AMOUNT, SIGNED] = [/^[+−–-]?\d[\d.]*,\d\d[+−–-]?$/u, /^[+−–-]|[+−–-]$/u];
const [FEWEST_SIGNED, LEAST_SIGNED] = [4, 0.75];
/** Among amounts with their cents, "72723" lost its comma, "3:22" had one, and "11,198" took the tax code "B" for a digit. */
const WITHOUT_CENTS = /^[+−–-]?(?!(?:19|20)\d\d$)(?:\d{3,}|\d{1,3}(?:\.\d{3})+|\d[\d.]*,\d{3,}|\d+[:;]\d\d)[+−–-]?$/u;
const WITH_CENTS = /^[+−–-]?\d[\d.]*,\d\d(?: ?[A-Z]|[+−–-])?$/u;
const [FEWEST_WITH_CENTS, LEAST_WITH_CENTS] = [4, 0.75];
/** The same among values as "12,5": "1515" was "151,5". */
const [WITHOUT_TENTHS, WITH_TENTHS] = [/^(?!(?:19|20)\d\d$)\d{3,}$/, /^[<>]?\d+,\d$/];
/** The same among temperatures, whose unit may touch them: "-20°C" was "-2,0 °C". */
const [WHOLE_DEGREES, TENTHS] = [/^[+−–-]?\d{2,}°C?$/u, /^[+−–-]?\d+,\d(?:°C?)?$/u];
/** In "10³/µl" the slash may be lost, and the raised digit is read as a sign. */
const [TEN, MICROLITRE] = [/^1[0O][^\d.,]?[.,]?$/, /^\/?µl(?!\p{L})/u];
/** Among article numbers such as "T50-123", "750123" lost its letter. */
const [WITH_LETTER, DIGITS_ALONE] = [/^(?=.*\d)(?=.*\p{Lu})[\p{Lu}\d./–-]{4,}$/u, /^\d[\d./–-]{2,}\d$/];
/** On a blurred photo, the comma of "77,7" is read as a point. Where a page has others with commas, that shows. */
const [WITH_POINT, WITH_COMMA] = [/^[<>]?[+−–-]?\d+\.\d{1,2}[%€]?$/u, /^[<>]?[+−–-]?\d[\d.]*,\d{1,2}[%€]?$/u];
const FEWEST_COMMAS = 3;
/** Of a figure's height: what stands closer before or behind it is of the same cell, such as the heading of "1.2 Leistungen". */
const APART = 1;
const HEADING = /^\p{Lu}\p{Ll}{4}/u;
/** As the numbers of items, or how many there are of each: among them, "il" and "<" were figures, but "€" or "Nr" is their name. */
const [COUNT, SHORT] = [/^\d{1,3}(?:,\d{1,2})?$/, /^(?!\d+[.%]?$|[€%]$|\p{Lu}\p{L}$)\S{1,2}$/u];
const [FEWEST_ALIKE, LEAST_ALIKE] = [4, 0.75];
/** Such signs close before a figure were digits: ";8,11" is "18,11". */
const MISREAD_DIGITS = /^[;:=!~_<>[\]|'‘’´`"„“”°]+$/;
/** Of a figure's height: how even the ends of a column are, and how close the signs of a word stand. */
const [EVEN, CLOSE] = [0.4, 0.35];

/** A bracket at a figure whose other half is missing was the line of a cell. "3)" numbers an item. */
const [OPENED, CLOSED] = [/^[([{]\d[^)\]}]*$/, /^[^([{]*(?:\d[\]}]|,\d\d\))$/];

/** Of text, the other half may stand in the next line. */
function withHalfBrackets(lines: readonly RecognizedLine[]): RecognizedLine['words'] {
  const texts = lines.map(({ words }) => words.map(({ text }) => text).join(' '));
  return lines.flatMap(({ words }, index) => {
    const [isClosed, isOpened] = [
      /[)\]}]/.test(texts[index] + texts[index + 1]),
      /[([{]/.test(texts[index - 1] + texts[index]),
    ];
    return words.filter(({ text }) => (OPENED.test(text) && !isClosed) || (CLOSED.test(text) && !isOpened));
  });
}

function isImpossible(text: string): boolean {
  const [, day, month, year] = DATE.exec(text) ?? [];
  return (
    HEADLESS.test(text) ||
    STAINED.test(text) ||
    MIXED.test(text) ||
    TORN.test(text) ||
    (!!day && typeof parseCellValue(`${day}.${month}.${year}`) === 'string')
  );
}

/** Makes words doubtful, so that they are reviewed. */
export function offerImpossibleFigures(lines: readonly RecognizedLine[]): void {
  const words = lines.flatMap((line) => line.words);
  const likeDays = words.filter(({ text }) => LIKE_DAY.test(text.trim()));
  const isAmongDays = ({ x0, y0, y1 }: PixelBox) => {
    const column = likeDays.filter(({ bbox }) => Math.abs(bbox.x0 - x0) < EVEN * (y1 - y0));
    const days = column.filter(({ text }) => DAY.test(text.trim())).length;
    return days >= FEWEST_DAYS && days > column.length / 2;
  };
  const amounts = words.filter(({ text }) => AMOUNT.test(text.trim()));
  const isAmongSigned = ({ x1, y0, y1 }: PixelBox) => {
    const column = amounts.filter(({ bbox }) => Math.abs(bbox.x1 - x1) < EVEN * (y1 - y0));
    const signed = column.filter(({ text }) => SIGNED.test(text.trim())).length;
    return signed >= FEWEST_SIGNED && signed >= LEAST_SIGNED * column.length;
  };
  const figures = words.filter(({ text }) => [WITH_CENTS, WITHOUT_CENTS].some((kind) => kind.test(text.trim())));
  const isAmongCents = ({ x1, y0, y1 }: PixelBox) => {
    const column = figures.filter(({ bbox }) => Math.abs(bbox.x1 - x1) < y1 - y0);
    const withCents = column.filter(({ text }) => WITH_CENTS.test(text.trim())).length;
    return withCents >= FEWEST_WITH_CENTS && withCents >= LEAST_WITH_CENTS * column.length;
  };
  /** Whether it stands in a column, even on either side, that has such texts nearly throughout. */
  const isAmong = (usual: RegExp, odd: RegExp, box: PixelBox) => {
    const column = words.filter(({ text }) => usual.test(text.trim()) || odd.test(text.trim()));
    return (['x0', 'x1'] as const).some((side) => {
      const even = column.filter(({ bbox }) => Math.abs(bbox[side] - box[side]) < EVEN * (box.y1 - box.y0));
      const count = even.filter(({ text }) => usual.test(text.trim())).length;
      return count >= FEWEST_ALIKE && count >= LEAST_ALIKE * even.length;
    });
  };
  const isAmongTenths = ({ x0, x1 }: PixelBox) => {
    const column = words.filter(({ bbox }) => bbox.x0 < x1 && bbox.x1 > x0);
    const [tenths, whole] = [TENTHS, WHOLE_DEGREES].map((kind) => column.filter(({ text }) => kind.test(text.trim())));
    return tenths.length >= FEWEST_ALIKE && tenths.length >= LEAST_ALIKE * (tenths.length + whole.length);
  };
  const hasCommas = words.filter(({ text }) => WITH_COMMA.test(text.trim())).length >= FEWEST_COMMAS;
  /** The number of an item, such as "1.2", is the first of its row, and that of a section stands within text. */
  const isValue = ({ x0, x1, y0, y1 }: PixelBox) => {
    const [middle, apart] = [(y0 + y1) / 2, APART * (y1 - y0)];
    const row = words.filter(({ bbox }) => bbox.y0 < middle && bbox.y1 > middle);
    const before = row.filter(({ bbox }) => bbox.x1 <= x0 + apart / 2 && bbox.x0 < x0);
    const isHeading = row.some(({ text, bbox }) => bbox.x0 > x0 && bbox.x0 - x1 < apart && HEADING.test(text));
    return before.length > 0 && before.every(({ bbox }) => x0 - bbox.x1 > apart) && !isHeading;
  };
  const strays = words.filter(({ text }) => MISREAD_DIGITS.test(text.trim()));
  const isHeadLost = ({ x0, y0, y1 }: PixelBox) =>
    strays.some(({ bbox }) => {
      const gap = (x0 - bbox.x1) / (y1 - y0);
      return Math.abs(gap) < CLOSE && bbox.y0 < y1 && bbox.y1 > y0;
    });
  const torn = new Set(withHalfBrackets(lines));
  for (const [index, word] of words.entries()) {
    const text = word.text.trim();
    const isPower = TEN.test(text) && MICROLITRE.test(words[index + 1]?.text.trim() ?? '');
    const isDegreeOdd = WHOLE_DEGREES.test(text) && isAmongTenths(word.bbox);
    const isSignLost = AMOUNT.test(text) && !SIGNED.test(text) && isAmongSigned(word.bbox);
    const isNoDay = LIKE_DAY.test(text) && !DAY.test(text) && isAmongDays(word.bbox);
    const isMarkLost = WITHOUT_CENTS.test(text) && isAmongCents(word.bbox);
    const isNoCount = SHORT.test(text) && isAmong(COUNT, SHORT, word.bbox);
    const isLetterLost = DIGITS_ALONE.test(text) && isAmong(WITH_LETTER, DIGITS_ALONE, word.bbox);
    const isTenthLost = WITHOUT_TENTHS.test(text) && isAmong(WITH_TENTHS, WITHOUT_TENTHS, word.bbox);
    const isPointed = hasCommas && (WITH_POINT.test(text) || TORN_VALUE.test(text)) && isValue(word.bbox);
    const isCut = /^\d/.test(text) && isHeadLost(word.bbox);
    const isOdd =
      isNoDay ||
      isSignLost ||
      isMarkLost ||
      isNoCount ||
      isTenthLost ||
      isPointed ||
      isCut ||
      isLetterLost ||
      isPower ||
      isDegreeOdd;
    if (isOdd || torn.has(word) || isImpossible(text)) word.confidence = Math.min(word.confidence, DOUBTFUL);
  }
}
