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
    const [engine, proxy] = await Promise.all([
      createWorker('deu', OEM.LSTM_ONLY, { ...FILES, cacheMethod: 'none', workerBlobURL: false }),
      getDocument({ data: bytes.slice(), worker }).promise,
    ]);
    await engine.setParameters({ tessedit_pageseg_mode: PSM.AUTO, preserve_interword_spaces: '1' });
    const canvas = document.createElement('canvas');
    for (let number = 1; number <= proxy.numPages; number++) {
      const page = await proxy.getPage(number);
      const viewport = page.getViewport({ scale: 300 / 72 });
      Object.assign(canvas, { width: viewport.width, height: viewport.height });
      await page.render({ canvas, viewport, intent: 'print' }).promise;
      await engine.recognize(canvas, {}, { text: false, blocks: true });
    }
    await Promise.all([engine.terminate(), proxy.loadingTask.destroy()]);
  };
}
