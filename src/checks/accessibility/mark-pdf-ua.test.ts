/*
 * Builds small PDFs in memory, each with something that stands in the way of the PDF/UA mark, and
 * checks what marking makes of it. Some cases save the marked document and have its text or fonts
 * read from the bytes, since what a reader gets out of the file is what counts. Others compare the
 * lists of unmet demands before and after mending, or expect marking to reject with the reason in
 * its message. The tests share no document, so their order doesn't matter.
 */
import { PDFHeader, PDFInvalidObject, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { fontsNotEmbedded, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { toHex } from '../../formats/bytes.ts';
import { readXmpText } from '../../pdf/catalog-metadata.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { loadFontFile } from '../../pdf/fonts/substitute-files.ts';
import { readCodeTexts } from '../../pdf/fonts/to-unicode.ts';
import { claimPdfUa } from '../../pdf/metadata/xmp-claims.ts';
import { readXmpPacket, setXmpProperty, writeXmpPacket } from '../../pdf/metadata/xmp-packet.ts';
import { dictsAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { readDocumentLanguage } from '../catalog-readers.ts';
import { readConformanceClaims } from '../conformance-claims.ts';
import { documentWith, helvetica } from '../print/print-fixture.ts';
import { unmetByDrawings, unmetDemands } from './mark-demands.ts';
import { markPdfUa, mendMarked } from './mark-pdf-ua.ts';
import { documentOf, literal, setEntries } from './page-fixture.ts';
import { walkStructTree } from './struct-tree.ts';
import { areTextsInKnownLanguages } from './text-languages.ts';

test('marking puts missing fonts into the file', async () => {
  const doc = await documentWith('BT /F 9 Tf 5 50 Td (Antrag) Tj ET', () => ({
    resources: { Font: { F: helvetica() } },
  }));
  // The claim is read from the document in memory, the fonts from its saved bytes. Both have to
  // hold, as a claim alone says nothing about the font files.
  await markPdfUa(doc);
  expect(readConformanceClaims(doc)).toEqual(['PDF/UA-1']);
  expect(await fontsNotEmbedded(await savePdf(doc))).toEqual([]);
});

/** Codes that are only numbers of glyphs, and nothing in the PDF that says what they mean. */
async function withoutTexts(subset: boolean, text = 'Grüße') {
  // The library writes an embedded font only on saving. So the document is saved and loaded once,
  // before there is a ToUnicode map to take out. With `subset`, the file holds just the glyphs in
  // use, under new numbers, and these say nothing about the letters.
  const source = await createPdf();
  source.registerFontkit(await import('@cantoo/fontkit'));
  const font = await source.embedFont(await loadFontFile('liberation/LiberationSans-Regular.ttf'), { subset });
  source.addPage([200, 100]).drawText(text, { x: 10, y: 50, size: 20, font });
  const doc = await loadPdf(await savePdf(source));
  for (const dict of dictsAt(pageResources(doc.getPage(0)), 'Font')) dict.delete(pdfName('ToUnicode'));
  return doc;
}

test('text that only the font file can read becomes readable', async () => {
  const doc = await withoutTexts(false);
  // Shows that the text really is unreadable at first; without this, the check after marking would
  // prove nothing.
  expect(await popplerText(await savePdf(doc))).not.toContain('Grüße');
  await markPdfUa(doc);
  expect(await popplerText(await savePdf(doc))).toContain('Grüße');
});

test('numbers of glyphs that the file gives out as text are no text', async () => {
  const sum = '(1+2)*5%';
  const marked = async (subset: boolean) => {
    const doc = await withoutTexts(subset, sum);
    const [font] = dictsAt(pageResources(doc.getPage(0)), 'Font');
    // The range gives out each code from 0 to 255 as the character with the same number: glyph 5
    // would read as U+0005, whatever it shows.
    const map =
      '1 beginbfrange\n<0000> <00FF> <0000>\nendbfrange endcmap CMapName currentdict /CMap defineresource pop';
    font.set(pdfName('ToUnicode'), doc.context.register(doc.context.stream(map)));
    await markPdfUa(doc);
    return popplerText(await savePdf(doc));
  };
  // The whole font still tells which letter a glyph stands for, so the wrong map can be replaced.
  // In the subset nothing does, and marking has to refuse instead of keeping the false text.
  expect(await marked(false)).toContain(sum);
  await expect(marked(true)).rejects.toThrow(/nicht zu erkennen.*LiberationSans/);
});

test('a range of all codes, as scanners write it, becomes one that strict readers take', async () => {
  const doc = await withoutTexts(false);
  const [font] = dictsAt(pageResources(doc.getPage(0)), 'Font');
  const map = '1 beginbfrange\n<0000> <FFFF> <0000>\nendbfrange endcmap CMapName currentdict /CMap defineresource pop';
  font.set(pdfName('ToUnicode'), doc.context.register(doc.context.stream(map)));
  // Copied out before marking, because the same font is read again afterwards.
  const before = [...readCodeTexts(doc, font)!];
  await markPdfUa(doc);
  const after = [...readCodeTexts(doc, font)!];
  // "Grüße" has five different letters, so five entries are left of the full range. Each of them
  // was in the old map already: marking narrows the range and changes no pair.
  expect(after).toHaveLength(new Set('Grüße').size);
  expect(before).toEqual(expect.arrayContaining(after));
});

test('a font whose codes nobody can read is named, and nothing is marked', async () => {
  const doc = await withoutTexts(true);
  await expect(markPdfUa(doc)).rejects.toThrow(/welche Zeichen sie zeigen: LiberationSans/);
  // The refusal must leave no claim behind, so the document is looked at again after the error.
  expect(readConformanceClaims(doc)).toEqual([]);
});

test('letters that older TeX files draw as small pictures become readable, and a title without a language is listed', async () => {
  // "Größe" and "fließe" in TeX's own codes.
  const codes = [...'Gr\xf6\xffe', 29, ...'ie\xffe'].map((one) => (typeof one === 'number' ? one : one.charCodeAt(0)));
  // Written in hex, as the codes go beyond plain letters. There are ten of them for eleven
  // letters: 29 is the ligature "fl".
  const doc = await documentWith(
    `BT /F 1 Tf 5 50 Td <${toHex(Uint8Array.from(codes))}> Tj ET`,
    ({ object, stream }) => {
      // All codes share one drawing, a plain square, so the shape can't give a letter away.
      const glyph = stream('10 0 0 0 9 9 d1 0 0 9 9 re f', {});
      // The names only repeat the codes, such as a71 for "G". Codes that come more than once, such
      // as 101, get the same name again.
      const Differences = codes.flatMap((code) => [code, `a${code}`]);
      const CharProcs = Object.fromEntries(codes.map((code) => [`a${code}`, glyph]));
      const Widths = Array.from({ length: 256 }, () => 10);
      const shape = { FontBBox: [0, 0, 10, 10], FontMatrix: [1, 0, 0, 1, 0, 0], FirstChar: 0, LastChar: 255, Widths };
      const font = { Type: 'Font', Subtype: 'Type3', Encoding: { Differences }, CharProcs, ...shape };
      return { resources: { Font: { F: object(font) } } };
    },
  );
  const packet = readXmpPacket(doc);
  // Set without the 'Alt' that `fixTitle` passes, so the title starts out without a language.
  // Marking has to turn it into a list with a default entry.
  setXmpProperty(packet, 'dc:title', 'Maße');
  writeXmpPacket(doc, packet);
  await markPdfUa(doc);
  expect(await popplerText(await savePdf(doc))).toContain('Größefließe');
  expect(readXmpText(doc)).toMatch(/<dc:title><rdf:Alt><rdf:li xml:lang="x-default">Maße</);
});

// The name of the glyph is the only hint at its letter, as the font has no ToUnicode map. "A"
// names one, "g17" is just a number, and ".notdef" stands for no character.
test.each([
  ['A', true],
  ['g17', false],
  ['.notdef', false],
])('a drawn letter called %s can be read: %s', async (name, isReadable) => {
  const doc = await documentOf('BT /F 10 Tf (A) Tj ET');
  const { context } = doc;
  const drawing = context.register(context.stream('500 0 d0 0 0 400 700 re f'));
  const Font = {
    F: {
      Type: 'Font',
      Subtype: 'Type3',
      FontMatrix: [0.001, 0, 0, 0.001, 0, 0],
      Encoding: { Differences: [65, name] },
      CharProcs: { [name]: drawing },
      FirstChar: 65,
      Widths: [500],
    },
  };
  setEntries(doc.getPage(0).node, { Resources: { Font } });
  // Faulty fonts add a single name to the list, however many there are. The content has no marks,
  // so no finding about languages can join it.
  expect(await unmetByDrawings(doc)).toHaveLength(isReadable ? 0 : 1);
});

test('the box that a browser draws for a letter without a font keeps nobody from marking the document', async () => {
  const doc = await documentWith('BT /F 1 Tf 5 50 Td (Af) Tj ET', ({ object, stream }) => {
    const glyph = stream('10 0 0 0 9 9 d1 0 0 9 9 re f', {});
    const shape = { FontBBox: [0, 0, 10, 10], FontMatrix: [1, 0, 0, 1, 0, 0], FirstChar: 65, LastChar: 102 };
    const letters = { Encoding: { Differences: [65, 'g41', 102, 'g0'] }, CharProcs: { g41: glyph, g0: glyph } };
    // The map covers only code 41 in hex, the "A". Code 102, the "f" of the text, is drawn by g0
    // and has no text at all; marking gives it U+FFFD instead of refusing.
    const map = '1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <41> <0041> endbfchar';
    // One width for each code from 65 to 102, which makes 38.
    const Widths = Array.from({ length: 38 }, () => 10);
    const font = { Type: 'Font', Subtype: 'Type3', ...shape, ...letters, Widths, ToUnicode: stream(map, {}) };
    return { resources: { Font: { F: object(font) } } };
  });
  await markPdfUa(doc);
  expect(await popplerText(await savePdf(doc))).toContain('A\ufffd');
});

test('where only the texts name their language, the document gets it too, for its title', async () => {
  const doc = await documentOf('/P <</MCID 0>> BDC EMC');
  // Only the tag names a language, not the catalog. A title belongs to no tag, so it needs the
  // language of the document.
  const tree = { Type: 'StructTreeRoot', K: [{ S: 'Document', Lang: PDFString.of('pl'), K: [] }] };
  setEntries(doc.catalog, { StructTreeRoot: tree });
  await markPdfUa(doc);
  expect(readDocumentLanguage(doc)).toBe('pl');
});

test('what a marked document lacks is named, and put in order', async () => {
  const doc = await documentOf('');
  // The reference is taken before the object exists: the tags name the root as their parent, and
  // the root lists the tags.
  const root = doc.context.nextRef();
  // P has a language with an underscore, and the role map below turns it into H1 although it is a
  // standard type. Note lacks an ID. Form holds no field and doesn't say what it is. Quote has
  // content but no parent, and its second kid gives an MCID without a Type.
  const K = [
    { S: 'P', P: root, Lang: PDFString.of('de_DE') },
    { S: 'Note', P: root },
    { S: 'Form', P: root },
    { S: 'Quote', K: [0, { MCID: 1 }] },
  ];
  const tags = K.map((tag) => doc.context.register(literal(doc.context, tag)));
  doc.context.assign(root, literal(doc.context, { K: tags, RoleMap: { P: 'H1' } }));
  doc.context.header = PDFHeader.forVersion(2, 0);
  // Nothing refers to this object; it is found because all indirect objects are looked through.
  doc.context.register(PDFInvalidObject.of(new Uint8Array()));
  setEntries(doc.catalog, { StructTreeRoot: root, MarkInfo: { Marked: true } });
  doc.setTitle('Antrag');
  // With the claim in place, the demand for the mark itself is met and missing from the list. As
  // it claims part 1, version 2.0 counts as a fault; for part 2 the list would be empty.
  claimPdfUa(doc);
  // The names come in the order of the demands, and the comparison depends on it.
  expect(unmetDemands(doc)).toEqual([
    'PDF-Version bis 1.7',
    'Standard-Tags in ihrer eigenen Bedeutung',
    'Tags mit übergeordnetem Tag',
    'Verweise mit ihrer Art',
    'Gültige Sprachkürzel',
    'Kennungen der Fußnoten',
    'Rollen der Formularfelder',
    'Lesbare Objekte',
  ]);
  await mendMarked(doc);
  expect(unmetDemands(doc)).toEqual([]);
});

test("a language that there can't be is also found in the drawing of a comment, and dropped", async () => {
  const doc = await documentOf('');
  const { context } = doc;
  // The language stands once in the mark itself and once in the named properties "Own". Both give
  // the same finding, listed once, so the list is empty only after both are gone.
  const marks = '/Span <</Lang (de_DE)>> BDC EMC /Span /Own BDC EMC';
  const form = context.stream(marks, { Subtype: 'Form', BBox: [0, 0, 9, 9] });
  setEntries(form.dict, { Resources: { Properties: { Own: { Lang: PDFString.of('xx_YY') } } } });
  const AP = { N: context.register(form) };
  setEntries(doc.getPage(0).node, { Annots: [{ Subtype: 'Square', Rect: [0, 0, 9, 9], AP }] });
  expect(await unmetByDrawings(doc)).toEqual(['Gültige Sprachkürzel']);
  await mendMarked(doc);
  expect(await unmetByDrawings(doc)).toEqual([]);
});

// The P tag names "de", yet a Span with replacement text needs a language of its own here. In a
// mark called P the same text passes without one.
test.each([
  ['/Span <</ActualText (Nummer)>> BDC EMC', false],
  ['/Span <</ActualText (Nummer)/Lang (de)>> BDC EMC', true],
  ['/P <</ActualText (Nummer)>> BDC EMC', true],
])('without a language of the document, all texts in %s are in a known one: %s', async (content, expected) => {
  const doc = await documentOf(content);
  setEntries(doc.catalog, { StructTreeRoot: { K: { S: 'P', Lang: PDFString.of('de') } } });
  expect(await areTextsInKnownLanguages(doc, walkStructTree(doc), false)).toBe(expected);
});

test("what marking can't put in order is said, and nothing is marked", async () => {
  const doc = await documentOf('');
  // The clip lies deep within the page's actions and has its CT but no Alt, so only the
  // description is missing. As the message names this demand alone, nothing else may be left open.
  setEntries(doc.getPage(0).node, { AA: { O: { R: { C: { S: 'MCD', CT: PDFString.of('video/mp4') } } } } });
  await expect(markPdfUa(doc)).rejects.toThrow('PDF/UA verlangt noch: Beschreibung von Filmen und Tönen.');
});
