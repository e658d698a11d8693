/**
 * Sets text on tagged pages: lines, page breaks, links. Every piece of content belongs to a node of the structure that a
 * screen reader follows; decoration is marked as such. `y` runs downwards from the top margin of the last page.
 */

import {
  beginText,
  endText,
  type PDFDocument,
  type PDFFont,
  PDFHexString,
  type PDFOperator,
  type PDFPage,
  type PDFRef,
  setFillingRgbColor,
  setFontAndSize,
  setTextMatrix,
  showText,
} from '@cantoo/pdf-lib';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { A4_SIZE } from '../../pdf/report-text.ts';
import type { FlowAlign, FlowRun } from '../flow-document.ts';
import { sameStyle } from '../flow-runs.ts';
import { FLOW_LINK_COLOR, FLOW_MARGIN, FLOW_TEXT_COLOR } from './flow-style.ts';
import { ForeignText, foreignWidth } from './foreign-text.ts';
import { beginArtifact, beginMarked, type Color, endMarked, line, resourceName, rounded } from './page-ink.ts';
import { type EmbedPicture, pictureEmbedder } from './picture-embedder.ts';
import { Typeface } from './typeface.ts';

type StructKid = StructNode | { mcid: number; page: number } | { annot: PDFRef; page: number };

/** An element of the structure while it is built. Pages count from 0. */
export interface StructNode {
  role: string;
  kids: StructKid[];
  alt?: string;
  /** What is read instead of the content. */
  actual?: string;
  /** The owner `O` and its keys; texts are names. */
  attrs?: Record<string, string | number | number[]>;
}

export function addNode(parent: StructNode, role: string, rest: Partial<StructNode> = {}): StructNode {
  const node = { role, kids: [], ...rest };
  parent.kids.push(node);
  return node;
}

/** A piece of a line that is never broken unless it is wider than the line. */
export interface LayoutToken {
  /** Without the blank that follows it. */
  text: string;
  run: FlowRun;
  width: number;
  /** The width of the blank that follows, else 0. */
  space: number;
  /** What the line may do after this token. */
  after: 'stay' | 'wrap' | 'end';
  /** The program's type lacks its letters. */
  foreign?: boolean;
}

/** Where text came to stand on one page. */
export interface TextSpan {
  page: number;
  top: number;
  bottom: number;
}

export interface TextOptions {
  x?: number;
  width?: number;
  leading?: number;
  bold?: boolean;
  align?: FlowAlign | 'left';
}

/** The slant that stands in for an italic: the tangent of 10 degrees. */
const SLANT = 0.1763;
/** Widths are sums of rounded numbers. */
const TOLERANCE = 0.01;

const LOOKALIKES: [found: RegExp, instead: string][] = [
  [/[\u2010\u2011]/g, '-'],
  [/[\u2000-\u200a\u202f\u205f\u3000]/g, '\u00a0'],
  [/[\u25cf\u25aa\u25a0\u2023\u25e6]/g, '•'],
  // Marks without a look of their own: soft hyphens, joiners, directions, byte-order marks.
  [/[\u00ad\u200b-\u200f\u202a-\u202e\u2060-\u2064\ufeff\ufffe\uffff]/g, ''],
];
const UNUSUAL = /[\u00ad\u2000-\u206f\u2190-\uffff]/;

/** Text without control characters, line breaks as blanks. */
export function drawableText(text: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: these are what is removed
  let drawable = text.replace(/[\t\n\r\u2028\u2029]+/g, ' ').replace(/[\u0000-\u001f\u007f-\u009f]/g, '');
  if (!UNUSUAL.test(drawable)) return drawable;
  for (const [found, instead] of LOOKALIKES) drawable = drawable.replace(found, instead);
  return drawable;
}

const USUAL = /^[ -~\u00a0-\u00ff]*$/;
const BREAK_SIGNS = /[-/_;,:>|&=]/;
const BREAK_INSIDE = /(?<=[\p{L}\d]{2}[-/_;,:>|&=])(?=[\p{L}]{2})/u;
const LONGEST_SHAPED = 60;
const SHAPABLE = /[\s\S]{1,60}/gu;
const IDEOGRAPHIC = /^[\u2e80-\ud7ff\uf900-\ufaff\uff00-\uffef]|^[\ud840-\ud87f]/;

