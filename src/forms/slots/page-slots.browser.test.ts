/*
 * Draws small forms with pdf-lib, saves them and opens the bytes again, so that places are found
 * in a real file. The tests check where the places lie, that the result is shared, and where text
 * goes on a turned page.
 */
import { degrees, StandardFonts } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { loadPageSlots } from './page-slots.ts';
import { textSizeAt, typingPlaceAt } from './slot-position.ts';

async function openForm(): Promise<OpenDocument> {
  const pdf = await createPdf();
  const font = await pdf.embedFont(StandardFonts.Courier);
  const upright = pdf.addPage([400, 300]);
  upright.drawText('Name: __________ Ort: _____', { x: 20, y: 200, size: 10, font });
  const turned = pdf.addPage([300, 400]);
  turned.setRotation(degrees(90));
  turned.drawText('Name:', { x: 100, y: 20, size: 12, font, rotate: degrees(90) });
  const bytes = await savePdf(pdf);
  return { bytes, proxy: await openRenderDocument(bytes) } as OpenDocument;
}

it('finds the places of a real page exactly and only once', async () => {
  const document = await openForm();
  const page = await loadPageSlots(document, 1);
  // Courier at size 10 takes 6 points a character: "Name: " moves the first line from 20 to 56,
  // and ten underscores end it at 116.
  expect(page.slots.map(({ label, x1, x2, baseline }) => [label, Math.round(x1), Math.round(x2), baseline])).toEqual([
    ['Name', 56, 116, 200],
    ['Ort', 152, 182, 200],
  ]);
  // Compares the promises themselves, so `loadPageSlots` must hand out the stored one and can't
  // become an async function.
  expect(loadPageSlots(document, 1)).toBe(loadPageSlots(document, 1));
});

it('leaves the words before a second line in one row free', async () => {
  const pdf = await createPdf();
  const font = await pdf.embedFont(StandardFonts.TimesRoman);
  const before = 'Ort, Datum: ____________     Unterschrift: ';
  pdf.addPage([400, 300]).drawText(`${before}____________`, { x: 20, y: 200, size: 12, font });
  const bytes = await savePdf(pdf);
  const document = { bytes, proxy: await openRenderDocument(bytes) } as OpenDocument;
  const [, second] = (await loadPageSlots(document, 1)).slots;
  expect(second.x1).toBeCloseTo(20 + font.widthOfTextAtSize(before, 12), 0);
});

// The label starts at y = 20 and its five characters of 7.2 points end at 56. The gap begins 6
// points further and its text 2 points into it, hence 64.
it('places text upright as seen on a turned page', async () => {
  const page = await loadPageSlots(await openForm(), 2);
  expect(page.slots.map((slot) => [slot.kind, slot.label])).toEqual([['gap', 'Name']]);
  // The gap follows the label, which runs up the page.
  expect(typingPlaceAt(page, 98, 120, 9)).toMatchObject({ x: 100, y: 64, size: 12, slot: page.slots[0] });
  expect(textSizeAt(page, 98, 60)).toBe(12);
  // Without a slot or cell the point is the text's middle: the baseline lies 0.75 × 10 below it as
  // read, which is towards larger x here.
  expect(typingPlaceAt(page, 200, 50, 10)).toMatchObject({ x: 207.5, y: 50, cell: null });
});
