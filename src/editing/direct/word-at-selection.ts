/** The word that a caret stands in, as an editor of the lines will count its letters. */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

/**
 * Prices, dates, times and e-mail addresses are one word too, and are changed as a whole. An accent drawn by itself
 * belongs to the letter behind it. The raised number of a footnote stays where its word is replaced, that of "m²" doesn't.
 */
const WORD =
  /[\p{L}\p{N}._%+-]+@[\p{L}\p{N}-]+(?:\.[\p{L}\p{N}-]+)+|(?:[¨´](?=\p{L})|(?!(?<=\p{L}{3})[¹²³⁰⁴-⁹])[\p{L}\p{N}_'’\u00ad-]|(?<=\p{N})(?:[.,:/]|[\u00a0\u202f](?=\p{N}{3}(?!\p{N})))(?=\p{N}))+/gu;

/** Start and end of the word at an offset, null between words. */
export function wordAround(text: string, offset: number): [start: number, end: number] | null {
  for (const { 0: word, index } of text.matchAll(WORD)) {
    if (index > offset) return null;
    if (offset <= index + word.length) return [index, index + word.length];
  }
  return null;
}

/** Signs that stand by themselves, such as "€", "§" or "☐". */
const SIGNS = /(?<!\S)[^\s\p{L}\p{N}]+(?!\S)/gu;

/**
 * What a double-click at an offset means. Between words that is only the place, as what is typed next would else take
 * the place of the whole text.
 */
function pressedAround(text: string, offset: number): [start: number, end: number] {
  const word = wordAround(text, offset);
  if (word) return word;
  const signs = [...text.matchAll(SIGNS)].find(
    ({ 0: { length }, index }) => index <= offset && offset <= index + length,
  );
  return signs ? [signs.index, signs.index + signs[0].length] : [offset, offset];
}

/** The word under a caret of the page's text, to be found again once an edit has drawn the page anew. */
export function wordAtCaret(caret: Range | null): string | undefined {
  const node = caret?.startContainer;
  const word = node instanceof Text && wordAround(node.data, caret!.startOffset);
  return word ? node.data.slice(...word) : undefined;
}

/** The place of this very word that lies nearest to an offset. */
export function nearestWord(text: string, word: string, offset: number): [start: number, end: number] | null {
  const places = [...text.matchAll(WORD)].filter((match) => match[0] === word).map(({ index }) => index);
  if (places.length === 0) return null;
  const start = places.reduce((best, next) => (Math.abs(next - offset) < Math.abs(best - offset) ? next : best));
  return [start, start + word.length];
}

/** Where a word stands after an edit of other words in its text; null when the edit changed it or its surroundings. */
export function wordAfterEdit(
  before: string,
  after: string,
  [start, end]: readonly [start: number, end: number],
): [start: number, end: number] | null {
  const most = Math.min(before.length, after.length);
  let same = 0;
  while (same < most && before[same] === after[same]) same++;
  let sameAtEnd = 0;
  while (sameAtEnd < most - same && before.at(-1 - sameAtEnd) === after.at(-1 - sameAtEnd)) sameAtEnd++;
  if (end > same && start < before.length - sameAtEnd) return null;
  const shift = end > same ? after.length - before.length : 0;
  const word = wordAround(after, start + shift);
  return word && after.slice(...word) === before.slice(start, end) ? word : null;
}

const FEW_WORDS = 4;

/**
 * The word at a caret in a text that was added to the page, or nothing where all of it is meant: an entry of a few words
 * is mostly replaced as a whole. `shown` is the piece of it that the caret stands in.
 */
export function wordInOwnText(text: string, shown: string, offset: number): [start: number, end: number] | undefined {
  const piece = shown.trimEnd();
  const at = text.indexOf(piece);
  if (text.trim().split(/\s+/).length <= FEW_WORDS || !piece || at !== text.lastIndexOf(piece)) return undefined;
  const word = at < 0 ? null : pressedAround(text, at + offset);
  const [start, end] = (word ?? []).map((place) => text.slice(0, place).replaceAll('\n', '').length);
  return word ? [start, end] : undefined;
}

/** A caret in a text that was added to the page, behind all of it where `shown` isn't found; line breaks don't count. */
export function caretInOwnText(text: string, shown: string, offset: number): number {
  const piece = shown.trimEnd();
  const at = piece ? text.indexOf(piece) : -1;
  const isFound = at >= 0 && at === text.lastIndexOf(piece);
  return text.slice(0, isFound ? at + offset : undefined).replaceAll('\n', '').length;
}

/**
 * What a double-click at the range's start means in the lines' texts, joined by blanks. `elements` gives the item number behind each
 * text element of the page's text layer.
 */
export function wordAtSelection(
  range: Range | null,
  lines: readonly TextLine[],
  items: readonly PageTextItem[],
  elements: readonly number[],
): [start: number, end: number] | null {
  const node = range?.startContainer;
  const element = node instanceof Text ? node.parentElement : null;
  const layer = element?.closest('.textLayer');
  if (!range || !layer) return null;
  const texts = [...layer.querySelectorAll('span')].filter((span) => !span.querySelector('span') && span.textContent);
  const hit = elements[texts.findIndex((span) => span.contains(element))];
  let before = 0;
  for (const { text, items: parts, letterGap } of lines) {
    let position = 0;
    for (const index of parts) {
      const { str } = items[index];
      if (letterGap !== undefined) {
        // The item has blanks where the line has none, so only their letters can be counted.
        const count = (part: string) => part.replace(/\s/g, '').length;
        if (index === hit) {
          const letters = position + count(str.slice(0, range.startOffset));
          const at = [...text.matchAll(/\S/g)][letters]?.index ?? text.length;
          return pressedAround(lines.map((line) => line.text).join(' '), before + at);
        }
        position += count(str);
        continue;
      }
      // The item may go on beyond the line, into the next cell of a table.
      const found = str.includes(text) ? -str.indexOf(text) : text.indexOf(str, position);
      const isOutside = index === hit && (found + range.startOffset < 0 || found + range.startOffset > text.length);
      if ((found < 0 && !str.includes(text)) || isOutside) continue;
      if (index === hit)
        return pressedAround(lines.map((line) => line.text).join(' '), before + found + range.startOffset);
      position = found + str.length;
    }
    before += text.length + 1;
  }
  return null;
}
