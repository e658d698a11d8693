/*
 * Does the groundwork of tagging without any tags: pdf.js reads the text of all pages, and pdf-lib
 * loads and saves the same bytes.
 */
import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import { GlobalWorkerOptions, getDocument, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { longDocument } from '../first-page/document.ts';

export async function prepare() {
  const bytes = await longDocument();
  GlobalWorkerOptions.workerSrc = workerUrl;
  const worker = new PDFWorker();
  return async () => {
    // Both start together. pdf.js gets a copy, because it passes its buffer to the worker while
    // pdf-lib still needs the bytes.
    const [proxy, doc] = await Promise.all([
      getDocument({ data: bytes.slice(), worker }).promise,
      PDFDocument.load(bytes, { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false }),
    ]);
    // All at once, so that the engine never waits for the next question.
    await Promise.all(doc.getPages().map(async (_, index) => (await proxy.getPage(index + 1)).getTextContent()));
    await doc.save({ objectsPerTick: ParseSpeeds.Fastest });
    setTimeout(() => proxy.loadingTask.destroy());
  };
}
