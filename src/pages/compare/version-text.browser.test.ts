/*
 * Builds small PDFs, saves them, opens the bytes with the engine and checks what `readVersionText`
 * makes of them: page texts, styled pieces and bare pages. Each test draws its own document, so
 * none depends on another. Coordinates, sizes and fonts are the real input here, as the reading
 * goes by them; moving a text can change what a test proves.
 */
import { degrees, PDFString, StandardFonts, TextRenderingMode } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { beginStampMarker, endStampMarker } from '../../pdf/content/stamp-markers.ts';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { openForComparing } from './compare-versions.ts';
import { readVersionText } from './version-text.ts';

test('what was filled in, also into a text box, stands behind its label', async () => {
  const doc = await createPdf();
  const page = doc.addPage([400, 300]);
  page.drawText('Kaufpreis:', { x: 20, y: 205, size: 10 });
  page.drawText('Unterschrift', { x: 20, y: 50, size: 10 });
  const field = doc.getForm().createTextField('preis');
  field.setText('9.000 Euro');
  field.addToPage(page, { x: 100, y: 200, width: 100, height: 16 });
  for (const [index, name] of ['Kasko', 'Winterreifen'].entries()) {
    const box = doc.getForm().createCheckBox(name);
    box.addToPage(page, { x: 100 + 30 * index, y: 50, width: 12, height: 12 });
    // Only the second box is ticked: its name is expected with "angekreuzt", while "Kasko" must
    // not appear at all. Likewise "Strom" is expected below and "Diesel" isn't.
    if (index === 1) box.check();
  }
  const fuel = doc.getForm().createRadioGroup('Antrieb');
  for (const [index, name] of ['Diesel', 'Strom'].entries())
    fuel.addOptionToPage(name, page, { x: 180 + 30 * index, y: 50, width: 12, height: 12 });
  fuel.select('Strom');
  // Has to come before the raw value is replaced. The fields are drawn with "9.000 Euro" and then
  // hold 9000; drawn afterwards they would show 9000, and the test couldn't tell the shown text
  // from the value.
  doc.getForm().updateFieldAppearances();
  // What a format shows in full.
  field.acroField.setValue(PDFString.of('9000'));
  // The box has no appearance of its own, so "bar" can only come from `Contents`.
  const box = { Type: 'Annot', Subtype: 'FreeText', Rect: [200, 200, 300, 216], Contents: PDFString.of('bar') };
  page.node.addAnnot(doc.context.register(doc.context.obj(box)));
  const { texts } = await readVersionText(await openRenderDocument(await savePdf(doc)));
  expect(texts[0].replace(/\s+/g, ' ').trim()).toBe(
    'Kaufpreis: bar 9.000 Euro Unterschrift Winterreifen angekreuzt Strom',
  );
});

test('form feeds stand around the footnotes, not around small cells of a table', async () => {
  const doc = await createPdf();
  // Adds one page per call; `y` is the baseline, measured from the bottom.
  const write = (lines: [text: string, size: number, y: number][]) => {
    const page = doc.addPage([400, 300]);
    for (const [text, size, y] of lines) page.drawText(text, { x: 20, y, size });
  };
  write([
    ['Der Zug nach Lodz fuhr am Morgen ab.', 11, 200],
    ['1 Vergleiche das Tagebuch, Seite 12.', 8, 50],
    ['- 7 -', 11, 20],
  ]);
  // Small lines at the foot again, the first even beginning with a number as a footnote does, but
  // these are cells and must stay in the running text.
  write([
    ['Der Zug nach Lodz fuhr am Morgen ab.', 11, 200],
    ['1 Fahrt', 8, 50],
    ['12,00', 8, 38],
  ]);
  const { texts } = await readVersionText(await openRenderDocument(await savePdf(doc)));
  // Three parts mean one form feed before the notes and one behind them; a page without footnotes
  // stays in one part.
  expect(texts.map((text) => text.split('\f').map((part) => part.trim()))).toEqual([
    ['Der Zug nach Lodz fuhr am Morgen ab.', '1 Vergleiche das Tagebuch, Seite 12.', '- 7 -'],
    ['Der Zug nach Lodz fuhr am Morgen ab.\n1 Fahrt\n12,00'],
  ]);
});

test('recognised text has no style, the text beside it has its own', async () => {
  const doc = await createPdf();
  const page = doc.addPage([400, 300]);
  const font = await doc.embedFont(StandardFonts.Courier);
  // Courier is used for nothing but this invisible text. A font that also draws visible text
  // doesn't count as hidden, which is why the page number below has another one.
  page.drawText('Kaufpreis', { x: 20, y: 200, size: 9, font, renderMode: TextRenderingMode.Invisible });
  page.drawText('Seite 1', { x: 20, y: 20, size: 9, font: await doc.embedFont(StandardFonts.Helvetica) });
  const { styled } = await readVersionText(await openRenderDocument(await savePdf(doc), { fontNames: true }));
  expect(styled.map(({ text, style }) => [text, style])).toEqual([
    ['Kaufpreis', ''],
    ['Seite 1', 'Helvetica, 9 pt'],
  ]);
});

test('struck words say so: with a line through them, with a comment, on turned pages', async () => {
  const doc = await createPdf();
  const page = doc.addPage([400, 300]);
  page.setRotation(degrees(90));
  const font = await doc.embedFont(StandardFonts.Courier);
  // Turned back, so that it stands upright for whoever reads it.
  page.drawText('Er haftet nicht in Berlin.', { x: 100, y: 20, size: 10, font, rotate: degrees(90) });
  // Each letter of Courier is 0.6 of the size wide, here 6 units. Ten characters stand before
  // "nicht", so it runs from 20 + 60 = 80 to 110, upwards along the page. The line at x 97 crosses
  // the letters, whose baseline is at x 100.
  page.drawLine({ start: { x: 97, y: 80 }, end: { x: 97, y: 110 }, thickness: 0.5 });
  // Covers "in" by the same sum: 16 characters before it give 20 + 96 = 116, and two letters reach
  // to 128.
  const QuadPoints = [92, 116, 92, 128, 102, 116, 102, 128];
  const comment = { Type: 'Annot', Subtype: 'StrikeOut', Rect: [92, 116, 102, 128], QuadPoints };
  page.node.addAnnot(doc.context.register(doc.context.obj(comment)));
  const { styled } = await readVersionText(await openForComparing(await savePdf(doc)));
  // Line and comment lead to the same style, so both words end up in one piece, joined by a line
  // break.
  expect(styled.map(({ text, style }) => [text.trim(), style])).toEqual([
    ['Er haftet', 'Courier, 10 pt'],
    ['nicht\nin', 'Courier, 10 pt, durchgestrichen'],
    ['Berlin.', 'Courier, 10 pt'],
  ]);
});

test('a scan that has only been numbered counts as a page without text', async () => {
  const doc = await createPdf();
  const [scan, letter] = [doc.addPage([400, 300]), doc.addPage([400, 300])];
  for (const page of [scan, letter]) {
    // Both pages get the same marked footer. Only the letter has words outside the markers, so it
    // alone isn't bare.
    beginStampMarker(page, 'HeaderFooter', 'Footer');
    page.drawText('Blatt 1 von 2', { x: 20, y: 20, size: 9 });
    endStampMarker(page);
  }
  letter.drawText('Der Kaufpreis steigt.', { x: 20, y: 200, size: 11 });
  const { bare } = await readVersionText(await openRenderDocument(await savePdf(doc)));
  expect(bare).toEqual([1]);
});
