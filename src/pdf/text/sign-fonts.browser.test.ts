/*
 * Builds small PDFs whose fonts explain their codes in different ways, or not at all, and checks
 * which text comes out. Fonts are either written from scratch as Type 1 files or made from one
 * TrueType file, whose bytes are changed as a string without moving anything. Each test puts a
 * font dictionary and a content stream directly into a page. `textOf` then saves the document,
 * opens it again and joins the text of its first page; one test draws the page instead and looks
 * at the pixels.
 */
import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { createPdf, savePdf } from '../document.ts';
import { GLYPH_KEY, type1Cipher, WHOLE_KEY } from '../fonts/files/type1-cipher.ts';
import { loadFontFile } from '../fonts/substitute-files.ts';
import { writeToUnicode } from '../fonts/to-unicode.ts';
import { withPageCanvas } from '../raster/page-canvas.ts';
import { openRenderDocument } from '../render-document.ts';
import { pageTextItems } from './page-text-items.ts';

/** As the format writes small numbers. */
const number = (value: number) => value + 139;

/** A font file whose glyphs have these names, each a triangle. */
function type1File(names: Record<number, string>): Uint8Array {
  // Operands come before their operator: 13 sets the side bearing 0 and the width 100, 21 moves to
  // (1, 1), 6 draws 50 to the right, 7 draws 50 up, 9 closes the path and 14 ends the glyph.
  const shape = [number(0), number(100), 13, number(1), number(1), 21, number(50), 6, number(50), 7, 9, 14];
  // The four bytes in front are dropped after decryption, as `/lenIV 4` below announces. Both have
  // to agree, or the glyph would start in the wrong place.
  const program = Uint8Array.of(0, 0, 0, 0, ...shape);
  const drawing = decodeLatin1(type1Cipher(program, GLYPH_KEY, 'encrypt'));
  const glyphs = ['.notdef', ...Object.values(names)].map((name) => `/${name} ${program.length} RD ${drawing} ND\n`);
  // Glyphs are encrypted twice, each by itself and then again with all of this part. The first
  // four characters, 1234, are filler that a reader drops after decrypting the whole.
  const secret = `1234dup /Private 8 dict dup begin /lenIV 4 def /Subrs 0 array ND
    2 index /CharStrings ${glyphs.length} dict dup begin\n${glyphs.join('')}end end mark currentfile closefile\n`;
  const codes = Object.entries(names).map(([code, name]) => `dup ${code} /${name} put\n`);
  // The encrypted part begins right after the line break behind `eexec`. The tests count on this
  // when they compute `Length1` as the place of `eexec` plus 6, five letters and the break.
  const head = `%!PS-AdobeFont-1.0: Signs\n/FontMatrix [0.001 0 0 0.001 0 0] readonly def
    /Encoding 256 array 0 1 255 {1 index exch /.notdef put} for\n${codes.join('')}readonly def\ncurrentfile eexec\n`;
  const whole = decodeLatin1(type1Cipher(encodeLatin1(secret), WHOLE_KEY, 'encrypt'));
  // The format ends with 512 zeros, here 8 lines of 64, and `cleartomark`.
  return encodeLatin1(`${head}${whole}${`${'0'.repeat(64)}\n`.repeat(8)}cleartomark\n`);
}

/**
 * Goes through saved bytes, so the text is read as from any opened file. Items are joined with
 * nothing between them, so a blank in the result comes from the items themselves.
 */
async function textOf(doc: PDFDocument): Promise<string> {
  const proxy = await openRenderDocument(await savePdf(doc));
  const items = await pageTextItems(await proxy.getPage(1));
  await proxy.loadingTask.destroy();
  return items.map(({ str }) => str).join('');
}

/**
 * Keyed by character code. The last name belongs to no known sign, so its code 67, which is 0x43,
 * is expected to come back as the private character U+E043.
 */
const boxes = { 50: 'Box', 52: 'XBox', 54: 'lessorequalslant', 65: 'A', 67: 'strangesign' };

