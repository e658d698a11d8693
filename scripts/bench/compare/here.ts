/*
 * Opens two versions of a long document, reads them and compares words and formats. Both versions
 * are made beforehand; the second has an addition on three pages, and any other number of changes
 * fails the run.
 */
import {
  compareFormats,
  compareWords,
  openForComparing,
  readVersions,
} from '../../../src/pages/compare/compare-versions.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { longDocument } from '../first-page/document.ts';

export async function prepare() {
  const bytes = await longDocument();
  const changed = await modifyPdf(bytes, (doc) => {
    for (const pageIndex of [0, 150, 299]) doc.getPage(pageIndex).drawText('Nachtrag', { x: 50, y: 30, size: 10 });
  });
  return async () => {
    const versions = await Promise.all([openForComparing(bytes), openForComparing(changed)]);
    const texts = await readVersions(versions);
    const [{ changes }] = await Promise.all([compareWords(texts, {}), compareFormats(texts)]);
    if (changes.length !== 3) throw new Error(`${changes.length} changes`);
    // Closing waits for a later task, so that the run's result doesn't wait for it.
    setTimeout(() => versions.map((proxy) => proxy.loadingTask.destroy()));
  };
}
