/*
 * Merges the twenty reports with the program's code, with a bookmark for each file.
 */
import { mergePdfs } from '../../../src/pages/merge/merge-pdfs.ts';
import { twentyReports } from './document.ts';

export async function prepare() {
  const files = (await twentyReports()).map((bytes, index) => ({ bytes, name: `Bericht ${index}.pdf` }));
  return () => mergePdfs(files, { bookmarkPerFile: true });
}
