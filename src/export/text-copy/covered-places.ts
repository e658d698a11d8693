/** What was redacted is a black area of a picture. Without a sign in its place, a text would read on as if nothing were missing. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import {
  type ContentEdit,
  isolateAndAppend,
  readPageContent,
  setContentStream,
  spliceContent,
} from '../../pdf/content/page-content.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { coveredAreas } from '../../pdf/content/redacted-point.ts';
import { shownOperand, type TextRun, walkShownCodes } from '../../pdf/content/text-runs.ts';
import { pageRotation, rotatedPlacement } from '../../pdf/drawing/page-placement.ts';
import { invertMatrix, type Matrix, multiplyMatrix, type Point } from '../../pdf/geometry/matrix.ts';
import { cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { ensureDict, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { bindPageResources } from '../../pdf/resources/stream-content.ts';
import { InvisibleLetters } from '../../pdf/typesetting/invisible-letters.ts';

/** Always of one length: it tells no more than that something is missing. */
const SIGN = '█████';
const FONT = 'CoveredPlaces';

/** All in text sizes. Baselines nearer than this belong to one line, or to columns beside each other. */
const LINE = 0.9;
/** Texts this near go on in the same cell. */
const SAME_CELL = 0.8;
const BLANK = 0.25;
const MIDDLE = 0.3;
const NARROWEST = 0.3;
/** As a share of the area's height, and in points, where no text stands beside it. */
const LONE_SIZE = 0.8;
const LARGEST_LONE = 12;

interface KeptRun extends TextRun {
  text: string;
}

interface Sign {
  /** Where it begins on the page, and the direction of its line. */
  origin: Point;
  dir: Point;
  width: number;
  size: number;
  /** The text that it follows or precedes in the content. */
  beside?: KeptRun;
  isBefore?: boolean;
}

const along = ([x, y]: Point, [dx, dy]: Point) => x * dx + y * dy;
const above = ([x, y]: Point, [dx, dy]: Point) => y * dx - x * dy;
const middleOf = ([x1, y1, x2, y2]: Rect): Point => [(x1 + x2) / 2, (y1 + y2) / 2];

/** Whether the area reaches the line of the text, and what lies between the two. */
function neighbourOf(area: Rect, run: KeptRun) {
  const { dir, userSize: size } = run;
  const corners = cornersOf(area);
  const [sides, heights] = [corners.map((corner) => along(corner, dir)), corners.map((corner) => above(corner, dir))];
  const [left, right, low, high] = [Math.min(...sides), Math.max(...sides), Math.min(...heights), Math.max(...heights)];
  const baseline = above(run.origin, dir);
  const [start, end] = [along(run.origin, dir), along(run.end, dir)];
  const isBefore = left + right < start + end;
  const gap = isBefore ? start - right : left - end;
  const middle = baseline + MIDDLE * size;
  return size > 0 && middle > low && middle < high ? [{ run, isBefore, gap, baseline, left, right }] : [];
}

/**
 * Tables are written line by line, texts in columns one column after the other. There a sign without text right beside it
 * belongs to the line above or below; undefined where the page goes on in lines.
 */
function placeInColumn(area: Rect, baseline: number, dir: Point, runs: readonly KeptRun[]) {
  const sides = cornersOf(area).map((corner) => along(corner, dir));
  const heightOf = (run: KeptRun) => above(run.origin, dir) - baseline;
  const [peer] = runs
    .filter((run) => along(run.origin, dir) < Math.max(...sides) && along(run.end, dir) > Math.min(...sides))
    .filter((run) => Math.abs(heightOf(run)) > LINE * run.userSize)
    .sort((a, b) => Math.abs(heightOf(a)) - Math.abs(heightOf(b)));
  if (!peer) return undefined;
  const isInLine = (run: KeptRun | undefined) =>
    run && Math.abs(heightOf(run) - heightOf(peer)) < (LINE * peer.userSize) / 2;
  const isJoined = (left: KeptRun | undefined, right: KeptRun | undefined) =>
    left && right && along(right.origin, dir) - along(left.end, dir) < SAME_CELL * peer.userSize;
  let first = runs.indexOf(peer);
  let last = first;
  while (isInLine(runs[first - 1]) && isJoined(runs[first - 1], runs[first])) first--;
  while (isInLine(runs[last + 1]) && isJoined(runs[last], runs[last + 1])) last++;
  if (isInLine(runs[first - 1]) || isInLine(runs[last + 1])) return undefined;
  return heightOf(peer) > 0 ? { run: runs[last], isBefore: false } : { run: runs[first], isBefore: true };
}

