/**
 * Names and numbers that recognition misread on a scan: "Mül1er", "Schrnidt", "DEY4 6295 …". Only signs that look alike are
 * taken for each other, since another letter mostly makes another person's name.
 */

import { findMisreadFirstNames } from './misread-first-names.ts';
import { findMisreadNames } from './misread-names.ts';
import { findSensitiveMatches, mergeOverlaps, type SensitiveMatch } from './sensitive-matches.ts';

/** Each may be read as any other of its group. */
const ALIKE = [
  'iıl1I|!jíìîï',
  'tl',
  'tf',
  'oö0óôOQ',
  'aäáàâå',
  'uüúùû',
  'ceéèê',
  'cçCGÇ',
  's5Sş$',
  'bh6',
  'B8ß',
  'gq9',
  'yv',
  'zZ2',
  '5B',
];

/** Longer ones, and what is read one way only. */
const MISREAD: Record<string, readonly string[]> = {
  rn: ['m'],
  m: ['rn', 'in', 'ni'],
  n: ['ri'],
  ü: ['ii', 'ti'],
  u: ['ii'],
  w: ['vv'],
  d: ['cl'],
  h: ['li'],
  ll: ['l'],
  ß: ['fs'],
  '/': ['1', ''],
};

const LONGER = Object.entries(MISREAD).flatMap(([printed, all]) => all.map((read) => [printed, read]));

/** The letter behind a house number. */
const HOUSE_LETTER: Record<string, string> = { a: '34', b: '6' };

/** A single digit makes another house, but of a long number hardly another customer. */
const DIGITS_ALIKE = ['0689', '38', '147', '56', '27'];
const LONG_NUMBER = 6;

/** By the number of letters and digits: how many may be misread. In shorter words they make too many others. */
const MOST_MISREAD = [
  [12, 3],
  [6, 2],
  [4, 1],
];

const isAlike = (groups: readonly string[], one: string, other: string) =>
  groups.some((group) => group.includes(one) && group.includes(other));

interface Sought {
  letters: string;
  hasLongNumber: boolean;
}

