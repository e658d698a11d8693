/** How a spreadsheet shows its numbers, dates and times, in German notation. */

const MILLISECONDS_PER_DAY = 86_400_000;
const FIRST_DAY = Date.UTC(1899, 11, 30);

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** `serial` counts days from 30 December 1899. */
export function serialDateText(serial: number, withTime: boolean, withSeconds = false): string {
  const unit = withSeconds ? 1000 : 1;
  const date = new Date(Math.round((FIRST_DAY + serial * MILLISECONDS_PER_DAY) / unit) * unit);
  if (Number.isNaN(date.getTime())) return String(serial);
  const day = `${twoDigits(date.getUTCDate())}.${twoDigits(date.getUTCMonth() + 1)}.${date.getUTCFullYear()}`;
  if (!withTime || Number.isInteger(serial)) return day;
  const seconds = withSeconds ? `:${twoDigits(date.getUTCSeconds())}` : '';
  return `${day} ${twoDigits(date.getUTCHours())}:${twoDigits(date.getUTCMinutes())}${seconds}`;
}

const nameOf = (date: Date, part: 'month' | 'weekday', style: 'short' | 'long') =>
  date.toLocaleDateString('de', { [part]: style, timeZone: 'UTC' }).replace('.', '');

/** The country's own long date, whatever order the code beside it has. */
const SYSTEM_LONG_DATE = /\[\$-F800\]/i;

/**
 * A month, a weekday or a birthday without its year, in the order that `code` gives. Undefined where it shows a whole
 * date or a time without a weekday.
 */
export function partialDateText(serial: number, code: string): string | undefined {
  const fields = formatFields(code);
  const isWhole = /h/i.test(fields) || (/d/i.test(fields) && /m/i.test(fields) && /y/i.test(fields));
  if (isWhole && (!/ddd/i.test(fields) || /a\/p|am\/pm/i.test(code))) return undefined;
  const date = new Date(Math.round(FIRST_DAY + serial * MILLISECONDS_PER_DAY));
  if (Number.isNaN(date.getTime())) return undefined;
  const numbers = { d: date.getUTCDate(), m: date.getUTCMonth() + 1, y: date.getUTCFullYear() };
  const times = { h: date.getUTCHours(), m: date.getUTCMinutes(), s: date.getUTCSeconds() };
  const shown = SYSTEM_LONG_DATE.test(code)
    ? 'dddd, d. mmmm yyyy'
    : sectionsOf(code)[0].replace(/(?<!\\)\[[^\]]*\]/g, '');
  let isTime = false;
  return shown
    .replace(/"([^"]*)"?|\\(.)|[_*].|y+|m+|d+|h+|s+|\//gi, (piece, quoted, escaped) => {
      // It stands for the country's own sign between the parts of a date.
      if (piece === '/') return '.';
      const letter = piece[0].toLowerCase();
      if (quoted !== undefined || escaped !== undefined) return quoted ?? escaped;
      // Behind the hour, "m" stands for minutes.
      isTime = letter === 'h' || (isTime && letter !== 'd' && letter !== 'y');
      if (isTime && letter in times) return twoDigits(times[letter as 'h' | 'm' | 's']);
      if (!(letter in numbers)) return ' ';
      if (letter === 'y') return piece.length > 2 ? String(numbers.y) : twoDigits(numbers.y % 100);
      if (piece.length < 3) return String(numbers[letter as 'd' | 'm']).padStart(piece.length, '0');
      return nameOf(date, letter === 'm' ? 'month' : 'weekday', piece.length > 3 ? 'long' : 'short');
    })
    .trim();
}

/** "2024-01-31T08:30:00" */
export function isoDateText(value: string): string {
  const [, year, month, day, time] = /^(\d{4})-(\d\d)-(\d\d)(?:T(\d\d:\d\d))?/.exec(value) ?? [];
  if (!year) return value;
  return `${day}.${month}.${year}${time && time !== '00:00' ? ` ${time}` : ''}`;
}

/** The letters of a format code that stand for parts of a date or a time, and what else it has beside literal text. */
export function formatFields(code: string): string {
  const shown = code.replace(/"[^"]*"?|\\./g, '').split(';')[0];
  // Of the bracketed parts only summed hours, minutes and seconds matter.
  const letters = shown.replace(/\[(?![hms]+\])[^\]]*\]/gi, '');
  return letters.replace(/\.0+/g, '').replace(/AM\/PM|A\/P|general/gi, '');
}

