/**
 * Text in which words differ in their look, or whose lines are justified, in the fonts that the page has: a bold word
 * takes the page's bold font. Only what no font of the page can show is written in the program's fonts.
 */

import type { PDFDocument, PDFFont, PDFPage } from '@cantoo/pdf-lib';
import { formatPdfNumber } from '../../pdf/content/content-write.ts';
import { fillOperator, type TextRun } from '../../pdf/content/text-runs.ts';
import type { FontInfo } from '../../pdf/fonts/font-info.ts';
import { canEncode, embedStandardFont, type FontStyle, standardFontStyle } from '../../pdf/fonts/standard-fonts.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { fontKey } from '../rich-text/draw-rich-text.ts';
import { type RichRun, runFont, runSize, type TextStyle } from '../rich-text/rich-runs.ts';
import type { ParagraphFrame } from './paragraph-frame.ts';
import { encodeInRun, measureInRun, textBlockInRunFont, unitOfRun } from './run-text-block.ts';
import { TextEditError } from './run-tools.ts';

/** A font for new text. Old text isn't given up for boxes and question marks. */
export async function fontFor(document: PDFDocument, style: FontStyle, text: string): Promise<PDFFont> {
  const font = await embedStandardFont(document, style, text);
  const missing = Array.from(text).find((character) => character.trim() && !canEncode(font, character));
  if (missing) throw new TextEditError(`Das Zeichen „${missing}“ fehlt in den Schriften des Programms.`);
  return font;
}

/** A stretch of the text in one look. */
interface Piece {
  look: RichRun;
  /** Font, size and colour to write with. */
  run: TextRun;
  /** Above the baseline, in points. */
  rise: number;
}

/** Blanks, a word or a part of one. */
interface Token {
  piece: Piece;
  text: string;
  width: number;
}

interface Line {
  tokens: Token[];
  /** A paragraph ends here. */
  end: boolean;
}

export interface PageFonts {
  page: PDFPage;
  /** What the text begins with. */
  base: TextRun;
  /** What the old text was written with: it may hold letters that no other font has. */
  old: readonly TextRun[];
  /** Where to look for other fonts. */
  runs: readonly TextRun[];
}

/** The operators that write the text into the frame. */
export async function textInPageFonts(
  document: PDFDocument,
  fonts: PageFonts,
  runs: readonly RichRun[],
  style: TextStyle,
  frame: ParagraphFrame,
): Promise<string> {
  const pieces: Piece[] = [];
  for (const run of runs) pieces.push(...(await piecesOf(document, fonts, run, style)));
  const drawn: DrawnLine = { behind: [], text: [], above: [] };
  const lines = breakLines(pieces, frame, fonts.base);
  lines.forEach((line, index) => {
    const width = widthOf(line.tokens);
    const blanks = line.tokens.reduce((count, { text }) => count + (text.trim() ? 0 : text.length), 0);
    const slack = frame.width - frame.indentOf(index) - width;
    // Only a small change goes into the blanks of a line that others don't set the measure for.
    const isLast = frame.isOneLine || line.end;
    const isFull =
      (frame.isOneLine || (frame.endsAtEdge && index === lines.length - 1)) &&
      Math.abs(slack) < MOST_CHANGE * frame.width;
    const isStretched = !isLast || isFull;
    const stretch = frame.align === 'justify' && blanks > 0 && isStretched ? slack / blanks : 0;
    drawLine(drawn, line.tokens, frame.lineStart(index, width), stretch, fonts.base.dir);
  });
  return [...drawn.behind, ...drawn.text, ...drawn.above].join('\n');
}

const MOST_CHANGE = 0.2;

/** Operators in the order in which they cover each other. */
interface DrawnLine {
  behind: string[];
  text: string[];
  above: string[];
}