export class FlowLayout {
  readonly doc: PDFDocument;
  readonly regular: Typeface;
  readonly bold: Typeface;
  readonly picture: EmbedPicture;
  readonly size: [width: number, height: number];
  page!: PDFPage;
  pageIndex = -1;
  /** The top of the next line. */
  y = 0;
  private mcid = 0;
  /** Per page: which node owns which marked content. */
  readonly owners: StructNode[][] = [];
  readonly annots: { ref: PDFRef; owner: StructNode; page: number }[] = [];
  /** Between the margins. */
  readonly width: number;
  /** Runs after each new page, such as to repeat a table's header. */
  onNewPage: (() => void) | undefined;
  /** Slides: nothing starts a page by itself. */
  fixed = false;
  private readonly foreign: ForeignText;

  constructor(doc: PDFDocument, regular: PDFFont, bold: PDFFont, size: [number, number] = A4_SIZE) {
    this.doc = doc;
    this.regular = new Typeface(regular);
    this.bold = new Typeface(bold);
    this.picture = pictureEmbedder(doc);
    this.size = size;
    this.width = size[0] - 2 * FLOW_MARGIN;
    this.foreign = new ForeignText(doc);
    this.newPage();
  }

  newPage(): void {
    this.page = this.doc.addPage(this.size);
    this.pageIndex++;
    this.owners.push([]);
    this.mcid = 0;
    this.y = this.size[1] - FLOW_MARGIN;
    this.onNewPage?.();
  }

  /** The height left above the bottom margin. */
  get room(): number {
    return this.fixed ? Number.POSITIVE_INFINITY : this.y - FLOW_MARGIN + TOLERANCE;
  }

  ensure(height: number): void {
    if (height > this.room) this.newPage();
  }

  draw(...operators: PDFOperator[]): void {
    this.page.pushOperators(...operators);
  }

  marked(node: StructNode, tag: string, draw: () => void): void {
    const mcid = this.mcid++;
    this.owners[this.pageIndex].push(node);
    node.kids.push({ mcid, page: this.pageIndex });
    this.draw(beginMarked(tag, mcid));
    draw();
    this.draw(endMarked());
  }

  artifact(draw: (page: PDFPage) => void, page = this.page): void {
    page.pushOperators(beginArtifact());
    draw(page);
    page.pushOperators(endMarked());
  }

  font(run: FlowRun): Typeface {
    return run.bold ? this.bold : this.regular;
  }

