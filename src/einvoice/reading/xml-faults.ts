/**
 * Faults that an invoice record can't show: doubled elements, missing parts, dates and amounts written in another way
 * than the norm wants. A place is an element's name, or its parent's before it.
 */

import { listWithMore } from '../../formats/list-text.ts';
import type { Invoice, InvoiceFault } from '../invoice.ts';
import { CURRENCY_CODES } from '../rules/code-lists.ts';
import { findOddCodes } from './xml-codes.ts';
import { findAt, findChildren, findDescendants, readText } from './xml-readers.ts';

type Syntax = Invoice['syntax'];

/** The schema allows several of these, the norm one. */
const SINGLE_PARTS: Record<Syntax, [owner: string, parts: string][]> = {
  UBL: [
    [
      'Invoice CreditNote',
      'ContractDocumentReference Delivery DespatchDocumentReference InvoicePeriod OriginatorDocumentReference PaymentTerms ReceiptDocumentReference',
    ],
    ['InvoiceLine CreditNoteLine', 'InvoicePeriod Note OrderLineReference'],
    ['Item', 'ClassifiedTaxCategory Description'],
    ['AllowanceCharge', 'AllowanceChargeReason'],
    ['TaxCategory', 'TaxExemptionReason'],
    ['AccountingSupplierParty/Party', 'PartyLegalEntity PartyName'],
    ['AccountingCustomerParty/Party', 'PartyIdentification PartyLegalEntity PartyName PartyTaxScheme'],
  ],
  CII: [
    ['ExchangedDocumentContext', 'GuidelineSpecifiedDocumentContextParameter'],
    ['SpecifiedTradeProduct', 'Name'],
    ['NetPriceProductTradePrice', 'ChargeAmount'],
    ['GrossPriceProductTradePrice', 'ChargeAmount'],
    ['SpecifiedTradeAllowanceCharge', 'ActualAmount'],
    ['ApplicableTradeTax', 'BasisAmount CalculatedAmount'],
    ['SpecifiedTradeSettlementLineMonetarySummation', 'LineTotalAmount'],
    [
      'SpecifiedTradeSettlementHeaderMonetarySummation',
      'LineTotalAmount AllowanceTotalAmount ChargeTotalAmount TaxBasisTotalAmount GrandTotalAmount TotalPrepaidAmount RoundingAmount DuePayableAmount',
    ],
  ],
};

type Need = [id: string, text: string, Record<Syntax, [owner: string, part: string]>];

/** What an element has to hold once it is there. */
const NEEDED_PARTS: Need[] = [
  [
    'BR-CO-11',
    'Angabe, ob es ein Nachlass oder ein Zuschlag ist,',
    {
      UBL: ['AllowanceCharge', 'ChargeIndicator'],
      CII: ['ApplicableHeaderTradeSettlement/SpecifiedTradeAllowanceCharge', 'ChargeIndicator'],
    },
  ],
  ['BR-17', 'Name des Zahlungsempfängers', { UBL: ['PayeeParty', 'PartyName/Name'], CII: ['PayeeTradeParty', 'Name'] }],
  [
    'BR-18',
    'Name des Steuervertreters',
    { UBL: ['TaxRepresentativeParty', 'PartyName/Name'], CII: ['SellerTaxRepresentativeTradeParty', 'Name'] },
  ],
  [
    'BR-20',
    'Land des Steuervertreters',
    {
      UBL: ['TaxRepresentativeParty', 'PostalAddress/Country/IdentificationCode'],
      CII: ['SellerTaxRepresentativeTradeParty', 'PostalTradeAddress/CountryID'],
    },
  ],
  [
    'BR-45',
    'Bemessungsgrundlage in der Aufschlüsselung der Umsatzsteuer',
    {
      UBL: ['TaxTotal/TaxSubtotal', 'TaxableAmount'],
      CII: ['ApplicableHeaderTradeSettlement/ApplicableTradeTax', 'BasisAmount'],
    },
  ],
  [
    'BR-46',
    'Steuerbetrag in der Aufschlüsselung der Umsatzsteuer',
    {
      UBL: ['TaxTotal/TaxSubtotal', 'TaxAmount'],
      CII: ['ApplicableHeaderTradeSettlement/ApplicableTradeTax', 'CalculatedAmount'],
    },
  ],
  [
    'BR-54',
    'Name einer Artikeleigenschaft',
    { UBL: ['AdditionalItemProperty', 'Name'], CII: ['ApplicableProductCharacteristic', 'Description'] },
  ],
  [
    'BR-54',
    'Wert einer Artikeleigenschaft',
    { UBL: ['AdditionalItemProperty', 'Value'], CII: ['ApplicableProductCharacteristic', 'Value'] },
  ],
  [
    'BR-65',
    'Liste, aus der eine Artikelklasse kommt,',
    {
      UBL: ['ItemClassificationCode', '@listID'],
      CII: ['DesignatedProductClassification/ClassCode', '@listID'],
    },
  ],
  [
    'BR-55',
    'Nummer der Rechnung, auf die verwiesen wird',
    {
      UBL: ['BillingReference', 'InvoiceDocumentReference/ID'],
      CII: ['ApplicableHeaderTradeSettlement/InvoiceReferencedDocument', 'IssuerAssignedID'],
    },
  ],
];

