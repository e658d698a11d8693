/** The smallest parts of a row that can be cells of their own, and how wide the blanks between words are. */

import { median } from '../../../../formats/arithmetic.ts';
import type { FlowPiece, FlowRow, FlowWord } from '../../flow-rows.ts';
import { isValue, THOUSANDS, UNIT } from './numeric-text.ts';

/** The smallest part of a row that can be a cell of its own. */
export interface Atom {
  text: string;
  words: readonly FlowWord[];
  left: number;
  right: number;
  size: number;
  bold: boolean;
  /** How wide the gap before it is, in text sizes; 0 for the first. */
  gap: number;
}

/** In text sizes: a gap this wide sets texts apart by itself. */
export const CLEAR_GAP = 0.9;
/** Narrower gaps set texts apart only where they lie below each other, and are wider than the blanks of the text. */
export const SMALLEST_GAP = 0.36;
/** In blanks. */
export const WIDER_THAN_BLANK = 1.3;
/** In text sizes. */
const WIDEST_ABBREVIATION_GAP = 0.55;
const USUAL_BLANK = 0.28;
const FEWEST_BLANKS = 5;
/** Fewer tell as much where they are equally wide. */
const FEWEST_SAME_BLANKS = 3;
const SAME_BLANK = 0.005;
const MUCH_NARROWER = 0.7;

/** Two numbers with a mere blank between them can stand in two columns. */
const arePair = (text: string, next: string) => [text, next].every((part) => isValue(part) && /\d/.test(part));

/** As in "10 000". */
const isOneNumber = (text: string, next: string) => THOUSANDS.test(next) && /^[-+−(]?\d{1,3}$/.test(text);

/** In text sizes, where all letters are equally wide: then so are the blanks. */
function evenLetter(rows: readonly FlowRow[]): number | undefined {
  const words = rows.flatMap(({ pieces }) =>
    pieces.flatMap(({ words, size }) => words.map((word) => ({ ...word, size }))),
  );
  const widths = words
    .filter(({ text }) => text.length > 2)
    .map(({ text, left, right, size }) => (right - left) / text.length / size);
  const isEven = widths.length >= FEWEST_BLANKS && widths.every((width) => Math.abs(width - widths[0]) < 0.01);
  return isEven ? widths[0] : undefined;
}

/** In text sizes; text in which all letters are equally wide has wide ones. */
export function usualBlank(rows: readonly FlowRow[], fallback = USUAL_BLANK): number {
  const blanks = rows.flatMap(({ pieces }) =>
    pieces.flatMap(({ words, size }) =>
      words.slice(1).flatMap(({ text, left }, index) => {
        const before = words[index];
        return /\p{L}{2}/u.test(text) && /\p{L}{2}/u.test(before.text) ? (left - before.right) / size : [];
      }),
    ),
  );
  const areSame = blanks.length >= FEWEST_SAME_BLANKS && Math.max(...blanks) - Math.min(...blanks) < SAME_BLANK;
  if (blanks.length < FEWEST_BLANKS && !areSame) return evenLetter(rows) ?? fallback;
  // Names of columns can stand so close that their gaps count as blanks.
  const [usual, narrow] = [median(blanks)!, blanks.sort((a, b) => a - b)[blanks.length >> 2]];
  return narrow < MUCH_NARROWER * usual ? narrow : usual;
}

/** Behind a full stop or colon some leave more room than between words, as in "Art. 5", "1. Name" and "Davon: Frauen". */
const END_OF_PHRASE = /(?:\p{L}[.:]|^\d{1,2}\.)$/u;

/** The widest gap behind a word, in text sizes, that can still be a mere blank. */
export const widestBlankBehind = (word: string, blank: number) =>
  Math.max(WIDER_THAN_BLANK * blank, END_OF_PHRASE.test(word) ? WIDEST_ABBREVIATION_GAP : 0);

/** Cuts a text wherever another column may begin; the columns then show which cuts hold. */
function atomsOf({ words, size, bold }: FlowPiece, blank: number): Atom[] {
  const parts: FlowWord[][] = [];
  for (const word of words) {
    const part = parts.at(-1);
    const last = part?.at(-1);
    const before = part?.findLast(({ text }) => !UNIT.test(text)) ?? last;
    const room = Math.max(SMALLEST_GAP, widestBlankBehind(last?.text ?? '', blank));
    const isNear = last && (word.left - last.right) / size < room;
    if (part && last && isNear && (isOneNumber(last.text, word.text) || !arePair(before!.text, word.text)))
      part.push(word);
    else parts.push([word]);
  }
  return parts.map((part, index) => {
    const gap = index > 0 ? (part[0].left - parts[index - 1].at(-1)!.right) / size : 0;
    return atomOf(part, { size, bold, gap });
  });
}

export function atomOf(words: readonly FlowWord[], look: Pick<Atom, 'size' | 'bold' | 'gap'>): Atom {
  const text = words.map((word) => word.text).join(' ');
  return { ...look, text, words, left: words[0].left, right: words[words.length - 1].right };
}

/** Signs that belong to the number beside them, however far away it stands. */
const SIGN_BEFORE = /^(?:[€$£]|EUR|USD|CHF)$/;

/** Behind a number they stand as far as words do; farther away they are in a column of their own. */
const MEASURED_IN = /^(?:Stk\.?|Std\.?|k?g|mg|m?l|[ckm]?m|m[²³]|[kM]Wh|h)$/;
/** In text sizes. */
const WIDEST_UNIT_GAP = 0.6;

const endsWithNumber = (atom: Atom | undefined) => atom !== undefined && /\d\)?$/.test(atom.text);

const reachOf = ({ text }: Atom) => (MEASURED_IN.test(text) ? WIDEST_UNIT_GAP : CLEAR_GAP);

function joinSigns(atoms: readonly Atom[]): Atom[] {
  const joined: Atom[] = [];
  const leads = (index: number) =>
    SIGN_BEFORE.test(atoms[index].text) && index + 1 < atoms.length && isValue(atoms[index + 1].text);
  // Where the first sign has no number before it, all of them stand before theirs.
  const first = atoms.findIndex(({ text }) => SIGN_BEFORE.test(text) || /^[€$£] ?\d/.test(text));
  const areBefore = first >= 0 && !endsWithNumber(atoms[first - 1]);
  for (const [index, atom] of atoms.entries()) {
    const last = joined.at(-1);
    const isBefore = areBefore && leads(index);
    const isUnit = last && UNIT.test(atom.text) && endsWithNumber(last) && atom.gap < reachOf(atom) && !isBefore;
    if (last && (isUnit || (SIGN_BEFORE.test(last.text) && isValue(atom.text)))) {
      joined[joined.length - 1] = atomOf([...last.words, ...atom.words], last);
    } else joined.push(atom);
  }
  return joined;
}

export function rowAtoms({ pieces }: FlowRow, blank: number): Atom[] {
  const atoms = pieces.flatMap((piece, index) => {
    const [first, ...rest] = atomsOf(piece, blank);
    const before = pieces[index - 1];
    const gap = before ? Math.max(CLEAR_GAP, (piece.left - before.right) / piece.size) : 0;
    return first ? [{ ...first, gap }, ...rest] : [];
  });
  return joinSigns(atoms);
}
