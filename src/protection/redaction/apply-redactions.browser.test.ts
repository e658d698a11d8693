/*
 * Builds small PDFs from raw objects, marks places on them, applies the marks and checks what left
 * the file as well as what had to stay. Marks come either from redact, which uses a fixed
 * rectangle on the first page, or from searchSensitiveText, which reads a saved copy and whose
 * hits are then marked on the document. The result is judged from three sides: survivors looks for
 * words in the bytes, look reads text and pixels of the first page, and the report tells what was
 * removed and what is still in the file. TOP and UNDER lie on each other, while ASIDE keeps clear
 * of both.
 */
import { PDFDict, type PDFDocument, PDFHexString, PDFName, PDFRef } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { hasJudge } from '../../../scripts/judges/judge.ts';
import { expectQpdfAccepts, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { describeLink, listLinks } from '../../checks/accessibility/links-and-fields.ts';
import { encodeLatin1, toHex } from '../../formats/bytes.ts';
import { scannedPdf } from '../../ocr/scan-fixture.ts';
import { addOcrTextLayers } from '../../ocr/text-layer.ts';
import { attachFile } from '../../pdf/attachments/embedded-files.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { titleFromName } from '../../pdf/metadata/title-from-name.ts';
import { setPdfAClaim } from '../../pdf/metadata/xmp-claims.ts';
import { readXmpPacket, setXmpProperty, writeXmpPacket } from '../../pdf/metadata/xmp-packet.ts';
import { readOutline } from '../../pdf/outline/outline.ts';
import { withPageCanvas } from '../../pdf/raster/page-canvas.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { pageTextItems } from '../../pdf/text/page-text-items.ts';
import { rawDocument, survivors } from '../secrets-fixture.ts';
import { withoutGaps } from './finding/placed-items.ts';
import { searchSensitiveText } from './finding/search-sensitive-text.ts';
import { redactBytes } from './redact-bytes.ts';
import { describeRemains, writeRedactionLog } from './redaction-log.ts';
import { addRedactionMark, type RedactionMarkOptions } from './redaction-marks.ts';

/**
 * The text goes into the PDF string as it is, at 10 points and starting at x = 20. A backslash
 * code such as \337 therefore reaches the PDF reader, which turns it into ß.
 */
const line = (text: string, y: number, font = 'Helv') => `BT /${font} 10 Tf 20 ${y} Td (${text}) Tj ET`;
/** Over the line at y = 300. */
const TOP: Rect = [10, 290, 390, 320];
/**
 * The corners are given upper right first, so whoever compares areas has to put them in order.
 * Sorted they run from 100 to 200 across and from 295 to 310 up, which lies wholly inside TOP.
 */
const UNDER = { Rect: [200, 310, 100, 295] };

/** Checks that the words in `gone` were in the file and no longer are, and that those in `kept` still are. */
async function redact(
  doc: PDFDocument,
  gone: string[],
  kept: string[] = [],
  rect = TOP,
  look?: Partial<RedactionMarkOptions>,
) {
  // What the test passes comes after the empty reason, so it can bring a reason of its own along
  // with fill and overlay.
  addRedactionMark(doc, 0, { rect }, { reason: '', ...look });
  const before = await savePdf(doc);
  // Without this check a misspelt word, or one that the document never held, would count as
  // removed. Order matters too: the words have to come back as they were asked for.
  expect(await survivors(before, gone)).toEqual(gone);
  // The file name holds a name that several tests cover, so the report can be checked for it:
  // where Mustermann is redacted, fileName becomes "Akte […].pdf".
  const result = await redactBytes(before, { fileName: 'Akte Mustermann.pdf' });
  // One call asks for both lists, and nothing but kept may come back. A word too many taken out
  // fails here just like one that stayed.
  expect(await survivors(result.bytes, [...gone, ...kept])).toEqual(kept);
  if (hasJudge('qpdf')) await expectQpdfAccepts(result.bytes, { original: before });
  return result;
}

/** The first page, at two pixels per point and as its coordinates run. */
async function look(bytes: Uint8Array) {
  // Rotation 0 below keeps the picture in page coordinates even where the page has a Rotate entry,
  // so tests can name a pixel by its place on the page.
  const proxy = await openRenderDocument(bytes);
  const page = await proxy.getPage(1);
  const items = await pageTextItems(page);
  const { data, width } = await withPageCanvas(page, { scale: 2, rotation: 0 }, ({ canvas, context }) =>
    context.getImageData(0, 0, canvas.width, canvas.height),
  );
  await proxy.loadingTask.destroy();
  const text = items
    .map(({ str }) => str)
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim();
  // Turns a place in points into the red value of its pixel. The page is taken to be 400 points
  // high, 800 pixels, and rows count from the top: 101.5, 300.5 is column 203 in row 199.
  // Coordinates have to be multiples of a half, or the index is no whole number.
  return { items, text, data, gray: (x: number, y: number) => data[4 * (width * (800 - 2 * y) + 2 * x)] };
}

// The matrices turn the line by 90 degrees, mirror it top to bottom and tilt it by about 37
// degrees, and their shifts bring it back onto the page. With the first of them the start at 20,
// 300 lands at 100, 20.
test.each([
  ['Cour', ''],
  ['Times', ''],
  ['Helv', '0 1 -1 0 400 0 cm 0.8 Tc'],
  ['Times', '1 0 0 -1 0 400 cm'],
  ['Cour', '0.8 0.6 -0.6 0.8 190 -60 cm'],
])('a name found in %s %s is covered from its first letter to its last', async (font, state) => {
  // The name is handed over as PDF operators and not as plain text, so that a caller can put 3 Tr
  // before it. The 0 Tr behind it makes the rest of the line visible again.
  const pageWith = async (name: string) => {
    const { doc, page } = await rawDocument();
    page(`${state} BT /${font} 10 Tf 20 300 Td (vier lila Titel ) Tj ${name} Tj 0 Tr ( will es) Tj ET`);
    return doc;
  };
  const doc = await pageWith('(MAX MUSTERMANN)');
  const original = await savePdf(doc);
  // The search gets the rendered file and the document side by side, so the proxy is opened on a
  // save of the same state. The mark is added to the document only after the search.
  const proxy = await openRenderDocument(original);
  const { hits } = await searchSensitiveText({ proxy, doc }, [], ['Max Mustermann']);
  await proxy.loadingTask.destroy();
  // The term is written in mixed case and still finds the capitals. The mask keeps two letters at
  // either end and shows eight dots at most: these 14 characters give eight, the ten of
  // "Mustermann" in a later test give six.
  expect(hits).toMatchObject([{ pageNumber: 1, label: 'Begriff', masked: 'MA••••••••NN' }]);
  addRedactionMark(doc, 0, hits[0], { reason: '' });
  const { bytes } = await redactBytes(await savePdf(doc));

  // Three pictures of one line: with the name, with the name in rendering mode 3, which draws
  // nothing but moves on just as far, and redacted. As the text behind the name stands in the same
  // place, the first two differ only in the ink of the name.
  const [before, without, after] = await Promise.all(
    [original, await savePdf(await pageWith('3 Tr (MAX MUSTERMANN)')), bytes].map(look),
  );
  const ink: number[] = [];
  for (let at = 0; at < before.data.length; at += 4)
    if (Math.abs(before.data[at] - without.data[at]) > 30) ink.push(at);
  // Guards the next line: had no ink been found, its filter would be empty as well and would prove
  // nothing.
  expect(ink.length).toBeGreaterThan(300);
  // Each index in ink points at the red value of a pixel. Above 60 it would be too light to lie
  // under the dark fill.
  expect(ink.filter((at) => after.data[at] > 60)).toEqual([]);
  expect(after.text.replaceAll(' ', '')).toBe('vierlilaTitelwilles');
  // The class holds just the capitals of the name. "Titel" may stay in the text, because T is left
  // out of it.
  if (hasJudge('pdftotext')) expect(await popplerText(bytes)).not.toMatch(/[MAXUSERN]/);
});

// The font matrix has a height of -0.01, so glyph coordinates run downwards. In the first case the
// -1 in the text matrix turns that back, in the second the glyph itself is drawn from -70 to 0.
// Either way 70 units at size 10 give letters that stand on 300 and reach up to 307.
test.each([
  ['in mirrored text', -1, 0, [0, 0, 60, 70]],
  ['whose letters are drawn downwards, as browsers write them,', 1, -70, [0, 0, 60, -70]],
])('upright letters of a mirrored font %s are covered where they stand', async (_, up, foot, FontBBox) => {
  const { doc, page, add, stream } = await rawDocument();
  // The letter is 60 wide but its bar only 50, which leaves a gap of 10 units, one point at this
  // size, between two letters.
  const CharProcs = { A: stream(`60 0 0 ${foot} 50 ${foot + 70} d1 0 ${foot} 50 70 re f`) };
  const Encoding = { Type: 'Encoding', Differences: [65, 'A'] };
  const sizes = { FontBBox, FontMatrix: [0.01, 0, 0, -0.01, 0, 0], FirstChar: 65, LastChar: 65 };
  const Font = { Bits: add({ Type: 'Font', Subtype: 'Type3', CharProcs, Encoding, Widths: [60], ...sizes }) };
  page(`BT /Bits 10 Tf 1 0 0 ${up} 20 300 Tm (AAAA) Tj ET`, { Resources: { Font } });
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits } = await searchSensitiveText({ proxy, doc }, [], ['AAAA']);
  await proxy.loadingTask.destroy();
  // The second number of a quad is the height of its first corner, at the top, and the sixth that
  // of its third, at the bottom. With a mirrored font it is easy to get the two swapped.
  const [[, top, , , , bottom]] = hits[0].quads;
  expect(top).toBeGreaterThan(307);
  expect(bottom).toBeLessThanOrEqual(300);
});

