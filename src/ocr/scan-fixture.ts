/** Scans for tests: lines of text as a picture on a page, with nothing to select. */

import { degrees } from '@cantoo/pdf-lib';
import { createPdf, savePdf } from '../pdf/document.ts';
import { encodeCanvas } from '../pdf/raster/page-canvas.ts';

/** In points, as the page is seen. The first line's baseline begins at `left`, `top` from the upper left corner. */
export const SCAN = { width: 400, height: 200, left: 40, top: 60, size: 18 };

interface ScanPage {
  lines: string[];
  ink?: string;
  /** The picture is stored turned back by as much, so that the page shows it upright. */
  rotate?: 0 | 90 | 180 | 270;
  /** Degrees by which the sheet lay askew, clockwise around its middle. */
  slant?: number;
}

export async function scannedPdf(pages: ScanPage[], { width, height, left, top, size } = SCAN): Promise<Uint8Array> {
  const doc = await createPdf();
  for (const { lines, ink = 'black', rotate = 0, slant = 0 } of pages) {
    const [across, down] = rotate % 180 ? [height, width] : [width, height];
    const canvas = Object.assign(document.createElement('canvas'), { width: across * 3, height: down * 3 });
    const context = canvas.getContext('2d')!;
    context.fillStyle = 'white';
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.scale(3, 3);
    context.translate(across / 2, down / 2);
    context.rotate(((slant - rotate) * Math.PI) / 180);
    context.translate(-width / 2, -height / 2);
    context.fillStyle = ink;
    context.font = `${size}px Arial, sans-serif`;
    for (const [index, line] of lines.entries()) context.fillText(line, left, top + index * size * 1.5);
    const page = doc.addPage([across, down]);
    page.setRotation(degrees(rotate));
    page.drawImage(await doc.embedJpg(await encodeCanvas(canvas, 'image/jpeg', 0.9)), { width: across, height: down });
  }
  return savePdf(doc);
}
