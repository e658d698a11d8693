import { PDFName, PDFRawStream, PDFRef, PDFString } from '@cantoo/pdf-lib';
import { PDFDataRangeTransport, type PDFDocumentProxy } from 'pdfjs-dist';
import { describe, expect, test, vi } from 'vitest';
import { bytesEqual, decodeLatin1, encodeLatin1, fromHex } from '../formats/bytes.ts';
import { createPdf, modifyPdf, savePdf } from './document.ts';
import { encryptWithPassword } from './encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from './encryption/protection-record.ts';
import { embedAppFont } from './fonts/app-font.ts';
import { loadFontFile } from './fonts/substitute-files.ts';
import { withPageCanvas } from './raster/page-canvas.ts';
import { createRenderWorker, openRenderDocument, PasswordError } from './render-document.ts';
import { savedByEngine } from './saved-by-engine.ts';
import { pageTextItems } from './text/page-text-items.ts';
import { writeWithObjectStreams } from './write-file.ts';

const TEXT = 'Grüße aus Łódź: offizielle Fläche ½ m², 12,50 € – „AVAVAV“';

async function letter(): Promise<{ bytes: Uint8Array; width: number }> {
  const doc = await createPdf();
  const font = await embedAppFont(doc);
  expect(await embedAppFont(doc)).toBe(font);
  doc.addPage([500, 200]).drawText(TEXT, { x: 20, y: 100, size: 12, font });
  doc.setTitle('Brief');
  return { bytes: await savePdf(doc), width: font.widthOfTextAtSize(TEXT, 12) };
}

async function firstLine(bytes: Uint8Array, password?: string) {
  const doc = await openRenderDocument(bytes, { password });
  const items = await pageTextItems(await doc.getPage(1));
  await doc.loadingTask.destroy();
  return { text: items.map(({ str }) => str).join(''), width: items.reduce((sum, item) => sum + item.width, 0) };
}

test("the program's own font shows and measures every letter, also those drawn after a first save", async () => {
  const { bytes, width } = await letter();
  const line = await firstLine(bytes);
  expect(line.text).toBe(TEXT);
  expect(line.width).toBeCloseTo(width, 0);
  // The caller's bytes are still his.
  expect(bytes.length).toBeGreaterThan(0);

  const doc = await createPdf();
  const page = doc.addPage();
  page.drawText('abc', { font: await embedAppFont(doc) });
  await savePdf(doc);
  page.drawText('xyz', { font: await embedAppFont(doc) });
  expect((await firstLine(await savePdf(doc))).text.replace(/\s/g, '')).toBe('abcxyz');
});

test('a stream packed with Brotli is read, with the words that its list has', async () => {
  // By `brotliCompressSync` of Node: a form that draws one line.
  const packed =
    '1b5f00f82d0e785383e754234280fb9d410d024323b4a962645e268a4c51a518351599991ad88003c7cc036c01bbeb4885987ddc1f9b8f940a49e3c005d2d800';
  const doc = await createPdf();
  const { context } = doc;
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' };
  const form = { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 900, 200], Filter: 'BrotliDecode' };
  const dict = context.obj({ ...form, Resources: { Font: { F1: font } } });
  const page = doc.addPage([900, 200]);
  page.node.setXObject(PDFName.of('Form'), context.register(PDFRawStream.of(dict, fromHex(packed))));
  page.node.set(PDFName.of('Contents'), context.register(context.stream('/Form Do')));
  const { text } = await firstLine(await savePdf(doc));
  expect(text).toBe('Information about the government and the development of the world');
});

test('a protected document asks for its password, and a changed one opens with it again', async () => {
  const { bytes } = await letter();
  const protection = { userPassword: 'Schlüssel', ownerPassword: 'Chef', permissions: DEFAULT_PERMISSIONS };
  const locked = await encryptWithPassword(bytes, protection);
  const changed = await modifyPdf(locked, (doc) => doc.setSubject('neu'), 'Schlüssel');
  const lockedAgain = await encryptWithPassword(changed, protection);

  await expect(openRenderDocument(lockedAgain)).rejects.toMatchObject({ wrong: false });
  const wrong = openRenderDocument(lockedAgain, { password: 'falsch' });
  await expect(wrong).rejects.toBeInstanceOf(PasswordError);
  await expect(wrong).rejects.toMatchObject({ wrong: true, message: 'Das Kennwort stimmt nicht.' });

  expect((await firstLine(lockedAgain, 'Schlüssel')).text).toBe(TEXT);
  const doc = await openRenderDocument(lockedAgain, { password: 'Schlüssel' });
  const { info } = await doc.getMetadata();
  expect(info).toMatchObject({ Title: 'Brief', Subject: 'neu', Producer: 'Parvela' });
});