test.each([
  ['climb in steps', (at: number) => [1, 0, 0, 1, 40 + 6 * at, 300 + 2 * at]],
  [
    'run around a stamp',
    (at: number) => {
      // The letters run clockwise on a circle with a radius of 24 around 200, 300, from 1.2
      // radians left of the top to 1.05 right of it. A step of a quarter radian is 6 points there,
      // as much as a Courier letter takes at size 10, so they stand as close as in a plain line.
      const [cos, sin] = [Math.cos(1.2 - at / 4), Math.sin(1.2 - at / 4)];
      return [cos, sin, -sin, cos, 200 - 24 * sin, 300 + 24 * cos];
    },
  ],
])('letters that %s are found and covered', async (_, placeOf) => {
  const { doc, page } = await rawDocument();
  // Every letter gets a text matrix of its own. No line start or advance ties them together, so
  // the word has to be put together from where the letters stand.
  const shown = [...'Mustermann'].map((letter, at) => `${placeOf(at).join(' ')} Tm (${letter}) Tj`);
  page(`BT /Cour 10 Tf ${shown.join(' ')} ET ${line('Akte', 200)}`);
  const original = await savePdf(doc);
  const proxy = await openRenderDocument(original);
  const { hits } = await searchSensitiveText({ proxy, doc }, [], ['Mustermann']);
  await proxy.loadingTask.destroy();
  expect(hits).toHaveLength(1);
  addRedactionMark(doc, 0, hits[0], { reason: '' });
  const [before, after] = await Promise.all([original, (await redactBytes(await savePdf(doc))).bytes].map(look));
  expect(after.text).toBe('Akte');
  // Picks the red values of dark pixels in the upper 300 rows of the 800 pixels wide picture. That
  // is the page above y = 250, so "Akte" at 200, which has to stay visible, isn't counted.
  const isInk = (_: number, at: number) => at % 4 === 0 && at < 4 * 800 * 300 && before.data[at] < 100;
  expect(before.data.filter(isInk).length).toBeGreaterThan(100);
  expect(after.data.filter((gray, at) => isInk(gray, at) && gray > 60)).toHaveLength(0);
});

