/**
 * Sets text in the program's type: measures it, breaks it into lines and draws them. What the type lacks is drawn with the
 * device's fonts.
 */

import {
  beginText,
  endText,
  type PDFDocument,
  type PDFFont,
  PDFHexString,
  type PDFOperator,
  setFillingRgbColor,
  setFontAndSize,
  setTextMatrix,
  showText,
} from '@cantoo/pdf-lib';
import type { Rgb } from '../geometry/colors.ts';
import { ForeignText, foreignWidth } from './foreign-text.ts';
import { type DrawingArea, INK, line, resourceName, rounded } from './page-ink.ts';
import { type StyledText, sameStyle, USUAL_TAB_STEP } from './styled-text.ts';
import { Typeface } from './typeface.ts';

/** A piece of a line that is never broken unless it is wider than the line. */
export interface LayoutToken {
  /** Without the blank that follows it. */
  text: string;
  run: StyledText;
  width: number;
  /** The width of the blank that follows, else 0. */
  space: number;
  /** What the line may do after this token. */
  after: 'stay' | 'wrap' | 'end';
  /** The program's type lacks its letters. */
  foreign?: boolean;
}

const PAPER: Rgb = [1, 1, 1];
/** The slant that stands in for an italic: the tangent of 10 degrees. */
const SLANT = 0.1763;
/** Widths are sums of rounded numbers. */
export const TOLERANCE = 0.01;

const LOOKALIKES: [found: RegExp, instead: string][] = [
  [/[\u2010\u2011]/g, '-'],
  [/[\u2000-\u200a\u202f\u205f\u3000]/g, '\u00a0'],
  [/[\u25cf\u25aa\u25a0\u2023\u25e6]/g, '•'],
  // Marks without a look of their own: soft hyphens, joiners, directions, byte-order marks.
  [/[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2064\ufeff\ufffe\uffff]/g, ''],
];
const LOOSE_MARKS = /[\u0300-\u036f]/;
const UNUSUAL = /[\u00ad\u2000-\u206f\u2190-\uffff]/;

/** Text without control characters, line breaks as blanks. */
export function drawableText(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is removed
  let drawable = text.replace(/[\t\n\r\u2028\u2029]+/g, ' ').replace(/[\u0000-\u001f\u007f-\u009f]/g, '');
  // Some systems write "ü" as a "u" and its dots, which the type has only together.
  if (LOOSE_MARKS.test(drawable)) drawable = drawable.normalize('NFC');
  if (!UNUSUAL.test(drawable)) return drawable;
  for (const [found, instead] of LOOKALIKES) drawable = drawable.replace(found, instead);
  return drawable;
}

const USUAL = /^[ -~\u00a0-\u00ff]*$/;
const BREAK_SIGNS = /[-/_;,:>|&=]/;
const BREAK_INSIDE = /(?<=[\p{L}\d]{2}[-/_;,:>|&=])(?=[\p{L}]{2})/u;
const LONGEST_SHAPED = 60;
/** Signs; with less room behind it, a line to write on begins below. */
const SHORTEST_FILL = 6;
const SHAPABLE = /[\s\S]{1,60}/gu;
const MARK = /\p{M}/u;
const IDEOGRAPHIC = /^[\u2e80-\ud7ff\uf900-\ufaff\uff00-\uffef]|^[\ud840-\ud87f]/;

/** Of the width of the text. */
const LONGEST_STUB = 0.25;

/** What a line to write on is too long by, as its file has narrower underscores. It would be one more line to fill in. */
const isStub = (head: LayoutToken | undefined, tail: LayoutToken | null, maxWidth: number) =>
  !!head && !!tail && /_$/.test(head.text) && /^_+$/.test(tail.text) && tail.width < LONGEST_STUB * maxWidth;

export class Typesetter {
  readonly doc: PDFDocument;
  readonly regular: Typeface;
  readonly bold: Typeface;
  /** The one that is drawn on. */
  page!: DrawingArea;
  private readonly foreign: ForeignText;

  constructor(doc: PDFDocument, regular: PDFFont, bold: PDFFont) {
    this.doc = doc;
    this.regular = new Typeface(regular);
    this.bold = new Typeface(bold);
    this.foreign = new ForeignText(doc);
  }

  draw(...operators: PDFOperator[]): void {
    this.page.pushOperators(...operators);
  }

  font(run: StyledText): Typeface {
    return run.bold ? this.bold : this.regular;
  }

  private measure(text: string, run: StyledText, size: number, foreign?: boolean): number {
    const width = foreign ? foreignWidth(text, !!run.bold) : undefined;
    return (width ?? this.font(run).width(text)) * size;
  }

