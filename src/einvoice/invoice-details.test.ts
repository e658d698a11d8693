/*
 * Checks the texts and rows that explain an invoice to its reader: payment terms, totals, notices,
 * references, accounts and remarks on lines. Nearly all tests start from one small invoice made by
 * `buildInvoice` and replace the parts they are about, so a change in that builder can show up
 * here as well. Two things recur in what is expected: whatever is already said elsewhere isn't
 * repeated, and amounts are named so that the reader can add them up.
 */
import { expect, test } from 'vitest';
import type { Invoice } from './invoice.ts';
import {
  accountLines,
  lineRemarks,
  noticesOf,
  payeeLine,
  paymentReference,
  referenceFacts,
  representativeLine,
  supplyFacts,
  taxBases,
  termLines,
  totalRows,
} from './invoice-details.ts';
import { buildInvoice } from './writing/build-invoice.ts';

/**
 * One hour at 100 without VAT: the category 'AE' of the whole invoice wins over the line's 19, so
 * the tax is 0 % and a reason for it is given.
 */
const built = (terms = '') =>
  buildInvoice({
    number: '1',
    typeCode: '384',
    issueDate: '2026-03-02',
    currency: 'EUR',
    buyerReference: '',
    orderReference: '',
    seller: {},
    buyer: {},
    lines: [{ name: 'Arbeit', quantity: 1, unit: 'HUR', unitPrice: 100, vatRate: 19 }],
    vatCategory: 'AE',
    payment: { terms },
    notes: ['Danke'],
  });

test.each([
  ['#SKONTO#TAGE=14#PROZENT=2.00#', ['2 % Skonto bei Zahlung innerhalb von 14 Tagen']],
  [
    '#SKONTO#TAGE=1#PROZENT=2.50#BASISBETRAG=357.93#\n \n30 Tage netto',
    ['2,5 % Skonto auf 357,93 € bei Zahlung innerhalb eines Tages', '30 Tage netto'],
  ],
  ['#SONST#', ['#SONST#']],
  [undefined, []],
])('the terms %j are read as %j', (terms, lines) => {
  // The terms are put in after building, because `buildInvoice` itself rewrites the marked
  // discounts.
  const invoice = { ...built(), payment: { terms, means: [] } };
  // Non-breaking spaces become plain ones, so that the expected texts above stay readable.
  expect(termLines(invoice).map((line) => line.replaceAll('\u00a0', ' '))).toEqual(lines);
});

test('marked discounts are written each on a line that ends', () => {
  const [first, second] = ['#SKONTO#TAGE=7#PROZENT=3.00#', '#SKONTO#TAGE=14#PROZENT=2.00#'];
  // Each mark ends with a line break of its own, and the space before the text that follows goes.
  expect(built(`${first}${second} Danach netto`).payment.terms).toBe(`${first}\n${second}\nDanach netto`);
  // A mark in the middle of a line moves to a new one, and even at the very end the break is
  // added.
  expect(built(`Bitte: ${first}`).payment.terms).toBe(`Bitte:\n${first}\n`);
  // The percentage gets two decimals and a point, as does the base amount below: 1234,5 becomes
  // 1234.50.
  expect(built('#SKONTO#TAGE=7#PROZENT=2#').payment.terms).toBe('#SKONTO#TAGE=7#PROZENT=2.00#\n');
  const part = '#SKONTO#TAGE=7#PROZENT=2.00#BASISBETRAG=';
  expect(built('#SKONTO#TAGE=7#PROZENT=2#BASISBETRAG=1234,5#').payment.terms).toBe(`${part}1234.50#\n`);
  // Left whole, so that the check finds what no receiver could read.
  expect(built(`${part}1.234,50#`).payment.terms).toContain(`${part}1.234,50#`);
  // Without a mark nothing is added.
  expect(built('14 Tage').payment.terms).toBe('14 Tage');
});