test('a box over the upper half of a line takes the line; hidden layers and foreign letters', async () => {
  const { doc, page, add, set, text, fonts, stream } = await rawDocument();
  const Off = add({ Type: 'OCG', Name: text('Ebene') });
  // Maps the code of A, 41, to 日. The glyph shown and the letter read differ, and the text of the
  // redacted page must still give 日, so this map has to survive the rewriting.
  const ToUnicode = stream('1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <41> <65e5> endbfchar');
  const Font = { ...fonts, Far: add({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', ToUnicode }) };
  const content = `${line('Geheim', 300)} ${line('Offen', 200)} ${line('A', 150, 'Far')} /OC /Off BDC ${line('Versteckt', 100)} EMC`;
  page(content, { Resources: { Font, Properties: { Off } } });
  set(doc.catalog, { OCProperties: { OCGs: [Off], D: { OFF: [Off] } } });
  // The box begins at 305 and the letters stand on 300, so it touches only their upper part.
  // "Versteckt" at y = 100 lies far outside it and still has to go, as its layer is switched off.
  const { bytes } = await redact(doc, ['Geheim', 'Versteckt'], [], [10, 305, 390, 320]);
  expect((await look(bytes)).text).toBe('Offen 日');
  if (hasJudge('pdftotext')) expect((await popplerText(bytes)).trim().split(/\s+/)).toEqual(['Offen', '日']);
});

test.each(['shared', 'inherited'])('the old picture leaves the file through %s resources too', async (kind) => {
  const { doc, page, add, set, picture, form } = await rawDocument();
  // One dictionary serves both pages and names both pictures. As long as the second page points to
  // it with A still inside, the bytes of "ErsterScan" would be written out again.
  const Resources = add({
    XObject: { A: picture('ErsterScan'), B: picture('ZweiterScan'), C: form(line('Briefkopf', 20)) },
  });
  for (const name of 'AB') {
    // C is drawn before the cm and so at its own size. After it the unit square of a picture fills
    // the page, which puts picture A under the mark.
    const { node } = page(`/C Do 400 0 0 400 0 0 cm /${name} Do`, { Resources });
    if (kind === 'inherited') node.delete(PDFName.Resources);
  }
  // With the entry gone from both pages, their resources come from the root of the page tree,
  // where neither page owns them.
  if (kind === 'inherited') set(doc.catalog.Pages(), { Resources });
  await redact(doc, ['ErsterScan'], ['ZweiterScan', 'Briefkopf']);
});

test('a damaged widget that names the old picture as its parent doesn’t keep it in the file', async () => {
  const { doc, page, add, picture } = await rawDocument();
  const A = picture('ErsterScan');
  page('400 0 0 400 0 0 cm /A Do', { Resources: { XObject: { A } } });
  // The parent of a widget should be a field, but here it is the picture. The widget stands on the
  // second page, away from the mark, so this reference is all that could still lead to the
  // picture.
  page('', { Annots: [add({ Subtype: 'Widget', ...UNDER, Parent: A })] });
  await redact(doc, ['ErsterScan']);
});

test.each(['shared', 'copied'])('the other half of a split double page loses the %s content too', async (kind) => {
  const { doc, page, stream } = await rawDocument();
  const add = () => stream(`${line('Geheim', 300)} ${line('Unten', 100)}`);
  const Contents = add();
  page('', { Contents, CropBox: [0, 200, 400, 400] });
  // The crop leaves the first page the upper half and the second the lower one. "Geheim" at 300
  // can't be seen here but is in the content all the same. With "copied" there is a second stream,
  // so changing the one of the marked page isn't enough.
  page('', { Contents: kind === 'shared' ? Contents : add(), CropBox: [0, 0, 400, 200] });
  const { bytes, report } = await redact(doc, ['Geheim']);
  // The second page loses content as well, but only the page with the mark is listed, counted from
  // 0.
  expect(report.pages).toEqual([0]);
  expect((await popplerText(bytes)).trim()).toBe('Unten');
});

test('notes, fields, tags, previews and stray pages that repeat the content go with it', async () => {
  const { doc, page, add, set, stream, form, text } = await rawDocument();
  const note = add({ Subtype: 'Text', ...UNDER, Contents: text('Notiztext') });
  // The popup and the reply lie in the corner, outside the mark. They go because they hang on the
  // note, by Parent and by IRT.
  const popup = add({ Subtype: 'Popup', Rect: [0, 0, 9, 9], Parent: note });
  const reply = add({ Subtype: 'Text', Rect: [0, 0, 9, 9], IRT: note, Contents: text('Antwort') });
  const field = add({ T: text('a'), FT: 'Tx', V: text('Feldwert') });
  const widget = (entries: object) => add({ Subtype: 'Widget', ...UNDER, ...entries });
  // One field with two widgets, the second of them on the other page. Its value belongs to both,
  // so covering the first takes the whole field, together with the appearance drawn on page two.
  const widgets = [widget({ Parent: field }), widget({ Parent: field, AP: { N: form(line('Aussehen', 0)) } })];
  set(field, { Kids: widgets });
  const elsewhere = widget({ T: text('b'), FT: 'Tx', V: text('AndereSeite') });
  // This page isn't in the page tree and is reached only through the P entry of a note that stays.
  // "Daneben" has to be kept without "Altseite" being carried along.
  const stray = add({ Type: 'Page', Contents: stream(line('Altseite', 300)) });
  const beside = add({ Subtype: 'Text', Rect: [0, 0, 9, 9], Contents: text('Daneben'), P: stray });
  const first = page(line('Geheim', 300), {
    Annots: [note, popup, reply, widgets[0], beside],
    Thumb: stream('Miniatur'),
  });
  page('', { Annots: [widgets[1], elsewhere] });
  const tag = add({ S: 'P', Pg: first.ref, K: 0, ActualText: text('Ersatztext') });
  // Added empty and filled below, because the outline and its bookmark point to each other and one
  // of them needs a reference first.
  const outlines = add({});
  const bookmark = add({ Title: text('Anfang'), Parent: outlines, SE: tag });
  set(outlines, { First: bookmark, Last: bookmark });
  set(doc.catalog, {
    AcroForm: { Fields: [field, elsewhere], CO: [field], XFA: stream('Formulardaten') },
    StructTreeRoot: add({ K: tag }),
    Outlines: outlines,
    Metadata: stream('<a><xmp:Thumbnails>Vorschau</xmp:Thumbnails>Verfasser</a>'),
  });
  // "Redact" is the subtype of the mark itself, so its place in this list proves that the mark
  // doesn't stay behind in the file.
  const gone = 'Geheim Notiztext Antwort Feldwert Aussehen Altseite Miniatur Ersatztext Formulardaten Vorschau Redact';
  const { report } = await redact(doc, gone.split(' '), ['AndereSeite', 'Daneben', 'Anfang', 'Verfasser']);
  // Popup and reply don't add to the number of annotations, and the field counts once in spite of
  // its two widgets.
  expect(report).toMatchObject({ annotationsRemoved: 1, fieldsRemoved: 1, stillIn: [] });
});

test('a total in which a removed field counted is named', async () => {
  const { doc, page, add, set, text } = await rawDocument();
  const amount = (name: string, bottom: number, entries = {}) =>
    add({ Subtype: 'Widget', FT: 'Tx', T: text(name), V: text('9'), Rect: [20, bottom, 100, bottom + 12], ...entries });
  const sumOf = (names: string) => ({
    AA: { C: { S: 'JavaScript', JS: text(`AFSimple_Calculate("SUM", new Array(${names}));`) } },
  });
  // Only "Fahrt" lies under the mark. "Gesamt" adds it up and has to be named; "Nacht" counts
  // "Hotel" twice, which stays, and must not turn up.
  const fields = [
    amount('Fahrt', 300),
    amount('Hotel', 200),
    amount('Gesamt', 100, sumOf('"Fahrt", "Hotel"')),
    amount('Nacht', 50, sumOf('"Hotel", "Hotel"')),
  ];
  page('', { Annots: fields });
  set(doc.catalog, { AcroForm: { Fields: fields } });
  const { report } = await redact(doc, []);
  expect(report).toMatchObject({ fieldsRemoved: 1, totals: ['Gesamt'] });
});

test('looking for remains on all pages shows how far it is, and can be given up', async () => {
  const { doc, page } = await rawDocument();
  for (const name of ['Krause', 'Offen', 'Krause']) page(line(name, 300));
  addRedactionMark(doc, 0, { rect: TOP }, { reason: '' });
  const before = await savePdf(doc);
  const shown: number[] = [];
  const { report } = await redactBytes(before, { onCheck: (progress) => shown.push(progress) });
  // Pages count from 1 here. The first is redacted and the second never held the name, which
  // leaves the third, where it can still be read.
  expect(report.readable.pageNumbers).toEqual([3]);
  expect(shown.length).toBeGreaterThan(doc.getPageCount());
  // toSorted gives a copy. Sorting in place would compare the list with itself, and the check
  // could never fail.
  expect(shown).toEqual(shown.toSorted((one, other) => one - other));
  // Giving up works by throwing from the callback: the error has to come out of redactBytes
  // unchanged, and no result is given.
  const giveUp = () => {
    throw new Error('Genug');
  };
  await expect(redactBytes(before, { onCheck: giveUp })).rejects.toThrow('Genug');
});

test("a form that can't be read stops the run", async () => {
  const { doc, page, set } = await rawDocument();
  page('');
  // Fields has to be an array, and this is a dictionary. The run must then end with an error
  // instead of handing out a file whose fields it couldn't go through.
  set(doc.catalog, { AcroForm: { Fields: { V: 'x' } } });
  await expect(redact(doc, [])).rejects.toThrow('beschädigt');
});

/** On the second page, away from every mark. */
const ASIDE = { Type: 'Annot', Rect: [20, 20, 200, 40] };

type RawDocument = Awaited<ReturnType<typeof rawDocument>>;

/** What the mark covers on the first page: nothing of it stands in the page's own text. */
const COVERED: Record<string, (raw: RawDocument) => object> = {
  'a filled field': ({ text }) => ({ Subtype: 'Widget', FT: 'Tx', T: text('a'), V: text('Erika Mustermann') }),
  'a field whose entry is stored as a name': ({ text }) => ({
    Subtype: 'Widget',
    FT: 'Tx',
    T: text('a'),
    V: 'Erika#20Mustermann',
  }),
  'a choice that is not taken': ({ text }) => ({
    Subtype: 'Widget',
    FT: 'Ch',
    T: text('a'),
    Opt: [text('Niemand'), [text('7'), text('Erika Mustermann')]],
  }),
  'a text box': ({ text }) => ({ Subtype: 'FreeText', Contents: text('Erika Mustermann') }),
  'a note': ({ text }) => ({ Subtype: 'Text', Contents: text('Erika Mustermann') }),
  'a stamp': ({ form }) => ({ Subtype: 'Stamp', AP: { N: form(line('Erika Mustermann', 0)) } }),
};

// The name stands under the mark only in a field, a note or the like, while the page text there
// says "Antrag". What has to be cleared elsewhere mostly reads "Frau Mustermann" and not "Erika
// Mustermann", so it is the single word that has to match, not the whole entry.
test.each(Object.entries(COVERED))('the words of %s go from everything that only describes', async (_, covered) => {
  const raw = await rawDocument();
  const { doc, page, add, set, stream, form, text } = raw;
  const first = page(line('Antrag', 300), { Annots: [add({ Type: 'Annot', ...UNDER, ...covered(raw) })] });
  const name = text('Frau Mustermann');
  const address = text('mailto:e.mustermann@a.b');
  const suggestion = { ...ASIDE, Subtype: 'Caret', PVBefore: name, PVOriginal: name };
  const field = add({ ...ASIDE, Subtype: 'Widget', FT: 'Tx', T: text('b'), TU: name });
  page(line('Zweite Seite', 300), {
    Annots: [add(suggestion), field, add({ ...ASIDE, Subtype: 'Link', A: { S: 'URI', URI: address } })],
    PieceInfo: { Layout: { Private: name } },
    Resources: {
      Font: raw.fonts,
      XObject: { F: form('', { 'PTEX.InfoDict': { Author: name }, PieceInfo: { Draw: { Private: name } } }) },
    },
  });
  // Here the name is the key of an appearance, with its blank written as #20, and AS on the button
  // picks that key. The word has to leave both places.
  const looks = { 'Erika#20Mustermann': form(''), Off: form('') };
  const button = { ...ASIDE, Subtype: 'Widget', FT: 'Btn', AS: 'Erika#20Mustermann', AP: { N: looks } };
  doc.getPage(1).node.addAnnot(add(button));
  const outlines = add({});
  const bookmark = add({ Title: name, Parent: outlines, Dest: [first.ref, 'Fit'] });
  set(outlines, { First: bookmark, Last: bookmark });
  const layer = add({ Type: 'OCG', Name: name });
  set(doc.catalog, {
    Outlines: outlines,
    AcroForm: { Fields: [field], XFA: stream('<a>Mustermann</a>') },
    PageLabels: { Nums: [0, { P: name }] },
    OCProperties: { OCGs: [layer], D: { Order: [[name, layer]] } },
    PARVELA_Pruefung: { Von: name, Hinweis: name, Teilnehmende: [{ Name: name }] },
    ACME_Entwurf: stream('Frau Mustermann'),
    ACME_Vorgang: { Sachbearbeitung: name, Beteiligte: [name] },
  });
  // The empty stillIn says that everything set up above was cleared and nothing is left to warn
  // about. The link is the one exception to clearing: it is taken out as a whole, since its
  // address holds the name in lower case.
  const { report } = await redact(doc, ['Mustermann'], ['Zweite Seite']);
  expect(report).toMatchObject({ stillIn: [], linksRemoved: 1, fileName: 'Akte […].pdf' });
});

test('at tight line spacing only the marked line leaves the text, and only the marked field the form', async () => {
  const { doc, page, add, set, text } = await rawDocument();
  const field = (T: string, y: number) =>
    add({ Subtype: 'Widget', FT: 'Tx', T: text(T), V: text(T), Rect: [20, y, 200, y + 16] });
  // The fields are 16 high but only 14 apart, so each overlaps its neighbour by 2 points: the
  // middle one runs from 100 to 116, the upper one starts at 114. The lines of text are just 10.5
  // apart at size 10. A mark that took whatever it touches would take the neighbours too.
  const fields = [field('Feldoben', 114), field('Feldmitte', 100), field('Feldunten', 86)];
  page(`${line('Typen', 310.5)} ${line('Mustermann', 300)} ${line('Lieferung', 289.5)}`, { Annots: fields });
  set(doc.catalog, { AcroForm: { Fields: fields } });
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits } = await searchSensitiveText({ proxy, doc }, [], ['Mustermann', 'Feldmitte']);
  await proxy.loadingTask.destroy();
  for (const { quads } of hits) addRedactionMark(doc, 0, { quads }, { reason: '' });
  const { bytes } = await redactBytes(await savePdf(doc));
  expect((await look(bytes)).text).toBe('Typen Lieferung');
  expect(await survivors(bytes, ['Feldoben', 'Feldmitte', 'Feldunten'])).toEqual(['Feldoben', 'Feldunten']);
});

test('a very large name leaves the word and the lines around it readable, and nothing of itself', async () => {
  const { doc, page } = await rawDocument();
  // The blank is narrower than the margin of a mark, as in many typefaces for headlines.
  const large = 'BT /Times 44 Tf -2 Tw 20 300 Td (Fall Mustermann) Tj 0 Tw ET';
  page(`${line('Zeile darueber', 338.5)} ${large} ${line('Zeile darunter', 289)}`);
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits } = await searchSensitiveText({ proxy, doc }, [], ['Mustermann']);
  await proxy.loadingTask.destroy();
  addRedactionMark(doc, 0, hits[0], { reason: '' });
  // The mark was given no fill of its own, so the 0 expected below is the black that is used by
  // default.
  const { text, gray } = await look((await redactBytes(await savePdf(doc))).bytes);
  expect(text).toBe('Zeile darueber Fall Zeile darunter');
  // The top of the "t", whose neighbours are lower, and the foot of the first letter.
  expect([gray(101.5, 300.5), gray(187.5, 328)]).toEqual([0, 0]);
});

test('links and destinations go that spell a covered name without umlauts or in another encoding', async () => {
  const { doc, page, add, set, text } = await rawDocument();
  const link = (uri: string) => add({ ...ASIDE, Subtype: 'Link', A: { S: 'URI', URI: text(uri) } });
  // Three spellings of Weißmüller: with ss and ue, percent-encoded as UTF-8, and percent-encoded
  // as Latin-1, where ß is the single byte DF. The last has no scheme either. "Mühle" shares only
  // the ü and has to stay.
  const gone = [
    'mailto:post@weissmueller.example',
    'https://a.example/Wei%C3%9Fm%C3%BCller',
    'b.example/Wei%DFm%FCller',
  ];
  const kept = ['https://c.example/M%C3%BChle'];
  const first = page(line('Wei\\337m\\374ller', 300), { Annots: [...gone, ...kept].map(link) });
  // The name of the destination is written as plain UTF-8 bytes, without a mark at the start that
  // would tell the encoding.
  const inUtf8 = PDFHexString.of(toHex(new TextEncoder().encode('Weißmüller')));
  set(doc.catalog, { Names: { Dests: { Names: [inUtf8, [first.ref, 'Fit']] } } });
  const { report } = await redact(doc, [...gone, 'Weißmüller'], kept);
  expect(report).toMatchObject({ linksRemoved: 3, stillIn: [] });
});

test('a covered name is reported where letters are written as numbers', async () => {
  const { doc, page, add, set, text, stream } = await rawDocument();
  // The three places write the same two letters as named entities, as decimal and hexadecimal
  // references and as script escapes. A search for the plain word would miss them, and the report
  // would wrongly be empty.
  const note = add({ ...ASIDE, Subtype: 'Text', RC: text('<p>Wei&szlig;m&uuml;ller</p>') });
  page(line('Wei\\337m\\374ller', 300), { Annots: [note] });
  set(doc.catalog, {
    Metadata: stream('<dc:creator>Wei&#223;m&#xFC;ller</dc:creator>', { Type: 'Metadata', Subtype: 'XML' }),
    OpenAction: { S: 'JavaScript', JS: stream('app.alert("Wei\\u00dfm\\xfcller")') },
  });
  const { report } = await redact(doc, []);
  // These places are only reported and not changed. Sorting makes the check independent of the
  // order in which they are looked through.
  expect(report.stillIn.toSorted()).toEqual(['Kommentaren', 'Metadaten', 'Skripten']);
});

test('a name that is broken over two pages is found on both, whatever stands between', async () => {
  const { doc, page } = await rawDocument();
  const footer = `${line('Musterbank eG', 24)} BT /Helv 7 Tf 200 24 Td (Seite) Tj ET`;
  // "Anna" ends five lines on this page, but only the lowest, at 60, is the last one before the
  // footer. The other four are there to be passed over when the name goes on overleaf.
  page(
    `${footer} ${[72, 84, 96, 200].map((y) => line('gegen Anna', y)).join(' ')} ${line('als Halterin und Anna', 60)}`,
  );
  // Before the name goes on there are the footer of the page before and the reference at the head
  // of this one. The second name breaks off with a hyphen and is spelt with oe, while the term has
  // ö.
  page(`${footer} ${line('Az. 12 O 34/25', 370)} ${line('Berger, Ulm, und Meta Schoen-', 330)}`);
  page(`${footer} ${line('feld als Zeugin.', 330)} ${line('Berger', 318)}`);
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits, missingTerms } = await searchSensitiveText(
    { proxy, doc },
    [],
    ['Anna Berger', 'Meta Schönfeld', 'Berger', 'Bergen'],
  );
  // Only a term without a single hit is named here. "Bergen" differs from "Berger" in its last
  // letter and must not be found by likeness.
  expect(missingTerms).toEqual(['Bergen']);
  await proxy.loadingTask.destroy();
  // Each row gives the page and the upper edge of the quads, 9 above the baseline: 60 becomes 69
  // and 330 becomes 339. The two rows for page 2 are "Berger" and "Meta Schoen-". "Berger" fits
  // two of the terms there and yet is listed once.
  expect(hits.map(({ pageNumber, quads }) => [pageNumber, ...quads.map((quad) => Math.round(quad[1]))])).toEqual([
    [1, 69],
    [2, 339],
    [2, 339],
    [3, 339],
    [3, 327],
  ]);
});