test('what is no PDF fails with the engine’s own error', async () => {
  await expect(openRenderDocument(new TextEncoder().encode('Das ist ein Brief.'))).rejects.toThrow();
});

/** The second page lies packed in another object. */
const PARTS = [
  '1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n',
  '2 0 obj <</Type/Pages/Count 2/Kids[3 0 R 4 0 R]>> endobj\n',
  '3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Annots[7 0 R]>> endobj\n',
  '5 0 obj <</Type/ObjStm/N 1/First 4/Length 53>> stream\n4 0 <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]>>\nendstream endobj\n',
  '7 0 obj <</Subtype/Square/Rect[0 0 50 50]>> endobj\n',
];
const offsetOf = (part: number) => 9 + PARTS.slice(0, part).join('').length;
const inFile = (part: number) => `01${offsetOf(part).toString(16).padStart(4, '0')}00`;
const list = (index: string, rows: string[]) =>
  `6 0 obj <</Type/XRef/Size 8/Root 1 0 R/W[1 2 1]/Index[${index}]/Filter/ASCIIHexDecode/Length ${8 * rows.length + 1}>> stream\n${rows.join('')}`;

test('a file that broke off in the list of its objects shows all its pages, and keeps what is written on them', async () => {
  const file = encodeLatin1(`%PDF-1.5\n${PARTS.join('')}${list('1 7', [0, 1, 2].map(inFile))}`);
  const proxy = await openRenderDocument(file);
  expect(proxy.numPages).toBe(2);
  expect((await proxy.getPage(2)).view).toEqual([0, 0, 200, 200]);
  const box = { annotationType: 3, color: [0, 0, 0], fontSize: 9, rect: [9, 9, 90, 30], rotation: 0, pageIndex: 1 };
  proxy.annotationStorage.setValue('pdfjs_internal_editor_0', { ...box, value: 'geprüft' });
  const saved = await openRenderDocument(await savedByEngine(proxy, file));
  expect(await (await saved.getPage(2)).getAnnotations()).toMatchObject([{ subtype: 'FreeText' }]);
  await saved.loadingTask.destroy();
  await proxy.loadingTask.destroy();
});

test.each([0, 1, 2])('a list of pages that names a missing one as number %s shows all others', async (at) => {
  const doc = await createPdf();
  for (const size of [100, 200]) doc.addPage([size, size]);
  doc.catalog.Pages().Kids().insert(at, PDFRef.of(99));
  const proxy = await openRenderDocument(await writeWithObjectStreams(doc.context));
  expect(proxy.numPages).toBe(2);
  expect((await proxy.getPage(2)).view).toEqual([0, 0, 200, 200]);
  await proxy.loadingTask.destroy();
});

test('a page that is named with a wrong generation is shown', async () => {
  const objects = [
    '<</Type/Catalog/Pages 2 0 R>>',
    '<</Type/Pages/Count 3/Kids[3 0 R 4 1 R 5 0 R]>>',
    ...[100, 200, 300].map((size) => `<</Type/Page/Parent 2 0 R/MediaBox[0 0 ${size} ${size}]>>`),
  ];
  let [file, rows] = ['%PDF-1.7\n', ''];
  for (const [index, body] of objects.entries()) {
    rows += `${`${file.length}`.padStart(10, '0')} 00000 n \n`;
    file += `${index + 1} 0 obj ${body} endobj\n`;
  }
  const list = `xref\n0 6\n0000000000 65535 f \n${rows}trailer <</Size 6/Root 1 0 R>>\nstartxref\n${file.length}\n%%EOF`;
  const proxy = await openRenderDocument(encodeLatin1(file + list));
  expect((await proxy.getPage(2)).view).toEqual([0, 0, 200, 200]);
  await proxy.loadingTask.destroy();
});

test('an encrypted file that breaks off before it says so is refused, not shown with blank pages', async () => {
  const { bytes } = await letter();
  const protection = { userPassword: '', ownerPassword: 'x', permissions: DEFAULT_PERMISSIONS };
  const locked = decodeLatin1(await encryptWithPassword(bytes, protection));
  const cut = `${locked.slice(0, locked.lastIndexOf('trailer'))}trailer\n<</Root ${/\/Root (\d+ \d+ R)/.exec(locked)?.[1]}`;
  await expect(openRenderDocument(encodeLatin1(cut))).rejects.toThrow('fehlt das Ende');
});

