/*
 * Reads the text of the long document with bare pdf.js, page after page, and adds up its letters.
 * Each run opens the document anew in the shared worker.
 */
import { GlobalWorkerOptions, getDocument, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { longDocument } from '../first-page/document.ts';

export async function prepare() {
  const bytes = await longDocument();
  GlobalWorkerOptions.workerSrc = workerUrl;
  const worker = new PDFWorker();
  return async () => {
    const proxy = await getDocument({ data: bytes.slice(), worker }).promise;
    let letters = 0;
    for (let number = 1; number <= proxy.numPages; number++) {
      const { items } = await (await proxy.getPage(number)).getTextContent();
      for (const item of items) if ('str' in item) letters += item.str.length;
    }
    // Put off, so that the run ends without waiting for it.
    setTimeout(() => proxy.loadingTask.destroy());
    return letters;
  };
}