test('a name and a number are found however wide their letters are set', async () => {
  const { doc, page } = await rawDocument();
  // The dots of the last one are drawn by themselves, and the letter below them after a step back.
  const withDots = '8 Tc 0 -30 Td [(Weit M) 0 (\\250) 1333 (uller steht da)] TJ';
  // The letter spacing is as large as the type itself, 8 points. For the ü, 1333 thousandths of
  // size 8 step back 10.66 points: the 8 of spacing and the width of the dots, so that the u lands
  // right below them.
  page(`8 Tc BT /Helv 8 Tf 20 300 Td (an Willi Muster) Tj 0 -30 Td (DE89 3704 0044 0532 0130 00) Tj ${withDots} ET`);
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits } = await searchSensitiveText({ proxy, doc }, ['iban'], ['Willi Muster', 'Müller']);
  await proxy.loadingTask.destroy();
  expect(hits).toMatchObject([{ masked: 'Wi••••••••er' }, { masked: 'DE••••••••00' }, { label: 'Begriff' }]);
});

test.each([
  // Gaps of this width are items of their own, and the last letter is one with the text behind it.
  ['(Frau ) Tj 8 Tc (Anna) Tj 4 Tw ( ) Tj (Musterman) Tj 0 Tc (n, Klägerin) Tj', ['••••', 'Mu••••••nn']],
  ['(\\() Tj 4 Tc (Anna) Tj 4 Tw ( ) Tj (Musterman) Tj 0 Tc (n\\), Klägerin) Tj', ['••••', 'Mu••••••nn']],
])('letters set wide are one word with what follows close by: %s', async (shown, expected) => {
  const { doc, page } = await rawDocument();
  page(`BT /Times 11 Tf 20 300 Td ${shown} ET`);
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits } = await searchSensitiveText({ proxy, doc }, [], ['Anna', 'Mustermann']);
  await proxy.loadingTask.destroy();
  // The end of the mask shows whether the last letter was caught. It is drawn in one piece with
  // the text behind it, and without it the mask would end in "an" instead of "nn".
  expect(hits.map(({ masked }) => masked)).toEqual(expected);
});

