/**
 * The page's text items with the exact place of every letter. The engine reports one width for a whole item; where its
 * letters stand only shows when the page is walked through as it is drawn, with the widths of its own fonts, its
 * spacing and its kerning. That takes about as long as drawing the page: use it where letters must be hit exactly.
 */

import { AnnotationMode, OPS, type PDFPageProxy } from 'pdfjs-dist';
import {
  IDENTITY_MATRIX,
  type Matrix,
  multiplyMatrix,
  type Point,
  transformPoint,
  translationMatrix,
} from '../geometry/matrix.ts';
import { boundingRect, cornersOf, growRect, type Rect } from '../geometry/rect.ts';
import { type EngineFont, type EngineGlyph, letterInk } from './letter-ink.ts';
import { loadedFont, waitForFonts } from './loaded-fonts.ts';
import { type PageTextItem, pageTextItems } from './page-text-items.ts';

type Measured = WeakMap<PDFPageProxy, Promise<readonly PageTextItem[]>>;

const measured: Measured = new WeakMap();
const measuredWithInk: Measured = new WeakMap();

/** A page full of text takes up to a megabyte once measured, which a search through thousands of pages has no room for. */
const KEPT_PAGES = 16;

/** Oldest first. Held weakly, since a page would keep its closed document. */
const latest: { known: Measured; page: WeakRef<PDFPageProxy> }[] = [];

function keep(known: Measured, page: PDFPageProxy, items: Promise<readonly PageTextItem[]>): void {
  known.set(page, items);
  latest.push({ known, page: new WeakRef(page) });
  if (latest.length <= KEPT_PAGES) return;
  const oldest = latest.shift()!;
  const gone = oldest.page.deref();
  if (gone) oldest.known.delete(gone);
}

function measureOnce(known: Measured, page: PDFPageProxy, withInk: boolean): Promise<readonly PageTextItem[]> {
  let items = known.get(page);
  if (!items) {
    items = measureItems(page, withInk);
    keep(known, page, items);
    items.catch(() => known.delete(page));
  }
  return items;
}

/** The same items in the same order as `pageTextItems`, with `letterStops` wherever the letters could be found. */
export const measuredTextItems = (page: PDFPageProxy) => measureOnce(measured, page, false);

/** Also with `letterInk`, for who has to hit all that is seen of a letter. */
export const inkedTextItems = (page: PDFPageProxy) => measureOnce(measuredWithInk, page, true);

async function measureItems(page: PDFPageProxy, withInk: boolean): Promise<readonly PageTextItem[]> {
  const items = await pageTextItems(page);
  if (!items.some((item) => item.str.trim())) return items;
  const { fnArray, argsArray } = await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  const fonts = argsArray.flatMap((args, index) => (fnArray[index] === OPS.setFont ? String(args[0]) : []));
  await waitForFonts(page, new Set(fonts));
  const glyphs = drawnGlyphs(fnArray, argsArray, (fontName) => engineFont(page, fontName), withInk);
  return addLetterStops(items, glyphs);
}

const engineFont = (page: PDFPageProxy, fontName: string): EngineFont => loadedFont(page, fontName) ?? {};

/**
 * Whether the letters stand below their baseline, or upright where the text is mirrored. Known once measured. In the fonts
 * that browsers write, the letters themselves are drawn downwards, and stand upright again.
 */
export function isMirroredFont(page: PDFPageProxy, fontName: string): boolean {
  // Only fonts drawn by the document itself have one of their own.
  const { fontMatrix, bbox } = engineFont(page, fontName);
  const [a, b, c, d] = fontMatrix ?? IDENTITY_MATRIX;
  if (a * d - b * c >= 0) return false;
  const [, bottom = 0, , top = 0] = bbox ?? [];
  return bottom + top >= 0;
}

/** A letter as it stands on the page; `start` and `end` are points on the baseline. */
interface DrawnGlyph {
  text: string;
  start: readonly [number, number];
  end: readonly [number, number];
  isHidden: boolean;
  /** The width of the blank behind the letter, as a share of the text size. */
  blank?: number;
  /** Of hidden text: where the blank behind the letter ends. */
  blankEnd?: readonly [number, number];
  ink?: readonly Point[];
  /** Only measured with `ink`: what is seen of the page there, where that isn't all. */
  clip?: Rect;
}

