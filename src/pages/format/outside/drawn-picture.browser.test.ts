import { type PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { encodeLatin1, fromHex, toHex } from '../../../formats/bytes.ts';
import { writePageContent } from '../../../pdf/content/page-content.ts';
import { createPdf, loadPdf } from '../../../pdf/document.ts';
import { hasName, numberAt, pdfName } from '../../../pdf/objects/dict-entries.ts';
import { tryDecodeStream } from '../../../pdf/resources/stream-content.ts';
import { resampleImage } from '../../compress/resample-image.ts';
import { makeNUp } from '../print-layouts.ts';

const picturesIn = (doc: PDFDocument) =>
  doc.context
    .enumerateIndirectObjects()
    .flatMap(([, object]) =>
      object instanceof PDFRawStream && hasName(object.dict, 'Subtype', 'Image') ? object : [],
    );

test.each([
  ['a black and white scan', { ColorSpace: 'DeviceGray', BitsPerComponent: 1 }],
  ['one that is stored the other way round', { ColorSpace: 'DeviceGray', BitsPerComponent: 1, Decode: [1, 0] }],
  ['a mask', { ImageMask: true, BitsPerComponent: 1 }],
])('several pages on a sheet: only what is seen of %s stays', async (_, entries) => {
  const doc = await createPdf();
  const page = doc.addPage([64, 32]);
  // Only a reader unpacks this filter.
  const rows = Array.from({ length: 32 }, (__, row) => (row % 2 ? 'F0C3A5990123CDEF' : '0FF0AA55CDEF0123')).join('');
  const picture = { Subtype: 'Image', Width: 64, Height: 32, Filter: 'ASCIIHexDecode', ...entries };
  const Scan = doc.context.register(doc.context.stream(rows, picture));
  page.node.set(pdfName('Resources'), doc.context.obj({ XObject: { Scan } }));
  writePageContent(doc, page, encodeLatin1('q 64 0 0 32 0 0 cm /Scan Do Q'));
  page.setCropBox(0, 0, 32, 32);

  const sheet = await loadPdf(await makeNUp(doc, 2, { resample: resampleImage }));
  const [seen, ...others] = picturesIn(sheet);
  expect([others.length, numberAt(seen.dict, 'Width')]).toEqual([0, 32]);
  const turned = 'Decode' in entries ? 0xff : 0;
  const [even, odd] = ['0FF0AA55', 'F0C3A599'].map((row) => toHex(fromHex(row).map((byte) => byte ^ turned)));
  expect(toHex(tryDecodeStream(sheet, seen)!)).toBe((even + odd).repeat(16));
});

test('a picture in the inks of a press that stays whole is reported', async () => {
  const doc = await createPdf();
  const page = doc.addPage([64, 32]);
  const picture = { Subtype: 'Image', Width: 64, Height: 1, ColorSpace: 'DeviceCMYK', BitsPerComponent: 8 };
  const stream = doc.context.stream('00FF00FF'.repeat(64), { ...picture, Filter: 'ASCIIHexDecode' });
  page.node.set(pdfName('Resources'), doc.context.obj({ XObject: { Photo: doc.context.register(stream) } }));
  writePageContent(doc, page, encodeLatin1('q 64 0 0 32 0 0 cm /Photo Do Q'));
  page.setCropBox(0, 0, 32, 32);
  const whole: number[] = [];
  const onWhole = (pictures: number) => whole.push(pictures);
  const sheet = await loadPdf(await makeNUp(doc, 2, { resample: resampleImage, onWhole }));
  expect([whole, numberAt(picturesIn(sheet)[0].dict, 'Width')]).toEqual([[1], 64]);
});
