import {
  concatTransformationMatrix,
  degrees,
  drawObject,
  PDFDocument,
  PDFName,
  popGraphicsState,
  pushGraphicsState,
} from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerPicture } from '../../../scripts/judges/pdf-judges.ts';
import { readPageMarks } from '../../checks/accessibility/content-marks.ts';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { operandNumber } from '../../pdf/content/operands.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { drawTickOrCross } from '../own-text/tick-marks.ts';
import { letterheadTexts, makeDin5008Letterhead, senderName } from './din5008-letterhead.ts';
import { pagesHidingPaper } from './hidden-paper.ts';
import { applyLetterhead, type Paper } from './letterhead.ts';

async function letter(pages: number): Promise<PDFDocument> {
  const doc = await PDFDocument.create();
  for (let page = 0; page < pages; page++) doc.addPage([600, 800]).drawText('Inhalt', { x: 50, y: 500 });
  return doc;
}

const contentOf = (doc: PDFDocument, page: number) => decodeLatin1(readPageContent(doc, doc.getPage(page)));

test('a letterhead lies under the text: its first page once, its second one on all that follow', async () => {
  const doc = await letter(3);
  doc.getPage(1).setCropBox(100, 50, 300, 400);
  await applyLetterhead(doc, { letterhead: await makeDin5008Letterhead({}), pages: 'all' });
  const sheets = [0, 1, 2].map((page) => /\/(EmbeddedPdfPage\S*) Do.*Tj/s.exec(contentOf(doc, page))?.[1]);
  expect(sheets.every(Boolean)).toBe(true);
  const objects = sheets.map((sheet, page) => {
    const { XObject } = doc.getPage(page).node.normalizedEntries();
    return XObject.entries().find(([key]) => key.decodeText() === sheet)?.[1];
  });
  expect(objects[1]).toBe(objects[2]);
  expect(objects[0]).not.toBe(objects[1]);
});

test.each([
  ['all', [true, true, true]],
  ['first', [true, false, false]],
  ['rest', [false, true, true]],
] as const)('a background colour on the pages: %s', async (pages, expected) => {
  const doc = await letter(3);
  await applyLetterhead(doc, { color: [1, 0, 0], pages });
  expect([0, 1, 2].map((page) => /1 0 0 rg.*Tj/s.test(contentOf(doc, page)))).toEqual(expected);
});

test('pages filled by a scan hide a letterhead; a photo beside text or a transparent picture does not', async () => {
  const doc = await letter(3);
  const image = (entries: object) =>
    doc.context.register(
      doc.context.stream('0', {
        Type: 'XObject',
        Subtype: 'Image',
        Width: 1,
        Height: 1,
        BitsPerComponent: 8,
        ...entries,
      }),
    );
  const show = (index: number, [width, height]: [number, number], entries: object) => {
    const page = doc.getPage(index);
    const name = page.node.newXObject('Bild', image({ ColorSpace: 'DeviceGray', ...entries }));
    page.pushOperators(pushGraphicsState(), concatTransformationMatrix(width, 0, 0, height, 0, 0));
    page.pushOperators(drawObject(name), popGraphicsState());
  };
  show(0, [600, 800], {});
  show(1, [600, 300], {});
  show(2, [600, 800], { SMask: image({ ColorSpace: 'DeviceGray' }) });
  expect(pagesHidingPaper(doc, [0, 1, 2])).toEqual([0]);
});

test('the letterhead leaves no gaps for what is not known', () => {
  expect(senderName({ vorname: ' Ada ', nachname: 'Lind' })).toBe('Ada Lind');
  expect(letterheadTexts({ ort: 'Köln', email: 'a@b.de', bic: ' ' })).toEqual({
    sender: 'Absender',
    address: 'Köln',
    returnAddress: 'Absender · Köln',
    footer: [['Absender', 'Köln'], ['a@b.de'], []],
  });
});

