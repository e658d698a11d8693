/*
 * Converts the same Word file with the program's own code.
 */
import { convertToPdf } from '../../../src/convert/convert-to-pdf.ts';
import { wordFile } from './document.ts';

export async function prepare() {
  const bytes = wordFile();
  return () => convertToPdf('docx', bytes, 'Bench.docx');
}
