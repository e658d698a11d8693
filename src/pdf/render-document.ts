/** Opens bytes in the rendering engine. Every caller gets its own document; all share one engine worker. */

import {
  GlobalWorkerOptions,
  getDocument,
  InvalidPDFException,
  PasswordException,
  PasswordResponses,
  PDFDataRangeTransport,
  type PDFDocumentLoadingTask,
  type PDFDocumentProxy,
  PDFWorker,
  VerbosityLevel,
} from 'pdfjs-dist';
import { ENGINE_WORKER, RENDER_ASSETS_PATH, takeEngineWorker } from './engine-worker.ts';
import { MissingPartError, PasswordError, PdfError } from './pdf-error.ts';
import { mendedBytes } from './saved-by-engine.ts';
import { loadXfaLayer } from './xfa/loaded-layer.ts';

export { PasswordError };

interface RenderOptions {
  password?: string;
  /** Another engine worker than the shared one, for long work that must not hold up the view. */
  worker?: PDFWorker;
  /** False shows the plain form that lies beneath an XFA form. */
  xfa?: boolean;
  /** The engine's font objects tell their names; it then keeps the font files in memory. */
  fontNames?: boolean;
  /** False leaves the pictures out of what the engine tells of a page: decoding them takes most of the time. */
  pictures?: boolean;
}

const VERBOSITY = VerbosityLevel.ERRORS;

let sharedWorker: Promise<PDFWorker> | null = null;

async function firstWorker(): Promise<PDFWorker> {
  const port = await takeEngineWorker();
  if (!port) return createRenderWorker();
  // The engine's types know only the empty case.
  return new PDFWorker({ port: port as unknown as null, verbosity: VERBOSITY });
}

function engineWorker(): Promise<PDFWorker> {
  sharedWorker ??= firstWorker();
  return sharedWorker;
}

const workerOf = async ({ worker }: RenderOptions) => worker ?? (await engineWorker());

/** The engine's code takes a while to start. Called early, the first document needn't wait for it. Ends when it is there. */
export async function startRenderEngine(): Promise<void> {
  await (await engineWorker()).promise;
}

/** A worker of its own; whoever makes one destroys it. */
export function createRenderWorker(): PDFWorker {
  GlobalWorkerOptions.workerSrc = ENGINE_WORKER;
  return new PDFWorker({ verbosity: VERBOSITY });
}

/** Of a larger file the engine gets only the pieces that it asks for: a whole copy would hold the window, and the memory. */
const WHOLE_UP_TO = 32 * 1024 * 1024;
/** Small enough that reading all pages of a scan doesn't bring their pictures along; yet smaller ones cost time. */
const PIECE = 128 * 1024;

class PiecesOfFile extends PDFDataRangeTransport {
  #bytes: Uint8Array;

  constructor(bytes: Uint8Array) {
    super(bytes.length, null);
    this.#bytes = bytes;
  }

