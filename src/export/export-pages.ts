/** From a format and its options to the file. Each exporter is loaded when it is first used. */

import type { ExportedFile, ExportJob } from './export-job.ts';
import type { SheetContent } from './sheets/sheet-rows.ts';

export type PageFormat = 'docx' | 'odt' | 'xlsx' | 'pptx' | 'html' | 'rtf' | 'txt' | 'png' | 'jpg' | 'tiff';

export interface PageExportOptions {
  /** Of pictures and slides. */
  dpi: number;
  sheets: SheetContent;
  /** On slides. */
  editableText: boolean;
  wordLayout: 'page' | 'flow';
}

const DEFAULT_EXPORT_OPTIONS: PageExportOptions = {
  dpi: 150,
  sheets: 'tables',
  editableText: true,
  wordLayout: 'page',
};

export async function exportPages(
  job: ExportJob,
  format: PageFormat,
  options: Partial<PageExportOptions> = {},
): Promise<ExportedFile> {
  // A key left out of `options` gets its default, but one present with the value undefined
  // overrides it, since the spread copies it over.
  const { dpi, sheets, editableText, wordLayout } = { ...DEFAULT_EXPORT_OPTIONS, ...options };
  // Has to come before the switch, which doesn't look at `wordLayout`: there, docx falls to the
  // default branch, which is right only for 'flow'.
  if (format === 'docx' && wordLayout === 'page') {
    return (await import('./word/export-docx-layout.ts')).exportDocxLayout(job);
  }
  switch (format) {
    case 'png':
    case 'jpg':
      return (await import('./images/export-images.ts')).exportImages(job, format, dpi);
    case 'tiff':
      return (await import('./images/export-images.ts')).exportTiff(job, dpi);
    case 'xlsx':
      return (await import('./sheets/export-xlsx.ts')).exportXlsx(job, sheets);
    case 'pptx':
      return (await import('./slides/export-pptx.ts')).exportPptx(job, dpi, editableText);
    case 'txt':
      return (await import('./text/export-text.ts')).exportText(job);
    // Takes docx with the 'flow' layout, odt, html and rtf. `dpi`, `sheets` and `editableText`
    // have no effect here. A format added to `PageFormat` without its own case would land here
    // too.
    default:
      return (await import('./text/export-text.ts')).exportFlowText(job, format);
  }
}
