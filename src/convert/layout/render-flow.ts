/** Lays a flow document out on A4 pages. */

import { A4_SIZE } from '../../pdf/geometry/page-size.ts';
import { breathe } from '../../pdf/pause.ts';
import { area, line } from '../../pdf/typesetting/page-ink.ts';
import { drawableText } from '../../pdf/typesetting/typesetter.ts';
import type { FlowBlock, FlowDocument } from '../flow-document.ts';
import type { Gaps } from '../gaps.ts';
import { ContentsPages } from './contents-pages.ts';
import { drawPicture, numberPages, startLayout } from './document-parts.ts';
import { addNode, type FlowLayout, type StructNode, type TextSpan } from './flow-layout.ts';
import { drawList } from './flow-list.ts';
import { BODY_LEADING, BODY_SIZE, FLOW_CODE_FILL, FLOW_LINE_COLOR, FLOW_MARGIN, HEADING_SIZES } from './flow-style.ts';
import { drawTable } from './flow-table.ts';
import { writeStructureTree } from './structure-tree.ts';

const CODE_SIZE = 9;
const CODE_PITCH = CODE_SIZE * 1.55;
const PAGE_NUMBER_BASELINE = 40;

function drawHeading(layout: FlowLayout, root: StructNode, block: FlowBlock & { kind: 'heading' }, first: boolean) {
  // Levels outside 1 to 6 are pulled in, since there are six sizes and PDF has only the tags H1 to
  // H6. Level 9 becomes H6 at 10.5 points.
  const level = Math.min(6, Math.max(1, block.level));
  const size = HEADING_SIZES[level - 1];
  // A heading never stands alone at the foot of a page.
  layout.ensure(size * 1.4 + 3 * BODY_LEADING);
  // The first block already stands at the top of the page and needs no gap above it.
  if (!first) layout.y -= level === 1 ? 14 : 10;
  const tag = `H${level}`;
  layout.text(block.runs, size, addNode(root, tag), tag, { bold: true, leading: size * 1.3 });
  layout.y -= 4;
}

function drawQuote(layout: FlowLayout, root: StructNode, block: FlowBlock & { kind: 'quote' }): void {
  const node = addNode(addNode(root, 'BlockQuote'), 'P');
  const options = { x: FLOW_MARGIN + 16, width: layout.width - 16 };
  const spans = layout.text(block.runs, BODY_SIZE, node, 'P', options);
  const x = FLOW_MARGIN + 3;
  // The bars come after the text, because only then is it known on which pages and at what heights
  // it stands. Each ends 3.15 points above the bottom of its span.
  for (const { page, top, bottom } of spans) drawBar(layout, x, { page, top, bottom: bottom + BODY_SIZE * 0.3 });
  layout.y -= 6;
}

/**
 * Writes to the page that the span names and not to the current one, since the layout may have
 * moved on while the quote was set.
 */
function drawBar(layout: FlowLayout, x: number, { page, top, bottom }: TextSpan): void {
  const onPage = layout.doc.getPage(page);
  layout.artifact(() => onPage.pushOperators(...line([x, top], [x, bottom], 2, FLOW_LINE_COLOR)), onPage);
}

/** Pieces that fit the width, by the widths of their characters. */
function cutCodeLine(layout: FlowLayout, source: string, width: number): string[] {
  // Starts with one empty piece, so that a blank line of code still yields a piece and keeps its
  // height.
  const pieces = [''];
  let used = 0;
  for (const character of source) {
    const next = layout.regular.width(character) * CODE_SIZE;
    // An empty piece takes its first character even if that is too wide, so no character is lost
    // and no empty piece is left behind. With a width of 10 and characters 4 wide, the third would
    // reach 12 and begins the next piece.
    if (used + next > width && pieces.at(-1)) {
      pieces.push('');
      used = 0;
    }
    pieces[pieces.length - 1] += character;
    used += next;
  }
  return pieces;
}

