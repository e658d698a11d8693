/** How existing text looks now: what an editor box shows at first. */

import { sameColor } from '../rich-text/css-text.ts';
import { mergeRuns, type RichRun, type TextStyle } from '../rich-text/rich-runs.ts';
import { isBlank, type Letter, type LetterLook, SOFT_HYPHEN } from './reading/line-letters.ts';
import type { OldParagraph } from './reading/old-paragraph.ts';

/** The look that most letters have; runs only say where they differ from it. */
export function baseStyle({ letters }: OldParagraph): TextStyle {
  const counts = new Map<string, { look: LetterLook; count: number }>();
  for (const { look } of letters.filter((letter) => !letter.look.script)) {
    const key = JSON.stringify([look.font, look.size.toFixed(1), look.color]);
    counts.set(key, { look, count: (counts.get(key)?.count ?? 0) + 1 });
  }
  const { font, size, color } = [...counts.values()].sort((a, b) => b.count - a.count)[0]?.look ?? letters[0].look;
  return { font, size, color };
}

/** A letter's look as an editor holds it, with sizes in half points. */
export function runOfLetter(letter: Letter, { followers }: OldParagraph, base: TextStyle): RichRun {
  const { font, size, color, script } = letter.look;
  const has = (kind: string) => followers.some((follower) => follower.kind === kind && follower.letters.has(letter));
  return {
    text: letter.text,
    ...(font.family !== base.font.family && { family: font.family }),
    ...(font.bold !== base.font.bold && { bold: font.bold }),
    ...(font.italic !== base.font.italic && { italic: font.italic }),
    ...(has('underline') && { underline: true }),
    ...(has('strike') && { strike: true }),
    ...(Math.abs(size - base.size) >= 0.75 && { size: Math.round(size * 2) / 2 }),
    ...(!sameColor(color, base.color) && { color }),
    ...(script && { script }),
  };
}

/** The text as styled runs. Where a word is divided it holds a soft hyphen, where a break is meant a line break. */
export function richRunsOfLines(paragraph: OldParagraph): RichRun[] {
  const base = baseStyle(paragraph);
  return mergeRuns(
    paragraph.letters.slice(0, -1).map((letter) => {
      if (letter.text === '\n') return { text: '\n' };
      return { ...runOfLetter(letter, paragraph, base), text: shownText(letter) };
    }),
  );
}

const shownText = ({ text, hyphen }: Letter) => (hyphen ? text + SOFT_HYPHEN : text);

/** An offset in the lines' texts, joined by blanks, as one in the text of the runs. */
export function offsetInRuns({ lines }: OldParagraph, offset: number): number {
  let before = 0;
  let position = 0;
  for (const { letters, anchor } of lines) {
    for (const letter of letters) {
      if (letter.offset !== undefined && before + letter.offset >= offset) return position;
      position += shownText(letter).length;
    }
    before += anchor.text.length + 1;
  }
  return position - 1;
}

const ENDS_IN_WORD = /\p{L}{3}$/u;

/**
 * The same for the end of a word. Raised marks of notes, as of a dish's allergens, stay where their word is replaced; the
 * "2" of "km2" goes with it. So does what is replaced by itself, from the place `start` in the runs.
 */
export function wordEndInRuns(paragraph: OldParagraph, offset: number, start = 0): number {
  const end = offsetInRuns(paragraph, offset);
  let text = '';
  let word = '';
  for (const letter of paragraph.lines.flatMap(({ letters }) => letters)) {
    if (text.length >= end) break;
    text += shownText(letter);
    const isInNotes = letter.look.script === 'super' || (letter.offset === undefined && isBlank(letter));
    if (!isInNotes) word = text;
  }
  return ENDS_IN_WORD.test(word) && word.length > start ? word.length : end;
}
