/** Prints a document as pictures of its pages, for browsers that have no PDF viewer or save PDF files instead. */

import { encodeCanvas, withPageCanvas } from '../../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import type { TaskContext } from '../../documents/document-task.ts';
import { printSheets, SHEET_SCALE, type Sheet } from './print-sheets.ts';

/** Small letters stay sharp on paper. */
const DOTS_PER_INCH = 200;

export async function printPictures(bytes: Uint8Array, { signal, onProgress }: TaskContext): Promise<void> {
  const proxy = await openRenderDocument(bytes);
  const urls: string[] = [];
  // `splice` empties the list as it goes, so a second call frees nothing twice.
  const free = () => urls.splice(0).forEach((url) => void URL.revokeObjectURL(url));
  try {
    const sheets: Sheet[] = [];
    for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
      const page = await proxy.getPage(pageNumber);
      const options = { scale: DOTS_PER_INCH / 72, intent: 'print', signal } as const;
      // 200/72 makes a page of 300 points about 833 pixels wide. The sheet below is measured in
      // CSS pixels instead, and the picture is stretched over it.
      const picture = await withPageCanvas(page, options, ({ canvas }) => encodeCanvas(canvas, 'image/png'));
      const { width, height } = page.getViewport({ scale: SHEET_SCALE });
      page.cleanup();
      const content = new Image();
      content.src = URL.createObjectURL(new Blob([picture], { type: 'image/png' }));
      urls.push(content.src);
      Object.assign(content.style, { display: 'block', width: '100%', height: '100%' });
      sheets.push({ width, height, content });
      onProgress(pageNumber, proxy.numPages);
    }
    // The addresses of the pictures must outlive this call, so `printSheets` frees them once
    // printing is over. If anything fails before that, the `catch` does.
    await printSheets(sheets, free);
  } catch (error) {
    free();
    throw error;
  } finally {
    // The engine document can go at once, because the sheets hold finished pictures.
    await proxy.loadingTask.destroy();
  }
}
