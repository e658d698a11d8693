/** What a document's signatures lock, and whether the person wants to change it all the same. */

import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { createStore } from '../../ui/create-store.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { isSigned } from '../../workspace/documents/file-marks.ts';

/** By document id. */
export const freedStore = createStore<Record<string, true>>(() => ({}));

/** The widgets, as the rendering engine names them. */
export async function lockedWidgetsOf({
  bytes,
  password,
}: Pick<OpenDocument, 'bytes' | 'password'>): Promise<Set<string>> {
  if (!isSigned(bytes)) return new Set();
  const { lockedWidgetIds } = await import('./locked-fields.ts');
  return lockedWidgetIds(await pdfDocumentCache(bytes, password));
}
