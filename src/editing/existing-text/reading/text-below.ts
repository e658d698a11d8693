/**
 * What stands below a paragraph, and whether it can go further down to make room for a line more: only together, and
 * only into blank space at the foot of the page or of the paragraph's own column. What else runs past the paragraph, like
 * a frame, forbids it.
 */

import { PDFDict, PDFName } from '@cantoo/pdf-lib';
import { groupBy } from '../../../formats/group-by.ts';
import { findImagePlacements, imageXObjectSizes } from '../../../pdf/content/image-placements.ts';
import { isBlankGlyph } from '../../../pdf/content/page-glyphs.ts';
import type { Shape } from '../../../pdf/content/page-scene.ts';
import { findPlacedForms, formCorners, matrixOf } from '../../../pdf/content/placed-forms.ts';
import { isStampMark } from '../../../pdf/content/stamp-markers.ts';
import type { TextRun } from '../../../pdf/content/text-runs.ts';
import { invertMatrix, type Matrix, multiplyMatrix, type Point } from '../../../pdf/geometry/matrix.ts';
import { type Box, boundingBox, cornersOf } from '../../../pdf/geometry/rect.ts';
import { dictAt, entryAt } from '../../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../../pdf/resources/stream-content.ts';
import { annotationsOfKind } from './followers.ts';
import { splitRow } from './grown-row.ts';
import type { OldLine } from './line-letters.ts';
import type { OldParagraph } from './old-paragraph.ts';
import { findForm } from './printed-form.ts';
import { ASCENT, DESCENT, endOfDrawnRow, hasMarker, type Surroundings, standsInRow } from './surroundings.ts';
import { AMOUNT } from './text-alignment.ts';
import { boxInFrame, type PlacedGlyph, type TextPage } from './text-page.ts';

/** Shows that follow each other from one given place. */
export interface TextPiece {
  runs: TextRun[];
  text: string;
  /** The piece whose line this one is placed from. */
  before: TextPiece | undefined;
  /** Another one is placed from here. */
  isFollowed: boolean;
}

/** `picture` is the index of the operation that draws a picture or a form, `ctm` what is in force there. */
export type MovablePiece = TextPiece | { shape: Shape } | { picture: number; ctm: Matrix };

export interface Below {
  pieces: MovablePiece[];
  /** Sides and grounds of a table's cells, which reach into what moves: their lower ends go along. */
  stretched: Shape[];
  /** The heights in the text's frame between which they stand. */
  from: number;
  to: number;
  /** The column they fill, endless where it is the page. */
  column: Pick<Box, 'x1' | 'x2'>;
}

type Piece = Box & {
  drawn: MovablePiece;
  kind: 'text' | 'shape' | 'clip' | 'picture' | 'form';
  /** Headers, footers and watermarks stay where they are. */
  isFixed: boolean;
};

const STARTS_ANEW = new Set(['BT', 'ET', 'Tm']);
const POSITIONS = new Set([...STARTS_ANEW, 'Td', 'TD', 'T*', "'", '"']);

function textPieces(page: TextPage): Piece[] {
  const runs = new Map(page.runs.map((run) => [run.index, run]));
  const glyphs = groupBy(page.glyphs, ({ run }) => run);
  const pieces: Piece[] = [];
  let shown: TextRun[] = [];
  let before: TextPiece | undefined;
  const endPiece = () => {
    const letters = shown.flatMap((run) => glyphs.get(run) ?? []);
    if (letters.length > 0) {
      const visible = letters.filter((glyph) => !isBlankGlyph(glyph));
      const text = letters.map((glyph) => glyph.text ?? '?').join('');
      const drawn: TextPiece = { runs: shown, text, before, isFollowed: false };
      const box = boundingBox((visible.length > 0 ? visible : letters.slice(0, 1)).flatMap(cornersOfGlyph));
      pieces.push({ ...box, kind: 'text', isFixed: isPageMark(page, shown[0].index), drawn });
      if (before) before.isFollowed = true;
      before = drawn;
    }
    shown = [];
  };
  page.ops.forEach(({ operator }, index) => {
    if (POSITIONS.has(operator)) endPiece();
    if (STARTS_ANEW.has(operator)) before = undefined;
    const run = runs.get(index);
    if (run) shown.push(run);
  });
  endPiece();
  return pieces;
}

