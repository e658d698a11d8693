/*
 * Checks that a failing task rejects without waiting for the engine: `destroy` never settles here,
 * so awaiting it would let the test time out.
 */
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { expect, test } from 'vitest';
import { withRenderDocument } from './with-render-document.ts';

test('a cancel ends the work at once, also while the engine is busy with other pages', async () => {
  const busy = { loadingTask: { destroy: () => new Promise(() => {}) } } as unknown as PDFDocumentProxy;
  const work = withRenderDocument({ open: async () => busy }, new Uint8Array(), () => {
    throw new Error('cancelled');
  });
  await expect(work).rejects.toThrow('cancelled');
});
