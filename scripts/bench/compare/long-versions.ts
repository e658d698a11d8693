/*
 * Times the comparison of a long document with a changed copy, at 1,000 and at 5,000 pages, and
 * reports the window's longest block too. The sizes run one after the other, so neither slows the
 * other down.
 */
import {
  compareFormats,
  compareWords,
  openForComparing,
  readVersions,
} from '../../../src/pages/compare/compare-versions.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { longDocument } from '../first-page/document.ts';
import { longestBlock } from '../longest-block.ts';

/** Both are compared in all, with one page in a hundred changed. */
async function compare(pages: number): Promise<string> {
  const before = await longDocument(pages);
  const after = await modifyPdf(before, (doc) => {
    // Pages 0, 100, 200 and so on are changed: 10 of 1,000 and 50 of 5,000. The check below
    // expects pages / 100 changes, so the number of pages must be a multiple of 100.
    for (let index = 0; index < pages; index += 100)
      doc.getPage(index).drawText('Nachtrag', { x: 50, y: 30, size: 10 });
  });
  const start = performance.now();
  const block = await longestBlock(async () => {
    const versions = await Promise.all([openForComparing(before), openForComparing(after)]);
    const texts = await readVersions(versions);
    const [{ changes }] = await Promise.all([compareWords(texts, {}), compareFormats(texts)]);
    if (changes.length !== pages / 100) throw new Error(`${changes.length} changes`);
    for (const { loadingTask } of versions) void loadingTask.destroy();
  });
  const seconds = (performance.now() - start) / 1000;
  return `${pages} pages ${seconds.toFixed(1)} s, longest block ${block} ms`;
}

export async function measure(): Promise<string> {
  return [await compare(1000), await compare(5000)].join('; ');
}
