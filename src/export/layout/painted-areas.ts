/** What lines and areas in one colour a page shows, so that Office programs can draw those of a table themselves. */

import { AnnotationMode, OPS, type PDFPageProxy } from 'pdfjs-dist';
import { type Matrix, multiplyMatrix, transformPoint } from '../../pdf/geometry/matrix.ts';
import { type Box, boundingBox, cornersOf } from '../../pdf/geometry/rect.ts';

/** In the order of painting, y upwards. */
export interface PaintedArea extends Box {
  /** As "RRGGBB"; undefined for what is no upright line or rectangle in one colour, such as a picture. */
  color?: string;
}

/** Pages with more of them are drawings. */
const MOST_AREAS = 4000;

/**
 * The first argument of a path operator is looked up in these three sets. An operator in BOTH is
 * in neither of the others, so areasOf takes its fill branch and its stroke branch in turn.
 */
const FILLS: ReadonlySet<number> = new Set([OPS.fill, OPS.eoFill]);
const STROKES: ReadonlySet<number> = new Set([OPS.stroke, OPS.closeStroke]);
const BOTH: ReadonlySet<number> = new Set([
  ...[OPS.fillStroke, OPS.eoFillStroke],
  ...[OPS.closeFillStroke, OPS.closeEOFillStroke],
]);
/** They fill the unit square. */
const PICTURES: ReadonlySet<number> = new Set([
  ...[OPS.paintImageXObject, OPS.paintInlineImageXObject],
  ...[OPS.paintImageMaskXObject, OPS.paintSolidColorImageMask],
]);
/** Whatever is not cut off. */
const FILLINGS: ReadonlySet<number> = new Set([
  ...[OPS.paintImageXObjectRepeat, OPS.paintImageMaskXObjectRepeat, OPS.shadingFill],
  ...[OPS.paintImageMaskXObjectGroup, OPS.paintInlineImageXObjectGroup],
]);

/**
 * A state is replaced by a changed copy and not altered in place, so saving one means keeping a
 * reference to it. Writing to a field directly would also change the states on the stack.
 */
interface State {
  ctm: Matrix;
  clip: Box;
  fill?: string;
  stroke?: string;
  lineWidth: number;
  dashed: boolean;
  /** See-through or blended. */
  mixed: boolean;
}

/** How the engine writes the parts of a path, each with its numbers. */
const PATH_NUMBERS = [2, 2, 6, 4, 0];
/**
 * The codes are the indices of PATH_NUMBERS: 0 moves, 1 draws a line and 4 closes. The two skipped
 * ones are curves.
 */
const [MOVE, LINE, , , CLOSE] = PATH_NUMBERS.keys();

/**
 * Still in the path's own coordinates when read, in those of the page once areasOf has transformed
 * it.
 */
type Corner = [x: number, y: number];

/** Undefined where one of the lines is curved. */
function straightLines(path: ArrayLike<number>): Corner[][] | undefined {
  const lines: Corner[][] = [];
  // Each step skips the code and its numbers: in [0, 10, 10, 1, 50, 10, 4] the codes stand at 0, 3
  // and 6, which gives the corners (10,10), (50,10) and again (10,10).
  for (let at = 0; at < path.length; at += 1 + PATH_NUMBERS[path[at]]) {
    const corner = (): Corner => [path[at + 1], path[at + 2]];
    if (path[at] === MOVE) lines.push([corner()]);
    else if (path[at] === LINE) lines.at(-1)?.push(corner());
    else if (path[at] !== CLOSE) return undefined;
    else if (lines.length > 0) lines.at(-1)!.push(lines.at(-1)![0]);
  }
  // A move that nothing follows leaves a single corner, which has no side to paint.
  return lines.filter(({ length }) => length > 1);
}

/** In points. */
const STRAIGHT = 0.1;

/**
 * The last corner is compared with the first as well, so an open outline of four corners is tested
 * on its closing side too.
 */
const isUpright = (corners: readonly Corner[]) =>
  corners.every(([x, y], index) => {
    const [nextX, nextY] = corners[(index + 1) % corners.length];
    return Math.abs(nextX - x) < STRAIGHT || Math.abs(nextY - y) < STRAIGHT;
  });

/**
 * Boxes that only touch still meet, in a box without width or height. This keeps a flat area on
 * the edge of a clip, and undefined is left for boxes that lie apart.
 */
function intersection(a: Box, b: Box): Box | undefined {
  const [x1, y1] = [Math.max(a.x1, b.x1), Math.max(a.y1, b.y1)];
  const [x2, y2] = [Math.min(a.x2, b.x2), Math.min(a.y2, b.y2)];
  return x2 >= x1 && y2 >= y1 ? { x1, y1, x2, y2 } : undefined;
}

