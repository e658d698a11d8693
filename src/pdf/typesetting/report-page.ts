/**
 * The program's own reports: A4 pages filled from top to bottom with paragraphs, labelled rows, marked items and rules.
 * What a report says, and the numbers in which it differs from the others, is left to the report.
 */

import { fill, type PDFDocument, type PDFOperator, setFillingRgbColor } from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../document.ts';
import { ellipsePath } from '../drawing/appearance.ts';
import { embedAppFont } from '../fonts/app-font.ts';
import type { Rgb } from '../geometry/colors.ts';
import { A4_SIZE } from '../geometry/page-size.ts';
import { INK, line, type Tone } from './page-ink.ts';
import { type LayoutToken, lineWidth, Typesetter } from './typesetter.ts';

export interface TextStyle {
  size: number;
  /** Semibold. */
  strong?: boolean;
  /** Ink unless given. */
  tone?: Tone;
}

export interface ParagraphStyle extends TextStyle {
  /** From the left margin. */
  indent?: number;
  /** Up to the right margin unless given. */
  width?: number;
  /** From line to line; 1.45 times the size unless given. */
  step?: number;
}

/** Where label and value of a row stand. Lengths in points, `x` from the left edge of the page. */
export interface RowLayout {
  label: TextStyle & { x: number };
  value: { x: number; width: number; size: number; step: number };
  /** Below the last line. */
  gap: number;
}

interface Sheet {
  /** Left, right and top. */
  margin: number;
  /** Nothing but the footer stands below it. */
  floor: number;
}

interface Footer {
  /** Stands before the page number, and moves both to the left margin. */
  title?: string;
  baseline?: number;
}

const SHEET: Sheet = { margin: 56, floor: 86 };
const ITEM = { indent: 16, size: 9.5, step: 13.5, note: { size: 7.5, tone: 'muted' } } as const;

function dot(x: number, y: number, radius: number, color: Rgb): PDFOperator[] {
  return [setFillingRgbColor(...color), ...ellipsePath(x - radius, y - radius, x + radius, y + radius), fill()];
}

export class ReportWriter {
  readonly left: number;
  readonly right: number;
  private readonly top: number;
  private readonly floor: number;
  /** Points above the lower edge; text is hung below it. */
  y: number;

  private constructor(
    readonly doc: PDFDocument,
    private readonly setter: Typesetter,
    { margin, floor }: Sheet,
  ) {
    this.left = margin;
    this.right = A4_SIZE[0] - margin;
    this.top = A4_SIZE[1] - margin;
    this.floor = floor;
    this.y = this.top;
    setter.page = doc.addPage(A4_SIZE);
  }

  /** A new German document whose title shows in the title bar, with its first page. */
  static async create(title: string, sheet?: Partial<Sheet>): Promise<ReportWriter> {
    const doc = await createPdf();
    doc.setTitle(title, { showInWindowTitleBar: true });
    doc.setLanguage('de-DE');
    return ReportWriter.start(doc, sheet);
  }

  /** Adds the first page to a document that the caller sets up. */
  static async start(doc: PDFDocument, sheet?: Partial<Sheet>): Promise<ReportWriter> {
    const [regular, semibold] = await Promise.all([embedAppFont(doc), embedAppFont(doc, 'semibold')]);
    return new ReportWriter(doc, new Typesetter(doc, regular, semibold), { ...SHEET, ...sheet });
  }

  private tokens(text: string, { size, strong }: TextStyle): LayoutToken[] {
    return this.setter.tokens([{ text: text.replace(/\r\n?/g, '\n') }], size, strong);
  }

  /** Starts a new page when less is left; says whether it did. An empty page is never left behind. */
  ensure(height: number): boolean {
    if (this.y - height >= this.floor || this.y === this.top) return false;
    this.setter.page = this.doc.addPage(A4_SIZE);
    this.y = this.top;
    return true;
  }

  /** What no page could hold starts where it is and breaks between its lines. */
  private keepTogether(height: number, firstLine: number): void {
    this.ensure(height > this.top - this.floor ? firstLine : height);
  }

  gap(height: number): void {
    this.y -= height;
  }

  /** At least one line. */
  wrap(text: string, style: TextStyle, width: number): LayoutToken[][] {
    const lines = this.setter.lines(this.tokens(text, style), width, style.size);
    return lines.length > 0 ? lines : [[]];
  }

  width(text: string, style: TextStyle): number {
    return lineWidth(this.tokens(text, style));
  }

