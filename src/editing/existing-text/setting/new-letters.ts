/** The new text letter by letter: which old letter each one still is, or which it takes after, and how it shall look. */

import type { FontStyle } from '../../../pdf/fonts/standard-fonts.ts';
import type { Rgb } from '../../../pdf/geometry/colors.ts';
import { sameColor } from '../../rich-text/css-text.ts';
import { type RichRun, runFont, runSize, type TextStyle } from '../../rich-text/rich-runs.ts';
import { baseStyle, runOfLetter } from '../line-look.ts';
import { isBlank, type Letter, SOFT_HYPHEN } from '../reading/line-letters.ts';
import type { OldParagraph } from '../reading/old-paragraph.ts';
import { isStandIn } from '../reading/stand-ins.ts';
import { samePositions } from './text-difference.ts';

/** Whatever is set here holds for all of the text that says nothing else. */
export interface StyleOverride {
  font?: FontStyle;
  size?: number;
  color?: Rgb;
}

/** Only where the look differs from the model's. */
export interface LookChange extends StyleOverride {
  script?: RichRun['script'] | 'none';
  underline?: boolean;
  strike?: boolean;
  highlight?: Rgb;
}

export interface NewLetter {
  text: string;
  /** The old letter that it is, or else takes after. */
  model: Letter;
  isKept: boolean;
  /** Whose font it takes, where the model has its own only for want of a letter. */
  inFontOf?: Letter;
  change: LookChange;
}

export interface NewText {
  /** Without runs every letter looks like the one it replaces. */
  text: string;
  runs?: readonly RichRun[];
  override: StyleOverride;
}

/** Ends with the break that ends the old letters. */
export function newLetters(paragraph: OldParagraph, { text: plain, runs, override }: NewText): NewLetter[] {
  const clean = (typed: string) => typed.replaceAll(SOFT_HYPHEN, '').replace(/\r\n?/g, '\n');
  const pieces = (runs ?? [{ text: plain }]).map((run) => ({ ...run, text: clean(run.text) }));
  const text = `${pieces.map((run) => run.text).join('')}\n`;
  const runAt = pieces.flatMap((run) => Array<RichRun>(run.text.length).fill(run));
  const old = paragraph.letters.flatMap((letter) => Array<Letter>(clean(letter.text).length).fill(letter));
  const same = samePositions(clean(paragraph.letters.map((letter) => letter.text).join('')), text);

  const base = baseStyle(paragraph);
  const shownRuns = new Map(paragraph.letters.map((letter) => [letter, runOfLetter(letter, paragraph, base)]));
  const changeAt = (at: number, model: Letter) => {
    const shown = shownRuns.get(model)!;
    return text[at] === '\n' ? {} : lookChange(shown, runs ? runAt[at] : shown, base, override);
  };

  const letters: NewLetter[] = [];
  let lastKept = -1;
  let typedLength = 1;
  for (let at = 0; at < text.length; at += typedLength) {
    const kept = old[same[at]];
    const typed = typedLetter(text, at);
    const keptLength = Math.max(kept?.text.length ?? 0, typed.length);
    const isWhole =
      kept &&
      old[same[at] - 1] !== kept &&
      same.slice(at, at + keptLength).every((position, step) => position === same[at] + step);
    typedLength = isWhole ? kept.text.length : typed.length;
    if (isWhole) {
      lastKept = same[at] + kept.text.length - 1;
      letters.push({ text: kept.text, model: kept, isKept: true, change: changeAt(at, kept) });
      continue;
    }
    const nextKept = same.find((position, index) => index >= at + typedLength && position >= 0) ?? old.length - 1;
    const replaced = old.slice(lastKept + 1, nextKept).filter((letter) => !isBlank(letter));
    const [previous, next] = [old[lastKept], old[nextKept]];
    const neighbours = previous && (!isBlank(previous) || isBlank(next)) ? [previous, next] : [next, previous];
    // The first that already has the wanted look, so that a word typed in bold takes the bold font beside it.
    const choices = [kept, ...replaced, ...neighbours]
      .filter((model) => model !== undefined)
      .map((model) => ({ model, change: changeAt(at, model) }));
    const differences = ({ change }: { change: LookChange }) => Object.keys(change).length;
    const best = choices.reduce((a, b) => (differences(b) < differences(a) ? b : a));
    const inFontOf = isStandIn(best.model) && isNewWord(text, same, at) ? nearestOwn(old, lastKept, best) : undefined;
    letters.push({ text: typed.text, ...best, inFontOf, isKept: false });
  }
  return letters;
}

