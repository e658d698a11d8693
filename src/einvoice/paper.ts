/** A4 pages filled from top to bottom: text in four kinds of places, rules, and a new page where the room ends. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { FLOW_MUTED_COLOR, FLOW_TEXT_COLOR } from '../convert/layout/flow-style.ts';
import { line } from '../convert/layout/page-ink.ts';
import { type LayoutToken, lineWidth, Typesetter } from '../convert/layout/typesetter.ts';
import { A4_SIZE } from '../pdf/drawing/report-text.ts';
import { embedAppFont } from '../pdf/fonts/app-font.ts';
import type { Rgb } from '../pdf/geometry/colors.ts';

export const MARGIN = 52;
export const RIGHT = A4_SIZE[0] - MARGIN;

const RULE: Rgb = [0.875, 0.894, 0.929];
const TOP = A4_SIZE[1] - MARGIN;
/** Below this is the foot of the page. */
const FLOOR = 92;

export interface TextStyle {
  size: number;
  strong?: boolean;
  muted?: boolean;
}

export class Paper {
  /** Points above the lower edge; text is hung below it. */
  y = TOP;

  private constructor(
    private readonly doc: PDFDocument,
    private readonly setter: Typesetter,
  ) {
    setter.page = doc.addPage(A4_SIZE);
  }

  static async start(doc: PDFDocument): Promise<Paper> {
    const [regular, semibold] = await Promise.all([embedAppFont(doc), embedAppFont(doc, 'semibold')]);
    return new Paper(doc, new Typesetter(doc, regular, semibold));
  }

  private tokens(text: string, { size, strong }: TextStyle): LayoutToken[] {
    return this.setter.tokens([{ text }], size, strong);
  }

  /** Starts a new page when less is left; says whether it did. */
  room(height: number): boolean {
    if (this.y - height >= FLOOR || this.y === TOP) return false;
    this.setter.page = this.doc.addPage(A4_SIZE);
    this.y = TOP;
    return true;
  }

  /** At least one line. */
  wrap(text: string, style: TextStyle, width: number): LayoutToken[][] {
    const lines = this.setter.lines(this.tokens(text, style), width, style.size);
    return lines.length > 0 ? lines : [[]];
  }

  width(text: string, style: TextStyle): number {
    return lineWidth(this.tokens(text, style));
  }

  /** What is wider than `maxWidth` gets smaller letters on the same baseline instead of running into its neighbour. */
  text(text: string, x: number, style: TextStyle, maxWidth = Number.POSITIVE_INFINITY): void {
    const size = style.size * Math.min(1, maxWidth / (this.width(text, style) || 1));
    this.line(this.tokens(text, { ...style, size }), x, { ...style, size }, this.y - style.size);
  }

  line(tokens: readonly LayoutToken[], x: number, { size, muted }: TextStyle, baseline = this.y - size): void {
    this.setter.showTokens(tokens, x, baseline, size, muted ? FLOW_MUTED_COLOR : FLOW_TEXT_COLOR);
  }

  /** Ends at `right`. */
  textTo(text: string, right: number, style: TextStyle, maxWidth: number): void {
    this.text(text, right - Math.min(maxWidth, this.width(text, style)), style, maxWidth);
  }

  /** Each wrapped line takes `step`; continues on new pages. */
  lines(texts: readonly string[], x: number, style: TextStyle, { width, step }: { width: number; step: number }): void {
    for (const tokens of texts.flatMap((text) => this.wrap(text, style, width))) {
      this.room(step);
      this.line(tokens, x, style);
      this.y -= step;
    }
  }

  rule(): void {
    this.setter.draw(...line([MARGIN, this.y], [RIGHT, this.y], 0.6, RULE));
  }

  /** Call it last: it needs to know how many pages there are. */
  footer(text: string): void {
    const pages = this.doc.getPages();
    this.y = 37;
    for (const [index, page] of pages.entries()) {
      this.setter.page = page;
      this.text(text, MARGIN, { size: 7, muted: true });
      this.textTo(`Seite ${index + 1} von ${pages.length}`, RIGHT, { size: 7, muted: true }, 80);
    }
  }
}