function cornersOfGlyph({ x, y, width, isAlong, run: { userSize } }: PlacedGlyph): Point[] {
  // Turned text reaches to any side.
  if (!isAlong) return cornersOf([x - userSize, y - userSize, x + userSize, y + userSize]);
  return cornersOf([x, y - DESCENT * userSize, x + width, y + ASCENT * userSize]);
}

/** Whether it belongs to what every page repeats. */
function isPageMark({ scene }: TextPage, index: number): boolean {
  const marks = scene.settings.get(index)?.marks ?? [];
  return marks.some((mark) => {
    const [, properties] = mark.operands;
    const entries = properties?.type === 'dict' ? properties.entries : [];
    return isStampMark(mark) || entries.some(([, value]) => value.type === 'name' && value.value === 'Pagination');
  });
}

function drawnPieces(page: TextPage, { followers }: OldParagraph): Piece[] {
  const { ops, scene } = page;
  const own = new Set(followers.map(({ shape }) => shape));
  const isFixed = false;
  const piece = (shape: Shape, kind: Piece['kind']) => ({
    ...boxInFrame(page, shape.points),
    drawn: { shape },
    kind,
    isFixed,
  });
  const painted = new Set(scene.shapes.map(({ first }) => first));
  const pictures = findImagePlacements(ops, imageXObjectSizes(page.page));
  const forms = findPlacedForms(pageResources(page.page), ops);
  return [
    ...scene.shapes.filter((shape) => !own.has(shape)).map((shape) => piece(shape, 'shape')),
    ...scene.clips.filter(({ first }) => !painted.has(first)).map((shape) => piece(shape, 'clip')),
    ...pictures.map(({ op, corners, matrix }) => ({
      ...boxInFrame(page, corners),
      drawn: { picture: op, ctm: matrix },
      kind: 'picture' as const,
      isFixed: isPageMark(page, op),
    })),
    ...forms.map((placed) => {
      const { op, form, matrix } = placed;
      const picture = ops.indexOf(op);
      const ctm = multiplyMatrix(invertMatrix(matrixOf(form.dict)), matrix);
      return {
        ...boxInFrame(page, formCorners(placed)),
        drawn: { picture, ctm },
        kind: 'form' as const,
        isFixed: isPageMark(page, picture),
      };
    }),
  ];
}

/** Shares of the page's height: how far up a footer may reach, and how much stays blank at the page's end. */
const FOOT = 0.16;
const MARGIN = 0.05;
/** Points. Text below is a footer, and so is a page's number alone. */
const BODY_END = 60;
const PAGE_NUMBER = /^\W*(?:Seite\s*)?\d{1,4}(?:\s*(?:\/|von)\s*\d{1,4})?\W*$/i;
/** Points: the marks for folding and punching are short lines that end this far from the left, and as thin as that. */
const FOLD_MARKS = 34;
const FOLD_MARK_WIDTH = 2;
/** Sizes that stay between the text and the footer. */
const FOOT_GAP = 1.5;

const FEWEST_ROWS = 1;
/** Two addresses side by side look like a table too, but are never this long. */
const ROWS_OF_TABLE = 5;
/** In text sizes: rows that are further apart have room between them. */
const FARTHEST_LINE = 1.55;
/** Points that two rows of a table are further apart than the lines within them. */
const ROW_GAP = 0.8;

/** Points that what belongs to a column may reach beyond it. */
const SPILL = 1;

const BOXES = ['Widget', 'FreeText', 'Stamp'].map((subtype) => PDFName.of(subtype));
const MARKS = ['Redact', 'Highlight', 'Underline', 'StrikeOut', 'Squiggly', 'Square', 'Circle', 'Ink'];

const isAligned = (a: Pick<Box, 'x1' | 'x2'>, b: Pick<Box, 'x1' | 'x2'>) =>
  [a.x1 - b.x1, a.x2 - b.x2, (a.x1 + a.x2 - b.x1 - b.x2) / 2].some((apart) => Math.abs(apart) < 1);