const LETTER_WITH_MARKS = /[^\p{M}\s]\p{M}+/uy;

/** Some systems write "ü" as a "u" and its dots, which fonts have only together. */
function typedLetter(text: string, at: number): { text: string; length: number } {
  LETTER_WITH_MARKS.lastIndex = at;
  const [parts = ''] = LETTER_WITH_MARKS.exec(text) ?? [];
  const whole = parts.normalize('NFC');
  if (parts && Array.from(whole).length === 1) return { text: whole, length: parts.length };
  const single = String.fromCodePoint(text.codePointAt(at) ?? 32);
  return { text: single, length: single.length };
}

/** Whether no letter of the word at a place was there before. */
function isNewWord(text: string, same: Int32Array, at: number): boolean {
  let [from, to] = [at, at];
  while (from > 0 && !/\s/.test(text[from - 1])) from--;
  while (to < text.length && !/\s/.test(text[to])) to++;
  return same.slice(from, to).every((position) => position < 0);
}

/** The letter nearest to a place that has the same look in the text's own font. */
function nearestOwn(old: readonly Letter[], place: number, { model }: { model: Letter }): Letter | undefined {
  const lookOf = ({ look: { font, size, script } }: Letter) =>
    [font.family, font.bold, font.italic, size, script].join();
  const wanted = lookOf(model);
  let best: number | undefined;
  for (const [index, letter] of old.entries()) {
    if (isBlank(letter) || isStandIn(letter) || lookOf(letter) !== wanted) continue;
    if (best === undefined || Math.abs(index - place) < Math.abs(best - place)) best = index;
  }
  return best === undefined ? undefined : old[best];
}

/** `shown` is how the editor got the model, `wanted` what it gave back. */
function lookChange(shown: RichRun, wanted: RichRun, base: TextStyle, override: StyleOverride): LookChange {
  const change: LookChange = {};
  const [oldFont, font] = [runFont(shown, base), runFont(wanted, { ...base, font: override.font ?? base.font })];
  const isSameFont = font.family === oldFont.family && font.bold === oldFont.bold && font.italic === oldFont.italic;
  if (override.font || !isSameFont) change.font = font;
  const sizeOf = (run: RichRun, size: number) =>
    run.script && run.size === undefined ? 0.65 * size : runSize(run, { ...base, size });
  const size = sizeOf(wanted, override.size ?? base.size);
  if (Math.abs(size - sizeOf(shown, base.size)) > 0.26) change.size = size;
  const color = override.color ?? wanted.color ?? base.color;
  if (!sameColor(color, shown.color ?? base.color)) change.color = color;
  if (wanted.script !== shown.script) change.script = wanted.script ?? 'none';
  for (const line of ['underline', 'strike'] as const)
    if (!wanted[line] !== !shown[line]) change[line] = !!wanted[line];
  if (wanted.highlight) change.highlight = wanted.highlight;
  return change;
}

/** A plain line's new text with the old line's marks in it again: whoever only knows the line's text can't keep them. */
export function withOldMarks({ lines: [{ letters, anchor }] }: OldParagraph, text: string): string {
  const whole = letters.slice(0, -1);
  const same = samePositions(`${anchor.text}\n`, `${text}\n`);
  const result = text.split('');
  for (let index = whole.length - 1; index > 0; index--) {
    const mark = whole[index];
    if (mark.offset !== undefined || isBlank(mark)) continue;
    const host = whole.slice(0, index).findLast((letter) => letter.offset !== undefined && !isBlank(letter));
    const from = (host?.offset ?? 0) + (host?.text.length ?? 0);
    const at = same.findIndex((position) => position >= from);
    // The engine reports the mark's room as a blank, which the page doesn't have.
    const isRoom = result[at] === ' ' && whole[index + 1]?.offset !== undefined && !isBlank(whole[index + 1]);
    result.splice(at, isRoom ? 1 : 0, mark.text);
  }
  return result.join('');
}