test('what explains the sum to pay is said: reasons, payments to others, who gets the money', () => {
  // The sum works out: 100 - 40 prepaid + 15 to third parties = 75 due.
  const invoice: Invoice = {
    ...built(),
    notes: [],
    taxes: [],
    allowances: [
      { charge: false, amount: 50, reason: 'Stammkunde' },
      { charge: false, amount: 5 },
      { charge: true, amount: 12.5, reason: 'Anfahrt' },
    ],
    totals: { gross: 100, prepaid: 40, thirdParty: 15, due: 75 },
    taxRepresentative: { name: 'Steuer KG', vatId: 'DE1' },
    payment: { payee: 'Inkasso GmbH', means: [] },
  };
  // The allowance of 5 has no reason to tell and is left out; the taxes are emptied, so no reason
  // for 0 % joins the list.
  expect(noticesOf(invoice)).toEqual(['Nachlass (Stammkunde): -50,00\u00a0€', 'Zuschlag (Anfahrt): 12,50\u00a0€']);
  const labels = (due: number) =>
    totalRows({ ...invoice, totals: { ...invoice.totals, due } }).map(({ label }) => label);
  expect(labels(75)).toEqual(['Gesamtbetrag', 'Bereits gezahlt', 'Zahlungen an Dritte', 'Zu zahlen']);
  // 100 - 40 is already 60, so the 15 aren't part of this sum, and a row for them would make it
  // look wrong.
  expect(labels(60)).not.toContain('Zahlungen an Dritte');
  expect([payeeLine(invoice), representativeLine(invoice)]).toEqual([
    'Zahlungsempfänger: Inkasso GmbH',
    'Steuerlich vertreten durch Steuer KG, USt-IdNr. DE1',
  ]);
  expect([payeeLine(built()), representativeLine(built())]).toEqual(['', '']);
});

test('sums, dates and reasons that explain the amounts', () => {
  // 100 - 10 = 90 net, no tax, then 90 - 40.02 + 0.02 = 50 to pay.
  const invoice: Invoice = {
    ...built(),
    period: { start: '2026-02-01', end: '2026-02-28' },
    preceding: ['RE-7'],
    totals: { lines: 100, allowances: 10, taxBasis: 90, tax: 0, gross: 90, prepaid: 40.02, rounding: 0.02, due: 50 },
  };
  // What is taken off appears as a negative amount, so the rows can be added from top to bottom.
  expect(totalRows(invoice).map(({ label, amount }) => `${label} ${amount}`)).toEqual([
    'Summe Positionen 100',
    'Nachlässe -10',
    'Nettobetrag 90',
    'Umsatzsteuer 0 % 0',
    'Gesamtbetrag 90',
    'Bereits gezahlt -40.02',
    'Rundung 0.02',
    'Zu zahlen 50',
  ]);
  // A negative prepayment adds to the debt, 220 + 220 = 440, and can't be called "Bereits
  // gezahlt".
  const owing = { ...invoice, totals: { gross: 220, prepaid: -220, due: 440 } };
  expect(totalRows(owing).map(({ label }) => label)).toContain('Weitere Forderung');
  // Facts without a value keep their row with an empty text, so their positions are fixed.
  expect(supplyFacts(invoice)).toEqual([
    ['Leistungsdatum', ''],
    ['Leistungszeitraum', '01.02.2026 – 28.02.2026'],
    ['Lieferadresse', ''],
    ['Zu Rechnung', 'RE-7'],
  ]);
  expect(supplyFacts({ ...invoice, deliverTo: { name: 'Filiale 12' } })).toContainEqual([
    'Lieferadresse',
    'Filiale 12',
  ]);
  const buyer = { ids: [], name: 'Bau GmbH', street: 'Amtsweg 1', postcode: '10115', city: 'Berlin', country: 'DE' };
  // Takes the value of the third fact, the delivery address.
  const placeOf = (deliverTo: Invoice['deliverTo']) => supplyFacts({ ...invoice, buyer, deliverTo })[2][1];
  expect(placeOf({ name: 'Baustelle', street: 'Hafen 3', postcode: '20457', city: 'Hamburg' })).toBe(
    'Baustelle, Hafen 3, 20457 Hamburg',
  );
  // The buyer's own address without another name tells nothing new, so it stays empty.
  expect(placeOf({ ...buyer, name: undefined })).toBe('');
  const reason = 'Steuerschuldnerschaft des Leistungsempfängers (Reverse Charge)';
  expect(noticesOf(invoice)).toEqual(['Danke', reason]);
  const attachments = [{ id: 'Tender' }, { filename: 'Stunden.csv' }, { filename: 'Aufmaß.pdf' }];
  // An attachment that has only an id is not listed, as there is no file name to show.
  expect(noticesOf({ ...invoice, taxes: [], attachments, taxCurrency: 'CHF', taxInTaxCurrency: 8.1 })).toEqual([
    'Danke',
    'Umsatzsteuer in CHF: 8,10\u00a0CHF',
    'Die strukturierten Daten enthalten weitere Anlagen: Stunden.csv, Aufmaß.pdf',
  ]);
  const referring = (reference: string) => ({ ...invoice, payment: { reference, means: [] } });
  // A reference that equals the invoice number is not repeated.
  expect(['Vertrag 12', invoice.number].map((text) => paymentReference(referring(text)))).toEqual([
    'Verwendungszweck: Vertrag 12',
    '',
  ]);
  // The subject code and the indent are removed, and the reason for the tax is not added a second
  // time, since the note already contains it.
  expect(noticesOf({ ...invoice, notes: [`#AAI#${reason}.\n   Danke`] })).toEqual([`${reason}.\nDanke`]);
  const links = [{ id: 'Aufmaß', link: 'https://a.example' }, { link: 'https://b.example' }];
  expect(noticesOf({ ...invoice, taxes: [], attachments: links }).at(-1)).toBe(
    'Weitere Unterlagen im Internet: Aufmaß: https://a.example, https://b.example',
  );
  const line = {
    ...invoice.lines[0],
    articleNumber: 'A-1',
    properties: [{ name: 'Farbe', value: 'blau' }],
    note: 'laut\n  Aufmaß',
    hasParts: true as const,
    period: { start: '2026-01-01', end: '2026-12-31' },
    allowances: [
      { charge: false, amount: 5, reason: 'Treue' },
      { charge: true, amount: 0 },
      { charge: true, amount: 2, reasonCode: 'FC', percent: 10, base: 20 },
    ],
  };
  // The description already names the article number.
  expect(lineRemarks({ ...line, description: 'Art.-Nr. A-1' }, 'EUR')).not.toContain('Artikelnummer: A-1');
  // The prices are for 100 pieces, as 102.3 against 1.023 shows. The remark breaks them down to
  // one: 186 / 100 = 1.86, less 83.7 / 100 = 0.837, gives 1.023.
  const cable = { ...invoice.lines[0], unitPrice: 1.023, netPrice: 102.3, grossPrice: 186, priceDiscount: 83.7 };
  expect(lineRemarks(cable, 'EUR')).toEqual(['Listenpreis 1,86\u00a0€, abzüglich 0,837\u00a0€']);
  // The charge of 0 is left out. A reason code is put into words, and the percentage is shown with
  // its base: 10 % of 20 is 2.
  expect(lineRemarks(line, 'EUR')).toEqual([
    'Artikelnummer: A-1',
    'Farbe: blau',
    'laut\nAufmaß',
    'Leistungszeitraum: 01.01.2026 – 31.12.2026',
    'Nachlass (Treue): -5,00\u00a0€',
    'Zuschlag (Fracht, 10 % von 20,00\u00a0€): 2,00\u00a0€',
    'Besteht aus den folgenden Positionen.',
  ]);
});