test('objects that a file hides from old readers are shown, but none that are deleted', async () => {
  const end = offsetOf(PARTS.length);
  // The table calls 4 and 7 free; only the first of them stands in the list beside it.
  const beside = `${list('4 1', ['02000500'])}>\nendstream endobj\n`;
  const places = [0, 1, 2, undefined, 3, undefined, undefined];
  const rows = places.map((part) =>
    part === undefined ? '0000000000 65535 f \n' : `${`${offsetOf(part)}`.padStart(10, '0')} 00000 n \n`,
  );
  const table = `xref\n0 8\n0000000000 65535 f \n${rows.join('')}trailer <</Size 8/Root 1 0 R/XRefStm ${end}>>\n`;
  const file = `%PDF-1.5\n${PARTS.join('')}${beside}${table}startxref\n${end + beside.length}\n%%EOF`;
  const proxy = await openRenderDocument(encodeLatin1(file));
  expect((await proxy.getPage(2)).view).toEqual([0, 0, 200, 200]);
  expect(await (await proxy.getPage(1)).getAnnotations()).toEqual([]);
  await proxy.loadingTask.destroy();
});

test('a file of 40 MB, which the engine reads in pieces, shows its text and is saved whole with what is typed', async () => {
  const doc = await createPdf();
  const page = doc.addPage();
  page.drawText('Anfang', { x: 20, y: 700 });
  const field = doc.getForm().createTextField('Name');
  field.addToPage(page);
  doc.context.register(
    doc.context.stream(
      new Uint8Array(40_000_000).map((_, index) => index * 31),
      {},
    ),
  );
  doc.addPage().drawText('Ende', { x: 20, y: 700 });
  const bytes = await doc.save();

  const proxy = await openRenderDocument(bytes);
  const textOf = async (number: number) =>
    (await pageTextItems(await proxy.getPage(number))).map(({ str }) => str).join('');
  expect([await textOf(1), await textOf(2)]).toEqual(['Anfang', 'Ende']);
  const [{ id }] = await (await proxy.getPage(1)).getAnnotations();
  proxy.annotationStorage.setValue(id, { value: 'Ada' });
  const sent = vi.spyOn(PDFDataRangeTransport.prototype, 'onDataRange');
  const saved = await savedByEngine(proxy, bytes);
  const pieces = sent.mock.calls.map(([, piece]) => piece!.length);
  vi.restoreAllMocks();
  // Neither way does the whole file go through the window at once.
  expect(Math.max(...pieces)).toBeLessThan(10_000_000);
  expect(await proxy.saveDocument()).toMatchObject({
    appended: { length: expect.closeTo(saved.length - bytes.length, -2) },
  });
  await proxy.loadingTask.destroy();
  expect(bytesEqual(saved.subarray(0, bytes.length), bytes)).toBe(true);
  const reopened = await openRenderDocument(saved);
  expect((await reopened.getFieldObjects())?.get('Name')?.at(-1)).toMatchObject({ value: 'Ada' });
  await reopened.loadingTask.destroy();
});

test('options that are stored without a drawing keep their choice, and another one can be saved', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const group = context.nextRef();
  const Kids = ['Off', 'b'].map((AS) =>
    context.register(context.obj({ Type: 'Annot', Subtype: 'Widget', Rect: [0, 0, 9, 9], F: 4, AS, Parent: group })),
  );
  context.assign(group, context.obj({ FT: 'Btn', Ff: 49_152, T: PDFString.of('Wahl'), V: 'b', Kids }));
  for (const kid of Kids) (doc.getPages()[0] ?? doc.addPage()).node.addAnnot(kid);
  doc.getForm().acroForm.addField(group);
  const choiceOf = async (proxy: PDFDocumentProxy) => {
    const options = await (await proxy.getPage(1)).getAnnotations();
    return options.map(({ fieldValue, buttonValue }) => fieldValue === buttonValue);
  };
  const bytes = await savePdf(doc);
  const proxy = await openRenderDocument(bytes);
  expect(await choiceOf(proxy)).toEqual([false, true]);
  const [first, second] = await (await proxy.getPage(1)).getAnnotations();
  proxy.annotationStorage.setValue(first.id, { value: true });
  proxy.annotationStorage.setValue(second.id, { value: false });
  const reopened = await openRenderDocument(await savedByEngine(proxy, bytes));
  expect(await choiceOf(reopened)).toEqual([true, false]);
  await Promise.all([proxy.loadingTask.destroy(), reopened.loadingTask.destroy()]);
});

