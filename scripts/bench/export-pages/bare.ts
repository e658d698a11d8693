/** Only the renderings at 150 dpi and their encoding. For Word the copy without text is made beforehand, unmeasured. */

import { GlobalWorkerOptions, getDocument, type PDFDocumentProxy, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { PAGE_NUMBERS, reportDocument } from './document.ts';

/**
 * One worker serves all documents and runs, so its start isn't paid for each file.
 */
function opener() {
  GlobalWorkerOptions.workerSrc = workerUrl;
  const worker = new PDFWorker();
  // The engine hands the buffer over to its worker, which leaves it empty here. The copy keeps the
  // bytes usable for the next run.
  return (bytes: Uint8Array) => getDocument({ data: bytes.slice(), worker }).promise;
}

async function draw(proxy: PDFDocumentProxy, number: number): Promise<HTMLCanvasElement> {
  const page = await proxy.getPage(number);
  // PDF measures in 1/72 inch, so the scale is about 2.08. A page of 595 by 842 points becomes
  // 1240 by 1755 pixels after rounding up.
  const viewport = page.getViewport({ scale: 150 / 72 });
  const canvas = document.createElement('canvas');
  canvas.width = Math.ceil(viewport.width);
  canvas.height = Math.ceil(viewport.height);
  // For printing, the engine doesn't wait for animation frames.
  await page.render({ canvas, viewport, intent: 'print' }).promise;
  return canvas;
}

/**
 * toBlob reports through a callback; the promise makes the encoding part of the awaited time.
 */
const encode = (canvas: HTMLCanvasElement) => new Promise((done) => canvas.toBlob(done));
const readPixels = (canvas: HTMLCanvasElement) =>
  canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);

export const pictures = {
  async prepare() {
    const [open, bytes] = [opener(), await reportDocument()];
    return async () => {
      const proxy = await open(bytes);
      for (const number of PAGE_NUMBERS) await encode(await draw(proxy, number));
      // Frees the document after each run; the worker was passed in and stays for the next.
      await proxy.loadingTask.destroy();
    };
  },
};

export const word = {
  async prepare() {
    const open = opener();
    const files = [await reportDocument(), await reportDocument({ withText: false })];
    return async () => {
      const proxies = await Promise.all(files.map(open));
      for (const number of PAGE_NUMBERS) {
        const canvases = await Promise.all(proxies.map((proxy) => draw(proxy, number)));
        canvases.forEach(readPixels);
        // Index 1 is the copy without text. The pixels of both drawings are read, but only this
        // one is encoded.
        await encode(canvases[1]);
      }
      for (const proxy of proxies) await proxy.loadingTask.destroy();
    };
  },
};
