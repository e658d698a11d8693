/** The marks for what a page shows, by its layout. */

import type { PDFPage } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { type ContentEdit, readPageContent, spliceContent } from '../../pdf/content/page-content.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { ruledTablesIn, wholeLines } from '../../pdf/text/tables/ruled-tables.ts';
import { findBoxesAndSegments, rulingsOf } from '../../pdf/text/tables/rulings.ts';
import type { SpanOwner } from './content-spans.ts';
import { findDrawnBullets } from './drawn-bullets.ts';
import type { HeadingLevels } from './heading-levels.ts';
import { dropInnerArtifacts } from './old-marks.ts';
import { blockOfOwner, type PageLayout, roleOf } from './page-layout.ts';
import { findPageSpans } from './page-spans.ts';
import type { RunningHeads } from './running-heads.ts';
import { readSheetLayout } from './sheet-layout.ts';
import type { FormOwners } from './text-in-forms.ts';
import { gapCuts } from './wide-gaps.ts';

interface PageSource {
  content: Uint8Array;
  ops: ContentOp[];
  /** Indices of the operations that stood in one with the operation before them. */
  parted: ReadonlySet<number>;
}

/** The page's content, with a piece of text for each cell of a table's row. */
export function readPageSource(page: PDFPage): PageSource {
  const stored = readPageContent(page.doc, page);
  const whole = parseContentOps(stored);
  const cuts = gapCuts(stored, whole);
  if (cuts.length === 0) return { content: stored, ops: whole, parted: new Set() };
  const content = spliceContent(stored, cuts);
  const parted = new Set<number>();
  let next = 0;
  for (const [index, { end }] of whole.entries()) for (; cuts[next]?.start < end; next++) parted.add(index + next + 1);
  return { content, ops: parseContentOps(content), parted };
}

interface PageText {
  runs: readonly TextRun[];
  items: readonly PageTextItem[];
  /** They tell headers and footers, which become artifacts. */
  runningKeys: ReadonlySet<string>;
  headings: HeadingLevels;
  /** Finds headers that name the chapter, with the text of the pages before and after. */
  heads?: { running: RunningHeads; around: readonly (readonly PageTextItem[])[] };
  formOwners?: FormOwners;
  /** Where the pages lie on a sheet of several. */
  places?: readonly Rect[];
}

/** What has tags already. */
interface OldTags {
  isMarked: (opening: ContentOp) => boolean;
  /** Forms with tags, by the index of the operation that draws them. */
  forms: ReadonlyMap<number, SpanOwner>;
  firstFreeId: number;
}

interface MarkedPage {
  edits: ContentEdit[];
  /** The owner of each new marked-content id. */
  marked: SpanOwner[];
  layout: PageLayout;
}

/** Outside of tables, what was written in one go is read in one go, however wide its gaps are. */
function rejoinRows({ owners }: PageLayout, parted: ReadonlySet<number>): void {
  for (const index of parted) {
    const before = owners.get(index - 1);
    if (before?.kind === 'block' && owners.get(index)?.kind === 'block') owners.set(index, before);
  }
}

export function markPage(
  page: PDFPage,
  { ops, parted }: PageSource,
  { runs, items, runningKeys, headings, heads, formOwners, places = [] }: PageText,
  old?: OldTags,
): MarkedPage {
  const { width, height } = page.getSize();
  const drawn = {
    tables: ruledTablesIn(ops, width, height),
    bullets: findDrawnBullets(ops),
    rules: () => wholeLines(rulingsOf(findBoxesAndSegments(ops)).horizontal),
  };
  const layout = readSheetLayout(places, runs, items, runningKeys, drawn, formOwners);
  rejoinRows(layout, parted);
  heads?.running.leaveOut(layout, items, heads.around);
  const owners = new Map([...layout.owners, ...(old?.forms ?? [])]);
  const spans = findPageSpans(page, ops, owners, old?.isMarked).filter(({ owner }) => owner.kind !== 'tagged');
  dropInnerArtifacts(page, ops, spans);
  // Blocks whose text went into a table get no element, and so don't count.
  const tagged = new Set(spans.map(({ owner }) => blockOfOwner(owner)));
  for (const [index, block] of layout.blocks.entries())
    if (block.kind === 'heading' && tagged.has(index)) block.level = headings.next(block.lines[0].size, block.text);
  const marked: SpanOwner[] = [];
  const edits: ContentEdit[] = [];
  for (const { owner, first, last } of spans) {
    const [start, end] = [ops[first].start, ops[last].end];
    const id = (old?.firstFreeId ?? 0) + marked.length;
    if (owner.kind !== 'artifact') marked.push(owner);
    const text = owner.kind === 'artifact' ? '/Artifact BMC ' : `/${roleOf(owner, layout)} <</MCID ${id}>> BDC `;
    edits.push({ start, end: start, text }, { start: end, end, text: ' EMC' });
  }
  return { edits, marked, layout };
}
