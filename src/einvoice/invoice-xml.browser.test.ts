/*
 * Checks how invoice XML is decoded, parsed and tested against the rules, for both syntaxes, CII
 * and UBL. Nearly every test starts from one of two fixtures that describe the same correct
 * invoice, changes a little text in it and parses the result. It then looks at the record, at the
 * texts made from it, or at the ids of the rules that fail. Because the fixtures fail no rule,
 * whatever is reported comes from the change. The sums to keep in mind are lines of 125.00 and
 * 15.00, less 10.00, giving 130.00 net, 22.90 tax and 152.90 in total.
 */
import { describe, expect, test } from 'vitest';
import cii from './fixtures/invoice.cii.xml?raw';
import ubl from './fixtures/invoice.ubl.xml?raw';
import type { Invoice } from './invoice.ts';
import { lineRemarks, otherTerms, termLines } from './invoice-details.ts';
import { decodeInvoiceXml, isWrittenAsDeclared, parseInvoice } from './reading/parse-invoice.ts';
import { checkInvoiceRules } from './rules/check-rules.ts';

/** Fails when the text to replace isn't there. */
function changed(xml: string, changes: readonly (readonly [from: string | RegExp, to: string])[]): Invoice {
  // Changes are applied one after the other, each to the result of the one before. A string as the
  // pattern replaces only its first occurrence, so the order of elements in the fixture decides
  // which one is hit. In the replacement, $& stands for the matched text and $1 for a group.
  let text = xml;
  for (const [from, to] of changes) {
    const next = text.replace(from, to);
    // Without this a pattern that no longer fits the fixture would leave a correct invoice, and a
    // test expecting no failures would pass without testing anything.
    if (next === text) throw new Error(`${from} is not in the file`);
    text = next;
  }
  return parseInvoice(text);
}

/**
 * Lists the ids of failed rules in the order of the checks, with duplicates, and marks mere
 * warnings with a question mark. "BR-S-08" and "BR-S-08?" are thus different expectations.
 */
const failed = (invoice: Invoice) =>
  checkInvoiceRules(invoice)
    .filter(({ ok }) => !ok)
    .map(({ id, level }) => (level === 'warning' ? `${id}?` : id));

test('both syntaxes give the same record, without a fault', () => {
  const fromCii = parseInvoice(cii);
  const fromUbl = parseInvoice(ubl);
  // A UBL delivery always counts as a place, and its payment means can name a mandate.
  expect({ ...fromUbl, syntax: 'CII', deliverTo: undefined }).toEqual(fromCii);
  // The second line has a price of 30 for 10 pieces, so its unitPrice is 3, while netPrice keeps
  // the 30 as stated. The five pieces come to 15.
  expect(fromCii).toMatchObject({
    issueDate: '2026-03-02',
    dueDate: '2026-04-01',
    deliveryDate: '2026-02-27',
    taxInTaxCurrency: 260.1,
    totals: { tax: 22.9, gross: 152.9 },
    seller: { name: 'Müller & Söhne GmbH', ids: [{ value: 'L-7' }], vatId: 'DE123456789' },
    lines: [{ unitPrice: 50 }, { unitPrice: 3, netPrice: 30, description: undefined }],
    payment: { terms: '#SKONTO#TAGE=14#PROZENT=2.00#\nZahlbar bis 1. April' },
  });
  expect([failed(fromCii), failed(fromUbl)]).toEqual([[], []]);
});

// Copies the tax breakdown, marked as NOK, behind the total in the accounting currency. If the
// reader took in both lists, each rate would appear twice in the record.
test('rates listed a second time in the currency of accounting are not taken for amounts of the invoice', () => {
  // Greedy on purpose: the match runs from the first subtotal to the last, so all rates are
  // copied.
  const [, rates] = /(<cac:TaxSubtotal>[\s\S]*<\/cac:TaxSubtotal>)/.exec(ubl)!;
  const invoice = changed(ubl, [['260.10</cbc:TaxAmount>', `$&${rates.replaceAll('"EUR"', '"NOK"')}`]]);
  expect(invoice.taxes).toEqual(parseInvoice(ubl).taxes);
  expect(invoice.taxInTaxCurrency).toBe(260.1);
  // The second breakdown is reported, but only as a warning, and no rule about sums fails.
  expect(failed(invoice)).toEqual(['PEPPOL-EN16931-R053?']);
});

test('another payee than the seller is read from both syntaxes', () => {
  // The payee is placed before the payment means in both syntaxes. It must end up in payment.payee
  // and leave the seller as it is.
  const inCii = changed(cii, [
    [
      '<ram:SpecifiedTradeSettlementPaymentMeans>',
      '<ram:PayeeTradeParty><ram:Name>Inkasso GmbH</ram:Name></ram:PayeeTradeParty>$&',
    ],
  ]);
  const inUbl = changed(ubl, [
    [
      '<cac:PaymentMeans>',
      '<cac:PayeeParty><cac:PartyName><cbc:Name>Inkasso GmbH</cbc:Name></cac:PartyName></cac:PayeeParty>$&',
    ],
  ]);
  expect([inCii.payment.payee, inUbl.payment.payee]).toEqual(['Inkasso GmbH', 'Inkasso GmbH']);
});

