/*
 * Draws each scanned page at 300 dpi with pdf.js and lets Tesseract recognise it. The input and
 * the PDF worker are made once in prepare; the function it returns is one run, which starts its
 * own engine, keeps drawing a page ahead of the recognition, and ends both at the close.
 */
import { GlobalWorkerOptions, getDocument, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { createWorker, OEM, PSM } from 'tesseract.js';
import { scannedLetters } from './document.ts';

const FILES = { workerPath: '/ocr/worker.min.js', corePath: '/ocr', langPath: '/ocr' };

export async function prepare() {
  const bytes = await scannedLetters();
  GlobalWorkerOptions.workerSrc = workerUrl;
  const worker = new PDFWorker();
  return async () => {
    const starting = createWorker('deu', OEM.LSTM_ONLY, { ...FILES, cacheMethod: 'none', workerBlobURL: false });
    // pdf.js hands the buffer to its worker, so each run gives it a copy.
    const proxy = await getDocument({ data: bytes.slice(), worker }).promise;
    const canvas = document.createElement('canvas');
    const draw = async (number: number) => {
      if (number > proxy.numPages) return null;
      const page = await proxy.getPage(number);
      const viewport = page.getViewport({ scale: 300 / 72 });
      Object.assign(canvas, { width: viewport.width, height: viewport.height });
      await page.render({ canvas, viewport, intent: 'print' }).promise;
      return new Promise<Blob | null>((done) => canvas.toBlob(done));
    };
    let [engine, picture] = await Promise.all([starting, draw(1)]);
    await engine.setParameters({ tessedit_pageseg_mode: PSM.AUTO, preserve_interword_spaces: '1' });
    // While page 1 is recognised, page 2 is drawn. Past the last page draw gives null, which ends
    // the loop.
    for (let next = 2; picture; next++) {
      [, picture] = await Promise.all([engine.recognize(picture, {}, { text: false, blocks: true }), draw(next)]);
    }
    await Promise.all([engine.terminate(), proxy.loadingTask.destroy()]);
  };
}
