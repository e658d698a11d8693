/*
 * Stamps the shared footer on the big document. Loading and saving belong to the run, because
 * modifyPdf starts from bytes.
 */
import { stampHeaderFooter } from '../../../src/editing/marks/page-marks.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { bigDocument } from '../big-document/document.ts';
import { FOOTER } from './footer.ts';

export async function prepare() {
  const bytes = await bigDocument();
  return () => modifyPdf(bytes, (doc) => stampHeaderFooter(doc, FOOTER));
}
