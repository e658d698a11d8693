/*
 * Checks that the font readers go by the embedded file and not by what the dictionary around it
 * promises. A helper registers the bytes as a stream, builds the dictionary from it and returns
 * the pair that is spread into a reader. The tests then ask for codes or outlines and compare them
 * with what the file holds. The last test embeds no file and turns on widths alone.
 */
import { readFileSync } from 'node:fs';
import { type PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { concatBytes, encodeLatin1 } from '../../../formats/bytes.ts';
import { styleOfStems } from '../drawn-glyphs.ts';
import { readSimpleFont, readType0Font } from '../font-info.ts';

const TRUE_TYPE = readFileSync('data/fonts/liberation/LiberationSans-Regular.ttf');
/** In the compact format, despite its name. */
const COMPACT = readFileSync('node_modules/pdfjs-dist/standard_fonts/FoxitSerif.pfb');

/** Just the names and lengths of its glyphs. */
function type1With(glyphs: string): Uint8Array {
  // The key moves on by the cipher byte just made, so the bytes must be taken in order. The mask
  // keeps the key to 16 bits.
  let key = 55665;
  const secret = encodeLatin1(`seed/CharStrings 3 dict dup begin ${glyphs}`).map((byte) => {
    const cipher = byte ^ (key >> 8);
    key = ((cipher + key) * 52845 + 22719) & 0xffff;
    return cipher;
  });
  return concatBytes(encodeLatin1('%!PS-AdobeFont-1.0\ncurrentfile eexec\n'), secret);
}

/**
 * The file goes in under FontFile2 whatever its format, which works because `parseFontFile`
 * chooses the reader by the first bytes.
 */
async function fontWith(file: Uint8Array, entries: (descriptor: object, map: (text: string) => unknown) => object) {
  const document = await PDFDocument.create();
  const stream = (bytes: Uint8Array | string) => document.context.register(document.context.stream(bytes));
  return [
    document,
    document.context.obj(entries({ FontFile2: stream(file) }, stream) as never) as unknown as PDFDict,
  ] as const;
}

// In the Type 1 case the stated lengths decide: 40 reaches the 12 bytes of the shortest glyph that
// draws, 8 doesn't.
test.each([
  ['TrueType', TRUE_TYPE],
  ['compact', COMPACT],
  ['Type 1', type1With('/odieresis 40 RD x ND /uni4E00 8 RD x ND')],
])('a %s file is asked for its glyphs, whatever encoding and widths promise', async (_, file) => {
  const found = await fontWith(file, (FontDescriptor) => ({
    Subtype: 'Type1',
    BaseFont: 'ABCDEF+Some',
    Encoding: { Differences: [1, 'odieresis', 'uni4E00'] },
    FirstChar: 1,
    Widths: [500, 500],
    FontDescriptor,
  }));
  const font = readSimpleFont(...found);
  expect([font.encode('ö'), font.encode('一')]).toEqual([Uint8Array.of(1), null]);
});

test('a composite font is asked too, whatever its map of characters promises', async () => {
  const found = await fontWith(TRUE_TYPE, (FontDescriptor, stream) => ({
    DescendantFonts: [{ FontDescriptor }],
    // Glyph 3 is the blank, and has no outline.
    ToUnicode: stream('beginbfchar <0024> <0041> <0003> <00F6> <7000> <00DF> endbfchar'),
  }));
  const font = readType0Font(...found);
  expect([...'Aöß'].map((letter) => font.encode(letter) !== null)).toEqual([true, false, false]);
});

const LIBERATION = 'data/fonts/liberation/Liberation';
const COMPACT_FONTS = 'node_modules/pdfjs-dist/standard_fonts/Foxit';

test.each([
  [`${LIBERATION}Sans-Regular.ttf`, { bold: false, italic: false, serif: false }],
  [`${LIBERATION}Serif-Bold.ttf`, { bold: true, italic: false, serif: true }],
  [`${LIBERATION}Serif-Italic.ttf`, { bold: false, italic: true, serif: true }],
  [`${COMPACT_FONTS}Serif.pfb`, { bold: false, italic: false, serif: true }],
  [`${COMPACT_FONTS}SerifBoldItalic.pfb`, { bold: true, italic: true, serif: true }],
])('the letters of %s show its style, whatever it is called', async (path, style) => {
  // Neither the name nor the descriptor tells a style here, so the outlines alone must show it.
  const found = await fontWith(readFileSync(path), (FontDescriptor) => ({
    Subtype: 'Type1',
    BaseFont: 'F1',
    Encoding: 'WinAnsiEncoding',
    FontDescriptor,
  }));
  const font = readSimpleFont(...found);
  expect(styleOfStems((letter) => font.outline?.(letter.charCodeAt(0)))).toMatchObject(style);
});

// All 256 codes claim 278, which is Helvetica's real width for t but not for ö (556), so only t
// may be encoded.
test('a filler width is no width', async () => {
  const document = await PDFDocument.create();
  const entries = { BaseFont: 'Helvetica', Encoding: 'WinAnsiEncoding', FirstChar: 0, Widths: Array(256).fill(278) };
  const font = readSimpleFont(document, document.context.obj(entries) as unknown as PDFDict);
  expect([font.encode('t'), font.encode('ö')]).toEqual([Uint8Array.of(116), null]);
});
