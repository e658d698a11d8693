/*
 * Checks the places of letters against pages whose content is written by hand, so that each
 * expected edge can be worked out from Courier's fixed width. `pageWith` builds such a page and
 * opens it through the engine; `boundsOf` measures it, looks up a word in the indexed text and
 * gives the rounded rectangles around it. Later tests cover clips, embedded forms, fonts that load
 * late and how long results are kept.
 */
import { PDFName, type PDFPage, StandardFonts } from '@cantoo/pdf-lib';
import { expect, it, vi } from 'vitest';
import { createPdf, savePdf } from '../document.ts';
import { embedAppFont } from '../fonts/app-font.ts';
import { quadRect } from '../geometry/quad.ts';
import { openRenderDocument } from '../render-document.ts';
import { inkedTextItems, measuredTextItems } from './measured-text-items.ts';
import { pageTextItems } from './page-text-items.ts';
import { indexTextItems, rangeQuads } from './text-index.ts';

/** A page whose content is written by hand, with Courier as F1, where every letter is 0.6 of the size wide. */
async function pageWith(content: string, prepare?: (page: PDFPage) => void) {
  const pdf = await createPdf();
  const page = pdf.addPage([400, 200]);
  const font = await pdf.embedFont(StandardFonts.Courier);
  page.node.setFontDictionary(PDFName.of('F1'), font.ref);
  page.node.set(PDFName.Contents, pdf.context.register(pdf.context.stream(content)));
  // Comes after the font is set, so that a form made here can take over the page's resources with
  // F1 in them.
  prepare?.(page);
  return (await openRenderDocument(await savePdf(pdf))).getPage(1);
}

async function boundsOf(page: Awaited<ReturnType<typeof pageWith>>, word: string, measure = measuredTextItems) {
  const text = indexTextItems(await measure(page));
  const start = text.text.indexOf(word);
  return rangeQuads(text, start, start + word.length).map((quad) => quadRect(quad).map(Math.round));
}

it.each([
  ['plain', 'BT /F1 10 Tf 0 100 Td (MITGLIED 4711-0815 LILLI) Tj ET', [54, 98, 108, 109]],
  ['kerned and spaced', 'BT /F1 10 Tf 0.5 Tc 0 100 Td [(MITGLIED) -520 ( 4711-0815 LILLI)] TJ ET', [64, 98, 122, 109]],
  ['turned', 'BT /F1 10 Tf 0 1 -1 0 100 0 Tm (MITGLIED 4711-0815 LILLI) Tj ET', [91, 54, 102, 108]],
  ['stretched', 'q 2 0 0 1 0 0 cm BT /F1 10 Tf 50 Tz 5 100 Td (MITGLIED 4711-0815 LILLI) Tj ET Q', [64, 98, 118, 109]],
  // Recognised text is as wide as the picture's word only with its blank; a last letter would stay readable.
  ['hidden', 'BT 3 Tr /F1 10 Tf 0 100 Td (MITGLIED ) Tj (4711-0815 ) Tj 3 0 Td (LILLI) Tj ET', [54, 97, 114, 111]],
  // The engine joins the words of a line that lay askew; the tops of the last ones would stay readable.
  [
    'hidden and rising',
    'BT 3 Tr /F1 10 Tf 1 0 0 1 0 100 Tm (MITGLIED ) Tj 1 0 0 1 54 102 Tm (4711-0815 ) Tj ET',
    [54, 99, 114, 113],
  ],
  ['hidden and quoted', 'BT 3 Tr /F1 10 Tf 0 100 Td (MITGLIED "4711-0815", LILLI) Tj ET', [54, 97, 132, 111]],
])('finds a word exactly in %s text', async (_, content, expected) => {
  expect(await boundsOf(await pageWith(content), '4711-0815')).toEqual([expected]);
});