/** The areas that a path paints with its lines and what they surround, before anything is cut off. */
function areasOf(operator: number, path: ArrayLike<number>, { ctm, fill, stroke, ...state }: State): PaintedArea[] {
  // Transforming comes before the tests, so a rectangle turned by 90 degrees still counts as
  // upright, while one turned by 45 does not. An empty result tells the caller to use the extent
  // of the path without a colour.
  const lines = straightLines(path)?.map((line) => line.map((corner): Corner => [...transformPoint(ctm, corner)]));
  if (!lines || state.mixed) return [];
  const areas: PaintedArea[] = [];
  if (!STROKES.has(operator)) {
    // Four corners will do, or five when the last lies on the first. One other outline in the path
    // is enough to give up the colour of the whole path, because outlines filled together may
    // leave holes.
    const areBoxes = lines.every((corners) => {
      const isClosed = corners.length === 5 && Math.hypot(corners[0][0] - corners[4][0], corners[0][1] - corners[4][1]);
      return (corners.length === 4 || (isClosed !== false && isClosed < STRAIGHT)) && isUpright(corners);
    });
    if (!areBoxes || !fill) return [];
    areas.push(...lines.map((corners) => ({ ...boundingBox(corners), color: fill })));
  }
  // Strokes are added after the fills of the same path, so that borders lie above their filling in
  // the order of painting.
  if (!FILLS.has(operator)) {
    if (!stroke || state.dashed) return [];
    // The root of the determinant is the mean scale: a width of 2 under a matrix that halves both
    // directions gives 2 * 0.5 / 2 = 0.5 on either side. Hairlines of width 0 still get 0.25.
    const half = Math.max(0.25, (state.lineWidth * Math.sqrt(Math.abs(ctm[0] * ctm[3] - ctm[1] * ctm[2]))) / 2);
    for (const corners of lines) {
      for (const [index, end] of corners.slice(1).entries()) {
        const side = [corners[index], end];
        const { x1, y1, x2, y2 } = boundingBox(side);
        // A slanted side also discards the sides and fills gathered so far, and the path falls
        // back to its extent.
        if (!isUpright(side)) return [];
        const isFlat = y2 - y1 < STRAIGHT;
        // Only the thickness grows, not the length: with half = 0.5 a side from (10,20) to
        // (110,20) becomes x 10 to 110, y 19.5 to 20.5.
        const [dx, dy] = isFlat ? [0, half] : [half, 0];
        areas.push({ x1: x1 - dx, y1: y1 - dy, x2: x2 + dx, y2: y2 + dy, color: stroke });
      }
    }
  }
  return areas;
}

function boundingBoxOf(rect: Iterable<number>, matrix: Matrix): Box {
  const [x1, y1, x2, y2] = rect;
  // All four corners are transformed, since two opposite ones would not bound a rectangle that is
  // turned by a slanting angle.
  return boundingBox(cornersOf([x1, y1, x2, y2]).map((corner) => transformPoint(matrix, corner)));
}

/**
 * Any other value gives undefined, and what is painted with it then becomes an area without a
 * colour.
 */
const colorOf = (value: unknown) =>
  typeof value === 'string' && /^#[\da-f]{6}$/i.test(value) ? value.slice(1).toUpperCase() : undefined;

/** Whether the settings of a graphics state mix what is painted with what is below; undefined where they say nothing. */
function mixes(settings: readonly (readonly [string, unknown])[]): boolean | undefined {
  // Settings without one of these keys, such as a mere line width, must not reset what an earlier
  // graphics state chose, hence the undefined below.
  const own = settings.filter(([key]) => ['ca', 'CA', 'BM', 'SMask'].includes(key));
  const isPlain = ([key, value]: readonly [string, unknown]) =>
    ({ ca: value === 1, CA: value === 1, BM: value === 'source-over' || value === 'Normal', SMask: !value })[key];
  return own.length > 0 ? !own.every(isPlain) : undefined;
}