  /** Splits off what the program's type can't show; ideographs one by one, since lines may break between them. */
  private parts(text: string): { text: string; foreign?: boolean }[] {
    if (USUAL.test(text)) return [{ text }];
    const parts: { text: string; foreign?: boolean }[] = [];
    for (const character of text) {
      const foreign = !this.regular.has(character);
      const last = parts.at(-1);
      if (last && !last.foreign && foreign && MARK.test(character)) {
        // A mark without its letter would stand on an empty box.
        const letter = Array.from(last.text).at(-1)!;
        last.text = last.text.slice(0, -letter.length);
        if (!last.text) parts.pop();
        parts.push({ text: letter + character, foreign });
        continue;
      }
      if (last && !last.foreign === !foreign && !(foreign && IDEOGRAPHIC.test(character))) last.text += character;
      else parts.push({ text: character, ...(foreign && { foreign }) });
    }
    return parts;
  }

  tokens(runs: readonly StyledText[], size: number, forceBold = false): LayoutToken[] {
    const tokens: LayoutToken[] = [];
    for (const source of runs) {
      const run = forceBold && !source.bold ? { ...source, bold: true } : source;
      if (run.fillTo !== undefined) {
        tokens.push({ text: run.text, run, width: this.measure(run.text, run, size), space: 0, after: 'wrap' });
        continue;
      }
      const blank = this.font(run).width(' ') * size;
      if (run.tabStops) {
        tokens.push({ text: '', run, width: 0, space: blank, after: 'wrap' });
        continue;
      }
      for (const [index, textLine] of source.text.split(/[\u2028\n]/).entries()) {
        if (index > 0) {
          const last = tokens.at(-1);
          if (last && last.after !== 'end') last.after = 'end';
          else tokens.push({ text: '', run, width: 0, space: 0, after: 'end' });
        }
        const words = drawableText(textLine).split(' ');
        for (const [at, word] of words.entries()) {
          const space = at < words.length - 1 ? blank : 0;
          if (word || space) this.addWord(tokens, word, run, size, space);
        }
      }
    }
    return tokens;
  }

  /** A word may be broken after its hyphens, slashes and the like, and between ideographs. */
  private addWord(tokens: LayoutToken[], word: string, run: StyledText, size: number, space: number): void {
    const pieces = BREAK_SIGNS.test(word) ? word.split(BREAK_INSIDE) : [word];
    for (const [index, piece] of pieces.entries()) {
      // Shaping takes longer the longer the text is, and no line holds that much.
      const shapable = piece.length > LONGEST_SHAPED ? (piece.match(SHAPABLE) ?? []) : [piece];
      for (const part of shapable.flatMap((text) => this.parts(text))) {
        tokens.push({
          ...part,
          run,
          width: this.measure(part.text, run, size, part.foreign),
          space: 0,
          after: part.foreign && IDEOGRAPHIC.test(part.text) ? 'wrap' : 'stay',
        });
      }
      if (index < pieces.length - 1) tokens.at(-1)!.after = 'wrap';
    }
    if (space) Object.assign(tokens.at(-1)!, { space, after: 'wrap' });
  }

  /** The longest beginning that fits, at least one character when `whole` line is free. */
  private cut(token: LayoutToken, room: number, size: number, free: boolean): [LayoutToken | null, LayoutToken | null] {
    const characters = Array.from(token.text);
    let width = 0;
    let count = 0;
    for (; count < characters.length; count++) {
      const next = this.measure(characters[count], token.run, size, token.foreign);
      if (width + next > room && !(free && count === 0)) break;
      width += next;
    }
    if (count === 0) return [null, token];
    if (count === characters.length) return [token, null];
    const rest = characters.slice(count).join('');
    return [
      { ...token, text: characters.slice(0, count).join(''), width, space: 0, after: 'wrap' },
      { ...token, text: rest, width: this.measure(rest, token.run, size, token.foreign) },
    ];
  }

  /** As long as there is room, and as long as the shortest where the text has come too far. */
  private filled(token: LayoutToken, used: number, maxWidth: number): LayoutToken {
    const end = Math.min(maxWidth, Math.max(token.run.fillTo!, used + SHORTEST_FILL * token.width));
    const count = Math.max(1, Math.floor((end - used) / token.width));
    return { ...token, text: token.text.repeat(count), width: count * token.width };
  }

  /** A tab at `at`, `used` points into its line, with the room to its stop. Beyond the line, it is a blank. */
  private tabbed(tokens: readonly LayoutToken[], at: number, used: number, maxWidth: number): LayoutToken {
    const token = tokens[at];
    const stop = token.run.tabStops?.find((one) => one.at > used + 1) ?? {
      at: (Math.floor(used / USUAL_TAB_STEP + TOLERANCE) + 1) * USUAL_TAB_STEP,
    };
    const { shareBefore = 0 } = stop;
    if (stop.at > maxWidth && !shareBefore) return token;
    let moved = 0;
    for (let next = at + 1; shareBefore > 0 && next < tokens.length; next++) {
      const { run, width, space, after } = tokens[next];
      if (run.tabStops || run.fillTo !== undefined) break;
      moved += width + space;
      if (after === 'end') break;
    }
    return { ...token, space: Math.max(token.space, Math.min(stop.at, maxWidth) - shareBefore * moved - used) };
  }

