/*
 * Checks paper fitting, sheet layouts and the search for blank pages by what the rendered result
 * shows. The tests build small PDFs from raw operators or from scans painted on a canvas, which
 * needs a browser. The finished bytes are opened with the render engine, and `expectInk` compares
 * where the ink lies, while `findBlankPages` tells which pages count as empty.
 */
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
    // `view` is the crop box, so even indices lose its x1 and odd ones its y1. The page is drawn
    // 900 pixels long, nearly a pixel per point on A4, hence the slack of 2 points.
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
  // The crop box starts at 56.69, is 538.59 points wide and as high as A4, so it is centred
  // unscaled with 28.35 points free on both sides. What is left of the mark, 56.69 to 200, lands
  // at 28.35 to 171.65.
  addPage(doc, [595.28, 841.89], '0 400 200 50 re f').setCropBox(strip, 0, 595.28 - strip, 841.89);
  await fitToPaper(doc, [0], PAPER_SIZES.A4);
  await expectInk(await savePdf(doc), 1, [strip / 2, 400, 200 - strip / 2, 450]);
});

test('pages that share their content are scaled once, with their patterns and annotations', async () => {
  const doc = await createPdf();
  const { context } = doc;
  // The steps are larger than the page, so the square shows once. A pattern hangs on the page's
  // own coordinates, not on those its content sets, and needs its own scaling.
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
  // The stray Q takes back what a q before it saved, so a scale set in between would be lost for
  // the rectangle.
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
  // Both pages hold the same link and contents. Doubling them twice would give 40 40 80 80 here,
  // and a mark from 400 to 600 below.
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
  // Four pages fill the first sheet, which pushes the cropped one to the top left of the second
  // and leaves the first blank.
  for (let blank = 0; blank < 4; blank++) doc.addPage();
  const page = addPage(doc, [400, 400], '0 0 200 200 re f');
  // Shows 100 to 300 both ways, so the mark remains as the lower left quarter. A clockwise turn by
  // 90 degrees brings that to the upper left, one by 180 to the upper right.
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
  // The right half starts at 420.94, so the mark's 100 becomes 521. One sheet of paper has two
  // sides, even for a single page.
  await expectInk(bytes, 1, [521, 100, 571, 150]);
});

type Pen = CanvasRenderingContext2D;

/** A4 as a scanner gives it, with 100 pixels to the inch: grainy, and darker to one side. */
async function addScan(doc: PDFDocument, draw: (pen: Pen) => void): Promise<void> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 827, height: 1169 });
  const pen = canvas.getContext('2d')!;
  draw(Object.assign(pen, { fillStyle: '#f6f4ee' }));
  const picture = pen.getImageData(0, 0, canvas.width, canvas.height);
  // The same grain every time.
  let seed = 1;
  for (let at = 0; at < picture.data.length; at++) {
    seed = (seed * 16807) % 2147483647;
    // The alpha bytes stay as they are. The grain is -4 to 4, and the shade grows with the column
    // to almost 14 at the right edge.
    if (at % 4 < 3) picture.data[at] += (seed % 9) - 4 - ((at / 4) % canvas.width) / 60;
  }
  pen.putImageData(picture, 0, 0);
  const jpeg = await doc.embedJpg(canvas.toDataURL('image/jpeg', 0.8));
  doc.addPage([595, 842]).drawImage(jpeg, { x: 0, y: 0, width: 595, height: 842 });
}

const sheet = (pen: Pen) => pen.fillRect(0, 0, 827, 1169);
const dot = (pen: Pen, x: number, y: number, radius: number) => {
  pen.beginPath();
  pen.arc(x, y, radius, 0, 7);
  pen.fill();
};
const stroke = (color: string, width: number) => (pen: Pen) => {
  sheet(pen);
  Object.assign(pen, { strokeStyle: color, lineWidth: width });
  pen.beginPath();
  pen.moveTo(500, 1000);
  pen.bezierCurveTo(520, 960, 530, 1040, 560, 990);
  pen.stroke();
};

const SCANS: [what: string, isBlank: boolean, draw: (pen: Pen) => void][] = [
  ['nothing but its grain', true, sheet],
  [
    'dust, holes for a folder and a black edge',
    true,
    (pen) => {
      sheet(pen);
      pen.fillStyle = '#222';
      for (let speck = 1; speck < 12; speck++) dot(pen, 60 * speck, (speck * 397) % 1100, 1.5);
      for (const y of [427, 742]) dot(pen, 47, y, 11);
      pen.fillRect(800, 0, 27, 1169);
    },
  ],
  ['initials in ink', false, stroke('#27408b', 2)],
  ['a pencil stroke', false, stroke('#bdbdbd', 2)],
  ['yellow marker', false, stroke('#fff27a', 12)],
];

test.each(SCANS)('a scan with %s: blank %s', async (_, isBlank, draw) => {
  const doc = await createPdf();
  await addScan(doc, draw);
  expect(await withRenderDocument(engine, await savePdf(doc), findBlankPages)).toEqual(isBlank ? [0] : []);
});

test('a page with a field, a note, a speck or white text is not blank, and cropping leaves them on it', async () => {
  const doc = await createPdf();
  // The leniency towards dust holds only for pages with a picture, so here even 4 points of ink
  // count.
  addPage(doc, [600, 800], '9 9 4 4 re f');
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' };
  addPage(doc, [600, 800], '1 g BT /F 9 Tf 9 9 Td (x) Tj ET').node.set(
    PDFName.Resources,
    doc.context.obj({ Font: { F: font } }),
  );
  const annotated = (content: string, entries: object) => {
    const annotation = doc.context.register(doc.context.obj({ Type: 'Annot', ...entries }));
    addPage(doc, [600, 800], content).node.set(PDFName.Annots, doc.context.obj([annotation]));
  };
  annotated('', { Subtype: 'Widget', FT: 'Sig', Rect: [400, 50, 500, 90] });
  annotated('', { Subtype: 'Text', Rect: [100, 700, 120, 720] });
  annotated('', { Subtype: 'Link', Rect: [100, 700, 120, 720], Border: [0, 0, 0] });
  annotated('100 400 50 50 re f', { Subtype: 'Widget', FT: 'Tx', Rect: [400, 50, 500, 90] });
  await withRenderDocument(engine, await savePdf(doc), async (proxy) => {
    // Only the fifth page, with nothing but a link, is blank. On the sixth, the box has to join
    // the square at the upper left with the field at the lower right.
    expect(await findBlankPages(proxy)).toEqual([4]);
    const box = (await detectContentBox(proxy, 6, 0))!;
    expect(box.map((side) => Math.round(side / 5) * 5)).toEqual([100, 50, 500, 450]);
  });
});