test('a tick reads upright on a turned page and never gets too thin', async () => {
  const doc = await letter(1);
  const page = doc.getPage(0);
  page.setRotation(degrees(90));
  drawTickOrCross(page, 'check', [100, 200, 106, 206], [0, 0, 0]);
  const ops = parseContentOps(readPageContent(doc, page)).slice(-20);
  const numbers = (operator: string) =>
    ops
      .filter((op) => op.operator === operator)
      .map(({ operands }) => operands.map((operand) => operandNumber(operand)));
  expect(numbers('w').at(-1)).toEqual([1]);
  // Seen upwards is to the left on the page: the long stroke ends high and far right as seen.
  const [x, y] = numbers('l').at(-1)!;
  expect([x, y].map((value) => Math.round(value * 100) / 100)).toEqual([106 - 0.84 * 6, 200 + 0.9 * 6]);
});

test('a long firm name pushes the street down instead of running into it', async () => {
  const firma = 'Gesellschaft für angewandte Vermessungstechnik und Bauplanung mbH';
  const doc = await PDFDocument.load(await makeDin5008Letterhead({ firma, strasse: 'Ringweg 17', ort: 'Köln' }));
  const footer = readPageRuns(doc, doc.getPage(1)).runs.filter(({ origin: [, y] }) => y < 60);
  expect(footer.map(({ origin: [, y] }) => Math.round(y))).toEqual([54, 45, 35, 26]);
});

test('paper keeps to the sheet where the crop box is larger than that', async () => {
  const doc = await letter(1);
  doc.getPage(0).setCropBox(0, 0, 1200, 1600);
  await applyLetterhead(doc, { color: [1, 1, 0], pages: 'all' });
  expect(contentOf(doc, 0)).toContain('600 800 l');
});

test('a letterhead counts as far as it is shown, and its second page may be blank', async () => {
  const paper = await letter(1);
  paper.getPage(0).setCropBox(150, 200, 300, 400);
  paper.addPage();
  const doc = await letter(2);
  await applyLetterhead(doc, { letterhead: await paper.save(), pages: 'all' });
  const saved = await PDFDocument.load(await doc.save());
  expect(contentOf(saved, 0)).toContain('2 0 0 2 0 0 cm');
});

test.each(['colour', 'letterhead'])('a tagged document stays tagged with new paper: a %s', async (kind) => {
  const doc = await PDFDocument.create();
  doc.addPage();
  const paper: Paper = kind === 'colour' ? { color: [1, 1, 0] } : { letterhead: await makeDin5008Letterhead({}) };
  await applyLetterhead(doc, { ...paper, pages: 'all' });
  expect(contentOf(doc, 0).length).toBeGreaterThan(30);
  expect((await readPageMarks(doc)).loosePages).toEqual([]);
});

test.each([0, 90, 180, 270])(
  'a letterhead that is shown turned by %i degrees lies as it is seen, with its stamped logo',
  async (turn) => {
    const paper = await PDFDocument.create();
    const sheet = paper.addPage([100, 100]);
    sheet.setRotation(degrees(turn));
    // As seen, the logo is at the upper left.
    const [x, y] = { 0: [0, 80], 90: [0, 0], 180: [80, 0], 270: [80, 80] }[turn]!;
    const { context } = paper;
    const N = context.register(
      context.stream('0 0 20 20 re f', { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 20, 20] }),
    );
    const stamp = { Type: 'Annot', Subtype: 'Stamp', Rect: [x, y, x + 20, y + 20], F: 4, AP: { N } };
    sheet.node.set(PDFName.of('Annots'), context.obj([stamp]));
    const doc = await PDFDocument.create();
    doc.addPage([100, 100]);
    await applyLetterhead(doc, { letterhead: await paper.save(), pages: 'all' });
    const { pixels, width } = (await popplerPicture(await doc.save(), 100))!;
    const isDark = (column: number, row: number) => pixels[3 * (row * width + column)] < 99;
    expect([isDark(10, 10), isDark(90, 10), isDark(10, 90), isDark(90, 90)]).toEqual([true, false, false, false]);
  },
);
