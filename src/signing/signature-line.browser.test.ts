/*
 * Checks where `onSignatureLine` puts a signature, on small PDFs that `contract` draws, saves and
 * opens again as documents. Each case names the lines, the signed ones, the expected sentence and
 * the expected lower edge. The same pick is then tried without `byKey`.
 */
import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../pdf/document.ts';
import { openTestDocument } from '../viewer/view-fixture.tsx';
import { onSignatureLine } from './signature-line.ts';

const PIXEL = Uint8Array.from(
  atob('iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR4nGNgYGBgAAAABQABh6FO1AAAAABJRU5ErkJggg=='),
  (sign) => sign.charCodeAt(0),
);

/** The lines of a contract, and those on which somebody has signed. */
async function contract(lines: string[], signed: number[] = []) {
  const doc = await createPdf();
  const page = doc.addPage([595, 842]);
  page.drawText('Die Miete beträgt 640,00 Euro im Monat.', { x: 60, y: 420, size: 11 });
  const picture = await doc.embedPng(PIXEL);
  for (const [index, line] of lines.entries())
    page.drawText(`${line}: ____________________________`, { x: 60, y: 200 - 60 * index, size: 11 });
  for (const index of signed) page.drawImage(picture, { x: 180, y: 202 - 60 * index, width: 80, height: 20 });
  return openTestDocument(await savePdf(doc));
}

const inMiddle = { page: 1, rect: [250, 400, 350, 440], start: [250, 440], end: [350, 400], scale: 1, click: false };

test.each([
  ['on the line for it', ['Unterschrift'], [], 'Gesetzt auf Seite 1 bei „Unterschrift“.', 195],
  [
    'on the next one if somebody has signed there',
    ['Unterschrift Vermieter', 'Unterschrift Mieter'],
    [0],
    /Mieter“/,
    135,
  ],
  ['in the middle of a page without such a line', ['Ort'], [], /keine freie Unterschriftszeile/, 400],
])('a signature that is placed by key goes %s, and the person is told', async (_, lines, signed, told, bottom) => {
  const record = await contract(lines, signed);
  const placed = await onSignatureLine(record, { ...inMiddle, byKey: true } as never);
  expect(placed.told).toMatch(told);
  expect(Math.abs(placed.pick.rect[1] - bottom)).toBeLessThan(8);
  // Without `byKey` the pick comes back as it was, with nothing to tell.
  expect(await onSignatureLine(record, inMiddle as never)).toEqual({ pick: inMiddle });
});
