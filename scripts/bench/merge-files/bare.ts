/*
 * Merges twenty reports with pdf-lib alone, by loading them one after another and copying their
 * pages.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import { BARE_LOAD, BARE_SAVE, twentyReports } from './document.ts';

export async function prepare() {
  const files = await twentyReports();
  return async () => {
    const merged = await PDFDocument.create();
    for (const bytes of files) {
      const source = await PDFDocument.load(bytes, BARE_LOAD);
      // copyPages makes copies that belong to the new document but doesn't insert them.
      for (const page of await merged.copyPages(source, source.getPageIndices())) merged.addPage(page);
    }
    return merged.save(BARE_SAVE);
  };
}
