/** Gives an untagged document a structure tree, derived from the layout of its pages. A person has to review it. */

import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { spliceContent } from '../../pdf/content/page-content.ts';
import { interpretTextRuns } from '../../pdf/content/text-runs.ts';
import { dropUnusedResourcesBreathing } from '../../pdf/content/unused-resources.ts';
import { writePageContents } from '../../pdf/content/write-contents.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { dictAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { TaskContext } from '../../workspace/documents/document-task.ts';
import { tagAnnotations } from './annotation-elements.ts';
import { HeadingLevels } from './heading-levels.ts';
import { markPage, readPageSource } from './mark-page.ts';
import { contentIdRemovals, dropOldMarks } from './old-marks.ts';
import { addPageElements } from './page-elements.ts';
import { unwrapPrintedText } from './printed-text.ts';
import { partRepeatedPages } from './repeated-pages.ts';
import { RunningHeads } from './running-heads.ts';
import { formOwnersIn } from './text-in-forms.ts';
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
  const running = new RunningHeads();
  const counts = { pages: 0, blocks: 0, figures: 0, tables: 0, annotations: 0 };
  partRepeatedPages(doc);
  const pages = doc.getPages();
  const unwrapped = new Set<PDFObject>();
  const formOwners = formOwnersIn(pages);
  await writePageContents(async (write) => {
    let next = await itemsOf(0);
    let last: typeof next = [];
    for (const [index, page] of pages.entries()) {
      const items = next;
      next = index + 1 < pages.length ? await itemsOf(index + 1) : [];
      const heads = { running, around: [last, next] };
      last = items;
      await breathe();
      signal?.throwIfAborted();
      const printed = unwrapPrintedText(page, items, runningKeys, (ops) => formOwners(index, ops));
      for (const form of printed.unwrapped) unwrapped.add(form);
      const source = readPageSource(page);
      const { content, ops } = source;
      const runs = interpretTextRuns(ops, pageFontResolver(doc, page));
      const { places } = printed;
      const text = { runs, items, runningKeys, headings, heads, formOwners: formOwners(index, ops), places };
      const { edits, marked, layout } = markPage(page, source, text);
      // Where a span ends at the very byte at which an old sequence begins, its end has to come first.
      const changes = [...edits, ...contentIdRemovals(ops)];
      if (changes.length > 0) write(page, spliceContent(content, changes));
      const { owners, elements } = addPageElements(tree, page, marked, layout);
      page.node.set(pdfName('StructParents'), tree.addParent(doc.context.obj(elements)));
      for (const { kind } of owners) counts[kind === 'figure' ? 'figures' : kind === 'cell' ? 'tables' : 'blocks']++;
      counts.annotations += tagAnnotations(tree, page);
      page.node.set(pdfName('Tabs'), pdfName('S'));
      counts.pages++;
      onProgress?.(counts.pages, doc.getPageCount());
    }
  });
  // Their text would else stand in the file a second time, where nobody sees it.
  if (unwrapped.size > 0) await dropUnusedResourcesBreathing(doc, unwrapped);
  tree.finish();
  return counts;
}
