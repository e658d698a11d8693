/*
 * Tests the schema check in a browser: with schemas that can't be loaded, with XML that has none,
 * and with invoices that follow or break theirs. The first test puts made-up answers in place of
 * fetch, while the tests on real invoices need the schema files and are skipped without them. The
 * order counts: a loaded set is kept for later calls, so the failures have to be tried before any
 * test loads the UBL set.
 */
import { afterEach, expect, test, vi } from 'vitest';
import cii from '../fixtures/invoice.cii.xml?raw';
import ubl from '../fixtures/invoice.ubl.xml?raw';
import { checkInvoiceSchema } from './schema-check.ts';

// Otherwise the tests below would still get the last made-up answer.
afterEach(() => vi.restoreAllMocks());

const index = await fetch('/schemas/schemas.json');
/**
 * Looks at the type, not the status, because a server may answer with its start page where the
 * index is missing.
 */
const hasSchemas = index.headers.get('Content-Type')?.includes('json');

test('without schemas the invoice keeps its good name, and the next check tries again', async () => {
  // An error status, a start page in place of the file, a broken connection, and an index that
  // lacks the set. They are functions so that the rejected promise comes into being only when it
  // is asked for.
  const answers = [
    () => new Response('', { status: 503 }),
    () => new Response('<!doctype html>', { headers: { 'Content-Type': 'text/html; charset=utf-8' } }),
    () => Promise.reject(new TypeError('Failed to fetch')),
    () => new Response('{}'),
  ];
  const request = vi.spyOn(window, 'fetch');
  const texts: string[] = [];
  for (const answer of answers) {
    request.mockImplementation(async () => answer());
    // The root's local name is enough to choose the UBL set; the namespace plays no part in that.
    const result = await checkInvoiceSchema('<CreditNote xmlns="urn:x"/>');
    expect(result).toMatchObject({ id: 'XSD', ok: false, level: 'warning' });
    texts.push(result!.text);
  }
  const reason = 'Das Schema ließ sich nicht prüfen: ';
  // The changing reasons show that no failure was kept: each round asked for the index again.
  expect(texts).toEqual([
    `${reason}Das Schema schemas.json ließ sich nicht laden.`,
    `${reason}Das Schema schemas.json ließ sich nicht laden.`,
    `${reason}Failed to fetch`,
    `${reason}Kein Schema „ubl-2.1“.`,
  ]);
});

test('other XML has no schema', async () => {
  // The name inside the comment must not count; the first real element is Order.
  expect(await checkInvoiceSchema('<!-- <Invoice> --><Order/>')).toBeUndefined();
});

test('invoices are held against their schema', async ({ skip }) => {
  skip(!hasSchemas, 'the schemas could not be fetched');
  // The third has a word for a date and must fail. The fourth has line breaks around a good date
  // and must pass, which it does because the check moves them into the tags first.
  const results = await Promise.all([
    checkInvoiceSchema(cii),
    checkInvoiceSchema(ubl),
    checkInvoiceSchema(ubl.replace('<cbc:IssueDate>2026-03-02<', '<cbc:IssueDate>gestern<')),
    checkInvoiceSchema(ubl.replace('<cbc:IssueDate>2026-03-02<', '<cbc:IssueDate>\n  2026-03-02\n<')),
  ]);
  expect(results.map((result) => result?.ok)).toEqual([true, true, false, true]);
  expect(results[0]?.text).toBe('Aufbau nach dem Schema UN/CEFACT CII D16B.');
  expect(results[2]?.text).toMatch(
    /^Der Aufbau weicht vom Schema UBL 2\.1 \(Rechnung\) ab\. Zeile 7: Element 'IssueDate': 'gestern' is not a valid/,
  );
});

test('an invoice with a large attachment', async ({ skip }) => {
  skip(!hasSchemas, 'the schemas could not be fetched');
  // 4 letters times 2,600,000 make 10,400,000, just beyond the ten million for which the validator
  // needs its --huge option.
  const document = `<cac:AdditionalDocumentReference><cbc:ID>1</cbc:ID><cac:Attachment><cbc:EmbeddedDocumentBinaryObject mimeCode="application/pdf" filename="a.pdf">${'QUJD'.repeat(2_600_000)}</cbc:EmbeddedDocumentBinaryObject></cac:Attachment></cac:AdditionalDocumentReference>`;
  // "$&" puts the matched tag back, so the attachment lands in front of the supplier.
  const result = await checkInvoiceSchema(ubl.replace('<cac:AccountingSupplierParty>', `${document}$&`));
  expect(result).toMatchObject({ ok: true });
});
