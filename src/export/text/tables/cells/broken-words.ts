/**
 * Words and numbers that a narrow cell breaks without a hyphen. A line can as well end behind a word that just fits into
 * the cell: where nothing tells the two apart, the blank stays.
 */

import type { PageTextItem } from '../../../../pdf/text/page-text-items.ts';
import type { RuledTable } from '../../../../pdf/text/tables/ruled-tables.ts';
import { textSize } from '../../../../pdf/text/text-item-quad.ts';
import type { FlowRow } from '../../flow-rows.ts';
import type { Atom } from './row-atoms.ts';

/** In text sizes. */
const SLACK = 0.05;
/** In points. */
const SAME_PLACE = 0.5;
const FEWEST_BLANKS = 3;

/** Lines around it are joined without a blank. */
const WITHIN_WORD = '\u00ad';

/** Words are only broken where they don't fit into a line by themselves. */
const LONE_WORD = /^[\p{L}-]*\p{L}{2}$/u;
const REST = /^\p{Ll}+(?![\p{L}\p{N}.])/u;

/** Units and other short forms that begin like no word. */
const SHORT_FORM = /^(?:[dl]pi|[kmgt](?:bit|byte)s?|kvar|jpe?g|mpe?g|[bn]tto|dto|vpe)(?!\p{L})/u;

/** No word begins like "hrhaus" and "nberg"; units do. */
const NO_BEGINNING =
  /^(?!(?:[bcfgkp][lr]|[dtvw]r|[cpst]hr?|chl|[dt]w|[gkrwz]h|[gkmp]n|pfl?r?|ps|s?qu|s[cfklmnwv]|s[ckpt]r|sch[lmnrw]|s[pt]|spl|shr|ts|tsch|[cz]w|cz|kcal|mbar|[mnp]mol|mval))[bcdfghjklmnpqrstvwxz]{2,}[aeiouyäöü]/;

/** German words that end around a line end (|). Behind a quantity, as in "Menge n", the letter is its sign. */
const PARTED_ENDING =
  /(?:(?:un|han|beitra|betra|[mnr]sta|eita|onta)\|g|u\|ng|[hk]ei\|t|schaf\|t|scha\|ft|lic\|h|li\|ch|a\|mt|(?<![Mm]eng|[Gg]röß|[Pp]rob)e\|n|tio\|n|\|(?:ung|[hk]eit|lich|tion)(?:e[mnrs]?)?)$/u;

/** German nouns have a capital: without it, "herung" is the rest of a longer one. "Jung" and "gelungen" are no nouns. */
const PARTED_NOUN =
  /^(?!(?:\p{Ll}*ge|über|ent|ver|er|be)?(?:spr|zw|dr|kl|schl|schw|j|l|r|s)ungen$|(?:j|yo|[hls])ung$)\p{Ll}+(?:ung|[hk]eit|schaft)(?:en|s)?$/u;

/** No word of some length ends like "Betriebshaftp"; short forms such as "Lkw", "Kfz" and "Hbf" do. */
const NO_ENDING =
  /\p{Ll}{4}(?:[bcdfghkpßtz]b|[bcfghkpsßz]d|[cdghkßt]f|[bdfghpsßtz]g|[bdfghmpßtz]k|[bcdfghknsßtz]p|[bcdfghklmnpsßtz]v|[bcdfglmnpsßtz]w|[bdghkmpsß]z)$/u;

/** These end words; by themselves they end no text. */
const ENDING_ALONE =
  /^(?:e[mnr]?|nt|nd|ch|ck|c?ht|tz|rt|rg|rk|rn|ln|te[nr]?|ge[nr]?|ne[nr]?|re[nr]?|le[nr]?|ke[nr]?|me[nr]?|ze[nr]?)$/;

/** "1.234" and ",50", "1.234,5" and "0", "185,5" and "00". */
const PARTED_AMOUNT = /^[-+−–(]?\d[\d.]*(?:\|,\d\d|,\|\d\d|,\d\|\d|,\d\|00)\)?$/;
const DECIMALS = /^\d[\d.]*,(\d+)$/;

