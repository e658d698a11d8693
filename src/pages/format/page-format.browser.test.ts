import { degrees, type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { mmToPoints } from '../../pdf/geometry/units.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { withRenderDocument } from '../with-render-document.ts';
import { fitToPaper, PAPER_SIZES } from './fit-to-paper.ts';
import { visibleSize } from './page-boxes.ts';
import { detectContentBox, findBlankPages } from './page-detection.ts';
import { makeBooklet, makeNUp } from './print-layouts.ts';

const engine = { open: openRenderDocument };

function addPage(doc: PDFDocument, size: [number, number], content: string) {
  const page = doc.addPage(size);
  page.node.set(PDFName.Contents, doc.context.register(doc.context.stream(content)));
  return page;
}

/** Where the page shows ink, from the corner of its crop box. */
async function expectInk(bytes: Uint8Array, pageNumber: number, expected: number[]) {
  await withRenderDocument(engine, bytes, async (proxy) => {
    const { view } = await proxy.getPage(pageNumber);
    const box = (await detectContentBox(proxy, pageNumber, 0))!.map((value, index) => value - view[index % 2]);
    expect(
      box.every((value, index) => Math.abs(value - expected[index]) < 2),
      `${box}`,
    ).toBe(true);
  });
}

test('what was cropped away stays away on the new paper', async () => {
  const doc = await createPdf();
  const strip = mmToPoints(20);
  addPage(doc, [595.28, 841.89], '0 400 200 50 re f').setCropBox(strip, 0, 595.28 - strip, 841.89);
  await fitToPaper(doc, [0], PAPER_SIZES.A4);
  await expectInk(await savePdf(doc), 1, [strip / 2, 400, 200 - strip / 2, 450]);
});

test('pages that share their content are scaled once, with their patterns and annotations', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const tile = {
    PatternType: 1,
    PaintType: 1,
    TilingType: 1,
    BBox: [0, 0, 999, 999],
    XStep: 999,
    YStep: 999,
    Resources: {},
  };
  const resources = context.obj({ Pattern: { P: context.register(context.stream('100 100 50 50 re f', tile)) } });
  const contents = context.register(
    context.obj([context.register(context.stream('Q /Pattern cs /P scn 0 0 306 396 re f'))]),
  );
  const link = context.obj({ Subtype: 'Link', Rect: [10, 10, 20, 20], Border: [0, 0, 0] });
  const annotations = context.obj([context.register(link)]);
  for (const turn of [0, 90]) {
    const page = doc.addPage([306, 396]);
    page.setRotation(degrees(turn));
    page.node.set(PDFName.Contents, contents);
    page.node.set(PDFName.Resources, resources);
    page.node.set(PDFName.Annots, annotations);
  }
  await fitToPaper(doc, [0, 1], PAPER_SIZES.Letter);
  expect(doc.getPages().map(visibleSize)).toEqual([
    [612, 792],
    [792, 612],
  ]);
  expect(`${link.get(PDFName.of('Rect'))}`).toBe('[ 20 20 40 40 ]');
  for (const pageNumber of [1, 2]) await expectInk(await savePdf(doc), pageNumber, [200, 200, 300, 300]);
});

// The cell at the top left is 272.13 points wide and its middle lies at 153, 627; the mark is a quarter of the page.
test.each([
  [0, [17, 491, 153, 627]],
  [90, [17, 627, 153, 763]],
  [180, [153, 627, 289, 763]],
  [270, [153, 491, 289, 627]],
])('a cropped page turned by %i degrees stands on its sheet as it is seen', async (turn, box) => {
  const doc = await createPdf();
  for (let blank = 0; blank < 4; blank++) doc.addPage();
  const page = addPage(doc, [400, 400], '0 0 200 200 re f');
  page.setCropBox(100, 100, 200, 200);
  page.setRotation(degrees(turn));
  const bytes = await makeNUp(doc, 4);
  await expectInk(bytes, 2, box);
  expect(await withRenderDocument(engine, bytes, findBlankPages)).toEqual([0]);
});

test('the first page of a booklet is on the right of the first side', async () => {
  const doc = await createPdf();
  addPage(doc, [420.94, 595.28], '100 100 50 50 re f');
  const bytes = await makeBooklet(doc);
  expect((await loadPdf(bytes)).getPageCount()).toBe(2);
  await expectInk(bytes, 1, [521, 100, 571, 150]);
});

test('a page with a speck is blank; one with white text is not', async () => {
  const doc = await createPdf();
  addPage(doc, [600, 800], '9 9 4 4 re f');
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' };
  addPage(doc, [600, 800], '1 g BT /F 9 Tf 9 9 Td (x) Tj ET').node.set(
    PDFName.Resources,
    doc.context.obj({ Font: { F: font } }),
  );
  expect(await withRenderDocument(engine, await savePdf(doc), findBlankPages)).toEqual([0]);
});
