/*
 * Builds documents whose texts share a font or its widths, takes a text away or replaces the
 * contents, and checks what the font still holds. The letters that only the removed text had must
 * be gone from the font, while the other text has to read and look as before. One helper builds
 * the shared font in three file formats, another asks the embedded file which letters it can still
 * draw. Letters are forgotten only after the page contents have changed, either by a direct call
 * or in the course of cleaning the document.
 */
import { readFileSync } from 'node:fs';
import { type PDFDict, type PDFDocument, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { popplerPicture, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { bytesEqual, encodeLatin1 } from '../../formats/bytes.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { listedResources } from '../../pdf/content/unused-resources.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { readFontFile } from '../../pdf/fonts/files/font-file.ts';
import { readTables } from '../../pdf/fonts/files/true-type-font.ts';
import { writeTables } from '../../pdf/fonts/files/write-true-type.ts';
import { readCodeTexts } from '../../pdf/fonts/to-unicode.ts';
import { dictAt, dictOf, dictsAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { cleanDocument } from '../sanitising/sanitize-document.ts';
import { rawDocument } from '../secrets-fixture.ts';
import { forgetLetters } from './forget-letters.ts';

const TRUE_TYPE = readFileSync('data/fonts/liberation/LiberationSans-Bold.ttf');
/** In the compact format, despite its name. */
const COMPACT = readFileSync('node_modules/pdfjs-dist/standard_fonts/FoxitSerif.pfb');

/** As an OpenType file, with the maps and measures of another font; compact ones have 1000 units. */
function wrapped(compact: Uint8Array) {
  const others = Array.from(readTables(TRUE_TYPE)).filter(([tag]) => /^(?:cmap|head|hhea|hmtx|maxp)$/.test(tag));
  const tables = others.map(([tag, { at, length }]): [string, Uint8Array] => [tag, TRUE_TYPE.slice(at, at + length)]);
  const head = tables.find(([tag]) => tag === 'head')![1];
  // Byte 18 of this table holds the units per em, which have to suit the compact outlines and not
  // the font that the table comes from.
  new DataView(head.buffer, head.byteOffset).setUint16(18, 1000);
  // The signature of OpenType files whose outlines are in a CFF table.
  return writeTables(0x4f54544f, [['CFF ', compact], ...tables]);
}

/**
 * The words share l, g and e. K, r, u, m, b and i are only in the secret one, A, n and ä only in
 * the shown one, where ä is written as its octal code.
 */
const [SECRET, SHOWN] = ['Krumbiegl', 'Anl\\344ge'];

const SECRET_LINE = `BT /F 20 Tf 20 300 Td (${SECRET}) Tj ET`;
const SHOWN_LINE = `BT /F 20 Tf 20 200 Td (${SHOWN}) Tj ET`;

/** Each content on a page of its own, all in one font. */
async function sharedFont(kind: string, ...contents: string[]) {
  const { doc, add, stream, page, set, text } = await rawDocument();
  const isCompact = kind !== 'TrueType';
  const files = {
    TrueType: () => ({ FontFile2: stream(TRUE_TYPE, { Length1: TRUE_TYPE.length }) }),
    compact: () => ({ FontFile3: stream(COMPACT, { Subtype: 'Type1C' }) }),
    OpenType: () => ({ FontFile3: stream(wrapped(COMPACT), { Subtype: 'OpenType' }) }),
  };
  const file = files[kind as keyof typeof files]();
  const descriptor = { Type: 'FontDescriptor', FontName: 'ABCDEF+Bold', Flags: 32, ItalicAngle: 0, StemV: 80 };
  // All 256 codes start with the width 600, and only K and A have an entry in ToUnicode, so that a
  // test can count what is left of either.
  const font = add({
    Type: 'Font',
    Subtype: isCompact ? 'Type1' : 'TrueType',
    BaseFont: 'ABCDEF+Bold',
    Encoding: 'WinAnsiEncoding',
    FirstChar: 0,
    LastChar: 255,
    Widths: Array.from({ length: 256 }, () => 600),
    ToUnicode: stream('beginbfchar <4B> <004B> <41> <0041> endbfchar'),
    FontDescriptor: add({
      ...descriptor,
      FontBBox: [0, 0, 1000, 1000],
      Ascent: 900,
      Descent: -200,
      CapHeight: 700,
      ...file,
    }),
  });
  // Off by default: what a page draws under this layer is hidden, though its letters are still in
  // the content.
  const layer = add({ Type: 'OCG', Name: text('Notizen') });
  set(doc.catalog, { OCProperties: { OCGs: [layer], D: { OFF: [layer] } } });
  for (const content of contents) page(content, { Resources: { Font: { F: font }, Properties: { Off: layer } } });
  return doc;
}

/** Of both words, those that the font's file still draws. */
function lettersIn(doc: PDFDocument, font: PDFDict): string {
  const file = readFontFile(doc, dictAt(font, 'FontDescriptor'))!;
  // A forgotten letter has no outline or an empty one. The result follows the order of this list,
  // not that of the words.
  return [...'KrumbilgeAn'].filter((letter) => file.outlineOfCode?.(letter.charCodeAt(0), letter)?.length).join('');
}

test.each(['TrueType', 'compact', 'OpenType'])(
  'a %s font forgets the letters that only a redacted page had',
  async (kind) => {
    const original = await savePdf(await sharedFont(kind, SHOWN_LINE, SECRET_LINE));
    const doc = await loadPdf(original);
    const [other, redacted] = doc.getPages();
    // Noted while the page still has its content, and handed over once that is emptied.
    const former = listedResources(doc, redacted);
    writePageContent(doc, redacted, new Uint8Array());
    await forgetLetters(doc, former);

    const font = dictsAt(pageResources(other), 'Font')[0];
    // The shared l, g and e must survive the redaction, since the other page still draws them.
    expect(lettersIn(doc, font)).toBe('lgeAn');
    expect([...readCodeTexts(doc, font)!.values()]).toEqual(['A']);
    // One width for each of the six letters A, n, l, ä, g and e; the other 250 are no longer 600.
    expect(`${font}`.match(/\b600\b/g)).toHaveLength(6);

    const bytes = await savePdf(doc);
    expect((await popplerText(bytes)).trim()).toBe('Anläge');
    // Equal pixels show that the kept outlines and widths are unharmed, which the letters' mere
    // presence would not.
    const [before, after] = await Promise.all([original, bytes].map((file) => popplerPicture(file, 400)));
    expect(bytesEqual(after!.pixels, before!.pixels)).toBe(true);
  },
);

test('two fonts that share their widths keep those of both texts', async () => {
  const doc = await sharedFont('TrueType', SHOWN_LINE, SECRET_LINE);
  const { context } = doc;
  const [font] = dictsAt(pageResources(doc.getPage(0)), 'Font');
  const CIDSystemInfo = { Registry: PDFString.of('Adobe'), Ordering: PDFString.of('Identity'), Supplement: 0 };
  const FontDescriptor = entryAt(font, 'FontDescriptor');
  // Widths from code 36 on: 722 for 36, 700 for 37 and 611 for 38, which neither page shows.
  const W = [36, [722, 700, 611]];
  const inner = context.register(
    context.obj({ Type: 'Font', Subtype: 'CIDFontType2', BaseFont: 'ABCDEF+Bold', CIDSystemInfo, FontDescriptor, W }),
  );
  // Hexadecimal 0024 and 0025 are the codes 36 and 37. Each page gets a font of its own around the
  // same inner one, so neither font alone tells which widths are in use.
  for (const [index, text] of ['0024', '0025'].entries()) {
    const page = doc.getPage(index);
    const F = {
      Type: 'Font',
      Subtype: 'Type0',
      BaseFont: 'ABCDEF+Bold',
      Encoding: 'Identity-H',
      DescendantFonts: [inner],
    };
    page.node.set(PDFName.of('Resources'), context.obj({ Font: { F: context.register(context.obj(F)) } }));
    writePageContent(doc, page, encodeLatin1(`BT /F 20 Tf 20 300 Td <${text}> Tj ET`));
  }
  await forgetLetters(doc);
  // Going by one page only would lose 722 or 700.
  expect(`${dictOf(context.lookup(inner))?.get(PDFName.of('W'))}`).toBe('[ 36 [ 722 ] 37 [ 700 ] ]');
});

test('so do those of a hidden layer that is removed', async () => {
  // Both words are on one page here, so the secret letters fall out of use only when the layer's
  // part of the content is cut out.
  const doc = await sharedFont('TrueType', `/OC /Off BDC ${SECRET_LINE} EMC ${SHOWN_LINE}`);
  await cleanDocument(doc, { hiddenLayers: true });
  expect(lettersIn(doc, dictsAt(pageResources(doc.getPage(0)), 'Font')[0])).toBe('lgeAn');
});
