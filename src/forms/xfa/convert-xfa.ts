/** Turns a dynamic XFA form into an ordinary PDF with fields, as the engine draws it and with what was typed. */

import { type PDFImage, StandardFonts } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { breathe } from '../../pdf/pause.ts';
import { drawXfaPage } from '../../pdf/xfa/xfa-layer.ts';
import { copyDrawing, type PageCopy } from './copy-drawing.ts';
import { type FoundField, readInput, writeFields } from './copy-fields.ts';
import '../../viewer/page-view/viewer.css';

/** `onProgress` is called after each page, and ends the conversion when it throws. */
export async function xfaToAcroForm(
  proxy: PDFDocumentProxy,
  title: string,
  onProgress?: (done: number, total: number) => void,
): Promise<Uint8Array> {
  if (!proxy.isPureXfa) throw new Error('Das Dokument hat kein dynamisches XFA-Formular.');
  const doc = await createPdf();
  doc.setTitle(title, { showInWindowTitleBar: true });
  doc.setLanguage('de-DE');
  const { Helvetica, HelveticaBold, HelveticaOblique, HelveticaBoldOblique } = StandardFonts;
  // drawText picks from this list by position: 1 is added for bold and 2 for italic, so the order
  // matters.
  const fonts = [Helvetica, HelveticaBold, HelveticaOblique, HelveticaBoldOblique].map((name) =>
    doc.embedStandardFont(name),
  );
  const found: FoundField[] = [];
  const pictures = new Map<string, PDFImage>();
  // The stage has to be in the document and laid out, since the copying measures boxes and reads
  // computed styles. That is why it is moved aside and transparent instead of not displayed.
  const stage = document.body.appendChild(document.createElement('div'));
  stage.style.cssText =
    'position:fixed;left:-30000px;top:0;opacity:0;pointer-events:none;color:#000;color-scheme:only light';
  try {
    for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
      await breathe();
      const source = await proxy.getPage(pageNumber);
      const xfaHtml = await source.getXfa();
      // Such a page adds none to the PDF, so page numbers of the two documents can differ from
      // here on.
      if (!xfaHtml) continue;
      const viewport = source.getViewport({ scale: 1 });
      stage.replaceChildren(drawXfaPage(proxy, xfaHtml, viewport, 'display'));
      // A picture that fails to decode doesn't end the conversion.
      await Promise.allSettled([...stage.querySelectorAll('img')].map((image) => image.decode()));
      // Only a layout makes the browser load the fonts that it needs.
      stage.getBoundingClientRect();
      await document.fonts.ready;
      const drawn = stage.querySelector('.xfaPage') ?? stage;
      const page = doc.addPage([viewport.width, viewport.height]);
      const copy: PageCopy = { page, origin: drawn.getBoundingClientRect(), fonts, pictures, inputs: [] };
      await copyDrawing(copy, drawn);
      // Inputs must be read while their page is on the stage, as the next round replaces it. The
      // index comes from the new document: if page 1 was skipped, fields of page 2 get index 0.
      found.push(...copy.inputs.map((input) => readInput(copy, input, doc.getPageCount() - 1)));
      onProgress?.(pageNumber, proxy.numPages);
    }
  } finally {
    // Also reached when `onProgress` throws.
    stage.remove();
  }
  if (doc.getPageCount() === 0) throw new Error('Das XFA-Formular hat keine Seiten, die sich umwandeln lassen.');
  // Waits for the last page because names have to be unique across the whole form.
  await writeFields(doc, found);
  return savePdf(doc);
}
