/** One line of a page as letters: each with its text, its look, its room, and the glyphs that draw it. */

import { median } from '../../../formats/arithmetic.ts';
import { isBlankGlyph, isInvisible, isPartOf } from '../../../pdf/content/page-glyphs.ts';
import { colorToRgb } from '../../../pdf/content/text-runs.ts';
import { transformPoint } from '../../../pdf/geometry/matrix.ts';
import { letterUnderAccent } from '../../../pdf/text/loose-accents.ts';
import type { RichRun, TextStyle } from '../../rich-text/rich-runs.ts';
import { type LineAnchor, seenSize, TextEditError } from '../run-tools.ts';
import { countGuesses, groupCopies, matchGlyphs } from './match-glyphs.ts';
import type { PlacedGlyph, TextPage } from './text-page.ts';

export interface LetterLook extends TextStyle {
  script?: RichRun['script'];
}

export interface Letter {
  /** Several characters for a ligature. */
  text: string;
  /** Everything that goes where the letter goes. A blank may have none. */
  glyphs: PlacedGlyph[];
  /** What new letters in its place are modelled on: one glyph, or one for each time the text is drawn. */
  models: PlacedGlyph[];
  look: LetterLook;
  /** In the text's frame; `y` is the baseline of its line. */
  x: number;
  y: number;
  /** Its own room, and the distance to the next letter with the kerning between them. */
  width: number;
  pitch: number;
  /** Where it stands in the line's text; `undefined` for what the engine reports apart, like a footnote mark. */
  offset?: number;
  /** The word is divided behind it, with this hyphen. */
  hyphen?: Letter;
}

export interface OldLine {
  anchor: LineAnchor;
  letters: Letter[];
  /** Blanks behind its last letter. */
  trailing: PlacedGlyph[];
  y: number;
  left: number;
  right: number;
  size: number;
  /** Space between all its letters. */
  tracking: number;
}

export const SOFT_HYPHEN = '\u00ad';

export const isBlank = ({ text }: { text: string }) => text.trim() === '';

const CANNOT = 'Dieser Text lässt sich hier nicht bearbeiten.';
export const NOT_IN_PAGE = `${CANNOT} Er steckt in einem eingebetteten Objekt oder ist als Bild gespeichert.`;
export const SCAN =
  'Das ist die unsichtbare Textebene eines Scans. Das sichtbare Schriftbild ist ein Bild und bleibt, wie es ist.';
const NOT_MEASURABLE = `${CANNOT} Seine Schrift lässt sich nicht vermessen.`;
const NOT_MATCHED = `${CANNOT} Seine Zeichen lassen sich auf der Seite nicht sicher zuordnen.`;
const UNNAMED = `${CANNOT} Seine Schrift verrät nicht, welche Buchstaben sie zeigt.`;
const RIGHT_TO_LEFT = `${CANNOT} Schriften, die von rechts nach links laufen, setzt Parvela nicht.`;

export function assertLeftToRight(text: string): void {
  if (/[\p{sc=Hebrew}\p{sc=Arabic}\p{sc=Syriac}\p{sc=Thaana}\p{sc=Nko}]/u.test(text))
    throw new TextEditError(RIGHT_TO_LEFT);
}

/** Where a font doesn't name its letters, the engine reports codes that stand for none. */
function assertLegible(text: string): void {
  const shown = text.replace(/\s/g, '');
  const nameless = shown.match(/[\p{Cc}\p{Co}\p{Cn}\ufffd]/gu)?.length ?? 0;
  if (nameless > 1 && nameless > 0.15 * shown.length) throw new TextEditError(UNNAMED);
}

/** Shares of the text size. */
const BAND = 0.45;
const LOWEST_MARK = -0.4;
const HIGHEST_MARK = 0.58;
const LARGEST_MARK = 0.85;
const SMALLEST_BLANK = 0.12;

const endOf = ({ x, width }: { x: number; width: number }) => x + width;