  override requestDataRange(begin: number, end: number): void {
    this.onDataRange(begin, this.#bytes.slice(begin, end));
  }

  /** The document is closed. Views hold on to it until they are drawn again, which mustn't keep the file in memory. */
  override abort(): void {
    this.#bytes = new Uint8Array();
  }
}

function createRenderLoadingTask(bytes: Uint8Array, worker: PDFWorker, options: RenderOptions): PDFDocumentLoadingTask {
  return getDocument({
    // The engine takes the bytes it is given away from the caller.
    ...(bytes.length > WHOLE_UP_TO
      ? { range: new PiecesOfFile(bytes), rangeChunkSize: PIECE, disableStream: true }
      : { data: bytes.slice() }),
    password: options.password,
    worker,
    enableXfa: options.xfa !== false,
    // The views read their pages themselves (`page-view/read-pages.ts`). For bytes in memory it changes nothing else.
    disableAutoFetch: true,
    cMapUrl: `${RENDER_ASSETS_PATH}cmaps/`,
    cMapPacked: true,
    fontExtraProperties: options.fontNames,
    maxImageSize: options.pictures === false ? 0 : -1,
    standardFontDataUrl: `${RENDER_ASSETS_PATH}standard_fonts/`,
    iccUrl: `${RENDER_ASSETS_PATH}iccs/`,
    wasmUrl: `${RENDER_ASSETS_PATH}wasm/`,
    verbosity: VERBOSITY,
  });
}

/**
 * The engine can't save every XFA form it can show. Trying that out is quick and happens in its worker; only a form that
 * fails is opened once more, from a copy in which the parts of the form lie as the engine needs them.
 */
async function savableForm(doc: PDFDocumentProxy, bytes: Uint8Array, options: RenderOptions) {
  const isSavable = await doc.saveDocument().then(
    () => true,
    () => false,
  );
  if (isSavable) return doc;
  const { withXfaPackets } = await import('./xfa/xfa-packets.ts');
  const apart = await withXfaPackets(bytes, options.password);
  if (apart === bytes) return doc;
  const task = createRenderLoadingTask(apart, await workerOf(options), options);
  const other = await task.promise;
  if (!other.isPureXfa) {
    void task.destroy();
    return doc;
  }
  void doc.loadingTask.destroy();
  return other;
}

async function documentOf(task: PDFDocumentLoadingTask, bytes: Uint8Array, options: RenderOptions) {
  const doc = await task.promise;
  if (doc.numPages < 1) throw new InvalidPDFException('No pages');
  if (!doc.isPureXfa) return doc;
  await loadXfaLayer();
  // A form that can only be read is better than none.
  const form = await savableForm(doc, bytes, options).catch(() => doc);
  await form.getPage(1);
  return form;
}

/** A download that broke off has no list of its objects, and the engine finds none that lie packed together. */
async function openMended(bytes: Uint8Array, options: RenderOptions): Promise<PDFDocumentProxy | undefined> {
  const { mendedFile } = await import('./mended-file.ts');
  const mended = await mendedFile(bytes).catch((error) => {
    if (error instanceof PdfError && error.kind === 'encryption') throw error;
    return undefined;
  });
  const doc = mended && (await createRenderLoadingTask(mended, await workerOf(options), options).promise);
  if (doc) mendedBytes.set(doc, mended);
  return doc;
}

/**
 * Where the list of its objects broke off, or its list of pages names one that is missing, the engine opens a file with
 * the few pages that it still finds. The first and the last it has read already.
 */
async function lacksPages(doc: PDFDocumentProxy): Promise<boolean> {
  return Promise.all([doc.getPage(1), doc.getPage(doc.numPages)]).then(
    () => false,
    () => true,
  );
}

/** So says the engine's worker (`scripts/engine-late-parts.mjs`). */
const LATE_PARTS_MISSING = /late parts are missing/;

/**
 * Fails with a PasswordError when the document needs another password, with a MissingPartError when the program can't load
 * what it takes to show the form, else with the engine's own error.
 */
export async function openRenderDocument(bytes: Uint8Array, options: RenderOptions = {}): Promise<PDFDocumentProxy> {
  const task = createRenderLoadingTask(bytes, await workerOf(options), options);
  try {
    const doc = await documentOf(task, bytes, options);
    const whole = (await lacksPages(doc)) && (await openMended(bytes, options).catch(() => undefined));
    // The engine counts the missing page as its last.
    if (!whole || whole.numPages < doc.numPages - 1) return doc;
    void task.destroy();
    return whole;
  } catch (error) {
    await task.destroy();
    if (error instanceof PasswordException) {
      throw new PasswordError(error.code === PasswordResponses.INCORRECT_PASSWORD, { cause: error });
    }
    // The plain form beneath mostly says nothing but that one should wait.
    if (error instanceof MissingPartError) throw error;
    if (LATE_PARTS_MISSING.test(String(error))) throw new MissingPartError({ cause: error });
    if (options.xfa === false) {
      const mended = error instanceof InvalidPDFException && (await openMended(bytes, options));
      if (mended) return mended;
      throw error;
    }
    return openRenderDocument(bytes, { ...options, xfa: false });
  }
}