async function drawCode(layout: FlowLayout, root: StructNode, block: FlowBlock & { kind: 'code' }): Promise<void> {
  const node = addNode(addNode(root, 'P'), 'Code');
  // Tabs become spaces before the widths are measured, and blanks at the end are dropped so that
  // they can't cause another piece.
  const pieces = block.lines.flatMap((text) =>
    cutCodeLine(layout, drawableText(text.replaceAll('\t', '    ')).trimEnd(), layout.width - 16),
  );
  layout.y -= 4;
  for (const [index, piece] of pieces.entries()) {
    await breathe();
    // The 5 points leave room for the padding below the last piece: 18.95 points in all.
    layout.ensure(CODE_PITCH + 5);
    const above = index === 0 ? 5 : 0;
    const below = index === pieces.length - 1 ? 5 : 0;
    layout.artifact(() => {
      // The ground is drawn piece by piece, since a page may end between two of them. The first
      // reaches 5 points above y and the last 5 below its line, so that together they look like
      // one box.
      const bottom = layout.y - CODE_PITCH - below;
      layout.draw(...area(FLOW_MARGIN, bottom, layout.width, CODE_PITCH + above + below, FLOW_CODE_FILL));
    });
    if (piece.trim()) {
      const tokens = layout.tokens([{ text: piece }], CODE_SIZE);
      const top = layout.y;
      // Sets y 3 points below the top of the strip for the text alone. It is put back afterwards,
      // so that only CODE_PITCH moves from line to line.
      layout.y = top - 12 + CODE_SIZE;
      layout.drawLine(tokens, FLOW_MARGIN + 8, CODE_SIZE, node, 'Code', new Map());
      layout.y = top;
    }
    layout.y -= CODE_PITCH;
  }
  // Of these, 5 points are the padding below the last piece and 10 the gap to the next block.
  layout.y -= 15;
}

function drawRule(layout: FlowLayout): void {
  layout.ensure(16);
  layout.y -= 8;
  // Read only after the move, so that the line stands 8 points below the block above.
  const { y, width } = layout;
  layout.artifact(() => layout.draw(...line([FLOW_MARGIN, y], [FLOW_MARGIN + width, y], 0.8, FLOW_LINE_COLOR)));
  layout.y -= 10;
}

async function drawBlock(
  layout: FlowLayout,
  root: StructNode,
  block: FlowBlock,
  first: boolean,
  contents: ContentsPages,
) {
  switch (block.kind) {
    case 'heading':
      drawHeading(layout, root, block, first);
      // Noted after drawing, since the heading may have moved to a new page.
      contents.note(block, layout.pageIndex);
      return;
    case 'paragraph':
      if (contents.drawEntry(layout, root, block)) return;
      // Takes back the 6 points left below the block before. The first block has none above it and
      // would rise into the margin.
      if (block.continues && !first) layout.y += 6;
      layout.text(block.runs, BODY_SIZE, addNode(root, 'P'), 'P', { align: block.align });
      layout.y -= 6;
      return;
    case 'list':
      await drawList(layout, block, root, 0);
      layout.y -= 6;
      return;
    case 'quote':
      return drawQuote(layout, root, block);
    case 'code':
      return drawCode(layout, root, block);
    case 'rule':
      return drawRule(layout);
    case 'table':
      return drawTable(layout, block, root);
    case 'image':
      return drawPicture(layout, root, block);
    case 'pagebreak':
      return layout.newPage();
  }
}

export async function renderFlowDocument(
  document: FlowDocument,
  fallbackTitle: string,
  gaps?: Gaps,
): Promise<Uint8Array> {
  const [short, long] = A4_SIZE;
  const layout = await startLayout(document, fallbackTitle, document.landscape ? [long, short] : [short, long], gaps);
  const root: StructNode = { role: 'Document', kids: [] };
  // An empty document still gets a paragraph with a blank in it, so that the loop has something to
  // draw.
  const blocks: readonly FlowBlock[] =
    document.blocks.length > 0 ? document.blocks : [{ kind: 'paragraph', runs: [{ text: ' ' }] }];
  const contents = new ContentsPages(blocks);
  for (const [index, block] of blocks.entries()) {
    await breathe();
    await drawBlock(layout, root, block, index === 0, contents);
  }
  // Only after the last block have all headings been noted with their pages.
  contents.drawNumbers(layout);
  numberPages(layout, 8.5, FLOW_MARGIN, PAGE_NUMBER_BASELINE);
  return writeStructureTree(layout.doc, layout, root);
}