/** Where the word ends that begins at `at` and has at most `left` misread letters. */
function endOf(
  text: string,
  at: number,
  { letters, hasLongNumber }: Sought,
  from: number,
  left: number,
): number | undefined {
  if (from === letters.length) return at;
  const [printed, read] = [letters[from], text[at] ?? ''];
  const goOn = (length: number, taken: number, misread: number) =>
    endOf(text, at + length, { letters, hasLongNumber }, from + taken, left - misread);
  if (printed === ' ') {
    const [blank] = /^[.:,]?\s{1,3}[.:,]?/.exec(text.slice(at, at + 5)) ?? [];
    return blank ? goOn(blank.length, 1, 0) : undefined;
  }
  // Specks are read as further signs: "19.07,.,1988".
  const [specks] =
    (/\d[./-]\d/.test(letters.slice(from - 1, from + 2)) && /^[\s.,:;'/-]{2,4}/.exec(text.slice(at, at + 4))) || [];
  if (specks) return goOn(specks.length, 1, 0);
  if (printed.toLowerCase() === read.toLowerCase()) {
    const end = goOn(1, 1, 0);
    if (end) return end;
  }
  if (left === 0) return undefined;
  const isHouseLetter = /\d\d/.test(letters.slice(from - 2, from)) && HOUSE_LETTER[printed]?.includes(read);
  const areDigits = /\d/.test(printed) && /\d/.test(read);
  const single = areDigits ? hasLongNumber && isAlike(DIGITS_ALIKE, printed, read) : isAlike(ALIKE, printed, read);
  if (read && (single || isHouseLetter)) {
    const end = goOn(1, 1, 1);
    if (end) return end;
  }
  for (const [whole, seen] of LONGER) {
    const isRead = letters.startsWith(whole, from) && text.startsWith(seen, at);
    const end = isRead ? goOn(seen.length, whole.length, 1) : undefined;
    if (end) return end;
  }
  return undefined;
}

/** The mark of a misread hit in the list. */
const UNSURE = 'unsicher gelesen';

const matchAt = (text: string, pattern: string, label: string, start: number, end: number): SensitiveMatch => ({
  pattern,
  label: `${label} (${UNSURE})`,
  start,
  end,
  match: text.slice(start, end),
});

export function findMisreadTerms(text: string, terms: readonly string[]): SensitiveMatch[] {
  const sought = terms.flatMap((term) => {
    const letters = term.normalize('NFC').trim().replace(/\s+/g, ' ');
    const signs = letters.replace(/[^\p{L}\p{N}]/gu, '').length;
    const most = MOST_MISREAD.find(([least]) => signs >= least)?.[1];
    return most ? [{ letters, most, hasLongNumber: letters.replace(/\D/g, '').length >= LONG_NUMBER }] : [];
  });
  const names = [...findMisreadFirstNames(text, terms), ...findMisreadNames(text, terms)];
  const found = names.map(({ start, end }) => matchAt(text, 'term', 'Begriff', start, end));
  for (const { index } of sought.length > 0 ? text.matchAll(/(?<![\p{L}\p{N}])[^\s.,;:()-]/gu) : []) {
    for (const { letters, most, hasLongNumber } of sought) {
      // "schon" is no misread "Schön".
      if (/\p{Lu}/u.test(letters[0]) && /\p{Ll}/u.test(text[index]) && !/[il]/.test(text[index])) continue;
      const end = endOf(text, index, { letters, hasLongNumber }, 0, most);
      if (end && !/[\p{L}\p{N}]/u.test(text[end] ?? '')) found.push(matchAt(text, 'term', 'Begriff', index, end));
    }
  }
  return mergeOverlaps(found);
}

const MONTHS =
  'Jan(?:uar)?|Feb(?:ruar)?|M[aä]rz|Apr[il1]{2}|Mai|Jun[il1]?|Ju[l1I][il1]|Aug(?:ust)?|Sept?(?:ember)?|Okt(?:ober)?|Nov(?:ember)?|Dez(?:ember)?';

/** With another sign for a point, with one of them doubled or lost, or a day that no month has. */
const DATE = new RegExp(
  `(?<![\\d.,/-])(?:\\d{1,2}[.,:;]{1,2} ?\\d{1,2}[.,:;]{1,2} ?(?:19|20)\\d\\d|\\d\\d\\.\\d\\d(?:19|20)\\d\\d|\\d{1,2}[.,:;]{0,2}\\s{1,2}(?:${MONTHS})[.,]?\\s(?:19|20)\\d\\d)(?![\\d]|[.,]\\d)`,
  'g',
);

/**
 * Of DE, AT or LU, and CH or LI, which have 20, 18 and 19 digits; one may be read twice or not at all, and some as letters.
 * The whole length comes first and no amount is begun, so that "4.318,27" behind a number keeps its first digit.
 */
const SIGN = '(?:(?:[\\s.-]{0,2}|,(?=\\d))[\\dA-Za-z§$&])';
const NUMBER_ENDS = '(?![\\p{L}\\p{N}]|[.,]\\d)';
const signs = (whole: number) =>
  `(?:${[whole, whole + 1, whole - 1].map((length) => `${SIGN}{${length}}${NUMBER_ENDS}`).join('|')})`;
const IBAN = new RegExp(
  `(?<![\\p{L}\\p{N}])(?:[DOB0]?[EF]${signs(20)}|(?:AT|LU)${signs(18)}|(?:CH|LI)${signs(19)})`,
  'gu',
);
/** A row of short numbers or of amounts is no account number. */
const [LEAST_DIGITS, MOST_GROUPS] = [16, 8];
const isIban = (text: string) =>
  text.replace(/\D/g, '').length >= LEAST_DIGITS &&
  text.split(/[\s.,-]+/).length <= MOST_GROUPS &&
  !/,\d\d(?!\d)/.test(text);

/** The "@" is read as another sign, or as none. Then only a name with a dot before it tells an address from a word. */
const NAME = '(?<![\\p{L}\\p{N}@._-])(?!www)[\\p{Ll}\\d]+';
const DOMAIN =
  '[\\p{Ll}\\d][\\p{Ll}\\d-]+\\.(?:[\\p{Ll}\\d-]+\\.)? ?(?:de|com|net|org|eu|info|at|ch)(?![\\p{L}\\p{N}@])';
const MAIL = new RegExp(
  `${NAME}(?:(?:[._-] ?[\\p{Ll}\\d]+)* ?[@©®€&§] ?|(?:[._-][\\p{Ll}\\d]+)+(?:[QGU]| [QGU]?))${DOMAIN}`,
  'gu',
);

const DIGIT_FOR: Record<string, string> = {
  O: '0',
  o: '0',
  Q: '0',
  I: '1',
  l: '1',
  '|': '1',
  S: '5',
  B: '8',
  Z: '2',
  g: '9',
  q: '9',
  b: '6',
};

/** Letters among digits as the digits that they look like. Every sign stays in its place. */
const asDigits = (text: string) =>
  text.replace(/(?<!\S)(?=\S*\d)[\dOoQIl|SBZgqb.,:;/+-]{3,}(?!\S)/g, (word) =>
    word.replace(/\D/g, (sign) => DIGIT_FOR[sign] ?? sign),
  );

/** Specks between the groups of a number are read as points. Every sign stays in its place. */
const withoutSpecks = (text: string) =>
  text
    .replace(/(?<=\d)[.:;](?=\s\d)|(?<=\d\s)[.:!|](?=\d)/g, ' ')
    .replace(/(?<=\d )[!|](?= \d)/g, '/')
    .replace(/(?<=\d )[lI](?= \d)/g, '1');

/** Account numbers, addresses, dates and telephone numbers. */
export function findMisreadNumbers(text: string, patternIds: readonly string[]): SensitiveMatch[] {
  const digits = asDigits(text);
  const places = [
    ...Array.from(text.matchAll(IBAN), ({ 0: match, index }) => ({ id: 'iban', label: 'IBAN', match, index })).filter(
      ({ match }) => isIban(match),
    ),
    ...Array.from(digits.matchAll(DATE), ({ 0: match, index }) => ({
      id: 'date',
      label: 'Datumsangaben',
      match,
      index,
    })),
    ...Array.from(text.matchAll(MAIL), ({ 0: match, index }) => ({
      id: 'email',
      label: 'E-Mail-Adressen',
      match,
      index,
    })),
  ].filter(({ id }) => patternIds.includes(id));
  const phones = findSensitiveMatches(
    withoutSpecks(digits),
    patternIds.filter((id) => id === 'phone'),
    [],
  );
  return [
    ...places.map(({ id, label, match, index }) => matchAt(text, id, label, index, index + match.length)),
    ...phones.map(({ pattern, label, start, end }) => matchAt(text, pattern, label, start, end)),
  ];
}