export const isTimeOfDay = (fields: string): boolean => /[hs]|\[m+\]/i.test(fields) && !/[dy#0?]/i.test(fields);

/** Decimals of a second, as in "mm:ss.00". */
export const secondDecimals = (code: string): number =>
  /s\]?\.(0+)/i.exec(code.replace(/"[^"]*"?|\\./g, ''))?.[1].length ?? 0;

/**
 * `code` says whether hours end at 24 or are summed up, and whether seconds show. A race is decided by the seconds'
 * `decimals`.
 */
export function serialTimeText(serial: number, code: string, decimals = 0): string {
  const unit = 10 ** Math.min(3, decimals);
  const parts = Math.round(Math.abs(serial) * 86_400 * unit);
  const seconds = Math.floor(parts / unit);
  const fraction = decimals > 0 ? `,${String(parts % unit).padStart(Math.min(3, decimals), '0')}` : '';
  const shown = /s/i.test(code) ? `:${twoDigits(seconds % 60)}${fraction}` : '';
  const sign = serial < 0 ? '-' : '';
  const minutes = Math.floor(seconds / 60);
  if (/\[m+\]/i.test(code)) return `${sign}${minutes}${shown}`;
  if (/\[s+\]/i.test(code)) return `${sign}${seconds}${fraction}`;
  if (!/[hm]/i.test(code)) return `${sign}${twoDigits(seconds % 60)}${fraction}`;
  if (!/h/i.test(code)) return `${sign}${twoDigits(minutes % 60)}${shown}`;
  const hours = Math.floor(minutes / 60);
  return `${sign}${twoDigits(/\[h+\]/i.test(code) ? hours : hours % 24)}:${twoDigits(minutes % 60)}${shown}`;
}

/** Rounds the decimal text half away from zero: 1.005 is 1,01, which binary arithmetic misses. */
function decimalDigits(value: number, places: number, shift: number): [whole: string, fraction: string] {
  const [mantissa, exponent = '0'] = String(Number(Math.abs(value).toPrecision(15))).split('e');
  const [whole, fraction = ''] = mantissa.split('.');
  const point = whole.length + Number(exponent) + shift;
  const digits = `${'0'.repeat(Math.max(0, 1 - point))}${whole}${fraction}`.padEnd(Math.max(1, point), '0');
  const at = Math.max(1, point);
  const kept = digits.slice(0, at + places).padEnd(at + places, '0');
  const rounded = digits[at + places] >= '5' ? String(BigInt(kept) + 1n).padStart(kept.length, '0') : kept;
  const end = rounded.length - places;
  return [rounded.slice(0, end).replace(/^0+(?=\d)/, ''), rounded.slice(end)];
}

interface Decimals {
  least: number;
  most: number;
  /** Before the point, filled up with zeros. */
  wholeDigits?: number;
  grouped?: boolean;
  /** Powers of ten to multiply with first. */
  shift?: number;
}

function germanNumber(value: number, { least, most, wholeDigits = 1, grouped, shift = 0 }: Decimals): string {
  const [digits, fraction] = decimalDigits(value, most, shift);
  const whole = digits.padStart(wholeDigits, '0');
  const shown = fraction.slice(0, least) + fraction.slice(least).replace(/0+$/, '');
  return (grouped ? whole.replace(/\B(?=(\d{3})+$)/g, '.') : whole) + (shown && `,${shown}`);
}

/** What is smaller would lose its digits, or read as nothing at all: "2,3E-12". */
const SMALLEST_PLAIN = 1e-7;

/** As a cell without a format shows it, without its sign. */
function generalText(value: number): string {
  const size = Math.abs(value);
  if (size > 0 && size < SMALLEST_PLAIN) return scientificText(size, { least: 0, most: 5 }, 1, '-', 2);
  return germanNumber(value, { least: 0, most: 10 });
}

export const plainNumberText = (value: number): string => (value < 0 ? '-' : '') + generalText(value);

const QUOTED = /"[^"]*"?|\\./g;
const WIDTHS_AND_BRACKETS = /[_*].|\[[^\]]*\]/g;

