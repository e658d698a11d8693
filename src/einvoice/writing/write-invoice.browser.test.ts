import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { expectQpdfAccepts, popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { precheckPdfABytes } from '../../checks/pdfa/rules/precheck.ts';
import { embeddedFileBytes, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { loadPdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { readTextContent } from '../../pdf/text/page-text-items.ts';
import type { Invoice } from '../invoice.ts';
import { renderInvoice } from '../invoice-pdf.ts';
import { parseInvoice } from '../reading/parse-invoice.ts';
import { checkInvoiceRules } from '../rules/check-rules.ts';
import { loadSchemaSet } from '../schema/schema-files.ts';
import { detectSchemaSet } from '../schema/schema-set.ts';
import { buildInvoice } from './build-invoice.ts';
import { checkInvoiceDraft, type InvoiceDraft } from './invoice-draft.ts';
import { INVOICE_TYPES } from './invoice-tables.ts';
import { writeCiiInvoice } from './write-cii.ts';
import { writeUblInvoice } from './write-ubl.ts';

const DRAFT: InvoiceDraft = {
  number: "RE-O'1",
  typeCode: '380',
  issueDate: '2026-03-02',
  dueDate: '2026-03-16',
  deliveryDate: '2026-03-01',
  currency: 'EUR',
  buyerReference: '04011000-12345-34',
  orderReference: ' ',
  seller: {
    name: 'Müller & <Söhne>',
    street: 'Ringweg 17',
    postcode: '51147',
    city: 'Köln',
    country: 'DE',
    vatId: 'de 123 456 789',
    contactName: 'Anna',
    phone: '0221 123',
    email: 'a@example.org',
  },
  buyer: {
    name: 'Łukasz',
    postcode: '1010',
    city: 'Wien',
    country: 'AT',
    vatId: 'ATU12345678',
    email: 'b@example.org',
  },
  lines: [
    { name: 'Beratung', quantity: 1, unit: 'HUR', unitPrice: 42.5, vatRate: 19 },
    { name: 'Strom', quantity: 1000, unit: 'H87', unitPrice: 0.2875, vatRate: 7 },
    { name: 'Solarmodul', quantity: 3, unit: 'H87', unitPrice: 0.335, vatRate: 0 },
  ],
  vatCategory: 'S',
  payment: { meansCode: '58', iban: 'DE89 3704 0044 0532 0130 00', bic: '' },
  notes: ['Danke!', ''],
};

const FORMATS = [
  ['ZUGFeRD', 'EN16931', writeCiiInvoice],
  ['XRechnung (CII)', 'XRECHNUNG', writeCiiInvoice],
  ['XRechnung (UBL)', 'XRECHNUNG', writeUblInvoice],
] as const;

const DRAFTS = INVOICE_TYPES.flatMap(({ value: typeCode }): InvoiceDraft[] => [
  { ...DRAFT, typeCode },
  { ...DRAFT, typeCode, vatCategory: 'AE' },
  {
    ...DRAFT,
    typeCode,
    vatCategory: 'E',
    deliveryDate: '',
    seller: { ...DRAFT.seller, vatId: '', taxNumber: '12/345/67890' },
  },
]);

const failed = (xml: string) =>
  checkInvoiceRules(parseInvoice(xml)).flatMap(({ id, ok, level }) => (ok ? [] : level === 'warning' ? `${id}?` : id));

const hasSchemas = (await fetch('/schemas/schemas.json')).headers.get('Content-Type')?.includes('json');

/** All invoices of one schema in one run. */
async function schemaFindings(invoices: string[]): Promise<string> {
  const choice = detectSchemaSet(invoices[0])!;
  const set = await loadSchemaSet(choice.key);
  const files = Object.fromEntries([
    ...set.files.map(({ fileName, contents }) => [fileName, contents]),
    ...invoices.map((xml, index) => [`${index}.xml`, xml]),
  ]);
  const names = invoices.map((_, index) => `${index}.xml`);
  const { status, stderr } = await runJudge(
    'xmllint',
    ['--noout', '--schema', choice.main ?? set.main, ...names],
    files,
  );
  return status === 0 ? '' : stderr;
}

test.for(FORMATS)(
  '%s: every kind and tax treatment holds against the rules and its schema',
  async ([, profile, write], { skip }) => {
    const written = DRAFTS.map((draft) => {
      expect(checkInvoiceDraft(draft, profile)).toEqual([]);
      const invoice = buildInvoice(draft, profile);
      const xml = write(invoice);
      const { typeCode, dueDate, totals } = invoice;
      expect(parseInvoice(xml)).toMatchObject({ typeCode, dueDate, totals, seller: { name: DRAFT.seller.name } });
      // The form has no field for the corrected invoice's number.
      expect(failed(xml), `${typeCode} ${draft.vatCategory}`).toEqual(
        typeCode === '384' && profile === 'XRECHNUNG' ? ['BR-DE-26?'] : [],
      );
      return xml;
    });
    skip(!hasSchemas, 'the schemas could not be fetched');
    const credits = written.filter((xml) => xml.includes('<ubl:CreditNote '));
    expect(credits).toHaveLength(write === writeUblInvoice ? 3 : 0);
    if (credits.length > 0) expect(await schemaFindings(credits)).toBe('');
    expect(await schemaFindings(written.filter((xml) => !credits.includes(xml)))).toBe('');
    expect(await schemaFindings([written[0].replace(/<(ram:TypeCode|cbc:IssueDate)>/, '<x/>$&')])).toContain(
      'fails to validate',
    );
  },
);

test('amounts: VAT by rate, zero-rated lines apart, prices with their decimals', () => {
  const { taxes, totals, lines } = parseInvoice(writeCiiInvoice(buildInvoice(DRAFT)));
  expect(taxes.map(({ category, rate, basis, amount }) => [category, rate, basis, amount])).toEqual([
    ['S', 19, 42.5, 8.08],
    ['S', 7, 287.5, 20.13],
    ['Z', 0, 1.01, 0],
  ]);
  expect([totals.gross, lines[1].unitPrice]).toEqual([359.22, 0.2875]);
  const dear = { ...DRAFT, lines: [{ ...DRAFT.lines[0], unitPrice: 1234567.89 }] };
  expect(writeCiiInvoice(buildInvoice(dear))).toContain('>1234567.89<');
});

test('prices keep the smallest parts of a cent', () => {
  const requests = { ...DRAFT.lines[0], quantity: 2_000_000, unitPrice: 0.0000125 };
  const [line] = parseInvoice(writeCiiInvoice(buildInvoice({ ...DRAFT, lines: [requests] }))).lines;
  expect([line.unitPrice, line.net]).toEqual([0.0000125, 25]);
  expect(checkInvoiceDraft({ ...DRAFT, lines: [{ ...requests, quantity: 0.00001 }] }, 'XRECHNUNG')).toHaveLength(1);
});

test('account numbers are written without the blanks that people type', () => {
  const payment = { iban: 'de89 3704 0044 0532 0130 00', bic: 'COBA DE FF XXX ' };
  expect(parseInvoice(writeCiiInvoice(buildInvoice({ ...DRAFT, payment }))).payment).toMatchObject({
    iban: 'DE89370400440532013000',
    bic: 'COBADEFFXXX',
  });
});

test.each([writeCiiInvoice, writeUblInvoice])('an invoice that was paid has nothing left to pay', (write) => {
  const payment = { meansCode: '1', terms: 'Bar bezahlt' };
  const xml = write(buildInvoice({ ...DRAFT, dueDate: undefined, payment, isPaid: true }, 'XRECHNUNG'));
  const { totals } = parseInvoice(xml);
  expect([totals.prepaid, totals.due]).toEqual([totals.gross, 0]);
  expect(failed(xml)).toEqual([]);
});

test.each([
  ['8.09', 'wohl durch Rundung'],
  ['8.80', 'mehr, als Rundung erklärt: Richtig wären 8.08'],
])('VAT of %s on 42.50 is off: %s', (amount, reason) => {
  const xml = writeCiiInvoice(buildInvoice(DRAFT)).replace('CalculatedAmount>8.08', `CalculatedAmount>${amount}`);
  const result = checkInvoiceRules(parseInvoice(xml)).find(({ id, ok }) => id === 'BR-CO-17' && !ok);
  expect(result?.text).toContain(reason);
});

test.each<[Partial<InvoiceDraft>, string[]]>([
  [{ number: ' ', lines: [] }, ['number', 'lines']],
  [
    { lines: [{ ...DRAFT.lines[0], quantity: Number.NaN, unitPrice: Number.NaN }] },
    ['lines.0.quantity', 'lines.0.unitPrice'],
  ],
  [{ lines: [{ ...DRAFT.lines[0], unitPrice: -1 }] }, ['lines.0.unitPrice']],
  [{ vatCategory: 'AE', buyer: { ...DRAFT.buyer, vatId: '' } }, ['buyer.vatId']],
  [{ seller: { ...DRAFT.seller, vatId: '123456789', phone: '' } }, ['seller.vatId', 'seller.phone']],
  [{ dueDate: '', payment: { meansCode: '58', iban: 'DE88 3704 0044 0532 0130 00' } }, ['dueDate', 'payment.iban']],
])('a draft with problems: %#', (changes, fields) => {
  expect(checkInvoiceDraft({ ...DRAFT, ...changes }, 'XRECHNUNG').map(({ field }) => field)).toEqual(fields);
});

const ublOf = (changes: Partial<InvoiceDraft> = {}) =>
  writeUblInvoice(buildInvoice({ ...DRAFT, ...changes }, 'XRECHNUNG'));
const INVENTED =
  '<cac:TaxSubtotal><cbc:TaxableAmount>1000</cbc:TaxableAmount><cbc:TaxAmount>190</cbc:TaxAmount><cac:TaxCategory><cbc:ID>S</cbc:ID><cbc:Percent>19</cbc:Percent><cac:TaxScheme><cbc:ID>VAT</cbc:ID></cac:TaxScheme></cac:TaxCategory></cac:TaxSubtotal>';
const DEBIT =
  '<cbc:PaymentMeansCode>59</cbc:PaymentMeansCode><cac:PaymentMandate><cbc:ID>1</cbc:ID><cac:PayerFinancialAccount><cbc:ID>DE89370400440532013000</cbc:ID></cac:PayerFinancialAccount></cac:PaymentMandate>';
const PAYEE =
  '<cac:PayeeParty><cac:PartyIdentification><cbc:ID schemeID="SEPA">DE98ZZZ09999999999</cbc:ID></cac:PartyIdentification><cac:PartyName><cbc:Name>Inkasso GmbH</cbc:Name></cac:PartyName></cac:PayeeParty>';
const MEANS = /<cbc:PaymentMeansCode>58<.*?<\/cac:PayeeFinancialAccount>/;

test.each([
  [
    'VAT that no line has',
    ublOf({ vatCategory: 'AE' }).replace('<cac:TaxSubtotal>', `${INVENTED}$&`),
    ['BR-CO-14', 'BR-S-01', 'BR-S-08'],
  ],
  [
    'a basis 90 cents off in CII',
    writeCiiInvoice(buildInvoice(DRAFT)).replace('BasisAmount>287.50', 'BasisAmount>288.40'),
    ['BR-CO-17?', 'BR-S-08'],
  ],
  ['the same in UBL', ublOf().replace('">287.50</cbc:Taxable', '">288.40</cbc:Taxable'), ['BR-CO-17?', 'BR-S-08?']],
  [
    'no type code, no legal names',
    ublOf().replace(/<cbc:(InvoiceTypeCode|RegistrationName)>.*?<\/cbc:\1>/g, ''),
    ['BR-04', 'BR-06', 'BR-07', 'PEPPOL-EN16931-R008?'],
  ],
  [
    'an exempt line without a rate',
    ublOf({ vatCategory: 'E' }).replace(/(ClassifiedTaxCategory>.*?)<cbc:Percent>0<.*?>/, '$1'),
    ['BR-E-05'],
  ],
  ['a VAT id of no country', ublOf().replace('ATU', 'QQU'), ['BR-CO-09']],
  ['a VAT registration without its number', ublOf().replace(/>ATU.*?</, '><'), ['BR-CO-09', 'PEPPOL-EN16931-R008?']],
  ['lines under another tax', ublOf().replace(/(ClassifiedTaxCategory>.*?ID>)VAT</, '$1GST<'), ['BR-CO-04', 'BR-S-08']],
  [
    'a breakdown of another tax in CII',
    writeCiiInvoice(buildInvoice(DRAFT)).replace(/(ApplicableTradeTax><.*?TypeCode>)VAT</g, '$1GST<'),
    ['BR-CO-04', 'BR-47'],
  ],
  [
    'a date in another format',
    writeCiiInvoice(buildInvoice(DRAFT)).replace('format="102"', 'format="203"'),
    ['Datumsangaben'],
  ],
  [
    'a VAT total in another currency',
    ublOf().replace(/(<cac:TaxTotal><cbc:TaxAmount currencyID=")EUR/, '$1USD'),
    ['Währung?', 'BR-CO-15'],
  ],
  ['two deliveries', ublOf().replace(/<cac:Delivery>.*?<\/cac:Delivery>/, '$&$&'), ['Angaben']],
  ['a Greek VAT id', ublOf().replace('ATU', 'EL0'), []],
  [
    'reverse charge with a tax number',
    ublOf({ vatCategory: 'AE', seller: { ...DRAFT.seller, vatId: '', taxNumber: '12/345' } }),
    [],
  ],
  [
    'goods for another member state without their destination',
    ublOf({ vatCategory: 'AE' }).replaceAll('ID>AE<', 'ID>K<'),
    ['BR-K-12'],
  ],
  ['neither due date nor terms', ublOf({ dueDate: '' }), ['BR-CO-25?']],
  ['the creditor id at the payee', ublOf().replace(MEANS, DEBIT).replace('<cac:Delivery>', `${PAYEE}$&`), []],
  ['a debit that is not SEPA', ublOf().replace('Code>58<', 'Code>49<'), []],
  ['split payment with tax', ublOf().replaceAll('ID>S<', 'ID>B<'), []],
  ['newer codes', ublOf({ typeCode: '471', currency: 'CNH' }).replace('Code>58<', 'Code>98<'), ['BR-DE-17?']],
])('the verdict on %s', (_, xml, expected) => {
  expect(failed(xml)).toEqual(expected);
});

test('a ZUGFeRD PDF is PDF/A-3, names its XML and holds it byte for byte', async () => {
  const invoice = buildInvoice(DRAFT);
  const xml = new TextEncoder().encode(writeCiiInvoice(invoice));
  const pdf = await renderInvoice(invoice, xml, 'factur-x.xml', { facturX: 'EN 16931' });
  const { claim, checks } = await precheckPdfABytes(pdf);
  expect([claim?.part, checks.filter(({ ok }) => !ok)]).toEqual([3, []]);
  await expectQpdfAccepts(pdf);
  expect((await runJudge('pdfdetach', ['-saveall', 'a.pdf'], { 'a.pdf': pdf })).files).toEqual({ 'factur-x.xml': xml });
  const { stdout } = await runJudge('pdfinfo', ['-meta', 'a.pdf'], { 'a.pdf': pdf });
  expect(stdout).toMatch(/<fx:ConformanceLevel[^>]*>EN 16931</);
  expect(stdout.match(/<pdfaExtension:schemas/g)).toHaveLength(1);
  expect(await popplerText(pdf)).toMatch(/0,2875\s€/);
});

test('a received invoice keeps a very long text and a file name with a bracket', async () => {
  const invoice = buildInvoice({ ...DRAFT, lines: [{ ...DRAFT.lines[0], name: 'Wort '.repeat(600) }] });
  const xml = new TextEncoder().encode(writeCiiInvoice(invoice));
  const pdf = await renderInvoice(invoice, xml, 'Rechnung 5).xml');
  expect((await popplerText(pdf)).match(/Wort/g)).toHaveLength(600);
  expect((await runJudge('pdfdetach', ['-saveall', 'a.pdf'], { 'a.pdf': pdf })).files).toEqual({
    'Rechnung 5).xml': xml,
  });
});

test('the number of a position from a bill of quantities stays as large as the text beside it', async () => {
  const invoice = buildInvoice(DRAFT);
  const lines = [{ ...invoice.lines[0], id: '01.02.0030' }];
  const pdf = await renderInvoice({ ...invoice, lines }, new TextEncoder().encode('<Invoice/>'), 'Mai.xml');
  const page = await (await openRenderDocument(pdf)).getPage(1);
  const { items } = await readTextContent(page);
  const [number, name] = ['01.02.0030', 'Beratung'].map((text) => items.find(({ str }) => str === text)!);
  expect(number.height).toBe(name.height);
  expect(number.transform[4] + number.width).toBeLessThan(name.transform[4]);
});

test('amounts on the page stand apart from large bases beside them, and never alone below a discount', async () => {
  const invoice = buildInvoice({ ...DRAFT, currency: 'PLN', lines: [{ ...DRAFT.lines[0], unitPrice: 120_000 }] });
  const allowances = [{ charge: false, amount: 27_580, percent: 5, base: 551_690, reason: 'Treuerabatt' }];
  const lines = [{ ...invoice.lines[0], allowances }];
  const pdf = await renderInvoice({ ...invoice, lines }, new TextEncoder().encode('<Invoice/>'), 'Mai.xml');
  const { items } = await readTextContent(await (await openRenderDocument(pdf)).getPage(1));
  const basis = items.find(({ str }) => str.startsWith('Umsatzsteuer 19 % auf'))!;
  const [, , , , left, baseline] = basis.transform;
  const tax = items.find(
    ({ str, transform }) => str.trim() && transform[4] > left && Math.abs(transform[5] - baseline) < 1,
  )!;
  expect(tax.transform[4] - left - basis.width).toBeGreaterThan(15);
  expect(await popplerText(pdf)).toMatch(/\S\): -27\.580,00\sPLN/);
});

test('documents inside a received invoice hang on its PDF, where they can be opened', async () => {
  const invoice: Invoice = {
    ...buildInvoice(DRAFT),
    attachments: [
      { id: 'Zettel', filename: 'Stunden.csv', base64: btoa('8;12') },
      { filename: 'Kaputt.pdf', base64: '?' },
    ],
  };
  const pdf = await renderInvoice(invoice, new TextEncoder().encode('<Invoice/>'), 'Mai.xml');
  const doc = await loadPdf(pdf);
  const files = listEmbeddedFiles(doc);
  expect(files.map(({ name }) => name)).toEqual(['Mai.xml', 'Stunden.csv']);
  expect(new TextDecoder().decode(embeddedFileBytes(doc, files[1]))).toBe('8;12');
});