interface Ending {
  column: number;
  above: string;
  below: string;
  /** The two lines are all that the cell holds. */
  isPair: boolean;
  /** The line below is the last. */
  isLast: boolean;
  /** What the line leaves free, in text sizes, with margins like that at its start and like the table's narrowest. */
  room: number;
  mostRoom: number;
  /** The width of the letter that comes next, and that of the blank that is drawn at the line's end. */
  letter: number;
  blank?: number;
}

const textOf = ({ pieces }: FlowRow) => pieces.map(({ text }) => text).join(' ');

function isRest({ above, below, isLast }: Pick<Ending, 'above' | 'below' | 'isLast'>): boolean {
  const [rest] = REST.exec(below)!;
  if (SHORT_FORM.test(rest)) return false;
  const isAlone = isLast && rest === below && ENDING_ALONE.test(rest) && !/ee$/.test(above + rest[0]);
  const isParted = NO_BEGINNING.test(rest) || NO_ENDING.test(above) || PARTED_NOUN.test(rest);
  return isAlone || isParted || PARTED_ENDING.test(`${above}|${rest}`);
}

/**
 * Many programs draw the blank behind the last word of a line, if there is room for it, and none within a word. Gives how
 * wide it is in such a table.
 */
function drawnBlank(endings: readonly Ending[]): number | undefined {
  const blanks = endings.flatMap(({ blank }) => blank ?? []);
  const widest = Math.max(...blanks);
  const isMissing = ({ above, blank, room, letter }: Ending) =>
    blank === undefined && /\p{L}$/u.test(above) && room > Math.max(widest, letter) + SLACK;
  return blanks.length >= FEWEST_BLANKS && !endings.some(isMissing) ? widest : undefined;
}

/** In text sizes: no letter but the thinnest fits into less. */
const LETTER_ROOM = 0.5;
const WIDE_LETTER_ROOM = 0.8;

/** Whether a word goes on in the next line of its cell. `free` is the room behind its first part, in text sizes. */
export const isWordBroken = (above: string, below: string, { free, isLast }: { free: number; isLast: boolean }) =>
  LONE_WORD.test(above) && REST.test(below) && free < LETTER_ROOM && isRest({ above, below, isLast });

/**
 * A line of a table without borders, ready to be joined with the next one below it: there, only the texts of its column
 * show how wide the cell is.
 */
export function withinWord(text: string, above: Atom, below: Atom, [, right]: readonly [number, number]): string {
  const free = (right - above.right) / above.size;
  return isWordBroken(above.text, below.text, { free, isLast: true }) ? text + WITHIN_WORD : text;
}

/** Fewer can be chance. */
const FEWEST_BROKEN = 2;
/** Words by themselves, also below one that happens to fill its column: "Grundstücke" and "und Gärten". */
const WHOLE_WORD =
  /^(?:und|oder|sowie|bis|de[mnrs]|die|das|von|vom|für|mit|ohne|bei|beim|zum|zur|auf|aus|nach|über|unter|inkl|pro|nicht|innen|außen|oben|unten|links|rechts|klein|groß)(?!\p{L})/u;

/**
 * The lines of a table without borders. Where some words surely go on in the next line, its columns are too narrow for
 * words, and so do all that fill their column and have the like of a rest below them.
 */
export function withBrokenWords<Line extends { atoms: readonly Atom[] }>(
  lines: readonly Line[],
  columns: readonly (readonly [number, number])[],
): Line[] {
  const pairs = lines.slice(1).flatMap(({ atoms: rests }, index) => {
    // Values make a row of their own.
    if (rests.some(({ text }) => /\d/.test(text))) return [];
    return lines[index].atoms.flatMap((above) => {
      const column = columns.find(([left, right]) => above.left < right && above.right > left);
      const below = column && rests.find(({ left, right }) => left < column[1] && right > column[0]);
      if (!below || !LONE_WORD.test(above.text) || SHORT_FORM.test(below.text) || !REST.test(below.text)) return [];
      const free = (column[1] - column[0] - (above.right - above.left)) / above.size;
      if (free >= (/^[mw]/.test(below.text) ? WIDE_LETTER_ROOM : LETTER_ROOM)) return [];
      const isSure = isRest({ above: above.text, below: below.text, isLast: true });
      return isSure || !WHOLE_WORD.test(below.text) ? { above, isSure } : [];
    });
  });
  if (pairs.filter(({ isSure }) => isSure).length < FEWEST_BROKEN) return [...lines];
  const broken = new Set(pairs.map(({ above }) => above));
  const asBroken = (atom: Atom) => (broken.has(atom) ? { ...atom, text: atom.text + WITHIN_WORD } : atom);
  return lines.map((line) => ({ ...line, atoms: line.atoms.map(asBroken) }));
}

