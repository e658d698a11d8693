/*
 * Builds small documents with one or more things that PDF/A forbids, converts them, and checks
 * what the copy claims, looks like and still contains. Most tests go through `converted`, which
 * saves and reloads the document on both sides of the conversion, so what is checked is the
 * written file and not objects in memory. An empty list of failed checks and a claim such as
 * PDF/A-2b stand for success; an empty list of claims is the expected result where something can't
 * be mended. Poppler, qpdf, xmllint and pdfdetach judge the bytes from outside, so a mistake
 * shared by the conversion and its own checks can still show.
 */
import { type PDFDocument, PDFHexString, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import {
  expectQpdfAccepts,
  fontsNotEmbedded,
  popplerPicture,
  popplerText,
} from '../../../scripts/judges/pdf-judges.ts';
import { decodeLatin1, fromBase64 } from '../../formats/bytes.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { attachFile, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { readXmpText, replaceXmp } from '../../pdf/catalog-metadata.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { XMP_NAMESPACES } from '../../pdf/metadata/xmp-tree.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { dictAt, dictOf, dictsAt, entryAt, itemsOf, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { someDict } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { pageResources, tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { readConformanceClaims } from '../conformance-claims.ts';
import { documentWith, drawnFont, helvetica, printerProfileBytes, spotSpace } from '../print/print-fixture.ts';
import { assessPdfA, makePdfA, type PdfaPart } from './make-pdfa.ts';
import { precheckObjects, precheckPdfA } from './rules/precheck.ts';

/**
 * Works on a reloaded copy, so the document passed in stays as it was. A document with blockers
 * fails here already, which is why the tests of refusals call assessPdfA themselves. Gives the ids
 * of the failed checks, not their details.
 */
async function converted(doc: PDFDocument, part: PdfaPart = 2) {
  const source = await loadPdf(await savePdf(doc));
  expect(assessPdfA(source).blockers).toEqual([]);
  const notes = await makePdfA(source, part);
  // makePdfA changes its document in place. Saving and loading once more shows whether the changes
  // survive being written.
  const bytes = await savePdf(source);
  const result = await loadPdf(bytes);
  const failed = (await precheckPdfA(bytes, result)).checks.flatMap(({ id, ok }) => (ok ? [] : [id]));
  return { notes, bytes, result, failed, claims: readConformanceClaims(result) };
}

/**
 * Enough for short texts in Latin letters. A value like "Łukasz" goes through pdfText instead,
 * because its first letter is outside the one-byte encoding.
 */
const text = PDFString.of;

test('a form with everything forbidden becomes a file that passes, and shows what it showed', async () => {
  const doc = await documentWith('BT /F 9 Tf 5 90 Td (Antrag) Tj ET', ({ object, form, image }) => {
    // F is a set of flags: 4 lets the annotation print, 2 hides it. Entries given later override
    // these defaults, as "hidden" does with F and "name" with Rect.
    const widget = (FT: string, T: string, entries: object) =>
      object({ Subtype: 'Widget', FT, T: text(T), F: 4, Rect: [5, 5, 95, 25], DA: text('/Helv 9 Tf 0 g'), ...entries });
    // In ZapfDingbats the code of the digit 4 draws a tick, which is why the extracted text
    // further down has ✔ and no 4.
    const tick = form('BT /Z 9 Tf (4) Tj ET', { Resources: { Font: { Z: helvetica('ZapfDingbats') } } });
    // One field for each way to treat a widget: "name" has a value but no drawing, "hidden" must
    // stay out of sight, "tick" has a drawing in a font that isn't embedded, "reset" (65536 marks
    // a push button) carries an action, and "signed" holds a signature.
    const Fields = [
      widget('Tx', 'name', { V: pdfText('Łukasz'), Rect: [5, 40, 95, 60] }),
      widget('Tx', 'hidden', { V: text('Geheim'), F: 2 }),
      widget('Btn', 'tick', { V: 'Ja', AS: 'Ja', AP: { N: { Ja: tick }, D: { Ja: tick } } }),
      widget('Btn', 'reset', { Ff: 65536, F: 0, A: object({ S: 'ResetForm' }), AP: { N: form('') } }),
      widget('Sig', 'signed', { V: object({ Type: 'Sig' }), AP: { N: form('') } }),
    ];
    // The address itself is allowed, the Launch action chained behind it is not. The link has to
    // survive without its follower.
    const link = {
      Subtype: 'Link',
      Rect: [0, 0, 9, 9],
      A: { S: 'URI', URI: text('https://example.org'), Next: [{ S: 'Launch' }] },
    };
    // Stands last among the annotations, so its removal makes the link the last one. The check of
    // the URI action relies on that.
    const video = object({ Subtype: 'Screen', F: 4, Rect: [0, 0, 9, 9], AP: { N: form('') }, A: { S: 'Rendition' } });
    // "-----A---B" as the standard's own example packs it.
    const packed = image('\x80\x0b\x60\x50\x22\x0c\x0c\x85\x01', {
      Width: 10,
      ColorSpace: 'DeviceGray',
      Filter: 'LZWDecode',
      Interpolate: true,
    });
    // The form X uses the font /F but is given no resources here. Programs then look the name up
    // on the page, which PDF/A doesn't accept, so the copy must hold a font of its own.
    return {
      resources: { Font: { F: helvetica('Helvetica-Bold') }, XObject: { I: packed, X: form('BT /F 9 Tf ET') } },
      page: { Annots: [...Fields, { Subtype: 'Square', Rect: [0, 0, 9, 9], C: [1, 0, 0] }, link, video] },
      catalog: { AcroForm: { Fields, NeedAppearances: true, XFA: [] }, OpenAction: { S: 'JavaScript', JS: text('1') } },
    };
  });
  // Quotes need care in XML, and a NUL can't be written in XML 1.0 at all, so this title can't go
  // into a metadata packet letter for letter.
  doc.setTitle(`Müller's "Antrag"\0`);
  const { notes, bytes, result, failed, claims } = await converted(doc);

  expect([failed, claims]).toEqual([[], ['PDF/A-2b']]);
  expect(notes[0]).toBe(
    'Fehlende Schriften eingebettet, mit gleichen Laufweiten: Helvetica-Bold → Liberation Sans, ZapfDingbats → Foxit Dingbats.',
  );
  // The pattern also fixes the order of the notes: signatures, then the video, then what is said
  // about printing.
  expect(notes.join()).toMatch(/Signaturen.*Video.*im Druck/);
  const resources = pageResources(result.getPage(0));
  // The picture may no longer be packed with LZW, but its ten grey values must be the same after
  // unpacking.
  expect(new TextDecoder().decode(tryDecodeStream(result, entryAt(dictAt(resources, 'XObject'), 'I')))).toBe(
    '-----A---B',
  );
  const ofForm = dictAt(dictAt(dictAt(resources, 'XObject'), 'X'), 'Resources');
  // Both must exist: the colour space that gives device CMYK a meaning, and the fonts that the
  // form took from the page before.
  expect([entryAt(dictAt(ofForm, 'ColorSpace'), 'DefaultCMYK'), dictAt(ofForm, 'Font')]).not.toContain(undefined);
  // The value of the hidden field stays in the form, while the text that poppler finds on the page
  // must not contain it.
  expect(result.getForm().getTextField('hidden').getText()).toBe('Geheim');
  expect(nameAt(dictAt(pageAnnots(result.getPage(0)).at(-1), 'A'), 'S')).toBe('URI');
  expect((await popplerText(bytes)).trim().split(/\s+/)).toEqual(['Antrag', 'Łukasz', '✔']);
  expect(await fontsNotEmbedded(bytes)).toEqual([]);
  // The font alone has 220 KB.
  expect(bytes.length).toBeLessThan(100_000);
  await expectQpdfAccepts(bytes);
});

// NeedAppearances asks readers to draw the fields themselves. The copy can't keep that request, so
// the looks have to be in the file.
test('boxes whose drawing a form leaves to readers keep their frames and ticks', async () => {
  const doc = await documentWith('', ({ object, form }) => {
    // A red frame, and the code for a tick in ZapfDingbats. The red matters when the pixels are
    // read below.
    const MK = { BC: [1, 0, 0], CA: text('4') };
    const box = (T: string, entries: object) =>
      object({ Subtype: 'Widget', FT: 'Btn', T: text(T), F: 4, MK, DA: text('/ZaDb 9 Tf 0 g'), ...entries });
    // "ticked" has an empty dictionary where a drawing belongs. "chosen" and "other" are radio
    // buttons (49152 is 32768 for radio plus 16384 for not switching off) without AS, so their
    // state has to come from V. "button" has no drawing at all, only a description of its frame.
    const Fields = [
      box('ticked', { Rect: [5, 5, 25, 25], V: 'Yes', AS: 'Yes', AP: { N: { Yes: {} } } }),
      box('chosen', { Rect: [35, 5, 55, 25], Ff: 49152, V: 'a', AP: { N: { a: form('0 0 2 2 re f') } } }),
      box('other', { Rect: [65, 5, 85, 25], Ff: 49152, V: 'Off', AP: { N: { b: form('0 0 2 2 re f') } } }),
      box('button', { Rect: [5, 35, 25, 55], Ff: 65536, MK: { BC: [0, 0, 0] }, BS: { W: 4 } }),
    ];
    return { page: { Annots: Fields }, catalog: { AcroForm: { Fields, NeedAppearances: true } } };
  });
  const { bytes, result, claims } = await converted(doc);
  expect(claims).toEqual(['PDF/A-2b']);
  // The second and third state are new: "a" follows from V, which has a drawing of that name, and
  // "Off" from V of the other button. The push button had no state in the source and gets
  // "Normal".
  expect(pageAnnots(result.getPage(0)).map((box) => nameAt(box, 'AS'))).toEqual(['Yes', 'a', 'Off', 'Normal']);
  const { pixels, width } = (await popplerPicture(bytes, 100))!;
  // Inside the box that begins there.
  const isTicked = (left: number) =>
    Array.from(
      { length: 100 },
      (_, at) => pixels[3 * ((80 + Math.floor(at / 10)) * width + left + 5 + (at % 10))],
    ).some((red) => red < 128);
  // For 5, isTicked looks at columns 10 to 19 and rows 80 to 89, counted from the top, well within
  // a box that reaches from 5 to 25 above the lower edge. It reads the red channel alone, where a
  // pure red frame counts as bright and a black tick as dark. Column 7, read last, lies in the
  // button's left frame, which is 4 wide and so covers 5 to 9.
  expect([5, 35, 65].map(isTicked)).toEqual([true, true, false]);
  // On the frame of the button.
  expect(pixels[3 * (55 * width + 7)]).toBeLessThan(128);
});

// The string opens in one stream and closes in the next. Readers join the streams before reading,
// so the page shows the whole word, but neither stream is complete by itself.
test('a text that goes on in the next stream is found, and put together', async () => {
  const doc = await documentWith('', ({ stream }) => ({
    resources: { Font: { F: helvetica() } },
    page: { Contents: ['BT /F 9 Tf (Geteil', 'tes Wort) Tj ET'].map((part) => stream(part, {})) },
  }));
  // Looks at the document as it is when called, so the same function serves before and after. For
  // that the conversion runs on this very object, without `converted` and its copy.
  const isTorn = async () =>
    (await precheckObjects(doc)).checks.some(({ detail }) => detail?.includes('mitten im Wort'));
  expect(await isTorn()).toBe(true);
  await makePdfA(doc);
  expect(await isTorn()).toBe(false);
  expect(readConformanceClaims(doc)).toEqual(['PDF/A-2b']);
});

// In a PDF name #FC is the single byte of ü in Latin-1, which is not valid UTF-8. The copy must
// have #C3#BC, the two bytes of the same letter.
test('the name of an ink that is not in UTF-8 is written so, everywhere alike', async () => {
  const ink = spotSpace('Gr#FCn');
  // The name stands in three places: in the list of DeviceN, as a key of Colorants, and in the
  // Separation behind that key. From the Separation the slice takes over everything after its type
  // and name.
  const space = ['DeviceN', ['Gr#FCn'], ...ink.slice(2), { Colorants: { 'Gr#FCn': ink } }];
  const doc = await documentWith('/C cs 1 scn 0 0 9 9 re f', () => ({ resources: { ColorSpace: { C: space } } }));
  // Shows that the source does fail for this reason. Otherwise the test would say nothing about
  // the renaming.
  expect((await precheckPdfA(await savePdf(doc), doc)).checks.filter(({ ok }) => !ok)).toContainEqual(
    expect.objectContaining({ detail: expect.stringContaining('„Grün“ in unzulässigen Zeichen') }),
  );
  const { result, claims } = await converted(doc);
  // A DeviceN space is a list of type, names, alternate space, tint function and attributes; the
  // gaps skip what isn't needed.
  const [, names, , , attributes] = itemsOf(entryAt(dictAt(pageResources(result.getPage(0)), 'ColorSpace'), 'C'));
  expect([claims, `${names}`]).toEqual([['PDF/A-2b'], '[ /Gr#C3#BCn ]']);
  // The names must change together, because an ink is matched with its description by its name.
  expect(`${dictAt(dictOf(attributes), 'Colorants')}`).toMatch(/\/Gr#C3#BCn \[ \/Separation \/Gr#C3#BCn/);
});

// The two fields are in the form but among no page's annotations, so a search page by page would
// miss them.
test('signatures that stand on no page go too, or readers would call the copy forged', async () => {
  const doc = await documentWith('', ({ object }) => {
    const value = (Type: string) => object({ Type, ByteRange: [0, 1, 2, 3], Contents: text('x') });
    const field = (Type: string) => object({ FT: 'Sig', T: text(Type), V: value(Type) });
    return { catalog: { AcroForm: { SigFlags: 3, Fields: [field('Sig'), field('DocTimeStamp')] } } };
  });
  const { notes, result } = await converted(doc);
  expect(notes).toEqual([expect.stringContaining('Signaturen gelten nur im Original')]);
  // Searches all objects of the copy and not just the fields: a signature value left behind
  // without its field would be found too.
  expect(someDict(result, (dict) => dict.has(pdfName('ByteRange')))).toBe(false);
});

test('a print file with layers names its resources on the page, all layers, and its inks by a profile', async () => {
  // Sets overprint mode 1, paints in device CMYK, and calls a form that names the space /C without
  // resources given here. Of the two layers, Order lists "Text" alone.
  const doc = await documentWith('/G gs 1 0 0 0 k 0 0 9 9 re f /P Do', ({ object, form }) => {
    const layers = ['Hintergrund', 'Text'].map((Name) => object({ Type: 'OCG', Name: text(Name) }));
    const inks = { Process: { ColorSpace: 'DeviceCMYK', Components: ['Cyan', 'Magenta', 'Yellow', 'Black'] } };
    return {
      resources: {
        ExtGState: { G: { Type: 'ExtGState', op: true, OPM: 1 } },
        XObject: { P: form('/C cs 1 scn') },
        ColorSpace: { C: ['DeviceN', ['Cyan'], 'DeviceCMYK', spotSpace('Cyan')[3], inks] },
      },
      catalog: { OCProperties: { OCGs: layers, D: { Order: [text('Gruppe'), [layers[1]]] } } },
    };
  });
  // Moves the resources up to the parent of the page, which merely inherits them from here on.
  // That is legal in PDF, but PDF/A wants them named on the page itself.
  const { node } = doc.getPage(0);
  node.Parent()!.set(pdfName('Resources'), node.get(pdfName('Resources'))!);
  node.delete(pdfName('Resources'));
  const { result, claims } = await converted(doc);
  // Reads the page's own entry without looking at its parents, so resources that are still
  // inherited would be missing here.
  const resources = dictAt(result.getPage(0).node, 'Resources');
  const order = itemsOf(entryAt(dictAt(dictAt(result.catalog, 'OCProperties'), 'D'), 'Order'));
  const inks = dictOf(itemsOf(entryAt(dictAt(resources, 'ColorSpace'), 'C'))[4]);
  expect(claims).toEqual(['PDF/A-2b']);
  // The label and the nested group keep their places, and the layer that was not listed comes at
  // the end.
  expect(order.map(String)).toEqual(['(Gruppe)', expect.anything(), expect.stringContaining('Hintergrund')]);
  expect(`${dictAt(resources, 'ExtGState')}`).toContain('/OPM 0');
  expect(`${entryAt(dictAt(inks, 'Process'), 'ColorSpace')}`).toContain('/ICCBased');
});

// No row has an AP entry, so what the source shows is poppler's own idea of such a comment.
test.each([
  ['Ink', { InkList: [[20, 20, 50, 80, 80, 20]], BS: { W: 4 } }],
  ['Polygon', { Vertices: [20, 20, 50, 80, 80, 20], IC: [0, 0, 1] }],
  ['PolyLine', { Vertices: [20, 20, 50, 80, 80, 20], BS: { W: 4 } }],
  ['Squiggly', { QuadPoints: [20, 32, 80, 32, 20, 20, 80, 20] }],
])('a comment that leaves its look to the reader gets that look, and the claim: %s', async (Subtype, entries) => {
  const Annots = [{ Type: 'Annot', Subtype, Rect: [15, 15, 85, 85], C: [1, 0, 0], F: 4, ...entries }];
  const doc = await documentWith('', () => ({ page: { Annots } }));
  // Serves as the picture to compare with. The copy must come close to what a reader drew by
  // itself before.
  const original = await savePdf(doc);
  const { bytes, claims } = await converted(doc);
  expect(claims).toEqual(['PDF/A-2b']);
  const [before, after] = await Promise.all([original, bytes].map((file) => popplerPicture(file, 20)));
  // Ink is the sum of all distances from white. The limit of half of it leaves room for other
  // edges and line ends, yet a blank copy fails: its ink is 0, and no difference is less than 0.
  const ink = after!.pixels.reduce((sum, value) => sum + 255 - value, 0);
  const difference = after!.pixels.reduce((sum, value, at) => sum + Math.abs(value - before!.pixels[at]), 0);
  expect(difference).toBeLessThan(ink / 2);
});

// An Ink comment without InkList has no lines to draw. This is no blocker, so the conversion runs
// and reports what is left. The old claim in the packet must go, or the file would state what it
// doesn't fulfil.
test('what cannot be mended is named, and the file claims nothing, even if it did before', async () => {
  const doc = await documentWith('', () => ({ page: { Annots: [{ Subtype: 'Ink', Rect: [0, 0, 9, 9], F: 4 }] } }));
  replaceXmp(doc, '<rdf:RDF><rdf:Description pdfaid:part="1"/></rdf:RDF>');
  const { notes, claims } = await converted(doc);
  expect(claims).toEqual([]);
  expect(notes).toEqual([expect.stringContaining('(Ink)'), 'Die Datei trägt deshalb keine PDF/A-Kennung.']);
});

// Refusal comes from the assessment alone; nothing is converted here.
test('refuses fonts without a substitute, also in comments, and dynamic XFA forms', async () => {
  // Writes two letters in every font named, since a font that is merely listed doesn't count as
  // used.
  const shown = (...names: string[]) => `BT ${names.map((name) => `/${name} 9 Tf (xx) Tj`).join(' ')} ET`;
  const fonts = await documentWith(shown('A', 'B', 'C'), ({ form }) => ({
    resources: {
      Font: {
        A: { ...helvetica('Arial'), Subtype: 'Type0' },
        B: helvetica('ArialNarrow'),
        C: helvetica(),
        // Listed, but nothing is written in it.
        D: helvetica('Tahoma'),
      },
    },
    page: {
      Annots: [
        { Subtype: 'FreeText', AP: { N: form(shown('V'), { Resources: { Font: { V: helvetica('Verdana') } } }) } },
      ],
    },
  }));
  // The expected text holds the complete list of names. So C, which has a substitute, and D, in
  // which nothing is written, must both be absent, while the font in the comment's own drawing is
  // named.
  expect(assessPdfA(fonts)).toEqual({
    ok: false,
    blockers: [expect.stringContaining('Schriften: Arial, ArialNarrow, Verdana. PDF/A')],
  });
  // It takes both entries: the form in the first test has XFA without NeedsRendering, and is
  // converted.
  const xfa = await documentWith('', () => ({ catalog: { NeedsRendering: true, AcroForm: { XFA: [] } } }));
  expect(assessPdfA(xfa).blockers).toEqual([expect.stringContaining('XFA')]);
});

// Mode 3 of Tr draws letters invisibly, as text recognition does over a scan, so a font without a
// substitute does no harm. F 36 is 4 for printing plus 32 for not showing on screen.
test('recognised text over a scan needs no font, and what only printed is said to show now', async () => {
  const doc = await documentWith('BT 3 Tr /F 9 Tf (xx) Tj ET', ({ form }) => ({
    resources: { Font: { F: helvetica('HiddenText') } },
    page: { Annots: [{ Subtype: 'Square', Rect: [0, 0, 9, 9], F: 36, AP: { N: form('') } }] },
  }));
  const { claims, notes, bytes } = await converted(doc);
  expect([claims, notes]).toEqual([['PDF/A-2b'], [expect.stringMatching(/^Was nur im Druck erschien/)]]);
  // The invisible text must still be there to search and copy.
  expect(await popplerText(bytes)).toContain('xx');
});

/**
 * Used for part 3, which keeps the attachment, and for part 2, which has to take it out.
 */
async function invoice() {
  const doc = await documentWith('');
  // The closing bracket would end a PDF string early if it were not escaped, and ä isn't ASCII:
  // both matter for the F entry that the conversion has to write again.
  const spec = resolveDict(doc, attachFile(doc, 'Rechnung 5) März.xml', new Uint8Array(3)))!;
  // Takes away what attachFile had filled in, along with the stream's entries and the catalog's AF
  // below, so that the conversion has to supply them.
  for (const key of ['F', 'AFRelationship']) spec.delete(pdfName(key));
  for (const key of ['Subtype', 'Params']) dictAt(dictAt(spec, 'EF'), 'F')!.delete(pdfName(key));
  doc.catalog.delete(pdfName('AF'));
  // Mixes what must survive, the invoice's property and the PDF/UA mark, with what is malformed: a
  // date that is a word, a subject that is no list, and a structure in an unknown namespace.
  replaceXmp(
    doc,
    `<rdf:RDF xmlns:rdf="${XMP_NAMESPACES.rdf}"><rdf:Description xmlns:fx="urn:factur-x:pdfa:" xmlns:my="urn:my" fx:DocumentType="INVOICE"
      pdfuaid:part="1" xmp:CreateDate="gestern" dc:subject="keine Liste"><my:tree><rdf:Bag/></my:tree></rdf:Description></rdf:RDF>`,
  );
  return doc;
}

test('part 3 keeps an invoice an invoice; its packet describes what is foreign and loses what is malformed', async () => {
  const { bytes, result, failed, claims } = await converted(await invoice(), 3);
  // The PDF/UA claim comes from the part in the source's packet and has to outlive the rewriting.
  expect([failed, claims]).toEqual([[], ['PDF/A-3b', 'PDF/UA-1']]);
  const [spec] = dictsAt(result.catalog, 'AF');
  // Here ä has become an underscore and the bracket is escaped. The full name is checked below
  // through pdfdetach.
  expect(`${spec}`).toContain('/F (Rechnung 5\\) M_rz.xml)');
  expect(nameAt(spec, 'AFRelationship')).toBe('Unspecified');
  // #2F is the slash of the media type, written as a PDF name requires.
  expect(`${dictAt(dictAt(spec, 'EF'), 'F')}`).toMatch(/Subtype \/\w+#2Fxml.*ModDate/s);

  const xmp = readXmpText(result);
  expect(xmp).toContain('<fx:DocumentType>INVOICE<');
  // Collects the property names that the packet describes for foreign namespaces. Just these two
  // may appear; the malformed ones are dropped, not described.
  expect(xmp.match(/(?<=<pdfaProperty:name>)\w+/g)).toEqual(['DocumentType', 'part']);
  expect(xmp).not.toMatch(/gestern|keine Liste|my:tree/);
  // With --noout xmllint prints nothing but its complaints, so an empty stderr means that the
  // packet is well-formed XML.
  expect((await runJudge('xmllint', ['--noout', 'a.xml'], { 'a.xml': xmp })).stderr).toBe('');
  expect((await runJudge('pdfdetach', ['-list', 'a.pdf'], { 'a.pdf': bytes })).stdout).toContain(
    'Rechnung 5) März.xml',
  );
});

// The specification is written straight into the name tree and has no number of its own.
// Registering it for AF alone would leave two separate files.
test('part 3 lists the very file that the list of attachments holds, where this is written out', async () => {
  const doc = await documentWith('', ({ form }) => {
    const spec = { Type: 'Filespec', F: text('Teile.csv'), EF: { F: form('') } };
    return { catalog: { Names: { EmbeddedFiles: { Names: [text('Teile.csv'), spec] } } } };
  });
  const { result } = await converted(doc, 3);
  // Both sides print as references, so they are equal just when AF points to the same object as
  // the list of attachments.
  expect(`${entryAt(result.catalog, 'AF')}`).toBe(`[ ${listEmbeddedFiles(result)[0].spec} ]`);
});

test('part 3 lists the very file that an annotation holds', async () => {
  const doc = await documentWith('', ({ form }) => {
    const FS = { Type: 'Filespec', F: text('Aufmaß.csv'), EF: { F: form('') } };
    return { page: { Annots: [{ Subtype: 'FileAttachment', Rect: [0, 0, 9, 9], AP: { N: form('') }, FS }] } };
  });
  const { result, claims } = await converted(doc, 3);
  expect(claims).toEqual(['PDF/A-3b']);
  const [note] = pageAnnots(result.getPage(0));
  // Here get gives the entry unresolved. Had the specification stayed inside the annotation, its
  // whole content would be printed instead of a reference.
  expect(`${entryAt(note, 'AF')}`).toBe(`[ ${note.get(pdfName('FS'))} ]`);
});

// The specification has a type but no EF, so no file lies in it. It must not be treated as an
// attachment, and the link must keep its target.
test('part 3 keeps a link to another file, which is no attachment', async () => {
  const doc = await documentWith('', () => ({
    page: {
      Annots: [
        { Subtype: 'Link', Rect: [0, 0, 9, 9], A: { S: 'GoToR', F: { Type: 'Filespec', F: text('Plan.pdf') } } },
      ],
    },
  }));
  const { result, claims } = await converted(doc, 3);
  expect(claims).toEqual(['PDF/A-3b']);
  const [link] = pageAnnots(result.getPage(0));
  expect(decodePdfText(entryAt(dictAt(dictAt(link, 'A'), 'F'), 'F'))).toBe('Plan.pdf');
});

test('what readers pass over or complete by themselves is put in order, and the page looks as before', async () => {
  // Has an unknown operator, an unknown rendering intent and a hexadecimal string with an odd
  // number of digits. Readers add a 0 to the last, so <41424> reads as 41 42 40, which is "AB@".
  // The graphics state adds an unknown blend mode and halftone type.
  const drawing = '/Glow gs 1 0 0 rg strange /Vivid ri 10 10 40 40 re f BT /F 30 Tf 10 60 Td <41424> Tj ET';
  const doc = await documentWith(drawing, () => ({
    resources: { Font: { F: helvetica() }, ExtGState: { Glow: { BM: 'Glow', HT: { HalftoneType: 10 } } } },
  }));
  const original = await savePdf(doc);
  const { bytes, claims, notes } = await converted(doc);
  expect([claims, notes.join()]).toEqual([['PDF/A-2b'], expect.not.stringContaining('Nicht erfüllt')]);
  const [before, after] = await Promise.all([original, bytes].map((file) => popplerPicture(file, 20)));
  // Counts colour values that are off by more than 60 of 255. Up to 2 percent may be, since
  // letters from an embedded substitute can have slightly different edges.
  const differing = before!.pixels.filter((value, at) => Math.abs(value - after!.pixels[at]) > 60).length;
  expect(differing / before!.pixels.length).toBeLessThan(0.02);
});

/** One red point, by Pillow: the mere data, without the boxes that belong around them. */
const BARE_PICTURE =
  '/0//UQAvAAAAAAABAAAAAQAAAAAAAAAAAAAAAQAAAAEAAAAAAAAAAAADBwEBBwEBBwEB/1IADAAAAAEAAAQEAAH/XAAEQED/kAAKAAAAAAAaAAH/k8+0BADfgAgH34AIB//Z';
/**
 * With N 1 the function goes evenly from white at 0 to C1 at 1. For the darker gold, half a tint
 * gives 0.8, 0.7, 0.5. Two spaces from here share the name but not the colour.
 */
const gold = (C1: readonly number[]) => [
  'Separation',
  'Gold',
  'DeviceRGB',
  { FunctionType: 2, Domain: [0, 1], N: 1, C0: [1, 1, 1], C1: [...C1] },
];

// A row without a note must give no notes at all. In "groups within groups" 41 states are open at
// the deepest point, above the 28 allowed; 40 pairs can go, as the next operation apart from marks
// restores anyway, and the outermost pair stays. The rectangle after it must come out black again,
// which shows that the state is still restored.
test.each<[what: string, content: string, make?: Parameters<typeof documentWith>[1], note?: string]>([
  [
    'two inks of one name, as in merged files',
    '/A cs 1 scn 0 0 50 99 re f /B cs .5 scn 50 0 50 99 re f',
    () => ({ resources: { ColorSpace: { A: gold([1, 0.8, 0]), B: gold([0.6, 0.4, 0]) } } }),
    'haben jetzt eigene Namen: Gold 2.',
  ],
  [
    'a picture without its head',
    '80 0 0 80 9 9 cm /X Do',
    ({ image }) => ({
      resources: {
        XObject: { X: image(decodeLatin1(fromBase64(BARE_PICTURE)), { Filter: 'JPXDecode', ColorSpace: 'DeviceRGB' }) },
      },
    }),
  ],
  // "-----A---B" as the standard's own example packs it.
  [
    'a picture in the text that is packed in the old way',
    'q 80 0 0 80 9 9 cm BI /W 10 /H 1 /BPC 8 /CS /G /F /LZW ID \x80\x0b\x60\x50\x22\x0c\x0c\x85\x01 EI Q',
  ],
  [
    'a drawn letter under the name of missing ones',
    'BT /D 90 Tf 5 5 Td (a) Tj ET',
    ({ stream }) => ({
      resources: { Font: { D: drawnFont({ '.notdef': stream('700 0 d0 0 0 500 500 re f', {}) }, [700]) } },
    }),
  ],
  ['a clip that ends beyond all pages', '0 0 9999999999 9999999999 re W n 1 0 0 rg 0 0 50 50 re f'],
  [
    'groups within groups',
    `${'q 1 0 0 1 1 1 cm '.repeat(40)}/Span BMC q 1 0 0 rg 0 0 20 20 re f Q EMC ${'Q '.repeat(40)}0 0 20 20 re f`,
  ],
  [
    'a depth, a look and places that are no such things',
    '40 0 0 40 50 50 cm /S Do /Span <</ActualText <414>>> BDC EMC',
    ({ image }) => ({
      catalog: { Places: [PDFHexString.of('41 4'), 99999999999] },
      resources: { XObject: { S: image('\0', { ImageMask: true, BitsPerComponent: PDFString.of('') }) } },
      page: { Annots: [{ Subtype: 'Widget', FT: 'Btn', T: text('Ja'), Rect: [0, 0, 9, 9], F: 4, AP: { N: 7 } }] },
    }),
  ],
  [
    'views of one name, a cut to nothing, and a link that does nothing known',
    '0 0 50 50 re f',
    ({ object }) => ({
      catalog: { OCProperties: { OCGs: [object({})], D: { Name: text('A') }, Configs: [{ Name: text('A') }] } },
      page: {
        TrimBox: [0, 0, 0, 0],
        Annots: [
          { Subtype: 'Link', Rect: [0, 0, 9, 9], A: { S: 'Jump' } },
          { Subtype: 'Link', Rect: [0, 0, 9, 9], A: {} },
        ],
      },
    }),
  ],
])('%s: the copy passes and looks as before', async (_, content, make, note) => {
  const doc = await documentWith(content, make);
  const original = await savePdf(doc);
  // The source has to fail more than three checks, so that no row passes merely because its
  // document was fine from the start.
  expect((await precheckPdfA(original, doc)).checks.filter(({ ok }) => !ok).length).toBeGreaterThan(3);
  const { bytes, claims, notes } = await converted(doc);
  expect([claims, notes]).toEqual([['PDF/A-2b'], note ? [expect.stringContaining(note)] : []]);
  const [before, after] = await Promise.all([original, bytes].map((file) => popplerPicture(file, 40)));
  // Stricter than the comparisons above: no single colour value may be off by 8 or more.
  expect(after!.pixels.every((value, at) => Math.abs(value - before!.pixels[at]) < 8)).toBe(true);
});

// The words inf are no PDF numbers, so the operator d1 is left without a readable width and box.
// Deleting them could change the letter, hence dropIgnoredOperations leaves such content alone,
// and the file goes without a claim.
test('a letter of a drawn font with something unreadable in its width keeps the mark away', async () => {
  const doc = await documentWith('BT /D 20 Tf 5 50 Td (a) Tj ET', ({ stream }) => ({
    resources: { Font: { D: drawnFont({ a: stream('602 0 inf inf -inf -inf d1 f', {}) }, [602]) } },
  }));
  expect((await converted(doc)).claims).toEqual([]);
});

test('pictures inside content are no longer smoothed, and look as before', async () => {
  // Two grey pixels in one row, 40 and C0 in hexadecimal, with smoothing switched on.
  const picture = 'q 90 0 0 90 5 5 cm BI /W 2 /H 1 /BPC 8 /CS /G /I true ID \x40\xc0 EI Q';
  const { result } = await converted(await documentWith(picture));
  // The switch turns to false while the two bytes behind ID stay the same; 40 is the code of @.
  expect(decodeLatin1(readPageContent(result, result.getPage(0)))).toContain('/I false ID @\xc0 EI');
});

test('fonts that share a file each have their encoding in an object of its own', async () => {
  // Code 128, written \200 in octal, is a bullet in this encoding but the euro sign in
  // WinAnsiEncoding. The fonts may share their file but not this table.
  const Encoding = { Type: 'Encoding', Differences: [128, 'bullet'] };
  const doc = await documentWith('BT /A 9 Tf 5 90 Td (\\200) Tj /B 9 Tf (\\200) Tj ET', () => ({
    resources: { Font: { A: { ...helvetica(), Encoding }, B: { ...helvetica(), Encoding: 'WinAnsiEncoding' } } },
  }));
  const { result } = await converted(doc);
  const fonts = dictsAt(pageResources(result.getPage(0)), 'Font');
  // An encoding dictionary has to be referred to, while one of the standard encodings is simply a
  // name and stays so.
  expect(fonts.map((font) => font.get(pdfName('Encoding'))?.constructor.name)).toEqual(['PDFRef', 'PDFName']);
});

// Part 2 accepts as attachments nothing but files that are PDF/A themselves, which a CSV list is
// not. attachFile must therefore withdraw the claim.
test('a file of part 2 that gets an attachment no longer says that it is one', async () => {
  const { result, claims } = await converted(await documentWith(''));
  expect(claims).toEqual(['PDF/A-2b']);
  attachFile(result, 'Liste.csv', new Uint8Array(3));
  expect(readConformanceClaims(result)).toEqual([]);
});

// The document's title equals the x-default entry, so there is nothing to correct. Writing the
// title anew from the document would lose the English one.
test('a title that the packet repeats keeps its translations', async () => {
  const doc = await documentWith('');
  doc.setTitle('Bericht');
  const title = '<rdf:li xml:lang="x-default">Bericht</rdf:li><rdf:li xml:lang="en">Report</rdf:li>';
  replaceXmp(
    doc,
    `<rdf:RDF><rdf:Description><dc:title><rdf:Alt>${title}</rdf:Alt></dc:title></rdf:Description></rdf:RDF>`,
  );
  const { result, failed } = await converted(doc);
  expect([failed, readXmpText(result)]).toEqual([[], expect.stringContaining(title)]);
});

// The same source as for part 3. Without its attachment the packet's word about an invoice would
// be wrong.
test('part 2 takes the attachments out, and no longer says it is an invoice', async () => {
  const { result, failed } = await converted(await invoice());
  expect([failed, listEmbeddedFiles(result)]).toEqual([[], []]);
  expect(readXmpText(result)).not.toContain('INVOICE');
});

// The annotation goes because of its file, so its drawing has to move into the page's content for
// the word to remain readable.
test('a word of the text that is itself an attachment stays on its page', async () => {
  const doc = await documentWith('', ({ form, object, stream }) => {
    const AP = { N: form('BT /F 9 Tf 5 50 Td (Zahlen) Tj ET', { Resources: { Font: { F: helvetica() } } }) };
    const FS = object({ Type: 'Filespec', F: text('a.csv'), UF: text('a.csv'), EF: { F: stream('1;2', {}) } });
    return { page: { Annots: [{ Subtype: 'FileAttachment', Rect: [0, 0, 100, 100], F: 4, FS, AP }] } };
  });
  const { bytes, result, claims } = await converted(doc);
  expect([claims, pageAnnots(result.getPage(0)).length]).toEqual([['PDF/A-2b'], 0]);
  expect(await popplerText(bytes)).toContain('Zahlen');
});

test('what people wrote to a sound or an attached file stays, with the answers', async () => {
  // The sound is an object of its own, so that the answer can point to it with IRT. Of the two
  // attached files one has a remark by a person, the other just repeats its file name.
  const doc = await documentWith('', ({ object, stream }) => {
    const file = (name: string) => ({ Type: 'Filespec', F: text(name), UF: text(name), EF: { F: stream('1;2', {}) } });
    const sound = object({ Subtype: 'Sound', Rect: [0, 0, 20, 20], Contents: text('Frist beachten!'), Sound: {} });
    const answer = { Subtype: 'Text', Rect: [0, 0, 20, 20], IRT: sound, Contents: text('Erledigt') };
    const attached = (Contents: string) => ({
      ...{ Subtype: 'FileAttachment', Rect: [50, 50, 60, 60], FS: file('Liste.csv'), Contents: text(Contents) },
    });
    return { page: { Annots: [sound, answer, attached('Stand vom Montag'), attached('Liste.csv')] } };
  });
  const { result, failed, notes } = await converted(doc);
  const kept = pageAnnots(result.getPage(0));
  // Sound and attached file turn into notes in their old order. The one whose text was merely the
  // file name is gone, as nobody wrote anything there.
  expect(kept.map((annot) => [nameAt(annot, 'Subtype'), decodePdfText(entryAt(annot, 'Contents'))])).toEqual([
    ['Text', 'Frist beachten!'],
    ['Text', 'Erledigt'],
    ['Text', 'Stand vom Montag'],
  ]);
  // Compares the objects themselves: the answer must refer to the very note that replaced the
  // sound, not to a leftover of it.
  expect([failed, dictAt(kept[1], 'IRT') === kept[0]]).toEqual([[], true]);
  expect(notes.join()).toContain('bleiben als Notizen');
});

test('a printer profile stays the one profile, and RGB beside it is called sRGB', async () => {
  // A profile with four components, so for CMYK. It already gives those colours a meaning.
  const profile = await printerProfileBytes();
  const doc = await documentWith('', ({ context }) => ({
    catalog: {
      OutputIntents: [{ S: 'GTS_PDFX', DestOutputProfile: context.register(context.stream(profile, { N: 4 })) }],
    },
  }));
  const { result } = await converted(doc);
  const intents = dictsAt(result.catalog, 'OutputIntents');
  expect(intents.map((intent) => nameAt(intent, 'S'))).toEqual(['GTS_PDFA1', 'GTS_PDFX']);
  // Both intents must share one profile object, as PDF/A doesn't allow them to differ.
  expect(new Set(intents.map((intent) => entryAt(intent, 'DestOutputProfile'))).size).toBe(1);
  // Device CMYK is covered by the printer's profile, so RGB is all that needs a definition. In the
  // first test, without such a profile, it is CMYK that gets one.
  expect(
    dictAt(pageResources(result.getPage(0)), 'ColorSpace')
      ?.keys()
      .join(),
  ).toBe('/DefaultRGB');
});

test('a note without a drawing gets a small icon, not one that covers its page', async () => {
  const doc = await documentWith('', () => ({ page: { Annots: [{ Subtype: 'Text', Rect: [0, 0, 100, 100] }] } }));
  const { result, failed } = await converted(doc);
  // The icon is 22 by 22 and keeps the upper left corner of the old rectangle: 100 - 22 = 78 is
  // its lower edge.
  expect([failed, `${entryAt(pageAnnots(result.getPage(0))[0], 'Rect')}`]).toEqual([[], '[ 0 78 22 100 ]']);
});

test('a stamp and an attached file without a drawing get the sign that readers show', async () => {
  // The name is one of the standard's own, for which readers show the words "NOT APPROVED". The
  // paper clip has no words, so the checks and the claim alone speak for it.
  const stamp = { Subtype: 'Stamp', Name: 'NotApproved', F: 4, Rect: [0, 0, 90, 30] };
  const clip = { Subtype: 'FileAttachment', F: 4, Rect: [0, 50, 20, 70] };
  const { bytes, failed, claims } = await converted(
    await documentWith('', () => ({ page: { Annots: [stamp, clip] } })),
  );
  expect([failed, claims]).toEqual([[], ['PDF/A-2b']]);
  expect(await popplerText(bytes)).toContain('NOT APPROVED');
});

test('a text box that readers would draw is drawn in a font that lies in the file', async () => {
  // Nothing given here defines /Helv or holds a drawing, so font and look both have to come from
  // the conversion, and the words from Contents.
  const box = {
    Subtype: 'FreeText',
    F: 4,
    Rect: [5, 5, 95, 25],
    DA: text('/Helv 9 Tf 0 g'),
    Contents: text('Bezahlt'),
  };
  const { bytes, failed, claims } = await converted(await documentWith('', () => ({ page: { Annots: [box] } })));
  expect([failed, claims]).toEqual([[], ['PDF/A-2b']]);
  expect(await popplerText(bytes)).toContain('Bezahlt');
});
