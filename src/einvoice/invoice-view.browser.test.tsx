/*
 * Checks in a real browser how an e-invoice is found in a PDF, shown on screen and turned into a
 * PDF of its own. Most tests build a small PDF in memory from the two fixtures, save it and open
 * it again with the renderer, so they work on what a reader of the file would get. Those that show
 * something share one React root, made before each test and unmounted after it. Rendering is
 * synchronous, while the search for the invoice is not, so expectations about the view wait for
 * their elements.
 */
import { PDFString } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { createPdf, savePdf } from '../pdf/document.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import { areInvoicePages, findEmbeddedInvoice } from './embedded-invoice.ts';
import cii from './fixtures/invoice.cii.xml?raw';
import ubl from './fixtures/invoice.ubl.xml?raw';
import { InvoicePage } from './invoice-page.tsx';
import { invoiceReader } from './invoice-reader.ts';
import { InvoiceView } from './invoice-view.tsx';
import { parseInvoice } from './reading/parse-invoice.ts';

const encode = (text: string) => new TextEncoder().encode(text);

/**
 * Builds a PDF with one empty page and attaches the files in the order given. Saving and reopening
 * makes the attachments pass through the file format and not just through memory.
 */
async function pdfWith(...files: [name: string, content: string][]): Promise<PDFDocumentProxy> {
  const pdf = await createPdf();
  pdf.addPage();
  for (const [name, content] of files) await pdf.attach(encode(content), name);
  return openRenderDocument(await savePdf(pdf));
}

let root: Root;
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
// Unmounts before the body is emptied, so React takes down its own nodes while they are still
// there.
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

/**
 * Renders into the same root each time, so a second call gives the mounted view a new proxy
 * instead of starting afresh. The late-search test relies on that. The view reads only id and
 * proxy, hence the partial document.
 */
const show = (proxy: PDFDocumentProxy) =>
  flushSync(() => root.render(<InvoiceView doc={{ id: 'a', proxy } as OpenDocument} />));

// The name decides what is looked at, the content what counts. The .txt file holds a real invoice
// and is still passed over, and the usual name in the list belongs to XML that is no invoice.
test('the first attachment that is an invoice counts, those with the usual names first', async () => {
  const files: [string, string][] = [
    ['Notiz.txt', cii],
    ['Rechnung.XML', ubl],
    ['Factur-X.xml', '<export/>'],
  ];
  const found = await findEmbeddedInvoice(await pdfWith(...files));
  expect(found).toMatchObject({ fileName: 'Rechnung.XML', xml: encode(ubl), invoice: { syntax: 'UBL' } });
  // Only the UBL file counts here: one file isn't named as XML, the other isn't an invoice.
  expect(found).toMatchObject({ count: 1 });
  // The same invoice in two formats, and another one.
  const both: typeof files = [['a.xml', cii], files[2], ['b.xml', ubl]];
  // Both fixtures carry the number 2026-118, so two files make one invoice. With RE-8 in a third
  // file the count below rises to 2.
  expect(await findEmbeddedInvoice(await pdfWith(...both))).toMatchObject({ count: 1 });
  const next = ubl.replace('2026-118', 'RE-8');
  expect(await findEmbeddedInvoice(await pdfWith(...both, ['c.xml', next]))).toMatchObject({ count: 2 });
  // An XML file that can't be read as an invoice gives 'invalid', whereas with no XML file at all,
  // as in the last check, the result is null.
  expect(await findEmbeddedInvoice(await pdfWith(files[0], files[2]))).toBe('invalid');
  const draft = '<rsm:Invoice xmlns:rsm="urn:un:unece:uncefact:data:standard:CBFBUY:5"/>';
  expect(await findEmbeddedInvoice(await pdfWith(['ZUGFeRD-invoice.xml', draft]))).toBe('outdated');
  expect(await findEmbeddedInvoice(await pdfWith(files[0]))).toBeNull();
});

// Builds the file annotation by hand: a stream with the XML, a file specification pointing to it,
// and a note on the page pointing to that. Nothing is entered as an attachment of the document, so
// the search has to look at the pages too. The three zero bytes must be cut off before parsing.
test('an invoice that hangs on a page as a file is found, also where zeros fill up its end', async () => {
  const pdf = await createPdf();
  const { context } = pdf;
  const EF = { F: context.register(context.stream(encode(`${cii}\0\0\0`))) };
  const FS = context.register(context.obj({ Type: 'Filespec', F: PDFString.of('Daten.xml'), EF }));
  const note = { Type: 'Annot', Subtype: 'FileAttachment', Rect: [20, 20, 40, 40], FS };
  pdf.addPage().node.addAnnot(context.register(context.obj(note)));
  const found = await findEmbeddedInvoice(await openRenderDocument(await savePdf(pdf)));
  expect(found).toMatchObject({ fileName: 'Daten.xml', invoice: { syntax: 'CII' } });
});

// Both pages name the invoice number, but only the first also has the total of 152,90. The number
// alone is therefore not enough.
test('the pages that name number and total show the invoice, a list of hours for it does not', async () => {
  const pdf = await createPdf();
  for (const text of ['Rechnung 2026-118, Summe 152,90 EUR', 'Stunden zu Rechnung 2026-118: 7,75'])
    pdf.addPage().drawText(text);
  await pdf.attach(encode(cii), 'factur-x.xml');
  const proxy = await openRenderDocument(await savePdf(pdf));
  expect([await areInvoicePages(proxy, [0]), await areInvoicePages(proxy, [1])]).toEqual([true, false]);
});

