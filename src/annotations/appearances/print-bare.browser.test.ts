/*
 * Each test builds a one-page PDF in memory from plain annotation entries and puts it through
 * `drawForPrinting`. `printed` makes that trip and hands back the bytes before and after, so that
 * a test can either read the new annotations or see that nothing was written. The first test is
 * about missing drawings, the second about the print flag.
 */
import { PDFDict, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { isPrintableAnnot, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { hasAppearance } from './bare-comments.ts';
import { drawForPrinting } from './print-bare.ts';

async function printed(...annotations: object[]): Promise<[before: Uint8Array, after: Uint8Array]> {
  const doc = await createPdf();
  const page = doc.addPage([300, 300]);
  for (const one of annotations) {
    // Flag 4 says that the annotation is printed. A case's own entries come last, so `F` can be
    // replaced.
    const annotation = { Type: 'Annot', Rect: [10, 10, 200, 100], F: 4, ...one };
    page.node.addAnnot(doc.context.register(doc.context.obj(annotation as never)));
  }
  const bytes = await savePdf(doc);
  const proxy = await openRenderDocument(bytes);
  const drawn = await drawForPrinting(bytes, proxy);
  await proxy.loadingTask.destroy();
  return [bytes, drawn];
}

test('comments that a file stores without a drawing are on paper too', async () => {
  const callout = { Subtype: 'FreeText', Contents: PDFString.of('Quelle?'), CL: [12, 12, 90, 50], RD: [80, 40, 0, 0] };
  const [, drawn] = await printed(callout, { Subtype: 'Line', L: [20, 20, 90, 90] }, { Subtype: 'Text' });
  const annots = (await loadPdf(drawn)).getPage(0).node.Annots()!;
  // Notes look as the platform draws them.
  expect(annots.asArray().map((_, index) => hasAppearance(annots.lookup(index, PDFDict)))).toEqual([true, true, false]);

  // A lone note with its flag needs neither a drawing nor a flag, so the very same array comes
  // back; `toBe` compares identity, not content.
  const [before, after] = await printed({ Subtype: 'Text' });
  expect(after).toBe(before);
});

test('comments are printed when their program said nothing about it, and not when it said no', async () => {
  const highlight = { Subtype: 'Highlight', QuadPoints: [10, 50, 90, 50, 10, 30, 90, 30] };
  // Null counts as absent in a PDF, so only the first highlight gets the flag; an explicit 0 is an
  // answer and stays.
  const [, after] = await printed({ ...highlight, F: null }, { ...highlight, F: 0 }, { Subtype: 'Widget', F: null });
  expect(pageAnnots((await loadPdf(after)).getPage(0)).map(isPrintableAnnot)).toEqual([true, false, false]);
});
