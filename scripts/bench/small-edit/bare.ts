/*
 * Turns the first page with pdf-lib, saves the whole file and draws that page with pdf.js, as a
 * viewer would have to after an edit.
 */
import { degrees, ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import { GlobalWorkerOptions, getDocument, PDFWorker } from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { bigDocument } from '../big-document/document.ts';
import { drawFirstPage } from './draw-page.ts';

export async function prepare() {
  let bytes = await bigDocument();
  GlobalWorkerOptions.workerSrc = workerUrl;
  const worker = new PDFWorker();
  return async () => {
    const doc = await PDFDocument.load(bytes, { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false });
    doc.getPage(0).setRotation(degrees(180));
    // The next run loads what this one saved. The rotation is set, not added, so it stays at 180.
    bytes = await doc.save({ objectsPerTick: ParseSpeeds.Fastest });
    const shown = await getDocument({ data: bytes.slice(), worker }).promise;
    await drawFirstPage(shown);
    await shown.loadingTask.destroy();
  };
}