// `texts` becomes the ToUnicode map and `names` the glyphs of the embedded file; where either is
// empty, the font goes without it. In the second case the map says B for code 65 although the
// glyph is named A, and the map wins, while the other codes still go by their names.
test.each<[name: string, font: string, texts: Record<number, string>, names: Record<number, string>, text: string]>([
  ['are told by their names', 'wasy10', {}, boxes, '☐☒⩽A\ue043'],
  ['are told by their names where the PDF names only others', 'wasy10', { 65: 'B' }, boxes, '☐☒⩽B\ue043'],
  ['keep the text that the PDF gives them', 'wasy10', { 50: '□', 52: '4', 54: '≤', 65: 'A', 67: '?' }, boxes, '□4≤A?'],
  ['are read from the codes of the Symbol font', 'SymbolMT', { 50: '\uf0a3', 52: '\uf0b1', 54: '\uf06d' }, {}, '≤±µ'],
  [
    'of OpenSymbol are those of the Symbol font where their widths say so',
    'OpenSymbol',
    { 50: '\uf0a3', 52: '\uf0a8' },
    {},
    '≤\uf0a8',
  ],
])('signs %s', async (_, name, texts, names, text) => {
  const doc = await createPdf();
  const { context } = doc;
  const file = context.stream(type1File(names));
  // Can be set only once the stream exists, as it is measured in the file itself: the number of
  // bytes before the encrypted part.
  file.dict.set(PDFName.of('Length1'), context.obj(decodeLatin1(file.getContents()).indexOf('eexec') + 6));
  // Six capitals and a plus sign mark a font as a subset, so the name proper begins after them.
  const FontName = `ABCDEF+${name}`;
  const descriptor = {
    ...{ Type: 'FontDescriptor', FontName, Flags: 4, FontBBox: [0, 0, 100, 100], Ascent: 100, Descent: 0 },
    FontFile: context.register(file),
  };
  // There is no `Encoding` here, so only the font file or the ToUnicode map can explain the codes.
  // An entry of null counts as missing in a PDF, which leaves the file out when there are no
  // names.
  const font = context.obj({
    ...{
      Type: 'Font',
      Subtype: 'Type1',
      BaseFont: FontName,
      FirstChar: 0,
      LastChar: 255,
      Widths: Array(256).fill(794),
    },
    FontDescriptor: context.obj(Object.keys(names).length > 0 ? descriptor : { ...descriptor, FontFile: null }),
  });
  const stated = new Map(Object.entries(texts).map(([code, sign]) => [Number(code), sign]));
  if (stated.size > 0) font.set(PDFName.of('ToUnicode'), writeToUnicode(doc, stated, 2));
  const page = doc.addPage();
  page.node.setFontDictionary(PDFName.of('F1'), context.register(font));
  // Keys that are whole numbers come in ascending order, so the signs are shown in the order of
  // the expected text.
  const codes = Object.keys(Object.keys(names).length > 0 ? names : texts);
  // Codes 50, 52 and 54 become 323436. Codes below 16 would give a single digit and shift all that
  // follow.
  const shown = codes.map((code) => Number(code).toString(16)).join('');
  page.node.set(PDFName.of('Contents'), context.register(context.stream(`BT /F1 12 Tf 50 700 Td <${shown}> Tj ET`)));
  expect(await textOf(doc)).toBe(text);
});

test.each(['ZapfDingbats', 'D050000L'])('ticks and bullets of %s read as these signs', async (name) => {
  const doc = await createPdf();
  const { context } = doc;
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'ZapfDingbats' };
  // The codes are those of the characters 4, l and n shown below. ZapfDingbats has these signs at
  // these codes by itself, so only the other font needs the names.
  const names = { Type: 'Encoding', Differences: [0x34, 'a20', 0x6c, 'a71', 0x6e, 'a73'] };
  const Encoding = name === font.BaseFont ? undefined : names;
  const page = doc.addPage();
  page.node.setFontDictionary(PDFName.of('F1'), context.register(context.obj({ ...font, BaseFont: name, Encoding })));
  page.node.set(PDFName.of('Contents'), context.register(context.stream('BT /F1 12 Tf 50 700 Td (4ln) Tj ET')));
  expect(await textOf(doc)).toBe('✔●■');
});

const sameFile = (file: string) => file;
// Without its list of names and the codes of a Macintosh, both by their place in the file's tables of contents.
const forWindows = (file: string) => file.replace('name', 'xame').replace('\0\x01\0\0\0\0\x04', '\0\x09\0\0\0\0\x04');
// The same, with a single name that is for no system.
const byDistiller = (file: string) => {
  // An entry in the table of contents holds the tag, a checksum and then the offset, each of four
  // bytes, so the offset starts 8 after the tag. `slice` copies, so the buffer of the result
  // begins with these bytes.
  const place = encodeLatin1(file.slice(file.indexOf('name') + 8)).slice(0, 4);
  const names = new DataView(place.buffer).getUint32(0);
  const list = '\0\0\0\x01\0\x12\0\x02\0\x02\0\0\0\x06\0\x01\0\0A';
  // The list overwrites just as many characters as it has, so no other table moves. `forWindows`
  // hides the tag `name`, which has to be brought back for the new list to be found.
  return forWindows(file.slice(0, names) + list + file.slice(names + list.length)).replace('xame', 'name');
};
/**
 * The start of the list, by which it is found. Behind it stand the numbers of the glyphs, two
 * bytes for each code from 0 on.
 */
