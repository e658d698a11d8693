/*
 * Exports the same generated report as PNG or as Word. Generating it happens in prepare, so the
 * returned function holds nothing but the export.
 */
import { exportPages, type PageFormat } from '../../../src/export/export-pages.ts';
import { PAGE_NUMBERS, reportDocument } from './document.ts';

const exportAs = (format: PageFormat) => ({
  async prepare() {
    const bytes = await reportDocument();
    return () => exportPages({ bytes, baseName: 'Bericht', pageNumbers: PAGE_NUMBERS }, format);
  },
});

export const pictures = exportAs('png');
export const word = exportAs('docx');
