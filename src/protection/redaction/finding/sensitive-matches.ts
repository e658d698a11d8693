/** Finds account numbers, addresses, names and the like in the text of one page. */

import { ibanCheckDigitsOk } from '../../../formats/iban.ts';
import { literalSource } from '../../../viewer/search/search-pattern.ts';
import { BROKEN_WORD, NEXT_CELL } from './cell-breaks.ts';
import { asMisread, UNKNOWN_LETTERS, withOneI, withoutForeignMarks, withUnknownLetters } from './foreign-letters.ts';
import { isParted } from './parted-words.ts';
import { amountPattern } from './written-amounts.ts';
import { inOneForm, MONTH_NAMES } from './written-numbers.ts';

interface SensitivePattern {
  id: string;
  label: string;
  hint: string;
  pattern: RegExp;
  check?: (match: string) => boolean;
}

const digitsOf = (text: string) => text.replace(/\D/g, '');

/** In scans a zero is often read as an O, and a one as an I or l. */
const asRecognised = (iban: string) => iban.slice(0, 2) + iban.slice(2).replace(/O/gi, '0').replace(/[IL]/gi, '1');

/** At most: numbers on more lines are the column of a table. */
const isOnTwoLines = (text: string) => text.split(/[\n\f]/).length <= 2;

/** Groups shorter than those on a card are the columns of a table. */
function isCardNumber(text: string): boolean {
  const digits = digitsOf(text);
  const sum = [...digits]
    .reverse()
    .map(Number)
    .reduce((total, digit, at) => total + (at % 2 ? 2 * digit - (digit > 4 ? 9 : 0) : digit), 0);
  return digits.length >= 13 && digits.length <= 19 && sum % 10 === 0 && /^\d{4}/.test(text);
}

/** At least six digits follow the prefix of a mobile number. */
const HALF_MOBILE = /^(?:\+49\D{0,3}|0)1[5-7]\d(?:\D{0,3}\d){0,5}$/;

/**
 * Postcodes and short numbers begin with a zero too, amounts with a plus, and the next line or cell with a number of its
 * own. Only a number written in small groups may end with another one there. More lines are a column of numbers, as is a
 * line that begins with a minus.
 * Without an area code it is a local number behind "Tel.", which may be short.
 */
function isPhoneNumber(text: string): boolean {
  const isLocal = /^[1-9]/.test(text);
  const [first, ...others] = text.split(/[\n\t]/);
  const most = text.startsWith('+') ? 14 : 12;
  const isWrapped =
    /(?<!\d)\d{2,3}$/.test(first) &&
    /^\d{1,3}$|^\d\d(?: \d\d?){1,2}$/.test(`${others}`) &&
    digitsOf(text).length <= most;
  const isHalfMobile = HALF_MOBILE.test(first) && /^\d{2,5}$|^\d\d(?: \d\d){1,2}$/.test(`${others}`);
  const isBeforeExtension = /\d-$/.test(first) && /^\d{1,4}$/.test(`${others}`);
  const goesOn = isWrapped || isHalfMobile || isBeforeExtension;
  const isComplete = others.length > 0 && digitsOf(first).length >= (isLocal ? 4 : 9) && !goesOn;
  const isPostcode = /^0\d{4}$/.test(first) && /^\d{1,3}$/.test(`${others}`);
  const isColumn = (!isOnTwoLines(text) && !text.startsWith('+')) || /\n[-–]/.test(text);
  return (
    digitsOf(text).length >= (isLocal ? 4 : 7) &&
    !isComplete &&
    !isPostcode &&
    !isColumn &&
    !/^\+\d{1,3}(\.\d{3})+$/.test(text)
  );
}

