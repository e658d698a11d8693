/*
 * Tests the PDF/X-4 check, the conversion and the marking of RGB on small documents built in
 * memory. One flyer breaks many rules at once: the check must name them, and after conversion,
 * saving and loading it must find nothing. External programs then read the saved bytes, so the
 * result doesn't rest on this project's own reader alone. Each RGB case is drawn before and after
 * conversion and the pixels are compared. Conversions change a document in place, so each test
 * builds its own and saves the old state first where it needs one.
 */
import { type PDFDocument, type PDFRawStream, PDFString } from '@cantoo/pdf-lib';
import { describe, expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { expectQpdfAccepts, popplerPicture, popplerText, unpackedObjects } from '../../../scripts/judges/pdf-judges.ts';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { attachFile } from '../../pdf/attachments/embedded-files.ts';
import { readPageContent } from '../../pdf/content/page-content.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { dictAt, entryAt, nameAt } from '../../pdf/objects/dict-entries.ts';
import { pageResources } from '../../pdf/resources/stream-content.ts';
import { readConformanceClaims } from '../conformance-claims.ts';
import { type Builders, documentWith, helvetica, type Parts, printerProfileBytes } from '../print/print-fixture.ts';
import { checkPdfX } from './check-pdfx.ts';
import { convertDeviceRgb } from './convert-device-rgb.ts';
import { hasDeviceRgb } from './device-rgb.ts';
import { assessPdfX, makePdfX } from './make-pdfx.ts';
import { pageBoxes, setTrimBoxes } from './page-boxes.ts';
import { readPrintProfile } from './print-profile.ts';

/**
 * The lone parenthesis would break a PDF string that is written without escaping, so the name also
 * tests how the condition is stored.
 */
const profile = { ...readPrintProfile(await printerProfileBytes()), description: 'Haus (Bogen' };
const text = PDFString.of;
/**
 * The first page's content with one character for each byte, so that it can be compared as text.
 */
const contentOf = (doc: PDFDocument) => decodeLatin1(readPageContent(doc, doc.getPage(0))).trim();

/**
 * Builds a new document at each call, since the conversion changes the one it gets.
 */
function flyer(): Promise<PDFDocument> {
  return documentWith('1 0 0 rg BT /F 9 Tf 5 90 Td (Flyer) Tj ET', ({ object, form, stream }) => {
    // An appearance that sets its word in DeviceRGB and in a font that isn't embedded. The word
    // later shows whether the annotation was drawn.
    const says = (words: string) => ({
      N: form(`0 0 1 rg BT /F 20 Tf 5 5 Td (${words}) Tj ET`, { Resources: { Font: { F: helvetica() } } }),
    });
    // The entries come last, so a Rect among them replaces the default one.
    const annot = (Subtype: string, F: number, entries: object) =>
      object({ Subtype, F, Rect: [0, 0, 40, 40], ...entries });
    // The flag 4 means print and 2 means hidden. So the first field prints, the second has 6 and
    // is hidden despite its print flag, and the button with 0 shows on the screen only.
    const Fields = [
      annot('Widget', 4, { FT: 'Tx', T: text('a'), AP: says('Sichtbar'), Rect: [50, 50, 90, 90] }),
      annot('Widget', 6, { FT: 'Tx', T: text('b'), V: text('Verborgen'), AP: says('Verborgen') }),
      annot('Widget', 0, { FT: 'Btn', Ff: 65536, T: text('c'), AP: says('Knopf') }),
    ];
    // TR appears twice on purpose of the test: in ExtGState it is a transfer function, in RoleMap
    // merely the name of a structure type. The structure tree also points to the hidden field, and
    // the first intent has a profile but no identifier, the second no profile.
    return {
      resources: { Font: { F: helvetica() }, ExtGState: { G: { TR: 'Identity', TR2: 'Default' } } },
      page: { Annots: [...Fields, annot('Stamp', 4, { AP: says('Stempel') }), annot('TrapNet', 4, {})] },
      catalog: {
        AcroForm: { Fields },
        Names: { JavaScript: { Names: [text('a'), { S: 'JavaScript', JS: text('1') }] } },
        StructTreeRoot: { RoleMap: { TR: 'Div' }, K: { Type: 'OBJR', Obj: Fields[1] } },
        OCProperties: { OCGs: [], D: { AS: [] }, Configs: [{}] },
        OutputIntents: [{ S: 'GTS_PDFX', DestOutputProfile: stream('', {}) }, { S: 'GTS_PDFA1' }],
      },
    };
  });
}

// Version and encryption are handed in as facts, because the document was never a file.
test('the check names every problem', async () => {
  // The comparison is exact, so it fixes the order of the sentences too. The TrapNet annotation
  // prints but is a production mark, and the font is named once although several appearances use
  // it.
  expect(checkPdfX(await flyer(), { header: '%PDF-2.0\n', isEncrypted: true })).toEqual([
    'Die Ausgabebedingung hat keine Kennung.',
    'Mehrere Ausgabebedingungen mit verschiedenen Farbprofilen.',
    'Die PDF/X-4-Kennung fehlt in den Metadaten (XMP).',
    ...['DocumentID', 'VersionID', 'RenditionClass'].map((name) => `xmpMM:${name} fehlt in den Metadaten.`),
    'Ob überfüllt wurde (Trapped), ist nicht angegeben.',
    'Das Dokument hat keinen Titel.',
    'Die Dateikennung (ID) fehlt.',
    'Die Datei ist als PDF-2.0 gekennzeichnet; PDF/X-4 beruht auf PDF 1.6.',
    'Das Dokument ist verschlüsselt.',
    'Kein Endformat (TrimBox) auf Seite 1.',
    'Kommentare oder Felder, die mitdrucken, auf Seite 1.',
    'Nicht eingebettete Schriften: Helvetica.',
    'RGB-Farben ohne Farbprofil (DeviceRGB) bei einer CMYK-Druckbedingung.',
    'Das Dokument enthält JavaScript.',
    'Transferfunktionen, Ersatzbilder oder OPI-Verweise sind nicht zulässig.',
  ]);
});

test('the conversion mends them all; what does not print is neither drawn nor kept', async () => {
  const doc = await flyer();
  // Three files, to see them counted in the list of changes.
  for (const name of ['a.txt', 'b.txt', 'c.txt']) attachFile(doc, name, new Uint8Array(1));
  // Two are drawn, the printing field and the stamp. The hidden field and the button go without
  // being counted.
  expect((await makePdfX(doc, profile, 'Flyer & Co')).changes).toEqual([
    expect.stringContaining('Helvetica → Liberation Sans'),
    'Skripte und Aktionen entfernt.',
    '3 Anlagen entfernt.',
    '2 Kommentare und Felder fest in die Seiten übernommen.',
    'RGB-Farben als sRGB gekennzeichnet; die Druckerei rechnet sie mit ihrem Profil um.',
    'Endformat (TrimBox) auf einer Seite ergänzt.',
    'Druckbedingung Haus (Bogen mit Farbprofil und PDF/X-4-Kennung ergänzt.',
  ]);
  // Saved and loaded again, so that the check sees what is in the file and not what is left in
  // memory.
  const bytes = await savePdf(doc);
  const result = await loadPdf(bytes);
  // The first eight bytes are exactly the version mark, such as "%PDF-1.6".
  expect(checkPdfX(result, { header: decodeLatin1(bytes.subarray(0, 8)) })).toEqual([]);
  expect([readConformanceClaims(result), result.getTitle()]).toEqual([['PDF/X-4'], 'Flyer & Co']);
  // The production mark is the one annotation that may stay; the others are now part of the page
  // or gone.
  expect(pageAnnots(result.getPage(0)).map((annot) => nameAt(annot, 'Subtype'))).toEqual(['TrapNet']);
  // The role must survive: removing every TR key regardless of its place would damage the
  // structure tree.
  expect(nameAt(dictAt(dictAt(result.catalog, 'StructTreeRoot'), 'RoleMap'), 'TR')).toBe('Div');
  // Sorted, because the order in which the text is extracted doesn't matter here. The words of the
  // field and the stamp now come from the page itself.
  expect((await popplerText(bytes)).trim().split(/\s+/).sort()).toEqual(['Flyer', 'Sichtbar', 'Stempel']);
  // Searches the whole unpacked file, since a field no longer shown could still be held by the
  // structure tree.
  expect(await unpackedObjects(bytes)).not.toMatch(/Verborgen|Knopf/);
  // The s flag lets the pattern run over line ends, as the version and the subtype stand on
  // different lines.
  expect((await runJudge('pdfinfo', ['a.pdf'], { 'a.pdf': bytes })).stdout).toMatch(
    /PDF version: +1\.6.*PDF subtype: +PDF\/X-4/s,
  );
  await expectQpdfAccepts(bytes);
});

test('refuses what is encrypted, lacks fonts or holds PostScript', async () => {
  // Verdana ends up among the blockers, whereas the flyer's Helvetica was replaced. The form is
  // marked as PostScript by its Subtype2.
  const doc = await documentWith('BT /F 9 Tf (x) Tj ET', ({ form }) => ({
    resources: { Font: { F: helvetica('Verdana') }, XObject: { X: form('', { Subtype2: 'PS' }) } },
  }));
  // Opened again with its password, the document is readable but still counts as protected.
  doc.encrypt({ userPassword: 'auf' });
  const { blockers } = assessPdfX(await loadPdf(await doc.save(), 'auf'));
  // The blockers are joined so that one pattern can test all three and their order.
  expect(blockers.join('|')).toMatch(/^Das Dokument ist geschützt.*\|.*Verdana\. PDF\/X.*\|.*PostScript/);
});

// Each row holds the page's entries and the trim and bleed boxes expected. In the first, the crop
// box reaches up to 120 and the trim box is cut at the page's 100. In the second, the bleed box
// shrinks from 200 to 100 and the art box moves its left edge from 0 to 5 to stay inside it.
test.each([
  [{ CropBox: [10, 10, 90, 120] }, [10, 10, 90, 100], undefined],
  [{ ArtBox: [0, 20, 50, 50], BleedBox: [5, 5, 200, 200] }, [5, 20, 50, 50], [5, 5, 100, 100]],
])('a page with %j gets its trim box', async (page, trim, bleed) => {
  const doc = await documentWith('', () => ({ page }));
  // The second call finds the trim box already there and changes nothing.
  expect([setTrimBoxes(doc), setTrimBoxes(doc)]).toEqual([1, 0]);
  // The art box must be gone, as the trim box has taken its place.
  expect(pageBoxes(doc.getPage(0))).toMatchObject({ trim, bleed, art: undefined });
  expect(checkPdfX(doc).join()).not.toContain('Endformat');
});

describe('marking RGB as sRGB', () => {
  // A picture fills a square of one unit; this matrix stretches it over 100 by 100.
  const FILL = '100 0 0 100 0 0 cm';
  // Runs from red at 0 to blue at 1, so the spot colour at full tint comes out blue.
  const ramp = { FunctionType: 2, Domain: [0, 1], N: 1, C0: [1, 0, 0], C1: [0, 0, 1] };
  // Name, page content and resources of each case. Every case uses DeviceRGB in exactly one place,
  // since the test expects a count of one.
  const CASES: [string, string, (build: Builders) => Parts][] = [
    ['a selected space', '/DeviceRGB cs 0 1 0 sc 0 0 100 100 re f', () => ({})],
    [
      'a picture',
      `${FILL} /I Do`,
      ({ image }) => ({ resources: { XObject: { I: image('\xff\0\0', { ColorSpace: 'DeviceRGB' }) } } }),
    ],
    ['an inline picture that ends in a blank', `${FILL} BI /W 1 /H 1 /BPC 8 /CS /RGB ID \xff\r\n\nEI`, () => ({})],
    [
      'an indexed inline picture',
      `${FILL} BI /W 1 /H 1 /BPC 8 /CS [/I /RGB 0 <00ff00>] /F /AHx ID 00>\r\nEI`,
      () => ({}),
    ],
    [
      'a spot colour',
      '/S cs 1 scn 0 0 100 100 re f',
      () => ({ resources: { ColorSpace: { S: ['Separation', 'Blau', 'DeviceRGB', ramp] } } }),
    ],
    [
      'a shading',
      '/S sh',
      () => ({
        resources: {
          Shading: { S: { ShadingType: 2, ColorSpace: 'DeviceRGB', Coords: [0, 0, 100, 0], Function: ramp } },
        },
      }),
    ],
    [
      'a form that uses the fonts of its page',
      '/X Do',
      ({ form }) => ({
        resources: { Font: { F: helvetica() }, XObject: { X: form('1 0 0 rg BT /F 99 Tf 9 9 Td (M) Tj ET') } },
      }),
    ],
    [
      'a drawn glyph',
      'BT /T 100 Tf (a) Tj ET',
      ({ stream }) => {
        // The colour is set inside the glyph's own drawing. It starts with d0 because a glyph
        // begun with d1 may not set colours.
        const glyphs = {
          CharProcs: { a: stream('1 0 d0 1 0 0 rg 0 0 1 1 re f', {}) },
          Encoding: { Differences: [97, 'a'] },
        };
        // The identity matrix makes the glyph's square one unit of text space, so a size of 100
        // draws it 100 wide and high.
        const sizes = {
          FontBBox: [0, 0, 1, 1],
          FontMatrix: [1, 0, 0, 1, 0, 0],
          FirstChar: 97,
          LastChar: 97,
          Widths: [1],
        };
        return { resources: { Font: { T: { Type: 'Font', Subtype: 'Type3', ...glyphs, ...sizes } } } };
      },
    ],
  ];

  test.each(CASES)('%s looks as before', async (_, content, make) => {
    const doc = await documentWith(content, make);
    // Has to be saved before the conversion, which changes the same document.
    const before = await savePdf(doc);
    // The array is evaluated from left to right: RGB is found, one use is converted, and none is
    // left.
    expect([hasDeviceRgb(doc), await convertDeviceRgb(doc), hasDeviceRgb(doc)]).toEqual([true, 1, false]);
    const [old, now] = await Promise.all(
      [before, await savePdf(doc)].map(async (bytes) => (await popplerPicture(bytes, 20))!.pixels),
    );
    // Something dark must have been drawn; two empty pages would also look alike.
    expect(Math.min(...old)).toBeLessThan(100);
    // Colours that pass through a profile may shift a little, so each value may differ by less
    // than 12 of 255.
    expect(Math.max(...old.map((value, index) => Math.abs(value - now[index])))).toBeLessThan(12);
  });

  test('takes a free name, keeps every sample, and leaves a document without RGB alone', async () => {
    // The first name is taken by another space, which forces the number. The pixel's three bytes
    // are "a", CR and LF, and the LF after them belongs to the syntax.
    const doc = await documentWith('0 0 1 RG BI /W 1 /H 1 /BPC 8 /CS /RGB ID a\r\n\nEI', () => ({
      resources: { ColorSpace: { PVsRGB: 'DeviceGray' } },
    }));
    await convertDeviceRgb(doc);
    expect(contentOf(doc)).toBe('/PVsRGB1 CS 0 0 1 SC /PVImg1 Do');
    const image = entryAt(dictAt(pageResources(doc.getPage(0)), 'XObject'), 'PVImg1') as PDFRawStream;
    // One pixel of three 8-bit samples is three bytes. Trimming line ends instead of counting
    // would have cut into the colour.
    expect(decodeLatin1(image.contents)).toBe('a\r\n');

    // The string passes the quick search for bytes, and only parsing shows that it holds no
    // operator.
    const gray = await documentWith('0 g (RG rg) Tj');
    const objects = gray.context.enumerateIndirectObjects();
    expect(await convertDeviceRgb(gray)).toBe(0);
    // The same objects as before: no profile was registered, and the page gained no resources.
    expect(gray.context.enumerateIndirectObjects()).toEqual(objects);
  });

  test('a space that contains itself ends with an error', async () => {
    const doc = await documentWith('', ({ context }) => {
      // The reference is reserved first, so that the array can name itself as its base.
      const ref = context.nextRef();
      context.assign(ref, context.obj(['Indexed', ref, 0, text('')]));
      return { resources: { ColorSpace: { C: ref } } };
    });
    // The search ends without a hit on such a space, while the conversion, which follows the bases
    // itself, stops at its depth limit.
    expect(hasDeviceRgb(doc)).toBe(false);
    await expect(convertDeviceRgb(doc)).rejects.toThrow('auf sich selbst');
  });
});
