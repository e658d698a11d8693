/*
 * Builds small documents in memory, changes the format of their pages and reads the result back
 * from the page itself. Crops and fits to paper alter the given document in place, so the tests
 * note places or lengths before the call and compare them after it. Sheets to print come back as
 * bytes of a new document, which are searched for their text instead. Most expected numbers follow
 * from a page of 200 by 300 points or from the factor between old and new paper.
 */
import { degrees, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { listPageAnnotations } from '../../annotations/builders/find-annotation.ts';
import { addMeasurementAnnotation } from '../../annotations/measuring/measurement-annotations.ts';
import { measure } from '../../annotations/measuring/measuring.ts';
import { addOwnText, listOwnTexts, updateOwnText } from '../../editing/own-text/own-text.ts';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { defaultAppearance } from '../../forms/fields/field-style.ts';
import { fieldNamed, makeForm } from '../../forms/fields/fields-fixture.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { glyphOrigin, pageGlyphs } from '../../pdf/content/page-glyphs.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { cropRect } from '../../pdf/geometry/crop-rect.ts';
import { dictAt, dictsAt, entryAt, numberArray, numberAt } from '../../pdf/objects/dict-entries.ts';
import { readOutline, writeOutline } from '../../pdf/outline/outline.ts';
import { insertPagesFrom, loadPageSource } from '../operations/insert-pages.ts';
import { bookmark, numberedPages, reopened } from '../pages-fixture.ts';
import { bleedNote } from './bleed-note.ts';
import { fitToPaper } from './fit-to-paper.ts';
import { cropByMargins, cropToBox, parseMargins } from './page-boxes.ts';
import { findContentBox, isWritten } from './page-ink.ts';
import { bookletOrder, makeNUp } from './print-layouts.ts';
import { printedSizes } from './printed-size.ts';

// The page's own box is not turned, so a margin lands on another of its sides. At 90 degrees the
// left side of the box is seen on top: it loses the top margin of 1, the lower side the left
// margin of 4, and 200 by 300 leaves [1, 4, 197, 298].
test.each([
  [0, [4, 3, 198, 299]],
  [90, [1, 4, 197, 298]],
  [180, [2, 1, 196, 297]],
  [270, [3, 2, 199, 296]],
])('margins are cut from the sides as seen at %i degrees', async (turn, box) => {
  const doc = await numberedPages(1);
  doc.getPage(0).setRotation(degrees(turn));
  cropByMargins(doc, [0], { top: 1, right: 2, bottom: 3, left: 4 });
  expect(cropRect(doc.getPage(0))).toEqual(box);
});

test('a print shop cuts along the crop where that lies inside the trim box, and keeps the bleed that is only hidden', async () => {
  const doc = await numberedPages(2);
  for (const { node } of doc.getPages()) node.set(PDFName.of('TrimBox'), doc.context.obj([10, 10, 190, 290]));
  // The crop becomes [5, 0, 200, 200]. Only its upper side lies inside the trim box, so only 290
  // comes down to 200, while 10 on the left stays.
  cropByMargins(doc, [0], { top: 100, right: 0, bottom: 0, left: 5 });
  cropToBox(doc, 1, [10, 10, 190, 290]);
  expect(doc.getPages().map(({ node }) => numberArray(entryAt(node, 'TrimBox'), 4))).toEqual([
    [10, 10, 190, 200],
    [10, 10, 190, 290],
  ]);
});

// The second box is 0.4 points off the page's edge, which is too little to count as bleed.
test.each([
  [[10, 10, 190, 290], true],
  [[0, 0.4, 200, 300], false],
])('pages with the trim box %j say whether bleed comes onto the paper', async (trim, says) => {
  const doc = await numberedPages(1);
  doc.getPage(0).node.set(PDFName.of('TrimBox'), doc.context.obj(trim));
  expect(bleedNote(doc.getPages()) !== undefined).toBe(says);
});

test('half an inch of a page stays', async () => {
  const doc = await numberedPages(1);
  const cut = (left: number) => cropByMargins(doc, [0], { top: 0, right: 0, bottom: 0, left });
  // Half an inch is 36 points. Of a width of 200, a cut of 165 leaves 35 and throws, and 164
  // leaves exactly 36.
  expect(() => cut(165)).toThrow('kleiner als ein halber Zoll');
  cut(164);
  // Within the present crop this box would leave 35 points. It is passed over without an error,
  // which is why the right side is still 200 at the end.
  cropToBox(doc, 0, [0, 0, 199, 300]);
  cropToBox(doc, 0, [-50, 20, 900, 900]);
  expect(cropRect(doc.getPage(0))).toEqual([164, 20, 200, 300]);
});

// Margins are typed in millimetres with a decimal comma, so 25,4 is an inch or 72 points. Empty
// and blank fields don't spoil the others, but margins that are all zero give no result.
test.each([
  ['0', undefined],
  ['-2', undefined],
  ['x', undefined],
  ['25,4', 72],
])('the margin "%s"', (top, points) => {
  expect(parseMargins({ top, right: '', bottom: '0', left: ' ' })?.top).toBe(points);
});

test('a text that was added stays where it is seen when it is edited on the new paper', async () => {
  const doc = await createPdf();
  doc.addPage([400, 400]);
  const style = { font: { family: 'sans', bold: false, italic: false }, size: 20, color: [0, 0, 0] } as const;
  const id = await addOwnText(doc, 0, [100, 300], 'Eingang', { ...style, color: [0, 0, 0] }, 0, 'a', { width: 200 });
  await fitToPaper(doc, [0], [200, 200]);
  expect(listOwnTexts(doc)).toMatchObject([{ x: 50, y: 150, style: { size: 10 }, layout: { width: 100 } }]);
  // Reads what is drawn, not what is stored about the text, so that the two can't drift apart
  // unnoticed.
  const placeOf = () => readPageRuns(doc, doc.getPage(0)).runs.map(({ origin, userSize }) => [...origin, userSize]);
  const seen = placeOf();
  await updateOwnText(doc, 0, id, { text: 'Eingang' });
  expect(placeOf()).toEqual(seen);
});

test('text that was cropped away is gone from the new paper, and what follows it keeps its place', async () => {
  const doc = await createPdf();
  const page = doc.addPage([600, 400]);
  page.drawText('Konto', { x: 20, y: 200 });
  // The drawn word is there to bring a font into the page's resources. Its name is needed for the
  // content written by hand below, which replaces the word.
  const [{ font, fontSize }] = readPageRuns(doc, page).runs;
  const line = `BT /${font} ${fontSize} Tf 20 100 Td (Geheim) Tj ( und noch mehr) Tj ( offen) Tj ET`;
  writePageContent(doc, page, encodeLatin1(line));
  const last = readPageRuns(doc, page).runs[2].origin[0];
  // The crop starts 3 points into the third run, so the first two end before it and the third is
  // cut only at its beginning.
  page.setCropBox(last + 3, 0, 100, 400);
  await fitToPaper(doc, [0], [800, 800]);
  const runs = readPageRuns(doc, page).runs.filter(({ glyphs }) => glyphs > 0);
  // The height limits the factor: 800 / 400 is 2, while 800 / 100 would be 8. Places are
  // multiplied from the origin without taking off the crop's corner, hence twice the old place.
  expect(runs.map(({ origin }) => origin[0])).toEqual([expect.closeTo(2 * last, 1)]);
});

test('a line that the crop cuts through keeps only its letters in sight, each in its place', async () => {
  const source = await createPdf();
  source.addPage([600, 400]).drawText('Konto', { x: 20, y: 200 });
  // pdf-lib writes a font's dictionary when the document is saved, so the page is read from a
  // loaded copy.
  const doc = await loadPdf(await savePdf(source));
  const page = doc.getPage(0);
  const [{ font }] = readPageRuns(doc, page).runs;
  const line = `BT /${font} 10 Tf 2 Tc 20 100 Td [(Geheim) -500 (Rechnung Kennwort)] TJ ( offen) Tj ET`;
  writePageContent(doc, page, encodeLatin1(line));
  const places = () =>
    pageGlyphs(readPageRuns(doc, page)).map((glyph) => ({ text: glyph.text, x: glyphOrigin(glyph)[0] }));
  const before = places();
  // Glyph 6 is the R and glyph 15 the K. The K starts on the right edge and stays, because a
  // letter counts as reaching half the text's height, here 5 points, to either side. The m before
  // the R is 7 points away, 5 from the -500 and 2 from Tc, and goes.
  const [left, right] = [before[6].x, before[15].x];
  page.setCropBox(left, 0, right - left, 400);
  await fitToPaper(doc, [0], [2 * (right - left), 800]);
  const after = places();
  expect(after.map(({ text }) => text).join('')).toBe('Rechnung K');
  expect(after.map(({ x }) => x)).toEqual(before.slice(6, 16).map(({ x }) => expect.closeTo(2 * x, 1)));
});

test('what is typed on the new paper is as large as its field', async () => {
  const doc = await loadPdf(await makeForm([{ name: 'Ort' }]));
  fieldNamed(doc, 'Ort').dict.set(PDFName.of('DA'), PDFString.of('/Helv 12 Tf 0 g'));
  await fitToPaper(doc, [0], [595 / 2, 842 / 2]);
  expect(defaultAppearance(doc, fieldNamed(doc, 'Ort').dict)).toBe('/Helv 6 Tf 0 g');
});

test('bookmarks and links still lead to their heading on the new paper', async () => {
  const doc = await numberedPages(2);
  const [page] = doc.getPages();
  writeOutline(doc, [{ ...bookmark('Kapitel', 0), target: { kind: 'page', page: 0, top: 200 } }]);
  // The page's reference must come first in the array, as the factor is looked up by it. All four
  // numbers of FitR are places and double.
  const link = doc.context.obj({ Subtype: 'Link', Rect: [0, 0, 9, 9], Dest: [page.ref, 'FitR', 10, 20, 30, 40] });
  page.node.addAnnot(doc.context.register(link));
  await fitToPaper(doc, [0], [2 * page.getWidth(), 2 * page.getHeight()]);
  expect(readOutline(doc)[0].target).toEqual({ kind: 'page', page: 0, top: 400 });
  expect(`${link.get(PDFName.of('Dest'))}`).toContain('/FitR 20 40 60 80 ]');
});

test('a measurement says the same length on the new paper, and later ones can too', async () => {
  const doc = await numberedPages(1);
  const [page] = doc.getPages();
  const scale = { ratio: 100, unit: 'm' } as const;
  await addMeasurementAnnotation(
    doc,
    0,
    measure(
      'distance',
      [
        [50, 50],
        [150, 50],
      ],
      scale,
    ),
    scale,
  );
  const [{ dict }] = listPageAnnotations(doc, 0);
  const lengthOf = () => {
    // L holds x1, y1, x2, y2, and C says how much one unit of the page is in reality. When L
    // doubles, C must halve for the product to stay.
    const [x1, , x2] = numberArray(entryAt(dict, 'L'), 4)!;
    return (x2 - x1) * numberAt(dictsAt(dictAt(dict, 'Measure'), 'X')[0], 'C')!;
  };
  const length = lengthOf();
  expect(await fitToPaper(doc, [0], [2 * page.getWidth(), 2 * page.getHeight()])).toMatchObject({ printed: [2] });
  expect(lengthOf()).toBeCloseTo(length);
  expect(`${entryAt(dictAt(dict, 'Measure'), 'R')}`).toBe('(1 m = 50 m)');
});

test('a page remembers how large it is printed, also in another document, until it is back on its first paper', async () => {
  const doc = await numberedPages(2);
  const { width, height } = doc.getPage(0).getSize();
  await fitToPaper(doc, [0], [2 * width, 2 * height]);
  // From double to half the first size is a factor of 0.25, and 2 * 0.25 gives the 0.5 that is
  // expected below. The factors multiply up, they don't replace each other.
  await fitToPaper(doc, [0], [width / 2, height / 2]);
  const other = await numberedPages(1);
  await insertPagesFrom(other, doc, [0, 1], 1);
  expect(printedSizes(await reopened(other))).toEqual([1, 0.5, 1]);
  await fitToPaper(doc, [0], [width, height]);
  expect(printedSizes(doc)).toEqual([1, 1]);
});

test('the content box lies inside the dark edge of a scan', () => {
  // 199 and 200 lie on either side of the level below which a pixel is dark.
  const image = (isDark: (x: number, y: number) => boolean) => ({
    width: 100,
    height: 100,
    data: Uint8Array.from({ length: 10_000 }, (_, at) => (isDark(at % 100, Math.floor(at / 100)) ? 199 : 200)),
  });
  const scan = image((x, y) => x < 5 || (x >= 30 && x < 60 && y >= 40 && y < 50));
  expect(findContentBox(scan)).toEqual([30, 40, 60, 50]);
  expect(findContentBox(image(() => false))).toBeNull();
  // The outer 12 pixels don't count, so the line in row 0 is ignored. Of the one in row 50, 28
  // pixels remain among 76 * 76, a share of about 0.005 and above the 0.002 for dust.
  expect([0, 50].map((row) => isWritten(image((x, y) => y === row && x < 40)))).toEqual([false, true]);
});

test.each([
  [4, [3, 0, 1, 2]],
  [9, [null, 0, 1, null, null, 2, 3, 8, 7, 4, 5, 6]],
])('a booklet of %i pages', (count, order) => expect(bookletOrder(count)).toEqual(order));

test('sheets to print show what is filled in and written beside it', async () => {
  const doc = await numberedPages(2);
  const field = doc.getForm().createTextField('Name');
  field.addToPage(doc.getPage(0), { x: 20, y: 20, width: 150, height: 20 });
  field.setText('Jürgen');
  const rect = [20, 60, 180, 90];
  const DA = PDFString.of('/Helv 12 Tf 0 g');
  // F 4 is the flag for printing. The note has no appearance of its own, so one must be made
  // before its text can be seen on the sheet.
  const note = { Subtype: 'FreeText', Rect: rect, F: 4, DA, Contents: PDFString.of('Bitte prüfen') };
  doc.getPage(1).node.set(PDFName.Annots, doc.context.obj([doc.context.register(doc.context.obj(note))]));
  const bytes = await makeNUp((await loadPageSource(await savePdf(doc))).doc, 2);
  // Compared word by word and in any order, as the pages' other text is on the sheet too.
  expect((await popplerText(bytes)).split(/\s+/)).toEqual(expect.arrayContaining(['Jürgen', 'Bitte', 'prüfen']));
});

test('sheets to print leave out text that was cropped away', async () => {
  const doc = await createPdf();
  const page = doc.addPage([400, 400]);
  page.drawText('Offen', { x: 20, y: 300 });
  page.drawText('Geheim', { x: 20, y: 20 });
  // The crop covers heights from 200 to 400, with one word at 300 inside and the other at 20 below
  // it.
  page.setCropBox(0, 200, 400, 200);
  expect((await popplerText(await makeNUp(await reopened(doc), 2))).trim()).toBe('Offen');
});
