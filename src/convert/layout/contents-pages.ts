/** Gives the entries of a table of contents the numbers of these pages; those in the file belong to its own layout. */

import type { FlowBlock, FlowParagraph, FlowRun } from '../flow-document.ts';
import { joinRunText } from '../flow-runs.ts';
import { addNode, type FlowLayout, type StructNode } from './flow-layout.ts';
import { BODY_LEADING, BODY_SIZE, FLOW_MARGIN, FLOW_TEXT_COLOR } from './flow-style.ts';

const PAGE_NUMBER = /[\s.…]*\d+$/;
const NUMBER_ROOM = 36;

/** Headings may be set in capitals. */
const lettersOf = (text: string) => text.replace(/\s+/g, '').toLowerCase();

/** Entries and headings stand in the same order, so a name that comes twice finds its own heading. */
function pairEntries(blocks: readonly FlowBlock[]): Map<FlowBlock, FlowBlock> {
  const headings = blocks.filter((block) => block.kind === 'heading');
  const names = headings.map(({ runs }) => lettersOf(joinRunText(runs)));
  const pairs = new Map<FlowBlock, FlowBlock>();
  let next = 0;
  for (const block of blocks) {
    if (block.kind !== 'paragraph' || !block.contents) continue;
    const text = joinRunText(block.runs);
    const found = PAGE_NUMBER.test(text) ? names.indexOf(lettersOf(text.replace(PAGE_NUMBER, '')), next) : -1;
    if (found < 0) continue;
    pairs.set(block, headings[found]);
    next = found + 1;
  }
  return pairs;
}

/** The runs up to `length` characters. */
function beginning(runs: readonly FlowRun[], length: number): FlowRun[] {
  let left = length;
  return runs.flatMap((run) => {
    const text = run.text.slice(0, left);
    left -= text.length;
    return text ? [{ ...run, text }] : [];
  });
}

export class ContentsPages {
  private readonly targets: Map<FlowBlock, FlowBlock>;
  private readonly pages = new Map<FlowBlock, number>();
  private readonly drawn: { heading: FlowBlock; node: StructNode; page: number; baseline: number }[] = [];

  constructor(blocks: readonly FlowBlock[]) {
    this.targets = pairEntries(blocks);
  }

  /** The page on which a heading came to stand, from 0. */
  note(heading: FlowBlock, page: number): void {
    this.pages.set(heading, page);
  }

  /** False for what is no entry, or names no heading. */
  drawEntry(layout: FlowLayout, root: StructNode, block: FlowParagraph): boolean {
    const heading = this.targets.get(block);
    if (!heading) return false;
    const node = addNode(root, 'P');
    const length = joinRunText(block.runs).replace(PAGE_NUMBER, '').length;
    layout.text(beginning(block.runs, length), BODY_SIZE, node, 'P', { width: layout.width - NUMBER_ROOM });
    this.drawn.push({ heading, node, page: layout.pageIndex, baseline: layout.y + BODY_LEADING - BODY_SIZE });
    layout.y -= 2;
    return true;
  }

  /** Once all headings have their place. */
  drawNumbers(layout: FlowLayout): void {
    for (const { heading, node, page, baseline } of this.drawn) {
      const text = String((this.pages.get(heading) ?? 0) + 1);
      const x = FLOW_MARGIN + layout.width - layout.regular.width(text) * BODY_SIZE;
      layout.page = layout.doc.getPage(page);
      layout.pageIndex = page;
      layout.marked(node, 'P', () => {
        layout.show(layout.regular.encode(text), layout.regular, BODY_SIZE, x, baseline, FLOW_TEXT_COLOR);
      });
    }
  }
}
