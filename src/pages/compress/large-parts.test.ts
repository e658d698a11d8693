/*
 * Builds a page with pictures of known byte sizes, runs it through the compression, and compares
 * the German sentence about what is still large. The resampler hands back nothing, so no picture
 * is replaced and the expected sums follow from the sizes given here.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { compressDocument } from './compress-document.ts';
import { describeLargeParts } from './large-parts.ts';

test('whoever has to get below a limit learns which pictures and attachments keep the file large', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const photo = (bytes: number, entries: object) =>
    context.register(
      context.stream(new Uint8Array(bytes), {
        Subtype: 'Image',
        Width: 100,
        Height: 100,
        BitsPerComponent: 8,
        ColorSpace: 'DeviceRGB',
        Filter: 'DCTDecode',
        ...entries,
      }),
    );
  // Glass and its mask count together: 500,000 + 300,000 bytes are 781.3 KB. Sign is never drawn
  // and, with 1000 bytes, too small to be named.
  const XObject = {
    Fine: photo(400_000, {}),
    Glass: photo(500_000, { SMask: photo(300_000, { ColorSpace: 'DeviceGray' }) }),
    Print: photo(600_000, { ColorSpace: 'DeviceCMYK' }),
    Sign: photo(1000, {}),
  };
  const { node } = doc.addPage();
  // 100 pixels across 500 points are about 14 dpi, far below the 96 asked for.
  node.set(PDFName.Contents, context.register(context.stream('500 0 0 500 0 0 cm /Fine Do /Glass Do /Print Do')));
  node.set(PDFName.Resources, context.obj({ XObject }));
  const { atLevel } = await compressDocument(doc, { dpi: 96, quality: 0.6 }, async () => undefined);
  const { length } = await savePdf(doc);
  expect(describeLargeParts(doc, length, atLevel)).toBe(
    'Groß sind noch: durchsichtige Bilder, die bleiben, wie sie sind (781,3 KB); Bilder in Druckfarben, die bleiben, wie sie sind (585,9 KB); Bilder in der Auflösung dieser Stufe (390,6 KB).',
  );
  // Without the set there is one kind for all pictures: 1,801,000 bytes, or 1.7 MB.
  expect(describeLargeParts(doc, length)).toMatch(/^Groß sind noch: Bilder \(1,7 MB\)\.$/);
});
