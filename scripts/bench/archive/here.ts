/*
 * Loads the big document, checks it against PDF/A, converts it and saves it; the document itself
 * is built beforehand in prepare.
 */
import { assessPdfA, makePdfA } from '../../../src/checks/pdfa/make-pdfa.ts';
import { loadPdf, savePdf } from '../../../src/pdf/document.ts';
import { bigDocument } from '../big-document/document.ts';

/** The conversion ends with the pre-check. */
export async function prepare() {
  const bytes = await bigDocument();
  return async () => {
    const doc = await loadPdf(bytes);
    assessPdfA(doc);
    await makePdfA(doc);
    return savePdf(doc);
  };
}