// Puts the same facts into both files, each in the elements of its syntax, and expects one record
// from them. One set of expectations then serves for both.
test('what people look an invoice up by is read from both syntaxes: article, contract, documents, the whole address', () => {
  // Each change hits the first place that fits: the article number goes to the second line, which
  // holds "Handbuch", the colour to the first line, and the extra address line to the seller.
  const inCii = changed(cii, [
    ['<ram:Name>Handbuch</ram:Name>', '<ram:SellerAssignedID>HB-7</ram:SellerAssignedID>$&'],
    [
      '</ram:SpecifiedTradeProduct>',
      '<ram:ApplicableProductCharacteristic><ram:Description>Farbe</ram:Description><ram:Value>blau</ram:Value></ram:ApplicableProductCharacteristic>$&',
    ],
    [
      '</ram:ApplicableHeaderTradeAgreement>',
      '<ram:ContractReferencedDocument><ram:IssuerAssignedID>V-8</ram:IssuerAssignedID></ram:ContractReferencedDocument><ram:AdditionalReferencedDocument><ram:IssuerAssignedID>Aufmaß</ram:IssuerAssignedID><ram:URIID>https://a.example</ram:URIID><ram:TypeCode>916</ram:TypeCode></ram:AdditionalReferencedDocument>$&',
    ],
    ['</ram:PostalTradeAddress>', '<ram:LineThree>Haus 4</ram:LineThree>$&'],
  ]);
  const inUbl = changed(ubl, [
    [
      '<cbc:Name>Handbuch</cbc:Name>',
      '$&<cac:SellersItemIdentification><cbc:ID>HB-7</cbc:ID></cac:SellersItemIdentification>',
    ],
    [
      '</cac:Item>',
      '<cac:AdditionalItemProperty><cbc:Name>Farbe</cbc:Name><cbc:Value>blau</cbc:Value></cac:AdditionalItemProperty>$&',
    ],
    [
      '<cac:AccountingSupplierParty>',
      '<cac:ContractDocumentReference><cbc:ID>V-8</cbc:ID></cac:ContractDocumentReference><cac:AdditionalDocumentReference><cbc:ID>Aufmaß</cbc:ID><cac:Attachment><cac:ExternalReference><cbc:URI>https://a.example</cbc:URI></cac:ExternalReference></cac:Attachment></cac:AdditionalDocumentReference>$&',
    ],
    ['</cac:PostalAddress>', '<cac:AddressLine><cbc:Line>Haus 4</cbc:Line></cac:AddressLine>$&'],
  ]);
  for (const invoice of [inCii, inUbl]) {
    // The second line must have an empty list of properties, which shows that the colour isn't
    // spread over other lines. The extra address line is joined to the street with a comma.
    expect(invoice).toMatchObject({
      contractReference: 'V-8',
      attachments: [{ id: 'Aufmaß', link: 'https://a.example' }],
      seller: { street: expect.stringMatching(/, Haus 4$/) },
      lines: [{ properties: [{ name: 'Farbe', value: 'blau' }] }, { articleNumber: 'HB-7', properties: [] }],
    });
  }
});

// These facts are shown as finished sentences, so the test compares the texts and their order
// instead of fields.
test('what has no field of its own is read from both syntaxes: delivery notes, the object, who to ask, the country of origin', () => {
  // The quantity of 5 belongs to the second line, so the delivery address lands there and not in
  // the header. That is why it is expected among the remarks on that line.
  const inCii = changed(cii, [
    ['<ram:Name>Handbuch</ram:Name>', '$&<ram:OriginTradeCountry><ram:ID>CH</ram:ID></ram:OriginTradeCountry>'],
    [
      /(unitCode="H87">5<\/ram:BilledQuantity>)/,
      '$1<ram:ShipToTradeParty><ram:PostalTradeAddress><ram:LineOne>Hafen 1</ram:LineOne><ram:CityName>Linz</ram:CityName></ram:PostalTradeAddress></ram:ShipToTradeParty>',
    ],
    [
      '</ram:ApplicableHeaderTradeAgreement>',
      '<ram:AdditionalReferencedDocument><ram:IssuerAssignedID>Zähler 4</ram:IssuerAssignedID><ram:TypeCode>130</ram:TypeCode></ram:AdditionalReferencedDocument>$&',
    ],
    [
      '<ram:Name>Stadt Wien</ram:Name>',
      '$&<ram:DefinedTradeContact><ram:PersonName>Ida Amt</ram:PersonName><ram:TelephoneUniversalCommunication><ram:CompleteNumber>01 55</ram:CompleteNumber></ram:TelephoneUniversalCommunication></ram:DefinedTradeContact>',
    ],
    [
      '</ram:ActualDeliverySupplyChainEvent>',
      '$&<ram:DespatchAdviceReferencedDocument><ram:IssuerAssignedID>LS-9</ram:IssuerAssignedID></ram:DespatchAdviceReferencedDocument>',
    ],
  ]);
  // The pattern for the buyer's contact is lazy and stops at the first closing Party tag after the
  // customer starts, so the contact becomes the buyer's and not another party's.
  const inUbl = changed(ubl, [
    [
      '<cbc:Name>Handbuch</cbc:Name>',
      '$&<cac:OriginCountry><cbc:IdentificationCode>CH</cbc:IdentificationCode></cac:OriginCountry>',
    ],
    [
      /(unitCode="H87">5<\/cbc:InvoicedQuantity>)/,
      '$1<cac:Delivery><cac:DeliveryLocation><cac:Address><cbc:StreetName>Hafen 1</cbc:StreetName><cbc:CityName>Linz</cbc:CityName></cac:Address></cac:DeliveryLocation></cac:Delivery>',
    ],
    [
      '<cac:AccountingSupplierParty>',
      '<cac:DespatchDocumentReference><cbc:ID>LS-9</cbc:ID></cac:DespatchDocumentReference><cac:AdditionalDocumentReference><cbc:ID>Zähler 4</cbc:ID><cbc:DocumentTypeCode>130</cbc:DocumentTypeCode></cac:AdditionalDocumentReference>$&',
    ],
    [
      /(<cac:AccountingCustomerParty>[\s\S]*?)(<\/cac:Party>)/,
      '$1<cac:Contact><cbc:Name>Ida Amt</cbc:Name><cbc:Telephone>01 55</cbc:Telephone></cac:Contact>$2',
    ],
  ]);
  for (const invoice of [inCii, inUbl]) {
    // The total tax, the trade name and the seller's id come from the fixtures themselves; the
    // other three entries come from the changes above. As the whole list is compared, an
    // additional entry would fail as well.
    expect(otherTerms(invoice)).toEqual([
      'Umsatzsteuer insgesamt: 22,90\u00a0€',
      'Abgerechnetes Objekt: Zähler 4',
      'Lieferscheinnummer: LS-9',
      'Handelsname des Verkäufers: Müller Heizungen',
      'Kennung des Verkäufers: L-7',
      'Kontakt beim Käufer: Ida Amt, 01 55',
    ]);
    // The country code CH is written out as a name, and both remarks are joined into one text.
    expect(lineRemarks(invoice.lines[1], 'EUR')).toEqual(['Herkunftsland: Schweiz, Lieferadresse: Hafen 1, Linz']);
  }
});

