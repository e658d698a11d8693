/** A document of the rendering engine that lives for one piece of work. */

import type { PDFDocumentProxy } from 'pdfjs-dist';

export async function withRenderDocument<Result>(
  context: { open(bytes: Uint8Array): Promise<PDFDocumentProxy> },
  bytes: Uint8Array,
  task: (proxy: PDFDocumentProxy) => Result | Promise<Result>,
): Promise<Result> {
  const proxy = await context.open(bytes);
  let result: Result;
  try {
    result = await task(proxy);
  } catch (error) {
    // The engine answers only after the pages that the view has asked for. Whoever cancels needn't wait for that.
    void proxy.loadingTask.destroy();
    throw error;
  }
  await proxy.loadingTask.destroy();
  return result;
}
