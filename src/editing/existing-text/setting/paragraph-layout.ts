/**
 * Puts the letters of a changed text on the page, moving as few as it can. Text that would run into something else is
 * set a little closer; where that isn't enough the edit is refused, unless the person placed the text by hand.
 */

import type { Box } from '../../../pdf/geometry/rect.ts';
import { LIST_MARKER_PATTERN } from '../../../pdf/text/paragraphs.ts';
import type { BoxAlignment } from '../../rich-text/editor-keys.ts';
import { NO_BLANKS } from '../reading/line-joints.ts';
import { isBlank } from '../reading/line-letters.ts';
import type { OldParagraph, ParagraphLine } from '../reading/old-paragraph.ts';
import { ASCENT, freeRoom, hasMarker, isTaken, standsInRow } from '../reading/surroundings.ts';
import { endOfRow } from '../reading/text-below.ts';
import { TextEditError } from '../run-tools.ts';
import { withLeaderAdjusted } from './leaders.ts';
import {
  endAsCloseAsBefore,
  findLineEnd,
  isBeforeUnit,
  isElastic,
  type LineMeasure,
  measureLine,
  type Tightness,
  untouchedLine,
  withBreakBehind,
} from './line-breaks.ts';
import type { PlacedLetter, PlacedLine } from './placed-line.ts';
import type { SetLetter } from './set-letters.ts';
import { spreadLines } from './spread-lines.ts';

/** Lengths in points. */
export interface ParagraphLayout {
  width?: number;
  /** False keeps the text in one line. */
  wrap?: boolean;
  /** Distance between baselines, no factor. */
  leading?: number;
  /** How far the paragraph moves on the page. */
  dx?: number;
  dy?: number;
  /** The text keeps its own when absent. */
  align?: BoxAlignment;
}

const NO_ROOM =
  'Der Text passt hier nicht hin, er würde in anderen Inhalt laufen. Kürze ihn, verkleinere die Schrift oder ändere mit den Griffen seine Breite oder Lage.';
export const isNoRoom = (error: unknown) => error instanceof TextEditError && error.message === NO_ROOM;
const OFF_PAGE = 'Der Text würde über den Rand der Seite hinauslaufen.';

const USUAL: Tightness = { blanks: 1, letters: 1 };
const JUSTIFIED: Tightness = { blanks: 0.8, letters: 1 };
/** For a line that is known to fit. */
const CLOSE_AS_BEFORE: Tightness = { blanks: 0, letters: 1 };
const CLOSER: Tightness[] = [
  { blanks: 0.75, letters: 1 },
  { blanks: 0.75, letters: 0.95 },
  { blanks: 0.75, letters: 0.9 },
];
/** Closer letters than this are worse than a further line. */
const LEAST_TO_SPARE_A_LINE = 0.95;
const NEARLY_USUAL: Tightness = { blanks: 0.75, letters: 0.95 };
const CLOSE: Tightness = { blanks: 0.75, letters: 0.8 };
/** For what stands alone between other things, like a word in a table's head. */
const CLOSEST: Tightness = { blanks: 0.75, letters: 0.7 };

/** Shares of the line distance for a paragraph that needs a line more than there is room for. */
const PITCHES = [1, 0.96, 0.92, 0.88, 0.84];
/** Where the letters are set smaller too. */
const SMALLER_PITCHES = [0.8, 0.76];

/** A distance of lines says nothing about where a single one may end. */
const isPlacedByHand = ({ width, leading, dx, dy, wrap }: ParagraphLayout) =>
  Boolean(width || dx || dy || (leading && wrap !== false));