const MACINTOSH_LIST = '\0\x06\x02\n\0\0\0\0\x01\0';
// The codes of Windows in the only list left, which is said to be a Macintosh's.
const byDriver = (file: string) => {
  const start = file.indexOf(MACINTOSH_LIST) + MACINTOSH_LIST.length;
  const glyphOf = (code: number) => file.slice(start + 2 * code, start + 2 * code + 2);
  const none = (count: number) => '\0\0'.repeat(count);
  // Moves ß from 0xA7 to 0xDF and ö from 0x9A to 0xF6, their codes in Windows. The counts add up
  // to the 256 codes of the list: 223 + 1 + 22 + 1 + 9.
  const glyphs = none(0xdf) + glyphOf(0xa7) + none(0x16) + glyphOf(0x9a) + none(9);
  return (file.slice(0, start) + glyphs + file.slice(start + glyphs.length))
    .replace('name', 'xame')
    .replace('\0\0\0\x03\0\0\0\x1c', '\0\x09\0\x03\0\0\0\x1c')
    .replace('\0\x03\0\x01\0\0\0\x1c', '\0\x09\0\x01\0\0\0\x1c');
};
// With nothing but a table for all of Unicode.
const inFull = (file: string) =>
  forWindows(file)
    .replace('\0\0\0\x03\0\0\0\x1c', '\0\x09\0\x03\0\0\0\x1c')
    .replace('\0\x03\0\x01\0\0\0\x1c', '\0\x03\0\x0a\0\0\0\x1c');
const leftOut = () => '';

// All cases start from the same font file. F6DF is öß in the codes of Windows, and 9AA7 is the
// same in those of a Macintosh. In the first case, the name of the font makes signs of codes whose
// glyphs are letters in the file.
test.each([
  ['SymbolMT', 'shows signs, no letters', sameFile, 'A3B1', '≤±'],
  ['Arial', 'made for Windows reads as its letters', forWindows, 'F6DF', 'öß'],
  ['Arial', 'made for Windows and named for no system reads as its letters', byDistiller, 'F6DF', 'öß'],
  ['Arial', 'written by a printer driver for Windows reads as its letters', byDriver, 'F6DF', 'öß'],
  ['Arial', 'with the codes of a Macintosh reads as its letters', sameFile, '9AA7', 'öß'],
  ['Arial', 'with a full table reads as its letters', inFull, 'F6DF', 'öß'],
  ['Arial', 'that is left out reads as the letters of Windows', leftOut, 'F6DF', 'öß'],
])('a font %s without a map %s', async (name, _, change, shown, text) => {
  const doc = await createPdf();
  const { context } = doc;
  // Latin-1 gives one character per byte, so the file can be changed as a string and turned back
  // without loss.
  const bytes = encodeLatin1(change(decodeLatin1(await loadFontFile('liberation/LiberationSans-Regular.ttf'))));
  const FontDescriptor = {
    Type: 'FontDescriptor',
    FontName: name,
    Flags: 4,
    FontFile2: bytes.length > 0 ? context.register(context.stream(bytes)) : null,
  };
  // Neither `Encoding` nor `ToUnicode` is given, so the codes must be explained by the file or the
  // name of the font.
  const font = { Type: 'Font', Subtype: 'TrueType', BaseFont: name, FontDescriptor };
  const page = doc.addPage();
  page.node.setFontDictionary(PDFName.of('F1'), context.register(context.obj(font)));
  page.node.set(PDFName.of('Contents'), context.register(context.stream(`BT /F1 12 Tf 50 700 Td <${shown}> Tj ET`)));
  expect(await textOf(doc)).toBe(text);
});

test.each([
  ['are told by its table of codes', ['post'], 'Satz.'],
  ['are told by its names', ['cmap'], 'Satz.'],
  ['are codes where nothing tells them', ['cmap', 'post'], '\u0001'.repeat(5)],
])('the letters of a font that is shown by numbers of glyphs %s', async (_, missing, text) => {
  const doc = await createPdf();
  const { context } = doc;
  const file = decodeLatin1(await loadFontFile('liberation/LiberationSans-Regular.ttf'));
  // In capitals, a tag no longer names the table, while the length of the file stays the same.
  // Only the first match is replaced, which is meant to be the one in the table of contents.
  const without = missing.reduce((rest, table) => rest.replace(table, table.toUpperCase()), file);
  const FontFile2 = context.register(context.stream(encodeLatin1(without)));
  const FontDescriptor = { Type: 'FontDescriptor', FontName: 'Letters', Flags: 4, FontFile2 };
  const BaseFont = 'Letters';
  // With `Identity` here and `Identity-H` below, each two bytes shown are directly the number of a
  // glyph.
  const inner = { Type: 'Font', Subtype: 'CIDFontType2', BaseFont, CIDToGIDMap: 'Identity', FontDescriptor };
  const font = { Type: 'Font', Subtype: 'Type0', BaseFont, Encoding: 'Identity-H', DescendantFonts: [inner] };
  const page = doc.addPage();
  page.node.setFontDictionary(PDFName.of('F1'), context.register(context.obj(font)));
  // In this file, the glyph of a basic letter has its character code less 29: S is 83, so its
  // glyph is 54, written 0036.
  const content = 'BT /F1 12 Tf 50 700 Td <003600440057005D0011> Tj ET';
  page.node.set(PDFName.of('Contents'), context.register(context.stream(content)));
  expect(await textOf(doc)).toBe(text);
});