  private measure(text: string, run: FlowRun, size: number, foreign?: boolean): number {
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
      if (last && !last.foreign === !foreign && !(foreign && IDEOGRAPHIC.test(character))) last.text += character;
      else parts.push({ text: character, ...(foreign && { foreign }) });
    }
    return parts;
  }

  tokens(runs: readonly FlowRun[], size: number, forceBold = false): LayoutToken[] {
    const tokens: LayoutToken[] = [];
    for (const source of runs) {
      const run = forceBold && !source.bold ? { ...source, bold: true } : source;
      const blank = this.font(run).width(' ') * size;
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
  private addWord(tokens: LayoutToken[], word: string, run: FlowRun, size: number, space: number): void {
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
        while (token && used + token.width > maxWidth + TOLERANCE) {
          const [head, rest] = this.cut(token, maxWidth - used, size, current.length === 0);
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
  show(codes: string, face: Typeface, size: number, x: number, y: number, color: Color, italic = false): void {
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
  private showTokens(tokens: readonly LayoutToken[], x: number, baseline: number, size: number): number {
    let at = x;
    for (let start = 0; start < tokens.length; ) {
      const { run, foreign } = tokens[start];
      let end = start + 1;
      while (end < tokens.length && tokens[end].foreign === foreign && sameStyle(tokens[end].run, run)) end++;
      const group = tokens.slice(start, end);
      const color = run.link ? FLOW_LINK_COLOR : FLOW_TEXT_COLOR;
      const width = group.reduce((sum, token) => sum + token.width + token.space, 0);
      const text = group.map((token) => token.text + (token.space ? ' ' : '')).join('');
      const spot = { x: at, y: baseline, width: width - group.at(-1)!.space, size, bold: !!run.bold, color };
      if (!foreign || !this.foreign.draw(this.page, text.trimEnd(), spot)) {
        const face = this.font(run);
        const codes = group.map((token) => face.encode(token.text) + (token.space ? face.encode(' ') : '')).join('');
        this.show(codes, face, size, at, baseline, color, run.italic);
      }
      if (run.link || run.underline) {
        let left = at;
        for (const token of group) {
          if (token.text) this.draw(...line([left, baseline - 1.5], [left + token.width, baseline - 1.5], 0.6, color));
          left += token.width + token.space;
        }
      }
      at += width;
      start = end;
    }
    return at;
  }

  /** A line that belongs to no element, such as a repeated header. */
  showLine(
    tokens: readonly LayoutToken[],
    x: number,
    baseline: number,
    size: number,
    align: FlowAlign | 'left' = 'left',
    width = this.width,
  ): void {
    this.showTokens(tokens, x + gapBefore(tokens, align, width), baseline, size);
  }

  /** `linkNodes` holds the link elements of one paragraph by address: a link that wraps stays one element. */
  drawLine(
    tokens: readonly LayoutToken[],
    x: number,
    size: number,
    parent: StructNode,
    tag: string,
    linkNodes: Map<string, StructNode>,
    align: FlowAlign | 'left' = 'left',
    width = this.width,
  ): void {
    const baseline = this.y - size;
    let at = x + gapBefore(tokens, align, width);
    for (let start = 0; start < tokens.length; ) {
      const { link } = tokens[start].run;
      let end = start + 1;
      while (end < tokens.length && tokens[end].run.link === link) end++;
      const stretch = tokens.slice(start, end);
      const from = at;
      let owner = parent;
      if (link !== undefined) {
        owner = linkNodes.get(link) ?? addNode(parent, 'Link');
        linkNodes.set(link, owner);
      }
      this.marked(owner, link === undefined ? tag : 'Link', () => {
        at = this.showTokens(stretch, from, baseline, size);
      });
      if (link !== undefined) {
        const text = stretch.map((token) => token.text + (token.space ? ' ' : '')).join('');
        const right = at - stretch.at(-1)!.space;
        this.addLink(link, text.trim(), [from, baseline - 3, right, baseline + size], owner);
      }
      start = end;
    }
  }

  private addLink(address: string, text: string, rect: number[], owner: StructNode): void {
    const { context } = this.doc;
    const ref = context.register(
      context.obj({
        Type: 'Annot',
        Subtype: 'Link',
        Rect: rect.map(rounded),
        Border: [0, 0, 0],
        Contents: pdfText(text),
        // As digits, so that no sign of a foreign address can end the string.
        A: { S: 'URI', URI: asciiHex(address) },
        F: 4,
      }),
    );
    this.page.node.addAnnot(ref);
    owner.kids.push({ annot: ref, page: this.pageIndex });
    this.annots.push({ ref, owner, page: this.pageIndex });
  }

  /** Gives where the lines came to stand, one entry per page. */
  text(
    runs: readonly FlowRun[],
    size: number,
    parent: StructNode,
    tag: string,
    { x = FLOW_MARGIN, width = this.width, leading = size * 1.45, bold, align }: TextOptions = {},
  ): TextSpan[] {
    const lines = this.lines(this.tokens(runs, size, bold), width, size);
    const linkNodes = new Map<string, StructNode>();
    const spans: TextSpan[] = [];
    for (const [index, tokens] of lines.entries()) {
      const left = lines.length - index;
      const fitting = Math.floor(this.room / leading);
      // No line stands alone at the foot of a page or at the top of the next.
      const alone =
        (index === 0 && fitting === 1 && left > 1) || (index > 0 && fitting === 1 && left === 2 && index > 1);
      if (alone) this.newPage();
      else this.ensure(leading);
      if (spans.at(-1)?.page !== this.pageIndex) spans.push({ page: this.pageIndex, top: this.y, bottom: this.y });
      this.drawLine(tokens, x, size, parent, tag, linkNodes, align, width);
      this.y -= leading;
      spans.at(-1)!.bottom = this.y;
    }
    return spans;
  }
}

function gapBefore(tokens: readonly LayoutToken[], align: FlowAlign | 'left', width: number): number {
  if (align === 'left') return 0;
  const used = tokens.reduce((sum, token) => sum + token.width + token.space, 0) - (tokens.at(-1)?.space ?? 0);
  return align === 'center' ? (width - used) / 2 : width - used;
}

function asciiHex(address: string): PDFHexString {
  const bytes = new TextEncoder().encode(encodeURI(address).replace(/%25([0-9a-f]{2})/gi, '%$1'));
  return PDFHexString.of(Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join(''));
}
