/** Exports pages as a Word file that looks like them and whose text can be edited. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { type ExportedFile, type ExportJob, largeBlobOf, titleAndLanguage, withDrawnDocument } from '../export-job.ts';
import { readLayoutPages } from '../layout/layout-pages.ts';
import { exportFlowText, NO_TEXT_NOTICE } from '../text/export-text.ts';
import { DOCX_TYPE } from './word-styles.ts';
import { writeDocxLayout } from './write-docx-layout.ts';

const BACKGROUND_DPI = 150;

const SCAN_NOTICE: ExportedFile['notice'] = {
  tone: 'info',
  text: 'Gescannte Seiten stehen als Bild in der Datei. Ihren erkannten Text gibt der Aufbau „Fließtext“ aus.',
};

/** Word takes pages from 0.1 to 22 inches; in points. */
const SHORTEST_SIDE = 7.2;
const LONGEST_SIDE = 1584;

/**
 * The cap on the long side is applied last, so it wins where both limits can't be met. An A4 page
 * of 595 by 842 points keeps 1, as min(1.88, max(1, 0.01)) shows; a page 3168 points long gets
 * 0.5.
 */
function zoomIntoLimits(page: PDFPageProxy): number {
  const { width, height } = page.getViewport({ scale: 1 });
  return Math.min(LONGEST_SIDE / Math.max(width, height), Math.max(1, SHORTEST_SIDE / Math.min(width, height)));
}

export function exportDocxLayout(asked: ExportJob): Promise<ExportedFile> {
  return withDrawnDocument(asked, async (proxy, job) => {
    const pages = await readLayoutPages(proxy, job, { target: 'word', dpi: BACKGROUND_DPI, zoomOf: zoomIntoLimits });
    const showsText = pages.some(({ paras }) => paras.length > 0);
    const hidesText = pages.some(({ hiddenText }) => hiddenText);
    // Recognised text that can't be seen leaves nothing to place, so the flow text export takes
    // over, with its own progress reports switched off. A notice that it returns goes before the
    // one written here.
    if (!showsText && hidesText) {
      const flow = await exportFlowText({ ...job, onProgress: undefined }, 'docx');
      const text = 'Der erkannte Text steht als Fließtext in der Datei, ohne das Bild der Seiten.';
      return { ...flow, notice: flow.notice ?? { tone: 'info', text } };
    }
    const bytes = await writeDocxLayout({ ...(await titleAndLanguage(proxy, job)), pages });
    // From here on hidden text means that other pages or paragraphs do show text, so the scan
    // notice fits; a file without either kind gets the notice about missing text.
    return {
      name: `${job.baseName}.docx`,
      blob: await largeBlobOf(bytes, DOCX_TYPE),
      notice: hidesText ? SCAN_NOTICE : showsText ? undefined : NO_TEXT_NOTICE,
    };
  });
}