test('the lines of an entry in a field for one line stay apart', async () => {
  const doc = await createPdf();
  const page = doc.addPage();
  for (const multiline of [false, true]) {
    const field = doc.getForm().createTextField(`${multiline}`);
    field.addToPage(page);
    if (multiline) field.enableMultiline();
    field.acroField.dict.set(PDFName.of('V'), PDFString.of('Haus\\r\\nHof\\n'));
  }
  const proxy = await openRenderDocument(await savePdf(doc));
  const fields = await (await proxy.getPage(1)).getAnnotations();
  expect(fields.map(({ fieldValue }) => fieldValue)).toEqual(['Haus Hof', 'Haus\r\nHof\n']);
  await proxy.loadingTask.destroy();
});

test('an option that a script has only ticked, without a choice for its group, shows as ticked', async () => {
  const doc = await createPdf();
  const page = doc.addPage();
  const group = doc.getForm().createRadioGroup('Wahl');
  for (const option of ['a', 'b']) group.addOptionToPage(option, page);
  group.select('b');
  group.acroField.dict.set(PDFName.of('V'), PDFName.of('Off'));
  const proxy = await openRenderDocument(await savePdf(doc));
  const options = await (await proxy.getPage(1)).getAnnotations();
  expect(options.map(({ fieldValue, buttonValue }) => fieldValue === buttonValue)).toEqual([false, true]);
  await proxy.loadingTask.destroy();
});

describe('fonts of TeX are read by its own codes', () => {
  const drawn = (codes: number[]) => ({
    Subtype: 'Type3',
    FontBBox: [0, 0, 400, 400],
    FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
    CharProcs: Object.fromEntries(codes.map((code) => [`a${code}`, 'glyph'])),
    Encoding: { Type: 'Encoding', Differences: codes.flatMap((code) => [code, `a${code}`]) },
  });
  const letters = [0x57, 0x65, 0x69, 0xff, 0x2c, 0x1e, 0x9f, 0xbf, 0x8a, 0xaa, 0xb3];

  test.each([
    ['letters drawn as pictures', letters, drawn(letters), 'Weiß,ffi§£Łłş'],
    ['the old encoding, where dots stand by themselves', [0x0b, 0x7f, 0x75], drawn([0x0b, 0x7f, 0x75]), 'ff¨u'],
    ['signs drawn as pictures', [0xbf, 0x87, 0xb2, 0xb0], drawn([0xbf, 0x87, 0xb2, 0xb0]), '€‰²°'],
    ['the euro as an e', [0x65], { Subtype: 'Type1', BaseFont: 'ABCDEF+TeX-feybr10' }, '€'],
    ['the euro as a sign of currency', [0xa4], { Subtype: 'Type1', BaseFont: 'ABCDEF+MarVoSym' }, '€'],
  ])('%s', async (_, codes, entries, text) => {
    const doc = await createPdf();
    const { context } = doc;
    const font = context.obj({ Type: 'Font', FirstChar: 0, LastChar: 255, Widths: Array(256).fill(500), ...entries });
    if ('CharProcs' in entries) {
      const glyph = context.register(context.stream('500 0 0 0 400 400 d1 0 0 400 400 re f'));
      const glyphs = Object.keys(entries.CharProcs).map((name) => [name, glyph]);
      font.set(PDFName.of('CharProcs'), context.obj(Object.fromEntries(glyphs)));
    }
    const page = doc.addPage();
    page.node.setFontDictionary(PDFName.of('F1'), context.register(font));
    const shown = codes.map((code) => code.toString(16).padStart(2, '0')).join('');
    const content = context.stream(`BT /F1 12 Tf 50 700 Td <${shown}> Tj ET`);
    page.node.set(PDFName.of('Contents'), context.register(content));
    expect((await firstLine(await savePdf(doc))).text).toBe(text);
  });
});