test.each<[place: string, put: (raw: RawDocument) => unknown]>([
  ['Kommentaren', ({ add, text }) => add({ ...ASIDE, Subtype: 'Text', Contents: text('Mustermann anrufen') })],
  ['Kommentaren', ({ add, form }) => add({ ...ASIDE, Subtype: 'Stamp', AP: { N: form(line('Mustermann', 0)) } })],
  ['Formularfeldern', ({ add, text }) => add({ ...ASIDE, Subtype: 'Widget', FT: 'Tx', DV: text('Mustermann') })],
  ['Formularfeldern', ({ add }) => add({ ...ASIDE, Subtype: 'Widget', FT: 'Tx', V: 'Erika#20Mustermann' })],
  ['Formularfeldern', ({ add, text }) => add({ ...ASIDE, Subtype: 'Widget', MK: { CA: text('An Mustermann') } })],
  [
    'Skripten',
    ({ doc, set, text }) => set(doc.catalog, { OpenAction: { S: 'JavaScript', JS: text('n="Mustermann"') } }),
  ],
  [
    'ausgeblendeten oder abgeschnittenen Teilen der Seiten',
    ({ doc, set, stream, fonts }) => {
      // The text starts at x = 300, and the crop ends at 200. It is never seen on the page, but
      // anyone who takes the crop away can read it.
      const Contents = stream('BT /Helv 9 Tf 300 9 Td (Mustermann) Tj ET');
      set(doc.getPage(1).node, { CropBox: [0, 0, 200, 400], Contents, Resources: { Font: fonts } });
    },
  ],
  ['Namen von Anlagen', ({ doc }) => attachFile(doc, 'Mustermann.txt', new Uint8Array(1))],
  ['Metadaten', ({ doc }) => doc.setAuthor('Erika Mustermann')],
  [
    'Metadaten',
    ({ doc, set, stream }) =>
      set(doc.getPage(1).node, { Metadata: stream('<dc:creator>Mustermann</dc:creator>', { Type: 'Metadata' }) }),
  ],
  [
    'Metadaten',
    ({ doc, set, picture }) => {
      // A JPEG with a comment segment. Its length, 0x0c, counts the two bytes of the length itself
      // and the ten letters of the name.
      const jpeg = encodeLatin1('\xff\xd8\xff\xfe\x00\x0cMustermann\xff\xdaBild');
      set(doc.getPage(1).node, { Resources: { XObject: { P: picture(jpeg, { Filter: 'DCTDecode' }) } } });
    },
  ],
])('a field’s words that stay in %s are reported (%#)', async (place, put) => {
  const raw = await rawDocument();
  const { doc, page, add, text } = raw;
  // The covered field is the only source of the secret words, as both pages have no text. Both
  // pages have to exist before put runs, because several cases reach for the second one.
  page('', { Annots: [add({ Type: 'Annot', Subtype: 'Widget', FT: 'Tx', V: text('Erika Mustermann'), ...UNDER })] });
  page('');
  const annot = put(raw);
  // A reference that comes back is taken for an annotation and hung on the second page. The other
  // cases have already changed the document themselves.
  if (annot instanceof PDFRef) doc.getPage(1).node.addAnnot(annot);
  const { report } = await redact(doc, [], ['Mustermann']);
  expect(report.stillIn).toEqual([place]);
});

// The first three say the name in their text, one with its extension in capitals and one in its
// file name as well. In the fourth it is only the name of an element and its namespace, in the
// fifth it stands between two runs of 80 characters without a gap, as in encoded data. Neither of
// these may be reported.
test.each([
  ['rechnung.xml', '<?xml version="1.0"?><a:Name>Erika Mustermann</a:Name>', ['Anlagen']],
  ['Liste.CSV', 'Nr;Name\n1;<Mustermann@post.example>', ['Anlagen']],
  ['Mustermann.txt', 'Erika Mustermann', ['Anlagen', 'deren Namen']],
  ['rechnung.xml', '<Mustermann xmlns="urn:Mustermann">Erika</Mustermann>', []],
  ['rechnung.xml', `<Pdf>${'A1b/'.repeat(20)}Mustermann${'A1b/'.repeat(20)}</Pdf>`, []],
])('redacted words are reported where an attached text file says them (%#)', async (name, content, places) => {
  const { doc, page } = await rawDocument();
  page(line('Mustermann', 300));
  attachFile(doc, name, new TextEncoder().encode(content));
  const { report } = await redact(doc, [], ['Mustermann']);
  expect(report.stillIn).toEqual(places);
});

