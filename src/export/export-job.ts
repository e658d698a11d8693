/** What every export is given and gives back, and its own copy of the document in the rendering engine. */

import type { PDFDocumentProxy, PDFPageProxy, PDFWorker } from 'pdfjs-dist';
import { pdfDocumentCache } from '../pdf/document-cache.ts';
import { titleFromName } from '../pdf/metadata/title-from-name.ts';
import { breathe } from '../pdf/pause.ts';
import { createRenderWorker, openRenderDocument } from '../pdf/render-document.ts';
import type { ToastTone } from '../ui/notify.ts';
import { documentLanguage } from '../viewer/document-language.ts';
import { documentTitle } from '../viewer/document-title.ts';
import { withoutEncryption } from '../workspace/documents/plain-bytes.ts';

export interface ExportJob {
  /** The document's current state, with what was typed into its fields. */
  bytes: Uint8Array;
  password?: string;
  /** The view's document, which alone knows what the scripts of a dynamic form have shown and hidden. */
  shown?: PDFDocumentProxy;
  /** The document's name without its ending. */
  baseName: string;
  /** In the order in which they are exported. */
  pageNumbers: readonly number[];
  signal?: AbortSignal;
  /** The share of the pages that is done, 0 to 1. */
  onProgress?: (fraction: number) => void;
}

export interface ExportedFile {
  name: string;
  /** With its media type. */
  blob: Blob;
  /** What the person is told beside the download. */
  notice?: { tone: ToastTone; text: string };
  /** What a conversion changed in the copy. */
  changes?: { heading: string; notes: string[] };
}

/** There is no file, for reasons that the person can mend. They are shown in the panel. */
export class ExportRefusal extends Error {
  readonly reasons: readonly string[];

  constructor(...reasons: string[]) {
    super(reasons.join(' '));
    this.reasons = reasons;
  }
}

export function blobOf(content: Uint8Array | string | Uint8Array[], type: string): Blob {
  return new Blob([content].flat() as BlobPart[], { type });
}

/** Taken over by the browser in one go, a file of many pages would hold the window. */
const BLOB_PIECE = 1 << 20;

export async function largeBlobOf(content: Uint8Array | string, type: string): Promise<Blob> {
  const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content;
  const pieces: Blob[] = [];
  for (let at = 0; at < bytes.length; at += BLOB_PIECE) {
    pieces.push(blobOf(bytes.subarray(at, at + BLOB_PIECE), ''));
    await breathe();
  }
  return new Blob(pieces, { type });
}

/** Starting a worker takes longer than exporting a page, so it waits this long for the next export. */
const IDLE_MS = 20_000;
const idleWorkers = new Map<PDFWorker, ReturnType<typeof setTimeout>>();

function takeWorker(): PDFWorker {
  const [worker = createRenderWorker()] = idleWorkers.keys();
  clearTimeout(idleWorkers.get(worker));
  idleWorkers.delete(worker);
  return worker;
}

function releaseWorker(worker: PDFWorker): void {
  const end = () => {
    idleWorkers.delete(worker);
    worker.destroy();
  };
  idleWorkers.set(worker, setTimeout(end, IDLE_MS));
}

/** In a worker of its own, which keeps the view free. */
export async function withEngineDocument<Result>(
  { bytes, password, xfa }: { bytes: Uint8Array; password?: string; xfa?: boolean },
  use: (proxy: PDFDocumentProxy) => Promise<Result>,
): Promise<Result> {
  const worker = takeWorker();
  let proxy: PDFDocumentProxy | undefined;
  try {
    proxy = await openRenderDocument(bytes, { password, xfa, worker, fontNames: true });
    return await use(proxy);
  } finally {
    await proxy?.loadingTask.destroy();
    if (proxy) releaseWorker(worker);
    else worker.destroy();
  }
}

/** The engine gives a dynamic XFA form empty pages, so it has to become an ordinary PDF first. */
async function xfaAsOrdinaryPdf(form: PDFDocumentProxy, signal?: AbortSignal): Promise<Uint8Array> {
  const { xfaToAcroForm } = await import('../forms/xfa/convert-xfa.ts');
  return xfaToAcroForm(form, '', () => signal?.throwIfAborted());
}

/** The document with pages that can be drawn. `use` gets the job that holds its bytes. */
export function withDrawnDocument<Result>(
  job: ExportJob,
  use: (proxy: PDFDocumentProxy, job: ExportJob) => Promise<Result>,
): Promise<Result> {
  return withEngineDocument(job, async (proxy) => {
    if (!proxy.isPureXfa) return use(proxy, job);
    const ordinary = { ...job, bytes: await xfaAsOrdinaryPdf(job.shown ?? proxy, job.signal), password: undefined };
    return withEngineDocument({ ...ordinary, xfa: false }, (converted) => use(converted, ordinary));
  });
}

/** The job itself when no field lacks letters of what it holds. */
async function withWholeFields(job: ExportJob, proxy: PDFDocumentProxy): Promise<ExportJob> {
  try {
    if (!(await proxy.getFieldObjects())) return job;
    const { withWholeEntries } = await import('../forms/fields/whole-entries.ts');
    const plain = await withoutEncryption(job.bytes, job.password);
    const bytes = await withWholeEntries(plain);
    return bytes === plain ? job : { ...job, bytes, password: undefined };
  } catch (error) {
    // Failing to look must not keep anything from being exported.
    console.warn(error);
    return job;
  }
}

/**
 * For pictures of the pages. Other programs leave out letters that their font lacks; the view shows them all the same, and
 * so must pictures.
 */
export function withPicturedDocument<Result>(
  asked: ExportJob,
  use: (proxy: PDFDocumentProxy, job: ExportJob) => Promise<Result>,
): Promise<Result> {
  return withDrawnDocument(asked, async (proxy, job) => {
    const whole = await withWholeFields(job, proxy);
    return whole === job ? use(proxy, job) : withEngineDocument(whole, (mended) => use(mended, whole));
  });
}

/** One page after another; each lets go of its pictures when it is done. */
export async function mapPages<Result>(
  proxy: PDFDocumentProxy,
  { pageNumbers, signal, onProgress }: ExportJob,
  read: (page: PDFPageProxy) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (const pageNumber of pageNumbers) {
    signal?.throwIfAborted();
    const page = await proxy.getPage(pageNumber);
    results.push(await read(page));
    page.cleanup();
    onProgress?.(results.length / pageNumbers.length);
    await breathe();
  }
  return results;
}

export async function titleAndLanguage(proxy: PDFDocumentProxy, { baseName, bytes, password }: ExportJob) {
  const fromName = () =>
    pdfDocumentCache(bytes, password)
      .then((doc) => titleFromName(doc, baseName))
      .catch(() => baseName);
  const title = (await documentTitle(proxy)) ?? (await fromName());
  const lang = await documentLanguage(proxy);
  // Office files take only language tags here, and documents hold all sorts of things.
  return { title, lang: lang && /^[a-z]{2,3}(-[a-z\d]{1,8})*$/i.test(lang) ? lang : 'de-DE' };
}
