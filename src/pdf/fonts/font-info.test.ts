/*
 * Checks what is read from a PDF font: the codes for a text, the width of a code and the style
 * guessed from name and descriptor. Fonts are built as plain dictionaries, mostly without a font
 * file, so encodings, width lists and character maps alone decide the result. Many cases expect
 * null, the answer wherever a font can't be shown to have a letter.
 */
import { type PDFDict, PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { readSimpleFont, readType0Font } from './font-info.ts';
import { guessFontStyle } from './font-style.ts';
import { parseToUnicodeCMap } from './to-unicode.ts';

const hex = (bytes: Uint8Array | null | undefined) => bytes && Buffer.from(bytes).toString('hex');

// A range counts up the last unit of its text, so 'a ' is followed by 'a!'. The code for c is 0009
// from the single entry, though the range before it gives 0043. The range up to <20000> adds
// nothing: 'A' is missing from the result.
test('ToUnicode maps are turned round; the first and the single entry win', () => {
  const map = parseToUnicodeCMap(`
    1 beginbfrange <0041> <0043> <0061> endbfrange
    beginbfrange <0050> <0051> [<0066 006C> <0066>] <0060> <0061> <00610020> <0000> <20000> <0041> endbfrange
    2 beginbfchar <0003> <0020> <0007> <D83D DE00> <0009> <0063> endbfchar`);
  const codes = Object.fromEntries([...map].map(([text, code]) => [text, hex(code)]));
  expect(codes).toEqual({
    ' ': '0003',
    '😀': '0007',
    c: '0009',
    a: '0041',
    b: '0042',
    fl: '0050',
    f: '0051',
    'a ': '0060',
    'a!': '0061',
  });
});

// <74006900> is read as 'ti', but a lone <7400> stays the character U+7400: one unit by itself is
// not swapped.
test('letters of ligatures are read where their bytes are swapped', () => {
  const map = parseToUnicodeCMap(
    'beginbfrange <14> <14> <74006900> <15> <15> <660066006900> <16> <16> <7400> <17> <17> <7400dd00> endbfrange',
  );
  expect([...map.keys()]).toEqual(['ti', 'ffi', '\u7400', 'tti']);
});

async function fontFrom(entries: Record<string, unknown>, cmap?: string) {
  const document = await PDFDocument.create();
  const { context } = document;
  const ToUnicode = cmap && context.register(context.flateStream(cmap));
  const font = context.obj({
    Type: 'Font',
    ...entries,
    ...(ToUnicode && { ToUnicode }),
  } as never) as unknown as PDFDict;
  return entries.Subtype === 'Type0' ? readType0Font(document, font) : readSimpleFont(document, font);
}

const widths = (count: number) => Array.from({ length: count }, () => 500);
/**
 * One width for all 256 codes: none is missing, and none counts as filler, because that takes a
 * second, different width.
 */
const allWidths = { FirstChar: 0, Widths: widths(256) };
const abc = 'beginbfchar <41> <0041> <42> <0042> endbfchar';

describe('text is encoded only when the font shows it for sure', () => {
  // Without an encoding, TrueType falls back to WinAnsi and Type 1 to the standard encoding, where
  // ß is fb and ü is absent. A blank needs no listed width, so 'A C' passes although 32 lies
  // before `FirstChar`. In the filler case codes 1 to 30 are all 500 wide, so B, also 500, counts
  // as unused, while A with 700 doesn't.
  test.each([
    ['TrueType without encoding', { Subtype: 'TrueType', BaseFont: 'Some', ...allWidths }, 'Grüße €', '4772fcdf652080'],
    ['TrueType in MacRoman', { Subtype: 'TrueType', Encoding: 'MacRomanEncoding', ...allWidths }, 'Grüße', null],
    ['Type1 without encoding, letters it has', { Subtype: 'Type1', BaseFont: 'Helvetica' }, 'Straße', '53747261fb65'],
    ['Type1 without encoding, umlauts', { Subtype: 'Type1', BaseFont: 'Helvetica' }, 'Grün', null],
    ['Type1 in WinAnsi', { Subtype: 'Type1', BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding' }, 'ü', 'fc'],
    ['the symbol font', { Subtype: 'Type1', BaseFont: 'Symbol' }, 'a', null],
    ['the euro of TeX', { Subtype: 'Type1', BaseFont: 'ABCDEF+TeX-feymr10', ...allWidths }, '€', '65'],
    ['an e in that font', { Subtype: 'Type1', BaseFont: 'ABCDEF+TeX-feymr10', ...allWidths }, 'e', null],
    ['a font of signs', { Subtype: 'TrueType', BaseFont: 'Wingdings-Regular', Encoding: 'WinAnsiEncoding' }, 'a', null],
    ['a code without a width', { Subtype: 'TrueType', FirstChar: 65, Widths: [500, 0, 600] }, 'AB', null],
    ['codes with widths and a blank', { Subtype: 'TrueType', FirstChar: 65, Widths: [500, 0, 600] }, 'A C', '412043'],
    [
      'a letter with the width of those that the file doesn’t use',
      { Subtype: 'TrueType', FirstChar: 0, Widths: [...widths(65), 700, 500, 600] },
      'AB',
      null,
    ],
    ['Type3', { Subtype: 'Type3', FontMatrix: [0.01, 0, 0, 0.01, 0, 0], ...allWidths }, 'A', null],
  ])('%s', async (_, entries, text, codes) => {
    expect(hex((await fontFrom(entries)).encode(text))).toBe(codes);
  });

  const differences = { Differences: [1, 'A', 'udieresis', 'B'] };
  // A zero among the widths of letters or signs shows that the list tells used codes from unused
  // ones; then C and A are found at 43 and 41. A list without zeros proves nothing, so even A
  // gives null. Glyph names in `CharSet` prove presence, but an encoding must still tell their
  // codes.
  test.each([
    [
      'gaps in its widths',
      { Encoding: 'WinAnsiEncoding', FirstChar: 65, Widths: [500, 0, 500] },
      ['CA', 'B', 'D'],
      ['4341', null, null],
    ],
    ['gaps in a Mac font', { Encoding: 'MacRomanEncoding', FirstChar: 33, Widths: [0, ...widths(200)] }, ['ü'], ['9f']],
    ['no gaps', { Encoding: 'WinAnsiEncoding', FirstChar: 65, Widths: widths(3) }, ['A'], [null]],
    [
      'a list of glyphs',
      { Encoding: differences, FontDescriptor: { CharSet: '/A/udieresis' } },
      ['Aü', 'B'],
      ['0102', null],
    ],
    ['a list of glyphs but no encoding', { FontDescriptor: { CharSet: '/A' } }, ['A'], [null]],
  ])('a subset without a map, with %s', async (_, entries, texts, codes) => {
    const { FontDescriptor, ...others } = entries as { FontDescriptor?: { CharSet: string } };
    // `context.obj` would turn a plain string into a name, and `CharSet` has to be a PDF string.
    const descriptor = FontDescriptor && { FontDescriptor: { CharSet: PDFString.of(FontDescriptor.CharSet) } };
    const font = await fontFrom({ Subtype: 'Type1', BaseFont: 'ABCDEE+Some', ...others, ...descriptor });
    expect(texts.map((text) => hex(font.encode(text)))).toEqual(codes);
  });

  test('a subset has only the letters of its map', async () => {
    const font = await fontFrom({ Subtype: 'TrueType', BaseFont: 'ABCDEF+Some', Encoding: 'WinAnsiEncoding' }, abc);
    expect(hex(font.encode('BA'))).toBe('4241');
    expect(font.encode('C')).toBeNull();
  });

  // `W` gives codes 1 and 2 their own widths and 10 to 20 a shared 300; 21 falls back to `DW`. B
  // is refused because its mapped code has one byte where this font needs two.
  test('a composite font needs a map with two-byte codes', async () => {
    const descendant = { W: [1, [500, 600], 10, 20, 300], DW: 700 };
    const entries = { Subtype: 'Type0', DescendantFonts: [descendant] };
    const font = await fontFrom(entries, 'beginbfchar <0041> <0041> <42> <0042> endbfchar');
    expect(hex(font.encode('AA'))).toBe('00410041');
    expect(font.encode('B')).toBeNull();
    expect([1, 2, 10, 20, 21].map(font.width)).toEqual([500, 600, 300, 300, 700]);
    expect((await fontFrom(entries)).encode('A')).toBeNull();
  });
});

// In the first case the range starts at 41 with glyph 7, so 42 is glyph 8, whose width in `W` is
// 820. The others can't be measured and give the default of 500.
test.each([
  [
    'its own character map',
    'begincodespacerange <00> <FF> endcodespacerange begincidrange <41> <43> 7 endcidrange',
    true,
    820,
  ],
  ['vertical text', '/WMode 1 def begincodespacerange <0000> <FFFF> endcodespacerange', false, 500],
  ['codes of changing length', 'begincodespacerange <00> <7F> <C280> <DFBF> endcodespacerange', false, 500],
])('a composite font with %s', async (_, cmap, measurable, width) => {
  const document = await PDFDocument.create();
  const { context } = document;
  const Encoding = context.register(context.stream(cmap));
  const descendant = { W: [8, [820]], DW: 500 };
  const font = readType0Font(document, context.obj({ Encoding, DescendantFonts: [descendant] }));
  expect([font.measurable, font.width(0x42)]).toEqual([measurable, width]);
});

test('a map whose dictionary alone says that it is vertical is not measured either', async () => {
  const document = await PDFDocument.create();
  const { context } = document;
  const cmap = context.stream('/WMode 0 def begincodespacerange <0000> <FFFF> endcodespacerange', { WMode: 1 });
  expect(readType0Font(document, context.obj({ Encoding: context.register(cmap) })).measurable).toBe(false);
});

// The strings stand for codes, not for text. Courier is 600 throughout, and an unknown name gets
// the guess of 520. The Type 3 width is scaled by its matrix: 50 times 0.01 times 1000 is 500.
describe('widths without a list come from the standard fonts', () => {
  test.each([
    [{ Subtype: 'Type1', BaseFont: 'Helvetica' }, 'Illi', [278, 222, 222, 222]],
    [{ Subtype: 'TrueType', BaseFont: 'Arial,Bold', Encoding: 'WinAnsiEncoding' }, 'ü', [611]],
    [{ Subtype: 'TrueType', BaseFont: 'TimesNewRomanPS-BoldItalicMT' }, 'W', [889]],
    [{ Subtype: 'Type1', BaseFont: 'Times-Roman', Encoding: 'MacRomanEncoding' }, '\x8a', [444]],
    [{ Subtype: 'Type1', BaseFont: 'Helvetica', Encoding: { Differences: [65, 'space', 'W'] } }, 'AB', [278, 944]],
    [{ Subtype: 'Type1', BaseFont: 'Symbol' }, 'a\xa5', [631, 713]],
    [{ Subtype: 'Type1', BaseFont: 'ZapfDingbats' }, '4\xa1', [846, 732]],
    [{ Subtype: 'Type1', BaseFont: 'CourierStd' }, 'i', [600]],
    [{ Subtype: 'Type1', BaseFont: 'Unknown' }, 'i', [520]],
    [{ Subtype: 'Type3', FontMatrix: [0.01, 0, 0, 0.01, 0, 0], FirstChar: 105, Widths: [50] }, 'i', [500]],
  ])('%o', async (entries, codes, expected) => {
    const font = await fontFrom(entries);
    expect(Array.from(codes, (code) => font.width(code.charCodeAt(0)))).toEqual(expected);
  });
});

test.each([
  ['a weight that contradicts the flag', 'Some', { Flags: 1 << 18, FontWeight: 400 }, ''],
  ['an upright font with the flag for italics', 'Some', { Flags: 64, ItalicAngle: 0 }, ''],
  ['a proportional font with the flag for fixed pitch', 'ArialMT', { Flags: 1 }, ''],
  ['a name made up by a printer driver', 'ABCDEF+TTE1A07870t00', { Flags: 4, StemV: 141 }, 'bold'],
])('a descriptor is believed only so far: %s', async (_, name, entries, expected) => {
  const { context } = await PDFDocument.create();
  const style = Object.entries(guessFontStyle(name, context.obj(entries))).filter(([, set]) => set);
  // The expected words follow the order of the keys in the guessed style, so a new order there
  // breaks these tests.
  expect(style.map(([key]) => key).join(' ')).toBe(expected);
});

// No descriptor is passed, so the name alone decides. 'Roman' means serif in Times but not in
// Helvetica, and 'Medi' is bold in Nimbus while 'Medium' is not in Roboto.
test.each([
  ['ABCDEF+Arial-BoldItalicMT', 'bold italic'],
  ['Times-Roman', 'serif'],
  ['NotoSerif-Regular', 'serif'],
  ['SourceSerif-Sans', ''],
  ['CourierNewPSMT', 'monospace'],
  ['Roboto-Black', 'bold'],
  ['ABCDEF+CMBX10', 'serif bold'],
  ['CMTI10', 'serif italic'],
  ['CMSSBX10', 'bold'],
  ['SFTT1000', 'monospace'],
  ['NimbusRomNo9L-MediItal', 'serif bold italic'],
  ['MinionPro-It', 'serif italic'],
  ['HelveticaNeueLTStd-Roman', ''],
  ['Roboto-Medium', ''],
])('guesses the style of %s', (name, expected) => {
  const style = Object.entries(guessFontStyle(name)).filter(([, set]) => set);
  expect(style.map(([key]) => key).join(' ')).toBe(expected);
});