/** One for each line that reaches the area. */
function signsInLines(area: Rect, runs: readonly KeptRun[]): Sign[] {
  const signs: Sign[] = [];
  let rest = runs.flatMap((run) => neighbourOf(area, run)).sort((a, b) => a.gap - b.gap);
  while (rest.length > 0) {
    const [{ run, baseline, left, right }] = rest;
    const { dir, userSize: size } = run;
    const isInLine = (other: (typeof rest)[number]) => Math.abs(other.baseline - baseline) < LINE * size;
    const before = rest.find((other) => isInLine(other) && !other.isBefore);
    const after = rest.find((other) => isInLine(other) && other.isBefore);
    const [joined, next] = [before, after].map((other) => (other && other.gap < SAME_CELL * size ? other : undefined));
    rest = rest.filter((other) => !isInLine(other));
    // Marks often take the blank or the comma beside a word as well. The sign reaches over what is missing there.
    const blankBefore = /[\p{L}\p{N},;:.!?]$/u.test(joined?.run.text ?? '') ? BLANK * size : 0;
    const blankAfter = /^[\p{L}\p{N}]/u.test(next?.run.text ?? '') ? BLANK * size : 0;
    const start = left - (joined?.gap ?? 0) + blankBefore;
    const end = right + (next?.gap ?? 0) - blankAfter;
    const nearest = joined ?? next ?? placeInColumn(area, baseline, dir, runs) ?? before ?? after;
    signs.push({
      origin: [start * dir[0] - baseline * dir[1], start * dir[1] + baseline * dir[0]],
      dir,
      width: Math.max(NARROWEST * size, end - start),
      size,
      beside: nearest?.run,
      isBefore: nearest?.isBefore,
    });
  }
  return signs.sort((a, b) => above(b.origin, b.dir) - above(a.origin, a.dir));
}

/** At the top of the area, after the text above it. */
function loneSign(area: Rect, runs: readonly KeptRun[], rotation: number): Sign {
  const { x, y, width, height, rotate } = rotatedPlacement(area, rotation);
  const dir = directionOf(rotate);
  const size = Math.min(LARGEST_LONE, LONE_SIZE * height);
  const up = height - size;
  const origin: Point = [x - up * dir[1], y + up * dir[0]];
  const heightOf = (run: TextRun) => above(run.origin, dir) - above(origin, dir);
  const [last] = runs.filter((run) => heightOf(run) > 0).sort((a, b) => heightOf(a) - heightOf(b) || b.index - a.index);
  return { origin, dir, width, size, beside: last ?? runs[0], isBefore: !last };
}

function directionOf(degrees: number): Point {
  const angle = (degrees * Math.PI) / 180;
  return [Math.cos(angle), Math.sin(angle)];
}

/** From top to bottom and from left to right, as the page is seen. */
function inReadingOrder(areas: readonly Rect[], rotation: number): Rect[] {
  const placed = areas.map((area) => {
    const { rotate, height } = rotatedPlacement(area, rotation);
    const [dir, middle] = [directionOf(rotate), middleOf(area)];
    return { area, height, x: along(middle, dir), y: above(middle, dir) };
  });
  const compare = (a: (typeof placed)[number], b: (typeof placed)[number]) =>
    Math.abs(a.y - b.y) < Math.min(a.height, b.height) / 2 ? a.x - b.x : b.y - a.y;
  return placed.sort(compare).map(({ area }) => area);
}

const isIn = ([x1, y1, x2, y2]: Rect, [x, y]: Point) => x > x1 && x < x2 && y > y1 && y < y2;