// The clip ends at 81, in the middle of the number. "LILLI" would start at 114, so both its edges
// fall back to 81 and no width is left.
it('measures no further than a clip shows the text, where another sheet may go on', async () => {
  const page = await pageWith('q 0 0 81 200 re W n BT /F1 10 Tf 0 100 Td (MITGLIED 4711-0815 LILLI) Tj ET Q');
  const words = await Promise.all(['4711-0815', 'LILLI'].map((word) => boundsOf(page, word, inkedTextItems)));
  expect(words).toEqual([[[54, 98, 81, 109]], [[81, 98, 81, 109]]]);
});

// The clip at 7 belongs to the "M" alone. If it counted for the whole item, the number from 54 to
// 108 would shrink to nothing.
it('measures a word where it stands, also behind a first letter that has a clip of its own', async () => {
  const page = await pageWith(
    'q 0 0 7 200 re W n BT /F1 10 Tf 0 100 Td (M) Tj ET Q BT /F1 10 Tf 6 100 Td (ITGLIED 4711-0815 LILLI) Tj ET',
  );
  expect(await boundsOf(page, '4711-0815', inkedTextItems)).toEqual([[54, 98, 108, 109]]);
});

// The form's matrix shifts by 30 and five characters stand before "WWWW", so it starts at 60. The
// shift must end with the form, or "ten" would not start at 12.
it('finds letters inside embedded forms and keeps the order of the items', async () => {
  const page = await pageWith('/Fm1 Do BT /F1 10 Tf 0 50 Td (unten) Tj ET', (pdfPage) => {
    const { context } = pdfPage.doc;
    const form = context.stream('BT /F1 10 Tf 0 100 Td (IIII WWWW) Tj ET', {
      Type: 'XObject',
      Subtype: 'Form',
      BBox: [0, 0, 400, 200],
      Matrix: [1, 0, 0, 1, 30, 0],
      Resources: pdfPage.node.Resources(),
    });
    pdfPage.node.setXObject(PDFName.of('Fm1'), context.register(form));
  });
  expect(await boundsOf(page, 'WWWW')).toEqual([[60, 98, 84, 109]]);
  expect(await boundsOf(page, 'ten')).toEqual([[12, 48, 30, 59]]);
  const [plain, measured] = await Promise.all([pageTextItems(page), measuredTextItems(page)]);
  expect(measured.map((item) => item.str)).toEqual(plain.map((item) => item.str));
});

it('measures letters with their own font, also when the browser takes it in late', async () => {
  // A tenth of a second is well within the longest wait for fonts, so measuring has to hold until
  // the font is there.
  const loaded = vi.spyOn(FontFace.prototype, 'loaded', 'get').mockImplementation(async function (this: FontFace) {
    await new Promise((done) => setTimeout(done, 100));
    return this;
  });
  const pdf = await createPdf();
  pdf.addPage().drawText('Jg', { font: await embedAppFont(pdf) });
  const measured = vi.spyOn(CanvasRenderingContext2D.prototype, 'measureText');
  await inkedTextItems(await (await openRenderDocument(await savePdf(pdf))).getPage(1));
  // Shows that the delay really was in the way. The two entries below are "J" and "g", each
  // measured once.
  expect(loaded).toHaveBeenCalled();
  // The engine's names for the fonts of documents begin like this.
  expect(measured.mock.contexts.map((context) => (context as CanvasRenderingContext2D).font.includes('g_d'))).toEqual([
    true,
    true,
  ]);
  vi.restoreAllMocks();
});

it('forgets a page after some others, since thousands have no room, but not the one that is worked on', async () => {
  const pdf = await createPdf();
  const font = await pdf.embedFont(StandardFonts.Courier);
  for (let count = 0; count < 40; count++) pdf.addPage().drawText('Akte', { font });
  const proxy = await openRenderDocument(await savePdf(pdf));
  const page = await proxy.getPage(1);
  const first = await inkedTextItems(page);
  expect(await inkedTextItems(page)).toBe(first);
  // Sixteen results are kept, so the first page is already dropped when page 17 is measured.
  for (let number = 2; number <= 40; number++) await inkedTextItems(await proxy.getPage(number));
  expect(await inkedTextItems(page)).not.toBe(first);
});