type FontChoice = [name: string, size: number];

interface TextState {
  ctm: Matrix;
  clip?: Rect;
  font: EngineFont;
  fontSize: number;
  fontScale: number;
  lineWidth: number;
  charSpacing: number;
  wordSpacing: number;
  horizontalScale: number;
  leading: number;
  rise: number;
  renderMode: number;
}

/** As a share of the text size; the engine joins letters whose steps are smaller than half of it. */
const LEAST_CLIMB = 0.05;

/** Invisible, as text recognition lays it over the picture of a page. */
const HIDDEN = 3;

/** Slanted and round clips count as the upright rectangle around them. */
function narrowed(clip: Rect | undefined, box: Rect | null | undefined, ctm: Matrix): Rect | undefined {
  if (!box?.every(Number.isFinite)) return clip;
  const [x1, y1, x2, y2] = boundingRect(cornersOf(box).map((corner) => transformPoint(ctm, corner)));
  const [left, bottom, right, top] = clip ?? [x1, y1, x2, y2];
  return [Math.max(x1, left), Math.max(y1, bottom), Math.min(x2, right), Math.min(y2, top)];
}

const within = ([x1, y1, x2, y2]: Rect, [x, y]: Point): Point => [
  Math.max(x1, Math.min(x, x2)),
  Math.max(y1, Math.min(y, y2)),
];

/** Some programs draw each bold letter twice, a little apart. */
const isStruckAgain = ({ text, start: [x, y], end }: DrawnGlyph, next: string, [nextX, nextY]: Point) =>
  text === next && Math.hypot(nextX - x, nextY - y) < 0.25 * Math.hypot(end[0] - x, end[1] - y);