test('a font of letters whose codes only its file explains is drawn', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const file = type1File({ 246: 'odieresis' });
  const Length1 = decodeLatin1(file).indexOf('eexec') + 6;
  const FontFile = context.register(context.stream(file, { Length1 }));
  const FontDescriptor = {
    Type: 'FontDescriptor',
    FontName: 'Letters',
    Flags: 32,
    FontBBox: [0, 0, 100, 100],
    FontFile,
  };
  const font = {
    Type: 'Font',
    Subtype: 'Type1',
    BaseFont: 'Letters',
    FirstChar: 246,
    LastChar: 246,
    Widths: [100],
    FontDescriptor,
  };
  // At size 900, the sides of 50 units become 45 points, so the triangle reaches from about 6 to
  // 51 and fits on the page.
  const page = doc.addPage([100, 100]);
  page.node.setFontDictionary(PDFName.of('F1'), context.register(context.obj(font)));
  page.node.set(PDFName.of('Contents'), context.register(context.stream('BT /F1 900 Tf 5 5 Td <F6> Tj ET')));
  const proxy = await openRenderDocument(await savePdf(doc));
  // Black ink has channels of 0, while white paper has 255 in all of them. This needs an opaque
  // background, as transparent pixels hold 0 as well.
  const isDrawn = await withPageCanvas(await proxy.getPage(1), { scale: 1 }, ({ context: drawn }) =>
    drawn.getImageData(0, 0, 100, 100).data.includes(0),
  );
  expect(isDrawn).toBe(true);
  await proxy.loadingTask.destroy();
});

test('ligatures whose letters are written with swapped bytes read as these letters', async () => {
  const doc = await createPdf();
  const { context } = doc;
  // With its bytes swapped pair by pair, 74006900 becomes 0074 0069, which is ti. Code 57 is
  // written in the usual order and must stay W, so the map can't be swapped as a whole. Codes 15
  // and 16 are expected to read as tti and fft.
  const ToUnicode = context.register(
    context.stream(
      '1 begincodespacerange <00> <ff> endcodespacerange 4 beginbfrange <57> <57> <0057> <14> <14> <74006900> <15> <15> <7400dd00> <16> <16> <6600da00> endbfrange',
    ),
  );
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', ToUnicode };
  const page = doc.addPage();
  page.node.setFontDictionary(PDFName.of('F1'), context.register(context.obj(font)));
  page.node.set(PDFName.of('Contents'), context.register(context.stream('BT /F1 12 Tf 50 700 Td <5714571516> Tj ET')));
  expect(await textOf(doc)).toBe('WtiWttifft');
});

test('a blank that takes no room, as where a browser may divide a word, is none', async () => {
  const doc = await createPdf();
  const { context } = doc;
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Courier' };
  const page = doc.addPage();
  page.node.setFontDictionary(PDFName.of('F1'), context.register(context.obj(font)));
  // Courier is 6 points wide at size 10, so Miet takes 24. `Td` counts from the start of the line,
  // not from the end of the blank, so ver begins right where Miet ends. The blank in the last
  // string moves the letters after it and is kept.
  const divided = '(Miet) Tj /Span <</ActualText <FEFF00AD>>> BDC ( ) Tj EMC 24 0 Td (ver trag) Tj';
  page.node.set(PDFName.of('Contents'), context.register(context.stream(`BT /F1 10 Tf 50 700 Td ${divided} ET`)));
  expect(await textOf(doc)).toBe('Mietver trag');
});

test('a list of letters that adds to one nobody knows still counts', async () => {
  const doc = await createPdf();
  const { context } = doc;
  // The map named by `usecmap` exists nowhere. Code 41 is A in Helvetica, so Ö can only come from
  // the map's own entry.
  const letters = '/Elsewhere usecmap 1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <41> <00d6>';
  const ToUnicode = context.register(context.stream(`${letters} endbfchar endcmap`));
  const font = { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', ToUnicode };
  const page = doc.addPage();
  page.node.setFontDictionary(PDFName.of('F1'), context.register(context.obj(font)));
  page.node.set(PDFName.of('Contents'), context.register(context.stream('BT /F1 12 Tf 50 700 Td (A) Tj ET')));
  expect(await textOf(doc)).toBe('Ö');
});