/** `taken` holds the glyphs of other lines, and gets this line's. */
export function readLine(page: TextPage, anchor: LineAnchor, taken: Set<PlacedGlyph>): OldLine {
  assertLeftToRight(anchor.text);
  assertLegible(anchor.text);
  const { size, text, width } = anchor;
  const [left, y] = transformPoint(page.toFrame, anchor.origin);
  const near = page.glyphs.filter(
    (glyph) => glyph.isAlong && Math.abs(glyph.y - y) < HIGHEST_MARK * size && !taken.has(glyph),
  );
  const copies = groupCopies(near, size);
  const marksOf = takeMarks(copies);
  const isInside = (glyph: PlacedGlyph, margin = 0) =>
    Math.abs(glyph.y - y) < BAND * size &&
    glyph.x + 0.5 * glyph.width > left - (0.05 + margin) * size &&
    glyph.x + 0.3 * glyph.width < left + width + (0.02 + margin) * size;
  const inside = [...copies.keys()].filter((glyph) => isInside(glyph) && !isBlankGlyph(glyph));
  if (inside.length === 0) throw new TextEditError(NOT_IN_PAGE);
  if (inside.every((glyph) => copies.get(glyph)?.every(({ run }) => isInvisible(run)))) throw new TextEditError(SCAN);
  if (inside.some(({ run }) => !run.info?.measurable)) throw new TextEditError(NOT_MEASURABLE);
  // Where texts lie over each other, the line is the one that stands on its baseline.
  const onBaseline = inside.filter((glyph) => Math.abs(glyph.y - y) < 0.03 * size);
  const matches =
    (onBaseline.length < inside.length && matchOnBaseline(text, onBaseline, inside, size)) ||
    matchGlyphs(text, inside, size) ||
    // The engine may report a line by the width of a blank beside its place.
    matchGlyphs(
      text,
      [...copies.keys()].filter((glyph) => isInside(glyph, 0.5) && !isBlankGlyph(glyph)),
      size,
    );
  if (!matches?.length) throw new TextEditError(NOT_MATCHED);
  const reach = Math.max(...matches.map(({ glyph }) => endOf(glyph)));
  if (Math.abs(matches[0].glyph.x - left) > 0.6 * size || Math.abs(reach - left - width) > 1.2 * size) {
    throw new TextEditError(NOT_MATCHED);
  }

  // Dots that lead to a page number have a spacing of their own.
  const isDot = ({ start, end }: { start: number; end: number }) => /^[.…_]$/.test(text.slice(start, end));
  const gaps = matches.slice(1).flatMap((match, index) => {
    const previous = matches[index];
    const areLetters = previous.end === match.start && !(isDot(previous) && isDot(match));
    return areLetters ? [match.glyph.x - endOf(previous.glyph)] : [];
  });
  const tracking = gaps.length > 2 ? (median(gaps) ?? 0) : 0;
  const letterOf = (glyph: PlacedGlyph, shown: string, offset?: number): Letter => {
    const models = copies.get(glyph) ?? [glyph];
    copies.delete(glyph);
    const look = lookOf(page, models.findLast(({ run }) => !isInvisible(run)) ?? glyph, y, size);
    const room = glyph.width + tracking;
    const glyphs = [...models, ...(marksOf.get(glyph) ?? [])];
    return { text: shown, glyphs, models, look, x: glyph.x, y, width: room, pitch: room, offset };
  };
  const own = matches.map(({ glyph, start, end }) => letterOf(glyph, text.slice(start, end), start));
  const marks = marksAmong(own, [...copies.keys()], y, size).map((glyph) =>
    letterOf(glyph, glyph.text ?? String.fromCharCode(glyph.code)),
  );
  const letters = underAccents(withBlanks(merged(own, marks), text, size), size);
  // Many fonts call their only hyphen soft; before more letters it is one that the text needs.
  for (const letter of letters.slice(0, -1)) if (letter.text === SOFT_HYPHEN) letter.text = '-';
  const trailing = attachBlanks(letters, [...copies.keys()], size);
  letters.forEach((letter, index) => {
    letter.pitch = index + 1 < letters.length ? letters[index + 1].x - letter.x : letter.width;
  });
  for (const glyph of [...letters.flatMap(({ glyphs }) => glyphs), ...trailing]) taken.add(glyph);
  const right = Math.max(...letters.map(endOf)) - tracking;
  return { anchor, letters, trailing, y, left: letters[0].x, right, size, tracking };
}

/** Without the accents that stand a little lower, a font that names no letters could show any of them. */
function matchOnBaseline(text: string, onBaseline: PlacedGlyph[], inside: PlacedGlyph[], size: number) {
  const matches = matchGlyphs(text, onBaseline, size);
  const guesses = matches ? countGuesses(text, matches) : 0;
  const others = guesses > 0 ? matchGlyphs(text, inside, size) : undefined;
  return others && countGuesses(text, others) < guesses / 2 ? others : matches;
}

/** Takes out what is only a mark of the letter before it, and gives it by that letter. */
function takeMarks(copies: Map<PlacedGlyph, PlacedGlyph[]>): Map<PlacedGlyph, PlacedGlyph[]> {
  const marks = new Map<PlacedGlyph, PlacedGlyph[]>();
  let letter: PlacedGlyph | undefined;
  for (const [glyph, drawn] of [...copies]) {
    if (letter && isPartOf(glyph, letter)) {
      marks.set(letter, drawn);
      copies.delete(glyph);
    }
    letter = glyph;
  }
  return marks;
}

function lookOf(page: TextPage, { run, y }: PlacedGlyph, baseline: number, lineSize: number): LetterLook {
  const size = seenSize(run, lineSize);
  const isShifted = size < 0.9 * lineSize && Math.abs(y - baseline) > 0.08 * lineSize;
  const font = page.alphabets.get(run.font)!.style;
  return { font, size, color: colorToRgb(run.fill), ...(isShifted && { script: y > baseline ? 'super' : 'sub' }) };
}

/**
 * What the engine reports apart but a person reads as part of the line: whatever stands in its gaps, and small raised
 * or lowered text and a soft hyphen right behind it.
 */
