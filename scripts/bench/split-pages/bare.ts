/*
 * Splits a report into single pages with pdf-lib: the source is loaded once a run, then each page
 * is copied into a document of its own and saved.
 */
import { PDFDocument } from '@cantoo/pdf-lib';
import { BARE_LOAD, BARE_SAVE, report } from '../merge-files/document.ts';

export async function prepare() {
  const bytes = await report(300);
  return async () => {
    const source = await PDFDocument.load(bytes, BARE_LOAD);
    const parts = [];
    for (const index of source.getPageIndices()) {
      const part = await PDFDocument.create();
      part.addPage((await part.copyPages(source, [index]))[0]);
      parts.push(await part.save(BARE_SAVE));
    }
    return parts;
  };
}