test('a sign that reads as two letters takes the place of neither in the font that people type in', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const file = context.register(context.stream(await loadFontFile('liberation/LiberationSans-Regular.ttf')));
  const descriptor = { Type: 'FontDescriptor', FontName: 'LiberationSans', Flags: 32, FontFile2: file };
  const texts = '1 begincodespacerange <00> <ff> endcodespacerange 2 beginbfchar <53> <0053> <df> <00530053> endbfchar';
  const font = context.obj({
    Type: 'Font',
    Subtype: 'TrueType',
    BaseFont: 'LiberationSans',
    FirstChar: 0,
    LastChar: 255,
    Widths: Array(256).fill(600),
    Encoding: 'WinAnsiEncoding',
    FontDescriptor: context.register(context.obj(descriptor)),
    ToUnicode: context.register(context.stream(texts)),
  });
  const page = doc.addPage();
  page.node.setFontDictionary(PDFName.of('F1'), context.register(font));
  page.node.set(PDFName.of('Contents'), context.register(context.stream('BT /F1 12 Tf 50 700 Td <53df> Tj ET')));
  const opened = await openRenderDocument(await savePdf(doc));
  const shown = await opened.getPage(1);
  const [{ fontName }] = await pageTextItems(shown);
  const width = await withPageCanvas(shown, { scale: 1 }, ({ context }) => {
    context.font = `100px "${fontName}"`;
    return context.measureText('S').width;
  });
  expect(width).toBeCloseTo(66.7, 0);
  await opened.loadingTask.destroy();
});

test.each([
  ['a file', 0],
  ['a file that the engine reads in pieces', 33_000_000],
])('the first comment with formatted text in %s shows and prints', async (_, size) => {
  const doc = await createPdf();
  const { context } = doc;
  const corners = [20, 40, 80, 40, 20, 20, 80, 20];
  const RC = PDFString.of('<body><p>Bitte <b>prüfen</b></p></body>');
  const entries = { Type: 'Annot', Subtype: 'Highlight', Rect: [20, 20, 80, 40], QuadPoints: corners, F: 4, RC };
  doc.addPage([100, 100]).node.addAnnot(context.register(context.obj(entries)));
  context.register(context.stream(new Uint8Array(size)));
  const bytes = await savePdf(doc);

  const worker = createRenderWorker();
  const proxy = await openRenderDocument(bytes, { worker });
  const [annotation] = await (await proxy.getPage(1)).getAnnotations();
  expect(annotation.richText.str).toBe('Bitte prüfen');
  worker.destroy();

  const printing = createRenderWorker();
  const printed = await openRenderDocument(bytes, { worker: printing });
  const outlines = [[20, 20, 80, 20, 80, 40, 20, 40]];
  const look = { annotationType: 9, color: [255, 0, 0], opacity: 1, quadPoints: corners, outlines, rotation: 0 };
  const changed = { ...look, id: annotation.id, pageIndex: 0, rect: [20, 20, 80, 40] };
  printed.annotationStorage.setValue('pdfjs_internal_editor_0', changed);
  const options = { scale: 1, intent: 'print', annotations: 'typed' } as const;
  const color = await withPageCanvas(await printed.getPage(1), options, ({ context }) => [
    ...context.getImageData(50, 70, 1, 1).data,
  ]);
  expect(color).toEqual([255, 0, 0, 255]);
  printing.destroy();
});

test('reading all pages of a large scan leaves their pictures where they are', async () => {
  const doc = await createPdf();
  for (let page = 0; page < 20; page++) {
    doc.addPage().node.newXObject('Scan', doc.context.register(doc.context.stream(new Uint8Array(2_000_000))));
  }
  const bytes = await savePdf(doc);
  const { onDataRange } = PDFDataRangeTransport.prototype;
  let read = 0;
  vi.spyOn(PDFDataRangeTransport.prototype, 'onDataRange').mockImplementation(function (
    this: PDFDataRangeTransport,
    begin,
    piece,
  ) {
    read += piece!.length;
    onDataRange.call(this, begin, piece);
  });
  const scan = await openRenderDocument(bytes);
  for (let page = 1; page <= scan.numPages; page++) await scan.getPage(page);
  vi.restoreAllMocks();
  expect(read).toBeGreaterThan(0);
  expect(read / bytes.length).toBeLessThan(0.2);
  await scan.loadingTask.destroy();
});

const BROKEN_OFF = `%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Resources<</Font<</F 4 0 R>>>>/Contents 5 0 R>> endobj
4 0 obj <</Type/Font/Subtype/Type1/BaseFont/Helvetica>> endobj
5 0 obj <</Length 90>> stream
BT /F 12 Tf 20 100 Td (Miete) Tj ET`;

test.each([
  ['broke off', ''],
  ['closes none of its streams', '\nendobj trailer <</Root 1 0 R>>'],
])('a file that %s shows what it holds', async (_, end) => {
  expect((await firstLine(encodeLatin1(BROKEN_OFF + end))).text).toBe('Miete');
});
