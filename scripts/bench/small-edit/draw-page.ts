import type { PDFDocumentProxy } from 'pdfjs-dist';

/** The edit is over for the person when its page stands on the screen again. */
export async function drawFirstPage(doc: PDFDocumentProxy): Promise<void> {
  const page = await doc.getPage(1);
  const viewport = page.getViewport({ scale: 1.5 });
  const canvas = document.createElement('canvas');
  canvas.width = viewport.width;
  canvas.height = viewport.height;
  await page.render({ canvas, viewport }).promise;
}
