/**
 * Finds the glyph behind each letter of a line that the rendering engine reports. Only a line whose letters are all
 * accounted for can be edited: any other would leave old letters behind or take foreign ones along.
 */

import { isBlankGlyph } from '../../../pdf/content/page-glyphs.ts';
import type { PlacedGlyph } from './text-page.ts';

export interface GlyphMatch {
  glyph: PlacedGlyph;
  /** Its part of the line's text. */
  start: number;
  end: number;
}

/** What each doubt costs; the cheapest reading of the line wins. */
const UNKNOWN = 0.1;
const FOREIGN = 1;
const LIGATURE = 1.2;
const OTHER_TEXT = 1.5;

/** Letters times glyphs; no line that a person edits is longer. */
const MOST_STEPS = 4_000_000;

/** `undefined` when the glyphs, in their order or from left to right, don't spell the text. */
export function matchGlyphs(text: string, glyphs: readonly PlacedGlyph[], size: number): GlyphMatch[] | undefined {
  if (text.length * glyphs.length > MOST_STEPS) return undefined;
  let best: { matches: GlyphMatch[]; misread: number } | undefined;
  for (const order of [glyphs, [...glyphs].sort((a, b) => a.x - b.x)]) {
    const matches = cheapestReading(text, order);
    if (!matches) continue;
    const isInOrder = matches.every(({ glyph }, index) => index === 0 || glyph.x > matches[index - 1].glyph.x - size);
    const doubtful = matches.filter(({ glyph, start, end }) => glyph.text !== text.slice(start, end)).length;
    const usesAll = matches.length === order.filter((glyph) => glyph.text !== undefined).length;
    const unknown = matches.filter(({ glyph }) => glyph.text === undefined).length;
    const misread = doubtful - unknown;
    if (!isInOrder || !(usesAll || misread <= 0.2 * matches.length)) continue;
    if (usesAll && misread === 0) return matches;
    // Letters from a substitute font are drawn behind their line: only their places tell which they are.
    if (!best || misread < best.misread) best = { matches, misread };
  }
  return best?.matches;
}

/** Letters of fonts that name none, whose codes aren't those of the text either. */
export const countGuesses = (text: string, matches: readonly GlyphMatch[]) =>
  matches.filter(({ glyph, start }) => glyph.text === undefined && glyph.code !== text.charCodeAt(start)).length;

function cheapestReading(text: string, glyphs: readonly PlacedGlyph[]): GlyphMatch[] | undefined {
  const columns = text.length + 1;
  /** After so many glyphs and so much text: the lowest cost, and where the text stood one glyph earlier. */
  const costs = new Float32Array((glyphs.length + 1) * columns).fill(Infinity);
  const before = new Int32Array(costs.length);
  const skipBlanks = (at: number) => at + Math.max(0, text.slice(at, at + 200).search(/\S|$/));
  const starts = Array.from({ length: columns }, (_, at) => skipBlanks(at));
  costs[0] = 0;
  glyphs.forEach((glyph, index) => {
    const shown = glyph.text?.trim();
    for (let at = 0; at < columns; at++) {
      const cost = costs[index * columns + at];
      if (cost === Infinity) continue;
      const start = starts[at];
      const step = (to: number, price: number) => {
        const next = (index + 1) * columns + to;
        if (to >= columns || costs[next] <= cost + price) return;
        costs[next] = cost + price;
        before[next] = at;
      };
      // A glyph of unknown meaning where the text has a blank is most likely that blank.
      step(at, shown === undefined && (start > at || at === 0 || at === text.length) ? UNKNOWN : FOREIGN);
      const one = start + ((text.codePointAt(start) ?? 0) > 0xffff ? 2 : 1);
      if (shown && text.startsWith(shown, start)) step(start + shown.length, 0);
      else if (shown && text.slice(start, one).normalize('NFKC') === shown.normalize('NFKC')) step(one, 0);
      else if (shown) step(one, OTHER_TEXT);
      else {
        const isItself = text.charCodeAt(start) === glyph.code;
        step(one, isItself ? 0 : UNKNOWN);
        const joined = isItself ? 0 : (/^f[a-z]{0,2}/.exec(text.slice(start, start + 3))?.[0].length ?? 0);
        for (let length = 2; length <= joined; length++) step(start + length, LIGATURE);
      }
    }
  });

  let end = text.trimEnd().length;
  if (costs[glyphs.length * columns + end] === Infinity) return undefined;
  const matches: GlyphMatch[] = [];
  for (let index = glyphs.length; index > 0; index--) {
    const at = before[index * columns + end];
    if (at < end) matches.push({ glyph: glyphs[index - 1], start: starts[at], end });
    end = at;
  }
  return matches.reverse();
}

/**
 * Text is drawn twice for a shadow, for false bold, or once in each of two layers. Gives the glyphs that stand for
 * themselves, each with the copies that lie on it.
 */
export function groupCopies(glyphs: readonly PlacedGlyph[], size: number): Map<PlacedGlyph, PlacedGlyph[]> {
  const groups = new Map<PlacedGlyph, PlacedGlyph[]>();
  const byText = new Map<string | number, PlacedGlyph[]>();
  for (const glyph of glyphs) {
    const key = glyph.text ?? glyph.code;
    const alike = byText.get(key) ?? [];
    byText.set(key, alike);
    const reach = Math.min(0.6 * glyph.width, 0.2 * size);
    const first = alike.find(({ x, y }) => Math.abs(x - glyph.x) < reach && Math.abs(y - glyph.y) < 0.2 * size);
    if (first && !isBlankGlyph(glyph)) groups.get(first)?.push(glyph);
    else {
      alike.push(glyph);
      groups.set(glyph, [glyph]);
    }
  }
  return withoutChanceCopies(groups, glyphs, size);
}

/** Of a text drawn twice most letters lie on each other; of two texts that cross each other, only a few by chance. */
const LEAST_COPIED = 0.35;

function withoutChanceCopies(
  groups: ReadonlyMap<PlacedGlyph, PlacedGlyph[]>,
  glyphs: readonly PlacedGlyph[],
  size: number,
): Map<PlacedGlyph, PlacedGlyph[]> {
  const lineOf = ({ y }: PlacedGlyph) => Math.round(y / (0.05 * size));
  const count = (list: readonly PlacedGlyph[]) => {
    const counts = new Map<number, number>();
    for (const glyph of list) if (!isBlankGlyph(glyph)) counts.set(lineOf(glyph), (counts.get(lineOf(glyph)) ?? 0) + 1);
    return counts;
  };
  const all = count(glyphs);
  const copied = count([...groups.values()].flatMap(([, ...copies]) => copies));
  const isCopy = (glyph: PlacedGlyph) =>
    (copied.get(lineOf(glyph)) ?? 0) >= LEAST_COPIED * (all.get(lineOf(glyph)) ?? 0);
  const [kept, single] = [new Map(groups), new Set<PlacedGlyph>()];
  for (const [first, [, ...copies]] of groups) {
    kept.set(first, [first, ...copies.filter(isCopy)]);
    for (const glyph of copies) if (!isCopy(glyph)) single.add(glyph);
  }
  // In the order of the page, which spells its texts.
  return new Map(
    glyphs.flatMap((glyph): [PlacedGlyph, PlacedGlyph[]][] => {
      const group = single.has(glyph) ? [glyph] : kept.get(glyph);
      return group ? [[glyph, group]] : [];
    }),
  );
}