/** A run, cut where the page's font lacks a letter: only these words leave it. */
async function piecesOf(document: PDFDocument, fonts: PageFonts, run: RichRun, style: TextStyle): Promise<Piece[]> {
  const wanted = runFont(run, style);
  const own = findFont(fonts, wanted);
  const stretches: { text: string; isOwn: boolean }[] = [];
  for (const text of run.text.match(/\S+|\s+/g) ?? []) {
    const last = stretches.at(-1);
    const isOwn = text.trim()
      ? own !== undefined && encodeInRun(own, text) !== null
      : (last?.isOwn ?? own !== undefined);
    if (last?.isOwn === isOwn) last.text += text;
    else stretches.push({ text, isOwn });
  }
  const pieces: Piece[] = [];
  for (const { text, isOwn } of stretches) {
    const font = own && isOwn ? own : await otherFont(document, fonts, wanted, text);
    pieces.push(pieceIn(font, fonts.base, { ...run, text }, style));
  }
  return pieces;
}

/** A font of the program, or failing that one of the old text. */
async function otherFont(document: PDFDocument, fonts: PageFonts, style: FontStyle, text: string): Promise<TextRun> {
  try {
    return await programFont(document, fonts, style, text);
  } catch (error) {
    const old = fonts.old.find((run) => run.userSize > 0 && encodeInRun(run, text) !== null);
    if (!old || !(error instanceof TextEditError)) throw error;
    return old;
  }
}

function pieceIn(found: TextRun, base: TextRun, look: RichRun, style: TextStyle): Piece {
  const full = runSize(look, style);
  const size = look.script && look.size === undefined ? 0.65 * full : full;
  const isOtherColor = look.color?.some((channel, index) => Math.abs(channel - style.color[index]) > 0.002);
  const run: TextRun = {
    ...found,
    fontSize: (found.fontSize * size) / found.userSize,
    userSize: size,
    charSpacing: found.font === base.font ? base.charSpacing : 0,
    wordSpacing: found.font === base.font ? base.wordSpacing : 0,
    states: base.states,
    renderMode: base.renderMode,
    fill: isOtherColor ? { space: 'rgb', values: look.color! } : base.fill,
  };
  const around = Math.max(full, style.size);
  return { look, run, rise: look.script === 'super' ? 0.35 * around : look.script === 'sub' ? -0.15 * around : 0 };
}

/** The family's name: "ABCDEF+Arial-BoldMT" and "ArialMT" are one. */
function familyName({ info }: TextRun): string {
  const name = info?.baseFont.replace(/^[A-Z]{6}\+/, '') ?? '';
  return name.replace(/[-,].*$/, '').replace(/(PS)?(MT)?$/, '');
}

/** The text's own font, or its sister that the page uses too. */
function findFont({ base, old, runs }: PageFonts, { family, bold, italic }: FontStyle): TextRun | undefined {
  const own = standardFontStyle(base.info).family;
  return [base, ...old, ...runs].find((run) => {
    const style = standardFontStyle(run.info);
    const isMeant = style.family === family && style.bold === bold && style.italic === italic;
    const isAlong = run.dir[0] * base.dir[0] + run.dir[1] * base.dir[1] > 0.999;
    return isMeant && isAlong && run.userSize > 0 && (family !== own || familyName(run) === familyName(base));
  });
}

/** A font of the program in the form of a run, as if the page had written with it before. */
async function programFont(
  document: PDFDocument,
  { page, base }: PageFonts,
  style: FontStyle,
  text: string,
): Promise<TextRun> {
  const font = await fontFor(document, style, text);
  const widths = new Map<number, number>();
  const encode = (letters: string) =>
    Uint8Array.from(
      Array.from(letters).flatMap((letter) => {
        const bytes = [...font.encodeText(letter).asBytes()];
        widths.set(
          bytes.reduce((code, byte) => code * 256 + byte, 0),
          font.widthOfTextAtSize(letter, 1000),
        );
        return bytes;
      }),
    );
  const info: FontInfo = {
    ...style,
    serif: style.family === 'serif',
    monospace: style.family === 'mono',
    twoByte: encode('x').length > 1,
    measurable: true,
    width: (code) => widths.get(code) ?? 0,
    encode,
    decode: () => undefined,
    baseFont: font.name,
  };
  const [ux, uy] = base.dir;
  return {
    ...base,
    font: fontKey(page, font).decodeText(),
    info,
    fontSize: 1,
    userSize: 1,
    horizontalScale: 1,
    rise: 0,
    matrix: [ux, uy, -uy, ux, ...base.origin],
  };
}

