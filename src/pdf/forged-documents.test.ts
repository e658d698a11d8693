import { PDFInvalidObject, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { encodeLatin1 } from '../formats/bytes.ts';
import { dropPdfAClaim } from './catalog-metadata.ts';
import { createPdf } from './document.ts';
import { reachableRefs } from './prune.ts';

test('endless digits and unfinished marks don’t hold up saving', async () => {
  const doc = await createPdf();
  const { catalog, context } = doc;
  const target = context.register(context.obj({}));
  const digits = encodeLatin1(`${'1'.repeat(400_000)} [${target.objectNumber} 0 R]`);
  catalog.set(PDFName.of('Broken'), context.register(PDFInvalidObject.of(digits)));
  catalog.set(PDFName.of('Metadata'), context.register(context.stream('<pdfaid:x'.repeat(150_000))));
  const start = performance.now();
  expect(reachableRefs(doc).has(target)).toBe(true);
  dropPdfAClaim(doc);
  // Milliseconds when all is well, minutes when not.
  expect(performance.now() - start).toBeLessThan(10_000);
});