  /** Breaks tokens into lines. What belongs together, such as a word and its comma, stays on one line. */
  lines(tokens: readonly LayoutToken[], maxWidth: number, size: number): LayoutToken[][] {
    const lines: LayoutToken[][] = [];
    let current: LayoutToken[] = [];
    let used = 0;
    const endLine = () => {
      if (current.length > 0) lines.push(current);
      current = [];
      used = 0;
    };
    for (let start = 0; start < tokens.length; ) {
      let end = start;
      let width = tokens[start].width;
      while (tokens[end].after === 'stay' && end + 1 < tokens.length) width += tokens[++end].width;
      if (used + width > maxWidth + TOLERANCE) endLine();
      for (let at = start; at <= end; at++) {
        let token: LayoutToken | null = tokens[at];
        if (token.run.fillTo !== undefined) {
          if (used + SHORTEST_FILL * token.width > maxWidth) endLine();
          token = this.filled(token, used, maxWidth);
        }
        if (token.run.tabStops) token = this.tabbed(tokens, at, used, maxWidth);
        while (token && used + token.width > maxWidth + TOLERANCE) {
          const [head, tail] = this.cut(token, maxWidth - used, size, current.length === 0);
          const isLast: boolean = at === tokens.length - 1 || token.after === 'end';
          const rest: LayoutToken | null = isLast && isStub(head ?? current.at(-1), tail, maxWidth) ? null : tail;
          if (head) current.push(head);
          if (head && !rest) used += head.width + head.space;
          else endLine();
          token = rest;
        }
        if (!token) continue;
        current.push(token);
        used += token.width + token.space;
      }
      if (tokens[end].after === 'end') endLine();
      start = end + 1;
    }
    endLine();
    return lines;
  }

  /** One piece of text in one font, at its baseline. */
  show(codes: string, face: Typeface, size: number, x: number, y: number, color: Rgb, italic = false): void {
    if (!codes) return;
    this.draw(
      beginText(),
      setFillingRgbColor(...color),
      setFontAndSize(resourceName(this.page, 'Font', face.font.ref), rounded(size)),
      setTextMatrix(1, 0, italic ? SLANT : 0, 1, rounded(x), rounded(y)),
      showText(PDFHexString.of(codes)),
      endText(),
    );
  }

  /** Neighbours of one look in one go, blanks included, so that copied text has them. */
  showTokens(tokens: readonly LayoutToken[], x: number, baseline: number, size: number, ink: Rgb = INK.ink): number {
    let at = x;
    for (let start = 0; start < tokens.length; ) {
      const { run, foreign } = tokens[start];
      let end = start + 1;
      while (end < tokens.length && tokens[end].foreign === foreign && sameStyle(tokens[end].run, run)) end++;
      const group = tokens.slice(start, end);
      const color = run.unseen ? PAPER : run.link ? INK.link : ink;
      const width = group.reduce((sum, token) => sum + token.width + token.space, 0);
      const text = group.map((token) => token.text + (token.space ? ' ' : '')).join('');
      const spot = { x: at, y: baseline, width: width - group.at(-1)!.space, size, bold: !!run.bold, color };
      if (!foreign || !this.foreign.draw(this.page, text.trimEnd(), spot)) {
        const face = this.font(run);
        const codes = group.map((token) => face.encode(token.text) + (token.space ? face.encode(' ') : '')).join('');
        this.show(codes, face, size, at, baseline, color, run.italic);
      }
      const heights = [...(run.link || run.underline ? [-1.5] : []), ...(run.strike ? [0.28 * size] : [])];
      for (const height of heights) {
        let left = at;
        for (const token of group) {
          const y = baseline + height;
          if (token.text) this.draw(...line([left, y], [left + token.width, y], 0.6, color));
          left += token.width + token.space;
        }
      }
      at += width;
      start = end;
    }
    return at;
  }
}

/** Without the blank at its end. */
export function lineWidth(tokens: readonly LayoutToken[]): number {
  return tokens.reduce((sum, token) => sum + token.width + token.space, 0) - (tokens.at(-1)?.space ?? 0);
}

/** How far a line begins from the left edge of its room. */
export function gapBefore(tokens: readonly LayoutToken[], align: 'left' | 'center' | 'right', width: number): number {
  if (align === 'left') return 0;
  const used = lineWidth(tokens);
  return align === 'center' ? (width - used) / 2 : width - used;
}