/** The German specification asks for these since its third version. */
const NEEDED_IN_XRECHNUNG_3: Need[] = [
  [
    'PEPPOL-EN16931-R001',
    'Kennung des Geschäftsprozesses',
    {
      UBL: ['Invoice CreditNote', 'ProfileID'],
      CII: ['ExchangedDocumentContext', 'BusinessProcessSpecifiedDocumentContextParameter/ID'],
    },
  ],
  [
    'PEPPOL-EN16931-R010',
    'Elektronische Adresse des Käufers',
    {
      UBL: ['AccountingCustomerParty/Party', 'EndpointID'],
      CII: ['BuyerTradeParty', 'URIUniversalCommunication/URIID'],
    },
  ],
  [
    'PEPPOL-EN16931-R020',
    'Elektronische Adresse des Verkäufers',
    {
      UBL: ['AccountingSupplierParty/Party', 'EndpointID'],
      CII: ['SellerTradeParty', 'URIUniversalCommunication/URIID'],
    },
  ],
];

/** A payee is named only where it isn't the seller. */
function paysSeller(root: Element, syntax: Syntax): boolean {
  const [payee, seller, name, id] =
    syntax === 'UBL'
      ? ['PayeeParty', 'AccountingSupplierParty/Party', 'PartyName/Name', 'PartyIdentification/ID']
      : ['PayeeTradeParty', 'SellerTradeParty', 'Name', 'ID'];
  const [textsOfPayee, textsOfSeller] = [payee, seller].map((party) =>
    elementsAt(root, party).flatMap((element) => [name, id].map((path) => readText(findAt(element, path)))),
  );
  return textsOfPayee.some((text, index) => text !== undefined && text === textsOfSeller[index]);
}