export function layOut(paragraph: OldParagraph, text: readonly SetLetter[], layout: ParagraphLayout): PlacedLine[] {
  const { wrap } = layout;
  const isByHand = isPlacedByHand(layout);
  const first = (layout.align ?? paragraph.align) === 'justify' ? JUSTIFIED : USUAL;
  const place = (tightness: Tightness, pitchShare = 1) =>
    setLines(paragraph, text, layout, { tightness, pitchShare, isByHand });
  if (isByHand && wrap !== false) {
    const lines = place(first);
    if (!lines) throw new TextEditError(NO_ROOM);
    return moved(paragraph, lines, layout);
  }
  if (wrap === false) return moved(paragraph, setSingleLine(paragraph, text, layout, isByHand), layout);
  let fitting: PlacedLine[] | undefined;
  /** Better than nothing, for words that are wider than their column. */
  let cut: PlacedLine[] | undefined;
  for (const pitchShare of possiblePitches(paragraph, text)) {
    for (const tightness of [first, ...CLOSER]) {
      // Closer letters are worse than a line more.
      if (fitting && tightness.letters < LEAST_TO_SPARE_A_LINE) break;
      const lines = place(tightness, pitchShare);
      if (lines && cutsWords(lines)) {
        cut ??= lines;
        continue;
      }
      if (lines && !closesUp(paragraph, lines, pitchShare)) return moved(paragraph, lines, layout);
      fitting = (pitchShare < 1 && tightness === first ? lines : undefined) ?? fitting ?? lines;
    }
  }
  // What fits only without a gap to the next paragraph may have one above.
  if (possiblePitches(paragraph, text).length > 1) fitting = spread(paragraph, text, layout) ?? fitting;
  fitting ??= cut;
  if (!fitting) throw new TextEditError(NO_ROOM);
  return moved(paragraph, fitting, layout);
}

function spread(paragraph: OldParagraph, text: readonly SetLetter[], layout: ParagraphLayout) {
  const tightness = paragraph.align === 'justify' ? JUSTIFIED : USUAL;
  const setting = { tightness, pitchShare: 1, isByHand: false, isToBeSpread: true };
  const lines = setLines(paragraph, text, { ...layout, wrap: true }, setting);
  return lines && !cutsWords(lines) ? spreadLines(paragraph, lines, paragraph.pitch) : undefined;
}

/** Text that stays in one line, within the column that the text around it has. */
function setInColumn(paragraph: OldParagraph, text: readonly SetLetter[], layout: ParagraphLayout) {
  const reach = Math.max(paragraph.edge, paragraph.lines[0].right);
  const lines = setLines(paragraph, text, layout, { tightness: NEARLY_USUAL, pitchShare: 1, isByHand: false, reach });
  return lines?.some(isCloserAgain) ? undefined : lines;
}

/** Each edit alone may bring the letters a little closer, but not one after another. */
function isCloserAgain({ letters }: PlacedLine): boolean {
  const print = letters.find(({ letter }) => letter.isKept && !isBlank(letter))?.letter.prints[0];
  const earlier = print ? Math.abs(print.matrix[0] / print.matrix[3]) : 1;
  const squeeze = Math.min(...letters.map((letter) => letter.squeeze));
  return earlier < 0.995 && squeeze < 0.995 && earlier * squeeze < NEARLY_USUAL.letters - 0.01;
}

/** `isToBeSpread` takes no notice of what lies below. */
function setUsually(
  paragraph: OldParagraph,
  text: readonly SetLetter[],
  layout: ParagraphLayout,
  isToBeSpread = false,
  tightness = (layout.align ?? paragraph.align) === 'justify' ? JUSTIFIED : USUAL,
): PlacedLine[] | undefined {
  const setting = { tightness, pitchShare: 1, isByHand: false, isToBeSpread };
  const lines = setLines(paragraph, text, { ...layout, wrap: true }, setting);
  return lines && !cutsWords(lines) ? lines : undefined;
}

/**
 * As if nothing stood below. Where `cutsWords`, those that are wider than their column are set closer or, as word
 * processors do it, go on in the next line.
 */
function setFreely(paragraph: OldParagraph, text: readonly SetLetter[], layout: ParagraphLayout, cutsWords: boolean) {
  const usual = setUsually(paragraph, text, layout, true);
  if (usual || !cutsWords) return usual;
  for (const tightness of CLOSER) {
    const lines = setUsually(paragraph, text, layout, true, tightness);
    if (lines) return lines;
  }
  const setting = { tightness: USUAL, pitchShare: 1, isByHand: false, isToBeSpread: true };
  return setLines(paragraph, text, { ...layout, wrap: true }, setting);
}

