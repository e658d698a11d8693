/*
 * Retitles the big document through the program's own modifyPdf.
 */
import { modifyPdf } from '../../../src/pdf/document.ts';
import { bigDocument } from './document.ts';

export async function prepare() {
  const bytes = await bigDocument();
  return () => modifyPdf(bytes, (doc) => doc.setTitle('Bench'));
}
