/** Gives an untagged document a structure tree, derived from the layout of its pages. A person has to review it. */

import { PDFDict, type PDFDocument, type PDFPage, PDFRef } from '@cantoo/pdf-lib';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { type ContentEdit, readPageContent, spliceContent, writePageContent } from '../../pdf/content/page-content.ts';
import { interpretTextRuns } from '../../pdf/content/text-runs.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { textAt } from '../catalog-readers.ts';
import { ANNOTATION_TAGS } from '../structure-tables.ts';
import type { SpanOwner } from './content-spans.ts';
import { contentIdRemovals, dropOldMarks } from './old-marks.ts';
import { addPageElements } from './page-elements.ts';
import { readPageLayout, roleOf } from './page-layout.ts';
import { findPageSpans } from './page-spans.ts';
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

function tagContent(
  tree: TreeBuilder,
  page: PDFPage,
  items: readonly PageTextItem[],
  runningKeys: ReadonlySet<string>,
): SpanOwner[] {
  const content = readPageContent(page.doc, page);
  const ops = parseContentOps(content);
  const layout = readPageLayout(interpretTextRuns(ops, pageFontResolver(page.doc, page)), items, runningKeys);
  const marked: SpanOwner[] = [];
  const marks: ContentEdit[] = [];
  for (const { owner, first, last } of findPageSpans(page, ops, layout.owners)) {
    const [start, end] = [ops[first].start, ops[last].end];
    const text =
      owner.kind === 'artifact'
        ? '/Artifact BMC '
        : `/${roleOf(owner, layout)} <</MCID ${marked.push(owner) - 1}>> BDC `;
    marks.push({ start, end: start, text }, { start: end, end, text: ' EMC' });
  }
  // Where a span ends at the very byte at which an old sequence begins, its end has to come first.
  const edits = [...marks, ...contentIdRemovals(ops)];
  if (edits.length > 0) writePageContent(page.doc, page, spliceContent(content, edits));
  return addPageElements(tree, page, marked, layout);
}

/** Gives their number. */
function tagLinksAndFields(tree: TreeBuilder, page: PDFPage): number {
  const { context } = page.doc;
  let count = 0;
  for (const ref of resolveItems(page.doc, page.node.get(pdfName('Annots')))) {
    const annotation = context.lookup(ref);
    // One that is listed twice has its element already.
    if (!(ref instanceof PDFRef && annotation instanceof PDFDict) || entryAt(annotation, 'StructParent')) continue;
    const type = ANNOTATION_TAGS.get(nameAt(annotation, 'Subtype'));
    if (!type) continue;
    const element = tree.addElement(tree.document, type, context.obj({ Type: 'OBJR', Obj: ref, Pg: page.ref }), page);
    const description = textAt(annotation, 'Contents') ?? textAt(annotation, 'TU');
    if (description) element.dict.set(pdfName('Alt'), pdfText(description));
    annotation.set(pdfName('StructParent'), tree.addParent(element.ref));
    count++;
  }
  return count;
}

/** `items` are the engine's, by page index; `runningKeys` tell headers and footers, which become artifacts. */
export async function autoTag(
  doc: PDFDocument,
  items: readonly (readonly PageTextItem[])[],
  runningKeys: ReadonlySet<string>,
  onProgress?: (done: number, total: number) => void,
): Promise<TaggingCounts> {
  if (hasStructTree(doc)) throw new Error('Das Dokument hat schon Tags.');
  dropOldMarks(doc);
  const tree = new TreeBuilder(doc);
  const counts = { pages: 0, blocks: 0, figures: 0, tables: 0, annotations: 0 };
  for (const [index, page] of doc.getPages().entries()) {
    await breathe();
    for (const { kind } of tagContent(tree, page, items[index] ?? [], runningKeys)) {
      counts[kind === 'figure' ? 'figures' : kind === 'cell' ? 'tables' : 'blocks']++;
    }
    counts.annotations += tagLinksAndFields(tree, page);
    page.node.set(pdfName('Tabs'), pdfName('S'));
    counts.pages++;
    onProgress?.(counts.pages, doc.getPageCount());
  }
  tree.finish();
  return counts;
}