/**
 * How much further down the text would go than there is room for. 0 where it fits well as things stand, `undefined`
 * where that isn't what matters.
 */
export function missingHeight(
  paragraph: OldParagraph,
  text: readonly SetLetter[],
  layout: ParagraphLayout,
  cutsWords = false,
): number | undefined {
  const isInColumn = () => setInColumn(paragraph, withLeaderAdjusted(text, paragraph.lines[0].right), layout);
  if (isPlacedByHand(layout) || (layout.wrap === false && isInColumn())) return undefined;
  const close = CLOSER.filter(({ letters }) => letters >= LEAST_TO_SPARE_A_LINE);
  const fits = [undefined, ...close].some((tightness) => {
    const lines = setUsually(paragraph, text, layout, false, tightness);
    return lines && !comesNear(paragraph, lines) && !entersNextRow(paragraph, lines);
  });
  if (fits) return 0;
  // What stands below will go down, and so doesn't make the further lines shorter.
  const { lines, around } = paragraph;
  const last = lines[lines.length - 1];
  const { x1: from, x2: to } = around.column ?? { x1: -Infinity, x2: Infinity };
  const isBesideOrAbove = ({ x1, x2, y2 }: Box) => y2 > last.y || x2 < from || x1 > to;
  const texts = around.texts.filter(isBesideOrAbove);
  // The sides of a table's cell grow with it.
  const growing = endOfRow(around, lines) === undefined ? {} : { y1: around.page.y1 };
  const frames = around.frames
    .filter(isBesideOrAbove)
    .map((frame) => (frame.y1 < last.y ? { ...frame, ...growing } : frame));
  const alone = { ...paragraph, around: { ...around, texts, frames } };
  const end = setFreely(alone, text, layout, cutsWords)?.at(-1)?.letters[0]?.y;
  return end === undefined ? undefined : Math.max(0, last.y - end);
}

/** For text that has been given the height it needs. */
export function layOutWithRoom(
  paragraph: OldParagraph,
  text: readonly SetLetter[],
  layout: ParagraphLayout,
  cutsWords = false,
) {
  const lines = setFreely(paragraph, text, layout, cutsWords);
  if (!lines) throw new TextEditError(NO_ROOM);
  return moved(paragraph, lines, layout);
}

/** Text of one line. A sentence more goes on below; what has no room there is set closer. */
function setSingleLine(
  paragraph: OldParagraph,
  text: readonly SetLetter[],
  layout: ParagraphLayout,
  isByHand: boolean,
): PlacedLine[] {
  const { lines, around, align } = paragraph;
  const [{ left, right, size }] = lines;
  const letters = withLeaderAdjusted(text, right);
  const place = (tightness: Tightness, of = paragraph) =>
    setLines(of, letters, layout, { tightness, pitchShare: 1, isByHand });
  const inColumn = isByHand ? place(CLOSEST) : setInColumn(paragraph, letters, layout);
  if (inColumn) return inColumn;

  let closed: PlacedLine[] | undefined;
  for (const pitchShare of PITCHES) {
    const tightness = align === 'justify' ? JUSTIFIED : USUAL;
    const wrapped = setLines(paragraph, text, { ...layout, wrap: true }, { tightness, pitchShare, isByHand });
    if (!wrapped || cutsWords(wrapped)) continue;
    if (!closesUp(paragraph, wrapped, pitchShare)) return wrapped;
    closed = wrapped;
  }
  const wrapped = (isByHand ? undefined : spread(paragraph, text, layout)) ?? closed;
  if (wrapped) return wrapped;
  // A label before a field or a picture has its room on the other side.
  const hasFellow = around.texts.some(({ x1 }) => Math.abs(x1 - left) < 1);
  const growsToTheLeft = align === 'left' && !hasFellow && freeRoom(around, lines[0])[0] < left - size;
  const isLabel = right - left < 12 * size;
  const last =
    place(NEARLY_USUAL) ??
    (growsToTheLeft ? place(NEARLY_USUAL, { ...paragraph, align: 'right' }) : undefined) ??
    place(isLabel ? CLOSEST : CLOSE);
  if (!last) throw new TextEditError(NO_ROOM);
  return last;
}