// Figures are turned into sentences only where the free text doesn't already say the same. The
// test tries this with a discount, an instalment and an advance payment.
test('discounts and instalments in figures are read where no words say them', () => {
  const terms = (content: string) => `<ram:SpecifiedTradePaymentTerms>${content}</ram:SpecifiedTradePaymentTerms>`;
  const discount = `<ram:ApplicableTradePaymentDiscountTerms><ram:BasisPeriodMeasure unitCode="DAY">10</ram:BasisPeriodMeasure>
    <ram:CalculationPercent>2.00</ram:CalculationPercent></ram:ApplicableTradePaymentDiscountTerms>`;
  const instalment = `<ram:DueDateDateTime><udt:DateTimeString format="102">20260501</udt:DateTimeString></ram:DueDateDateTime>
    <ram:PartialPaymentAmount>52.90</ram:PartialPaymentAmount>`;
  const end = '</ram:SpecifiedTradePaymentTerms>';
  // Adds two further blocks of terms after the one in the fixture, so the invoice has a discount
  // and two dates to pay by.
  const invoice = changed(cii, [[end, `${end}${terms(discount)}${terms(instalment)}`]]);
  // The first two entries are the words of the fixture and are skipped. Its due date now appears
  // as a part payment without a sum, since only the second instalment states one.
  expect(termLines(invoice).slice(2)).toEqual([
    '2 % Skonto bei Zahlung innerhalb von 10 Tagen',
    'Teilbetrag fällig am 01.04.2026',
    '52,90\u00a0€ fällig am 01.05.2026',
  ]);
  // Here the discount of 2 % stands in the same block as the words, which already mention 2 %. The
  // list stays at two entries.
  expect(termLines(changed(cii, [[end, `${discount}${end}`]]))).toHaveLength(2);
  // With 3 % on a part of 80.00 the words no longer cover it, so a third entry is added that names
  // the amount it applies to.
  const onPart = discount.replace('2.00', '3.00').replace('<ram:Calc', '<ram:BasisAmount>80.00</ram:BasisAmount>$&');
  expect(termLines(changed(cii, [[end, `${onPart}${end}`]])).at(-1)).toBe(
    '3 % Skonto auf 80,00\u00a0€ bei Zahlung innerhalb von 10 Tagen',
  );
  // An advance payment with its date, the tax in it and the invoice it was billed with. All four
  // have to appear in a single sentence.
  const advance = `<ram:SpecifiedAdvancePayment><ram:PaidAmount>50.00</ram:PaidAmount>
    <ram:FormattedReceivedDateTime><qdt:DateTimeString xmlns:qdt="urn:q" format="102">20260115</qdt:DateTimeString></ram:FormattedReceivedDateTime>
    <ram:IncludedTradeTax><ram:CalculatedAmount>7.98</ram:CalculatedAmount></ram:IncludedTradeTax>
    <ram:InvoiceSpecifiedReferencedDocument><ram:IssuerAssignedID>AR-1</ram:IssuerAssignedID></ram:InvoiceSpecifiedReferencedDocument></ram:SpecifiedAdvancePayment>`;
  const exchange = `<ram:TaxApplicableTradeCurrencyExchange><ram:ConversionRate>0.86425</ram:ConversionRate></ram:TaxApplicableTradeCurrencyExchange>`;
  const settled = changed(cii, [['</ram:ApplicableHeaderTradeSettlement>', `${exchange}${advance}$&`]]);
  // Only these two entries are required, as the fixture gives others too. The rate keeps its five
  // decimals instead of being rounded like an amount of money.
  expect(otherTerms(settled)).toEqual(
    expect.arrayContaining([
      'Anzahlung vom 15.01.2026: 50,00\u00a0€, darin Umsatzsteuer 7,98\u00a0€, Rechnung AR-1',
      'Umrechnungskurs der Umsatzsteuer: 0,86425',
    ]),
  );
});

// Puts two blocks in front of the original one: a discount until 12 March, and the due date of 1
// April once more. The earlier date belongs to the discount and must not become the due date
// merely because it comes first.
test('the last day for a discount is neither the day when the invoice is due nor that of an instalment', () => {
  const day = (date: string) =>
    `<ram:DueDateDateTime><udt:DateTimeString format="102">${date}</udt:DateTimeString></ram:DueDateDateTime>`;
  const discount = `<ram:ApplicableTradePaymentDiscountTerms><ram:CalculationPercent>3.00</ram:CalculationPercent></ram:ApplicableTradePaymentDiscountTerms>`;
  const start = '<ram:SpecifiedTradePaymentTerms>';
  const end = '</ram:SpecifiedTradePaymentTerms>';
  const invoice = changed(cii, [
    [start, `${start}${day('20260312')}${discount}${end}${start}${day('20260401')}${end}${start}`],
  ]);
  expect(invoice.dueDate).toBe('2026-04-01');
  // Only the discount is added. The due date stated twice doesn't turn into two instalments.
  expect(termLines(invoice).slice(2)).toEqual(['3 % Skonto bei Zahlung bis 12.03.2026']);
});