test('bookmarks and the log lose the redacted words; comments and attachments are reported', async () => {
  const { doc, page, add, set, text } = await rawDocument();
  const first = page(line('Akte Mustermann Berlin', 300));
  page(line('Akte', 300), { Annots: [add({ Subtype: 'Text', Rect: [0, 0, 9, 9], Contents: text('Aus Berlin?') })] });
  const outlines = add({});
  // The title has the name in the genitive and still has to lose it. The destination is a name
  // that is also a key in the name tree, so both have to change alike. The check below on the
  // target, which has to be a page, shows that the bookmark still finds its way.
  const bookmark = add({ Title: text('Akte Mustermanns'), Parent: outlines, Dest: text('Akte%20Mustermann') });
  set(outlines, { First: bookmark, Last: bookmark });
  set(doc.catalog, {
    Outlines: outlines,
    Names: { Dests: { Names: [text('Akte%20Mustermann'), [first.ref, 'Fit']] } },
  });
  attachFile(doc, 'a.txt', new Uint8Array(1));
  const { bytes, report } = await redact(doc, ['Mustermann'], [], TOP, { reason: 'Name Mustermann' });
  expect(readOutline(await loadPdf(bytes))).toMatchObject([{ title: 'Akte […]', target: { kind: 'page' } }]);
  expect(describeRemains(report)).toMatch(/noch in Kommentaren\. Die Anlagen/);

  // Sixty more marks of two places each make the log run to a third page. With the one real mark
  // they add up to the 121 looked for below. Their empty reasons have to appear as "Ohne Angabe".
  const marks = [...report.marks, ...Array.from({ length: 60 }, () => ({ pageIndex: 1, reason: '', count: 2 }))];
  const facts = {
    date: new Date(),
    pageCount: 2,
    hashBefore: 'aa',
    hashAfter: 'bb',
    metadataRemoved: false,
  };
  // Line breaks in the log depend on its layout, so they are turned into blanks before whole
  // phrases are looked for.
  const log = (await popplerText(await writeRedactionLog({ ...facts, report: { ...report, marks } }))).replace(
    /\s+/g,
    ' ',
  );
  for (const part of ['Akte […].pdf', 'Name […]', 'Ohne Angabe', '121', 'Nach der Schwärzung: bb', 'Seite 3 von 3'])
    expect(log).toContain(part);
});

test('what every link is described with by the program is no secret of the one that goes', async () => {
  const { doc, page, text } = await rawDocument();
  const link = (bottom: number, address: string) => {
    const annot = doc.context.obj({
      Type: 'Annot',
      Subtype: 'Link',
      Rect: [20, bottom, 100, bottom + 12],
      ...(address ? { A: { S: 'URI', URI: text(address) } } : { Dest: [0, 'Fit'] }),
    });
    // Set last, because the description is made from the address or destination that the link
    // already has.
    annot.set(PDFName.of('Contents'), text(describeLink(annot)));
    return annot;
  };
  const addresses = ['https://krause.example/termin', 'https://amt.example/stadt'];
  // The two links at 298 reach up to 310 and lie under the mark, one with an address and one
  // within the document. The other two are described in the same words, "Link zu" and the text for
  // a place in the document, and those words must not count as secrets.
  page(line('Termin', 300), {
    Annots: [link(298, addresses[0]), link(298, ''), link(100, addresses[1]), link(80, '')],
  });
  const { bytes, report } = await redact(doc, [addresses[0]], [`Link zu ${addresses[1]}`, describeLink(link(0, ''))]);
  // Links under the mark aren't counted here. The number stands for links elsewhere that went
  // because of their words, and there are none.
  expect(report.linksRemoved).toBe(0);
  expect(listLinks(await loadPdf(bytes))).toHaveLength(2);
});

test('an ended signature goes when it or its certificate names what was redacted, and its stamp stays', async () => {
  const { doc, page, add, set, text, form } = await rawDocument();
  page(line('Zeugin Müllerin', 300));
  page(line('Akte', 200));
  // Without a stamp the signature has an empty area and can't be seen. All of them are on the
  // second page, so none is covered by the mark and only what they say can decide.
  const signature = (value: object, stamp?: string) =>
    add({
      Subtype: 'Widget',
      FT: 'Sig',
      T: text(`Feld${stamp}`),
      V: add({ Type: 'Sig', ByteRange: [0, 0, 0, 0], ...value }),
      Rect: stamp ? [20, 100, 200, 120] : [0, 0, 0, 0],
      AP: { N: form(stamp ? line(stamp, 2) : '', { BBox: [0, 0, 180, 20] }) },
    });
  // A certificate of an older kind, with one letter in two bytes.
  const name = [...'Müllerin'].flatMap((letter) => [0, letter.charCodeAt(0)]);
  // The bytes are nested: 0x1e opens a text of 16 bytes, the eight letters at two bytes each, and
  // 0x30 a sequence of 18, which is that text and its two leading bytes. The zeros at the end are
  // padding that doesn't belong to it.
  const inCertificate = PDFHexString.of(toHex(new Uint8Array([0x30, 18, 0x1e, 16, ...name, 0, 0, 0])));
  const fields = [
    signature({ Contents: inCertificate }),
    signature({ Name: text('M\xfcllerin') }, 'Gesehen'),
    signature({ Name: text('Karl Stein') }, 'Geprueft'),
  ];
  set(doc.getPage(1).node, { Annots: fields });
  // get gives the reference and not the object behind it, so Perms points to the very signature
  // that has to go and could keep it in the file.
  const certifying = doc.context.lookup(fields[0], PDFDict).get(PDFName.of('V'));
  set(doc.catalog, { AcroForm: { Fields: fields, SigFlags: 3 }, Perms: { DocMDP: certifying } });
  // The second entry is the name in two-byte letters, written as hexadecimal digits, for the
  // certificate. "Gesehen" is the stamp of a removed signature and stays; the signature of Karl
  // Stein isn't touched at all.
  const { report } = await redact(doc, ['M\xfcllerin', toHex(new Uint8Array(name))], ['Gesehen', 'Geprueft', 'Stein']);
  expect(report).toMatchObject({ signaturesRemoved: 2, stillIn: [] });
});

test('what every signature says is no secret of the one that goes', async () => {
  const { doc, page, add, set, text, form } = await rawDocument();
  const signature = (signer: string, bottom: number) =>
    add({
      Subtype: 'Widget',
      FT: 'Sig',
      T: text(`Feld${bottom}`),
      Rect: [20, bottom, 200, bottom + 20],
      AP: { N: form(`${line('Digital signiert von', 15)} ${line(signer, 2)}`, { BBox: [0, 0, 180, 20] }) },
    });
  // The first widget, from 295 to 315, is covered; the second isn't. Both say "Digital signiert
  // von", so if those words were taken as secret, the second would turn up in stillIn or among the
  // readable words.
  const widgets = [signature('Anna Wolf', 295), signature('Karl Stein', 100)];
  page(line('Vollmacht', 200), { Annots: widgets });
  set(doc.catalog, { AcroForm: { Fields: widgets } });
  const { report } = await redact(doc, ['Wolf'], ['Stein']);
  expect(report).toMatchObject({ fieldsRemoved: 1, stillIn: [], readable: { masked: [] } });
});

test('words go from what other pages only describe; the base of links and print profiles are reported', async () => {
  const { doc, page, set, text, form } = await rawDocument();
  page(line('Mustermann Berlin Bonn', 300));
  // What is drawn is "Akte", while ActualText gives other words to whoever copies or listens. The
  // name can therefore leave the description without changing the look of the page.
  const described = (words: string) => `/Span <</ActualText (${words})>> BDC ${line('Akte', 300)} EMC`;
  page(`${described('Herr Mustermann')} /F Do`, {
    Resources: { XObject: { F: form(`/Figure <</Alt (Bild Mustermanns)/MCID 3>> BDC ${line('Hut', 200)} EMC`) } },
  });
  set(doc.catalog, {
    URI: { Base: text('https://berlin.example/') },
    OutputIntents: [{ S: 'GTS_PDFX', Info: text('Druckerei Bonn') }],
  });
  // Only the name may go from the descriptions: "Herr" and "Bild" stay, and so does MCID, which
  // directly follows the changed text and ties the content to its tag.
  const { bytes, report } = await redact(doc, ['Mustermann'], ['Herr', 'Bild', 'Hut', 'MCID']);
  // "Berlin" in the base address and "Bonn" in the print profile were on the covered line too.
  // They are reported and left as they are.
  expect(report.stillIn.sort()).toEqual(['Druckprofilen', 'Links']);
  expect(await popplerText(bytes)).toContain('Hut');
});