/** Walks through the engine's drawing operations and gives every glyph that is not a blank, in drawing order. */
function drawnGlyphs(
  operators: readonly number[],
  operands: readonly unknown[],
  fontOf: (fontName: string) => EngineFont,
  withInk: boolean,
): DrawnGlyph[] {
  const glyphs: DrawnGlyph[] = [];
  const saved: TextState[] = [];
  let state: TextState = {
    ctm: IDENTITY_MATRIX,
    font: {},
    fontSize: 0,
    fontScale: 0.001,
    lineWidth: 1,
    charSpacing: 0,
    wordSpacing: 0,
    horizontalScale: 1,
    leading: 0,
    rise: 0,
    renderMode: 0,
  };
  let textMatrix = IDENTITY_MATRIX;
  let lineMatrix = IDENTITY_MATRIX;
  let isClipping = false;

  const moveLine = (x: number, y: number) => {
    lineMatrix = multiplyMatrix(translationMatrix(x, y), lineMatrix);
    textMatrix = lineMatrix;
  };
  const advance = (distance: number) => {
    textMatrix = multiplyMatrix(translationMatrix(distance * state.horizontalScale, 0), textMatrix);
  };
  const place = () => transformPoint(multiplyMatrix(textMatrix, state.ctm), [0, state.rise]);

  /** Outlined letters reach further by half the line, here by a whole one for its corners. */
  const inkOf = (glyph: EngineGlyph): readonly Point[] | undefined => {
    const { font, fontSize, horizontalScale, rise, renderMode, lineWidth } = state;
    const box = letterInk(font, glyph);
    if (!box || !fontSize) return undefined;
    const size: Matrix = [fontSize * horizontalScale, 0, 0, fontSize, 0, rise];
    const place = multiplyMatrix(size, multiplyMatrix(textMatrix, state.ctm));
    const isOutlined = renderMode % 4 === 1 || renderMode % 4 === 2;
    const line = isOutlined ? lineWidth / (Math.abs(fontSize) * Math.hypot(textMatrix[0], textMatrix[1]) || 1) : 0;
    return cornersOf(growRect(box, line)).map((corner) => transformPoint(place, corner));
  };

  const show = (shown: readonly (EngineGlyph | number)[]) => {
    for (const glyph of shown) {
      if (typeof glyph === 'number') {
        advance((-glyph / 1000) * state.fontSize);
        continue;
      }
      const start = place();
      const ink = withInk && (glyph.unicode.trim() || !glyph.unicode) ? inkOf(glyph) : undefined;
      advance(glyph.width * state.fontScale * state.fontSize);
      const isHidden = state.renderMode === HIDDEN;
      const last = glyphs.at(-1);
      const clip = withInk ? state.clip : undefined;
      if (last && isStruckAgain(last, glyph.unicode, start)) {
        // The engine reports one letter, and whoever hits it has to hit both.
        if (last.ink && ink) last.ink = [...last.ink, ...ink];
      } else if (glyph.unicode.trim()) glyphs.push({ text: glyph.unicode, start, end: place(), isHidden, ink, clip });
      else if (last && !glyph.unicode) {
        // A mark of the letter before it.
        if (last.ink && ink) last.ink = [...last.ink, ...ink];
      } else if (last) {
        last.blank ??= glyph.width * state.fontScale;
        if (isHidden) last.blankEnd ??= place();
      }
      advance(state.charSpacing + (glyph.isSpace ? state.wordSpacing : 0));
    }
  };
  const setFont = ([name, size]: FontChoice) => {
    state.fontSize = size;
    state.font = fontOf(name);
    state.fontScale = state.font.fontMatrix?.[0] ?? 0.001;
  };

  operators.forEach((operator, index) => {
    // Nearly all of them take numbers; the others say what they take.
    const args = operands[index] as number[];
    const operand: unknown = args?.[0];
    switch (operator) {
      case OPS.save:
        saved.push({ ...state });
        break;
      case OPS.restore:
      case OPS.paintFormXObjectEnd:
        state = saved.pop() ?? state;
        break;
      case OPS.paintFormXObjectBegin:
        saved.push({ ...state });
        if (operand) state.ctm = multiplyMatrix(operand as Matrix, state.ctm);
        state.clip = narrowed(state.clip, (args as unknown[])[1] as Rect | null, state.ctm);
        break;
      case OPS.clip:
      case OPS.eoClip:
        isClipping = true;
        break;
      case OPS.constructPath:
        if (isClipping) state.clip = narrowed(state.clip, (args as unknown[])[2] as Rect | undefined, state.ctm);
        isClipping = false;
        break;
      case OPS.transform:
        state.ctm = multiplyMatrix(args as unknown as Matrix, state.ctm);
        break;
      case OPS.beginText:
        textMatrix = lineMatrix = IDENTITY_MATRIX;
        break;
      case OPS.setFont:
        setFont(args as unknown as FontChoice);
        break;
      case OPS.setGState:
        for (const [key, value] of operand as [string, unknown][]) if (key === 'Font') setFont(value as FontChoice);
        break;
      case OPS.setLineWidth:
        state.lineWidth = args[0];
        break;
      case OPS.setCharSpacing:
        state.charSpacing = args[0];
        break;
      case OPS.setWordSpacing:
        state.wordSpacing = args[0];
        break;
      case OPS.setHScale:
        state.horizontalScale = args[0] / 100;
        break;
      case OPS.setLeading:
        state.leading = args[0];
        break;
      case OPS.setTextRenderingMode:
        state.renderMode = args[0];
        break;
      case OPS.setTextRise:
        state.rise = args[0];
        break;
      case OPS.moveText:
        moveLine(args[0], args[1]);
        break;
      case OPS.setLeadingMoveText:
        state.leading = -args[1];
        moveLine(args[0], args[1]);
        break;
      case OPS.setTextMatrix:
        lineMatrix = textMatrix = operand as Matrix;
        break;
      case OPS.nextLine:
        moveLine(0, -state.leading);
        break;
      case OPS.showText:
        show(operand as (EngineGlyph | number)[]);
        break;
    }
  });
  return glyphs;
}