// Each of these values stands where the UBL fixture doesn't have it. The house number is joined to
// the street, the BIC is taken from the institution inside the branch, and the discount is built
// from a percentage and the end of a period.
test('what UBL from abroad states in places of its own is read: house number, bank, discount in figures, rate', () => {
  const invoice = changed(ubl, [
    [/(<cbc:StreetName>)[^<]*(<\/cbc:StreetName>)/, '$1Ringweg$2<cbc:BuildingNumber>17b</cbc:BuildingNumber>'],
    [
      /<cac:FinancialInstitutionBranch>.*?<\/cac:FinancialInstitutionBranch>/s,
      `<cac:FinancialInstitutionBranch><cac:FinancialInstitution><cbc:ID>COBADEFFXXX</cbc:ID></cac:FinancialInstitution>
       </cac:FinancialInstitutionBranch>`,
    ],
    [
      '</cac:PaymentTerms>',
      `<cbc:SettlementDiscountPercent>3.5</cbc:SettlementDiscountPercent>
       <cac:SettlementPeriod><cbc:EndDate>2026-03-12</cbc:EndDate></cac:SettlementPeriod>$&`,
    ],
  ]);
  // The street keeps its number behind the name, and the BIC is the same as before although it now
  // lies one element deeper.
  expect([invoice.seller.street, invoice.payment.bic]).toEqual(['Ringweg 17b', 'COBADEFFXXX']);
  expect(termLines(invoice).at(-1)).toBe('3,5 % Skonto bei Zahlung bis 12.03.2026');
});