test('inks, resources and tags lose a redacted word from their names; typefaces are reported', async () => {
  const { doc, page, add, stream, fonts } = await rawDocument();
  page(line('Krautwurst Black', 300));
  const tint = { FunctionType: 2, Domain: [0, 1], C0: [0, 0, 0, 0], C1: [0, 1, 1, 0], N: 1 };
  // The first ink has the word both as its key in the resources and as its own name. "Black" is
  // covered on page one as well but has to stay, being the name of a process colour.
  const spaces = {
    'Krautwurst#20Rot': ['Separation', 'Krautwurst#20Rot', 'DeviceCMYK', tint],
    Name1: ['Separation', 'Black', 'DeviceCMYK', tint],
  };
  const font = add({ Type: 'Font', Subtype: 'Type1', BaseFont: 'KrautwurstSans', Encoding: 'WinAnsiEncoding' });
  const resources = { ColorSpace: spaces, Font: { ...fonts, FKrautwurst: font } };
  const box = '/Krautwurst#20Rot cs 1 scn 0 0 400 250 re f';
  // The form carries the same resources as the page and uses the ink in a stream of its own, so
  // the new name has to arrive in both streams.
  const stamp = stream(box, { Subtype: 'Form', Name: 'Krautwurst', BBox: [0, 0, 400, 100], Resources: resources });
  page(`/Absatz#20Krautwurst <</MCID 0>> BDC q 1 0 0 1 0 250 cm /Krautwurst Do Q ${box} EMC`, {
    Resources: { ...resources, XObject: { Krautwurst: stamp } },
  });
  // The blank after "/Krautwurst" keeps the check to the full name, as the ink begins with the
  // same letters. The typeface keeps its name and is therefore reported.
  const { bytes, report } = await redact(
    doc,
    ['Krautwurst#20Rot', 'Absatz#20Krautwurst', '/Krautwurst ', 'FKrautwurst'],
    ['KrautwurstSans', '/Separation /Black'],
  );
  expect(report.stillIn).toEqual(['Namen von Schriften']);
  const proxy = await openRenderDocument(bytes);
  // Row 100 is y = 300, inside the stamp that was moved up to 250, and row 300 is y = 100, inside
  // the box of the page. Both are painted in an ink of magenta and yellow, so green is low. If a
  // name no longer matched its resource, nothing would be painted and green would be 255.
  const colors = await withPageCanvas(await proxy.getPage(2), { scale: 1, rotation: 0 }, ({ context }) =>
    [100, 300].map((y) => context.getImageData(200, y, 1, 1).data[1]),
  );
  await proxy.loadingTask.destroy();
  expect(Math.max(...colors)).toBeLessThan(100);
});

test('an archived document no longer says that it follows the standard', async () => {
  const { doc, page } = await rawDocument();
  page(line('Geheim', 300));
  const packet = readXmpPacket(doc);
  setPdfAClaim(packet, 2);
  setXmpProperty(packet, 'dc:creator', 'Verfasserin', 'Seq');
  writeXmpPacket(doc, packet);
  const { report } = await redact(doc, ['pdfaid:part'], ['Verfasserin']);
  // The claim itself is gone from the metadata, so the report is what still tells that there was
  // one.
  expect(report.hadClaims).toBe(true);
});

test('a file made of a redacted document isn’t titled after its name, which may hold the redacted words', async () => {
  const { doc, page } = await rawDocument();
  page(line('Wolf', 300));
  page(line('Akte', 300));
  expect(await titleFromName(doc, 'Befund Wolf')).toBe('Befund Wolf');
  const { bytes } = await redact(doc, ['Wolf']);
  // Only the saved bytes are passed on, so that the document was redacted has to be seen from the
  // file itself. Before the redaction the same name was accepted as a title.
  expect(await titleFromName(await loadPdf(bytes), 'Befund Wolf')).toBe('Geschwärztes Dokument');
});

test('on a turned, cropped page the fill lies on its area and its text stands upright', async () => {
  const { doc, page } = await rawDocument();
  page(line('Geheim', 300), { Rotate: 90, CropBox: [0, 100, 400, 400] });
  const { bytes } = await redact(doc, ['Geheim'], [], [10, 200, 100, 320], {
    fill: [0.55, 0.57, 0.6],
    overlay: '§ 5 u\u0308\u{1f600}',
  });
  const { items, gray } = await look(bytes);
  // Two places 3 points inside opposite corners of the mark have the fill, 0.55 × 255 = 140, and
  // one 5 points to the right of it is still white.
  expect([gray(13, 203), gray(97, 317), gray(105, 317)]).toEqual([140, 140, 255]);
  // The text runs upwards in page coordinates, and a page that is shown turned by 90 degrees makes
  // it level.
  expect(items.map(({ str, transform: [a, b] }) => [str, Math.sign(a), Math.sign(b)])).toEqual([['§ 5 ü', 0, 1]]);
});

