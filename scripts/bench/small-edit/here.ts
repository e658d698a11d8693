/*
 * Turns the first page through the program's own edit path. The document is opened once, and its
 * edits pile up over the runs.
 */
import { degrees } from '@cantoo/pdf-lib';
import { getDocument } from '../../../src/workspace/documents/document-store.ts';
import { editDocument } from '../../../src/workspace/documents/edit-document.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { bigDocument } from '../big-document/document.ts';
import { drawFirstPage } from './draw-page.ts';

export async function prepare() {
  const id = (await openDocumentBytes('Bench.pdf', await bigDocument()))!;
  return async () => {
    await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(180)));
    // Looked up again after the edit, so that the page is drawn from the proxy the store holds
    // now.
    await drawFirstPage(getDocument(id)!.proxy);
  };
}
