import { PDFDocument, PDFName, type PDFPage, StandardFonts } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import {
  isolateAndAppend,
  isolateContent,
  preparePageDrawing,
  readPageContent,
  spliceContent,
  writePageContent,
} from './page-content.ts';

async function pageWith(...streams: string[]): Promise<{ document: PDFDocument; page: PDFPage }> {
  const document = await PDFDocument.create();
  const page = document.addPage([200, 200]);
  const refs = streams.map((stream) => document.context.register(document.context.stream(stream)));
  page.node.set(PDFName.Contents, document.context.obj(refs));
  const loaded = await PDFDocument.load(await document.save());
  return { document: loaded, page: loaded.getPage(0) };
}

const contentOf = (document: PDFDocument, page: PDFPage) => decodeLatin1(readPageContent(document, page));

test('joins the streams of a page so that an operation may run over two of them', async () => {
  const { document, page } = await pageWith('1 0 0', 'rg');
  expect(contentOf(document, page)).toBe('1 0 0\nrg\n');
});

test('a text that is torn across streams is whole', async () => {
  const { document, page } = await pageWith('(a) Tj (Ver', 'tra', 'g) Tj', 'ET');
  expect(contentOf(document, page)).toBe('(a) Tj (Vertrag) Tj\nET\n');
});

test('text drawn after the content was replaced is in the saved file, in the page’s own place', async () => {
  const { document, page } = await pageWith('0.5 0 0 0.5 0 0 cm');
  page.drawText('davor', { font: await document.embedFont(StandardFonts.Helvetica) });
  readPageContent(document, page);
  page.drawText('mehr');
  const before = contentOf(document, page);
  expect(before.match(/Tj/g)).toHaveLength(2);

  writePageContent(document, page, encodeLatin1('2 0 0 2 0 0 cm'));
  page.drawText('danach');
  const saved = await PDFDocument.load(await document.save());
  const content = contentOf(saved, saved.getPage(0));
  expect(content).toMatch(/^q\n\s*2 0 0 2 0 0 cm\s+Q\s+q\s+BT[\s\S]*Tj/);
});

describe('isolation', () => {
  test.each([
    ['what changes the state', '1 0 0 rg\n', 'q\n1 0 0 rg\n\nQ\n'],
    ['nothing when it is closed already', 'q\n1 0 0 rg\nQ\n0 0 5 5 re f\n', 'q\n1 0 0 rg\nQ\n0 0 5 5 re f\n'],
    ['what is left open, in order', 'q /OC /L BDC q 2 w', 'q\nq /OC /L BDC q 2 w\nQ\nEMC\nQ\nQ\n'],
    ['without a Q that would end the wrapper', '1 w Q 2 w', 'q\n1 w  2 w\nQ\n'],
  ])('wraps %s', (_, content, expected) => {
    expect(decodeLatin1(isolateContent(encodeLatin1(content)))).toBe(expected);
  });

  test('a hundred edits add one level', async () => {
    let content: Uint8Array = encodeLatin1('1 0 0 1 5 5 cm');
    for (let edit = 0; edit < 100; edit++) content = isolateAndAppend(content, 'q\nBT\nET\nQ');
    expect(decodeLatin1(content)).toBe(`q\n1 0 0 1 5 5 cm\nQ\n${'q\nBT\nET\nQ\n'.repeat(100)}`);

    let { document, page } = await pageWith('1 0 0 1 5 5 cm');
    for (let edit = 0; edit < 3; edit++) {
      preparePageDrawing(document, page);
      page.drawRectangle({ x: 0, y: 0, width: 5, height: 5 });
      document = await PDFDocument.load(await document.save());
      page = document.getPage(0);
    }
    expect(contentOf(document, page)).toMatch(/^q\n1 0 0 1 5 5 cm\s+Q\s+q\s/);
  });
});

test('splices in any order; what overlaps is removed once', () => {
  const edits = [
    { start: 5, end: 8, text: '<>' },
    { start: 0, end: 0, text: '!' },
    { start: 7, end: 9, text: '-' },
  ];
  expect(decodeLatin1(spliceContent(encodeLatin1('0123456789'), edits))).toBe('! 01234<>- 9');
});

test.each([
  ['cm/Im Do', 2, 2, 'q ', 'cm q /Im Do'],
  ['cm/Im Do Q', 2, 9, '', 'cm Q'],
  ['Tf(a)Tj', 2, 7, '[1] TJ', 'Tf[1] TJ'],
])('tokens don’t run together where %s is spliced', (content, start, end, text, expected) => {
  expect(decodeLatin1(spliceContent(encodeLatin1(content), [{ start, end, text }]))).toBe(expected);
});

test('content packed under the short name of its filter can be read', async () => {
  const doc = await PDFDocument.create();
  const page = doc.addPage();
  page.node.set(PDFName.Contents, doc.context.register(doc.context.stream('712051>', { Filter: ['AHx'] })));
  expect(new TextDecoder().decode(readPageContent(doc, page))).toBe('q Q\n');
});

test('a damaged stream fails with a sentence to read', async () => {
  const doc = await PDFDocument.create();
  const page = doc.addPage();
  page.node.set(PDFName.Contents, doc.context.register(doc.context.stream('kaputt', { Filter: 'FlateDecode' })));
  expect(() => readPageContent(doc, page)).toThrow('beschädigt');
});
