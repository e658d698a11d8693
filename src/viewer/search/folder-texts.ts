/** Reads the files of a searched folder in an engine worker of their own, so that the open documents stay quick. */

import type { PDFDocumentProxy, PDFWorker } from 'pdfjs-dist';
import { createRenderWorker, openRenderDocument } from '../../pdf/render-document.ts';
import type { ListedFile } from '../../workspace/files/pick-files.ts';
import { isTextless, type KeptTexts, nextPageText, takePageTexts } from './page-text.ts';

let folderSearchWorker: PDFWorker | null = null;

interface ReadFile extends KeptTexts {
  /** Milliseconds since 1970, to tell whether the file is still the same. */
  modified: number;
}

/** By the record of the listing: two folders may hold files of the same name and size. */
const readFiles = new WeakMap<ListedFile, Promise<ReadFile | null>>();

async function readPages(proxy: PDFDocumentProxy): Promise<KeptTexts> {
  const texts: KeptTexts['texts'] = [];
  const textless = new Set<number>();
  for (let page = 1; page <= proxy.numPages; page++) {
    const text = await nextPageText(proxy, page);
    texts.push(text);
    if (text !== null && (await isTextless(proxy, page))) textless.add(page);
  }
  return { texts, textless };
}

async function readFile(file: ListedFile): Promise<ReadFile | null> {
  let proxy: PDFDocumentProxy | undefined;
  try {
    const source = await file.read();
    const bytes = new Uint8Array(await source.arrayBuffer());
    if (!folderSearchWorker || folderSearchWorker.destroyed) folderSearchWorker = createRenderWorker();
    proxy = await openRenderDocument(bytes, { worker: folderSearchWorker });
    return { ...(await readPages(proxy)), modified: source.lastModified };
  } catch {
    return null;
  } finally {
    await proxy?.loadingTask.destroy();
  }
}

/** Null for a file that is damaged, protected or no PDF. Read once per listing. */
export async function folderFileTexts(file: ListedFile): Promise<KeptTexts | null> {
  let reading = readFiles.get(file);
  if (!reading) {
    reading = readFile(file);
    readFiles.set(file, reading);
  }
  return reading;
}

/** Spares the document opened for a file to be read once more, so that its matches are marked at once. */
export async function shareFileTexts(file: ListedFile, source: File, proxy: PDFDocumentProxy): Promise<void> {
  const read = await readFiles.get(file);
  if (read?.modified === source.lastModified && read.texts.length === proxy.numPages) {
    takePageTexts(proxy, read);
  }
}
