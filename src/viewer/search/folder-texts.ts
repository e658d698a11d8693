/** Reads the files of a searched folder in an engine worker of their own, so that the open documents stay quick. */

import type { PDFDocumentProxy, PDFWorker } from 'pdfjs-dist';
import { createRenderWorker, openRenderDocument } from '../../pdf/render-document.ts';
import type { ListedFile } from '../../workspace/files/pick-files.ts';
import { getPageText } from './page-text.ts';

/** One per page; null for a page that can't be read. */
export type FileTexts = (string | null)[];

let folderSearchWorker: PDFWorker | null = null;

/** By the record of the listing: two folders may hold files of the same name and size. */
const textsOfFiles = new WeakMap<ListedFile, Promise<FileTexts | null>>();

async function readPages(proxy: PDFDocumentProxy): Promise<FileTexts> {
  const texts: FileTexts = [];
  for (let page = 1; page <= proxy.numPages; page++) {
    texts.push(await getPageText(proxy, page).catch(() => null));
  }
  return texts;
}

async function readFile(file: ListedFile): Promise<FileTexts | null> {
  let proxy: PDFDocumentProxy | undefined;
  try {
    const bytes = new Uint8Array(await (await file.read()).arrayBuffer());
    if (!folderSearchWorker || folderSearchWorker.destroyed) folderSearchWorker = createRenderWorker();
    proxy = await openRenderDocument(bytes, { worker: folderSearchWorker });
    return await readPages(proxy);
  } catch {
    return null;
  } finally {
    await proxy?.loadingTask.destroy();
  }
}

/** Null for a file that is damaged, protected or no PDF. Read once per listing. */
export function folderFileTexts(file: ListedFile): Promise<FileTexts | null> {
  let texts = textsOfFiles.get(file);
  if (!texts) {
    texts = readFile(file);
    textsOfFiles.set(file, texts);
  }
  return texts;
}