/** How many other rows have a text in the column of the lines, and one in a column beside it. */
function countRows(texts: Surroundings['texts'], lines: readonly OldLine[]): number {
  const [first, last] = [lines[0], lines[lines.length - 1]];
  const near = 0.5 * last.size;
  const isInRow = ({ y }: { y: number }) => y > last.y - near && y < first.y + near;
  const beside = texts.filter(isInRow);
  const column = texts.filter(
    (text) => !isInRow(text) && lines.some(({ left, right }) => isAligned(text, { x1: left, x2: right })),
  );
  const rows = column.filter(({ y }) =>
    texts.some((text) => Math.abs(text.y - y) < 1 && beside.some((other) => isAligned(text, other))),
  );
  return rows.length;
}

/** How near texts stand below each other, which are the lines of a cell if any of them wraps. */
function leastPitch(texts: Surroundings['texts'], size: number): number {
  const sorted = texts.toSorted((a, b) => b.y - a.y);
  const gaps = sorted.flatMap((text, index) => {
    const below = sorted
      .slice(index + 1)
      .find(({ y, x1, x2 }) => text.y - y > 0.9 * size && x1 < text.x2 && x2 > text.x1);
    return below ? text.y - below.y : [];
  });
  return Math.min(1.9 * size, ...gaps);
}

/** A quantity, a number or a date. */
const FIGURES = /^[^\p{L}]*\d[^\p{L}]*$/u;

/** Whether a row of a table begins at the height, as words go on in a further line, but amounts and several numbers don't. */
function beginsRow(texts: Surroundings['texts'], y: number, size: number, farthest: number): boolean {
  const isBelow = (text: Surroundings['texts'][0], kind: RegExp) => {
    if (!kind.test(text.text.trim())) return false;
    const above = texts.filter(
      (other) => other.y > y + 0.5 * size && other.y < y + farthest && other.x1 < text.x2 && other.x2 > text.x1,
    );
    return above.some((other) => kind.test(other.text.trim()));
  };
  const row = texts.filter((text) => Math.abs(text.y - y) < 0.3 * size);
  return row.some((text) => isBelow(text, AMOUNT)) || row.filter((text) => isBelow(text, FIGURES)).length > 1;
}

/** The raised letter of "m²" stands higher than its row. */
function withoutRaised(texts: Surroundings['texts']): Surroundings['texts'] {
  const isBehind = (raised: Surroundings['texts'][0]) => (text: Surroundings['texts'][0]) => {
    const height = text.y2 - text.y1;
    const isSmaller = raised.y2 - raised.y1 < 0.85 * height;
    return isSmaller && raised.y > text.y + 0.1 * height && raised.y < text.y2 && Math.abs(raised.x1 - text.x2) < 2;
  };
  return texts.filter((text) => text.text.trim().length > 3 || !texts.some(isBehind(text)));
}

/**
 * The last baseline of the table's row that the lines stand in, where all below it can go down together: no other cell
 * of the row goes on there.
 */
export function endOfRow(around: Surroundings, lines: readonly OldLine[]): number | undefined {
  const column = withinColumn(around);
  const end = endOfTypedRow(column, lines) ?? endOfDrawnRow(column, lines);
  if (end !== undefined || column === around || !hasTextBeside(column, lines)) return end;
  return endOfTypedRow(around, lines) ?? endOfDrawnRow(around, lines);
}

/** Other than the bullet or the number of an item. */
function hasTextBeside(around: Surroundings, lines: readonly OldLine[]): boolean {
  const [first, last] = [lines[0], lines[lines.length - 1]];
  const isMarker = ({ x1, x2 }: Box) => hasMarker(around, first) && x2 < first.left && x1 > first.left - 5 * last.size;
  return around.texts.some(
    (text) => text.y > last.y - 0.5 * last.size && text.y < first.y + 0.5 * last.size && !isMarker(text),
  );
}

const WHOLE_PAGE = { x1: -Infinity, x2: Infinity };

/** As if the column that the lines stand in were the page. */
function withinColumn(around: Surroundings): Surroundings {
  const { column } = around;
  if (!column) return around;
  const texts = around.texts.filter(({ x1, x2 }) => x2 > column.x1 && x1 < column.x2);
  return { ...around, texts, beside: undefined };
}

