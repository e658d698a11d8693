/*
 * Builds files that carry marks of conformance, changes them and checks which marks survive the
 * saving. The result is loaded afresh from its bytes, so that the claims are read from the saved
 * file and not from the document in memory. The bytes from before the change go along as a
 * baseline, since only failures that the change brought may cost a claim. Where a mark is lost,
 * the sentences that explain it to the reader are compared too.
 */
import { type PDFDocument, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { addStickyNote } from '../annotations/builders/add-annotations.ts';
import { addLink } from '../annotations/links/links.ts';
import { deletePages } from '../pages/operations/delete-pages.ts';
import { duplicatePages, insertPdfFile } from '../pages/operations/insert-pages.ts';
import { writePageContent } from '../pdf/content/page-content.ts';
import { loadPdf, savePdf } from '../pdf/document.ts';
import { appendToPdf } from '../pdf/incremental-save.ts';
import { claimPdfUa } from '../pdf/metadata/xmp-claims.ts';
import { dictAt, dictsAt, entryAt, nameAt, pdfName } from '../pdf/objects/dict-entries.ts';
import { sanitizeDocument } from '../protection/sanitising/sanitize-document.ts';
import { createShareCopy } from '../protection/sharing/share-copy.ts';
import { DEFAULT_POLICY } from '../protection/sharing/sharing-policy.ts';
import { documentOf, literal, setEntries, show } from './accessibility/page-fixture.ts';
import { readConformanceClaims } from './conformance-claims.ts';
import { makePdfA } from './pdfa/make-pdfa.ts';
import { missingFonts } from './pdfa/missing-fonts.ts';
import { makePdfX } from './pdfx/make-pdfx.ts';
import { readPrintProfile } from './pdfx/print-profile.ts';
import { printerProfileBytes } from './print/print-fixture.ts';
import { appendTrueClaims, saveWithTrueClaims } from './true-claims.ts';

/** Two pages, each with one tagged paragraph. It follows both standards. */
async function archived(): Promise<Uint8Array> {
  const doc = await documentOf(...['Eins', 'Zwei'].map((word) => `/P <</MCID 0>> BDC ${show(word, 50, 700)} EMC`));
  const { context, catalog } = doc;
  // The number of the root is reserved first, because each element names the root as its parent
  // before the root itself can be written with its list of elements.
  const root = context.nextRef();
  const tags = doc.getPages().map(({ node, ref }, page) => {
    setEntries(node, { StructParents: page });
    return context.register(literal(context, { Type: 'StructElem', S: 'P', P: root, Pg: ref, K: 0 }));
  });
  // Gives `[0, [tag], 1, [tag]]`: the key is the page's `StructParents`, and the place in the
  // inner array is the `MCID` of the content, here 0. If one of them changes, the content no
  // longer finds its element.
  const ParentTree = { Nums: tags.flatMap((tag, page) => [page, [tag]]) };
  context.assign(root, literal(context, { Type: 'StructTreeRoot', K: tags, ParentTree, ParentTreeNextKey: 2 }));
  setEntries(catalog, { StructTreeRoot: root, MarkInfo: { Marked: true } });
  doc.setTitle('Bericht', { showInWindowTitleBar: true });
  doc.setLanguage('de-DE');
  await makePdfA(doc);
  claimPdfUa(doc);
  return savePdf(doc);
}

/**
 * The order matters: claims are read in it and lost ones are reported in it, and the comparisons
 * below are exact.
 */
const BOTH = ['PDF/A-2b', 'PDF/UA-1'];

// Each row holds the change in words, the claims that must be left after it, and the change
// itself.
test.each<[string, string[], (doc: PDFDocument) => unknown]>([
  ['a page is deleted', BOTH, (doc) => deletePages(doc, [0])],
  ['a note is written', BOTH, (doc) => addStickyNote(doc, 0, [50, 50], { color: [1, 0, 0], contents: 'Hm' })],
  ['a link is added', BOTH, (doc) => addLink(doc, 0, [50, 50, 90, 60], { kind: 'uri', uri: 'https://example.org' })],
  ['a page is copied with its tags', BOTH, (doc) => duplicatePages(doc, [0])],
  [
    'a picture loses its description',
    ['PDF/A-2b'],
    (doc) => dictsAt(dictAt(doc.catalog, 'StructTreeRoot')!, 'K')[0].set(pdfName('S'), pdfName('Figure')),
  ],
  [
    'a page without tags and fonts is inserted',
    [],
    async (doc) => insertPdfFile(doc, await savePdf(await documentOf(show('Fremd', 50, 700))), 1),
  ],
  [
    'a font gives its letters other widths than its file',
    [],
    (doc) => {
      // The dictionary then gives 9 for each width, while the embedded file keeps its own. If the
      // font weren't found under `F`, nothing would change and the case would fail, as both claims
      // would stay.
      const font = dictAt(dictAt(doc.getPage(0).node.Resources(), 'Font'), 'F');
      font?.set(pdfName('Widths'), doc.context.obj(Array(224).fill(9)));
    },
  ],
  [
    'a field without a label is added',
    ['PDF/A-2b'],
    (doc) => setEntries(doc.getPage(0).node, { Annots: [doc.context.register(widget(doc))] }),
  ],
])('when %s, the file claims %j', async (_, claims, change) => {
  const before = await archived();
  const doc = await loadPdf(before);
  // Without this check, a row that expects no claims would also pass for a file that never had
  // one.
  expect(readConformanceClaims(doc)).toEqual(BOTH);
  await change(doc);
  const { bytes, lost } = await saveWithTrueClaims(doc, before);
  const saved = await loadPdf(bytes);
  expect(readConformanceClaims(saved)).toEqual(claims);
  if (claims.includes('PDF/UA-1'))
    for (const { node } of saved.getPages())
      if (entryAt(node, 'Annots')) expect(nameAt(node, 'Tabs'), 'the tabulator key follows the tags').toBe('S');
  // A sentence begins with its claim, as in "PDF/UA-1 gilt nicht mehr", and a claim holds no
  // blank, so the first word is enough to tell which one was lost.
  expect(lost.map((sentence) => sentence.split(' ')[0])).toEqual(BOTH.filter((claim) => !claims.includes(claim)));
});

test('a text box that was appended in a font of the reader is drawn anew, and the file keeps its marks', async () => {
  const before = await archived();
  const written = await appendToPdf(before, (doc) => {
    const { context } = doc;
    // Names Helvetica without a font file. PDF/A asks for embedded fonts, so this look would cost
    // the mark if it stayed.
    const Font = { F: { Type: 'Font', Subtype: 'Type1', BaseFont: 'Helvetica' } };
    const look = context.stream('BT /F 9 Tf (Hm) Tj ET', {
      Subtype: 'Form',
      BBox: [0, 0, 90, 20],
      Resources: { Font },
    });
    const box = { Type: 'Annot', Subtype: 'FreeText', F: 4, Rect: [50, 50, 140, 70], DA: PDFString.of('/F 9 Tf 0 g') };
    const Annots = [
      context.register(literal(context, { ...box, Contents: PDFString.of('Hm'), AP: { N: context.register(look) } })),
    ];
    setEntries(doc.getPage(0).node, { Annots });
  });
  const { bytes, lost } = await appendTrueClaims(written, before);
  const doc = await loadPdf(bytes);
  expect([lost, readConformanceClaims(doc), missingFonts(doc, true)]).toEqual([[], BOTH, []]);
  // The new look is appended as well: what was written before must stay byte for byte, or earlier
  // signatures would no longer match.
  expect(bytes.subarray(0, written.length)).toEqual(written);
});

test('a print file stays one until something is written in colours that mean nothing to the press', async () => {
  const printed = await documentOf('');
  await makePdfX(printed, { ...readPrintProfile(await printerProfileBytes()), description: 'Haus' }, 'Flyer');
  const before = await savePdf(printed);
  // Loads the print file anew for each content, so that the second call doesn't build on the
  // first.
  const claimsAfter = async (content: string) => {
    const doc = await loadPdf(before);
    writePageContent(doc, doc.getPage(0), new TextEncoder().encode(content));
    return readConformanceClaims(await loadPdf((await saveWithTrueClaims(doc, before)).bytes));
  };
  // `k` sets a fill in CMYK, here pure black, which are the inks of the press. `rg` below sets red
  // in device RGB, which the print profile doesn't describe.
  expect(await claimsAfter('0 0 0 1 k 9 9 9 9 re f')).toEqual(['PDF/X-4']);
  expect(await claimsAfter('1 0 0 rg 9 9 9 9 re f')).toEqual([]);
});

/** In the form, with an empty look. */
function widget(doc: PDFDocument) {
  const { context } = doc;
  const N = context.register(context.stream('', { Subtype: 'Form', BBox: [0, 0, 9, 9], Resources: {} }));
  // There is no `TU` entry, the tooltip that serves as the label of a field. Its absence is what
  // costs PDF/UA in the case above, while the empty look keeps PDF/A content.
  const field = literal(context, { Type: 'Annot', Subtype: 'Widget', FT: 'Tx', F: 4, Rect: [0, 0, 9, 9], AP: { N } });
  setEntries(doc.catalog, { AcroForm: { Fields: [field] } });
  return field;
}

test('a copy for others keeps both marks; cleaned of its title, the document says why it is no PDF/UA', async () => {
  const before = await archived();
  const { bytes } = await createShareCopy(before, undefined, DEFAULT_POLICY);
  expect(readConformanceClaims(await loadPdf(bytes))).toEqual(BOTH);
  const doc = await loadPdf(before);
  sanitizeDocument(doc, { metadata: true });
  const { bytes: cleaned, lost } = await saveWithTrueClaims(doc, before);
  expect(readConformanceClaims(await loadPdf(cleaned))).toEqual(['PDF/A-2b']);
  // Exactly one sentence: PDF/A survives the loss of the title, and the reason for PDF/UA names
  // the missing title among what isn't met.
  expect(lost).toEqual([expect.stringMatching(/^PDF\/UA-1 gilt nicht mehr, .*„Titel in den Metadaten“/)]);
});
