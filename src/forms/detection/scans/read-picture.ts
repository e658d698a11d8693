/** What the search for places to write on needs of a page, from its picture: lines, tick boxes and where words stand. */

import type { Box } from '../../../pdf/geometry/rect.ts';
import type { GrayImage } from '../../../pdf/raster/gray-page.ts';
import type { PageTextItem } from '../../../pdf/text/page-text-items.ts';
import { rulingsOf, type Segment, type ShapeBox } from '../../../pdf/text/tables/rulings.ts';
import { type FormPage, formCells, MOST_CELLS } from '../form-page.ts';
import { findLetterRows } from '../letter-rows.ts';
import { boxContains, isCheckCell, overlapArea, UNREAD, type WordBox, wordBoxes } from '../word-boxes.ts';
import { closeRoundedBoxes } from './rounded-boxes.ts';
import { edgesOf, type Ground, groundOf, isPhoto } from './scan-ground.ts';
import { FAINT_INK_SHARE, type Ink, inkOf, joinInks, lightInkOf } from './scan-ink.ts';
import { findScanLines, type ScanLine, withoutLines } from './scan-lines.ts';
import { findPrint, findTicks, withoutBoxes } from './scan-print.ts';

/** In points: lines this near the rim are the edges of the sheet. */
const RIM = 12;
/** In points: a scan's tick boxes have a pale rim this wide at most, and nothing else stands so near. */
const TICK_RIM = 0.7;
/** How much lighter than the ground are white letters, and the white lines between coloured cells. */
const [LIGHT_LETTERS, LIGHT_LINES] = [1.3, 1.05];

/** In a table of contents, several rows of dots lead to something short. */
function leadersIn(rows: readonly Box[], words: readonly Box[], scale: number): Set<Box> {
  const leads = ({ x2, y1, y2 }: Box) =>
    words.some(
      (word) =>
        word.y1 < y2 && word.y2 > y1 && word.x1 >= x2 && word.x1 - x2 < 12 * scale && word.x2 - word.x1 < 24 * scale,
    );
  const leaders = rows.filter(leads);
  return new Set(leaders.length > 2 ? leaders : []);
}

/** Dots close to each other run into a line that is pale between them. */
function isDotted({ data, width }: Ink, { at, from, to }: ScanLine): boolean {
  let dark = 0;
  for (let x = Math.round(from); x <= to; x++) {
    const row = Math.round(at);
    if ([row - 1, row, row + 1].some((y) => data[y * width + x])) dark++;
  }
  return dark < 0.85 * (to - from);
}

/** A writing line is darker than what is above and below it, unlike the edge of a coloured area. */
function isDrawn(image: GrayImage, { at, from, to, thickness }: ScanLine, scale: number): boolean {
  const [row, reach] = [Math.round(at), Math.ceil(thickness / 2 + 0.6 * scale)];
  const lightAt = (x: number, y: number) => image.data[Math.min(image.height - 1, Math.max(0, y)) * image.width + x];
  let [darker, count] = [0, 0];
  for (let x = Math.round(from); x <= to; x += 2, count++) {
    const middle = Math.min(lightAt(x, row - 1), lightAt(x, row), lightAt(x, row + 1));
    if (middle < FAINT_INK_SHARE * Math.min(lightAt(x, row - reach), lightAt(x, row + reach))) darker++;
  }
  return darker > 0.5 * count;
}

/** White tick boxes on a tint have no outline; the squares of a legend are darker than what is around them. */
function isLight({ data, width, height }: Ground, { x1, y1, x2, y2 }: Box): boolean {
  const lightAt = (x: number, y: number) =>
    data[Math.min(height - 1, Math.max(0, y >> 1)) * width + Math.min(width - 1, Math.max(0, x >> 1))];
  const [x, y, away] = [(x1 + x2) >> 1, (y1 + y2) >> 1, (x2 - x1) >> 2];
  const around = [lightAt(x1 - away, y), lightAt(x2 + away, y), lightAt(x, y1 - away), lightAt(x, y2 + away)];
  return lightAt(x, y) > Math.max(...around);
}

