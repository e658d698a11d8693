/** Breaks styled text into lines. Places and colours are left to the drawing. */

import { type PDFFont, StandardFonts } from '@cantoo/pdf-lib';
import type { Rgb } from '../../pdf/geometry/colors.ts';

/** A stretch of text in one look, before it is broken. */
export interface TextPiece {
  text: string;
  font: PDFFont;
  /** After the reduction of raised and lowered text. */
  size: number;
  color: Rgb;
  underline: boolean;
  strike: boolean;
  highlight?: Rgb;
  /** Above the baseline, in points. */
  rise: number;
}

export interface PlacedPiece extends TextPiece {
  width: number;
}

export interface LaidOutLine {
  pieces: PlacedPiece[];
  /** Whether a paragraph ends here. */
  end: boolean;
}

const STANDARD_NAMES = new Set<string>(Object.values(StandardFonts));
const characterWidths = new WeakMap<PDFFont, Map<string, number>>();

/** As wide as it is drawn: the library counts the kerning of standard fonts, which no viewer applies. */
export function textWidth(font: PDFFont, text: string, size: number): number {
  if (!STANDARD_NAMES.has(font.name)) return font.widthOfTextAtSize(text, size);
  let widths = characterWidths.get(font);
  if (!widths) {
    widths = new Map();
    characterWidths.set(font, widths);
  }
  let total = 0;
  for (const character of text) {
    let width = widths.get(character);
    if (width === undefined) {
      width = font.widthOfTextAtSize(character, 1);
      widths.set(character, width);
    }
    total += width;
  }
  return total * size;
}

function samePieceStyle(a: TextPiece, b: TextPiece): boolean {
  return (
    a.font === b.font &&
    a.size === b.size &&
    a.underline === b.underline &&
    a.strike === b.strike &&
    a.rise === b.rise &&
    String(a.color) === String(b.color) &&
    String(a.highlight) === String(b.highlight)
  );
}

export function lineWidth(line: LaidOutLine): number {
  return line.pieces.reduce((total, { width }) => total + width, 0);
}

export function lineSpaceCount(line: LaidOutLine): number {
  return line.pieces.reduce((total, { text }) => total + text.split(' ').length - 1, 0);
}

/** Text that filled its line exactly must not break because of the last digit of a sum. */
const ROUNDING = 0.01;

/** A word stays together even when its look changes in the middle; one wider than the line overflows it. */
export function breakRunsIntoLines(pieces: readonly TextPiece[], width?: number): LaidOutLine[] {
  let line: LaidOutLine = { pieces: [], end: false };
  const lines = [line];
  let used = 0;
  let word: PlacedPiece[] = [];

  const startLine = (end: boolean) => {
    line.end = end;
    line = { pieces: [], end: false };
    lines.push(line);
    used = 0;
  };
  const add = (piece: PlacedPiece) => {
    const last = line.pieces.at(-1);
    if (last && samePieceStyle(last, piece)) {
      last.text += piece.text;
      last.width += piece.width;
    } else line.pieces.push(piece);
    used += piece.width;
  };
  const endWord = () => {
    const wordWidth = word.reduce((total, part) => total + part.width, 0);
    if (width && used > 0 && used + wordWidth > width + ROUNDING) startLine(false);
    word.forEach(add);
    word = [];
  };

  for (const piece of pieces) {
    for (const text of piece.text.match(/\n|[^\S\n]+|\S+/g) ?? []) {
      const part = { ...piece, text, width: textWidth(piece.font, text, piece.size) };
      if (text.trim()) {
        word.push(part);
        continue;
      }
      endWord();
      if (text === '\n') startLine(true);
      else if (used > 0) add(part);
    }
  }
  endWord();
  line.end = true;
  for (const { pieces } of lines) {
    const last = pieces.at(-1);
    if (!last) continue;
    last.text = last.text.trimEnd();
    last.width = textWidth(last.font, last.text, last.size);
  }
  return lines;
}