/** In quotes, or letter by letter behind backslashes: "kg", \k\g. An amount's own sign is added in its German place. */
const LITERALS =
  /\[[^\]]*\]|"(?! *€ *")([^"]*)"|\\([\p{L}\p{N}\p{P}\p{Sm}°]| (?=\\[\p{L}°]|°))|([°‰][CF]?|[^\p{ASCII}\p{Sc}\s]|~| (?="(?! *€ *")))/gu;

/**
 * Texts beside each other are one. So is a currency's sign with the text behind it: "12,50 €/Std." has it in front of the
 * unit, where plain amounts have it at their end.
 */
const withJoinedTexts = (section: string): string =>
  section
    .replace(/"[^"]*"|\\.|_.|\*.|(?:\[\$([^\]-]+)[^\]]*\]|(€))(?=(?:\\? )*"\s*[^"\s])/g, (piece, named, sign) =>
      (named ?? sign) ? `"${named ?? sign}"` : piece,
    )
    .replace(
      /"[^"]*"(?:(?:\\? )*"[^"]*")+/g,
      (texts) => `"${texts.replace(/"((?:\\? )*)"/g, (_, gap) => gap.replaceAll('\\', '')).replaceAll('"', '')}"`,
    );

/** What stands before or after the number, such as a unit. */
function literals(section: string): [before: string, after: string] {
  const digit = section.replace(/"[^"]*"?|\\.|\[[^\]]*\]/g, (text) => ' '.repeat(text.length)).search(/[0#?]|general/i);
  const texts = (part: string) => Array.from(part.matchAll(LITERALS), ([, ...found]) => found.join('')).join('');
  if (digit < 0) return [texts(section), ''];
  const start = section.slice(0, digit);
  // "CHF 99,50"
  const gap = /"(?: |\\ )+$/.test(start) && !start.includes('€') ? ' ' : '';
  return [texts(start) + gap, texts(section.slice(digit))];
}

/** A date or time with the texts that its format puts before and after it: "18:00 Uhr". */
export function withFormatText(shown: string, code: string): string {
  const section = sectionsOf(code)[0]
    .replace(/\[(?![hms]+\])[^\]]*\]/gi, '')
    .replace(/\\ /g, ' ');
  const [, before = '', after = ''] = /^(?:"([^"]*)")?[^"]+(?:"([^"]*)")?$/.exec(section.trim()) ?? [];
  return `${before.trimEnd()} ${shown} ${after.trimStart()}`.trim();
}

/** Semicolons in quotes or behind a backslash separate nothing. */
function sectionsOf(code: string): string[] {
  const sections = [''];
  for (const [piece] of code.matchAll(/"[^"]*"?|\\.|./gs)) {
    if (piece === ';') sections.push('');
    else sections[sections.length - 1] += piece;
  }
  // Some writers leave nothing but empty quotes where numbers are hidden.
  return sections.map((section) => section.replaceAll('""', ''));
}

/** "1,23E-05". With several places before the point, the exponent moves in steps of that many. */
function scientificText(value: number, decimals: Decimals, step: number, sign: string, exponentDigits: number): string {
  let exponent = Math.floor(Number(value.toExponential().split('e')[1]) / step) * step;
  if (decimalDigits(value, decimals.most, -exponent)[0].length > step) exponent += step;
  const digits = String(Math.abs(exponent)).padStart(exponentDigits, '0');
  return `${germanNumber(value, { ...decimals, shift: -exponent })}E${exponent < 0 ? '-' : sign.replace('-', '')}${digits}`;
}

