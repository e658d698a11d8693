/** A document of the rendering engine that lives for one piece of work. */

import type { PDFDocumentProxy } from 'pdfjs-dist';

export async function withRenderDocument<Result>(
  context: { open(bytes: Uint8Array): Promise<PDFDocumentProxy> },
  bytes: Uint8Array,
  task: (proxy: PDFDocumentProxy) => Result | Promise<Result>,
): Promise<Result> {
  const proxy = await context.open(bytes);
  try {
    return await task(proxy);
  } finally {
    await proxy.loadingTask.destroy();
  }
}
