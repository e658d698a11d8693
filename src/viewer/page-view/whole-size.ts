/**
 * On screens with uneven pixel ratios the engine makes a page up to seven pixels smaller, so that its canvas fits the
 * screen's pixels, but draws it in its full size: fields, texts and places on the page would lie beside what is drawn.
 * Here a page keeps its size, and the canvas reaches a little over the edge instead.
 */

import type { PageViewport } from 'pdfjs-dist';
import { PDFPageView } from 'pdfjs-dist/web/pdf_viewer.mjs';

type Transform = number[] | null;

interface DrawnPage {
  div: HTMLElement;
  viewport: PageViewport;
  _getRenderingContext: (canvas: HTMLCanvasElement, transform: Transform, ...rest: unknown[]) => object;
}

function coverPage({ div, viewport }: DrawnPage, canvas: HTMLCanvasElement, [sx, , , sy]: number[]): void {
  const { width, height } = viewport;
  for (const side of ['x', 'y']) div.style.setProperty(`--scale-round-${side}`, '1px');
  canvas.width = Math.ceil(width * sx);
  canvas.height = Math.ceil(height * sy);
  // In parts of the page, which may be zoomed before it is drawn anew.
  canvas.style.width = `${(100 * canvas.width) / sx / Math.floor(width)}%`;
  canvas.style.height = `${(100 * canvas.height) / sy / Math.floor(height)}%`;
}

/** Has to be called before the first page is there. */
export function drawPagesInWholeSize(): void {
  const prototype = PDFPageView.prototype as unknown as DrawnPage;
  const { _getRenderingContext } = prototype;
  prototype._getRenderingContext = function (canvas, transform, ...rest) {
    // The part in sight, which is drawn sharply over a large page, has its size already.
    if (transform && !canvas.style.width) coverPage(this, canvas, transform);
    return _getRenderingContext.call(this, canvas, transform, ...rest);
  };
}
