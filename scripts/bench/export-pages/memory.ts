import { exportPages } from '../../../src/export/export-pages.ts';
import { longDocument } from '../first-page/document.ts';
import { longestBlock } from '../longest-block.ts';

const PAGES = 1000;
const SAMPLE_EVERY = 200;

/** The memory of all of the browser's processes while the export runs, and how long the window didn't answer. */
export async function measure(): Promise<string> {
  const samples: Promise<number>[] = [];
  const pageNumbers = Array.from({ length: PAGES }, (_, index) => index + 1);
  const onProgress = (fraction: number) => {
    if (Math.round(fraction * PAGES) % SAMPLE_EVERY === 0) samples.push(window.browserMemory());
  };
  const bytes = await longDocument(PAGES);
  const block = await longestBlock(() => exportPages({ bytes, baseName: 'Vertrag', pageNumbers, onProgress }, 'docx'));
  return `${(await Promise.all(samples)).map((bytes) => (bytes / 1e9).toFixed(1)).join(', ')} GB, longest block ${block} ms`;
}
