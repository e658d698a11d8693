/*
 * Loads the large scan with pdf-lib and hashes it with SHA-256, twice in a row for each run.
 */
import { ParseSpeeds, PDFDocument } from '@cantoo/pdf-lib';
import { largeScan } from './document.ts';

export async function prepare() {
  const bytes = await largeScan();
  const loadAndHash = async () => {
    await PDFDocument.load(bytes, { parseSpeed: ParseSpeeds.Fastest, updateMetadata: false });
    await crypto.subtle.digest('SHA-256', bytes);
  };
  // Once for signing, once for checking.
  return () => loadAndHash().then(loadAndHash);
}