/** Cells darker than so much of the paper near them are bars of a chart, or heads. */
const DARKEST_CELL = 0.5;
/** In points: how far away the paper may be. */
const PAPER_REACH = 100;

function isDark({ data, width, height }: Ground, { x1, y1, x2, y2 }: Box, scale: number): boolean {
  const pixel = (points: number, length: number) => Math.min(length - 1, Math.max(0, Math.round((points * scale) / 2)));
  const lightAt = (x: number, y: number) => data[(height - 1 - pixel(y, height)) * width + pixel(x, width)];
  const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
  let paper = 0;
  for (let away = 5; away <= PAPER_REACH; away += 5) {
    paper = Math.max(paper, lightAt(x1 - away, y), lightAt(x2 + away, y), lightAt(x, y1 - away), lightAt(x, y2 + away));
  }
  return lightAt(x, y) < DARKEST_CELL * paper;
}

/** Of the lighter end: pictures change so much within their height, and shadows much less. */
const MOST_CHANGE = 0.14;
/** In points: lower places hold no picture. */
const LOWEST_PICTURE = 40;

function isPicture({ data, width, height }: Ground, { x1, y1, x2, y2 }: Box, scale: number): boolean {
  if (y2 - y1 < LOWEST_PICTURE) return false;
  const pixel = (points: number, length: number) => Math.min(length - 1, Math.max(0, Math.round((points * scale) / 2)));
  const lights = [0.1, 0.3, 0.5, 0.7, 0.9].map(
    (share) => data[(height - 1 - pixel(y1 + share * (y2 - y1), height)) * width + pixel((x1 + x2) / 2, width)],
  );
  const lightest = Math.max(...lights);
  return lightest - Math.min(...lights) > MOST_CHANGE * lightest * Math.max(1, (y2 - y1) / 100);
}

const isWithin = (inner: Box, { x1, y1, x2, y2 }: Box) =>
  inner.x1 > x1 + 1 && inner.y1 > y1 + 1 && inner.x2 < x2 - 1 && inner.y2 < y2 - 1;

/** The engine joins the recognised words of a line. */
function singleWords(item: PageTextItem): PageTextItem[] {
  const placeOf = (index: number) => item.width * (item.letterStops?.[index] ?? index / item.str.length);
  return [...item.str.matchAll(/\S+/g)].map(({ index, 0: str }) => {
    const [a, b, c, d, x, y] = item.transform;
    const [start, end] = [placeOf(index), placeOf(index + str.length)];
    return { ...item, str, width: end - start, transform: [a, b, c, d, x + start, y], letterStops: undefined };
  });
}

/** What a tick box is read as. Other letters belong to the word behind it, into which the box was only taken. */
const TICK_AS_LETTERS = /^(\P{L}+J?|[OCLIEDUHlo](?=\p{Lu})|[OCo](?=\p{Ll}))?/u;

/** What is left of a box that was read as "[_]" and is wider than its letters. */
const BOX_EDGE = /^[_|)\]}]+/;

/** A tick box is read, too, alone or with the word behind it. */
function withoutTick(word: PageTextItem, ticks: readonly Box[]): PageTextItem[] {
  const [a, b, c, d, x, y] = word.transform;
  const letter = word.width / word.str.length;
  const tick = ticks.find((box) => boxContains(box, x + letter / 2, y + 0.3 * word.height));
  if (!tick) return [word];
  const width = x + word.width - tick.x2;
  const cut = Math.min(TICK_AS_LETTERS.exec(word.str)![0].length, Math.max(1, Math.round((tick.x2 - x) / letter)));
  const str = word.str.slice(cut).replace(BOX_EDGE, '');
  return str && width > letter / 2 ? [{ ...word, str, width, transform: [a, b, c, d, tick.x2, y] }] : [];
}

