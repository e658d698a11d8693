/** Redacting doesn't look into attached files, which the person should know before. */

import { listWithMore } from '../../../formats/list-text.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { attachmentNames } from '../../../workspace/files/open-notices.ts';
import { hasAttachments } from '../apply-redactions.ts';

/** Empty for a document without any. */
export async function keptFilesNote({
  bytes,
  password,
  proxy,
}: Pick<OpenDocument, 'bytes' | 'password' | 'proxy'>): Promise<string> {
  if (!hasAttachments(await pdfDocumentCache(bytes, password))) return '';
  // Those that only hang on a page have none here.
  const names = (await attachmentNames(proxy)).map((name) => `„${name}“`);
  const which = names.length > 0 ? `: ${listWithMore(names)}` : '';
  return `Anlagen werden nicht geschwärzt${which}. „Dokument bereinigen“ entfernt sie.`;
}
