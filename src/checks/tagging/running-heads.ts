/**
 * Headers and footers that name the chapter. They change too often to be among the lines that most pages share, but they
 * repeat a heading, and stand where other pages have theirs.
 */

import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { inRows, placeLine } from '../../pdf/text/placed-lines.ts';
import { groupTextLines } from '../../pdf/text/text-lines.ts';
import { ARTIFACT } from './content-spans.ts';
import type { PageLayout } from './page-layout.ts';

type Block = PageLayout['blocks'][number];

/** To the text, in sizes of the header's type. */
const LEAST_DISTANCE = 1.75;
/** In points, between the headers of two pages. */
const SAME_HEIGHT = 1.5;

/** The heights of the first and the last row of a page, where they stand apart from its text. */
function edgesOf(items: readonly PageTextItem[]): number[] {
  const lines = groupTextLines(items).filter(({ text, dir }) => text.trim() && dir[0] > 0.999);
  const rows = inRows(lines.map((line) => placeLine(line)));
  return [
    [rows[0], rows[1]],
    [rows.at(-1), rows.at(-2)],
  ].flatMap(([edge, next]) => {
    if (!edge || !next) return [];
    const distance = Math.abs(edge[0].baseline - next[0].baseline);
    return distance > LEAST_DISTANCE * edge[0].line.size ? edge[0].baseline : [];
  });
}

/** "KAPITEL 2. GRUNDLAGEN" repeats "Grundlagen"; its page number may stand beside it. */
const nameIn = (text: string) =>
  text.toLowerCase().replace(/(?<!\p{L})(?:kapitel|abschnitt|teil|chapter|section|seite|page)(?!\p{L})|[^\p{L}]/gu, '');

export class RunningHeads {
  /** The largest type in which each heading so far is set, by its name. */
  private readonly headings = new Map<string, number>();

  private add({ text, lines: [{ size }] }: Block): void {
    this.headings.set(nameIn(text), Math.max(size, this.headings.get(nameIn(text)) ?? 0));
  }

  /** Makes them artifacts. `around` is the text of the pages before and after. Give it the pages in their order. */
  leaveOut(
    { blocks, owners }: PageLayout,
    items: readonly PageTextItem[],
    around: readonly (readonly PageTextItem[])[],
  ): void {
    // A title that several pages share, as those of slides do, is as large on each of them.
    const isLarger = (size: number, { kind, lines }: Block) =>
      size > (kind === 'heading' ? 1.05 : 0.99) * lines[0].size;
    for (const block of blocks) if (block.kind === 'heading') this.add(block);
    const repeating = blocks.flatMap((block, index) =>
      isLarger(this.headings.get(nameIn(block.text)) ?? 0, block) ? index : [],
    );
    if (repeating.length === 0) return;
    const others = around.flatMap(edgesOf);
    const isNear = (height: number) => (other: number) => Math.abs(other - height) < SAME_HEIGHT;
    const edges = edgesOf(items).filter((edge) => others.some(isNear(edge)));
    const heads = new Set(
      repeating.filter((index) => blocks[index].lines.every((line) => edges.some(isNear(placeLine(line).baseline)))),
    );
    for (const [run, owner] of owners) if (owner.kind === 'block' && heads.has(owner.index)) owners.set(run, ARTIFACT);
  }
}