test('two parts without VAT are told apart by the reason, and one alone needs none', () => {
  const tax = (category: string, basis: number) => ({ category, rate: 0, basis, amount: 0 });
  const labels = (...taxes: Invoice['taxes']) => {
    // Empty totals leave nothing but the tax rows.
    const invoice = { ...built(), taxes, totals: {} };
    // Cuts off the amounts behind the colon, as only the naming is tested.
    return [totalRows(invoice).map(({ label }) => label), taxBases(invoice).map((text) => text.split(':')[0])];
  };
  // Both have the rate 0, so without the reason their rows would read the same.
  expect(labels(tax('E', 100), tax('AE', 50))).toEqual([
    ['Umsatzsteuer 0 % (steuerfrei)', 'Umsatzsteuer 0 % (Reverse Charge)'],
    ['Grundlage der Umsatzsteuer zu 0 % (steuerfrei)', 'Grundlage der Umsatzsteuer zu 0 % (Reverse Charge)'],
  ]);
  expect(labels(tax('AE', 50))).toEqual([['Umsatzsteuer 0 %'], []]);
});

test('numbers to look the invoice up by, and every account that is named', () => {
  const buyer = { name: 'Bau GmbH', ids: [{ value: '4012345000009', scheme: '0088' }, { value: 'K-12' }] };
  // An id with a scheme is a registered number and not the customer number; the one without a
  // scheme is taken. A missing order number keeps its row, with undefined.
  expect(referenceFacts({ ...built(), buyer, contractReference: 'V-8' })).toEqual([
    ['Bestellnummer', undefined],
    ['Vertragsnummer', 'V-8'],
    ['Kundennummer', 'K-12'],
  ]);
  const means = [{ account: 'DE1' }, { account: 'DE2' }, { account: 'DE2' }];
  const payment = { iban: 'DE1', mandate: 'M-3', creditorId: 'DE98ZZZ', debitedAccount: 'DE89370400', means };
  // DE1 is the main account and isn't offered again, and DE2 appears once although two means name
  // it.
  expect(accountLines({ ...built(), payment })).toEqual([
    'Mandatsreferenz M-3, Gläubiger-ID DE98ZZZ, abgebucht von DE89 3704 00',
    'Oder auf IBAN DE2',
  ]);
  // A creditor id without a mandate gives no line.
  expect(accountLines({ ...built(), payment: { iban: 'DE1', creditorId: 'DE98ZZZ', means: [] } })).toEqual([]);
});