  /** One line of `wrap`; `y` stays. */
  line(tokens: readonly LayoutToken[], x: number, { size, tone }: TextStyle, baseline = this.y - size): void {
    this.setter.showTokens(tokens, x, baseline, size, INK[tone ?? 'ink']);
  }

  /** What is wider than `maxWidth` gets smaller letters instead of running into its neighbour. */
  private fit(text: string, style: TextStyle, maxWidth: number) {
    const tokens = this.tokens(text, style);
    const width = lineWidth(tokens);
    if (width <= maxWidth) return { tokens, style, width };
    const smaller = { ...style, size: (style.size * maxWidth) / width };
    return { tokens: this.tokens(text, smaller), style: smaller, width: maxWidth };
  }

  /** One line; `y` stays. */
  cell(text: string, x: number, style: TextStyle, maxWidth = Number.POSITIVE_INFINITY): void {
    const fitted = this.fit(text, style, maxWidth);
    this.line(fitted.tokens, x, fitted.style, this.y - style.size);
  }

  /** A cell that ends at `right`. */
  cellTo(text: string, right: number, style: TextStyle, maxWidth = Number.POSITIVE_INFINITY): void {
    const fitted = this.fit(text, style, maxWidth);
    this.line(fitted.tokens, right - fitted.width, fitted.style, this.y - style.size);
  }

  /** A paragraph whose lines end at `right`. */
  textTo(text: string, right: number, style: TextStyle, width: number, step: number): void {
    for (const tokens of this.wrap(text, style, width)) {
      this.line(tokens, right - lineWidth(tokens), style);
      this.y -= step;
    }
  }

  private lines(lines: readonly LayoutToken[][], x: number, style: TextStyle, step: number, needed = step): void {
    for (const tokens of lines) {
      this.ensure(needed);
      this.line(tokens, x, style);
      this.y -= step;
    }
  }

  /** A paragraph; it goes on over as many pages as it takes. */
  text(text: string, style: ParagraphStyle): void {
    const x = this.left + (style.indent ?? 0);
    const lines = this.wrap(text, style, style.width ?? this.right - x);
    this.lines(lines, x, style, style.step ?? style.size * 1.45, style.step ?? style.size * 1.5);
  }

  /** The label always stands beside the first line of its value. */
  row(label: string, value: string, layout: RowLayout, tone?: Tone): void {
    const { x, width, size, step } = layout.value;
    const lines = this.wrap(value, { size }, width);
    this.keepTogether(lines.length * (step + 0.5), step + 0.5);
    this.cell(label, layout.label.x, layout.label, x - layout.label.x - 4);
    this.lines(lines, x, { size, tone }, step);
    this.y -= layout.gap;
  }

  /** A finding behind a coloured dot, with a small note below it. */
  item(text: string, tone: Tone, note?: string): void {
    const x = this.left + ITEM.indent;
    const lines = this.wrap(text, ITEM, this.right - x);
    this.keepTogether(lines.length * ITEM.step + (note ? 12 : 0), ITEM.step);
    this.setter.draw(...dot(this.left + 4, this.y - 6.5, 2.6, INK[tone]));
    this.lines(lines, x, { size: ITEM.size }, ITEM.step);
    if (note) this.lines(this.wrap(note, ITEM.note, this.right - x), x, ITEM.note, 11);
    this.y -= 3;
  }

  /** From margin to margin, `raise` above `y`, which stays. */
  rule({ thickness = 0.6, tone = 'rule', raise = 0 }: { thickness?: number; tone?: Tone; raise?: number } = {}): void {
    this.setter.draw(...line([this.left, this.y + raise], [this.right, this.y + raise], thickness, INK[tone]));
  }

  /** Draws on every page, given "Seite 1 von 3". Call it last: it needs to know how many pages there are. */
  onEveryPage(draw: (pageLabel: string) => void): void {
    const pages = this.doc.getPages();
    for (const [index, page] of pages.entries()) {
      this.setter.page = page;
      draw(`Seite ${index + 1} von ${pages.length}`);
    }
  }

  /** Numbers the pages and saves. A report without page numbers saves `doc` itself. */
  finish({ title, baseline = 30 }: Footer = {}): Promise<Uint8Array> {
    const style: TextStyle = { size: 8, tone: 'muted' };
    this.y = baseline + style.size;
    this.onEveryPage((pageLabel) => {
      if (title) this.cell(`${title} · ${pageLabel}`, this.left, style);
      else this.cellTo(pageLabel, this.right, style);
    });
    return savePdf(this.doc);
  }
}