// The number is the count of term lines: 1 if the words already say the discount, 2 if a line for
// the figures is added. "2,00 %" and "2 Prozent" both match the figure 2.00. A day or a number of
// days equal to 2 doesn't, nor does 2 % of interest.
test.each([
  ['Bei Zahlung bis 12. März 2,00 % Skonto', 1],
  ['2 Prozent Skonto innerhalb von 10 Tagen', 1],
  ['Zahlbar bis 2. März oder innerhalb von 2 Tagen', 2],
  ['30 Tage netto, bei Verzug 2 % Zinsen', 2],
])('a discount in figures is shown beside "%s" only if that doesn’t say it', (words, lines) => {
  const percent = '<cbc:SettlementDiscountPercent>2.00</cbc:SettlementDiscountPercent>';
  const discount = `<ram:ApplicableTradePaymentDiscountTerms><ram:CalculationPercent>2.00</ram:CalculationPercent></ram:ApplicableTradePaymentDiscountTerms>`;
  // Replaces the whole text of the terms, up to the next tag, and puts the percentage behind that
  // closing tag, so words and figures stand side by side.
  const inUbl = changed(ubl, [[/#SKONTO[^<]*(<[^>]*>)/, `${words}$1${percent}`]]);
  const inCii = changed(cii, [
    [/#SKONTO[^<]*/, words],
    ['</ram:SpecifiedTradePaymentTerms>', `${discount}$&`],
  ]);
  expect([inUbl, inCii].map((invoice) => termLines(invoice).length)).toEqual([lines, lines]);
});

// The parts of the first line come to 100.00 + 25.00 = 125.00, exactly its own amount. Counting
// them too would give 265.00 instead of 140.00 and break the sums.
test('notes on a line and the lines within one are read, and count in no sum', () => {
  const part = (id: string, net: string) =>
    `<cac:SubInvoiceLine><cbc:ID>${id}</cbc:ID><cbc:Note>laut Aufmaß</cbc:Note><cbc:LineExtensionAmount>${net}</cbc:LineExtensionAmount>
     <cac:Item><cbc:Name>Flur</cbc:Name></cac:Item></cac:SubInvoiceLine>`;
  const inUbl = changed(ubl, [['</cac:InvoiceLine>', `${part('1.1', '100.00')}${part('1.2', '25.00')}$&`]]);
  // Parts follow their parent in one flat list and carry the flag uncounted, while the parent is
  // marked as having parts. A line without parts has no such mark.
  expect(inUbl.lines).toMatchObject([
    { id: '1', note: undefined, hasParts: true },
    { id: '1.1', note: 'laut Aufmaß', uncounted: true },
    { id: '1.2', note: 'laut Aufmaß', uncounted: true },
    { id: '2', hasParts: undefined },
  ]);
  expect(failed(inUbl)).toEqual([]);
  const note = '<ram:IncludedNote><ram:Content>laut Aufmaß</ram:Content></ram:IncludedNote>';
  const inCii = changed(cii, [['</ram:AssociatedDocumentLineDocument>', `${note}$&`]]);
  expect(inCii.lines[0].note).toBe('laut Aufmaß');
});

// Tags such as ID, Description and CityName occur at several depths. Each case removes or omits
// the proper one and leaves a namesake further down, which must not be taken in its place.
test('a missing element is never replaced by a namesake deeper down', () => {
  // With the account number gone, the next ID inside is that of the bank. It has to stay the BIC
  // and not move up to become the IBAN.
  const noIban = changed(ubl, [['<cbc:ID>DE89370400440532013000</cbc:ID>', '']]);
  expect(noIban.payment).toMatchObject({ iban: undefined, bic: 'COBADEFFXXX' });
  expect(failed(noIban)).toEqual(['BR-61', 'BR-DE-23']);

  // The mandate has no ID of its own, only an account within it that has one. "DE1" is therefore
  // the debited account, and the mandate stays undefined.
  const debit = changed(ubl, [
    ['<cbc:PaymentMeansCode>58<', '<cbc:PaymentMeansCode>59<'],
    [
      '</cac:PaymentMeans>',
      '<cac:PaymentMandate><cac:PayerFinancialAccount><cbc:ID>DE1</cbc:ID></cac:PayerFinancialAccount></cac:PaymentMandate></cac:PaymentMeans>',
    ],
  ]);
  expect(debit.payment).toMatchObject({ mandate: undefined, debitedAccount: 'DE1' });

  // The description belongs to the characteristic of the article, not to the article, so the line
  // has none.
  const color = changed(cii, [
    [
      '<ram:Name>Handbuch</ram:Name>',
      '<ram:Name>Handbuch</ram:Name><ram:ApplicableProductCharacteristic><ram:Description>Farbe</ram:Description></ram:ApplicableProductCharacteristic>',
    ],
  ]);
  expect(color.lines[1].description).toBeUndefined();

  // The address of the legal organisation comes before the postal one in the file, yet the city is
  // still read from the seller's own address.
  const register = changed(cii, [
    [
      '<ram:DefinedTradeContact>',
      '<ram:SpecifiedLegalOrganization><ram:PostalTradeAddress><ram:CityName>Registerort</ram:CityName></ram:PostalTradeAddress></ram:SpecifiedLegalOrganization><ram:DefinedTradeContact>',
    ],
  ]);
  expect(register.seller.city).toBe('Berlin');
});

test('credit notes, defaults and odd numbers', () => {
  // Turns the invoice into a credit note by renaming its elements. The opening root tag needs a
  // step of its own because attributes follow its name. Type code, due date and terms are then
  // taken out.
  const credit = ubl
    .replaceAll('Invoice>', 'CreditNote>')
    .replace('<Invoice ', '<CreditNote ')
    .replaceAll('InvoiceLine>', 'CreditNoteLine>')
    .replaceAll('InvoicedQuantity', 'CreditedQuantity')
    .replace(/<cbc:InvoiceTypeCode>.*/, '')
    .replace(/<cbc:DueDate>.*/, '')
    .replace(/<cac:PaymentTerms>[\s\S]*<\/cac:PaymentTerms>/, '');
  const note = parseInvoice(credit);
  // The root element alone makes it type 381, and the quantities are read from the renamed
  // elements.
  expect(note).toMatchObject({ typeCode: '381', lines: [{ quantity: 2.5 }, { quantity: 5 }] });
  // Only invoices have to say until when they are to be paid; the type code is missing all the same.
  expect(failed(note)).toEqual(['BR-04']);
  // Neither kind of UBL document takes the other's types.
  expect(
    failed(changed(credit, [['<cbc:Note>', '<cbc:CreditNoteTypeCode>381</cbc:CreditNoteTypeCode><cbc:Note>']])),
  ).toEqual([]);
  // The reverse case: 381 is fine in a credit note, but not in a document whose root is an
  // invoice.
  expect(failed(changed(ubl, [['TypeCode>380<', 'TypeCode>381<']]))).toEqual(['BR-CL-01']);
  // Three oddities the parser has to survive. A CII file without a type code gets an empty one,
  // having no root name to derive it from. An amount with a comma becomes 0 but is remembered as
  // present. A basis quantity of 0 isn't divided by, so the price stays 30.
  const odd = changed(cii, [
    ['<ram:TypeCode>380</ram:TypeCode>', ''],
    ['>125.00<', '>125,00<'],
    ['>10</ram:BasisQuantity>', '>0</ram:BasisQuantity>'],
  ]);
  expect(odd).toMatchObject({ typeCode: '', lines: [{ net: 0, hasNet: true }, { unitPrice: 30 }] });
});

// Concerns the step from bytes to text, where the declared encoding and the real one may differ.
describe('files', () => {
  // Writes each character as one byte or as two with the low byte first, after an optional mark.
  // "ü", code 252, becomes FC or FC 00. One byte per character is enough only for codes up to 255.
  const encode = (text: string, unit: 1 | 2, ...mark: number[]) => {
    const units = Array.from(text, (character) => character.charCodeAt(0));
    return new Uint8Array([...mark, ...units.flatMap((code) => (unit === 1 ? [code] : [code & 255, code >> 8]))]);
  };
  // Changes only the name in the declaration; the bytes are encoded separately, so both can be
  // made to disagree.
  const declared = (encoding: string) => cii.replace('UTF-8', encoding);

  test.each([
    ['ISO-8859-1', encode(declared('ISO-8859-1'), 1)],
    ['UTF-16 with its mark', encode(declared('UTF-16'), 2, 0xff, 0xfe)],
    ['an encoding nobody knows', new TextEncoder().encode(declared('UTF-8-W/O-BOM'))],
    ['UTF-8 that calls itself UTF-16', new TextEncoder().encode(declared('UTF-16'))],
    ['UTF-8 that calls itself Latin', new TextEncoder().encode(declared('ISO-8859-1'))],
  ])('%s', (_, bytes) => {
    // The umlauts in the seller's name show whether the right encoding was chosen, as they are the
    // first to suffer from a wrong one.
    const text = decodeInvoiceXml(bytes);
    expect(parseInvoice(text).seller.name).toBe('Müller & Söhne GmbH');
    // Errors name lines of the file.
    expect(text.split('\n')).toHaveLength(cii.split('\n').length);
    // Holds for all five cases, even where UTF-8 goes by another or an unknown name. The next test
    // has the case where the answer is false.
    expect(isWrittenAsDeclared(bytes)).toBe(true);
  });

  test('Latin letters that call themselves UTF-8 are read, and told apart', () => {
    // Single bytes above 127, such as FC for "ü", aren't valid UTF-8 here, though the file claims
    // to be that. The text is recovered all the same, and the difference is reported.
    const bytes = encode(cii, 1);
    expect(parseInvoice(decodeInvoiceXml(bytes)).seller.name).toBe('Müller & Söhne GmbH');
    expect(isWrittenAsDeclared(bytes)).toBe(false);
  });

  // Twelve entities, each made of twenty of the one before. Expanded, the last would be 20 to the
  // power of 12, about 4 * 10^15 characters, so the refusal has to come before any expansion.
  const bomb = Array.from({ length: 12 }, (_, n) => `<!ENTITY e${n + 1} "${`&e${n};`.repeat(20)}">`).join('');
  // Two messages are told apart: text that isn't acceptable XML, and sound XML with a root that is
  // neither syntax. "constructor" is a name every plain object inherits, so a careless lookup by
  // root name would find something.
  test.each([
    ['broken off', cii.slice(0, -400), 'Die Datei ist kein gültiges XML.'],
    ['empty', '', 'Die Datei ist kein gültiges XML.'],
    [
      'a bomb of entities',
      `<!DOCTYPE Invoice [<!ENTITY e0 "x">${bomb}]><Invoice><ID>&e12;</ID></Invoice>`,
      'Die Datei ist kein gültiges XML.',
    ],
    ['something else', '<html/>', 'Das ist keine E-Rechnung nach EN 16931 (weder CII noch UBL).'],
    ['a built-in name', '<constructor/>', 'Das ist keine E-Rechnung nach EN 16931 (weder CII noch UBL).'],
  ])('%s is refused', (_, text, message) => {
    // Checks the name of the error too, since callers tell these errors from others that way.
    expect(() => parseInvoice(text)).toThrow(expect.objectContaining({ name: 'InvoiceError', message }));
  });
});

/** What goes wrong when one thing in a correct invoice changes. */
const FAULTS: [change: [from: string | RegExp, to: string][], ids: string[]][] = [
  [[[/<ram:ID>2026-118<\/ram:ID>/, '']], ['BR-02']],
  [[['<ram:Name>Handbuch</ram:Name>', '']], ['BR-25', 'PEPPOL-EN16931-R008?']],
  [[['<ram:LineTotalAmount>140.00<', '<ram:LineTotalAmount>140.004<']], ['BR-DEC-09']],
  [[['<ram:LineTotalAmount>140.00<', '<ram:LineTotalAmount>140.01<']], ['BR-CO-10', 'BR-CO-13']],
  [[[/<ram:AllowanceTotalAmount>.*\n/, '']], ['BR-CO-11', 'BR-CO-13']],
  [[['>22.90<', '>22.91<']], ['BR-CO-14', 'BR-CO-15']],
  [[['>50.00</ram:TotalPrepaid', '>40.00</ram:TotalPrepaid']], ['BR-CO-16']],
  [
    [
      ['>21.85<', '>21.84<'],
      ['>1.05<', '>1.06<'],
    ],
    ['BR-CO-17?', 'BR-CO-17?'],
  ],
  [
    [
      ['>115.00<', '>113.00<'],
      ['>15.00</ram:Basis', '>17.00</ram:Basis'],
    ],
    ['BR-CO-17?', 'BR-CO-17?', 'BR-S-08', 'BR-S-08'],
  ],
  [[['>115.00<', '>115.01<']], ['BR-S-08']],
  [[['>2.5<', '>2.6<']], ['Positionen?']],
  [[['DE123456789', 'de123456789']], ['BR-CO-09']],
  [[['<ram:CalculatedAmount>1.05</ram:CalculatedAmount>', '']], ['BR-46', 'BR-CO-14', 'BR-CO-17']],
  [
    [
      ['<udt:Indicator>false</udt:Indicator>', ''],
      ['<ram:ChargeIndicator></ram:ChargeIndicator>', ''],
    ],
    ['BR-CO-11'],
  ],
  [[['"EUR">22.90<', '"EUR">-0.00<']], ['Nullbeträge', 'BR-CO-14', 'BR-CO-15']],
  [[[/<ram:URIID schemeID="EM">amt.*?URIID>/, '']], ['PEPPOL-EN16931-R010', 'PEPPOL-EN16931-R008?']],
  [[['>20260302<', '>20261302<']], ['Datumsangaben']],
  [
    [
      [
        '<ram:SpecifiedTradeSettlementLineMonetarySummation>',
        '<ram:SpecifiedTradeAllowanceCharge><ram:ChargeIndicator><udt:Indicator>true</udt:Indicator></ram:ChargeIndicator><ram:ActualAmount>0</ram:ActualAmount><ram:ReasonCode>FRACHT</ram:ReasonCode></ram:SpecifiedTradeAllowanceCharge>$&',
      ],
    ],
    ['BR-CL-20'],
  ],
  [[['>20260302<', '>20260231<']], ['Datumsangaben?']],
  [[['schemeID="EM">amt', 'schemeID="MAIL">amt']], ['BR-CL-25']],
  [[['unitCode="HUR"', 'unitCode="PCE"']], ['BR-CL-23']],
  [[['unitCode="HUR"', 'unitCode="XPK"']], []],
  [[['Heizung, Keller', '']], ['PEPPOL-EN16931-R008?']],
  [[['unitCode="HUR"', 'unitCode="Std."']], ['BR-CL-23']],
  [[['unitCode="HUR"', 'unitCode="10"']], []],
  [[['Zahlbar bis 1. April', '#SKONTO#TAGE=7#PROZENT=3.00#']], ['BR-DE-18']],
  [[['<ram:Name>Handbuch</ram:Name>', '<ram:GlobalID schemeID="EAN">4</ram:GlobalID>$&']], ['BR-CL-21']],
  [[['DE8937', 'DE8837']], ['IBAN?']],
  [[['>AT<', '>QQ<']], ['BR-CL-14']],
  [[['PROZENT=2.00', 'PROZENT=2']], ['BR-DE-18']],
  [[['xrechnung_3.0', 'xrechnung_2.3']], ['BR-DE-21?']],
  [[['eva@mueller.example', 'eva@mueller']], ['BR-DE-28?']],
  [[['030 1234567', 'keine']], ['BR-DE-27?']],
  [[[/<ram:BuyerReference>.*/, '']], ['BR-DE-15']],
  // The same without being an XRechnung: the German rules are silent, the account number counts in full.
  [
    [
      ['#compliant#urn:xeinkauf.de:kosit:xrechnung_3.0', ''],
      [/<ram:BuyerReference>.*/, ''],
      ['DE8937', 'DE8837'],
    ],
    ['IBAN'],
  ],
];

/** The same for the invoice in UBL. */
const UBL_FAULTS: typeof FAULTS = [
  [
    [
      ['>10.00</cbc:Amount>', '>0.00</cbc:Amount>'],
      [/<cbc:AllowanceTotalAmount.*/, ''],
    ],
    ['BR-CO-11', 'BR-CO-13', 'BR-S-08'],
  ],
  [[[/(<cbc:Description>)(.*?<\/cbc:Description>)/, '$1$2$1$2']], ['Angaben']],
  [[['">50.00</cbc:PriceAmount', '">50.001</cbc:PriceAmount']], []],
  [[['">50.00</cbc:PrepaidAmount', '">50.001</cbc:PrepaidAmount']], ['BR-DEC-16']],
  [[['"EUR">22.90<', '"USD">22.90<']], ['Währung?', 'BR-CO-15']],
  [
    [
      [
        '<cac:Delivery>',
        '<cac:PayeeParty><cac:PartyName><cbc:Name>Müller Heizungen</cbc:Name></cac:PartyName></cac:PayeeParty>$&',
      ],
    ],
    ['BR-17'],
  ],
  [[[/<cac:PartyTaxScheme>.*?<\/cac:PartyTaxScheme>/, '$&$&']], ['Angaben']],
  [
    [
      [
        /<cac:PaymentMeans>[\s\S]*<\/cac:PaymentMeans>/,
        '$&<cac:PaymentMeans><cbc:PaymentMeansCode>10</cbc:PaymentMeansCode></cac:PaymentMeans>',
      ],
    ],
    ['Angaben'],
  ],
  [[['</cac:PaymentMeans>', '<cac:PaymentMandate><cbc:ID>M-1</cbc:ID></cac:PaymentMandate>$&']], ['BR-DE-23']],
  [[['unitCode="H87">5', 'unitCode="Stück">5']], ['PEPPOL-EN16931-R130?', 'BR-CL-23']],
  [
    [
      [
        '<cac:TaxTotal>\n',
        '<cac:TaxTotal><cbc:TaxAmount currencyID="EUR">1</cbc:TaxAmount></cac:TaxTotal><cac:TaxTotal>\n',
      ],
    ],
    ['BR-CO-15', 'BR-CO-14', 'BR-CO-15'],
  ],
  [[['currencyID="EUR">50.00</cbc:Prepaid', 'currencyID="Euro">50.00</cbc:Prepaid']], ['BR-CL-03']],
  [[['currencyID="EUR">50.00</cbc:Prepaid', 'currencyID="USD">50.00</cbc:Prepaid']], ['Währung?']],
];

test.each(UBL_FAULTS)('%j fails %j in UBL', (changes, ids) => {
  expect(failed(changed(ubl, changes))).toEqual(ids);
});

// The ids show how far one change reaches. A tax total of 22.91 differs from 21.85 + 1.05 and also
// spoils 130.00 + 22.91 = 152.90, so two rules fail. Moving one cent between the two rates leaves
// the total right, and only the warning for each rate remains.
test.each(FAULTS)('%j fails %j', (changes, ids) => {
  expect(failed(changed(cii, changes))).toEqual(ids);
});

// The same file without lines is correct or faulty depending on the profile it names, so the rules
// have to look at the profile first.
test('profiles without lines are asked only for what they can hold', () => {
  const profile = (name: string): [string, string] => [
    'urn:cen.eu:en16931:2017#compliant#urn:xeinkauf.de:kosit:xrechnung_3.0',
    `urn:factur-x.eu:1p0:${name}`,
  ];
  // Greedy, so it takes out everything from the first line item to the last in one go.
  const noLines: [RegExp, string] = [/<ram:IncludedSupply[\s\S]*<\/ram:IncludedSupplyChainTradeLineItem>/, ''];
  expect(failed(changed(cii, [profile('basicwl'), noLines]))).toEqual([]);
  // This profile does require lines. Their absence is reported, the sum of lines is no longer met,
  // and BR-S-08 fails once for each of the two rates, as nothing supports their bases.
  expect(failed(changed(cii, [profile('basic'), noLines]))).toEqual(['BR-16', 'BR-CO-10', 'BR-S-08', 'BR-S-08']);
  // Goes down to the smallest profile and also removes the breakdown, the terms, the sums of lines
  // and discounts, the prepaid amount and the buyer's address. What remains must still pass.
  const totalsOnly = changed(cii, [
    profile('minimum'),
    noLines,
    [/<ram:ApplicableTradeTax>[\s\S]*<\/ram:SpecifiedTradePaymentTerms>/, ''],
    [/<ram:LineTotalAmount>.*\s*<ram:AllowanceTotalAmount>.*/, ''],
    [/<ram:TotalPrepaidAmount>.*/, ''],
    [/(Stadt Wien<\/ram:Name>)\s*<ram:PostalTradeAddress>.*/, '$1'],
  ]);
  expect(failed(totalsOnly)).toEqual([]);
});

test('the extended profile: group headings count in no sum, shipping is a surcharge, advance payments are the prepaid sum', () => {
  // Takes the first line item; being lazy, the pattern stops at its end. A copy with id 0 and the
  // status GROUP is put before it and keeps the amount of 125.00, which would upset the sums if it
  // were counted.
  const heading = /<ram:IncludedSupplyChainTradeLineItem>[\s\S]*?<\/ram:IncludedSupplyChainTradeLineItem>/.exec(
    cii,
  )![0];
  // The new amounts follow from 10 for shipping at 19 %: the basis is 115 + 10 = 125, its tax
  // 23.75, all tax 24.80, the net 140 and the total 164.80. Less the 50 paid in advance, 114.80 is
  // left to pay.
  const extended = changed(cii, [
    [
      'urn:cen.eu:en16931:2017#compliant#urn:xeinkauf.de:kosit:xrechnung_3.0',
      'urn:cen.eu:en16931:2017#conformant#urn:factur-x.eu:1p0:extended',
    ],
    [
      heading,
      heading.replace(
        '<ram:LineID>1</ram:LineID>',
        '<ram:LineID>0</ram:LineID><ram:LineStatusReasonCode>GROUP</ram:LineStatusReasonCode>',
      ) + heading,
    ],
    [
      '<ram:SpecifiedTradePaymentTerms>',
      '<ram:SpecifiedLogisticsServiceCharge><ram:Description>Versand</ram:Description><ram:AppliedAmount>10</ram:AppliedAmount><ram:AppliedTradeTax><ram:CategoryCode>S</ram:CategoryCode><ram:RateApplicablePercent>19</ram:RateApplicablePercent></ram:AppliedTradeTax></ram:SpecifiedLogisticsServiceCharge><ram:SpecifiedTradePaymentTerms>',
    ],
    ['<ram:AllowanceTotal', '<ram:ChargeTotalAmount>10</ram:ChargeTotalAmount><ram:AllowanceTotal'],
    [
      '</ram:ApplicableHeaderTradeSettlement>',
      '<ram:SpecifiedAdvancePayment><ram:PaidAmount>50</ram:PaidAmount></ram:SpecifiedAdvancePayment></ram:ApplicableHeaderTradeSettlement>',
    ],
    ['>115.00<', '>125.00<'],
    ['>21.85<', '>23.75<'],
    ['>130.00<', '>140.00<'],
    ['>22.90<', '>24.80<'],
    ['>152.90<', '>164.80<'],
    ['>102.90<', '>114.80<'],
  ]);
  // The heading stays in the list of lines, so it can be shown; it is left out only of the sums.
  expect(extended.lines.map(({ id }) => id)).toEqual(['0', '1', '2']);
  expect(failed(extended)).toEqual([]);
});

test.each(['factur-x.eu:1p0', 'zugferd.de:2p0'])(
  '%s:extended allows for rounding, small parts and several terms',
  (name) => {
    // Changes just the amount of the first line and leaves the totals alone, so the difference to
    // 125.00 is what the rules have to judge. The empty block of terms in front must not be
    // reported.
    const extended = (sum: string) =>
      changed(cii, [
        [
          'urn:cen.eu:en16931:2017#compliant#urn:xeinkauf.de:kosit:xrechnung_3.0',
          `urn:cen.eu:en16931:2017#conformant#urn:${name}:extended`,
        ],
        ['<ram:LineTotalAmount>125.00<', `<ram:LineTotalAmount>${sum}<`],
        ['<ram:SpecifiedTradePaymentTerms>', '<ram:SpecifiedTradePaymentTerms/>$&'],
      ]);
    // The lines come to 140.006 against 140.00. A gap of 0.006 is only a warning in this profile,
    // and the four decimals aren't held against the amount.
    expect(failed(extended('125.0060'))).toEqual(['BR-CO-10?', 'BR-S-08?']);
    // A gap of 0.03 is too much for rounding, so the same two rules now fail in earnest. The line
    // itself no longer fits either, as 2.5 times 50 is 125.00.
    expect(failed(extended('125.03'))).toEqual(['BR-CO-10', 'Positionen?', 'BR-S-08']);
  },
);

test('an account is asked for where money is transferred to it, a seller may be known by the creditor number', () => {
  // Without an IBAN the fixture fails for a transfer, as shown further up. With means code 10 the
  // same gap is no fault.
  const cash = changed(ubl, [
    ['<cbc:PaymentMeansCode>58<', '<cbc:PaymentMeansCode>10<'],
    ['<cbc:ID>DE89370400440532013000</cbc:ID>', ''],
  ]);
  expect(failed(cash)).toEqual([]);
  // Takes the VAT number away and leaves a plain tax number and a creditor number marked SEPA,
  // which is enough to identify the seller.
  const debtor = changed(ubl, [
    ['<cbc:ID>L-7</cbc:ID>', '<cbc:ID schemeID="SEPA">DE98ZZZ09999999999</cbc:ID>'],
    [/<cbc:CompanyID>DE123456789<\/cbc:CompanyID>(.*?)VAT</, '<cbc:CompanyID>127/1</cbc:CompanyID>$1FC<'],
  ]);
  expect(failed(debtor)).toEqual([]);
});

test('results come category by category, each with its rows', () => {
  // The same change is made twice because each replaces one occurrence: first one place with the
  // category S at 7 %, then the next. Line and breakdown thus both move to Z at 0 %.
  const invoice = changed(cii, [
    [/<ram:CategoryCode>S<(.{1,60})>7</, '<ram:CategoryCode>Z<$1>0<'],
    [/<ram:CategoryCode>S<(.{1,60})>7</, '<ram:CategoryCode>Z<$1>0<'],
  ]);
  const ids = checkInvoiceRules(invoice).map(({ id }) => id);
  // All rules for S come before those for Z. Sorted by rule instead, the two categories would
  // alternate.
  expect(ids.filter((id) => /^BR-[SZ]-/.test(id)).join(' ')).toBe(
    'BR-S-01 BR-S-02 BR-S-05 BR-S-08 BR-S-10 BR-Z-01 BR-Z-02 BR-Z-05 BR-Z-08 BR-Z-09 BR-Z-10',
  );
});

// Line breaks in a description carry meaning, as in this list, so they stay. Blanks at the ends of
// lines, tabs used for indenting and the empty rest go, and two blanks in a row become one.
test.each([cii, ubl])('a description keeps its lines, without the blanks that indent them', (xml) => {
  const invoice = changed(xml, [['Heizung, Keller', '- Heizung \n\t- Keller,  Bad\n    ']]);
  expect(invoice.lines[0].description).toBe('- Heizung\n- Keller, Bad');
});

test('a row of the breakdown that no line has is never said to have one', () => {
  const invoice = parseInvoice(cii);
  // Adds the row to the parsed record directly, so that the breakdown has a category E which none
  // of the lines uses.
  invoice.taxes.push({ category: 'E', rate: 0, basis: 0, amount: 0, exemptionReason: 'steuerfrei' });
  // Looks through passed and failed results alike, since the wording would be wrong in either.
  expect(checkInvoiceRules(invoice).filter(({ text }) => text.includes('gibt es eine Position'))).toEqual([]);
});

test('entities, which could stand for endless text, are refused', () => {
  // The XML declaration may only stand at the very start, so it is removed before a document type
  // is put in front. Otherwise the file would be refused for that reason and the test would prove
  // nothing about entities.
  const text = cii.replace(/^<\?xml[^>]*>/, '').replace('>Handbuch<', '>&a;<');
  // Even one short, harmless entity is refused; the parser doesn't weigh how much it would expand
  // to.
  expect(() => parseInvoice(`<!DOCTYPE x [<!ENTITY a "Handbuch">]>${text}`)).toThrow('kein gültiges XML');
});
