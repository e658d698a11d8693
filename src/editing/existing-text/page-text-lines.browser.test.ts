import { PDFName } from '@cantoo/pdf-lib';
import { expect, onTestFinished, test } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { loadPageTextLines } from './page-text-lines.ts';

test('lines behind small objects begin items, as those behind the bullets of slides do', async () => {
  const document = await createPdf();
  const page = document.addPage([300, 200]);
  const { context } = document;
  const form = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 5, 5] };
  const resources = {
    Font: { F1: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } },
    XObject: { Ball: context.register(context.stream('0 0 5 5 re f', form)) },
  };
  const item = (text: string, y: number) =>
    `q 1 0 0 1 30 ${y + 1} cm /Ball Do Q BT /F1 11 Tf 45 ${y} Td (${text}) Tj ET`;
  const content = `${item('Wahl der Eltern', 150)} BT /F1 11 Tf 45 136 Td (und der Kinder) Tj ET ${item('Fahrt ans Meer', 122)}`;
  page.node.set(PDFName.Resources, context.obj(resources));
  page.node.set(PDFName.Contents, context.register(context.stream(content)));
  const bytes = await savePdf(document);
  const proxy = await openRenderDocument(bytes.slice());
  onTestFinished(() => proxy.loadingTask.destroy());
  const { lines } = await loadPageTextLines({ bytes, proxy }, 1);
  expect(lines.map(({ text, startsItem = false }) => [text, startsItem])).toEqual([
    ['Wahl der Eltern', true],
    ['und der Kinder', false],
    ['Fahrt ans Meer', true],
  ]);
});

test('text of a layer that is switched off is no line, also where it lies under one that is shown', async () => {
  const document = await createPdf();
  const page = document.addPage([300, 200]);
  const { context, catalog } = document;
  const [shown, hidden] = ['Deutsch', 'Englisch'].map((Name) => context.register(context.obj({ Type: 'OCG', Name })));
  catalog.set(PDFName.of('OCProperties'), context.obj({ OCGs: [shown, hidden], D: { OFF: [hidden] } }));
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' };
  page.node.set(PDFName.Resources, context.obj({ Font: { F1: font }, Properties: { A: shown, B: hidden } }));
  const text = (layer: string, words: string, y: number) =>
    `/OC /${layer} BDC BT /F1 11 Tf 45 ${y} Td (${words}) Tj ET EMC`;
  const parts = [
    text('A', 'Rechnung', 150),
    text('B', 'Invoice', 150),
    text('B', 'Draft', 100),
    text('A', 'Summe', 50),
  ];
  page.node.set(PDFName.Contents, context.register(context.stream(parts.join('\n'))));
  const bytes = await savePdf(document);
  const proxy = await openRenderDocument(bytes.slice());
  onTestFinished(() => proxy.loadingTask.destroy());
  const { lines } = await loadPageTextLines({ bytes, proxy }, 1);
  expect(lines.map((line) => line.text)).toEqual(['Rechnung', 'Summe']);
});