/** What dots and strokes to write on are read as, behind a word and before it. */
const [DOTS_BEHIND, DOTS_BEFORE] = [/[\s._…·]{2,}$|(?<=:)[\s._…·]+$/u, /^[\s._…·]{2,}/u];

/** A word is read together with the dots or the line to write on that touches it, and the dots alone as letters. */
function withoutRow(word: PageTextItem, printed: readonly Box[], rows: readonly Box[]): PageTextItem[] {
  const [box] = wordBoxes([word]);
  const ink = box ? printed.filter((piece) => overlapArea(box, piece) > 0) : [];
  if (ink.length === 0) return [word];
  const [left, right] = [Math.min(...ink.map(({ x1 }) => x1)), Math.max(...ink.map(({ x2 }) => x2))];
  const isRow = (from: number, to: number) =>
    to - from > box.size / 2 &&
    rows.some(({ x1, x2, y1 }) => {
      const shared = Math.min(to, x2) - Math.max(from, x1);
      return shared > (to - from) / 2 && Math.abs(y1 - box.baseline) < box.size / 2;
    });
  const [isBehind, isBefore] = [isRow(right, box.x2), isRow(box.x1, left)];
  if (!isBehind && !isBefore) return [word];
  const [x1, x2] = [isBefore ? left : box.x1, isBehind ? right : box.x2];
  if (x2 - x1 < box.size / 2) return [];
  const behind = isBehind ? word.str.replace(DOTS_BEHIND, '') : word.str;
  const [a, b, c, d, , y] = word.transform;
  const str = isBefore ? behind.replace(DOTS_BEFORE, '') : behind;
  return [{ ...word, str, width: x2 - x1, transform: [a, b, c, d, x1, y] }];
}

const emptyPage = (width: number, height: number): FormPage => ({
  turn: 0,
  shapes: { boxes: [], segments: [] },
  rulings: { horizontal: [], vertical: [], width, height },
  cells: [],
  looseTicks: [],
  items: [],
  print: [],
  runs: [],
  visible: { x1: 0, y1: 0, x2: width, y2: height },
});