/** Lines may move closer when they hold one text, as long as they don't touch. */
function possiblePitches({ lines, around }: OldParagraph, text: readonly SetLetter[]): number[] {
  const flows = lines.some(({ joint }) => joint !== 'break') && !lines.slice(1).some((line) => hasMarker(around, line));
  const pitch = (lines[0].y - lines[lines.length - 1].y) / (lines.length - 1);
  const size = Math.max(...text.map((letter) => letter.size));
  const shares = size < 0.95 * lines[0].size ? [...PITCHES, ...SMALLER_PITCHES] : PITCHES;
  return flows ? shares.filter((share) => share === 1 || share * pitch > 1.02 * Math.min(size, lines[0].size)) : [1];
}

const cutsWords = (lines: readonly PlacedLine[]) => lines.some(({ isCut }) => isCut);

/** Whether a line that ends before `end` does so in the middle of a word that wasn't divided there. */
function cutsWordAt(text: readonly SetLetter[], end: number, { lines }: OldParagraph): boolean {
  const [last, next] = [text[end - 1], text[end]];
  if (!next || isBlank(last) || last.hyphen || /[-‐–—/]$/.test(last.text)) return false;
  const endedThere = last.isKept && lines.some(({ letters }) => letters.at(-1) === last.model);
  return !endedThere && !NO_BLANKS.test(last.text + next.text);
}

/** Whether a further line takes the space between this paragraph and the next, so that they look like one. */
function closesUp(paragraph: OldParagraph, lines: readonly PlacedLine[], pitchShare: number): boolean {
  const { lines: old, around } = paragraph;
  const y = lines.at(-1)?.letters[0]?.y;
  const last = old[old.length - 1];
  if (y === undefined || lines.length <= old.length) return false;
  const pitch = pitchShare * paragraph.pitch;
  // However large the text below is, its letters keep as far away as those of a next line at a larger distance.
  const lowest = y - 1.25 * pitch + ASCENT * last.size;
  return around.texts.some((text) => text.y < y && text.y2 > lowest && text.x1 < last.right && text.x2 > last.left);
}

/** Whether a further line leaves less than a blank one above the text below, which had more before. */
function comesNear(paragraph: OldParagraph, lines: readonly PlacedLine[]): boolean {
  const { lines: old, around } = paragraph;
  const y = lines.at(-1)?.letters[0]?.y;
  const last = old[old.length - 1];
  if (y === undefined || lines.length <= old.length) return false;
  const limit = y - 2 * paragraph.pitch;
  return around.texts.some((text) => text.y < y && text.y > limit && text.x1 < last.right && text.x2 > last.left);
}

/** Whether a further line stands beside the texts of the table's next row, whose cell below the text may be empty. */
function entersNextRow({ lines: old, around }: OldParagraph, lines: readonly PlacedLine[]): boolean {
  const y = lines.at(-1)?.letters[0]?.y;
  const end = endOfRow(around, old);
  if (y === undefined || end === undefined || lines.length <= old.length) return false;
  const { size } = old[old.length - 1];
  return around.texts.some((text) => text.y < end - 0.5 * size && text.y > y - 0.5 * size);
}

function moved({ page, around, lines: old }: OldParagraph, lines: PlacedLine[], { dx = 0, dy = 0 }: ParagraphLayout) {
  const [a, b, c, d] = page.toFrame;
  for (const letter of lines.flatMap(({ letters, trailing }) => [...letters, ...trailing])) {
    letter.x += a * dx + c * dy;
    letter.y += b * dx + d * dy;
  }
  const { x1, y1, x2, y2 } = around.page;
  const isOff = (left: number, right: number, y: number) => left < x1 - 1 || right > x2 + 1 || y < y1 || y > y2;
  const leaves = lines.some(({ letters }) => letters.some(({ x, width, y }) => isOff(x, x + width, y)));
  if (leaves && !old.some(({ left, right, y }) => isOff(left, right, y))) throw new TextEditError(OFF_PAGE);
  return lines;
}

