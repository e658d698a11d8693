/** What a bar only covers on the page stands in the open where the text goes alone. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { pagesWithHiding } from '../../protection/sanitising/blackened-text.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import type { ExportJob } from '../export-job.ts';

type Asked = Pick<ExportJob, 'bytes' | 'password' | 'pageNumbers' | 'signal'>;

/**
 * Whatever fails, be it the password, a page or an abort, counts as no covered text, so callers
 * need not handle errors. Page numbers start at 1, while `getPage` is asked from 0 here.
 */
export async function showsCoveredText({ bytes, password, pageNumbers, signal }: Asked): Promise<boolean> {
  const pages = await pdfDocumentCache(bytes, password)
    .then((doc) =>
      pagesWithHiding(
        doc,
        signal,
        pageNumbers.map((number) => doc.getPage(number - 1)),
      ),
    )
    .catch(() => []);
  return pages.some(({ hiding }) => hiding.has('black') || hiding.has('cover'));
}

/** For pages whose text was copied. */
export async function noteCoveredTexts(proxy: PDFDocumentProxy, pageNumbers: readonly number[]): Promise<void> {
  // Found by identity of the proxy. When the document has been closed or replaced meanwhile, there
  // is no note. The record supplies the bytes and password for the check.
  const record = documentStore.getState().docs.find((each) => each.proxy === proxy);
  if (record && (await showsCoveredText({ ...record, pageNumbers })))
    notify.info('Im PDF steht unter deckenden Flächen noch Text. Im kopierten Text ist er offen zu lesen.');
}