// Means code 10 is shown as cash. The payment holds nothing else, so the page must cope without
// account, terms or list of means.
test('an invoice that was paid in cash says so, without an account or terms', async () => {
  const invoice = parseInvoice(ubl);
  flushSync(() => root.render(<InvoicePage invoice={{ ...invoice, payment: { meansCode: '10', means: [] } }} />));
  await expect.element(page.getByText('Bar', { exact: true })).toBeVisible();
});

// The first search hangs until answerLate is called, by which time a second document is on screen.
// Its answer, no attachments, would lead to the message that there is no invoice, and that must
// not appear.
test('a search that ends late never replaces a newer one', async () => {
  // A placeholder for the type checker. The promise runs its executor at once, so the real
  // resolver is in place before it is used.
  let answerLate = (_: unknown) => {};
  const late = new Promise((resolve) => {
    answerLate = resolve;
  });
  show({ getAttachments: () => late } as unknown as PDFDocumentProxy);
  await expect.element(page.getByText('Wird gelesen …')).toBeVisible();
  show(await pdfWith(['factur-x.xml', cii]));
  await expect.element(page.getByRole('heading', { name: 'Rechnung 2026-118' })).toBeVisible();
  answerLate(null);
  await late;
  // The next document's result has come and gone through the same steps by then.
  show(await pdfWith(['factur-x.xml', cii.replace('2026-118', '2026-119')]));
  expect(page.getByText('Dieses Dokument enthält keine E-Rechnung.').query()).toBeNull();
  await expect.element(page.getByRole('heading', { name: 'Rechnung 2026-119' })).toBeVisible();
});

// textContent joins neighbouring elements without a gap, which is why label and value run together
// in the expected text. No-break blanks are made plain first, so that the amounts can be typed as
// usual.
test('the page says what a printed invoice says', async () => {
  show(await pdfWith(['factur-x.xml', cii]));
  await expect.element(page.getByRole('article')).toBeVisible();
  const text = page.getByRole('article').element().textContent?.replaceAll('\u00a0', ' ') ?? '';
  for (const part of [
    'XRechnung 3.0 (CII)',
    'Rechnungsdatum02.03.2026Leistungsdatum27.02.2026Fällig am01.04.2026Leitweg-ID04011000-12345-34',
    'Stadt WienRing 11010 WienAT',
    'Eva Müller, eva@mueller.example, 030 1234567',
    'Summe Positionen140,00 €Nachlässe-10,00 €Nettobetrag130,00 €Umsatzsteuer 19 %21,85 €Umsatzsteuer 7 %1,05 €',
    'Gesamtbetrag152,90 €Bereits gezahlt-50,00 €Zu zahlen102,90 €',
    '2 % Skonto bei Zahlung innerhalb von 14 Tagen\nZahlbar bis 1. April',
    'SEPA-Überweisung: IBAN DE89 3704 0044 0532 0130 00, BIC COBADEFFXXX',
  ]) {
    expect(text).toContain(part);
  }
});

// Stresses the layout with 120 lines, a description taller than a page, characters outside Latin
// and a word of 20,000 letters that offers no place to break.
test('an XML file becomes a PDF with every line on it and the file inside', async () => {
  const line = /<cac:InvoiceLine>[\s\S]*?<\/cac:InvoiceLine>/.exec(ubl)![0];
  // The full stop after the number keeps "Arbeit-1." from being found inside "Arbeit-12.", so each
  // missing line shows up by itself.
  const many = Array.from({ length: 120 }, (_, index) =>
    line.replace('<cbc:ID>1<', `<cbc:ID>${index + 1}<`).replace('Wartung', `Arbeit-${index + 1}.`),
  );
  // 400 times 17 characters, 6,800 in all, far more rows than one page takes. The last word proves
  // that nothing was cut off at the end.
  const tall = `Anfang ${'sehr langer Text '.repeat(400)}Ende-des-Textes`;
  const xml = encode(
    ubl.replace(line, many.join('')).replace('Heizung, Keller', `茶 😀 ${tall}`).replace('Danke', 'D'.repeat(20_000)),
  );
  const proxy = await openRenderDocument(await invoiceReader.toPdf(xml, 'Rechnung Mai.xml'));
  let text = '';
  for (let number = 1; number <= proxy.numPages; number++) {
    const { items } = await (await proxy.getPage(number)).getTextContent();
    // Finds the lowest text on the page. Blank items count as 800, high up, so they can't be the
    // minimum.
    const lowest = Math.min(...items.map((item) => ('str' in item && item.str.trim() ? item.transform[5] : 800)));
    // The lowest text is the footer, near 30 on every page. Anything lower would mean that the
    // body ran past its floor.
    expect(lowest).toBeCloseTo(30, 0);
    text += items.map((item) => ('str' in item ? item.str : '')).join(' ');
  }
  const missing = many.flatMap((_, index) => (text.includes(`Arbeit-${index + 1}.`) ? [] : index + 1));
  expect(missing).toEqual([]);
  for (const word of ['茶', '😀', 'Ende-des-Textes']) expect(text).toContain(word);
  const found = await findEmbeddedInvoice(proxy);
  expect(found).toMatchObject({ fileName: 'Rechnung Mai.xml' });
  // The attached XML must come back byte for byte, and under the name it was given.
  expect(typeof found === 'object' && found?.xml).toEqual(xml);
  await expect(invoiceReader.toPdf(encode('<a>'), 'a.xml')).rejects.toSatisfy(invoiceReader.isInvoiceError);
});