/** Where a line is aligned, and how far it may reach. */
interface LineFrame {
  left: number;
  right: number;
  from: number;
  to: number;
}

interface Setting {
  tightness: Tightness;
  pitchShare: number;
  /** The person placed the text, and answers for what it runs into. */
  isByHand: boolean;
  /** Where a single line has to end, for all its free room. */
  reach?: number;
  /** What lies below is looked at once the lines are set. */
  isToBeSpread?: boolean;
}

/** `undefined` when the text doesn't fit. */
function setLines(
  paragraph: OldParagraph,
  text: readonly SetLetter[],
  layout: ParagraphLayout,
  { tightness, pitchShare, isByHand, reach = Infinity, isToBeSpread = false }: Setting,
): PlacedLine[] | undefined {
  const { lines: old, around } = paragraph;
  const align = layout.align ?? paragraph.align;
  const isReshaped = layout.width !== undefined || align !== paragraph.align;
  const last = old[old.length - 1];
  const placed: PlacedLine[] = [];
  const narrowest = layout.width ? 0 : neededWidth(paragraph, text) * tightness.letters;
  // Other text goes on where the last line ends: a further line would stand in the middle of it.
  const goesOn = around.texts.some(
    ({ x1, x2, y }) =>
      Math.abs(y - last.y) < 0.2 * last.size && Math.abs(x1 - last.right) < 0.5 * last.size && x2 > last.right,
  );
  let y = old[0].y;
  for (let start = 0, index = 0; start < text.length; index++) {
    const step =
      layout.leading ?? pitchShare * (old[index] && index > 0 ? old[index - 1].y - old[index].y : paragraph.pitch);
    if (index > 0) y -= step;
    const frame = frameOf(paragraph, layout, index, y, isByHand, isNewItem(text, start));
    frame.to = Math.min(frame.to, reach);
    if (align === 'left') frame.right = Math.max(frame.right, Math.min(frame.left + narrowest, frame.to));
    const room = layout.wrap === false ? Infinity : frame.right - frame.left + 0.02;
    const whole = isReshaped ? undefined : untouchedLine(text, start, old);
    const fits = (line: ParagraphLine) => line === old[index] || line.right - line.left <= room + 0.15 * line.size;
    const kept = whole && fits(whole) ? whole : undefined;
    const isFullEnough = ({ letters, blanks }: LineMeasure, line: ParagraphLine) => {
      if (isReshaped || tightness.letters < 1) return false;
      if (align === 'justify') return room - letters < Math.max(2 * blanks, 1.2 * blankRoom(line));
      const width = line.right - line.left;
      return letters + blanks > width - Math.min(4 * line.size, NARROW_SPARE * width);
    };
    const mayStayClose = !kept && !isReshaped && align === 'justify' && tightness.letters === 1;
    const close = mayStayClose ? endAsCloseAsBefore(text, start, room, old) : undefined;
    const lastFitting = kept
      ? start + kept.letters.length
      : (close ?? findLineEnd(text, start, { room, tightness, lines: old, isFullEnough }));
    const end = withBreakBehind(text, lastFitting);
    const measure = measureLine(text, start, end);
    if (index > 0 && !layout.leading) y -= 1.1 * Math.max(0, ...measure.shown.map(({ size }) => size - last.size - 1));
    const endsFull = end === text.length && (layout.wrap === false || paragraph.edge - last.right < 0.15 * last.size);
    const fullness = text[end - 1].text !== '\n' ? 'full' : endsFull && !isReshaped ? 'nearly' : 'last';
    const line = kept
      ? placeAsBefore(measure, y, align === 'left' || align === 'justify' ? frame.left - kept.left : 0)
      : placeAnew(measure, y, frame, align, fullness, close ? CLOSE_AS_BEFORE : tightness, layout.wrap === false);
    if (!line) return undefined;
    line.isCut = cutsWordAt(text, end, paragraph);
    const [head, tail] = [line.letters[0], line.letters.at(-1)];
    const isBelow = tail && y < last.y - 0.3 * last.size && !isByHand;
    if (isBelow && goesOn) return undefined;
    // However short the line is: beside it, other text would read as a part of it.
    const [from, to] = [Math.min(head?.x, ...old.map(({ left }) => left)), Math.max(...old.map(({ right }) => right))];
    const reached = { left: from, right: Math.max(to, tail ? tail.x + tail.width : to), y, size: last.size };
    if (isBelow && !isToBeSpread && isTaken(around, reached, last)) return undefined;
    placed.push(line);
    start = end;
  }
  return placed;
}

