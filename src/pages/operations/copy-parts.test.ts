/*
 * Follows what belongs to a whole document, such as attachments, scripts, colour profile,
 * protection level and e-invoice data, through extracting, splitting, merging, inserting and
 * deleting pages. Most tests build small invoices with `invoice`, send them through an operation
 * and read the saved result with `partsOf`. Others check the notes that tell people what stays
 * behind or stops counting as an invoice. A name of `factur-x.xml` together with the invoice entry
 * in the metadata stands for a valid e-invoice; a numbered name such as `factur-x (1).xml` stands
 * for data that are kept but no longer count.
 */
import { PDFHexString, PDFName, PDFString } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { expectQpdfAccepts } from '../../../scripts/judges/pdf-judges.ts';
import { allFields } from '../../forms/fields/form-fields.ts';
import { attachFile, embeddedFileBytes, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { readXmpText, replaceXmp } from '../../pdf/catalog-metadata.ts';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { flattenNameTree } from '../../pdf/object-readers.ts';
import { dictAt, dictsAt, ensureDict } from '../../pdf/objects/dict-entries.ts';
import { addRedactionMark } from '../../protection/redaction/redaction-marks.ts';
import { MARKED_TEXT_WARNING } from '../../protection/sanitising/staying-text.ts';
import { readProtectionLevel, writeProtectionLevel } from '../../protection/sharing/protection-level.ts';
import type { LevelId } from '../../protection/sharing/sharing-policy.ts';
import {
  extractNotes,
  insertionNote,
  invoiceDataNote,
  missingNote,
  printLayoutNote,
  splitNotes,
} from '../copy-notes.ts';
import { mergePdfs } from '../merge/merge-pdfs.ts';
import { numberedPages } from '../pages-fixture.ts';
import { splitIntoParts } from '../split/split-document.ts';
import { deletePages } from './delete-pages.ts';
import { extractPages, insertPdfFile } from './insert-pages.ts';
import { endDeletedInvoices, numberInvoices } from './several-invoices.ts';

/**
 * The attribute `DocumentFileName` is what `partsOf` looks for to tell whether the metadata still
 * declare an e-invoice.
 */
const DESCRIPTION = `<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
<rdf:Description xmlns:fx="urn:factur-x:pdfa:CrossIndustryDocument:invoice:1p0#" fx:DocumentFileName="factur-x.xml"/>
</rdf:RDF></x:xmpmeta>`;

/** Two pages with the invoice's XML, a script that fields share, a colour profile and a protection level. */
async function invoice(xml: string, level?: LevelId, profile = 'sRGB'): Promise<Uint8Array> {
  // Two pages are the least that can be torn apart, which is what ends an invoice.
  const doc = await numberedPages(2);
  const { context, catalog } = doc;
  attachFile(doc, 'factur-x.xml', new TextEncoder().encode(xml), { relationship: 'Alternative' });
  const script = context.obj({ S: 'JavaScript', JS: PDFString.of('function brutto() {}') });
  ensureDict(catalog, 'Names').set(PDFName.of('JavaScript'), context.obj({ Names: [PDFString.of('Summen'), script] }));
  // The profile is plain text and no real colour profile. That is enough, because profiles are
  // compared by their content: "sRGB" and "Fogra" count as different.
  const DestOutputProfile = context.register(context.stream(profile, { N: 3 }));
  catalog.set(PDFName.of('OutputIntents'), context.obj([{ S: 'GTS_PDFA1', DestOutputProfile }]));
  replaceXmp(doc, DESCRIPTION);
  writeProtectionLevel(doc, level);
  return savePdf(doc);
}

/**
 * Takes saved bytes and not a document, so that what it reports has survived writing and loading.
 * qpdf has to accept the file first, so a broken structure fails before any comparison.
 */
async function partsOf(bytes: Uint8Array) {
  await expectQpdfAccepts(bytes);
  const doc = await loadPdf(bytes);
  return {
    files: listEmbeddedFiles(doc).map(({ id }) => id),
    scripts: flattenNameTree(doc, 'JavaScript').length,
    intents: dictsAt(doc.catalog, 'OutputIntents').length,
    isInvoice: readXmpText(doc).includes('DocumentFileName'),
    level: readProtectionLevel(doc),
  };
}

// `[1, 0]` has all pages, only in another order, and stays an invoice. `[1]` lacks one, so the XML
// is renamed and the metadata lose the invoice entry, while script, profile and level come along
// in both cases.
test.each([
  [[1, 0], 'factur-x.xml', true, ''],
  [[1], 'factur-x (1).xml', false, 'Als E-Rechnung gilt nur das Original.'],
])(
  'extracted pages %j have what belongs to the whole document, which is an e-invoice with all pages only',
  async (pages, name, isInvoice, note) => {
    const source = await invoice('<Rechnung/>', 'vertraulich');
    const bytes = await extractPages(source, pages);
    expect(await partsOf(bytes)).toEqual({ files: [name], scripts: 1, intents: 1, isInvoice, level: 'vertraulich' });
    expect(missingNote(await loadPdf(source), [pages])).toBe(note);
    // The renamed file has to be found by another program too, with its content unchanged.
    const { files } = await runJudge('pdfdetach', ['-saveall', 'a.pdf'], { 'a.pdf': bytes });
    expect(new TextDecoder().decode(files[name])).toBe('<Rechnung/>');
  },
);

test('who deletes pages reads that the data of an e-invoice are still there', async () => {
  const note = ' Die Daten der E-Rechnung sind noch im Dokument, als Anlage „factur-x.xml“.';
  // The space at the start belongs to the note, which thereby can follow another sentence.
  expect(invoiceDataNote(await loadPdf(await invoice('<Rechnung/>')))).toBe(note);
  expect(invoiceDataNote(await numberedPages(1))).toBe('');
});

test('of the parts of a document the first has its attachments, also where a page names them', async () => {
  const source = await loadPdf(await invoice('<Rechnung/>'));
  // The second page now refers to the attachment itself. Copying that page must not pull the file
  // into the second part through this entry.
  source.getPage(1).node.set(PDFName.of('AF'), source.context.obj([listEmbeddedFiles(source)[0].spec]));
  const parts = await splitIntoParts(await savePdf(source), [[0], [1]]);
  // All objects are searched, not just the list of attachments, because a file that was copied but
  // is listed nowhere would still be in the part.
  const objects = (await loadPdf(parts[1].bytes)).context.enumerateIndirectObjects();
  expect(objects.filter(([, object]) => String(object).includes('/EmbeddedFile'))).toEqual([]);
  const found = await Promise.all(parts.map(({ bytes }) => partsOf(bytes)));
  // The first part has only one of the two pages, hence the numbered name. Scripts go into both
  // parts, since fields in either may call them.
  expect(found.map(({ files, scripts }) => [files, scripts])).toEqual([
    [['factur-x (1).xml'], 1],
    [[], 1],
  ]);
});

test('merged files keep all attachments, and what they have in common once', async () => {
  const [one, two] = [await invoice('<Eins/>', 'oeffentlich'), await invoice('<Zwei/>', undefined, 'Fogra')];
  // The same file twice adds nothing new: attachment, script and profile are recognised by their
  // content, and the result still counts as one invoice.
  const twice = await partsOf(await mergePdfs([{ bytes: one }, { bytes: one }]));
  const parts = { files: ['factur-x.xml'], scripts: 1, intents: 1, isInvoice: true, level: 'oeffentlich' };
  expect(twice).toEqual(parts);
  const notes: string[] = [];
  const both = await partsOf(await mergePdfs([{ bytes: one }, { bytes: two }], { note: (text) => notes.push(text) }));
  const files = ['factur-x (1).xml', 'factur-x (2).xml'];
  // Two different invoices make neither the invoice of the whole, so both are numbered. The script
  // is the same in both and comes once, differing profiles are dropped altogether, and a file
  // without a level leaves the merged one without a level too.
  expect(both).toEqual({ files, scripts: 1, intents: 0, isInvoice: false, level: undefined });
  expect(notes).toContainEqual(expect.stringContaining('nicht als E-Rechnung'));
});

// Neither the file name nor a relationship gives this invoice away, only its XML. The root element
// comes after a comment of over 6000 characters that contains something like a tag, and it has a
// namespace prefix, so a look at the first tag or the first few bytes would miss it.
test('an invoice under the name that its seller gave it counts among several', async () => {
  const received = await numberedPages(1);
  attachFile(
    received,
    'RE-7.xml',
    new TextEncoder().encode(
      `<?xml version="1.0"?><!-- <Beleg> ${'Nutzungsrechte '.repeat(400)}--><ubl:Invoice xmlns:ubl="u"/>`,
    ),
  );
  expect(invoiceDataNote(received)).toContain('„RE-7.xml“');
  const notes: string[] = [];
  const files = [{ bytes: await savePdf(received) }, { bytes: await invoice('<Zwei/>') }];
  const merged = await mergePdfs(files, { note: (text) => notes.push(text) });
  const { isInvoice, files: names } = await partsOf(merged);
  // The seller's name stays as it was; only the standard name, by which programs would find the
  // data, is given up for a numbered one.
  expect([isInvoice, names]).toEqual([false, ['RE-7.xml', 'factur-x (1).xml']]);
  expect(notes).toContainEqual(expect.stringContaining('nicht als E-Rechnung'));
  const taken = await loadPdf(merged);
  // Page 0 is the received invoice and page 1 the first page of the other, so these two pages
  // touch both invoices, while page 0 alone touches one.
  expect(extractNotes(taken, [0, 1])).toContain('die Daten von 2 E-Rechnungen');
  expect(extractNotes(taken, [0])).not.toContain('E-Rechnungen');
});

// Pages 0 and 1 are the first invoice, 2 is the letter, 3 and 4 are the second invoice. The data
// go to the part with the first page of their invoice, so `[4]` gets none. A part counts as an
// invoice if it holds the data of just one and all its pages: `[0, 1, 2, 3]` has two sets of data
// and counts as none.
test.each([
  ['as they were', [[0, 1], [2], [3, 4]], ['<Eins/> as invoice', '', '<Zwei/> as invoice']],
  [
    'with the letter between them',
    [
      [0, 1, 2],
      [3, 4],
    ],
    ['<Eins/> as invoice', '<Zwei/> as invoice'],
  ],
  ['through the first', [[0], [1, 2, 3, 4]], ['<Eins/>', '<Zwei/> as invoice']],
  ['through both', [[0], [1, 2, 3], [4]], ['<Eins/>', '<Zwei/>', '']],
  ['without the end', [[0, 1, 2, 3]], ['<Eins/>, <Zwei/>']],
])('two invoices that were merged around a letter are split %s: each has its own data', async (_, pages, expected) => {
  const files = [await invoice('<Eins/>'), await savePdf(await numberedPages(1)), await invoice('<Zwei/>')];
  const merged = await mergePdfs(files.map((bytes) => ({ bytes })));
  // The merged file goes through another merge before it is split, so the record of which pages
  // belong to which data has to survive being copied.
  const parts = await splitIntoParts(await mergePdfs([{ bytes: merged }]), pages);
  const found = parts.map(async ({ bytes }) => {
    const doc = await loadPdf(bytes);
    const texts = listEmbeddedFiles(doc).map((file) => new TextDecoder().decode(embeddedFileBytes(doc, file)));
    const { files: names, isInvoice } = await partsOf(bytes);
    // Name and metadata have to agree: the standard name is there exactly when the part is
    // declared an invoice.
    expect(names.includes('factur-x.xml')).toBe(isInvoice);
    return texts.join(', ') + (isInvoice ? ' as invoice' : '');
  });
  expect(await Promise.all(found)).toEqual(expected);
});

test('an invoice that pages of others were inserted into is split like merged ones', async () => {
  const doc = await loadPdf(await invoice('<Eins/>'));
  // Noted before anything is inserted, since afterwards the document's own attachments could not
  // be told from those that came with the pages.
  const own = new Set(listEmbeddedFiles(doc).map(({ id }) => id));
  await insertPdfFile(doc, await invoice('<Zwei/>'), 2);
  // Inserting at 1 lands between the two pages of the first invoice. The order is then Eins, Drei,
  // Drei, Eins, Zwei, Zwei, which gives the parts `[0, 3]`, `[1, 2]` and `[4, 5]` below.
  await insertPdfFile(doc, await invoice('<Drei/>'), 1);
  numberInvoices(doc, own);
  // Pages 1 and 2 are the whole of one invoice and lack nothing; page 1 alone is half of it.
  const notes = [[1, 2], [1]].map((pages) => missingNote(doc, [pages]));
  expect(notes).toEqual(['', 'Als E-Rechnung gilt nur das Original.']);
  const parts = await splitIntoParts(await savePdf(doc), [
    [0, 3],
    [1, 2],
    [4, 5],
  ]);
  const found = parts.map(async ({ bytes }) => {
    const { files } = await runJudge('pdfdetach', ['-saveall', 'a.pdf'], { 'a.pdf': bytes });
    return new TextDecoder().decode(files['factur-x.xml']);
  });
  // Each part has its data under the standard name again, although the document they came from
  // held three invoices.
  expect(await Promise.all(found)).toEqual(['<Eins/>', '<Drei/>', '<Zwei/>']);
});

// Pages 0 and 1 are the invoice, 2 is the letter. Losing one page does not end the invoice by
// itself; losing all of them does, and so does losing a page when the third value says that the
// leaving pages show the invoice.
test.each([
  ['a letter', [2], false, true],
  ['a page of the invoice', [0], false, true],
  ['all pages of the invoice', [0, 1], false, false],
  ['the page that shows the invoice', [0], true, false],
])('a document of an invoice and a letter without %s', async (_, leaving, areInvoice, isInvoice) => {
  const files = [await invoice('<Eins/>'), await savePdf(await numberedPages(1))];
  const doc = await loadPdf(await mergePdfs(files.map((bytes) => ({ bytes }))));
  // Nothing is deleted here: the function gets the indices of the pages that are to leave and
  // changes only the name and the metadata.
  endDeletedInvoices(doc, leaving, areInvoice);
  const name = isInvoice ? 'factur-x.xml' : 'factur-x (1).xml';
  expect(await partsOf(await savePdf(doc))).toMatchObject({ files: [name], isInvoice });
});

test('before a document is split it is said who gets which attachments', async () => {
  const [one, two] = [await invoice('<Eins/>'), await invoice('<Zwei/>')];
  // Both invoices came in with pages of their own, so each part can get the data that belong to
  // its pages.
  const merged = await loadPdf(await mergePdfs([{ bytes: one }, { bytes: two }]));
  expect(splitNotes(merged)).toEqual({
    hints: [expect.stringContaining('mit denen sie ins Dokument gekommen sind.'), expect.stringContaining('ein Teil')],
  });
  const attached = await loadPdf(one);
  // This second invoice was attached by hand and has no pages of its own. Nothing says which part
  // it belongs to, so the attachments go to the first part and a warning is added.
  attachFile(attached, 'zweite.xml', new TextEncoder().encode('<Invoice>2</Invoice>'));
  expect(splitNotes(attached)).toEqual({
    hints: ['Die Anlagen kommen in den ersten Teil.', 'Als E-Rechnung gilt nur das Original, keiner der Teile.'],
    warning: expect.stringContaining('von 2 E-Rechnungen'),
  });
});

test('the data of an invoice whose pages are deleted stay in the document when others leave it', async () => {
  const files = [await invoice('<Eins/>'), await invoice('<Zwei/>')];
  const doc = await loadPdf(await mergePdfs(files.map((bytes) => ({ bytes }))));
  // Pages 2 and 3 are the whole second invoice. Its data stay in the document but have no page
  // left to follow, so no part gets them and the hint says so.
  deletePages(doc, [2, 3]);
  expect(splitNotes(doc).hints).toContain('Anlagen, deren Seiten gelöscht sind, bleiben im Original.');
  const [first] = await splitIntoParts(await savePdf(doc), [[0], [1]]);
  // Only the first invoice's data arrive, numbered because the part has one of its two pages.
  expect((await partsOf(first.bytes)).files).toEqual(['factur-x (1).xml']);
});

/**
 * The same invoice as in `UBL` below, with number, date, seller and total written in another way.
 * `ram:ID` occurs twice: first as the number of the invoice, then as the seller's own.
 */
const CII = (total: string) => `<rsm:CrossIndustryInvoice xmlns:rsm="r" xmlns:ram="a" xmlns:udt="u">
<rsm:ExchangedDocument><ram:ID>RE-1</ram:ID><ram:IssueDateTime><udt:DateTimeString format="102">20261203</udt:DateTimeString>
</ram:IssueDateTime></rsm:ExchangedDocument><ram:SellerTradeParty><ram:ID>7</ram:ID><ram:Name>Yılmaz</ram:Name></ram:SellerTradeParty>
<ram:SpecifiedTradeSettlementHeaderMonetarySummation><ram:GrandTotalAmount>${total}</ram:GrandTotalAmount>
</ram:SpecifiedTradeSettlementHeaderMonetarySummation></rsm:CrossIndustryInvoice>`;
/**
 * `CustomizationID` comes before the number, and the party has a trading name besides the
 * registered one. Whoever compares the two formats has to pick the right element, and to take
 * 119.00 for 119 and 2026-12-03 for 20261203.
 */
const UBL = `<Invoice xmlns="i" xmlns:cbc="b" xmlns:cac="a"><cbc:CustomizationID>x</cbc:CustomizationID><cbc:ID>RE-1</cbc:ID>
<cbc:IssueDate>2026-12-03</cbc:IssueDate><cac:AccountingSupplierParty><cac:PartyName><cbc:Name>Bad</cbc:Name></cac:PartyName>
<cbc:RegistrationName>Yılmaz</cbc:RegistrationName></cac:AccountingSupplierParty>
<cbc:TaxInclusiveAmount currencyID="EUR">119.00</cbc:TaxInclusiveAmount></Invoice>`;

// Two files about one invoice count as one, so the standard name stays. With a total of 238
// instead of 119 they are two invoices, and neither speaks for the document.
test.each([
  ['the same file', CII('119'), true],
  ['the same invoice in another format', UBL, true],
  ['one of its number over another total', CII('238'), false],
])('an e-invoice that also holds %s under its number, behind a letter', async (_, other, isInvoice) => {
  const doc = await loadPdf(await invoice(CII('119')));
  attachFile(doc, 'RE-1.xml', new TextEncoder().encode(other));
  // The letter comes first, so the invoice joins a document that already has pages and does not
  // simply found it.
  const letter = await savePdf(await numberedPages(1));
  const merged = await partsOf(await mergePdfs([{ bytes: letter }, { bytes: await savePdf(doc) }]));
  const name = isInvoice ? 'factur-x.xml' : 'factur-x (1).xml';
  // Sorted, since the order of attachments does not matter here. Capitals sort before small
  // letters, which puts `RE-1.xml` first.
  expect([merged.files.toSorted(), merged.isInvoice]).toEqual([['RE-1.xml', name], isInvoice]);
});

// What clashes are functions, not the entries that hold them: both entries are called "Summen" in
// each case. Equal functions clash only if they name a field, because "a" then means the field of
// the first form. `brutto` and `netto` can live side by side.
test.each([
  ['the same script', 'function brutto() {}', 'function brutto() {}', false],
  ['another of its name', 'function brutto() { return 1 }', 'function brutto() { return 2 }', true],
  ['one that names a field', 'function brutto() { getField("a") }', 'function brutto() { getField("a") }', true],
  ['another script', 'function brutto() { return 1 }', 'function netto() { return 2 }', false],
])('a form that comes to another with %s', async (_, one, two, isNamed) => {
  const withScript = async (JS: string) => {
    const doc = await numberedPages(1);
    doc.addJavaScript('Summen', JS);
    // pdf-lib writes an added script into the document only when it is flushed.
    await doc.flush();
    return savePdf(doc);
  };
  const notes: string[] = [];
  const files = [{ bytes: await withScript(one) }, { bytes: await withScript(two) }];
  await mergePdfs(files, { note: (text) => notes.push(text) });
  expect(notes.some((text) => text.includes('das gleichnamige Skript brutto'))).toBe(isNamed);
});

test('merging says that a file is only marked for redaction', async () => {
  const doc = await numberedPages(1);
  // Saved before the mark is added, so the two files differ in nothing but the mark.
  const plain = await savePdf(doc);
  addRedactionMark(doc, 0, { rect: [10, 10, 50, 20] }, { reason: '' });
  const marked = await savePdf(doc);
  const notesOn = async (...files: Uint8Array[]) => {
    const notes: string[] = [];
    await mergePdfs(
      files.map((bytes) => ({ bytes })),
      { note: (text) => notes.push(text) },
    );
    return notes;
  };
  // Compared as whole lists: two plain files give no note at all, and the marked one gives just
  // this one.
  expect([await notesOn(plain, plain), await notesOn(plain, marked)]).toEqual([[], [MARKED_TEXT_WARNING]]);
});

test('an invoice with the pages of another keeps its data under the name by which programs find them', async () => {
  const doc = await loadPdf(await invoice('<Eins/>'));
  const own = new Set(listEmbeddedFiles(doc).map(({ id }) => id));
  // The inserted pages come first, yet the document's own invoice keeps the standard name: what
  // counts is `own`, not the order of the pages.
  await insertPdfFile(doc, await invoice('<Zwei/>'), 0);
  expect(numberInvoices(doc, own)).toContain('nur die bisherige');
  const { files } = await runJudge('pdfdetach', ['-saveall', 'a.pdf'], { 'a.pdf': await savePdf(doc) });
  const texts = ['factur-x.xml', 'factur-x (2).xml'].map((name) => new TextDecoder().decode(files[name]));
  expect(texts).toEqual(['<Eins/>', '<Zwei/>']);
});

// Only text that cannot be seen on the page is lost in print. A highlight without text loses
// nothing, and a `FreeText` comment shows its text on the page itself.
test.each([
  ['Text', 'Bitte prüfen', 'Nur im Original: die Texte der Kommentare.'],
  ['Highlight', '', ''],
  ['FreeText', 'Steht auf der Seite', ''],
])('a print layout of a page with %s "%s" says "%s"', async (Subtype, text, note) => {
  const doc = await numberedPages(1);
  const comment = { Type: 'Annot', Subtype, Rect: [0, 0, 9, 9], Contents: PDFHexString.fromText(text) };
  doc.getPage(0).node.set(PDFName.of('Annots'), doc.context.obj([comment]));
  expect(printLayoutNote(doc)).toBe(note);
});

// Field and widget are one object here, listed both on the page and in the form, so the copy has
// to drop it in both places.
test('a signature stays with its file; only its look comes along, as part of the page', async () => {
  const doc = await numberedPages(1);
  const { context } = doc;
  const V = context.register(context.obj({ Type: 'Sig', ByteRange: [0, 1, 2, 3] }));
  const AP = { N: context.register(context.stream('', { Subtype: 'Form', BBox: [0, 0, 9, 9] })) };
  const T = PDFString.of('Unterschrift');
  const field = context.register(
    context.obj({ Type: 'Annot', Subtype: 'Widget', FT: 'Sig', T, Rect: [0, 0, 9, 9], AP, V }),
  );
  doc.getPage(0).node.set(PDFName.of('Annots'), context.obj([field]));
  doc.catalog.set(PDFName.of('AcroForm'), context.obj({ Fields: [field], SigFlags: 3 }));
  expect([missingNote(doc, []), insertionNote(doc)]).toEqual(
    Array(2).fill('Nur im Original: die digitalen Signaturen.'),
  );
  // Loaded anew so that the attachment goes into a second document; `doc` is extracted from below
  // and stays without it.
  const withFile = await loadPdf(await savePdf(doc));
  await withFile.attach(new Uint8Array(9), 'rechnung.xml');
  await withFile.flush();
  expect(printLayoutNote(withFile)).toBe('Nur im Original: die Anlage „rechnung.xml“, die digitalen Signaturen.');
  const copy = await loadPdf(await extractPages(await savePdf(doc), [0]));
  // Neither the annotation nor the field is left, so nothing in the copy claims to be signed.
  expect([dictsAt(copy.getPage(0).node, 'Annots'), allFields(copy)]).toEqual([[], []]);
  const drawn = dictAt(copy.getPage(0).node.Resources(), 'XObject');
  // The appearance stream has become a single drawing among the page's resources.
  expect(drawn?.values()).toHaveLength(1);
});
