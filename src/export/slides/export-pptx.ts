/** Exports pages as slides: as pictures, or with their text in boxes over a picture of the rest. */

import type { PDFPageProxy } from 'pdfjs-dist';
import {
  type ExportedFile,
  type ExportJob,
  largeBlobOf,
  mapPages,
  titleAndLanguage,
  withDrawnDocument,
  withPicturedDocument,
} from '../export-job.ts';
import { renderPageImage } from '../images/page-images.ts';
import { readLayoutPages } from '../layout/layout-pages.ts';
import type { LayoutPage } from '../layout/paragraphs/layout-paragraphs.ts';
import { plainPageText } from '../text/export-text.ts';
import { type SlideSource, writePptx } from './write-pptx.ts';

const PPTX_TYPE = 'application/vnd.openxmlformats-officedocument.presentationml.presentation';

/**
 * The size comes from the page at scale 1, so `dpi` changes only the sharpness of the picture, not
 * the slide. With `texts` empty the slide gets no text boxes; its words travel along in `text`.
 */
async function pictureSlide(page: PDFPageProxy, dpi: number, signal?: AbortSignal): Promise<SlideSource> {
  const { width, height } = page.getViewport({ scale: 1 });
  const png = await renderPageImage(page, dpi, 'image/png', signal);
  return { png, size: [width, height], text: await plainPageText(page), texts: [] };
}

/**
 * Here the visible paragraphs become `texts`, and only hidden text goes into `text`, empty if the
 * page has none.
 */
function editableSlide({ background, width, height, hiddenText, paras }: LayoutPage): SlideSource {
  return { png: background!, size: [width, height], text: hiddenText ?? '', texts: paras };
}

export function exportPptx(asked: ExportJob, dpi: number, editableText: boolean): Promise<ExportedFile> {
  // Both ways of opening the document hand over a `proxy` and a `job`, and everything inside works
  // with that `job`, not with `asked`.
  const withPages = editableText ? withDrawnDocument : withPicturedDocument;
  return withPages(asked, async (proxy, job) => {
    // Editable slides are read together for the whole document, pictures page by page; both end as
    // the same kind of slide source, so the writing below needn't tell them apart.
    const slides = editableText
      ? (await readLayoutPages(proxy, job, { target: 'slides', dpi })).map(editableSlide)
      : await mapPages(proxy, job, (page) => pictureSlide(page, dpi, job.signal));
    const { title } = await titleAndLanguage(proxy, job);
    // One slide gives "Eine Folie exportiert.", three give "3 Folien exportiert."
    const text = `${slides.length === 1 ? 'Eine Folie' : `${slides.length} Folien`} exportiert.`;
    return {
      name: `${job.baseName}.pptx`,
      blob: await largeBlobOf(await writePptx(slides, title), PPTX_TYPE),
      notice: { tone: 'ok', text },
    };
  });
}
