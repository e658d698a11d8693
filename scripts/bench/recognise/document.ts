/** Ten scanned A4 pages with a short letter on each. */

import { PDFDocument } from '@cantoo/pdf-lib';

export async function scannedLetters(dpi = 200): Promise<Uint8Array> {
  const [width, height] = [Math.round(8.27 * dpi), Math.round(11.69 * dpi)];
  const doc = await PDFDocument.create();
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  // The positions below are meant for 200 dpi, where the page has 1654 × 2338 pixels; the scale
  // carries them over to another dpi.
  context.scale(dpi / 200, dpi / 200);
  context.font = '30px Arial, sans-serif';
  for (let number = 1; number <= 10; number++) {
    // One canvas serves all the pages, so white has to cover the letter before.
    context.fillStyle = 'white';
    context.fillRect(0, 0, width, height);
    context.fillStyle = 'black';
    for (let line = 1; line <= 12; line++) {
      context.fillText(
        `${number}.${line} Der Vertrag regelt die Lieferung von Waren und Leistungen.`,
        160,
        200 + line * 50,
      );
    }
    const jpeg = await context.canvas.convertToBlob({ type: 'image/jpeg' });
    // A4 in points; the picture fills it whatever its dpi.
    doc.addPage([595, 842]).drawImage(await doc.embedJpg(await jpeg.arrayBuffer()), { width: 595, height: 842 });
  }
  return doc.save();
}
