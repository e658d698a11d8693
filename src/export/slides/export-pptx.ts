/** Exports pages as slides: as pictures, or with their text in boxes over a picture of the rest. */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { loadPdf } from '../../pdf/document.ts';
import {
  blobOf,
  type ExportedFile,
  type ExportJob,
  mapPages,
  titleAndLanguage,
  withDrawnDocument,
} from '../export-job.ts';
import { renderPageImage } from '../images/page-images.ts';
import { slideFontOf } from '../layout/export-fonts.ts';
import { inkItems } from '../layout/inked-items.ts';
import { fontObjectOf, readPageLayers, withStrippedDocument } from '../layout/page-layers.ts';
import { plainPageText } from '../text/export-text.ts';
import { slideTextBoxes } from './slide-text-boxes.ts';
import { type SlideSource, writePptx } from './write-pptx.ts';

const PPTX_TYPE = 'application/vnd.openxmlformats-officedocument.presentationml.presentation';

async function pictureSlide(page: PDFPageProxy, dpi: number, signal?: AbortSignal): Promise<SlideSource> {
  const { width, height } = page.getViewport({ scale: 1 });
  const png = await renderPageImage(page, dpi, 'image/png', signal);
  return { png, size: [width, height], text: await plainPageText(page), texts: [] };
}

async function editableSlide(
  page: PDFPageProxy,
  stripped: PDFDocumentProxy,
  dpi: number,
  signal?: AbortSignal,
): Promise<SlideSource> {
  const layers = await readPageLayers(page, stripped, { dpi, signal });
  const png = layers.background!;
  const items = inkItems(layers.items, { fontOf: (fontId) => slideFontOf(fontObjectOf(page, fontId)), tidy: false });
  const texts = slideTextBoxes(items, layers.height);
  return { png, size: [layers.width, layers.height], text: texts.length > 0 ? '' : await plainPageText(page), texts };
}

export function exportPptx(asked: ExportJob, dpi: number, editableText: boolean): Promise<ExportedFile> {
  return withDrawnDocument(asked, async (proxy, job) => {
    const slides = editableText
      ? await withStrippedDocument(await loadPdf(job.bytes, job.password), job, (stripped) =>
          mapPages(proxy, job, (page) => editableSlide(page, stripped, dpi, job.signal)),
        )
      : await mapPages(proxy, job, (page) => pictureSlide(page, dpi, job.signal));
    const { title } = await titleAndLanguage(proxy, job);
    const text = `${slides.length === 1 ? 'Eine Folie' : `${slides.length} Folien`} exportiert.`;
    return {
      name: `${job.baseName}.pptx`,
      blob: blobOf(writePptx(slides, title), PPTX_TYPE),
      notice: { tone: 'ok', text },
    };
  });
}