function marksAmong(
  letters: readonly Letter[],
  others: readonly PlacedGlyph[],
  y: number,
  size: number,
): PlacedGlyph[] {
  let end = Math.max(...letters.map(endOf));
  const [first] = letters;
  const lastRun = letters[letters.length - 1].glyphs[0].run;
  const isOnLetter = ({ x, width }: PlacedGlyph) =>
    letters.some((letter) => x + width / 2 > letter.x && x + width / 2 < endOf(letter));
  const isSmall = (glyph: PlacedGlyph) =>
    seenSize(glyph.run, size) < LARGEST_MARK * size && Math.abs(glyph.y - y) > 0.08 * size;
  // Text that runs beneath the line, like underscores to write on, shows in its gaps too. The raised "A" of "LaTeX"
  // stands over its neighbour on purpose.
  const isBeneath = (glyph: PlacedGlyph) => !isBlankGlyph(glyph) && isOnLetter(glyph) && !isSmall(glyph);
  const beneath = others.filter(isBeneath);
  const isOfTextBeneath = (glyph: PlacedGlyph) =>
    beneath.some(
      ({ run, y: other }) => run === glyph.run || (!isSmall(glyph) && Math.abs(other - glyph.y) < 0.02 * size),
    );
  return others
    .filter((glyph) => glyph.run.info?.measurable && glyph.y - y > LOWEST_MARK * size && !isBlankGlyph(glyph))
    .sort((a, b) => a.x - b.x)
    .filter((glyph) => {
      const middle = glyph.x + glyph.width / 2;
      const isSoftHyphen = glyph.text === SOFT_HYPHEN || (glyph.text === '-' && glyph.run === lastRun && middle > end);
      if (middle < first.x || isInvisible(glyph.run) || (glyph.text === undefined && glyph.y === y)) return false;
      if (middle < end) return isSoftHyphen || !isOfTextBeneath(glyph);
      if (glyph.x > end + 0.3 * size || !(isSmall(glyph) || isSoftHyphen)) return false;
      end = endOf(glyph);
      return true;
    });
}

/** The line's own letters keep their order, which for accents isn't that of their places. */
function merged(own: readonly Letter[], marks: readonly Letter[]): Letter[] {
  const letters = [...own];
  for (const mark of marks) {
    const before = letters.findLastIndex(({ x }) => x <= mark.x);
    letters.splice(before + 1, 0, mark);
  }
  return letters;
}

/** The text's blanks; beside a mark only the gap tells whether there is one. */
function withBlanks(letters: readonly Letter[], text: string, size: number): Letter[] {
  return letters.flatMap((letter, index) => {
    const previous = letters[index - 1];
    if (!previous) return [letter];
    const width = letter.x - endOf(previous);
    const from = previous.offset === undefined ? undefined : previous.offset + previous.text.length;
    const between = from === undefined || letter.offset === undefined ? undefined : text.slice(from, letter.offset);
    const shown = between ?? (width > SMALLEST_BLANK * size ? ' ' : '');
    if (!shown) return [letter];
    const { models, look } = previous.look.script ? letter : previous;
    const offset = letter.offset === undefined ? undefined : letter.offset - shown.length;
    return [
      { text: shown, glyphs: [], models, look, x: endOf(previous), y: letter.y, width, pitch: width, offset },
      letter,
    ];
  });
}

/** An accent drawn by itself and the letter below it are one. The engine takes the step back for a blank. */
function underAccents(letters: readonly Letter[], size: number): Letter[] {
  const whole: Letter[] = [];
  for (const letter of letters) {
    const accent = whole.at(-1);
    const isAbove = accent && accent.x + accent.width / 2 > letter.x && accent.x + accent.width / 2 < endOf(letter);
    const text = isAbove ? letterUnderAccent(letter.text, accent.text) : undefined;
    if (!accent || !text) {
      whole.push(letter);
      continue;
    }
    whole.pop();
    const [before, blank] = whole.slice(-2);
    if (blank && before && isBlank(blank) && letter.x - endOf(before) < SMALLEST_BLANK * size) whole.pop();
    whole.push({ ...letter, text, glyphs: [...accent.glyphs, ...letter.glyphs], offset: accent.offset });
  }
  return whole;
}

/** Gives each glyph that shows nothing to the letter in whose room it stands, and returns those behind the line. */
function attachBlanks(letters: readonly Letter[], others: readonly PlacedGlyph[], size: number): PlacedGlyph[] {
  const last = letters[letters.length - 1];
  const fonts = new Set(letters.flatMap(({ models }) => models.map(({ run }) => run.font)));
  const trailing: PlacedGlyph[] = [];
  for (const glyph of others) {
    const middle = glyph.x + glyph.width / 2;
    const letter = letters.findLast(({ x }) => x <= middle);
    if (!letter || Math.abs(glyph.y - last.y) > BAND * size) continue;
    // In a font without a map of characters a blank is only known by standing where the text has one.
    const isUnnamedBlank = glyph.text === undefined && isBlank(letter) && fonts.has(glyph.run.font);
    if (!isBlankGlyph(glyph) && !isUnnamedBlank) continue;
    if (middle < endOf(last)) letter.glyphs.push(glyph);
    else if (glyph.x < endOf(trailing.at(-1) ?? last) + 0.3 * size && trailing.length < 2) trailing.push(glyph);
  }
  return trailing;
}