/** Share of its width that a line of a narrow column may leave free for the next one to stay as it is. */
const NARROW_SPARE = 0.2;

/** Sizes. Text in a wider column has room for any word. */
const NARROW_COLUMN = 8;

/** A short label gives way to a longer word before that is cut. */
function neededWidth({ lines }: OldParagraph, text: readonly SetLetter[]): number {
  const width = Math.max(...lines.map(({ right }) => right)) - Math.min(...lines.map(({ left }) => left));
  if (width > NARROW_COLUMN * lines[0].size) return 0;
  let [word, widest] = [0, 0];
  for (const [index, letter] of text.entries()) {
    word = isBlank(letter) && !isBeforeUnit(text, index) ? 0 : word + letter.width;
    widest = Math.max(widest, word);
  }
  return widest;
}

const blankRoom = ({ letters }: ParagraphLine) => letters.filter(isBlank).reduce((sum, { width }) => sum + width, 0);

/** Where a line's text begins behind its bullet or number. */
function textStart({ letters, left }: ParagraphLine): number {
  const text = letters.map((letter) => letter.text).join('');
  const marker = LIST_MARKER_PATTERN.exec(text)?.[0];
  if (!marker) return left;
  let before = 0;
  const first = letters.find((letter) => {
    before += letter.text.length;
    return before > marker.length && !isBlank(letter);
  });
  return first?.x ?? left;
}

/** Whether the person began an item with a bullet or number of its own here. */
function isNewItem(text: readonly SetLetter[], start: number): boolean {
  if (start === 0 || text[start - 1].text !== '\n' || text[start].isKept) return false;
  // Long enough to tell the number of an item from the day of a date.
  const beginning = text.slice(start, start + 16).map((letter) => letter.text);
  return LIST_MARKER_PATTERN.test(beginning.join(''));
}

/** A further line in a table's cell doesn't begin below the cells before it, however few lines these have. */
function roomOfLine({ lines, around }: OldParagraph, index: number, y: number): [number, number] {
  const last = lines[lines.length - 1];
  const [from, to] = freeRoom(around, { ...lines[Math.min(index, lines.length - 1)], y });
  const isInRow = index >= lines.length && standsInRow(around, lines);
  return [isInRow ? Math.max(from, freeRoom(around, last)[0]) : from, to];
}

function frameOf(
  paragraph: OldParagraph,
  layout: ParagraphLayout,
  index: number,
  y: number,
  isByHand: boolean,
  isItem: boolean,
): LineFrame {
  const { lines, around, edge } = paragraph;
  const align = layout.align ?? paragraph.align;
  const model = lines[Math.min(index, lines.length - 1)];
  const leftmost = Math.min(...lines.map(({ left }) => left));
  const widest = Math.max(...lines.map(({ right }) => right));
  const [from, to] = isByHand ? [-Infinity, Infinity] : roomOfLine(paragraph, index, y);
  // Only lines that begin at the left keep their indents.
  const isIndented = [align, paragraph.align].every((side) => side === 'left' || side === 'justify');
  const itemAbove = isItem ? lines.slice(0, index).findLast((line) => textStart(line) > line.left) : undefined;
  const begin = itemAbove?.left ?? (lines.length === 1 && index > 0 ? textStart(model) : model.left);
  const left = isIndented ? begin : leftmost;
  if (layout.width) return { left, right: leftmost + layout.width, from, to };
  if (layout.wrap === false || align !== paragraph.align) return { left, right: widest, from, to };
  if (isIndented) return { left, right: Math.min(edge, to), from, to };
  // Centred and right-aligned lines that somebody broke by hand have room on their left too.
  const isBrokenByHand = lines.every(({ joint }) => joint === 'break');
  const spare = Math.max(from, isBrokenByHand ? around.page.x1 : leftmost - Math.max(0, edge - widest));
  const growth = Math.max(0, align === 'center' ? Math.min(leftmost - spare, edge - widest) : leftmost - spare);
  return { left: leftmost - growth, right: widest + (align === 'center' ? growth : 0), from, to };
}

