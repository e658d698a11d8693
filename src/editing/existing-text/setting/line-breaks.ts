/** Where the next line of a changed text ends. An old line that nothing touched stays as it is. */

import { NO_BLANKS } from '../reading/line-joints.ts';
import { isBlank } from '../reading/line-letters.ts';
import type { ParagraphLine } from '../reading/old-paragraph.ts';
import type { SetLetter } from './set-letters.ts';

/** How closely lines may be set. */
export interface Tightness {
  /** Share of their usual width that blanks keep. */
  blanks: number;
  /** Share of their width that letters keep. */
  letters: number;
}

export interface LineMeasure {
  /** The letters that take room, with the hyphen of a divided word. */
  shown: SetLetter[];
  /** Blanks and the break behind them. */
  trailing: SetLetter[];
  letters: number;
  blanks: number;
}

/** Whether justified text makes the letter wider or narrower. */
export const isElastic = (letter: SetLetter) => isBlank(letter) && !letter.isGap;

export function measureLine(text: readonly SetLetter[], start: number, end: number): LineMeasure {
  let last = end;
  while (last > start && isBlank(text[last - 1])) last--;
  const shown = text.slice(start, last);
  const hyphen = text[end - 1].hyphen;
  if (hyphen) shown.push(hyphen);
  const sum = (letters: SetLetter[]) => letters.reduce((total, { width }) => total + width, 0);
  const blanks = sum(shown.filter(isElastic));
  return { shown, trailing: text.slice(last, end), letters: sum(shown) - blanks, blanks };
}

/** The old line that begins here and is still whole. */
export function untouchedLine(text: readonly SetLetter[], start: number, lines: readonly ParagraphLine[]) {
  return lines.find(({ letters }) =>
    letters.every((letter, index) => {
      const now = text[start + index];
      return now?.model === letter && now.isKept && now.isUntouched && !now.hyphen === !letter.hyphen;
    }),
  );
}

const NEVER_FIRST = /[、。，．）」』】：；！？ー.,;:!?)\]]/;

/** "1.640,00 €" stays in one line. */
export function isBeforeUnit(text: readonly SetLetter[], index: number): boolean {
  return (
    isBlank(text[index]) && /\d$/.test(text[index - 1]?.text ?? '') && /^[€%‰$£]/.test(text[index + 1]?.text ?? '')
  );
}

function mayEndBehind(text: readonly SetLetter[], index: number): boolean {
  const [previous, letter, next] = [text[index - 1], text[index], text[index + 1]];
  if (letter.hyphen) return true;
  if (isBlank(next)) return false;
  if (isBlank(letter)) return letter.text !== '\u00a0' && !isBeforeUnit(text, index);
  if (NO_BLANKS.test(letter.text + next.text)) return !NEVER_FIRST.test(next.text) && !/[（「『【]/.test(letter.text);
  return /^[-‐–—/]$/.test(letter.text) && /\p{L}$/u.test(previous?.text ?? '') && /^\p{L}/u.test(next.text);
}

export interface BreakRules {
  room: number;
  tightness: Tightness;
  lines: readonly ParagraphLine[];
  /** Whether a line that ends where an old one did is full enough to be left so. */
  isFullEnough(line: LineMeasure, old: ParagraphLine): boolean;
}

/** The index behind the line's last letter. A word that is wider than the room is cut. */
export function findLineEnd(text: readonly SetLetter[], start: number, rules: BreakRules): number {
  const { room, tightness, lines, isFullEnough } = rules;
  let used = 0;
  let lastFitting: number | undefined;
  for (let index = start; index < text.length; index++) {
    const letter = text[index];
    if (letter.text === '\n') return index + 1;
    used += letter.width * tightness.letters * (isElastic(letter) ? tightness.blanks : 1);
    if (used > room && !isBlank(letter)) return lastFitting ?? Math.max(index, start + 1);
    const old = letter.isKept ? lines.find(({ letters }) => letters.at(-1) === letter.model) : undefined;
    const isOldEnd = old && (old.joint !== 'division' || letter.hyphen);
    if (!isOldEnd && !mayEndBehind(text, index)) continue;
    if (used + (letter.hyphen?.width ?? 0) * tightness.letters > room && !isBlank(letter)) continue;
    lastFitting = index + 1;
    if (isOldEnd && isFullEnough(measureLine(text, start, index + 1), old)) return index + 1;
  }
  return text.length;
}

/** Share of their width that blanks may lose where some letters became a little wider. */
const CLOSER_BLANKS = 0.9;

/**
 * Typesetters and word processors fill justified lines by narrow blanks, too. Such a line may end where it did while it
 * needs hardly more room: else a single new digit would take its last word to the next line.
 */
export function endAsCloseAsBefore(
  text: readonly SetLetter[],
  start: number,
  room: number,
  lines: readonly ParagraphLine[],
): number | undefined {
  const endOf = ({ model, isKept }: SetLetter) => isKept && lines.find(({ letters }) => letters.at(-1) === model);
  const last = text.findIndex((letter, index) => index >= start && (letter.text === '\n' || endOf(letter)));
  const old = text[last]?.text !== '\n' && text[last] && endOf(text[last]);
  if (!old || (old.joint === 'division' && !text[last].hyphen)) return undefined;
  const { shown, letters, blanks } = measureLine(text, start, last + 1);
  const before = old.letters.slice(0, -1).filter(isBlank);
  const narrowest = before.reduce((sum, { width }) => sum + width, 0) / before.length;
  const left = (room - letters) / shown.filter(isElastic).length;
  return letters + blanks > room && left > CLOSER_BLANKS * narrowest ? last + 1 : undefined;
}

/** A full line takes the break that follows it along, which would else make an empty line. */
export function withBreakBehind(text: readonly SetLetter[], end: number): number {
  if (text[end - 1].text === '\n') return end;
  let next = end;
  while (next < text.length && text[next].text !== '\n' && isBlank(text[next])) next++;
  return text[next]?.text === '\n' ? next + 1 : end;
}
