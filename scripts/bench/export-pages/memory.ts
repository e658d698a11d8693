import { exportPages } from '../../../src/export/export-pages.ts';
import { longDocument } from '../first-page/document.ts';

const PAGES = 300;
const SAMPLE_EVERY = 50;

/** The memory of all of the browser's processes while the export runs. */
export async function measure(): Promise<string> {
  const samples: Promise<number>[] = [];
  const pageNumbers = Array.from({ length: PAGES }, (_, index) => index + 1);
  const onProgress = (fraction: number) => {
    if (Math.round(fraction * PAGES) % SAMPLE_EVERY === 0) samples.push(window.browserMemory());
  };
  await exportPages({ bytes: await longDocument(), baseName: 'Vertrag', pageNumbers, onProgress }, 'docx');
  return `${(await Promise.all(samples)).map((bytes) => (bytes / 1e9).toFixed(1)).join(', ')} GB`;
}