const widthOf = (tokens: readonly Token[]) => tokens.reduce((total, { width }) => total + width, 0);
const measure = (run: TextRun, text: string) => measureInRun(run, encodeInRun(run, text) ?? []);

/** Fits what a justified line had pressed together. */
const JUSTIFIED_ROOM = 1.003;

function breakLines(pieces: readonly Piece[], frame: ParagraphFrame, base: TextRun): Line[] {
  const room =
    frame.align === 'justify' && !frame.isOneLine
      ? frame.width * JUSTIFIED_ROOM
      : frame.room((line) => measure(base, line)) + 0.01;
  let line: Line = { tokens: [], end: false };
  const lines = [line];
  let word: Token[] = [];
  const startLine = (end: boolean) => {
    while (line.tokens.length > 0 && !line.tokens.at(-1)!.text.trim()) line.tokens.pop();
    line.end = end;
    line = { tokens: [], end: false };
    lines.push(line);
  };
  const endWord = () => {
    const used = widthOf(line.tokens);
    if (used > 0 && frame.indentOf(lines.length - 1) + used + widthOf(word) > room) startLine(false);
    line.tokens.push(...word);
    word = [];
  };
  for (const piece of pieces) {
    for (const found of piece.look.text.match(/\n|[^\S\n]+|\S+/g) ?? []) {
      const text = found.trim() || found === '\n' ? found : ' '.repeat(found.length);
      if (found.trim()) word.push({ piece, text, width: measure(piece.run, text) });
      else {
        endWord();
        if (found === '\n') startLine(true);
        else if (line.tokens.length > 0) line.tokens.push({ piece, text, width: measure(piece.run, text) });
      }
    }
  }
  endWord();
  startLine(true);
  return lines.slice(0, -1);
}

/** One block of operators for each look, in reading order. */
function drawLine(drawn: DrawnLine, tokens: readonly Token[], [x, y]: Point, stretch: number, [ux, uy]: Point): void {
  const at = (along: number, up: number): Point => [x + ux * along - uy * up, y + uy * along + ux * up];
  const bar = (from: number, to: number, low: number, high: number, color: string) => {
    const corners = [at(from, low), at(to, low), at(to, high), at(from, high)];
    const path = corners.map((corner, index) => `${corner.map(formatPdfNumber).join(' ')} ${index > 0 ? 'l' : 'm'}`);
    return `q ${color} ${path.join(' ')} h f Q`;
  };
  let along = 0;
  for (let first = 0, end = 0; first < tokens.length; first = end) {
    const { piece } = tokens[first];
    const { run, rise, look } = piece;
    const start = along;
    const shown: (Uint8Array | number)[] = [];
    for (; tokens[end]?.piece === piece; end++) {
      const { text, width } = tokens[end];
      const extra = text.trim() ? 0 : stretch * text.length;
      shown.push(...(encodeInRun(run, text) ?? []));
      if (extra) shown.push((-extra * 1000) / unitOfRun(run));
      along += width + extra;
    }
    const [px, py] = at(start, rise);
    drawn.text.push(textBlockInRunFont(run, [{ shown, dx: px - run.origin[0], dy: py - run.origin[1] }]));
    const size = run.userSize;
    const thick = Math.max(0.5, size / 16) / 2;
    const line = (up: number) => bar(start, along, rise + up - thick, rise + up + thick, fillOperator(run));
    if (look.highlight) {
      const fill = fillOperator({ fill: { space: 'rgb', values: look.highlight } });
      drawn.behind.push(bar(start, along, rise - 0.22 * size, rise + 0.9 * size, fill));
    }
    if (look.underline) drawn.above.push(line(-0.12 * size));
    if (look.strike) drawn.above.push(line(0.3 * size));
  }
}