/** The lines of each cell, ready to be joined. `items` are the texts of the page. */
export function cellLines(
  { placed }: RuledTable,
  cells: readonly (readonly (readonly FlowRow[])[])[],
  items: readonly PageTextItem[],
): string[][][] {
  const margins = placed.flatMap(({ row, col, x1, x2 }) =>
    cells[row][col].flatMap(({ left, right }) => [left - x1, x2 - right]),
  );
  const narrowest = Math.min(...margins.filter((margin) => margin >= 0));
  const endings = new Map<FlowRow, Ending>();
  for (const { row, col, x1, x2 } of placed) {
    const rows = cells[row][col];
    for (const [index, next] of rows.slice(1).entries()) {
      const { left, right, baseline, size } = rows[index];
      const below = textOf(next);
      if (!REST.test(below) && !/^,?\d/.test(below)) continue;
      const itemAt = (y: number, isThere: (item: PageTextItem) => boolean) =>
        items.find((item) => Math.abs(item.transform[5] - y) < SAME_PLACE && isThere(item));
      const last = itemAt(baseline, ({ transform, width }) => Math.abs(transform[4] + width - right) < SAME_PLACE);
      const first = itemAt(next.baseline, ({ transform }) => Math.abs(transform[4] - next.left) < SAME_PLACE);
      if (!last?.letterStops || !first?.letterStops) continue;
      endings.set(rows[index], {
        column: col,
        above: textOf(rows[index]),
        below,
        isPair: rows.length === 2,
        isLast: index + 2 === rows.length,
        room: (x2 - right - (left - x1)) / size,
        mostRoom: (x2 - x1 - 2 * narrowest - (right - left)) / size,
        letter: (first.letterStops[1] * first.width) / textSize(first),
        blank: last.endBlank,
      });
    }
  }
  const blank = drawnBlank([...endings.values()]);
  const known = new Set(endings.size > 0 ? items.flatMap(({ str }) => str.match(/[\p{L}-]+/gu) ?? []) : []);
  /** As many digits behind the comma as another number of its column has, which needs no second line. */
  const isUsualNumber = ({ column, above, below }: Ending) => {
    const digits = DECIMALS.test(above) && /^\d{1,2}$/.test(below) && DECIMALS.exec(above + below)?.[1].length;
    const isLike = ([line, ...more]: readonly FlowRow[]) =>
      line && more.length === 0 && DECIMALS.exec(textOf(line))?.[1].length === digits;
    return digits && cells.some((row) => isLike(row[column]));
  };
  /** "Klasse a" to "Klasse e". */
  const isLettered = ({ above, below }: Ending) =>
    below.length === 1 &&
    [...endings.values()].some((other) => other.above === above && other.below.length === 1 && other.below !== below);
  const isBroken = (ending: Ending) => {
    const { above, below, room, mostRoom, letter } = ending;
    if (ending.blank !== undefined || mostRoom > letter + SLACK) return false;
    if (ending.isPair && (PARTED_AMOUNT.test(`${above}|${below}`) || isUsualNumber(ending))) return true;
    const [rest] = REST.exec(below) ?? [];
    if (!rest || !LONE_WORD.test(above) || isLettered(ending)) return false;
    return (blank !== undefined && room > blank + SLACK) || known.has(above + rest) || isRest(ending);
  };
  return cells.map((row) =>
    row.map((rows) =>
      rows.map((line) => {
        const ending = endings.get(line);
        return ending && isBroken(ending) ? ending.above + WITHIN_WORD : textOf(line);
      }),
    ),
  );
}