test('an own expression is checked first, and pages without text, with recognised or misspelt text are named', async () => {
  const { doc, page, add, stream, fonts } = await rawDocument();
  page(line('Az. 12/34', 300) + line('DE89 3704 0044 0532 0130 01', 200));
  page('');
  const Scan = stream('', { Subtype: 'Image', Width: 1600, Height: 2400 });
  const Resources = { Font: fonts, XObject: { Scan } };
  // A page number over a scan that fills the page doesn't count as text, so this page is listed
  // with the empty one. The next page has its text in rendering mode 3, unseen above the picture,
  // and counts as recognised.
  page(`/Scan Do ${line('Seite 3', 20)}`, { Resources });
  page(`/Scan Do 3 Tr ${line('Schoenfe1d', 20)}`, { Resources });
  // \225 is a bullet where ß belongs, so the word is misspelt. The page after it has real ß and Ä
  // and must not be listed.
  page(line('Gro\\225mann', 300));
  page(line('Gro\\337mann, \\304nne', 300));
  // Maps A to E to the characters 1 to 5, which are control characters. The page looks fine, but
  // no search can find a word on it. The two fonts below do the same with U+FFFD and with
  // ornaments instead of letters.
  const ToUnicode = stream(
    '1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfrange <41> <45> <01> endbfrange',
  );
  const Numbered = add({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', ToUnicode });
  page(line('ABCDE', 300, 'Numbered'), { Resources: { Font: { Numbered } } });
  const unknown = stream('1 begincodespacerange <00> <ff> endcodespacerange 1 beginbfchar <41> <fffd> endbfchar');
  const Nameless = add({ Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica', ToUnicode: unknown });
  page(line('AAAA', 300, 'Nameless'), { Resources: { Font: { Nameless } } });
  const Ornaments = add({ Type: 'Font', Subtype: 'Type1', BaseFont: 'ZapfDingbats' });
  page(line('abc', 300, 'Ornaments'), { Resources: { Font: { Ornaments } } });
  const proxy = await openRenderDocument(await savePdf(doc));
  await expect(searchSensitiveText({ proxy, doc }, [], [], '(')).rejects.toThrow('Der eigene Ausdruck ist ungültig: ');
  // The expression also fits the empty string, at every place in the text. Only the one real match
  // may become a hit.
  const found = await searchSensitiveText({ proxy, doc }, [], [], '(az\\. \\d+/\\d+)?');
  expect(found).toMatchObject({
    hits: [{ key: '1:0', label: 'Eigener Ausdruck' }],
    pagesWithoutText: [2, 3],
    recognisedPages: [4],
    misspeltPages: [5, 7, 8, 9],
  });
  // The last digits are 01 where the valid number in the other tests has 00, so the check sum
  // fails. It is no hit but is named as mistyped, as somebody may still want to cover it.
  expect(await searchSensitiveText({ proxy, doc }, ['iban'], [])).toMatchObject({
    hits: [],
    mistyped: [{ pageNumber: 1, masked: 'DE••••••••01' }],
  });
  await proxy.loadingTask.destroy();
});

test('what was typed into fields and text boxes is found, and leaves with its mark', async () => {
  const { doc, page, add, set, text } = await rawDocument();
  const field = { Type: 'Annot', Subtype: 'Widget', FT: 'Tx', T: text('Name'), V: text('Max Mustermann'), ...UNDER };
  const box = { Type: 'Annot', Subtype: 'FreeText', Contents: text('z. Hd. Mustermann'), Rect: [20, 20, 200, 40] };
  const town = { ...field, T: text('Ort'), V: text('Berlin'), Rect: [20, 100, 200, 120] };
  // The value is only "7", and the name stands in the label that people see for it. The search has
  // to look at the label.
  const choice = { FT: 'Ch', Opt: [[text('7'), text('Amt Mustermann')]], V: text('7'), T: text('Amt') };
  const refs = [add(field), add(box), add(town), add({ ...field, ...choice, Rect: [20, 60, 200, 80] })];
  // The widget has neither a value nor a parent entry. Only the Kids of the field above lead to
  // it, so its text has to be found from that side.
  const unaware = add({ Type: 'Annot', Subtype: 'Widget', Rect: [20, 140, 200, 160] });
  const above = add({ FT: 'Tx', T: text('Frau'), V: text('Erika Mustermann'), Kids: [unaware] });
  const withoutPlace = add({ Type: 'Annot', Subtype: 'Link' });
  page(line('Antrag', 300), { Annots: [...refs, withoutPlace, unaware] });
  set(doc.catalog, { AcroForm: { Fields: [refs[0], refs[2], refs[3], above] } });
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits } = await searchSensitiveText({ proxy, doc }, [], ['Mustermann']);
  await proxy.loadingTask.destroy();
  // The field, the text box, the choice and the widget without a parent. The link without a Rect
  // gives no hit and must not stop the search.
  expect(hits).toHaveLength(4);
  for (const { quads } of hits) addRedactionMark(doc, 0, { quads }, { reason: '' });
  const { bytes } = await redactBytes(await savePdf(doc));
  expect(await survivors(bytes, ['Mustermann', 'Berlin'])).toEqual(['Berlin']);
});

test('the search finds words however they are set, and in whatever people see beside the page’s own text', async () => {
  const { doc, page, add, text, form } = await rawDocument();
  // Wide and narrow spacing, blanks between letters, a soft hyphen, a break at the end of a line.
  // The last entry moves the start of the line by 15 with each of its 22 characters, so it has to
  // stay last: a line after it would begin 330 points further right.
  const lines = [
    '3 Tc (Erika Mustermann wohnt) Tj',
    '0 Tc (1 M u s t e r m a n n) Tj',
    '(Frau Muster\xadmann) Tj',
    '(Frau Muster-) Tj T* (mann) Tj',
    '(Mustermanns Haus) Tj',
    '-2.4 Tc (Ort Mustermann Haus) Tj 0 Tc',
    '(E R I K A M U S T E R M A N N) Tj',
    '(I B A N  D E 8 9  3 7 0 4  0 0 4 4  0 5 3 2  0 1 3 0  0 0) Tj',
    [...'DE89370400440532013000'].map((character) => `(${character}) Tj 15 0 Td`).join(' '),
  ];
  // The name sits in a form within a form, in a string drawn in two pieces, in the caption of a
  // button, in a choice that isn't taken, and in a hidden field without an area.
  const annots: object[] = [
    {
      Subtype: 'Stamp',
      AP: { N: form('/Inner Do', { Resources: { XObject: { Inner: form(line('Mustermann', 0)) } } }) },
    },
    { Subtype: 'Widget', FT: 'Sig', AP: { N: form('BT /Helv 9 Tf [(Muster)] TJ (mann) Tj ET') } },
    { Subtype: 'Widget', FT: 'Btn', MK: { CA: text('Frau Mustermann') } },
    { Subtype: 'Widget', FT: 'Ch', V: text('Niemand'), Opt: [text('Niemand'), text('Mustermann')] },
    { Subtype: 'Widget', FT: 'Tx', V: text('Mustermann'), F: 2, Rect: [0, 0, 0, 0] },
  ];
  const Annots = annots.map((annot, index) =>
    add({ Type: 'Annot', Rect: [20, 20 * index, 90, 20 * index + 9], ...annot }),
  );
  page(`BT /Helv 12 Tf 20 TL 20 380 Td ${lines.join(' T* ')} ET`, { Annots });
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits } = await searchSensitiveText({ proxy, doc }, ['iban'], ['Mustermann']);
  await proxy.loadingTask.destroy();
  // Eight of the nine lines, and all five annotations. "Mustermanns Haus" is no hit, because the
  // term has to be a whole word; it is still among the words read at the end.
  expect(hits).toHaveLength(8 + 5);
  for (const { quads } of hits) addRedactionMark(doc, 0, { quads }, { reason: '' });
  const { bytes } = await redactBytes(await savePdf(doc));
  // "Niemand" was the value chosen in the list whose other entry held the name. The field goes as
  // a whole, and so does that value.
  expect(await survivors(bytes, ['Mustermann', 'Niemand'])).toEqual([]);
  const words = hasJudge('pdftotext') && (await popplerText(bytes)).split(/\s+/).filter((word) => word.length > 3);
  if (words) expect(words.sort()).toEqual(['ERIKA', 'Erika', 'Frau', 'Frau', 'Haus', 'IBAN', 'Mustermanns', 'wohnt']);
});

test('the gaps between letters that are set one by one don’t hide a word', () => {
  const font = { transform: [12, 0, 0, 12, 0, 0], height: 12, fontName: '' };
  const item = (str: string, width: number) => ({ ...font, str, width });
  const items = [
    item('1', 6),
    item(' ', 0.3),
    item('Ge', 14),
    item(' ', 0.3),
    item('heim', 24),
    item(' ', 3),
    item('ist', 9),
  ];
  // The same gap of 0.3 is treated in two ways: between "Ge" and "heim" it goes, between the digit
  // and a letter it stays. The gap of 3 before "ist" is a real blank at size 12.
  expect(
    withoutGaps(items)
      .map(({ str }) => str)
      .join(''),
  ).toBe('1 Geheim ist');
});

test('a name in two cells of a scanned table is found, though the columns were read one after the other', async () => {
  const doc = await loadPdf(await scannedPdf([{ lines: ['Vorname Name', 'Max Mustermann', 'Anna Feldmitte'] }]));
  // Rows are 27 apart, and the words of both columns share their baselines: 140, 113 and 86. The
  // cells of a row are 40 apart, from 100 to 140.
  const column = (x0: number, ...texts: string[]) =>
    texts.map((text, row) => {
      const baseline = 140 - 27 * row;
      const place = { x0, x1: x0 + 60, baseline, size: 18, rect: [x0, baseline, x0 + 60, baseline + 14] as Rect };
      return { text, confidence: 90, ...place };
    });
  // The words are handed over column by column, so "Anna" and "Name" stand between "Max" and
  // "Mustermann". Read in this order, the name would never be found.
  const words = [...column(40, 'Vorname', 'Max', 'Anna'), ...column(140, 'Name', 'Mustermann', 'Feldmitte')];
  await addOcrTextLayers(doc, [{ page: 1, turn: 0, words, confidence: 90, isIllegible: false }]);
  const proxy = await openRenderDocument(await savePdf(doc));
  const { hits, recognisedPages } = await searchSensitiveText({ proxy, doc }, [], ['Max Mustermann', 'Anna Feldmitte']);
  await proxy.loadingTask.destroy();
  expect(recognisedPages).toEqual([1]);
  // Each hit has one quad per cell, so the gap between the columns isn't part of the mark.
  expect(hits.map(({ quads }) => quads.length)).toEqual([2, 2]);

  // Whoever searches again to make sure has to hear of misread names again.
  addRedactionMark(doc, 0, hits[0], { reason: '' });
  const { bytes } = await redactBytes(await savePdf(doc));
  const redacted = { proxy: await openRenderDocument(bytes), doc: await loadPdf(bytes) };
  const again = await searchSensitiveText(redacted, [], ['Max Mustermann']);
  await redacted.proxy.loadingTask.destroy();
  expect(again).toMatchObject({ hits: [], recognisedPages: [1] });
});
