/** Tells lines that were ended on purpose, as in an address, from text that only wraps in a narrow column. */

/** In letters. Longer lines are those of running text. */
export const LONGEST_OWN_LINE = 45;

/** After these a sentence goes on, so no line ends on purpose. */
const OPEN_WORDS =
  `und oder sowie der die das den dem des ein eine einen einem einer eines zu zum zur von vom im in am an für
  mit bei auf aus nach über um durch bis dass weil wenn als wie nicht sich ist sind hat wird werden wir sie es
  and or of the for to in a with by from is are`.split(/\s+/);
/** The first groups of an account number. */
const OPEN_NUMBER = '\\b[A-Z]{2}\\d{2}(?:\\s\\d{4}){0,4}';
const GOES_ON = new RegExp(`(?:[^\\s-][-\u2010]|[(/&+–]|${OPEN_NUMBER}|\\s(?:${OPEN_WORDS.join('|')}))\\s*$`, 'i');
const MONTH = 'Januar|Februar|März|April|Mai|Juni|Juli|August|September|Oktober|November|Dezember';
const DATE_BEFORE_YEAR = new RegExp(`\\b(?:${MONTH})$`);
const DAY_BEFORE_MONTH = /\b\d{1,2}\.$/;
const REST_OF_DATE = { year: /^(?:19|20)\d\d(?!\d)/, month: new RegExp(`^(?:${MONTH})\\b`) };

/** As in "am 12. September" with "2026" in the next line. */
const partsDate = (text: string, next: string) =>
  (DATE_BEFORE_YEAR.test(text) && REST_OF_DATE.year.test(next)) ||
  (DAY_BEFORE_MONTH.test(text) && REST_OF_DATE.month.test(next));

/** A number, a telephone number, or an address on the web. */
const STARTS_NEW = /^(?:[+(]?\d|c\/o\s|www\.|\S+@\S+\.\S)/;
const HOLDS_SENTENCE_END = /\p{Ll}{3}[.!?]\s+\p{Lu}/u;

/**
 * How much a line's end speaks for a purpose, as the logarithm of how much more often it is seen in addresses, lists of
 * terms and verses than in running text. German has a capital in every third place.
 */
const WEIGHTS = {
  goesOn: -6,
  isLong: -6,
  holdsSentenceEnd: -2,
  endsSmall: -1,
  endsWithSign: 1,
  nextStartsNew: 1.5,
  nextIsCapital: 0.8,
  nextIsSmall: -1.3,
  /** The next word would have fitted before the widest line's end, where running text never leaves room. */
  hasRoom: 5,
  hasRoomInColumn: 2,
  hasRoomInTextColumn: 3,
  fillsColumn: -1.5,
};
/** Titles and captions of two lines are too short to tell much. */
const LEAST_WEIGHT = 0.8;

/** Whether a sentence runs over the end of a line, or ends inside one. */
export const isSentenceText = (lines: readonly string[]) =>
  lines.some((text) => GOES_ON.test(text) || HOLDS_SENTENCE_END.test(text));

interface BlockLine {
  text: string;
  size: number;
  width: number;
  firstWordWidth: number;
}

/** The column that a block stands in. */
interface BlockColumn {
  width: number;
  /** Running text that begins at the same edge is as wide, so that nothing but a purpose ends a line earlier. */
  isFilled: boolean;
}

/** All lines of a block, or none, by its own width and, where it's known, that of its column. */
export function areOwnLines(lines: readonly BlockLine[], blockWidth: number, column?: BlockColumn): boolean {
  // A quotation is narrower than the text around it, but seldom has just two lines.
  const isInText = column?.isFilled && lines.length === 2;
  const signs = lines
    .slice(0, -1)
    .flatMap(({ text, size, width }, index): (keyof typeof WEIGHTS | false | undefined)[] => {
      const next = lines[index + 1];
      const needed = width + next.firstWordWidth + 0.5 * size;
      return [
        (GOES_ON.test(text) || partsDate(text, next.text)) && 'goesOn',
        /(?:^|\s)\p{Ll}+$/u.test(text) ? 'endsSmall' : /[.,:;!?]$/.test(text) && 'endsWithSign',
        text.length > LONGEST_OWN_LINE && !(isInText && needed < column.width) && 'isLong',
        HOLDS_SENTENCE_END.test(text) && 'holdsSentenceEnd',
        STARTS_NEW.test(next.text) ? 'nextStartsNew' : /^\p{Ll}/u.test(next.text) ? 'nextIsSmall' : 'nextIsCapital',
        needed < blockWidth && 'hasRoom',
        needed >= blockWidth &&
          column &&
          (needed >= column.width ? 'fillsColumn' : isInText ? 'hasRoomInTextColumn' : 'hasRoomInColumn'),
      ];
    });
  return signs.reduce((sum, sign) => sum + (sign ? WEIGHTS[sign] : 0), 0) > LEAST_WEIGHT;
}