/** What the picture shows, in points from its lower left corner. `scale` is pixels per point. */
export function readPicture(image: GrayImage, scale: number, recognized: readonly PageTextItem[] = []): FormPage {
  const toBox = ({ x1, y1, x2, y2 }: Box): Box => ({
    x1: x1 / scale,
    y1: (image.height - y2) / scale,
    x2: x2 / scale,
    y2: (image.height - y1) / scale,
  });
  const ground = groundOf(image, scale);
  const all = inkOf(image, ground);
  const [edgesAcross, edgesDown] = [true, false].map((isAcross) => edgesOf(ground, image, isAcross));
  if (isPhoto(edgesAcross, edgesDown, scale)) return emptyPage(image.width / scale, image.height / scale);
  const drawnTicks = findTicks(all, scale);
  const ticks = [
    ...drawnTicks,
    ...findTicks(joinInks(edgesAcross, edgesDown), scale).filter(
      (box) => isLight(ground, box) && !drawnTicks.some((other) => overlapArea(box, other) > 0),
    ),
  ];
  const ink = withoutBoxes(joinInks(all, lightInkOf(image, ground, LIGHT_LETTERS)), ticks);
  const faint = joinInks(inkOf(image, ground, FAINT_INK_SHARE), lightInkOf(image, ground, LIGHT_LINES));
  // The rims of tick boxes would part the cells that they stand in.
  const tickRim = Math.ceil(TICK_RIM * scale);
  const [across, down] = [edgesAcross, edgesDown].map((edges) => withoutBoxes(joinInks(faint, edges), ticks, tickRim));
  const lines = closeRoundedBoxes(findScanLines(across, down, scale), down, scale);
  const { words, dotRows } = findPrint(withoutLines(ink, lines, scale), scale);
  // A row of pixels has its middle half a pixel below its upper edge.
  const middle = (at: number) => at + 0.5;
  const rim = RIM * scale;
  const isInside = ({ at }: ScanLine, length: number) => at > rim && at < length - rim;
  const boxOf = ({ at, from, to }: ScanLine): Box => ({ x1: from, x2: to + 1, y1: middle(at), y2: middle(at) });
  const rows = lines.horizontal.filter((line) => isInside(line, image.height));
  const horizontal = rows.map(boxOf);
  const dotted = horizontal.filter((_, index) => isDotted(ink, rows[index]));
  const leaders = leadersIn([...dotted, ...dotRows], words, scale);
  const drawn = horizontal.filter((_, index) => isDrawn(image, rows[index], scale));
  const segmentsOf = (rows: readonly Box[]): Segment[] => [
    ...[...rows, ...dotRows].filter((row) => !leaders.has(row)).map((row) => ({ ...row, y1: row.y2 })),
    ...lines.vertical
      .filter((line) => isInside(line, image.width))
      .map(({ at, from, to }) => ({ x1: middle(at), x2: middle(at), y1: from, y2: to + 1 })),
  ];
  const segments = segmentsOf(drawn).map(toBox);
  const rulings = {
    ...rulingsOf({ boxes: [], segments: segmentsOf(horizontal).map(toBox) }),
    width: image.width / scale,
    height: image.height / scale,
  };
  const allCells = formCells(rulings);
  // What white boxes lie on is no place itself.
  const isGround = (cell: Box) => allCells.some((other) => !isCheckCell(other) && isWithin(other, cell));
  const cells = allCells.length <= MOST_CELLS ? allCells.filter((cell) => !isGround(cell)) : [];
  const squares = ticks.map(toBox);
  const letterBoxes = [...findLetterRows(squares).keys()];
  const tickBoxes = squares.filter((box) => !letterBoxes.includes(box));
  const isInTable = (tick: Box) => cells.some((cell) => overlapArea(cell, tick) > 0);
  const boxes: ShapeBox[] = tickBoxes.filter(isInTable).map((tick) => ({ ...tick, stroked: true, filled: false }));
  const printed = words.map(toBox);
  const writingRows = [...horizontal, ...dotRows].map(toBox);
  const isSign = ({ str }: PageTextItem) => !/[\p{L}\p{N}\p{Sc}%+=/&#(:-]/u.test(str);
  // Rows of dots and the corners of boxes are read as letters, and their sides as signs.
  const items = recognized
    .flatMap(singleWords)
    .flatMap((word) => withoutTick(word, tickBoxes))
    .flatMap((word) => withoutRow(word, printed, writingRows))
    .filter(
      (word) => !isSign(word) && wordBoxes([word]).some((box) => printed.some((other) => overlapArea(box, other) > 0)),
    );
  const read = wordBoxes(items);
  const print = words.flatMap((word): WordBox[] => {
    const box = toBox(word);
    if (read.some((known) => overlapArea(known, box) > 0)) return [];
    const baseline = (image.height - word.baseline) / scale;
    return [{ ...box, str: UNREAD, baseline, size: Math.max(1, box.y2 - baseline) / 0.72 }];
  });
  const dark = cells
    .filter((cell) => isDark(ground, cell, scale) || isPicture(ground, cell, scale))
    .map((cell): WordBox => ({ ...cell, str: UNREAD, baseline: cell.y1, size: cell.y2 - cell.y1 }));
  return {
    turn: 0,
    shapes: { boxes, segments },
    rulings,
    cells: allCells.length <= MOST_CELLS ? [...cells, ...letterBoxes] : [],
    looseTicks: tickBoxes.filter((tick) => !isInTable(tick)),
    items,
    print: [...print, ...dark],
    runs: [],
    visible: { x1: 0, y1: 0, x2: rulings.width, y2: rulings.height },
  };
}