/** The lines with cash discounts for machines end with a break, the last one too. */
function lacksLastBreak(root: Element, syntax: Syntax): boolean {
  const terms = elementsAt(root, syntax === 'UBL' ? 'PaymentTerms/Note' : 'SpecifiedTradePaymentTerms/Description');
  return terms.some(({ textContent }) => /(^|\n)\s*#.+#[^\S\n]*$/.test(textContent ?? ''));
}

/** Sums of money, which end with the cents; prices may go on. */
const CII_SUMS = [
  'SpecifiedTradeSettlementLineMonetarySummation/LineTotalAmount',
  'SpecifiedTradeAllowanceCharge/ActualAmount',
  'SpecifiedTradeAllowanceCharge/BasisAmount',
  'ApplicableTradeTax/BasisAmount',
  'ApplicableTradeTax/CalculatedAmount',
];

/** Where the usual validators take "-0.00" for another number than 0. */
const NO_NEGATIVE_ZERO: Record<Syntax, string[]> = {
  UBL: ['Price/PriceAmount'],
  CII: [
    'NetPriceProductTradePrice/ChargeAmount',
    'ApplicableHeaderTradeSettlement/ApplicableTradeTax/CalculatedAmount',
    'SpecifiedTradeSettlementHeaderMonetarySummation/TaxTotalAmount',
  ],
};

/** The code for dates written as 20260301. */
const CALENDAR_DATE = '102';

function ancestorOf(element: Element, level: number): Element | null {
  let found: Element | null = element;
  for (let step = 0; step < level; step++) found = found?.parentElement ?? null;
  return found;
}

function elementsAt(root: Element, place: string): Element[] {
  const [name, ...parents] = place.split('/').reverse();
  const isThere = (element: Element) => {
    const above = parents.map((_, level) => ancestorOf(element, level + 1)?.localName);
    return above.every((step, level) => step === parents[level]);
  };
  const named = root.localName === name ? [root] : findDescendants(root, name);
  return named.filter(isThere);
}

const ownersAt = (root: Element, places: string) => places.split(' ').flatMap((place) => elementsAt(root, place));

const textsAt = (root: Element, places: readonly string[]) =>
  places.flatMap((place) => elementsAt(root, place)).flatMap((element) => readText(element) ?? []);

function doubledParts(root: Element, syntax: Syntax): string[] {
  return SINGLE_PARTS[syntax].flatMap(([owner, parts]) => {
    const owners = ownersAt(root, owner);
    return parts.split(' ').filter((part) => owners.some((element) => findChildren(element, part).length > 1));
  });
}

function lackingParts(root: Element, syntax: Syntax, needs: readonly Need[]): InvoiceFault[] {
  return needs.flatMap(([id, text, { [syntax]: places }]) => {
    const [owner, part] = places;
    const has = (element: Element) =>
      part.startsWith('@') ? element.hasAttribute(part.slice(1)) : findAt(element, part) !== undefined;
    const isLacking = ownersAt(root, owner).some((element) => !has(element));
    return isLacking ? { id, text: `${text} fehlt` } : [];
  });
}

function sumsOf(root: Element, syntax: Syntax): string[] {
  if (syntax === 'CII') {
    const totals = elementsAt(root, 'SpecifiedTradeSettlementHeaderMonetarySummation');
    return [
      ...totals.flatMap(({ children }) => [...children]).flatMap((sum) => readText(sum) ?? []),
      ...textsAt(root, CII_SUMS),
    ];
  }
  return findDescendants(root, '*')
    .filter(({ localName }) => localName.endsWith('Amount'))
    .filter((element) => !element.closest('Price'))
    .flatMap((element) => readText(element) ?? []);
}

const TAX_TOTALS: Record<Syntax, string> = {
  UBL: 'Invoice/TaxTotal/TaxAmount CreditNote/TaxTotal/TaxAmount',
  CII: 'SpecifiedTradeSettlementHeaderMonetarySummation/TaxTotalAmount',
};

/** VAT in the invoice's own currency stands there once; a second total is for accounting. */
function hasClearTaxTotal(root: Element, { syntax, currency, totals }: Invoice): boolean {
  const own = ownersAt(root, TAX_TOTALS[syntax]).filter((total) => total.getAttribute('currencyID') === currency);
  if (own.length > 0) return own.length === 1;
  // Without any VAT, the rules for CII leave it out. Where it is missing in the sum, the record shows it.
  return totals.gross === totals.taxBasis ? syntax === 'CII' : totals.tax === undefined;
}

export function findFaults(root: Element, invoice: Invoice): InvoiceFault[] {
  const { syntax, profile = '' } = invoice;
  const faults: InvoiceFault[] = [];
  const add = (id: string, text: string, found: readonly string[]) => {
    if (found.length > 0) faults.push({ id, text: `${text}: ${listWithMore([...new Set(found)])}` });
  };
  const dates = syntax === 'CII' ? [...ownersAt(root, 'DateTimeString DateString')] : [];
  const oddDates = dates.filter((date) => date.getAttribute('format') !== CALENDAR_DATE);
  add(
    'Datumsangaben',
    'Kein Datum in der Form JJJJMMTT (Format 102)',
    oddDates.flatMap((date) => readText(date) ?? []),
  );
  add('Angaben', 'Mehrfach angegeben, nur einmal erlaubt', doubledParts(root, syntax));
  faults.push(...lackingParts(root, syntax, NEEDED_PARTS));
  if (paysSeller(root, syntax)) {
    faults.push({ id: 'BR-17', text: 'Der Zahlungsempfänger ist der Verkäufer und wird dann nicht eigens genannt' });
  }
  faults.push(...findOddCodes(root, invoice));
  if (/xrechnung/i.test(profile) && lacksLastBreak(root, syntax)) {
    faults.push({ id: 'BR-DE-18', text: 'Nach der letzten Skontoangabe fehlt der Zeilenumbruch' });
  }
  if (/xrechnung_3/i.test(profile)) {
    const lacking = lackingParts(root, syntax, NEEDED_IN_XRECHNUNG_3);
    faults.push(...lacking.map((fault): InvoiceFault => ({ ...fault, level: 'warning' })));
  }
  // The extended profile has rules of its own for these.
  if (!/factur-x.*extended/i.test(profile))
    add(
      'BR-DEC',
      'Mehr als zwei Nachkommastellen',
      sumsOf(root, syntax).filter((sum) => /\.\d{3}/.test(sum)),
    );
  const zeros = textsAt(root, NO_NEGATIVE_ZERO[syntax]).filter((text) => /^-0*\.0+$/.test(text));
  add('Nullbeträge', 'Null mit einem Minus davor, was Empfänger ablehnen', zeros);
  const currencies = findDescendants(root, '*').flatMap((element) => element.getAttribute('currencyID') ?? []);
  add(
    'BR-CL-03',
    'Keine Währung nach ISO 4217',
    currencies.filter((code) => !CURRENCY_CODES.has(code)),
  );
  if (invoice.currency && !hasClearTaxTotal(root, invoice))
    faults.push({ id: 'BR-CO-15', text: 'Der Steuerbetrag steht nicht genau einmal in der Währung der Rechnung da' });
  return faults;
}
