/**
 * New letters for a font whose glyphs the file draws itself. They are drawn into that very font: readers of the text
 * compare fonts and their sizes, and take a figure from another one for a word of its own, "27" for "2" and "7".
 */

import { type PDFDict, type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { formatPdfNumber } from '../content/content-write.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import type { Point } from '../geometry/matrix.ts';
import { type Box, boundingBox } from '../geometry/rect.ts';
import { dictAt, entryAt, numberArray, numberAt, pdfName, readNumberArray } from '../objects/dict-entries.ts';
import { fontDifferences } from './font-info.ts';
import type { GlyphPath } from './letter-paths.ts';
import { readCodeTexts } from './to-unicode.ts';

export interface TaughtLetter {
  character: string;
  path: GlyphPath;
  /** From the path to the text that the font's letters stand in. */
  scale: readonly [across: number, up: number];
  /** In thousandths of the text's size; the letter stands in the middle. */
  width: number;
  /** How much of it the letter takes by itself. */
  taken: number;
}

const LAST_CODE = 255;

const taught = new WeakMap<PDFDict, Map<string, number>>();

/** The code that now shows the letter; `undefined` where the font has no room for it or is of an unusual kind. */
export function teachLetter(document: PDFDocument, font: PDFDict, letter: TaughtLetter): number | undefined {
  const known = taught.get(font) ?? new Map<string, number>();
  taught.set(font, known);
  const key = [letter.character, ...letter.scale, letter.width].join(' ');
  const code = known.get(key) ?? addLetter(document, font, letter);
  if (code !== undefined) known.set(key, code);
  return code;
}

function addLetter(document: PDFDocument, font: PDFDict, letter: TaughtLetter): number | undefined {
  const { character, path, scale, width, taken } = letter;
  const { context } = document;
  const matrix = numberArray(entryAt(font, 'FontMatrix'), 6);
  const widths = readNumberArray(entryAt(font, 'Widths'));
  const glyphs = dictAt(font, 'CharProcs');
  const encoding = dictAt(font, 'Encoding');
  const first = numberAt(font, 'FirstChar') ?? 0;
  if (!matrix?.[0] || !matrix[3] || matrix[1] || matrix[2] || !widths || !glyphs || !encoding) return undefined;

  const names = fontDifferences(font);
  const map = readMap(document, font);
  const texts = readCodeTexts(document, font);
  const isFree = (code: number) => !(widths[code - first] || texts?.has(code));
  const code = map ? freeCode(first + widths.length, isFree) : plainCode(character, names, isFree);
  if (code === undefined) return undefined;

  const name = map ? unusedName(glyphs, character) : `a${code}`;
  const start = (width - taken) / 2000;
  const place = ([x, y]: Point): Point => [
    (x * scale[0] + start - matrix[4]) / matrix[0],
    (y * scale[1] - matrix[5]) / matrix[3],
  ];
  const box = boundingBox(path.flatMap(({ points }) => points.map(place)));
  const advance = width / 1000 / matrix[0];
  const drawing = [
    ...[advance, 0, box.x1, box.y1, box.x2, box.y2].map(formatPdfNumber),
    'd1',
    ...path.flatMap(({ operator, points }) => [...points.flatMap(place).map(formatPdfNumber), operator]),
    'f',
  ].join(' ');
  glyphs.set(pdfName(name), context.register(context.flateStream(drawing)));

  const others = [...names].flatMap(([other, glyph]) => (other === code ? [] : [other, pdfName(glyph)]));
  const ownEncoding = encoding.clone();
  ownEncoding.set(pdfName('Differences'), context.obj([...others, code, pdfName(name)]));
  font.set(pdfName('Encoding'), ownEncoding);
  const [from, to] = [Math.min(first, code), Math.max(first + widths.length - 1, code)];
  const widthOf = (other: number) => (other === code ? advance : (widths[other - first] ?? 0));
  font.set(pdfName('Widths'), context.obj(Array.from({ length: to - from + 1 }, (_, index) => widthOf(from + index))));
  font.set(pdfName('FirstChar'), context.obj(from));
  font.set(pdfName('LastChar'), context.obj(to));
  if (map) font.set(pdfName('ToUnicode'), context.register(context.flateStream(withText(map, code, character))));
  growBounds(font, box);
  return code;
}

/** The font's map of characters, where a new one can be added to it. */
function readMap(document: PDFDocument, font: PDFDict): string | undefined {
  const stream = entryAt(font, 'ToUnicode');
  const bytes = stream instanceof PDFStream ? decodeStreamBytes(document, stream) : undefined;
  const map = bytes && decodeLatin1(bytes);
  return map?.includes('endcmap') ? map : undefined;
}

/** Behind those in use, since some readers judge a font's size by the first of its letters. */
function freeCode(end: number, isFree: (code: number) => boolean): number | undefined {
  if (end <= LAST_CODE) return end;
  const codes = Array.from({ length: LAST_CODE }, (_, index) => LAST_CODE - index);
  return codes.find(isFree);
}

/** Fonts of old typesetting programs have no map: their codes are those of the letters, and their names say the codes. */
function plainCode(character: string, names: ReadonlyMap<number, string>, isFree: (code: number) => boolean) {
  const code = character.charCodeAt(0);
  const areNumbered = [...names].every(([other, name]) => name === `a${other}` || name === '.notdef');
  return areNumbered && /^[!-~]$/.test(character) && isFree(code) ? code : undefined;
}

function unusedName(glyphs: PDFDict, character: string): string {
  const plain = `uni${character.codePointAt(0)!.toString(16).toUpperCase().padStart(4, '0')}`;
  let name = plain;
  for (let count = 2; glyphs.has(pdfName(name)); count++) name = `${plain}.${count}`;
  return name;
}

function withText(map: string, code: number, character: string): Uint8Array {
  const hex = (value: number, digits: number) => value.toString(16).toUpperCase().padStart(digits, '0');
  const units = Array.from({ length: character.length }, (_, index) => hex(character.charCodeAt(index), 4)).join('');
  const at = map.lastIndexOf('endcmap');
  return encodeLatin1(`${map.slice(0, at)}1 beginbfchar\n<${hex(code, 2)}> <${units}>\nendbfchar\n${map.slice(at)}`);
}

/** Readers may cut off what reaches beyond them. Some programs state them upside down. */
function growBounds(font: PDFDict, box: Box): void {
  const bounds = numberArray(entryAt(font, 'FontBBox'), 4);
  if (!bounds?.some(Boolean)) return;
  const [x1, y1, x2, y2] = bounds;
  const all = boundingBox([
    [x1, y1],
    [x2, y2],
    [box.x1, box.y1],
    [box.x2, box.y2],
  ]);
  const heights = y1 > y2 ? [all.y2, all.y1] : [all.y1, all.y2];
  font.set(pdfName('FontBBox'), font.context.obj([all.x1, heights[0], all.x2, heights[1]]));
}
