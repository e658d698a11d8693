/** What redacting takes from the whole document, which the person should know before. */

import { isTagged } from '../../../checks/catalog-readers.ts';
import { readConformanceClaims } from '../../../checks/conformance-claims.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';

/** Empty for a document without tags and marks of standards. */
export async function lostStructureNote({
  bytes,
  password,
}: Pick<OpenDocument, 'bytes' | 'password'>): Promise<string> {
  const doc = await pdfDocumentCache(bytes, password);
  const claims = readConformanceClaims(doc).filter((claim) => !claim.startsWith('PDF/X'));
  return [
    isTagged(doc) &&
      'Die Tags für Screenreader entfallen, weil auch in ihnen geschwärzte Wörter stehen können. „Barrierefreiheit“ erzeugt danach neue.',
    claims.length > 0 && `Das Dokument ist danach nicht mehr als ${claims.join(' und ')} gekennzeichnet.`,
  ]
    .filter(Boolean)
    .join(' ');
}