const isOn = (area: Rect, { origin, end }: TextRun) => isIn(area, middleOf([...origin, ...end]));

/** A text written on the area, such as "Art. 4", stands between two signs. */
interface Overlay {
  font: string;
  /** The operation that shows it. */
  show: string;
  /** At size 1. */
  width: number;
}

function operatorsOf(sign: Sign, letters: InvisibleLetters, overlay: Overlay | undefined): string {
  const { origin, dir, width, size, beside } = sign;
  const place: Matrix = [dir[0], dir[1], -dir[1], dir[0], ...origin];
  const matrix = beside ? multiplyMatrix(place, invertMatrix(beside.ctm)) : place;
  const fontSize = formatPdfNumber(size);
  const [whole, end] = [SIGN, SIGN[0]].map((text) => `<${letters.encode(text)}>`);
  const blank = -1000 * BLANK;
  const shows = overlay
    ? [
        `[${end} ${blank}] TJ /${overlay.font} ${fontSize} Tf ${overlay.show} /${FONT} ${fontSize} Tf [${blank} ${end}] TJ`,
      ]
    : [`${whole} Tj`];
  const stretch = (100 * width) / (size * (overlay ? 2 + 2 * BLANK + overlay.width : SIGN.length));
  const state = `3 Tr 0 Tc 0 Tw 0 Ts ${formatPdfNumber(stretch)} Tz ${matrix.map(formatPdfNumber).join(' ')} Tm`;
  return ['q', state, `/${FONT} ${fontSize} Tf`, ...shows, 'Q'].join(' ');
}

function textOf(run: TextRun, op: ContentOp): string {
  let text = '';
  walkShownCodes(shownOperand(op), run, (_start, _width, _advance, code) => {
    text += run.info?.decode(code) ?? '';
  });
  return text;
}

function nameOnPage(doc: PDFDocument, page: PDFPage, letters: InvisibleLetters): boolean {
  const rotation = pageRotation(page);
  const areas = inReadingOrder(coveredAreas(readPageContent(doc, page)), rotation);
  if (areas.length === 0) return false;
  const { content, ops, runs } = readPageRuns(doc, page);
  const kept = runs
    .filter((run) => !areas.some((area) => isOn(area, run)))
    .map((run) => ({ ...run, text: textOf(run, ops[run.index]) }));
  const edits: ContentEdit[] = [];
  const alone: string[] = [];
  for (const area of areas) {
    const written = runs.find((run) => run.renderMode !== 3 && isOn(area, run));
    const overlay = written && {
      font: written.font,
      show: decodeLatin1(content.subarray(ops[written.index].start, ops[written.index].end)),
      width: written.advance / (written.fontSize * written.horizontalScale || 1),
    };
    if (written) edits.push({ ...ops[written.index], text: '' });
    const inLines = signsInLines(area, kept);
    for (const sign of inLines.length > 0 ? inLines : [loneSign(area, kept, rotation)]) {
      const operators = operatorsOf(sign, letters, overlay);
      const show = sign.beside && ops[sign.beside.index];
      const at = sign.isBefore ? show?.start : show?.end;
      if (at === undefined) alone.push(`BT ${operators} ET`);
      else edits.push({ start: at, end: at, text: ` ${operators} ` });
    }
  }
  ensureDict(bindPageResources(page), 'Font').set(pdfName(FONT), letters.font());
  const changed = spliceContent(content, edits);
  setContentStream(page, doc.context.stream(alone.length > 0 ? isolateAndAppend(changed, alone.join('\n')) : changed));
  return true;
}

/** True when a page has such places. */
export async function nameCoveredPlaces(doc: PDFDocument, pages: readonly PDFPage[], signal?: AbortSignal) {
  const letters = new InvisibleLetters(doc.context);
  let isChanged = false;
  for (const page of pages) {
    try {
      if (nameOnPage(doc, page, letters)) isChanged = true;
    } catch (error) {
      console.warn(error);
    }
    await breathe();
    signal?.throwIfAborted();
  }
  return isChanged;
}
