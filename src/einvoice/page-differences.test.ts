/*
 * Compares an invoice record with the text of its printed page and expects a list of the values
 * that the page contradicts or lacks. Both tables share one invoice, and the second changes only
 * its totals.
 */
import { expect, test } from 'vitest';
import { pageDifferences } from './page-differences.ts';
import { buildInvoice } from './writing/build-invoice.ts';

/**
 * One line of 1200 at 19 % adds 228 VAT, hence the 1.428,00 in the rows below.
 */
const invoice = buildInvoice(
  {
    number: 'RE-2026-0391',
    typeCode: '380',
    issueDate: '2026-12-20',
    currency: 'EUR',
    buyerReference: '',
    orderReference: '',
    seller: { name: 'Malerbetrieb Grünwald' },
    buyer: {},
    lines: [{ name: 'Anstrich', quantity: 1, unit: 'LS', unitPrice: 1200, vatRate: 19 }],
    vatCategory: 'S',
    payment: { iban: 'DE89 3704 0044 0532 0130 00' },
    notes: [],
  },
  'EN16931',
);

const SELLER = 'Malerbetrieb Grünwald';

// A missing IBAN is no difference, but another one in its place is. Expected texts must match
// exactly, in order and with the no-break space before the euro sign.
test.each([
  ['as Germans write it', `${SELLER} Rechnung RE-2026-0391 20.12.2026 1.428,00 € DE89 3704 0044 0532 0130 00`, []],
  ['in other ways', `Nr. 391 / 2026 December 20, 2026 1,428.00 IBAN: DE89370400440532013000`, []],
  ['with a day in words and without an account', `${SELLER} RE-2026-0391 vom 20. Dez. 26 1 428,– EUR`, []],
  ['with its day in boxes', `${SELLER} RE-2026-0391 Datum 20 12 2026 Lieferung 18.12.2026 1.428,00 €`, []],
  ['as letters that can’t be read', 'Nbmfscfusjfc 31/23/3137 2/539-11', []],
  ['with another total', `${SELLER} RE-2026-0391 20.12.2026 1.500,00 €`, ['Gesamtbetrag 1.428,00\u00a0€']],
  [
    'with another number, day and account',
    `${SELLER} RE-2026-0392 21.12.2026 1.428,00 € IBAN DE02 1203 0000 0000 2020 51`,
    ['Nummer RE-2026-0391', 'Rechnungsdatum 20.12.2026', 'IBAN DE89 3704 0044 0532 0130 00'],
  ],
])('an invoice printed %s', (_, page, missing) => {
  expect(pageDifferences(invoice, page)).toEqual(missing);
});

// The amount left to pay must be named; the whole sum may be absent.
test.each([
  ['the whole sum and what is left of it', '1.428,00 € Anzahlung 500,00 € Rest 928,00 €', []],
  ['only what is left', '928,00 €', []],
  ['nothing of the advance', '1.428,00 €', ['Zahlbetrag 928,00\u00a0€']],
])('an invoice with an advance that names %s', (_, sums, missing) => {
  // Copies both levels, so the shared invoice keeps its totals; 1428 − 500 leaves 928.
  const withAdvance = { ...invoice, totals: { ...invoice.totals, prepaid: 500, due: 928 } };
  expect(pageDifferences(withAdvance, `${SELLER} RE-2026-0391 20.12.2026 ${sums}`)).toEqual(missing);
});