/**
 * Finds the glyphs of every item; both come in the order in which they are drawn. Only letters from a substitute font stand
 * among the items of their line, but are drawn behind it.
 */
function addLetterStops(items: readonly PageTextItem[], glyphs: readonly DrawnGlyph[]): PageTextItem[] {
  let next = 0;
  return items.map((item) => {
    if (!item.str.trim() || item.dir === 'rtl' || !item.width) return item;
    const reach = 0.05 * (Math.hypot(item.transform[2], item.transform[3]) || item.height);
    const isStart = ({ start: [x, y] }: DrawnGlyph) =>
      Math.abs(x - item.transform[4]) <= reach && Math.abs(y - item.transform[5]) <= reach;
    for (let tried = 0; tried < glyphs.length; tried++) {
      const first = (next + tried) % glyphs.length;
      if (!isStart(glyphs[first])) continue;
      const found = stopsFrom(item, glyphs, first);
      if (!found) continue;
      next = found.next;
      const { stops, ends, wordReach, letterRises, letterInk } = found;
      const endBlank = glyphs[next - 1].blank;
      return { ...item, letterStops: stops, letterEnds: ends, wordReach, letterRises, letterInk, endBlank };
    }
    return item;
  });
}

/** The stops of an item whose first letter is the glyph at `first`; null when the letters don't agree. */
function stopsFrom(
  item: PageTextItem,
  glyphs: readonly DrawnGlyph[],
  first: number,
):
  | (Pick<PageTextItem, 'wordReach' | 'letterRises' | 'letterInk'> &
      Record<'stops' | 'ends', number[]> & { next: number })
  | null {
  const [a, b, , , x, y] = item.transform;
  const scale = Math.hypot(a, b) || 1;
  const along = ([px, py]: readonly [number, number]) => ((px - x) * a + (py - y) * b) / scale;
  const share = (place: Point, clip?: Rect) => {
    const at = along(place);
    // What is cut off counts as if it stood where it is cut, which may be beside the whole item.
    const seen = clip ? along(within(clip, place)) : at;
    return Math.abs(seen - at) > 0.01 ? seen / item.width : Math.min(1, Math.max(0, at / item.width));
  };
  const above = ([px, py]: readonly [number, number]) => ((py - y) * a - (px - x) * b) / scale;
  const wordReach: number[] = [];
  const letterRises: number[] = [];
  const letterInk: (readonly Point[] | undefined)[] = [];
  const stops: number[] = [];
  const ends: number[] = [];
  let next = first;
  let end = 0;
  while (stops.length < item.str.length) {
    if (/\s/.test(item.str[stops.length])) {
      stops.push(end);
      ends.push(end);
      letterRises.push(letterRises.at(-1) ?? 0);
      continue;
    }
    const glyph = glyphs[next++];
    if (!glyph || !item.str.startsWith(glyph.text, stops.length)) return null;
    // Of one item, each letter may be cut off elsewhere: browsers clip the first one by itself.
    const { clip } = glyph;
    const start = share(glyph.start, clip);
    end = share(glyph.end, clip);
    if (glyph.blankEnd) wordReach[stops.length + glyph.text.length] = along(glyph.blankEnd) / item.width;
    // One glyph may stand for several characters, as in "ﬁ".
    for (let i = 0; i < glyph.text.length; i++) {
      stops.push(start + ((end - start) * i) / glyph.text.length);
      ends.push(start + ((end - start) * (i + 1)) / glyph.text.length);
      letterRises.push(above(glyph.start));
      letterInk[stops.length - 1] = clip ? glyph.ink?.map((corner) => within(clip, corner)) : glyph.ink;
    }
  }
  const found = {
    stops: [...stops, share([x + (a * item.width) / scale, y + (b * item.width) / scale], glyphs[next - 1].clip)],
    ends,
    next,
    ...(letterInk.some(Boolean) && { letterInk }),
  };
  if (glyphs[first].isHidden) return { ...found, wordReach, letterRises };
  const isClimbing = letterRises.some((rise) => Math.abs(rise) > LEAST_CLIMB * item.height);
  return isClimbing ? { ...found, letterRises } : found;
}
