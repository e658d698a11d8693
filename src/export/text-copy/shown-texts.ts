/** The engine tells the texts of all layers. This says which of them a view shows, as its layers are switched. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { TextItem } from 'pdfjs-dist/types/src/display/api.js';
import { switchLayers } from '../../annotations/layers/switch-layers.ts';
import { savePdf } from '../../pdf/document.ts';
import { loadPdfForChange } from '../../pdf/document-cache.ts';
import { removeHiddenLayers } from '../../protection/sanitising/remove-hidden-layers.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import type { Converters, ShownText } from '../../workspace/files/converters.ts';
import { withEngineDocument } from '../export-job.ts';

/** As a share of the text's size. */
const SAME_PLACE = 0.2;

async function readItems(proxy: PDFDocumentProxy, pageNumber: number): Promise<TextItem[]> {
  const page = await proxy.getPage(pageNumber);
  const { items } = await page.getTextContent({ includeMarkedContent: true, disableNormalization: true });
  return items.filter((item) => 'str' in item);
}

const withoutBlanks = (text: string) => text.replace(/\s/g, '');

/** Without the marks of a layer between them, texts of one line may have become one. */
function isWithin(item: TextItem, line: TextItem): boolean {
  const [a, b, c, d, x, y] = line.transform;
  const length = Math.hypot(a, b) || 1;
  const [right, up] = [item.transform[4] - x, item.transform[5] - y];
  const room = SAME_PLACE * Math.hypot(c, d);
  const along = (right * a + up * b) / length;
  return (
    Math.abs(up * a - right * b) / length <= room &&
    along >= -room &&
    along <= line.width + room &&
    withoutBlanks(line.str).includes(withoutBlanks(item.str))
  );
}

function compare(all: readonly TextItem[], left: readonly TextItem[]): ShownText[] {
  const texts: ShownText[] = [];
  for (const item of all) {
    const lineEnd = item.hasEOL ? '\n' : '';
    const before = texts.at(-1);
    if (!item.str && before) before.text += lineEnd;
    if (!item.str) continue;
    const isShown = item.str.trim() ? left.some((line) => isWithin(item, line)) : (before?.isShown ?? true);
    texts.push({ text: item.str + lineEnd, isShown });
  }
  return texts;
}

export const shownTexts: Awaited<ReturnType<Converters['shownTexts']>> = async (proxy, layers, pageNumbers) => {
  const texts = new Map<number, ShownText[]>();
  const record = documentStore.getState().docs.find((each) => each.proxy === proxy);
  // Some files can be shown but not changed.
  const doc = record && (await loadPdfForChange(record.bytes, record.password).catch(() => undefined));
  if (!doc) return texts;
  switchLayers(doc, layers);
  // Whoever copies a word out of a long document doesn't wait for all of its pages.
  for (let index = doc.getPageCount() - 1; index >= 0; index--)
    if (!pageNumbers.includes(index + 1)) doc.removePage(index);
  if (removeHiddenLayers(doc) === 0) return texts;
  return withEngineDocument({ bytes: await savePdf(doc), xfa: false }, async (copy) => {
    const numbers = pageNumbers.toSorted((one, other) => one - other);
    for (const [index, number] of numbers.entries()) {
      // Each document has a worker of its own.
      const [all, left] = await Promise.all([readItems(proxy, number), readItems(copy, index + 1)]);
      texts.set(number, compare(all, left));
    }
    return texts;
  });
};
