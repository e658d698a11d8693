/** A page as MuPDF draws it: its glyphs, its pictures and its pixels. Points from the upper left corner as shown. */

import { decodeLatin1 } from '../../src/formats/bytes.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../../src/pdf/geometry/matrix.ts';
import { boundingRect, type Rect } from '../../src/pdf/geometry/rect.ts';
import { runJudge } from './judge.ts';

export interface DrawnGlyph {
  text: string;
  /** Its number or name in the font. */
  glyph: string;
  /** Font, height, colour and opacity, as one text. */
  look: string;
  origin: Point;
  /** Around a small letter. */
  body: Rect;
}

export interface DrawnPage {
  /** Those that can be seen, without blanks. */
  glyphs: DrawnGlyph[];
  /**
   * `pixels` is only the size as text, such as "640×480", so two different pictures of one size
   * compare equal here.
   */
  pictures: { pixels: string; matrix: Matrix }[];
  /** Gray values, row by row. */
  pixels: Uint8Array;
  width: number;
  /** Pixels per point. */
  scale: number;
}

const ENTITIES: Record<string, string> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" };

/**
 * Turns `unicode="&lt;"` into "<" and a hexadecimal reference such as `&#x41;` into "A".
 */
function attributesOf(tag: string): Record<string, string> {
  const unescaped = (value: string) =>
    value.replace(/&(#x)?(\w+);/g, (_, isHex, name) =>
      isHex ? String.fromCodePoint(Number.parseInt(name, 16)) : ENTITIES[name],
    );
  return Object.fromEntries([...tag.matchAll(/(\w+)="([^"]*)"/g)].map(([, key, value]) => [key, unescaped(value)]));
}

const numbersOf = (text: string) => text.split(' ').map(Number) as unknown as Matrix;

/**
 * Walks the trace from top to bottom. Each glyph takes its font and size from the last span and
 * its colour, alpha and transform from the last text element, so the order of the matches matters.
 */
function readTrace(trace: string): Pick<DrawnPage, 'glyphs' | 'pictures'> {
  const page: Pick<DrawnPage, 'glyphs' | 'pictures'> = { glyphs: [], pictures: [] };
  // Undefined while the text can't be seen (`ignore_text`, or alpha 0); the glyphs that follow are
  // then dropped.
  let paint: Record<string, string> | undefined;
  let span: Record<string, string> = {};
  for (const [tag, name] of trace.matchAll(/<(\w+_text|span|g|fill_image\w*) [^\n]*/g)) {
    const values = attributesOf(tag);
    if (name.startsWith('fill_image')) {
      page.pictures.push({ pixels: `${values.width}×${values.height}`, matrix: numbersOf(values.transform) });
    } else if (name === 'span') span = values;
    else if (name !== 'g') paint = name !== 'ignore_text' && values.alpha !== '0' ? values : undefined;
    else if (paint && values.unicode?.trim()) {
      const [a, b, c, d] = numbersOf(span.trm);
      // First the glyph's own size and place, then the page's transform. With trm "12 0 0 12", x
      // 72, y 700 and transform "1 0 0 -1 0 792" this gives [12, 0, 0, -12, 72, 92]: a height of
      // 12.0 and the origin (72, 92).
      const matrix = multiplyMatrix([a, b, c, d, Number(values.x), Number(values.y)], numbersOf(paint.transform));
      const look = [span.font, Math.hypot(matrix[2], matrix[3]).toFixed(1), paint.color, paint.alpha].join(' ');
      // In units of the font size. A glyph without an advance still gets a width, so its body is
      // never a mere line.
      const corners: Point[] = [
        [0, 0],
        [Number(values.adv) || 0.4, 0.45],
      ];
      const body = boundingRect(corners.map((corner) => transformPoint(matrix, corner)));
      page.glyphs.push({ text: values.unicode, glyph: values.glyph, look, origin: [matrix[4], matrix[5]], body });
    }
  }
  return page;
}

const LONGEST_SIDE = '1600';

export async function drawnPage(bytes: Uint8Array, pageNumber: number): Promise<DrawnPage> {
  const files = { 'a.pdf': bytes };
  const picture = ['draw', '-q', '-N', '-r', '144', '-w', LONGEST_SIDE, '-h', LONGEST_SIDE, '-o', 'a.pgm'];
  // Each run has a folder of its own, so both can use the same file name at once.
  const [traced, drawn] = await Promise.all([
    runJudge('mutool', ['trace', 'a.pdf', `${pageNumber}`], files),
    runJudge('mutool', [...picture, 'a.pdf', `${pageNumber}`], files),
  ]);
  const file = drawn.files['a.pgm'];
  // Exactly one blank after 255 belongs to the header; matching more could swallow pixels whose
  // value looks like white space.
  const header = file && /^P5\s(\d+)\s\d+\s255\s/.exec(decodeLatin1(file.subarray(0, 40)));
  const box = /mediabox="([^"]*)"/.exec(traced.stdout);
  // A failing exit status doesn't reject `runJudge`, so failure shows only in what is missing
  // here.
  if (!header || !box) throw new Error(`mutool can't draw the page: ${drawn.stderr.slice(0, 200)}`);
  const [left, , right] = numbersOf(box[1]);
  const width = Number(header[1]);
  // The scale is measured, because the limit on the sides can push it below the 2 pixels per point
  // of 144 dpi.
  return { ...readTrace(traced.stdout), pixels: file.subarray(header[0].length), width, scale: width / (right - left) };
}

export const isInRect = ([x1, y1, x2, y2]: Rect, [x, y]: Point) => x >= x1 && x <= x2 && y >= y1 && y <= y2;

/** Pixels that clearly differ outside all of the rectangles. */
export function changesBeside(before: DrawnPage, after: DrawnPage, rects: readonly Rect[]): number {
  // Pages of different size can't be compared pixel by pixel, so every pixel counts as changed.
  if (before.pixels.length !== after.pixels.length) return before.pixels.length;
  const { width, scale } = before;
  return before.pixels.reduce((count, gray, index) => {
    if (Math.abs(gray - after.pixels[index]) < 64) return count;
    // With width 1200 and scale 2, index 2405 is column 5 of row 2, hence the point (2.5, 1).
    const point: Point = [(index % width) / scale, Math.floor(index / width) / scale];
    return rects.some((rect) => isInRect(rect, point)) ? count : count + 1;
  }, 0);
}

/** The difference between the lightest and the darkest pixel in the rectangle. */
export function contrastIn({ pixels, width, scale }: DrawnPage, rect: Rect): number {
  const [x1, y1, x2, y2] = rect.map((value) => Math.max(0, Math.round(value * scale)));
  // Starts reversed, so that the first pixel sets both; without any pixel the result is clamped to
  // 0.
  let [darkest, lightest] = [255, 0];
  for (let y = y1; y <= y2; y++) {
    // The end is exclusive, hence the + 1; the limit at `width` keeps a row from running into the
    // next.
    for (const gray of pixels.subarray(y * width + x1, y * width + Math.min(width, x2 + 1))) {
      [darkest, lightest] = [Math.min(darkest, gray), Math.max(lightest, gray)];
    }
  }
  return Math.max(0, lightest - darkest);
}
