/*
 * Redacts by turning pages into pictures: each page is drawn at 200 dpi, the marked area is
 * painted over, and the result goes as a JPEG into a new document. The marked input and the PDF
 * worker are shared by the runs, while each run opens and destroys its own pdf.js document.
 */
import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import { AnnotationMode, GlobalWorkerOptions, getDocument, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { AREA, markedDocument } from './document.ts';

const SCALE = 200 / 72;

/** Only the pictures: no text is laid over them. */
export async function prepare() {
  const bytes = await markedDocument();
  GlobalWorkerOptions.workerSrc = workerUrl;
  const worker = new PDFWorker();
  // From points to pixels: 120 becomes about 333.
  const [x1, y1, x2, y2] = AREA.map((value) => value * SCALE);
  return async () => {
    const task = getDocument({ data: bytes.slice(), worker, standardFontDataUrl: '/engine/standard_fonts/' });
    const proxy = await task.promise;
    const doc = await PDFDocument.create();
    for (let number = 1; number <= proxy.numPages; number++) {
      const page = await proxy.getPage(number);
      const viewport = page.getViewport({ scale: SCALE });
      const canvas = document.createElement('canvas');
      canvas.width = Math.ceil(viewport.width);
      canvas.height = Math.ceil(viewport.height);
      const context = canvas.getContext('2d', { willReadFrequently: true })!;
      // Drawing for print doesn't wait for animation frames.
      await page.render({ canvas, viewport, intent: 'print', annotationMode: AnnotationMode.DISABLE }).promise;
      // PDF counts y from the bottom, the canvas from the top. On a page 842 points high, the
      // upper edge at 640 lands about 561 pixels down.
      context.fillRect(x1, canvas.height - y2, x2 - x1, y2 - y1);
      const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.9));
      // Gives the pixels back at once instead of whenever the canvas is collected.
      canvas.width = 0;
      const [, , width, height] = page.view;
      doc.addPage([width, height]).drawImage(await doc.embedJpg(await blob!.arrayBuffer()), { width, height });
    }
    await task.destroy();
    return doc.save({ objectsPerTick: ParseSpeeds.Fastest });
  };
}
