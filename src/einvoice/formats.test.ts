/*
 * Checks the helpers that turn invoice data into German text, and with them the rounding to cents,
 * IBAN check digits, code lists and the choice of a schema. Most tests run a function over a row
 * of inputs and compare the whole list, so a wrong case shows by its position. They share no state
 * and may run in any order.
 */
import { expect, test } from 'vitest';
import { groupIban, ibanCheckDigitsOk } from '../formats/iban.ts';
import type { InvoiceParty } from './invoice.ts';
import * as format from './invoice-format.ts';
import { sameCents, sumCents, toCents } from './rules/cents.ts';
import * as lists from './rules/code-lists.ts';
import { detectSchemaSet } from './schema/schema-set.ts';

test('cents', () => {
  // 0.285 * 100 is 28.499999999999996 in floating point, yet must give 29. Halves go away from
  // zero, so -2.5 becomes -3, and -0.001 must give 0, which `toEqual` tells apart from -0.
  expect([0.285, -0.025, 1.005, undefined, -0.001].map(toCents)).toEqual([29, -3, 101, 0, 0]);
  // The order of arguments matters: a missing first amount doesn't equal 0, a missing second one
  // does.
  expect([sameCents(undefined, 0), sameCents(0, undefined)]).toEqual([false, true]);
  expect(sumCents([0.1, 0.2, undefined])).toBe(0.3);
});

test('account numbers', () => {
  const valid = ['DE89 3704 0044 0532 0130 00', 'de89370400440532013000', 'NO9386011117947', 'GB82WEST12345698765432'];
  expect(valid.map(ibanCheckDigitsOk)).toEqual([true, true, true, true]);
  // A changed check digit, a missing last digit, nothing at all, and a hyphen, which doesn't pass
  // as a space does.
  expect(['DE88370400440532013000', 'NO938601111794', '', 'DE89-3704'].some(ibanCheckDigitsOk)).toBe(false);
});

test('code lists are complete', () => {
  // Picks the sets out of everything the module exports; a list that isn't named below doesn't
  // fail the test.
  const sizes = Object.entries(lists).flatMap(([name, list]) => (list instanceof Set ? [[name, list.size]] : []));
  expect(Object.fromEntries(sizes)).toMatchObject({
    CURRENCY_CODES: 184,
    COUNTRY_CODES: 251,
    DOCUMENT_TYPE_CODES: 62,
    PAYMENT_MEANS_CODES: 84,
    EAS_CODES: 135,
    ALLOWANCE_REASON_CODES: 19,
  });
  expect(['0190', '0196', '0263', '9953', 'EM'].every((code) => lists.EAS_CODES.has(code))).toBe(true);
  expect(['1', '70', 'ZZZ'].every((code) => lists.PAYMENT_MEANS_CODES.has(code))).toBe(true);
});

