/** Replaces the content of many pages. A worker compresses it while the caller goes on to the next pages. */

import type { PDFPage } from '@cantoo/pdf-lib';
import { askWorker } from '../../formats/ask-worker.ts';
import { setContentStream, writePageContent } from './page-content.ts';

/** Fewer bytes are compressed sooner than a worker starts. */
const BATCH_SIZE = 100_000;

/** `write` takes the memory of `content` away. A page has its new content only when all is done. */
export async function writePageContents(
  work: (write: (page: PDFPage, content: Uint8Array) => void) => Promise<void>,
): Promise<void> {
  let worker: Worker | undefined;
  let waiting: { page: PDFPage; content: Uint8Array }[] = [];
  let waitingSize = 0;
  let written = Promise.resolve();

  const send = (asked: Worker, batch: typeof waiting) => {
    written = written.then(async () => {
      const contents = batch.map(({ content }) => content);
      const transfer = contents.map(({ buffer }) => buffer);
      const options = { failure: 'Die Seiten ließen sich nicht schreiben.', keepAlive: true, transfer };
      const packed = await askWorker<Uint8Array[]>(asked, contents, options);
      for (const [index, { page }] of batch.entries())
        setContentStream(page, page.doc.context.stream(packed[index], { Filter: 'FlateDecode' }));
    });
    // It is awaited at the end.
    written.catch(() => {});
  };

  try {
    await work((page, content) => {
      waiting.push({ page, content });
      waitingSize += content.length;
      if (waitingSize < BATCH_SIZE) return;
      worker ??= new Worker(new URL('./deflate-worker.ts', import.meta.url), { type: 'module' });
      send(worker, waiting);
      [waiting, waitingSize] = [[], 0];
    });
    if (worker) send(worker, waiting);
    else for (const { page, content } of waiting) writePageContent(page.doc, page, content);
    await written;
  } finally {
    worker?.terminate();
  }
}
