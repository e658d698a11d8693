/** Opens bytes in the rendering engine. Every caller gets its own document; all share one engine worker. */

import {
  GlobalWorkerOptions,
  getDocument,
  PasswordException,
  PasswordResponses,
  type PDFDocumentLoadingTask,
  type PDFDocumentProxy,
  PDFWorker,
  VerbosityLevel,
} from 'pdfjs-dist';
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import { PasswordError } from './pdf-error.ts';

export { PasswordError };

/** Where the program serves the engine's character maps, fonts, colour profiles and image decoders. */
export const RENDER_ASSETS_PATH = '/engine/';

interface RenderOptions {
  password?: string;
  /** Another engine worker than the shared one, for long work that must not hold up the view. */
  worker?: PDFWorker;
  /** False shows the plain form that lies beneath an XFA form. */
  xfa?: boolean;
}

let sharedWorker: PDFWorker | null = null;

function engineWorker(): PDFWorker {
  if (!sharedWorker || sharedWorker.destroyed) sharedWorker = createRenderWorker();
  return sharedWorker;
}

/** The engine's code takes a while to start. Called early, the first document needn't wait for it. */
export function startRenderEngine(): void {
  engineWorker();
}

/** A worker of its own; whoever makes one destroys it. */
export function createRenderWorker(): PDFWorker {
  GlobalWorkerOptions.workerSrc = workerUrl;
  return new PDFWorker({ verbosity: VerbosityLevel.ERRORS });
}

export function createRenderLoadingTask(bytes: Uint8Array, options: RenderOptions = {}): PDFDocumentLoadingTask {
  return getDocument({
    // The engine takes the bytes it is given away from the caller.
    data: bytes.slice(),
    password: options.password,
    worker: options.worker ?? engineWorker(),
    enableXfa: options.xfa !== false,
    // The views read their pages themselves (`page-view/read-pages.ts`). For bytes in memory it changes nothing else.
    disableAutoFetch: true,
    cMapUrl: `${RENDER_ASSETS_PATH}cmaps/`,
    cMapPacked: true,
    standardFontDataUrl: `${RENDER_ASSETS_PATH}standard_fonts/`,
    iccUrl: `${RENDER_ASSETS_PATH}iccs/`,
    wasmUrl: `${RENDER_ASSETS_PATH}wasm/`,
    verbosity: VerbosityLevel.ERRORS,
  });
}

async function documentOf(task: PDFDocumentLoadingTask): Promise<PDFDocumentProxy> {
  const doc = await task.promise;
  if (doc.isPureXfa) await doc.getPage(1);
  return doc;
}

/** Fails with a PasswordError when the document needs another password, else with the engine's own error. */
export async function openRenderDocument(bytes: Uint8Array, options: RenderOptions = {}): Promise<PDFDocumentProxy> {
  const task = createRenderLoadingTask(bytes, options);
  try {
    return await documentOf(task);
  } catch (error) {
    await task.destroy();
    if (error instanceof PasswordException) {
      throw new PasswordError(error.code === PasswordResponses.INCORRECT_PASSWORD, { cause: error });
    }
    if (options.xfa === false) throw error;
    return openRenderDocument(bytes, { ...options, xfa: false });
  }
}