test('amounts, dates and names', () => {
  const money = [
    format.formatMoney(1234.5),
    format.formatMoney(2, 'JPY'),
    format.formatMoney(3, 'EU'),
    format.formatMoney(undefined),
  ];
  // "EU" is no well-formed currency code, which `Intl` rejects with an error, so it is put after
  // the number as plain text.
  expect(money).toEqual(['1.234,50\u00a0€', '2\u00a0¥', '3,00 EU', '']);
  expect([2, 0.5, 1.23456, 1000].map(format.formatQuantity)).toEqual(['2', '0,5', '1,2346', '1.000']);
  // Prices that end keep their digits, unending ones are cut: 1 / 30000 becomes 0,000033. The
  // arrow keeps the index of `map` from arriving as a second argument.
  expect([0.5, 0.2875, 0.0000125, 0.1234567, 1 / 3, 1 / 30000].map((price) => format.formatPrice(price))).toEqual(
    ['0,50', '0,2875', '0,0000125', '0,1234567', '0,3333', '0,000033'].map((price) => `${price}\u00a0€`),
  );
  const dates = ['2026-12-06', '2026-12-06+01:00', '2026-12-06Z', '2026-02-31', 'morgen', '', undefined];
  // A time zone is dropped; what is no real date, such as 31 February, stays as written.
  expect(dates.map(format.formatInvoiceDate)).toEqual([
    ...['06.12.2026', '06.12.2026', '06.12.2026'],
    ...['2026-02-31', 'morgen', '', ''],
  ]);
  // Plain objects inherit `constructor`, so a careless lookup would find it.
  expect(['380', '999', '', 'constructor'].map(format.typeName)).toEqual([
    'Rechnung',
    'Rechnung (Art 999)',
    'Rechnung (Art )',
    'Rechnung (Art constructor)',
  ]);
  expect([format.unitName('HUR'), format.unitName('XYZ'), format.meansName('58'), format.meansName('31')]).toEqual([
    'Std.',
    'XYZ',
    'SEPA-Überweisung',
    'Art 31',
  ]);
  expect(groupIban('DE8937040044 0532013000')).toBe('DE89 3704 0044 0532 0130 00');
  const party: InvoiceParty = { ids: [], name: 'A', street: ' ', city: 'Wien', country: 'AT' };
  // A blank street is skipped, and the country is only named outside Germany.
  expect([format.addressLines(party), format.addressLines({ ...party, country: 'DE' })]).toEqual([
    ['A', 'Wien', 'AT'],
    ['A', 'Wien'],
  ]);
});

test.each([
  [
    'urn:cen.eu:en16931:2017#compliant#urn:xeinkauf.de:kosit:xrechnung_3.0',
    'XRechnung 3.0 (CII)',
    'XRechnung 3.0 (UBL)',
  ],
  ['urn:cen.eu:en16931:2017', 'EN 16931 (ZUGFeRD / Factur-X)', 'EN 16931 (UBL)'],
  [undefined, 'Cross Industry Invoice', 'UBL 2.1'],
])('%s is called %s or %s', (profile, cii, ubl) => {
  expect(format.profileLabel({ profile, syntax: 'CII' })).toBe(cii);
  expect(format.profileLabel({ profile, syntax: 'UBL' })).toBe(ubl);
});

/**
 * Only the start of a document, with a commented `<Invoice>` before the root that must not count.
 */
const guideline = (id: string) =>
  `<?xml version="1.0"?><!-- <Invoice> --><r:CrossIndustryInvoice xmlns:r="x"><a:GuidelineSpecifiedDocumentContextParameter>
   <a:ID>${id}</a:ID>`;

// The root element decides: an `Invoice` inside an `Order` gives no schema, nor does one in an
// unclosed comment. Unknown guidelines fall back to the general CII schema.
test.each([
  [guideline('urn:cen.eu:en16931:2017#compliant#urn:xeinkauf.de:kosit:xrechnung_3.0'), 'cii-d16b'],
  [guideline('urn:factur-x.eu:1p0:minimum'), 'facturx-minimum'],
  [guideline('urn:factur-x.eu:1p0:basicwl'), 'facturx-basicwl'],
  [guideline('urn:cen.eu:en16931:2017#compliant#urn:factur-x.eu:1p0:basic'), 'facturx-basic'],
  [guideline('urn:cen.eu:en16931:2017#conformant#urn:factur-x.eu:1p0:extended'), 'facturx-extended'],
  [guideline('urn:cen.eu:en16931:2017'), 'facturx-en16931'],
  [guideline('urn:other'), 'cii-d16b'],
  ['<CrossIndustryInvoice>', 'cii-d16b'],
  ['<CrossIndustryDocument >', 'zugferd-1'],
  ['<a:Invoice xmlns:a="x">', 'ubl-2.1'],
  ['<!DOCTYPE x [<!ENTITY a "b">]><CreditNote>', 'ubl-2.1'],
  ['<Order><Invoice/></Order>', undefined],
  ['<!-- <Invoice>', undefined],
  ['', undefined],
])('the schema of %s is %s', (text, key) => {
  expect(detectSchemaSet(text)?.key).toBe(key);
});