/** Through `start`; undefined for a page with too many of them. */
export async function readPaintedAreas(page: PDFPageProxy, start: Matrix): Promise<PaintedArea[] | undefined> {
  const { fnArray, argsArray } = await page.getOperatorList({ annotationMode: AnnotationMode.ENABLE });
  const everywhere = { x1: -1e5, y1: -1e5, x2: 1e5, y2: 1e5 };
  const areas: PaintedArea[] = [];
  const black = '000000';
  // Also what a restore falls back to when nothing is saved.
  const first = { ctm: start, clip: everywhere, fill: black, stroke: black, lineWidth: 1, dashed: false, mixed: false };
  let state: State = first;
  const saved: State[] = [];
  // A clip operator comes before the path it belongs to, so it is only noted here and applied once
  // that path has been painted with the old clip.
  let clips = false;
  let inAnnotation = false;
  const boxOf = (rect: Iterable<number>) => boundingBoxOf(rect, state.ctm);
  const paint = (area: PaintedArea) => {
    const seen = intersection(area, state.clip);
    if (seen) areas.push({ ...seen, color: area.color });
  };
  for (const [index, operator] of fnArray.entries()) {
    const args: unknown[] = argsArray[index] ?? [];
    // Checked before each operator, so a single path may overshoot the limit before the reading
    // stops.
    if (areas.length > MOST_AREAS) return undefined;
    // Comments and fields have drawings of their own.
    if (operator === OPS.beginAnnotation) inAnnotation = true;
    if (operator === OPS.endAnnotation) inAnnotation = false;
    // The annotation is represented by its rectangle alone, placed with the matrix of the page
    // because its coordinates don't depend on the current transformation. Its own operators are
    // skipped, saves and restores included, so they leave the stack as it was.
    if (operator === OPS.beginAnnotation) areas.push(boundingBoxOf(args[1] as number[], start));
    if (inAnnotation) continue;
    // A form counts as a save and its end as a restore. The branch for its beginning further down
    // then changes the state that was just saved here.
    if (operator === OPS.save || operator === OPS.paintFormXObjectBegin) saved.push(state);
    if (operator === OPS.restore || operator === OPS.paintFormXObjectEnd) state = saved.pop() ?? first;
    else if (operator === OPS.transform)
      state = { ...state, ctm: multiplyMatrix(args as unknown as Matrix, state.ctm) };
    else if (operator === OPS.setLineWidth) state = { ...state, lineWidth: args[0] as number };
    else if (operator === OPS.setDash) state = { ...state, dashed: (args[0] as number[]).some((part) => part > 0) };
    else if (operator === OPS.setFillRGBColor) state = { ...state, fill: colorOf(args[0]) };
    else if (operator === OPS.setStrokeRGBColor) state = { ...state, stroke: colorOf(args[0]) };
    else if (operator === OPS.setFillColorN) state = { ...state, fill: undefined };
    else if (operator === OPS.setStrokeColorN) state = { ...state, stroke: undefined };
    else if (operator === OPS.setGState) {
      const settings = args[0] as [string, unknown][];
      const lineWidth = (settings.find(([key]) => key === 'LW')?.[1] as number | undefined) ?? state.lineWidth;
      state = { ...state, lineWidth, mixed: mixes(settings) ?? state.mixed };
    } else if (operator === OPS.clip || operator === OPS.eoClip) clips = true;
    else if (operator === OPS.paintFormXObjectBegin) {
      if (args[0]) state = { ...state, ctm: multiplyMatrix(args[0] as Matrix, state.ctm) };
      // The box is given in the coordinates of the form, so the matrix above has to be applied
      // first. Where nothing is left, NOWHERE keeps later areas from being painted.
      if (args[1]) state = { ...state, clip: intersection(state.clip, boxOf(args[1] as number[])) ?? NOWHERE };
    } else if (PICTURES.has(operator)) paint(boxOf([0, 0, 1, 1]));
    else if (FILLINGS.has(operator)) paint(state.clip);
    else if (operator === OPS.constructPath) {
      const [painting, [path], extent] = args as [number, [ArrayLike<number> | null], number[] | null];
      // A path that only clips has an operator from none of the sets: it paints nothing but still
      // reaches the clipping below.
      if (path && extent && (FILLS.has(painting) || STROKES.has(painting) || BOTH.has(painting))) {
        const found = areasOf(painting, path, state);
        // The extent stands in for curves, slanted lines, blending and unknown colours, so the
        // place still counts as painted.
        for (const area of found.length > 0 ? found : [boxOf(extent)]) paint(area);
      }
      // Clips are kept as boxes only: a round one is taken as its bounding box and may let through
      // more than the page shows.
      if (clips && extent) state = { ...state, clip: intersection(state.clip, boxOf(extent)) ?? NOWHERE };
      clips = false;
    }
  }
  return areas;
}

/** What a clip leaves that lies beside everything drawn. */
const NOWHERE: Box = { x1: 2e5, y1: 2e5, x2: 2e5, y2: 2e5 };
