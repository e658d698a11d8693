/**
 * Fills tagged pages with text: page breaks, paragraphs, links. Every piece of content belongs to a node of the structure that a
 * screen reader follows; decoration is marked as such. `y` runs downwards from the top margin of the last page.
 */

import { type PDFDocument, type PDFFont, PDFHexString, type PDFPage, type PDFRef } from '@cantoo/pdf-lib';
import { A4_SIZE } from '../../pdf/geometry/page-size.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { beginArtifact, beginMarked, endMarked, rounded } from '../../pdf/typesetting/page-ink.ts';
import { gapBefore, type LayoutToken, TOLERANCE, Typesetter } from '../../pdf/typesetting/typesetter.ts';
import type { FlowAlign, FlowRun } from '../flow-document.ts';
import type { Gaps } from '../gaps.ts';
import { FLOW_MARGIN } from './flow-style.ts';
import { type EmbedPicture, pictureEmbedder } from './picture-embedder.ts';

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

/** Where text came to stand on one page. */
export interface TextSpan {
  page: number;
  top: number;
  bottom: number;
}

interface TextOptions {
  x?: number;
  width?: number;
  leading?: number;
  bold?: boolean;
  align?: FlowAlign | 'left';
}

export class FlowLayout extends Typesetter {
  declare page: PDFPage;
  readonly picture: EmbedPicture;
  readonly size: [width: number, height: number];
  pageIndex = -1;
  /** The top of the next line. */
  y = 0;
  /** Per page: which node owns which marked content. */
  readonly owners: StructNode[][] = [];
  readonly annots: { ref: PDFRef; owner: StructNode; page: number }[] = [];
  /** Between the margins. */
  readonly width: number;
  /** Runs after each new page, such as to repeat a table's header. */
  onNewPage: (() => void) | undefined;
  /** Slides: nothing starts a page by itself. */
  fixed = false;
  /** What is drawn meanwhile stands on other pages too, and belongs to no node. */
  repeating = false;

  constructor(doc: PDFDocument, regular: PDFFont, bold: PDFFont, size: [number, number] = A4_SIZE, gaps?: Gaps) {
    super(doc, regular, bold);
    this.picture = pictureEmbedder(doc, gaps);
    this.size = size;
    this.width = size[0] - 2 * FLOW_MARGIN;
    this.newPage();
  }

  newPage(): void {
    this.page = this.doc.addPage(this.size);
    this.pageIndex++;
    this.owners.push([]);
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

  marked(node: StructNode, tag: string, draw: () => void): void {
    if (this.repeating) {
      this.artifact(draw);
      return;
    }
    const mcid = this.owners[this.pageIndex].push(node) - 1;
    node.kids.push({ mcid, page: this.pageIndex });
    this.draw(beginMarked(tag, mcid));
    draw();
    this.draw(endMarked());
  }

  artifact(draw: (page: PDFPage) => void, page = this.page, properties?: string): void {
    page.pushOperators(beginArtifact(properties));
    draw(page);
    page.pushOperators(endMarked());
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
      if (link !== undefined && !this.repeating) {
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

function asciiHex(address: string): PDFHexString {
  const bytes = new TextEncoder().encode(encodeURI(address).replace(/%25([0-9a-f]{2})/gi, '%$1'));
  return PDFHexString.of(Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join(''));
}
