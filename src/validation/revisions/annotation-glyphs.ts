/** The letters that an annotation's drawing puts on the page, for judging what they do to the text beneath. */

import { type PDFDict, type PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { inherited, inheritedNumber } from '../../forms/fields/form-fields.ts';
import { appearanceMatrix, appearanceStreamOf } from '../../pdf/annotations/annotation-look.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { type Glyph, isBlankGlyph, isInvisible, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { findPlacedForms, matrixOf } from '../../pdf/content/placed-forms.ts';
import { type FillColor, interpretTextRuns } from '../../pdf/content/text-runs.ts';
import type { FontInfo } from '../../pdf/fonts/font-info.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, entryAt, numberArray } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { brightness, LEAST_CONTRAST, SMALLEST } from './entry-style.ts';

export interface PlacedGlyph {
  text: string;
  /** From the letter's own space, one size high, to the page. */
  matrix: Matrix;
  /** In the letter's own space. */
  width: number;
  fill: FillColor;
  /** Lies outside of what its drawing may paint on. */
  isCut?: boolean;
  /** Too small to be read, or as dark as what its drawing has painted beneath it. */
  isLost?: boolean;
}

const COLOR = /^(g|rg|k|cs|scn?)$/;
const MAX_DEPTH = 8;
/** Between a text box's edge and its text, in points. */
const PADDING = 2;
const USUAL_WIDTH = 0.5;
/** Of a digit, above its baseline. */
const MIDDLE = 0.35;

const contains = ([x1, y1, x2, y2]: Rect, [x, y]: Point) => x >= x1 && x <= x2 && y >= y1 && y <= y2;

export function placeGlyph({ matrix, width, text, code, run }: Glyph, onPage?: Matrix): PlacedGlyph {
  return {
    text: text ?? String.fromCharCode(code),
    matrix: onPage ? multiplyMatrix(matrix, onPage) : matrix,
    width: width / (Math.hypot(matrix[0], matrix[1]) || 1),
    fill: run.fill,
  };
}

const isSeen = (glyph: Glyph) => !isInvisible(glyph.run) && !isBlankGlyph(glyph);

/** On paper nobody sees such letters, only that the text beneath them is gone. */
export function isPale({ fill: { space, values } }: PlacedGlyph): boolean {
  return space === 'cmyk'
    ? values.every((value) => value < 0.1)
    : values.length > 0 && values.every((value) => value > 0.9);
}

const knownFonts = new WeakMap<PDFDict, FontInfo | null>();

/** Reads each font once: the fields of a form share theirs. Nobody changes a document that is judged. */
function fontsIn(doc: PDFDocument, resources: PDFDict | undefined): (name: string) => FontInfo | null {
  const read = pageFontResolver(doc, doc.getPage(0), resources);
  return (name) => {
    const font = dictAt(dictAt(resources, 'Font'), name);
    if (!font) return null;
    const known = knownFonts.get(font);
    if (known !== undefined) return known;
    const info = read(name);
    knownFonts.set(font, info);
    return info;
  };
}

function glyphsOfForm(doc: PDFDocument, form: PDFRawStream, matrix: Matrix, depth = 0): PlacedGlyph[] {
  const content = decodeStreamBytes(doc, form) ?? new Uint8Array();
  const ops = parseContentOps(content);
  const resources = dictAt(form.dict, 'Resources') ?? dictAt(dictAt(doc.catalog, 'AcroForm'), 'DR');
  const runs = interpretTextRuns(ops, fontsIn(doc, resources));
  const inner = depth < MAX_DEPTH ? findPlacedForms(resources, ops, matrix) : [];
  const { shapes, settings } = readPageScene(ops);
  const box = numberArray(entryAt(form.dict, 'BBox'), 4);
  const centreOf = (glyph: Glyph) => {
    const { matrix: own, width } = placeGlyph(glyph);
    return transformPoint(own, [width / 2, MIDDLE]);
  };
  const isCovered = (glyph: Glyph) => {
    const later = shapes.filter(({ filled, first }) => filled && first > glyph.run.index);
    return later.some(({ points }) => contains(boundingRect(points), centreOf(glyph)));
  };
  const isLost = (glyph: Glyph, { matrix: [, , c, d] }: PlacedGlyph) => {
    const ground = shapes.findLast(
      ({ filled, first, points }) =>
        filled && first < glyph.run.index && contains(boundingRect(points), centreOf(glyph)),
    );
    const color = ground?.painting.findLast(({ operator }) => COLOR.test(operator));
    const { space, values } = glyph.run.fill;
    // Of other colour spaces the numbers don't tell how dark they are.
    const isPlain = color && /^(g|rg|k)$/.test(color.operator) && space !== 'other';
    const contrast = isPlain
      ? Math.abs(brightness(color.operands.map((part) => operandNumber(part))) - brightness(values))
      : 1;
    return contrast < LEAST_CONTRAST || Math.hypot(c, d) < SMALLEST;
  };
  const isCut = (glyph: Glyph) =>
    [box && normalizeRect(box), settings.get(glyph.run.index)?.clip].some(
      (frame) => frame && !contains(frame, centreOf(glyph)),
    );
  return [
    ...pageGlyphs({ content, ops, runs })
      .filter((glyph) => isSeen(glyph) && !isCovered(glyph))
      .map((glyph) => {
        const placed = placeGlyph(glyph, matrix);
        return { ...placed, isCut: isCut(glyph), isLost: isLost(glyph, placed) };
      }),
    ...inner.flatMap((placed) => glyphsOfForm(doc, placed.form, placed.matrix, depth + 1)),
  ];
}

/** Readers write the text of a box or a field without a drawing themselves: from the upper left corner on, or in the middle. */
function plainGlyphs(annotation: PDFDict, isField: boolean): PlacedGlyph[] {
  const rect = numberArray(entryAt(annotation, 'Rect'), 4);
  const text = decodePdfText(isField ? inherited(annotation, 'V') : entryAt(annotation, 'Contents')) ?? '';
  const style = decodePdfText(isField ? inherited(annotation, 'DA') : entryAt(annotation, 'DA')) ?? '';
  if (!rect) return [];
  const [left, bottom, right, top] = normalizeRect(rect);
  const size = Number(/([\d.]+)\s+Tf/.exec(style)?.[1]) || (isField ? Math.min(12, 0.7 * (top - bottom)) : 12);
  const isOneLine = isField && top - bottom < 2.5 * size;
  const firstLine = isOneLine ? (top + bottom) / 2 - MIDDLE * size : top - PADDING - size * 0.9;
  const isOnRight = isField && inheritedNumber(annotation, 'Q') === 2;
  return text.split(/\r\n?|\n/).flatMap((line, row) =>
    [...line].flatMap((letter, index): PlacedGlyph[] => {
      const start = isOnRight ? right - PADDING - line.length * size * USUAL_WIDTH : left + PADDING;
      const matrix: Matrix = [size, 0, 0, size, start + index * size * USUAL_WIDTH, firstLine - size * row];
      return letter.trim() ? [{ text: letter, matrix, width: USUAL_WIDTH, fill: { space: 'gray', values: [0] } }] : [];
    }),
  );
}

export function annotationGlyphs(doc: PDFDocument, annotation: PDFDict, subtype: string): PlacedGlyph[] {
  const look = appearanceStreamOf(doc, annotation)?.stream;
  if (!(look instanceof PDFRawStream)) {
    return ['FreeText', 'Widget'].includes(subtype) ? plainGlyphs(annotation, subtype === 'Widget') : [];
  }
  const placed = appearanceMatrix(annotation, look);
  return placed ? glyphsOfForm(doc, look, multiplyMatrix(matrixOf(look.dict), placed)) : [];
}