/** Lines end in the middle of longer ones, with a hyphen or without. */
const MONTHS = MONTH_NAMES.replace(/(?<=[\p{L}?])(?=\p{L}|\(\?:\p{L})/gu, '(?:[-\\u2010\\u00AD]?[\\n\\f])?');
const DAY = '(?:0?[1-9]|[12]\\f?\\d|3\\f?[01])';
const MONTH = '(?:0?[1-9]|1\\f?[0-2])';
/** Narrow cells break a date anywhere, mostly in its year. */
const YEAR = '(?:\\d{4}|(?:1\\f?9|2\\f?0)\\f?\\d\\f?\\d)';
/** Behind the name of a month: "am 3. Mai 12 Stühle" and "3. Mai 40 Jahre" have none. */
const SHORT_YEAR = "(?:['’]\\d\\d|[3-9]\\d(?=[),;\\n\\f\\t\\0]|\\.(?!\\d)|$))";

/** By the length of what follows the country. */
const COUNTRIES: Partial<Record<number, readonly string[]>> = { 18: ['AT'], 19: ['CH', 'LI'], 20: ['DE'] };

/** Forms for direct debits have "DE" printed before the place for the digits. */
const isIbanWithoutCountry = (text: string) =>
  /^\d/.test(text) &&
  !!COUNTRIES[digitsOf(text).length]?.some((country) => ibanCheckDigitsOk(country + digitsOf(text)));

const IBAN: SensitivePattern = {
  id: 'iban',
  label: 'IBAN',
  hint: 'Kontonummern im IBAN-Format, mit Prüfziffer kontrolliert',
  // Many letterheads group a German one like the bank code and account number in it.
  pattern:
    /(?:\b|(?<=IBAN))DE(?:[\s./-]{0,2}\d){20}(?!\d)|(?:\b|(?<=IBAN))[A-Z]{2}\s?[\dOIL]{2}(?:[\s-]{0,2}(?:[A-Z\d][\n\f]?){3}[A-Z\d]){2,7}(?:[\s-]{0,2}[A-Z\d](?:[\n\f]?[A-Z\d]){0,2})?\b|(?<![\w.,/-])\d\d(?:[ -]?\d{4}){4}(?:[ -]?\d{1,2})?(?![\w/-]|[.,]\d)/gi,
  // Short words of a sentence fit the pattern too, and one in a hundred of those the check.
  check: (match) => {
    const iban = match.replace(/[./-]/g, '');
    if (isIbanWithoutCountry(match)) return true;
    return digitsOf(match).length >= 10 && (ibanCheckDigitsOk(iban) || ibanCheckDigitsOk(asRecognised(iban)));
  },
};

export const SENSITIVE_PATTERNS: readonly SensitivePattern[] = [
  IBAN,
  {
    id: 'email',
    label: 'E-Mail-Adressen',
    hint: 'name@example.de',
    // Long addresses are broken beside the @, behind a hyphen, and in narrow cells anywhere; before its first dot no domain
    // ends. The one below may seem to go on from there. Some are written with "(at)" against robots.
    // Recognition may see a blank before the dot, and of one in a low cell only what stands before its last hyphen is shown.
    // No name before the @ has more than 64 letters, and without a limit long lines without blanks take minutes.
    pattern:
      /[\p{L}\p{N}_](?:[\p{L}\p{M}\p{N}_.%+'’&\f-]|(?<=\p{L}-)\n(?=\p{L})){0,128}(?:[\n\f]?@[\n\f]?|\s?[([]at[)\]]\s?)(?:[\p{L}\p{M}\p{N}\f-]|(?<=-)\n)+(?:\n[\p{L}\p{M}\p{N}-]+)? ?\.(?:(?:[\p{L}\p{M}\p{N}\f]|-\n?)+\.)*(?:\f?\p{L}[\p{L}\f]*\p{L}(?![\p{L}\p{N}]|(?:[_.-][\p{L}\p{N}_.\f-]*)?[\n\f]?@)|\p{L}+\p{L}(?![\p{L}\p{N}@]))|[\p{L}\p{N}_][\p{L}\p{M}\p{N}_.%+'’&-]{0,128}@[\n\f]?[\p{L}\p{M}\p{N}-]*-(?=[\n\f])/giu,
  },
  {
    id: 'phone',
    label: 'Telefonnummern',
    hint: '+49 30 1234567, 030 1234567, 0171-1234567',
    // The beginning as in "+49 (0)30", "(0 30)", "02 11 /" or "030", or whatever follows "Tel."; then groups, of which none
    // begins another number, a date or a time, or is an amount, as behind the number of an article. "Telefon 2024" tells
    // of a year. A group with a zero in front begins another number only behind a whole one. A date with a short year
    // looks like the end of a number grouped with points; it too stands behind a whole one.
    pattern:
      /(?:(?<![\w+])(?:\+\d+|\(\+\d{1,3}\)\d*)(?:\s?\([\d ]{1,6}\)\s?\d+)?|\(0[\d ]{1,6}\)\s?[-/]?\s?\d+|(?<!\w|\d[-/.,])(?:0(?: \d\d(?: ?\d){0,3}|\d(?: \d\d){1,2})(?: ?\/ ?| ?- ?(?=\d[\d ]{6}))\d+|0\d{2,}(?:\s?\(0\)\s?\d+)?)|(?<=(?:Tel|[Ff]on|[Ff]ax|Mobil|Handy|Ruf|Festnetz|☎)\.?(?:[- ]?[Nn](?:r|ummer))?\.?(?: \(?(?:priv(?:at|\.)|mobil|dienstl(?:ich|\.)|gesch(?:äftlich|\.))\)?)?:?\s{0,3})(?!(?<=[a-z]{3}\s{1,3})(?:199|20[0-3])\d(?![\d/-]|\s\d))\d+|(?<=\b(?:[Pp]rivat|[Dd]ienstlich|[Gg]eschäftlich|Büro|Praxis|Zuhause): {1,3})(?=\d{2,5}[ /-]\d\d|\d{5,8}\b)(?!(?:\d+[ /-]?)+(?:[.,]\d| ?(?:\p{Ll}|%|k[mW])))\d+)(?:(?:\s?[-–/]\s?|\s{1,2}|\.)(?!(?<=(?:\d\D{0,3}){7})(?<!(?:\+49\D{0,3}|(?<!\d)0)1[5-7]\d(?:\D{0,3}\d){0,5}\D{1,3})0\d\d(?:\d\d|\d?[\s/–-]{1,3}\d)|\d\d?\.\d\d?\.(?:19|20)\d\d|(?<=(?:\d\D{0,3}){7}\s)(?:0[1-9]|[12]\d|3[01])\.(?:0[1-9]|1[0-2])\.\d\d(?![\d.]))\d+){0,6}\b(?!(?:\.\d{3})*,\d\d(?!\d)|:\d\d|\s?(?:€|EUR\b))/gu,
    check: isPhoneNumber,
  },
  {
    id: 'taxid',
    label: 'Steuer-ID',
    hint: 'Elf Ziffern, auch in Gruppen geschrieben',
    pattern: /\b\d{2}[ \n\f-]?\d{3}[ \n\f-]?\d{3}[ \n\f-]?\d{3}\b/g,
    // Only one written in groups goes on in the next line: elsewhere that begins with a number of its own.
    check: (match) => isOnTwoLines(match) && digitsOf(match).length === 11 && !/^\d+\n\d+$/.test(match),
  },
  {
    id: 'card',
    label: 'Kartennummern',
    hint: 'Kreditkarten, mit Luhn-Prüfung',
    pattern: /\b(?:\d[ \n\f-]?){12,18}\d\b/g,
    check: (match) => isOnTwoLines(match) && isCardNumber(match),
  },
  {
    id: 'date',
    label: 'Datumsangaben',
    hint: '01.10.2026, 1.10.26, 2026-10-01',
    // A time or the next column may follow without a blank, and a whole date may so follow a word. Below the number of a
    // section, "01.", stands that of its first item, "01.01". What is written into "__.__.____" has no points of its own.
    pattern: new RegExp(
      `(?:(?<!\\w|\\d\\.)|(?<=[a-zäöüß]{3})(?=\\d\\d\\.\\d\\d\\.(?:19|20)\\d\\d))(?!\\d+\\.[\\n\\f]\\d+\\.\\d\\d(?![\\d\\f]))(?:(?<!\\d )(?=\\d\\d \\d\\d )${DAY} ${MONTH} (?:19|20)\\d\\d(?! \\d)|${DAY} ?\\.\\s?${MONTH} ?\\.\\s?(?:${YEAR}|\\d\\f?\\d)|${DAY}(?:\\.\\s?|(?:st|nd|rd|th)?\\s)(?:${MONTHS})(?:\\.\\s?|,?\\s)${YEAR}|${DAY}\\. ?(?:${MONTHS})\\.? ${SHORT_YEAR}|(?:${MONTHS})\\.?\\s${DAY}(?:st|nd|rd|th)?,\\s(?:19|20)\\d\\d|(?<!\\d[/-])(?:19|20)\\d\\d/(?:0[1-9]|1[0-2])/(?:0[1-9]|[12]\\d|3[01])(?![/-]\\d)|(?<!\\d[/-])${DAY}([/-])${MONTH}\\1${YEAR}(?![/-]\\d)|${YEAR}-[\\n\\f]?\\d\\f?\\d-[\\n\\f]?\\d\\f?\\d)(?!\\d|\\.\\d)`,
      'gi',
    ),
  },
];

/**
 * Numbers that are longer than what a pattern finds in them: an account or card number with a typing error, of which a
 * part looks like a telephone number, and what "Kundennummer" and the like stand before.
 */
const WHOLE_NUMBERS =
  /(?:\b|(?<=IBAN))(?:DE(?:[\s./-]{0,2}\d){20}(?!\d)|[A-Z]{2} ?\d\d(?: ?[A-Z]{4})?(?:[ -]?\d{4}){2,6}(?:[ -]?\d{1,3})?\b)|(?<![\w.,/-])(?:\d\d[ -])?\d{4}(?:[ -]\d{4}){3}(?:[ -]\d{1,3})?(?![\w/-]|[.,]\d)|(?<![\w.,/-])\d\d \d{3} \d{3} \d{3}(?![\w/-]|[.,]\d)|(?<=\p{L}(?:nummer|-?Nr\.):? {1,2})(?<!(?:[Tt]elefon|[Ff]ax|[Mm]obil|[Hh]andy|[Rr]uf)(?:nummer|-?Nr\.):? {1,2})\d+(?:[ /-]\d+)+/gu;

/** Kinds that may be such a part. */
const WITHIN_NUMBERS: ReadonlySet<string> = new Set(['phone', 'taxid', 'card']);

export interface SensitiveMatch {
  /** The id of a pattern, "term" or "custom". */
  pattern: string;
  label: string;
  /** Offsets in the text; `end` is exclusive. */
  start: number;
  end: number;
  match: string;
}

/** A pattern may take in the word after the number, as in "AT61 1904 3002 3457 3201 BIC". Empty when no part passes. */
function checkedPart(match: string, check: (text: string) => boolean): string {
  let part = match;
  while (part && !check(part)) part = part.slice(0, Math.max(0, part.search(/[\s-]+[^\s-]*$/)));
  return part;
}

/** What a pattern rejects, or takes in too much, may hold the beginning of the next hit. */
function* matchesOf(
  { pattern, check = () => true }: SensitivePattern,
  text: string,
  others: readonly { start: number; end: number }[] = [],
) {
  const search = new RegExp(pattern);
  for (let found = search.exec(text); found; found = search.exec(text)) {
    const start = found.index;
    const around = others.find((other) => other.start <= start && start < other.end);
    if (around) {
      search.lastIndex = around.end;
      continue;
    }
    const match = checkedPart(found[0], check);
    if (match) yield { index: found.index, match };
    search.lastIndex = found.index + (match.length || 1);
  }
}

/**
 * Programs draw the place where a word could be divided as a hyphen, also in the middle of a line. In a narrow cell, names
 * break without one.
 */
const DIVISION = '(?:[-\\u2010\\u00AD]\\n?|\\n)?';

/**
 * Programs put a dash or a minus sign where a hyphen was typed, as in the name "Meier–Wolf". A dash with a blank on
 * either side stands between two people. In a scanned table the lines between the columns are read as strokes.
 */
const asTyped = (text: string) =>
  withOneI(text)
    .replace(UNKNOWN_LETTERS, '\u0001')
    .replace(/[\u2012\u2013](?!(?<=\s.)\s)|\u2212/g, '-')
    .replace(/[|¦]|(?<=\p{L}{3}\s{1,2})[Il!](?=\s{1,2}\p{L}{3})/gu, ' ');

/** Some type or draw blanks around the hyphen of a name. */
const HYPHEN = '\\s{0,2}[-\\u2010\\u2011]\\s{0,2}';

const sourceOf = (term: string, division: string) =>
  term
    .split(/(?<=[\p{L}\p{N}])\s*[-\u2010\u2011]\s*(?=[\p{L}\p{N}])/u)
    .map((part) => literalSource(part, division))
    .join(HYPHEN);

/**
 * Account, insurance and telephone numbers and licence plates are written in groups of any kind, or in one piece, and the
 * lines of a bank statement end anywhere in them. Short numbers come about by chance, in columns.
 */
const LONG_NUMBER = /^(?=(?:\D*\d){6})(?:\S+|(?!.*\p{L}{4}).+)$|^\p{Lu}{1,3}[\s-]\p{Lu}{1,2}\s?\d{1,4}[EH]?$/u;
const BETWEEN_GROUPS = /[\s./\u2010\u2011-]/g;

/** Of a word set wide, some blanks between the letters may be left, and then a letter stands alone. */
const SPREAD = '(?:[-\\u2010\\u00AD]\\n?| )?';
const LONE_LETTER = /(?<!\p{L})\p{L}(?!\p{L})/u;

export function mergeOverlaps(matches: readonly SensitiveMatch[]): SensitiveMatch[] {
  const merged: SensitiveMatch[] = [];
  for (const match of matches.toSorted((a, b) => a.start - b.start || b.end - a.end)) {
    const last = merged.at(-1);
    if (last && match.start < last.end) last.end = Math.max(last.end, match.end);
    else merged.push({ ...match });
  }
  return merged;
}

/** What would make a word a longer one. The mark of a footnote may stand close to a name. */
const neighbours = (letter = '') => (/\p{L}/u.test(letter) ? '\\p{L}' : '[\\p{L}\\p{N}]');

const UMLAUTS = { ä: 'ae', ö: 'oe', ü: 'ue', Ä: 'Ae', Ö: 'Oe', Ü: 'Ue' };

/** Addresses do without umlauts, and whoever types a name may do so too. */
function spellings(term: string): string[] {
  const pairs = Object.entries(UMLAUTS);
  const whole = term.normalize('NFC');
  return [
    term,
    withoutForeignMarks(term),
    pairs.reduce((text, [letter, two]) => text.replaceAll(letter, two), whole),
    pairs.reduce((text, [letter, two]) => text.replaceAll(two, letter), whole),
  ];
}

/** The same for every spelling, to tell quickly that a text doesn't have a name. */
const bareLetters = (text: string) =>
  withoutForeignMarks(text.normalize('NFKC'))
    .toLowerCase()
    .replaceAll('ß', 'ss')
    .normalize('NFD')
    .replace(/\P{L}|e/gu, '');

const NAME_PART = /^[\p{L}\p{Cc}][\p{L}\p{M}\p{Cc}.'’\u2010\u2011-]*$/u;
const MOST_NAME_PARTS = 6;

/** Lists and tables put the surname first, with a comma or in a column of its own. */
function otherOrders(term: string): string[] {
  const [last, first, ...others] = term.split(/,(?!\d)\s*/);
  if (first && others.length === 0) return [`${last}, ${first}`, `${first}, ${last}`];
  const parts = term.split(/\s+/);
  if (parts.length > MOST_NAME_PARTS || !parts.every((part) => NAME_PART.test(part))) return [];
  return parts
    .slice(1)
    .map((_, index) => `${parts.slice(index + 1).join(' ')}, ${parts.slice(0, index + 1).join(' ')}`);
}

const wordsOf = (text: string) =>
  text
    .toLowerCase()
    .split(/[\s,]+/)
    .sort()
    .join(' ');

/** Below "Berg, Anna" a list may go on with "Berg, Otto". "Anna" is then the end of the first name, not the start of one. */
const isNextRow = (wrapped: SensitiveMatch, { start, end, match }: SensitiveMatch) =>
  wrapped.start > start &&
  wrapped.start < end &&
  wrapped.match.includes('\n') &&
  !match.includes('\n') &&
  wordsOf(wrapped.match) === wordsOf(match);

const NAME = "\\p{Lu}[\\p{L}\\p{M}'’-]*[\\p{L}\\p{M}]";
/** "Wolf, Anna", or the same in two cells. */
const ROW = new RegExp(`^${NAME}(?:, ?|${NEXT_CELL})${NAME}$`, 'u');
/** Letters are of different widths. */
const SURELY_LONGER = 1.3;

/**
 * Below "Wolf, Anna" a list may go on with "Berg, Otto", which makes no "Anna Berg". In a narrow column a sentence can
 * look the same: it comes from the line above, where no further word had room, and goes on below. What may be one is
 * taken for one, as a name too many is seen before it is redacted.
 */
function isBetweenRows(text: string, { start, end }: SensitiveMatch): boolean {
  const at = text.indexOf('\n', start);
  if (at < 0 || at >= end) return false;
  const [before, after] = [text.slice(0, at), text.slice(at + 1)].map((part) =>
    part.split('\n').map((line) => line.trim()),
  );
  const [row, next] = [before[before.length - 1], after[0]];
  if (!ROW.test(row) || !ROW.test(next)) return false;
  if (row.includes(NEXT_CELL) && next.includes(NEXT_CELL)) return true;
  const above = before.findLast((line) => !ROW.test(line)) ?? '';
  const below = after.find((line) => !ROW.test(line)) ?? '';
  const room = above.slice(above.lastIndexOf(NEXT_CELL) + 1).length;
  const hadRoom = room > SURELY_LONGER * `${row} ${next.split(' ')[0]}`.length;
  return hadRoom || /[:\d]$/.test(above) || /^[^\p{L}\0]/u.test(below);
}

/** A price, birth date or telephone number that was typed, also where it is written in another way: "14. März 1961", "+49 171 …". */
function* sameNumbers(text: string, terms: readonly string[]) {
  for (const pattern of terms.map(amountPattern))
    for (const { 0: match, index } of pattern ? text.matchAll(pattern) : []) yield { index, match };
  for (const kind of SENSITIVE_PATTERNS.filter(({ id }) => id === 'date' || id === 'phone')) {
    const formOf = ({ match }: { match: string }) => inOneForm(match.replace(/\s+/g, ' ').replace(/^\+/, '00'));
    const wanted = terms.flatMap((term) => Array.from(matchesOf(kind, term)).filter(({ match }) => match === term));
    if (wanted.length === 0) continue;
    const forms = new Set(wanted.map(formOf));
    for (const found of matchesOf(kind, text)) if (forms.has(formOf(found))) yield found;
  }
}

const GENITIVE = /^(?:e?n?s|['’]s?)$/i;

/** Who seeks "Anna Berg" and "Bergs" means "Anna Bergs", too. */
function withGenitives(terms: readonly string[]): string[] {
  const isGenitive = (form: string, name: string) =>
    form.toLowerCase().startsWith(name.toLowerCase()) && GENITIVE.test(form.slice(name.length));
  const whole = terms.flatMap((term) => {
    const [, first, surname] = /^(\p{L}.*\s)(\p{L}[\p{L}-]*)$/u.exec(term.trim()) ?? [];
    if (!surname) return [];
    const forms = terms.map((other) => other.trim()).filter((other) => isGenitive(other, surname));
    return forms.map((form) => first + form);
  });
  return [...terms, ...whole];
}

/**
 * `text` may have the signs of `withCells`. `ownMatches` are those of the person's own expression, which has to run in a
 * worker with a timeout. `undivided` are places where words follow each other without a blank.
 */
export function findSensitiveMatches(
  text: string,
  patternIds: readonly string[],
  typedTerms: readonly string[],
  ownMatches: readonly { index: number; match: string }[] = [],
  undivided: readonly { start: number; end: number }[] = [],
): SensitiveMatch[] {
  const terms = withGenitives(typedTerms).flatMap(withUnknownLetters);
  let found: SensitiveMatch[] = [];
  const add = (pattern: string, label: string, start: number, match: string) => {
    if (match) found.push({ pattern, label, start, end: start + match.length, match });
  };
  // Long numbers are often grouped with blanks and hyphens that don't break.
  const plain = text.replace(/[\u00a0\u2007\u2009\u202f]/g, ' ').replace(/[\u2010-\u2012]/g, '-');
  // The groups of an account number also look like the beginning of a telephone number, which would take in the amount
  // that stands beside it.
  const ibans = Array.from(matchesOf(IBAN, plain), ({ index, match }) => ({ start: index, end: index + match.length }));
  const wholes = Array.from(plain.matchAll(WHOLE_NUMBERS), ({ 0: match, index }) => ({
    start: index,
    end: index + match.length,
  })).filter(({ start, end }) => !ibans.some((iban) => iban.start < end && start < iban.end));
  for (const kind of SENSITIVE_PATTERNS.filter(({ id }) => patternIds.includes(id))) {
    for (const { index, match } of matchesOf(kind, plain, kind === IBAN ? [] : ibans)) {
      const end = index + match.length;
      const around = WITHIN_NUMBERS.has(kind.id)
        ? wholes.filter((whole) => whole.start < end && index < whole.end)
        : [];
      const [from, to] = [
        Math.min(index, ...around.map((whole) => whole.start)),
        Math.max(end, ...around.map((whole) => whole.end)),
      ];
      add(kind.id, kind.label, from, plain.slice(from, to));
    }
  }
  const typed = asTyped(text.replaceAll(NEXT_CELL, ' ').replaceAll(BROKEN_WORD, '\n'));
  for (const term of new Set(
    terms
      .map((line) => asTyped(line).trim())
      .flatMap(spellings)
      .filter(Boolean),
  )) {
    const [before, after] = [`(?<!${neighbours(term[0])})`, `(?!${neighbours(term.at(-1))})`];
    const pattern = new RegExp(`${before}${sourceOf(term, DIVISION)}${after}`, 'giu');
    for (const { 0: match, index } of typed.matchAll(pattern)) add('term', 'Begriff', index, match);
    const spread = new RegExp(`${before}${sourceOf(term, SPREAD)}${after}`, 'giu');
    for (const { 0: match, index } of typed.matchAll(spread))
      if (LONE_LETTER.test(match) || isParted(match, term)) add('term', 'Begriff', index, match);
    if (LONG_NUMBER.test(term)) {
      const signs = Array.from(term.replace(BETWEEN_GROUPS, ''), (sign) => literalSource(sign));
      const grouped = new RegExp(`${before}${signs.join(`${BETWEEN_GROUPS.source}{0,3}`)}${after}`, 'giu');
      for (const { 0: match, index } of typed.matchAll(grouped)) add('term', 'Begriff', index, match);
    }
    const letters = new RegExp(sourceOf(term.replace(/\s+/g, ''), DIVISION), 'giu');
    for (const { start, end } of undivided) {
      for (const { 0: match, index } of typed.slice(start, end).matchAll(letters))
        add('term', 'Begriff', start + index, match);
    }
  }
  for (const { index, match } of sameNumbers(
    plain,
    terms.map((term) => term.trim()),
  ))
    add('term', 'Begriff', index, match);
  let direct = found.filter((match) => match.pattern !== 'term' || !isBetweenRows(text, match));
  found = [];
  // In "Anna Berg, Anna Wolf" the second first name is another person's.
  const isCut = (others: readonly SensitiveMatch[], { start, end }: SensitiveMatch) =>
    others.some((other) => other.start < end && start < other.end && (other.start < start || other.end > end));
  const letters = bareLetters(typed);
  for (const term of terms.map((line) => asTyped(line).trim())) {
    if (!term.split(/\s+/).every((part) => letters.includes(bareLetters(part)))) continue;
    const sources = otherOrders(term)
      .flatMap(spellings)
      .map((order) => sourceOf(order, DIVISION).replace(',\\s+', ',?\\s+'));
    const pattern = new RegExp(
      `(?<![\\p{L}\\p{N}])(?:${[...new Set(sources)].join('|')})(?!\\p{L}|(?<=\\p{N})\\p{N})`,
      'giu',
    );
    for (const { 0: match, index } of sources.length > 0 ? typed.matchAll(pattern) : []) {
      const hit = { pattern: 'term', label: 'Begriff', start: index, end: index + match.length, match };
      const others = direct.filter((other) => !isNextRow(other, hit));
      if (isCut(others, hit)) continue;
      direct = others;
      found.push(hit);
    }
  }
  for (const { index, match } of ownMatches) add('custom', 'Eigener Ausdruck', index, match);
  return mergeOverlaps([...direct, ...found]);
}

/** Shorter ones are often another word without their dots: "schön". */
const SHORTEST_MISREAD = 6;

/** Names in recognised text, also where their umlauts were read as other letters: "Müller" as "Muller" or "Miiller". */
export function findRecognisedTerms(text: string, terms: readonly string[]): SensitiveMatch[] {
  const misread = terms
    .map((term) => term.normalize('NFC').trim())
    .filter((term) => term.length >= SHORTEST_MISREAD && asMisread(term) !== term)
    .flatMap((term) => [term, term.replace(/ü/g, 'ii')].map(asMisread));
  const found = findSensitiveMatches(text, [], terms);
  if (misread.length === 0) return found;
  return mergeOverlaps([...found, ...findSensitiveMatches(asMisread(text), [], misread)]);
}

/** The terms that none of the hits is. `hits` are their texts. */
export function missingTerms(terms: readonly string[], hits: readonly string[]): string[] {
  const text = hits.join('\n');
  // Words that were set wide may have lost the blanks between them.
  const bare = (hit: string) => hit.replace(/\s/g, '').toLowerCase();
  const bareHits = new Set(hits.map(bare));
  const typed = new Set(terms.map((term) => term.trim()).filter(Boolean));
  return [...typed].filter((term) => !bareHits.has(bare(term)) && findRecognisedTerms(text, [term]).length === 0);
}

/** Enough to recognise a hit without showing it to whoever looks at the screen. */
export function maskMatch(match: string): string {
  const text = match.replace(/\s+/g, ' ').replace(UNKNOWN_LETTERS, '•').trim();
  if (text.length <= 4) return '•'.repeat(text.length);
  return text.slice(0, 2) + '•'.repeat(Math.min(8, text.length - 4)) + text.slice(-2);
}
