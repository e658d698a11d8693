/** Gives an untagged document a structure tree, derived from the layout of its pages. A person has to review it. */

import type { PDFDocument, PDFPage } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { type ContentEdit, readPageContent, spliceContent } from '../../pdf/content/page-content.ts';
import { interpretTextRuns } from '../../pdf/content/text-runs.ts';
import { writePageContents } from '../../pdf/content/write-contents.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { dictAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { ruledTablesIn } from '../../pdf/text/tables/ruled-tables.ts';
import type { TaskContext } from '../../workspace/documents/document-task.ts';
import { tagAnnotations } from './annotation-elements.ts';
import type { SpanOwner } from './content-spans.ts';
import { HeadingLevels } from './heading-levels.ts';
import { contentIdRemovals, dropInnerArtifacts, dropOldMarks } from './old-marks.ts';
import { addPageElements } from './page-elements.ts';
import { blockOfOwner, readPageLayout, roleOf } from './page-layout.ts';
import { findPageSpans } from './page-spans.ts';
import { type FormOwners, formOwnersIn } from './text-in-forms.ts';
import { TreeBuilder } from './tree-builder.ts';

export interface TaggingCounts {
  pages: number;
  /** Paragraphs, headings and list items. */
  blocks: number;
  figures: number;
  tables: number;
  /** Links and fields. */
  annotations: number;
}

export function hasStructTree(doc: PDFDocument): boolean {
  return dictAt(doc.catalog, 'StructTreeRoot') !== undefined;
}

/** The page's content with its marks, when it needs any, and the owner of each marked-content id. */
function markContent(
  page: PDFPage,
  items: readonly PageTextItem[],
  runningKeys: ReadonlySet<string>,
  headings: HeadingLevels,
  formOwnersOf: (ops: readonly ContentOp[]) => FormOwners,
) {
  const content = readPageContent(page.doc, page);
  const ops = parseContentOps(content);
  const { width, height } = page.getSize();
  const runs = interpretTextRuns(ops, pageFontResolver(page.doc, page));
  const layout = readPageLayout(runs, items, runningKeys, ruledTablesIn(ops, width, height), formOwnersOf(ops));
  const spans = findPageSpans(page, ops, layout.owners);
  dropInnerArtifacts(page, ops, spans);
  // Blocks whose text went into a table get no element, and so don't count.
  const tagged = new Set(spans.map(({ owner }) => blockOfOwner(owner)));
  for (const [index, block] of layout.blocks.entries())
    if (block.kind === 'heading' && tagged.has(index)) block.level = headings.next(block.level ?? 1);
  const marked: SpanOwner[] = [];
  const marks: ContentEdit[] = [];
  for (const { owner, first, last } of spans) {
    const [start, end] = [ops[first].start, ops[last].end];
    const text =
      owner.kind === 'artifact'
        ? '/Artifact BMC '
        : `/${roleOf(owner, layout)} <</MCID ${marked.push(owner) - 1}>> BDC `;
    marks.push({ start, end: start, text }, { start: end, end, text: ' EMC' });
  }
  // Where a span ends at the very byte at which an old sequence begins, its end has to come first.
  const edits = [...marks, ...contentIdRemovals(ops)];
  return { content: edits.length > 0 ? spliceContent(content, edits) : undefined, marked, layout };
}

/** `itemsOf` gives the engine's text of a page; `runningKeys` tell headers and footers, which become artifacts. */
export async function autoTag(
  doc: PDFDocument,
  itemsOf: (pageIndex: number) => Promise<readonly PageTextItem[]>,
  runningKeys: ReadonlySet<string>,
  { signal, onProgress }: Partial<TaskContext> = {},
): Promise<TaggingCounts> {
  if (hasStructTree(doc)) throw new Error('Das Dokument hat schon Tags.');
  dropOldMarks(doc);
  const tree = new TreeBuilder(doc);
  const headings = new HeadingLevels();
  const counts = { pages: 0, blocks: 0, figures: 0, tables: 0, annotations: 0 };
  const pages = doc.getPages();
  const formOwners = formOwnersIn(pages);
  await writePageContents(async (write) => {
    for (const [index, page] of pages.entries()) {
      const items = await itemsOf(index);
      await breathe();
      signal?.throwIfAborted();
      const { content, marked, layout } = markContent(page, items, runningKeys, headings, (ops) =>
        formOwners(index, ops),
      );
      if (content) write(page, content);
      for (const { kind } of addPageElements(tree, page, marked, layout))
        counts[kind === 'figure' ? 'figures' : kind === 'cell' ? 'tables' : 'blocks']++;
      counts.annotations += tagAnnotations(tree, page);
      page.node.set(pdfName('Tabs'), pdfName('S'));
      counts.pages++;
      onProgress?.(counts.pages, doc.getPageCount());
    }
  });
  tree.finish();
  return counts;
}
