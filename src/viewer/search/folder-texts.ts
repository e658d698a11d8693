/** Reads the files of a searched folder in an engine worker of their own, so that the open documents stay quick. */

import type { PDFDocumentProxy, PDFWorker } from 'pdfjs-dist';
import { createRenderWorker, openRenderDocument } from '../../pdf/render-document.ts';
import type { ListedFile } from '../../workspace/files/pick-files.ts';
import { nextPageText, takePageTexts } from './page-text.ts';

/** One per page; null for a page that can't be read. */
type FileTexts = (string | null)[];

let folderSearchWorker: PDFWorker | null = null;

interface ReadFile {
  texts: FileTexts;
  /** Milliseconds since 1970, to tell whether the file is still the same. */
  modified: number;
}

/** By the record of the listing: two folders may hold files of the same name and size. */
const readFiles = new WeakMap<ListedFile, Promise<ReadFile | null>>();

async function readPages(proxy: PDFDocumentProxy): Promise<FileTexts> {
  const texts: FileTexts = [];
  for (let page = 1; page <= proxy.numPages; page++) texts.push(await nextPageText(proxy, page));
  return texts;
}

async function readFile(file: ListedFile): Promise<ReadFile | null> {
  let proxy: PDFDocumentProxy | undefined;
  try {
    const source = await file.read();
    const bytes = new Uint8Array(await source.arrayBuffer());
    if (!folderSearchWorker || folderSearchWorker.destroyed) folderSearchWorker = createRenderWorker();
    proxy = await openRenderDocument(bytes, { worker: folderSearchWorker });
    return { texts: await readPages(proxy), modified: source.lastModified };
  } catch {
    return null;
  } finally {
    await proxy?.loadingTask.destroy();
  }
}

/** Null for a file that is damaged, protected or no PDF. Read once per listing. */
export async function folderFileTexts(file: ListedFile): Promise<FileTexts | null> {
  let reading = readFiles.get(file);
  if (!reading) {
    reading = readFile(file);
    readFiles.set(file, reading);
  }
  return (await reading)?.texts ?? null;
}

/** Spares the document opened for a file to be read once more, so that its matches are marked at once. */
export async function shareFileTexts(file: ListedFile, source: File, proxy: PDFDocumentProxy): Promise<void> {
  const read = await readFiles.get(file);
  if (read?.modified === source.lastModified && read.texts.length === proxy.numPages) {
    takePageTexts(proxy, read.texts);
  }
}
