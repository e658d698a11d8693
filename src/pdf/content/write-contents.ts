/** Replaces the content of many pages. A worker compresses it while the caller goes on to the next pages. */

import type { PDFPage } from '@cantoo/pdf-lib';
import { askWorker } from '../../formats/ask-worker.ts';
import { setContentStream, writePageContent } from './page-content.ts';

/** Fewer bytes are compressed sooner than a worker starts. */
const BATCH_SIZE = 100_000;

/** One can't keep up with a caller that writes a page every few milliseconds. */
const MOST_WORKERS = 3;

interface PageContent {
  page: PDFPage;
  content: Uint8Array;
}

/** Works off its batches one after another. */
interface Lane {
  worker: Worker;
  batches: number;
  written: Promise<void>;
}

async function writeBatch(worker: Worker, batch: readonly PageContent[]): Promise<void> {
  const contents = batch.map(({ content }) => content);
  const transfer = contents.map(({ buffer }) => buffer);
  const options = { failure: 'Die Seiten ließen sich nicht schreiben.', keepAlive: true, transfer };
  const packed = await askWorker<Uint8Array[]>(worker, contents, options);
  for (const [index, { page }] of batch.entries())
    setContentStream(page, page.doc.context.stream(packed[index], { Filter: 'FlateDecode' }));
}

/** `write` takes the memory of `content` away. A page has its new content only when all is done. */
export async function writePageContents(
  work: (write: (page: PDFPage, content: Uint8Array) => void) => Promise<void>,
): Promise<void> {
  const lanes: Lane[] = [];
  let waiting: PageContent[] = [];
  let waitingSize = 0;

  const emptiestLane = () => {
    const [lane] = lanes.toSorted((a, b) => a.batches - b.batches);
    if (lane?.batches === 0 || lanes.length >= MOST_WORKERS) return lane;
    const worker = new Worker(new URL('./deflate-worker.ts', import.meta.url), { type: 'module' });
    lanes.push({ worker, batches: 0, written: Promise.resolve() });
    return lanes[lanes.length - 1];
  };

  const send = () => {
    const lane = emptiestLane();
    const batch = waiting;
    [waiting, waitingSize] = [[], 0];
    lane.batches++;
    lane.written = lane.written.then(() => writeBatch(lane.worker, batch)).finally(() => lane.batches--);
    // It is awaited at the end.
    lane.written.catch(() => {});
  };

  try {
    await work((page, content) => {
      waiting.push({ page, content });
      waitingSize += content.length;
      if (waitingSize >= BATCH_SIZE) send();
    });
    if (lanes.length === 0) for (const { page, content } of waiting) writePageContent(page.doc, page, content);
    else if (waiting.length > 0) send();
    await Promise.all(lanes.map(({ written }) => written));
  } finally {
    for (const { worker } of lanes) worker.terminate();
  }
}
