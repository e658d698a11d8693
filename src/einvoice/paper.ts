/** A4 pages filled from top to bottom: text in four kinds of places, rules, and a new page where the room ends. */

import { type PDFDocument, type PDFFont, type PDFPage, type RGB, rgb } from '@cantoo/pdf-lib';
import { embedAppFont } from '../pdf/fonts/app-font.ts';
import { letterMeasure } from '../pdf/fonts/letter-widths.ts';
import { A4_SIZE, TEXT_COLOR } from '../pdf/report-text.ts';
import { wrapText } from '../pdf/text/wrap-text.ts';

export const MARGIN = 52;
export const RIGHT = A4_SIZE[0] - MARGIN;

const MUTED = rgb(0.349, 0.4, 0.478);
const RULE = rgb(0.875, 0.894, 0.929);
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
  private page: PDFPage;

  private constructor(
    private readonly doc: PDFDocument,
    private readonly regular: PDFFont,
    private readonly semibold: PDFFont,
  ) {
    this.page = doc.addPage(A4_SIZE);
  }

  static async start(doc: PDFDocument): Promise<Paper> {
    return new Paper(doc, await embedAppFont(doc), await embedAppFont(doc, 'semibold'));
  }

  private fontOf({ strong }: TextStyle): PDFFont {
    return strong ? this.semibold : this.regular;
  }

  /** At size 1. */
  private measureOf(style: TextStyle): (text: string) => number {
    return letterMeasure(this.fontOf(style));
  }

  private colorOf({ muted }: TextStyle): RGB {
    return muted ? MUTED : TEXT_COLOR;
  }

  /** Starts a new page when less is left; says whether it did. */
  room(height: number): boolean {
    if (this.y - height >= FLOOR || this.y === TOP) return false;
    this.page = this.doc.addPage(A4_SIZE);
    this.y = TOP;
    return true;
  }

  wrap(text: string, style: TextStyle, width: number): string[] {
    return wrapText(text, this.measureOf(style), width / style.size);
  }

  width(text: string, style: TextStyle): number {
    return this.measureOf(style)(text) * style.size;
  }

  /** What is wider than `maxWidth` gets smaller letters on the same baseline instead of running into its neighbour. */
  text(text: string, x: number, style: TextStyle, maxWidth = Number.POSITIVE_INFINITY): void {
    if (!text) return;
    const size = style.size * Math.min(1, maxWidth / this.width(text, style));
    this.page.drawText(text, { x, y: this.y - style.size, size, font: this.fontOf(style), color: this.colorOf(style) });
  }

  /** Ends at `right`. */
  textTo(text: string, right: number, style: TextStyle, maxWidth: number): void {
    this.text(text, right - Math.min(maxWidth, this.width(text, style)), style, maxWidth);
  }

  /** Each wrapped line takes `step`; continues on new pages. */
  lines(texts: readonly string[], x: number, style: TextStyle, { width, step }: { width: number; step: number }): void {
    for (const line of texts.flatMap((text) => this.wrap(text, style, width))) {
      this.room(step);
      this.text(line, x, style);
      this.y -= step;
    }
  }

  rule(): void {
    const { y } = this;
    this.page.drawLine({ start: { x: MARGIN, y }, end: { x: RIGHT, y }, thickness: 0.6, color: RULE });
  }

  /** Call it last: it needs to know how many pages there are. */
  footer(text: string): void {
    const pages = this.doc.getPages();
    this.y = 37;
    for (const [index, page] of pages.entries()) {
      this.page = page;
      this.text(text, MARGIN, { size: 7, muted: true });
      this.textTo(`Seite ${index + 1} von ${pages.length}`, RIGHT, { size: 7, muted: true }, 80);
    }
  }
}