function placeAsBefore({ shown, trailing }: LineMeasure, y: number, shift: number): PlacedLine {
  const place = (letter: SetLetter) => ({
    letter,
    x: letter.model.x + shift,
    y,
    width: letter.model.width,
    squeeze: 1,
  });
  return { letters: shown.map(place), trailing: trailing.filter(({ model }) => model.glyphs.length > 0).map(place) };
}

/** In text sizes. With less between them, other programs find and copy two words as one. */
const LEAST_BLANK = 0.16;

/** A justified line that isn't wrapped keeps its edge only while it is within these shares of its width. */
const NEARLY_FULL = [0.85, 1.04];

function placeAnew(
  { shown, trailing, letters, blanks }: LineMeasure,
  y: number,
  { left, right, from, to }: LineFrame,
  align: BoxAlignment,
  fullness: 'full' | 'nearly' | 'last',
  tightness: Tightness,
  isAlone: boolean,
): PlacedLine | undefined {
  const natural = letters + blanks;
  const share = natural / (right - left);
  const isNearlyFull = fullness === 'nearly' && share > NEARLY_FULL[0] && share < NEARLY_FULL[1];
  const isStretched = align === 'justify' && blanks > 0 && (fullness === 'full' || isNearlyFull);
  const middle = (left + right) / 2;
  const free = { left: to - left, justify: to - left, right: right - from, center: to - from }[align];
  const width = isStretched ? right - left : Math.min(natural, isAlone ? free : right - left + 0.02);
  const closest = Math.min(1, width / (letters + tightness.blanks * blanks)) || 1;
  if (closest < Math.min(tightness.letters, 0.99) - 0.01 && shown.length > 1) return undefined;
  const legible = shown.reduce((total, letter) => total + (isElastic(letter) ? LEAST_BLANK * letter.size : 0), 0);
  const squeeze = Math.min(closest, (width - Math.min(blanks, legible)) / letters) || 1;
  const shared = width - squeeze * letters;
  const blankFactor = blanks > 0 ? shared / blanks : 1;
  const widest = blankFactor < 1 ? widestBlank(shown.filter(isElastic), shared) : Number.POSITIVE_INFINITY;
  const centred = Math.max(from, Math.min(middle - width / 2, to - width));
  let x = align === 'right' ? right - width : align === 'center' ? centred : left;
  const place = (letter: SetLetter, width: number): PlacedLetter => {
    const placed = { letter, x, y, width, squeeze };
    x += width;
    return placed;
  };
  const widthOf = (letter: SetLetter) =>
    isElastic(letter) ? Math.min(letter.width * Math.max(1, blankFactor), widest) : letter.width * squeeze;
  return {
    letters: shown.map((letter) => place(letter, widthOf(letter))),
    trailing: trailing.map((letter) => place(letter, letter.width)),
  };
}

/**
 * How wide a blank may be where they have to share less room than they take. Those that an earlier edit made narrower
 * stay as they are while others are wider: else each word more would bring the first ones closer, until they touch.
 */
function widestBlank(blanks: readonly SetLetter[], room: number): number {
  let [left, count] = [room, blanks.length];
  for (const width of blanks.map((letter) => letter.width).sort((a, b) => a - b)) {
    if (width * count > left) return Math.max(0, left / count);
    left -= width;
    count--;
  }
  return Number.POSITIVE_INFINITY;
}
