/** A scan of 100 MB. Its pictures are noise, as packed data are. */

import { PDFDocument } from '@cantoo/pdf-lib';

const PAGES = 100;
const PICTURE = { Subtype: 'Image', Width: 1024, Height: 1024, ColorSpace: 'DeviceGray', BitsPerComponent: 8 };

export async function largeScan(): Promise<Uint8Array<ArrayBuffer>> {
  const doc = await PDFDocument.create({ updateMetadata: false });
  const pixels = new Uint8Array(PICTURE.Width * PICTURE.Height);
  // getRandomValues takes at most 65,536 bytes a call, so the 1,048,576 pixels need 16 of them.
  for (let at = 0; at < pixels.length; at += 65_536) crypto.getRandomValues(pixels.subarray(at, at + 65_536));
  for (let number = 0; number < PAGES; number++) {
    // Registered anew for each page, so the same noise is stored 100 times. It is only a resource;
    // no page draws it.
    doc.addPage().node.newXObject('Scan', doc.context.register(doc.context.stream(pixels, PICTURE)));
  }
  return (await doc.save()) as Uint8Array<ArrayBuffer>;
}