/** Where only the places of the texts tell the rows. */
function endOfTypedRow({ texts: all, frames }: Surroundings, lines: readonly OldLine[]): number | undefined {
  const texts = withoutRaised(all);
  const [first, last] = [lines[0], lines[lines.length - 1]];
  const { size } = last;
  if (!standsInRow({ texts }, lines)) return undefined;
  const rows = countRows(texts, lines);
  const [left, right] = [Math.min(...lines.map((line) => line.left)), Math.max(...lines.map((line) => line.right))];
  const below = texts.filter(({ y }) => y < last.y - 0.5 * size).sort((a, b) => b.y - a.y);
  const next = below.find(({ x1, x2 }) => x1 < right && x2 > left)?.y ?? -Infinity;
  const pitch = lines.length > 1 ? (first.y - last.y) / (lines.length - 1) : leastPitch(texts, size);
  const isSetAnew = (y: number) => beginsRow(texts, y, size, pitch + ROW_GAP);
  if (rows < FEWEST_ROWS && !(below.length > 0 && isSetAnew(below[0].y))) return undefined;
  const isDivided = (upper: number, lower: number, { x1, x2 }: Pick<Box, 'x1' | 'x2'>) =>
    frames.some(
      (frame) =>
        frame.x1 < x2 && frame.x2 > x1 && [frame.y1, frame.y2].some((edge) => edge < upper && edge > lower + size / 2),
    );
  /** Also where its cell in this column is empty. */
  const isNextRow = (y: number) => isDivided(last.y, y, { x1: left, x2: right }) || isSetAnew(y);
  let end = last.y;
  /** Further lines of a cell beside it that was written anew, and has wider lines than the table, above the row's border. */
  const isBordered = isDivided(last.y, next, { x1: left, x2: right });
  const goesOnBeside = ({ y, x1, x2 }: Surroundings['texts'][0]) =>
    isBordered &&
    texts.some((text) => text.y > y + 0.5 * size && text.y - y < FARTHEST_LINE * size && text.x1 < x2 && text.x2 > x1);
  for (const text of below) {
    const { y } = text;
    if (y > next + 0.3 * size && (end - y < pitch + ROW_GAP || goesOnBeside(text)) && !isNextRow(y)) end = y;
  }
  const row = texts.filter(({ y }) => y > end - 1 && y < first.y + 0.5 * size);
  const goesOn = row.some((cell) => {
    const following = below.find(({ y, x1, x2 }) => y < end - 0.5 * size && x1 < cell.x2 && x2 > cell.x1);
    const lowest = Math.min(...row.filter(({ x1, x2 }) => x1 < cell.x2 && x2 > cell.x1).map(({ y }) => y));
    if (!following || lowest - following.y >= pitch + ROW_GAP || isSetAnew(following.y)) return false;
    const isApart = isDivided(lowest, following.y, cell);
    if (Math.abs(following.y - next) > 0.3 * size) return !(isApart && isNextRow(following.y));
    const areWords = [cell, following].every(({ text }) => /\p{L}{2}/u.test(text));
    return areWords && lowest - following.y < FARTHEST_LINE * size && !isApart && rows < ROWS_OF_TABLE;
  });
  return goesOn ? undefined : end;
}

/** `undefined` unless all of it can go down by the distance, a form only together with the text before it. */
export function findBelow(paragraph: OldParagraph, distance: number): Below | undefined {
  const form = findForm(paragraph, paragraph.lines[paragraph.lines.length - 1].y);
  const above = form && findAbove(paragraph, distance, form.top);
  return above || form?.holdsText ? above : findAbove(paragraph, distance);
}

