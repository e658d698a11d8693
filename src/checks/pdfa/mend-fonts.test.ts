/*
 * Builds small documents whose fonts break a rule of PDF/A, converts them and checks the claim
 * that the file then makes. Most tests go through `convertedWith`, which embeds a font, lets a
 * callback damage it and keeps the bytes from before and after the conversion. Poppler draws both,
 * since mending must not change what readers show. Damage that can't be mended must leave the file
 * without a claim and name the font in the notes. A few tests call the checks for fonts and
 * character maps directly.
 */
import { readFileSync } from 'node:fs';
import { PDFArray, type PDFDict, type PDFDocument, PDFNumber, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerPicture, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { readTables } from '../../pdf/fonts/files/true-type-font.ts';
import { changeTrueType, readTrueTypeGlyphs } from '../../pdf/fonts/files/true-type-glyphs.ts';
import { embedSubstituteFonts } from '../../pdf/fonts/substitute-fonts.ts';
import { dictAt, entryAt, nameAt, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pageResources, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { readConformanceClaims } from '../conformance-claims.ts';
import { documentWith, drawnFont, helvetica } from '../print/print-fixture.ts';
import { makePdfA } from './make-pdfa.ts';
import { hasSoundCodeMap, mendCodeMap } from './mend-code-map.ts';
import { faultyFonts } from './mend-fonts.ts';

/**
 * The font must be called F in the resources of the first page, as the text in `convertedWith`
 * selects it by that name.
 */
const fontOf = (doc: PDFDocument) => dictAt(dictAt(pageResources(doc.getPage(0)), 'Font'), 'F')!;

/** "Grün 1" in an embedded TrueType font that `spoil` breaks, converted. */
async function convertedWith(spoil: (font: PDFDict, doc: PDFDocument) => void) {
  // Octal 374 is 252, the code of "ü" in WinAnsiEncoding.
  const doc = await documentWith('BT /F 20 Tf 5 50 Td (Gr\\374n 1) Tj ET', () => ({
    resources: { Font: { F: { ...helvetica('Arial'), Encoding: 'WinAnsiEncoding' } } },
  }));
  // Comes before `spoil`, whose callbacks reach into the descriptor and the font file.
  await embedSubstituteFonts(doc);
  spoil(fontOf(doc), doc);
  // The damaged document is saved and loaded again, so that the conversion works on a copy and
  // `original` stays for comparison.
  const original = await savePdf(doc);
  const source = await loadPdf(original);
  // Changes `source` in place; claims and font are therefore read from it afterwards.
  const notes = await makePdfA(source);
  const bytes = await savePdf(source);
  return { original, bytes, notes, claims: readConformanceClaims(source), font: fontOf(source), source };
}

const G = 71;
/**
 * `Widths` starts at `FirstChar`: if that is 32, the width of "G" stands at 71 - 32 = 39.
 */
const indexOfG = (font: PDFDict) => G - numberAt(font, 'FirstChar')!;

/**
 * Replaces all flags, so with 4, the bit for fonts of signs, the bit for ordinary letters is gone
 * too.
 */
const setFlags = (font: PDFDict, flags: number) =>
  dictAt(font, 'FontDescriptor')!.set(pdfName('Flags'), font.context.obj(flags));

/**
 * The table "post" starts with its version, and 3.0, written 0x30000, means that it holds no names
 * of glyphs. This writes into the given bytes, so pass a copy if the old ones are still needed.
 */
function withoutNames(file: Uint8Array): Uint8Array {
  const { at } = readTables(file).get('post')!;
  new DataView(file.buffer, file.byteOffset).setUint32(at, 0x30000);
  return file;
}

const setFontFile = (doc: PDFDocument, descriptor: PDFDict, file: Uint8Array) =>
  descriptor.set(pdfName('FontFile2'), doc.context.register(doc.context.flateStream(file)));

/**
 * The other codes keep their meaning from the base encoding; code 71 alone gets the new name.
 */
const nameG = (font: PDFDict, name: string) =>
  font.set(pdfName('Encoding'), font.context.obj({ BaseEncoding: 'WinAnsiEncoding', Differences: [G, name] }));

// Each row damages the font in one way that readers overlook, so the pictures can be compared
// pixel by pixel.
test.each<[string, (font: PDFDict, doc: PDFDocument) => void]>([
  [
    'other widths than its file',
    (font) => font.lookup(pdfName('Widths'), PDFArray).set(indexOfG(font), font.context.obj(900)),
  ],
  ['an encoding, though it counts as a font of signs', (font) => setFlags(font, 4)],
  ['another kind than its file', (font) => font.set(pdfName('Subtype'), pdfName('Type1'))],
  ['widths without an end', (font) => font.delete(pdfName('LastChar'))],
  ['a sign by its name', (font) => nameG(font, 'lessequal')],
  [
    'letters that are only numbered',
    (font, doc) => {
      const descriptor = dictAt(font, 'FontDescriptor')!;
      // `slice` makes a copy, because `withoutNames` writes into what it gets.
      setFontFile(doc, descriptor, withoutNames(tryDecodeStream(doc, entryAt(descriptor, 'FontFile2'))!.slice()));
      // A name that only counts glyphs says nothing about the letter. As the file has no names
      // either, the code itself has to lead to the glyph.
      nameG(font, 'g41');
    },
  ],
  ['no encoding that archives know', (font) => font.set(pdfName('Encoding'), pdfName('StandardEncoding'))],
])('a font with %s is mended and looks as before', async (_, spoil) => {
  const { original, bytes, claims, font, source } = await convertedWith(spoil);
  expect(claims).toEqual(['PDF/A-2b']);
  expect(await popplerText(bytes)).toBe(await popplerText(original));
  const [before, after] = await Promise.all([original, bytes].map((file) => popplerPicture(file, 72)));
  expect(after!.pixels).toEqual(before!.pixels);

  const glyphs = readTrueTypeGlyphs(tryDecodeStream(source, entryAt(dictAt(font, 'FontDescriptor'), 'FontFile2'))!);
  // Mending may keep the encoding or drop it. With one, the glyph is found by its Unicode value;
  // without one, the font counts as one of signs, whose table has the code at 0xf000 + 71 =
  // 0xf047.
  const glyph = entryAt(font, 'Encoding') ? glyphs.find('3,1', G) : glyphs.find('3,0', 0xf000 + G);
  const stated = font.lookup(pdfName('Widths'), PDFArray).lookup(indexOfG(font), PDFNumber).asNumber();
  expect(Math.abs(glyphs.width(glyph) - stated)).toBeLessThan(1);
});

/** The signs of the compact format, despite the name. */
const COMPACT = readFileSync('node_modules/pdfjs-dist/standard_fonts/FoxitSerif.pfb');

/**
 * The list gives "a" 700 and "b" 400, against what the file says. It needs the document, since the
 * font file has to be registered there.
 */
const withOtherWidths = ({ context }: PDFDocument) => ({
  ...helvetica('Serifen'),
  Encoding: 'WinAnsiEncoding',
  FirstChar: 97,
  LastChar: 98,
  Widths: [700, 400],
  FontDescriptor: {
    Type: 'FontDescriptor',
    FontName: 'Serifen',
    Flags: 32,
    FontFile3: context.register(context.flateStream(COMPACT, { Subtype: 'Type1C' })),
  },
});

test.each<[string, (doc: PDFDocument) => Record<string, unknown>]>([
  ['a compact file with other widths', withOtherWidths],
  ['signs that no file holds', () => helvetica('Symbol')],
])('%s: the file becomes PDF/A and looks as before', async (_, font) => {
  const doc = await documentWith('BT /F 40 Tf 5 50 Td (ab) Tj ET');
  // The font goes in after the document is made, as `font` registers its file in the context of
  // that document.
  doc.getPage(0).node.set(pdfName('Resources'), doc.context.obj({ Font: { F: font(doc) } } as never));
  const original = await savePdf(doc);
  const source = await loadPdf(original);
  await makePdfA(source);
  expect(readConformanceClaims(source)).toEqual(['PDF/A-2b']);
  expect(await faultyFonts(source, 2)).toEqual([]);
  const [before, after] = await Promise.all([original, await savePdf(source)].map((file) => popplerPicture(file, 72)));
  // Allows for small differences in shape, unlike the exact comparisons elsewhere: a value counts
  // if it is off by more than 60 of 255, and fewer than 2 in 100 may.
  const differing = before!.pixels.filter((value, index) => Math.abs(value - after!.pixels[index]) > 60).length;
  expect(differing / before!.pixels.length).toBeLessThan(0.02);
});

test('a font states the kind that its compact file is of', async () => {
  const doc = await documentWith('BT /F 9 Tf (a) Tj ET');
  // The file is a compact Type 1 font, so its kind contradicts the stated one, and the file wins.
  const font = doc.context.obj({ ...withOtherWidths(doc), Subtype: 'TrueType' } as never);
  doc.getPage(0).node.set(pdfName('Resources'), doc.context.obj({ Font: { F: font } } as never));
  await makePdfA(doc);
  expect(nameAt(fontOf(doc), 'Subtype')).toBe('Type1');
});

test('what only an undrawn form shows is no fault of its font', async () => {
  const doc = await documentWith('0 g');
  const { context } = doc;
  const Resources = { Font: { F: context.obj(withOtherWidths(doc) as never) } };
  // The form is registered but no page draws it, and the page itself shows no text.
  const form = context.stream('BT /F 9 Tf (a) Tj ET', { Subtype: 'Form', BBox: [0, 0, 9, 9], Resources } as never);
  context.register(form);
  // Without a set of idle objects the form counts as shown, and the width of 700 for "a" is found
  // to differ from the file.
  expect(await faultyFonts(doc, 2)).toEqual(['Serifen']);
  expect(await faultyFonts(doc, 2, undefined, new Set([form]))).toEqual([]);
});

test('a map of characters in a form that only some readers know is written anew', async () => {
  const { claims, font, source } = await convertedWith((simple, doc) => {
    const { context } = doc;
    // These sections are meant for maps to text. Here they lead codes 1 and 2 to 0x24 and 0x25,
    // which are glyphs 36 and 37.
    const map =
      '1 begincodespacerange <0000> <FFFF> endcodespacerange 2 beginbfchar <0001> <0024> <0002> <0025> endbfchar';
    const inner = {
      Type: 'Font',
      Subtype: 'CIDFontType2',
      BaseFont: 'Arial',
      CIDSystemInfo: { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 },
      CIDToGIDMap: 'Identity',
      W: [36, [667, 667]],
      FontDescriptor: simple.get(pdfName('FontDescriptor')),
    };
    // The entries go into the old dictionary, since the resources of the page point to it.
    const entries = { Subtype: 'Type0', Encoding: context.register(context.stream(map)), DescendantFonts: [inner] };
    for (const [key, value] of context.obj(entries as never as Record<string, string>).entries())
      simple.set(key, value);
    writePageContent(doc, doc.getPage(0), encodeLatin1('BT /F 20 Tf 5 50 Td <00010002> Tj ET'));
  });
  expect(claims).toEqual(['PDF/A-2b']);
  const map = new TextDecoder().decode(tryDecodeStream(source, entryAt(font, 'Encoding')));
  // Both codes end up in one range, because glyph 37 follows 36 just as code 2 follows 1.
  expect(map).toMatch(/\/Ordering \(Identity\)[\s\S]*<0001> <0002> 36/);
});

/** Only these letters are still found in the file. */
function keepLetters(font: PDFDict, doc: PDFDocument, letters: string, hasNames = false): void {
  const descriptor = dictAt(font, 'FontDescriptor')!;
  const file = tryDecodeStream(doc, entryAt(descriptor, 'FontFile2'))!;
  const { find } = readTrueTypeGlyphs(file);
  // Glyphs are looked up before the file changes, and the new table of codes then holds these
  // letters alone.
  const codes = new Map(Array.from(letters, (letter) => [letter.charCodeAt(0), find('3,1', letter.charCodeAt(0))]));
  const changed = changeTrueType(file, { widths: new Map(), codes });
  // By their names, readers would find the others all the same.
  setFontFile(doc, descriptor, hasNames ? changed : withoutNames(changed));
}

// The first font lacks five of its six codes, more than the half that may be missing. The second
// lacks just "1", but its file still has names, by which readers could find the digit, so it can't
// count as missing.
test.each([
  ['lacks most letters', 'G', false],
  ['has letters that only their names lead to', 'Grün ', true],
])('a font that %s is named, and the file gets no mark', async (_, letters, hasNames) => {
  const { claims, notes } = await convertedWith((font, doc) => keepLetters(font, doc, letters, hasNames));
  expect(claims).toEqual([]);
  // The note names the font that was embedded in place of the requested one.
  expect(notes.join()).toMatch(/Eingebettete Schriften mit allen Zeichen.*LiberationSans/);
});

test('the box that readers show for a missing letter stays, in simple and in composite fonts', async () => {
  const simple = await convertedWith((font, doc) => {
    keepLetters(font, doc, 'Gern ');
    // The digit is the one code of six without a glyph, few enough to get a box of its own.
    writePageContent(doc, doc.getPage(0), encodeLatin1('BT /F 20 Tf 5 50 Td (Gern 1) Tj ET'));
  });
  const composite = await convertedWith((font, doc) => {
    const descriptor = dictAt(font, 'FontDescriptor')!;
    const CIDSystemInfo = { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 };
    const inner = { Type: 'Font', Subtype: 'CIDFontType2', BaseFont: 'F', FontDescriptor: descriptor, CIDSystemInfo };
    const { width } = readTrueTypeGlyphs(tryDecodeStream(doc, entryAt(descriptor, 'FontFile2'))!);
    // Code 0 gets the width of glyph 0 from this list; code 42 isn't in it and falls back to `DW`,
    // which is rounded but stays within the tolerance.
    const W = [0, [0, 42, 43].map(width)];
    // These belong to simple fonts; a composite one has its widths in the descendant.
    for (const key of ['Widths', 'FirstChar', 'LastChar']) font.delete(pdfName(key));
    font.set(pdfName('Subtype'), pdfName('Type0'));
    font.set(pdfName('Encoding'), pdfName('Identity-H'));
    font.set(pdfName('DescendantFonts'), doc.context.obj([{ ...inner, DW: Math.round(width(42)), W }] as never));
    // Shows glyph 42, the sign for missing letters, and 42 again: one of two different codes is
    // missing, which is just within the half allowed.
    writePageContent(doc, doc.getPage(0), encodeLatin1('BT /F 20 Tf 5 50 Td <002a0000002a> Tj ET'));
  });
  for (const { claims, original, bytes } of [simple, composite]) {
    expect(claims).toEqual(['PDF/A-2b']);
    const [before, after] = await Promise.all([original, bytes].map((file) => popplerPicture(file, 72)));
    expect(after!.pixels).toEqual(before!.pixels);
  }
});

test('letters that the file draws itself state the listed width, and a missing one becomes empty', async () => {
  const doc = await documentWith('BT /D 20 Tf 5 50 Td (a b) Tj ET', ({ stream }) => {
    // "a" states 650 instead of the listed 700, "b" states no width, and the space has no drawing
    // at all.
    const letters = { a: stream('650 0 d0 0 0 500 500 re f', {}), b: stream('0 0 500 500 re f', {}) };
    // 67 widths from code 32 on reach up to 98, which is "b".
    const widths = Array.from({ length: 67 }, () => 700);
    return { resources: { Font: { D: drawnFont(letters, widths, 32) } } };
  });
  const original = await savePdf(doc);
  const source = await loadPdf(original);
  await makePdfA(source);
  const letters = dictAt(dictAt(dictAt(pageResources(source.getPage(0)), 'Font'), 'D'), 'CharProcs')!;
  const drawings = letters.values().map((letter) => new TextDecoder().decode(tryDecodeStream(source, letter)));
  // The wrong width is replaced where it stands, the absent one goes in front on a line of its
  // own, and the space gets a drawing with nothing but its width, added last.
  expect(drawings).toEqual(['700 0 d0 0 0 500 500 re f', '700 0 d0\n0 0 500 500 re f', '700 0 d0']);
  const [before, after] = await Promise.all([original, await savePdf(source)].map((file) => popplerPicture(file, 72)));
  expect(after!.pixels).toEqual(before!.pixels);
});

test('a character map is for the collection of the font, also where it only says so beside its codes', async () => {
  const doc = await documentWith('');
  const collection = (ordering: string) => ({
    Registry: PDFString.of('Adobe'),
    Ordering: PDFString.of(ordering),
    Supplement: 0,
  });
  // The text names the ordering of the font, while the dictionary below names another; that alone
  // makes the map unsound.
  const codes = '/Registry (Adobe) def /Ordering (Identity) def 1 begincidrange <0000> <00ff> 0 endcidrange';
  const font = doc.context.obj({
    Subtype: 'Type0',
    Encoding: doc.context.register(doc.context.stream(codes, { CIDSystemInfo: collection('Japan1') } as never)),
    DescendantFonts: [{ CIDSystemInfo: collection('Identity') }],
  } as never) as unknown as PDFDict;
  expect(hasSoundCodeMap(doc, font)).toBe(false);
  // Changes the font in place, so the same check can be asked again.
  mendCodeMap(doc, font);
  expect(hasSoundCodeMap(doc, font)).toBe(true);
});
