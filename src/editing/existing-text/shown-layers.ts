/** The engine tells the texts of all layers, yet nobody means to change one that isn't shown. */

import { PDFArray, PDFDict, type PDFPage, PDFRef } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { annotationId } from '../../annotations/builders/find-annotation.ts';
import type { ContentOp } from '../../pdf/content/content-ops.ts';
import { isHiddenBy } from '../../pdf/content/hidden-groups.ts';
import { pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import type { PageRuns } from '../../pdf/content/page-runs.ts';
import type { PageScene } from '../../pdf/content/page-scene.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { resourceChain } from '../../pdf/content/unused-resources.ts';
import { dictAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { layersInView } from '../../viewer/view-commands.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { isDrawnBy } from '../own-text/own-text-hits.ts';

/** The engine's ids of the layers that are switched off, as the document or the person has it. */
export async function hiddenLayers(proxy: PDFDocumentProxy): Promise<string[]> {
  const record = documentStore.getState().docs.find((each) => each.proxy === proxy);
  const inView = record && (await layersInView(record.id));
  const layers = inView ?? (await proxy.getOptionalContentConfig({ intent: 'display' }));
  return [...layers].filter(([, { visible }]) => !visible).map(([id]) => id);
}

/** Tells for the operation that opens marked content whether all in it is hidden. */
function readsHidden(page: PDFPage, layers: readonly string[]): (mark: ContentOp) => boolean {
  const groups = entryAt(dictAt(page.doc.catalog, 'OCProperties'), 'OCGs');
  const refs = groups instanceof PDFArray ? groups.asArray().filter((group) => group instanceof PDFRef) : [];
  const off = refs.filter((group) => layers.includes(annotationId(group)));
  const hidden = new Set(off.map((group) => page.doc.context.lookup(group, PDFDict)));
  const chain = resourceChain(page);
  return ({ operands: [tag, name] }) => {
    if (tag?.type !== 'name' || tag.value !== 'OC' || name?.type !== 'name') return false;
    return isHiddenBy(chain.map((list) => dictAt(dictAt(list, 'Properties'), name.value)).find(Boolean), hidden);
  };
}

const letters = (text: string) => text.replace(/\s/g, '');

/** Gives for a page whether a text of it is hidden. Layers often hold the same place in two languages. */
export function hiddenTexts(
  page: PDFPage,
  pageRuns: PageRuns,
  { settings }: PageScene,
  layers: readonly string[],
): (item: PageTextItem) => boolean {
  if (layers.length === 0) return () => false;
  const isHidden = readsHidden(page, layers);
  const hidden = pageRuns.runs.filter(({ index }) => settings.get(index)?.marks.some(isHidden));
  if (hidden.length === 0) return () => false;
  const texts = new Map<TextRun, string>();
  for (const { run, text = '' } of pageGlyphs(pageRuns)) texts.set(run, (texts.get(run) ?? '') + letters(text));
  const shown = pageRuns.runs.filter((run) => !hidden.includes(run));
  const spells = (run: TextRun, item: PageTextItem) => {
    const [one, other] = [texts.get(run) ?? '', letters(item.str)];
    return one.includes(other) || other.includes(one);
  };
  return (item) => isDrawnBy(hidden, item) && !shown.some((run) => isDrawnBy([run], item) && spells(run, item));
}