/** From the height `limit` on, everything stays where it is. */
function findAbove(paragraph: OldParagraph, distance: number, limit = -Infinity): Below | undefined {
  const { page, lines } = paragraph;
  const around = withinColumn(paragraph.around);
  const column = around.column ?? WHOLE_PAGE;
  const [first, last] = [lines[0], lines[lines.length - 1]];
  const { size } = last;
  const rowEnd = endOfRow(around, lines);
  const from = (rowEnd ?? last.y) - 0.35 * size;
  const near = 0.2 * size;
  const standsInColumn = around.beside !== undefined || hasTextBeside(around, lines);
  if ((rowEnd === undefined && standsInColumn) || page.ops.some(({ operator }) => operator === 'sh')) return undefined;

  const sheet = around.page;
  const height = sheet.y2 - sheet.y1;
  const footTop = sheet.y1 + FOOT * height;
  /** A border of a row may lie as close under its text as a line that underlines a word. */
  const underlines = ({ x1, x2, y1 }: Piece) =>
    around.texts.some((text) => x1 > text.x1 - 2 && x2 < text.x2 + 2 && Math.abs(text.y - y1) < size);
  /** As below a heading, or on top of a table. What underlines the text itself is none of the pieces. */
  const isRule = ({ x1, x2, y1, y2 }: Piece) =>
    y2 - y1 < 0.15 * size && y2 < last.y - 0.15 * size && x1 < last.right && x2 > last.left + 2 * size;
  const isBorder = (piece: Piece) =>
    piece.kind !== 'text' && (rowEnd !== undefined || isRule(piece)) && !underlines(piece);
  // The sides of a cell may end right under its text.
  const reachesBelow = (piece: Piece) =>
    piece.y1 < (piece.kind !== 'text' && piece.y2 - piece.y1 > 0.6 * size ? (rowEnd ?? last.y) : from - near) ||
    (isBorder(piece) && piece.y1 < from + near);
  const isFoldMark = ({ kind, x2, y1, y2 }: Piece) =>
    kind !== 'text' && x2 < sheet.x1 + FOLD_MARKS && y2 - y1 < FOLD_MARK_WIDTH;
  /** Some programs clip single letters to their own shape. */
  const isOfLetter = ({ kind, x1, x2, y1, y2 }: Piece) =>
    kind === 'clip' && x2 - x1 < 1.35 * size && y2 - y1 < 1.35 * size;
  const isOfOwnLetter = (piece: Piece) => isOfLetter(piece) && piece.y1 > last.y - 0.35 * size;
  const isInColumn = ({ x1, x2 }: Box) => x2 > column.x1 && x1 < column.x2;
  /** What reaches across columns ends them. */
  const isAcross = (box: Box) => isInColumn(box) && (box.x1 < column.x1 - SPILL || box.x2 > column.x2 + SPILL);
  const others = [...textPieces(page), ...drawnPieces(page, paragraph)]
    .filter(
      (piece) =>
        isInColumn(piece) &&
        reachesBelow(piece) &&
        !isFoldMark(piece) &&
        !isOfOwnLetter(piece) &&
        (!piece.isFixed || (piece.kind === 'text' && piece.y2 < footTop)),
    )
    .map((piece) => (isAcross(piece) || piece.y2 < limit + near ? { ...piece, isFixed: true } : piece));
  const isBlank = ({ drawn }: Piece) => 'text' in drawn && !drawn.text.trim();
  // A thin border belongs to where most of it lies.
  const isAbove = ({ y1, y2 }: Piece) => (y2 - y1 < near ? (y1 + y2) / 2 : y2) > from + near;
  const passing = others.filter(isAbove);
  const below = others.filter((piece) => !isAbove(piece)).sort((a, b) => b.y2 - a.y2);
  const seen = below.filter((piece) => piece.kind !== 'clip' && !isBlank(piece));

  // The largest gap above what may be a footer, or the end of the page where there is none.
  const lowestText = around.texts.toSorted((a, b) => a.y - b.y)[0];
  const hasFooter =
    seen.some(({ isFixed }) => isFixed) ||
    (lowestText?.y2 < footTop && (lowestText.y1 < sheet.y1 + BODY_END || PAGE_NUMBER.test(lowestText.text.trim())));
  const boxes = annotationsOfKind(page.page, ...BOXES).map(({ rect }) => boxInFrame(page, cornersOf(rect)));
  const inTheWay = [
    ...seen,
    ...boxes.filter(({ y2 }) => y2 <= from + near).map((box) => ({ ...box, isFixed: false })),
  ].sort((a, b) => b.y2 - a.y2);
  // Columns that fill the page end on one height.
  const endBeside = (around.column?.endBeside ?? Infinity) - DESCENT * size;
  const bodyEnd = endBeside < footTop ? endBeside : -Infinity;
  // A frame around the text alone grows with it.
  const next = Math.max(...seen.map(({ y2 }) => y2));
  const floors = passing.map(({ y1 }) => y1).filter((y) => y > next && y < from);
  /** Of a slip to be cut off, the line to cut along and its heading stay too. */
  const isBeforeForm = limit > -Infinity;
  let lowest = floors.length > 0 ? Math.max(...floors) : from;
  let end = { to: -Infinity, gap: 0 };
  for (const { y1, y2, isFixed } of inTheWay) {
    const gap = lowest - Math.max(y2 + FOOT_GAP * size, bodyEnd);
    if ((isFixed || y2 < footTop || isBeforeForm) && gap > end.gap) end = { to: y2 + 0.01, gap };
    if (isFixed) break;
    lowest = Math.min(lowest, y1);
  }
  const margin = lowest - Math.max(sheet.y1 + MARGIN * height, bodyEnd);
  if (!hasFooter && margin > end.gap) end = { to: -Infinity, gap: margin };
  if (end.gap < distance) return undefined;

  // A mark on both what moves and what stays would lie beside its words, and a redaction leave them readable.
  const marks = annotationsOfKind(page.page, ...MARKS.map((subtype) => PDFName.of(subtype)));
  const isTorn = marks.some(({ rect }) => {
    const box = boxInFrame(page, cornersOf(rect));
    const { y1, y2 } = box;
    if (isAcross(box)) return y1 < from && y2 > end.to;
    return isInColumn(box) && [from, end.to].some((edge) => y1 < edge - near && y2 > edge + near);
  });
  if (isTorn) return undefined;

  // The clip of a letter may end a little above the letter, which stays.
  const movable = below.filter((piece) => (isOfLetter(piece) ? piece.y1 : piece.y2) > end.to && !piece.isFixed);
  const bottom = Math.min(from, ...movable.map(({ y1 }) => y1)) - distance;
  // A ground behind all of the text stays, unless it ends too early.
  const staysBehind = ({ kind, y1 }: Piece) => kind !== 'text' && kind !== 'form' && y1 < bottom;
  const isHeld = ({ kind, drawn }: Piece) => kind !== 'clip' && isBoundToPage(page, drawn);
  const torn = passing.filter((piece) => !staysBehind(piece));
  if ([...torn, ...below.filter(({ y2 }) => y2 > end.to)].some((piece) => isAcross(piece) && !staysBehind(piece))) {
    return undefined;
  }
  const row = {
    edited: { x1: first.left, x2: first.right, y1: last.y, y2: first.y + ASCENT * size },
    others: around.texts.filter(({ y }) => rowEnd !== undefined && y > rowEnd - 1 && y < first.y + 0.5 * size),
    size,
  };
  const split = splitRow(
    torn,
    movable.filter((piece) => !isBlank(piece)),
    row,
  );
  if (!split || (rowEnd === undefined && torn.length > 0)) return undefined;
  const moved = movable.filter((piece) => !split.staying.has(piece));
  if (moved.some(isHeld)) return undefined;
  return { pieces: moved.map(({ drawn }) => drawn), stretched: split.growing, from: from + near, to: end.to, column };
}

/** Gradients and soft shadows stay where the page has them, whatever is painted with them. */
function isBoundToPage({ page, scene }: TextPage, piece: MovablePiece): boolean {
  const painting =
    'shape' in piece
      ? piece.shape.painting
      : scene.settings.get('runs' in piece ? piece.runs[0].index : piece.picture)?.painting;
  const states = dictAt(pageResources(page), 'ExtGState');
  const masks = (painting ?? []).flatMap(({ operator, operands: [name] }) => {
    const state = operator === 'gs' && name?.type === 'name' && states ? dictAt(states, name.value) : undefined;
    return (state && entryAt(state, 'SMask')) ?? [];
  });
  const isPattern = painting?.some(
    ({ operator, operands }) => /^scn?$/.test(operator) && operands.at(-1)?.type === 'name',
  );
  return isPattern || masks.at(-1) instanceof PDFDict;
}
