/** Exports pages as a Word file that looks like them and whose text can be edited. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { loadPdf } from '../../pdf/document.ts';
import { breathe } from '../../pdf/pause.ts';
import { type Barriers, findRulings } from '../../pdf/text/rulings.ts';
import {
  blobOf,
  type ExportedFile,
  type ExportJob,
  mapPages,
  titleAndLanguage,
  withDrawnDocument,
} from '../export-job.ts';
import { isFontAvailable, measureTextWidth } from '../layout/device-fonts.ts';
import { layoutFontOf } from '../layout/export-fonts.ts';
import { inkItems } from '../layout/inked-items.ts';
import { fontObjectOf, readPageLayers, withStrippedDocument } from '../layout/page-layers.ts';
import { seenRulings } from '../layout/seen-page.ts';
import { exportFlowText, NO_TEXT_NOTICE } from '../text/export-text.ts';
import { buildLayoutParagraphs, type LayoutPage } from './layout-paragraphs.ts';
import { DOCX_TYPE } from './word-styles.ts';
import { writeDocxLayout } from './write-docx-layout.ts';

const BACKGROUND_DPI = 150;

/** Word takes pages from 0.1 to 22 inches; in points. */
const SHORTEST_SIDE = 7.2;
const LONGEST_SIDE = 1584;

function zoomIntoLimits(page: PDFPageProxy): number {
  const { width, height } = page.getViewport({ scale: 1 });
  return Math.min(LONGEST_SIDE / Math.max(width, height), Math.max(1, SHORTEST_SIDE / Math.min(width, height)));
}

async function rulingsByPageNumber(doc: PDFDocument, { pageNumbers, signal }: ExportJob) {
  const rulings = new Map<number, Barriers>();
  for (const pageNumber of pageNumbers) {
    try {
      rulings.set(pageNumber, findRulings(doc, pageNumber - 1));
    } catch (error) {
      // They only keep the texts of table cells apart.
      console.warn(error);
    }
    await breathe();
    signal?.throwIfAborted();
  }
  return rulings;
}

async function buildLayoutPage(
  page: PDFPageProxy,
  stripped: PDFDocumentProxy,
  rulings: Barriers | undefined,
  signal?: AbortSignal,
): Promise<LayoutPage & { hasText: boolean }> {
  const layers = await readPageLayers(page, stripped, {
    zoom: zoomIntoLimits(page),
    dpi: BACKGROUND_DPI,
    skipBlank: true,
    signal,
  });
  const { width, height, background } = layers;
  const fontOf = (fontId: string) => layoutFontOf(fontObjectOf(page, fontId), isFontAvailable);
  const items = inkItems(layers.items, { fontOf, tidy: true });
  const paras = buildLayoutParagraphs(items, height, rulings && seenRulings(rulings, layers), measureTextWidth);
  return { width, height, background, paras, hasText: layers.items.length > 0 };
}

export function exportDocxLayout(asked: ExportJob): Promise<ExportedFile> {
  return withDrawnDocument(asked, async (proxy, job) => {
    const copy = await loadPdf(job.bytes, job.password);
    const rulings = await rulingsByPageNumber(copy, job);
    const pages = await withStrippedDocument(copy, job, (stripped) =>
      mapPages(proxy, job, (page) => buildLayoutPage(page, stripped, rulings.get(page.pageNumber), job.signal)),
    );
    const showsText = pages.some(({ paras }) => paras.length > 0);
    if (!showsText && pages.some(({ hasText }) => hasText)) {
      const flow = await exportFlowText({ ...job, onProgress: undefined }, 'docx');
      const text = 'Der erkannte Text steht als Fließtext in der Datei, ohne das Bild der Seiten.';
      return { ...flow, notice: flow.notice ?? { tone: 'info', text } };
    }
    const bytes = writeDocxLayout({ ...(await titleAndLanguage(proxy, job)), pages });
    return {
      name: `${job.baseName}.docx`,
      blob: blobOf(bytes, DOCX_TYPE),
      notice: showsText ? undefined : NO_TEXT_NOTICE,
    };
  });
}
