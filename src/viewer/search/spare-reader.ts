/**
 * The shared engine worker can be busy for seconds drawing scanned pages. What only reads text then asks a copy of the
 * document in a worker of its own, which goes as soon as nobody reads.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { createRenderWorker, openRenderDocument } from '../../pdf/render-document.ts';
import { documentStore, type OpenDocument } from '../../workspace/documents/document-store.ts';

const PATIENCE_MS = 150;
const IDLE_MS = 1000;
/** Bytes. Larger files aren't held in memory once more; reading them waits. */
const LARGEST = 2 ** 26;

interface Copy {
  opening: Promise<PDFDocumentProxy>;
  readers: number;
  closing?: ReturnType<typeof setTimeout>;
  close: () => void;
}

const copies = new WeakMap<PDFDocumentProxy, Copy>();

function openCopy({ proxy, bytes, password }: OpenDocument): Copy {
  const worker = createRenderWorker();
  const opening = openRenderDocument(bytes, { worker, password });
  const close = () => {
    copies.delete(proxy);
    opening
      .then(({ loadingTask }) => loadingTask.destroy())
      .catch(() => {})
      .finally(() => worker.destroy());
  };
  const copy = { opening, readers: 0, close };
  copies.set(proxy, copy);
  return copy;
}

type Read<T> = (document: PDFDocumentProxy) => Promise<T>;

async function readFromCopy<T>(copy: Copy, read: Read<T>): Promise<T> {
  clearTimeout(copy.closing);
  copy.readers++;
  try {
    return await read(await copy.opening);
  } finally {
    copy.readers--;
    if (copy.readers === 0) copy.closing = setTimeout(copy.close, IDLE_MS);
  }
}

/** `read` may be asked twice: with the document itself, and with a copy of it. */
export async function readWithoutWaiting<T>(proxy: PDFDocumentProxy, read: Read<T>): Promise<T> {
  const known = copies.get(proxy);
  if (known) return readFromCopy(known, read).catch(() => read(proxy));
  const answer = read(proxy);
  const patience = new Promise((resolve) => setTimeout(resolve, PATIENCE_MS, 'busy'));
  if ((await Promise.race([answer, patience])) !== 'busy') return answer;
  const record = documentStore.getState().docs.find((doc) => doc.proxy === proxy);
  if (!record || record.bytes.length > LARGEST) return answer;
  return Promise.any([answer, readFromCopy(copies.get(proxy) ?? openCopy(record), read)]).catch(() => answer);
}
