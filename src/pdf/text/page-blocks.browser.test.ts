import { degrees, StandardFonts } from '@cantoo/pdf-lib';
import { expect, it } from 'vitest';
import { createPdf, savePdf } from '../document.ts';
import { openRenderDocument } from '../render-document.ts';
import { readPageBlocks, runningLinesFor } from './page-blocks.ts';

it('reads every page without the footer they share, turned pages too', async () => {
  const pdf = await createPdf();
  const font = await pdf.embedFont(StandardFonts.Helvetica);
  for (const number of [1, 2, 3]) {
    const page = pdf.addPage([400, 300]);
    const letter = 'abc'[number - 1];
    page.drawText(`Absatz ${letter} beginnt hier`, { x: 40, y: 200, size: 11, font });
    page.drawText(`und endet mit ${letter}.`, { x: 40, y: 186, size: 11, font });
    page.drawText(`Seite ${number} von 4`, { x: 40, y: 20, size: 8, font });
  }
  const turned = pdf.addPage([300, 400]);
  turned.setRotation(degrees(90));
  turned.drawText('Quer gedruckt', { x: 100, y: 40, size: 11, font, rotate: degrees(90) });
  turned.drawText('und quer gelesen.', { x: 114, y: 40, size: 11, font, rotate: degrees(90) });

  const document = await openRenderDocument(await savePdf(pdf));
  expect((await runningLinesFor(document)).size).toBe(1);
  expect(await readPageBlocks(document, 2)).toEqual([
    { kind: 'paragraph', text: 'Absatz b beginnt hier und endet mit b.', top: 211 },
  ]);
  expect((await readPageBlocks(document, 4)).map((block) => block.text)).toEqual(['Quer gedruckt und quer gelesen.']);
});