/** "# ?/?", "# ??/16": what stands before the fraction, and its lower number as digits or as places for them. */
const FRACTION = /^(.*?)[0#?]+ *\/ *([0#?]+|\d+)/;

/** "17 1/4". Without a place for whole numbers, these count in the fraction: "69/4". */
function fractionText(value: number, [, before, below]: RegExpExecArray): string {
  const whole = /[0#?]/.test(before) ? Math.floor(value) : 0;
  const rest = value - whole;
  const fixed = Number(below);
  let [above, parts] = [Math.round(rest * fixed), fixed];
  if (!(fixed > 0)) {
    let nearest = Number.POSITIVE_INFINITY;
    for (let tried = 1; tried < 10 ** Math.min(below.length, 3); tried++) {
      const distance = Math.abs(rest - Math.round(rest * tried) / tried);
      // Not for the sake of a binary number's last digits: 0.3 is 3/10, not 30/100.
      if (distance < nearest - 1e-12) [nearest, above, parts] = [distance, Math.round(rest * tried), tried];
    }
  }
  if (above % parts === 0) return String(whole + above / parts);
  return `${whole > 0 ? `${whole} ` : ''}${above}/${parts}`;
}

/** Without its sign. `pattern` is a section without its texts and brackets. */
function patternText(value: number, pattern: string): string {
  const fraction = FRACTION.exec(pattern);
  if (fraction) return fractionText(Math.abs(value), fraction);
  if (isGeneral(pattern) || pattern.includes('/')) return generalText(value);
  const [mantissa, sign, exponent] = pattern.split(/e([+-])/i);
  const whole = mantissa.split('.')[0].replace(/[^0#?]/g, '');
  const places = /\.([0#?]+)/.exec(mantissa)?.[1] ?? '';
  const decimals = { least: places.replace(/[#?]+$/, '').length, most: places.length };
  if (sign) return scientificText(value, decimals, whole.length || 1, sign, exponent.replace(/[^0]/g, '').length);
  const thousands = /[0#](,+)(?![0#,])/.exec(pattern)?.[1].length ?? 0;
  // Signs that only keep room for a digit: the "-" of an account without money stands alone.
  if (value === 0 && !places && !whole.includes('0')) return '';
  return germanNumber(value, {
    ...decimals,
    wholeDigits: whole.replace(/^[#?]+/, '').length,
    grouped: /[#0],[#0]/.test(pattern),
    shift: (pattern.includes('%') ? 2 : 0) - 3 * thousands,
  });
}

/** Texts between the digits before the point, as in "0000-00", by how many digits follow them. */
function textsBetween(section: string): { texts: Map<number, string>; rest: string } {
  // The gap of a fraction is its own.
  const inPlain = section.replace(/([0#?])(?:" +"|\\ )(?=[0#?]+ *\/)/, '$1 ');
  if (FRACTION.test(inPlain.replace(QUOTED, ''))) return { texts: new Map(), rest: inPlain };
  const pieces = Array.from(section.matchAll(/"([^"]*)"?|\\(.)|[_*].|\[[^\]]*\]|./gs));
  const isDigit = ([piece]: RegExpExecArray) => /^[0#?]$/.test(piece);
  const point = pieces.findIndex(([piece]) => /^[.eE]$/.test(piece));
  const whole = point < 0 ? pieces : pieces.slice(0, point);
  const [first, last] = [whole.findIndex(isDigit), whole.findLastIndex(isDigit)];
  const texts = new Map<number, string>();
  let following = 0;
  for (let at = last; at > first; at--) {
    const [piece, quoted, escaped] = whole[at];
    if (isDigit(whole[at])) following++;
    const text = quoted ?? escaped ?? (/^[- ():]$/.test(piece) ? piece : '');
    if (!text) continue;
    texts.set(following, text + (texts.get(following) ?? ''));
    pieces[at][0] = '';
  }
  // "(030) 123456": the bracket that closes among the digits opens before them.
  const opening = pieces[first - 1];
  if (opening?.[0] === '(' && Array.from(texts.values()).join('').includes(')')) opening[0] = '\\(';
  return { texts, rest: pieces.map(([piece]) => piece).join('') };
}

/** `number` may have decimals. */
function withTextsBetween(number: string, texts: ReadonlyMap<number, string>): string {
  const [whole, decimals] = number.split(',');
  const digits = whole.replaceAll('.', '').length;
  let following = digits;
  const filled = Array.from(whole, (sign) => {
    if (sign === '.') return sign;
    const text = following === digits ? '' : (texts.get(following) ?? '');
    following--;
    return text + sign;
  });
  return filled.join('') + (decimals === undefined ? '' : `,${decimals}`);
}

const CONDITION = /\[([<>]=?|=|<>)(-?[\d.]+)\]/;

/** Which section shows the value: by the sections' own conditions, such as "[>=1000]", else by its sign. */
function sectionFor(value: number, sections: readonly string[]): number {
  const conditions = sections.map((section) => CONDITION.exec(section.replace(/"[^"]*"?/g, '')));
  if (!conditions.some((one) => one)) {
    return value < 0 && sections.length > 1 ? 1 : value === 0 && sections.length > 2 ? 2 : 0;
  }
  const found = conditions.findIndex((condition, at) => {
    // Without one of its own, the second section is for what is less than zero, and the last for the rest.
    if (!condition) return at === sections.length - 1 || (at === 1 && value < 0);
    const limit = Number(condition[2]);
    return condition[1]
      .split('')
      .some((sign) => (sign === '<' ? value < limit : sign === '>' ? value > limit : value === limit));
  });
  return found < 0 ? sections.length - 1 : found;
}

/** Without a last one that is for texts, as in `0.00" kg";@`. */
function numberSections(code: string): string[] {
  const sections = sectionsOf(code);
  const isForTexts = sections.length > 1 && sections.length < 4 && sections.at(-1)!.replace(QUOTED, '').includes('@');
  return isForTexts ? sections.slice(0, -1) : sections;
}

const isDateFormat = (code: string) => /[dmyhs]/i.test(formatFields(code));

/**
 * What the format of a date or a time says about `value`. Templates hide the zeros of empty cells by it, as in
 * `dd.mm.yyyy;;` and `[=0]"";dd.mm.yyyy`.
 */
export function dateFormat(value: number, code: string): string {
  const sections = numberSections(code);
  const shown = sections[sectionFor(value, sections)];
  return CONDITION.test(code) || !isDateFormat(shown) ? shown.replace(CONDITION, '') : code;
}

/** Text that stands where a number might: its format may add to it or hide it. */
export function formatSheetText(text: string, code: string): string {
  const sections = sectionsOf(code);
  const section = sections.length > 3 ? sections[3] : sections.at(-1)!;
  if (sections.length > 3 && !section) return '';
  if (!section.replace(QUOTED, '').includes('@')) return text;
  return section.replace(/"([^"]*)"?|\\(.)|[_*].|\[[^\]]*\]|@/g, (piece, quoted, escaped) =>
    piece === '@' ? text : (quoted ?? escaped ?? ''),
  );
}

const isGeneral = (pattern: string) => /general/i.test(pattern) || !/[0#?]/.test(pattern);

/** Accounts say "Haben" or "H" where others write a minus; both together would turn the amount around. */
const hasOwnWord = (texts: string, positiveTexts: string) =>
  /\p{L}/u.test(texts) && texts.replace(/\s/g, '') !== positiveTexts.replace(/\s/g, '');

/** `code` is the spreadsheet's own format, such as "#,##0.00 €;-#,##0.00 €". */
export function formatSheetNumber(value: number, code: string): string {
  const sections = numberSections(code).map(withJoinedTexts);
  const chosen = sectionFor(value, sections);
  // An empty section hides its numbers.
  if (sections[chosen].replace(CONDITION, '') === '' && code) return '';
  // "D-01067": behind a letter, a hyphen is none of the number's signs.
  const own = chosen === 0 ? sections[0].replace(/(\\\p{L}|\p{L}")-(?=[0#])/gu, '$1\\-') : sections[chosen];
  const { texts, rest: section } = textsBetween(own.replace(CONDITION, ''));
  const pattern = section.replace(QUOTED, '').replace(WIDTHS_AND_BRACKETS, '');
  const [before, after] = literals(section);
  // A section of text alone takes the number's place, as in "Ja";"Ja";"Nein".
  if (!/[0#?]|general/i.test(pattern) && before) return before;
  // "_€" only leaves room for the sign, so that plain numbers line up with amounts.
  const currency =
    /\[\$([^\]-]+)/.exec(section)?.[1] ??
    (/(?<![_*])€/.test(section.replace(LITERALS, ''))
      ? '€'
      : /(?<![_*[])[$£¥]/.exec(section.replace(/"[^"]*"?/g, ''))?.[0]);

  // "1.500,-- €"
  const dashes = /[0#]\.(-+)/.exec(pattern)?.[1];
  let text = withTextsBetween(patternText(value, pattern), texts) + (dashes ? `,${dashes}` : '');
  // Numbers of lists and notes: "(1)".
  if (chosen === 0 && /^[^0#?]*\(.*[0#?].*\)/.test(pattern)) text = `(${text})`;
  // A negative number always shows that it is one, also where the sheet leaves that to a colour.
  const isMarkedInQuotes =
    chosen === 1 &&
    (/[-\u2212]/.test(before) ||
      after.trim() === '-' ||
      /\(\s*$/.test(before) ||
      (!/[-\u2212(]/.test(pattern) && hasOwnWord(before + after, literals(textsBetween(sections[0]).rest).join(''))));
  if (value < 0 && !isMarkedInQuotes) {
    const unquoted = section.replace(/"[^"]*"?/g, '').replace(WIDTHS_AND_BRACKETS, '');
    text = chosen === 1 && unquoted.includes('(') ? `(${text})` : `-${text}`;
  }
  if (value > 0 && pattern.startsWith('+')) text = `+${text}`;
  // "+5,0 % ▲"
  const percent = pattern.includes('%') ? ' %' : '';
  return `${before}${text}${percent}${after}${currency ? ` ${currency.trim()}` : ''}`.replace(/ {2,}/g, ' ').trim();
}
