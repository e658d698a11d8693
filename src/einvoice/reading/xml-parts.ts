/** Which parts an element of an invoice has to hold, and which only once, where the schema is more generous than the norm. */

import { listWithMore } from '../../formats/list-text.ts';
import type { Invoice, InvoiceFault } from '../invoice.ts';
import { isExtended } from '../rules/rule-values.ts';
import { elementsAt, ownersAt, type Syntax, textsAt } from './xml-places.ts';
import { findAt, findChildren, readNumber, textAt } from './xml-readers.ts';

/** The schema allows several of these, the norm one. */
const SINGLE_PARTS: Record<Syntax, [owner: string, parts: string][]> = {
  UBL: [
    [
      'Invoice CreditNote',
      'ContractDocumentReference Delivery DespatchDocumentReference InvoicePeriod OriginatorDocumentReference PaymentTerms ProjectReference ReceiptDocumentReference',
    ],
    ['InvoiceLine CreditNoteLine', 'DocumentReference InvoicePeriod Note OrderLineReference'],
    ['Price', 'AllowanceCharge'],
    ['DeliveryParty PayeeParty TaxRepresentativeParty', 'PartyName'],
    ['Item', 'ClassifiedTaxCategory Description'],
    ['AllowanceCharge', 'AllowanceChargeReason'],
    ['TaxCategory', 'TaxExemptionReason'],
    ['PaymentTerms', 'Note'],
    ['PostalAddress Address', 'AddressLine'],
    ['AdditionalDocumentReference', 'DocumentDescription'],
    ['BillingReference', 'InvoiceDocumentReference'],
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

/** The extended profile has one for each instalment or discount. */
const SINGLE_TERMS: typeof SINGLE_PARTS = {
  UBL: [],
  CII: [
    ['ApplicableHeaderTradeSettlement', 'SpecifiedTradePaymentTerms'],
    ['SpecifiedTradePaymentTerms', 'Description'],
  ],
};

/**
 * The text is put before " fehlt", so one that ends in a subordinate clause needs its closing
 * comma. An owner may list several places with spaces between them, while a part is one path below
 * the owner, or an attribute if it begins with "@". With 'empty', the part only has to be there;
 * otherwise it needs text.
 */
type Need = [id: string, text: string, Record<Syntax, [owner: string, part: string]>, mayBeEmpty?: 'empty'];

/** What an element has to hold once it is there. Some official rules are content with an empty one. */
const NEEDED_PARTS: Need[] = [
  [
    'BR-CO-11',
    'Angabe, ob es ein Nachlass oder ein Zuschlag ist,',
    {
      UBL: ['AllowanceCharge', 'ChargeIndicator'],
      CII: ['ApplicableHeaderTradeSettlement/SpecifiedTradeAllowanceCharge', 'ChargeIndicator'],
    },
  ],
  [
    'BR-17',
    'Name des Zahlungsempfängers',
    { UBL: ['PayeeParty', 'PartyName/Name'], CII: ['PayeeTradeParty', 'Name'] },
    'empty',
  ],
  [
    'BR-18',
    'Name des Steuervertreters',
    { UBL: ['TaxRepresentativeParty', 'PartyName/Name'], CII: ['SellerTaxRepresentativeTradeParty', 'Name'] },
  ],
  [
    'BR-19',
    'Anschrift des Steuervertreters',
    {
      UBL: ['TaxRepresentativeParty', 'PostalAddress'],
      CII: ['SellerTaxRepresentativeTradeParty', 'PostalTradeAddress'],
    },
    'empty',
  ],
  [
    'BR-20',
    'Land des Steuervertreters',
    {
      UBL: ['TaxRepresentativeParty/PostalAddress', 'Country/IdentificationCode'],
      CII: ['SellerTaxRepresentativeTradeParty/PostalTradeAddress', 'CountryID'],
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
    'BR-CL-24',
    'Art eines beigefügten Dokuments',
    { UBL: ['EmbeddedDocumentBinaryObject', '@mimeCode'], CII: ['AttachmentBinaryObject', '@mimeCode'] },
  ],
  [
    'BR-54',
    'Name einer Artikeleigenschaft',
    { UBL: ['AdditionalItemProperty', 'Name'], CII: ['ApplicableProductCharacteristic', 'Description'] },
    'empty',
  ],
  [
    'BR-54',
    'Wert einer Artikeleigenschaft',
    { UBL: ['AdditionalItemProperty', 'Value'], CII: ['ApplicableProductCharacteristic', 'Value'] },
    'empty',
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

/**
 * Gives the names of the doubled parts without their owners. Two rows can yield the same name, as
 * PartyName does for a payee and a seller, so the caller has to remove repeats.
 */
function doubledParts(root: Element, { syntax, profile = '' }: Invoice): string[] {
  const places = [...SINGLE_PARTS[syntax], ...(isExtended(profile) ? [] : SINGLE_TERMS[syntax])];
  return places.flatMap(([owner, parts]) => {
    const owners = ownersAt(root, owner);
    // Counts within one owner at a time and only among its direct children. Two invoice lines with
    // one Note each pass, one line with two Notes yields "Note". As findChildren compares a single
    // name, the parts in these tables can't be paths.
    return parts.split(' ').filter((part) => owners.some((element) => findChildren(element, part).length > 1));
  });
}

/** The seller may have one number for VAT and one for other taxes. */
function hasDoubledTaxNumber(root: Element): boolean {
  // An entry without a CompanyID holds no number and mustn't count as a second one.
  const numbers = elementsAt(root, 'AccountingSupplierParty/Party/PartyTaxScheme').filter((entry) =>
    findAt(entry, 'CompanyID'),
  );
  // An entry whose scheme is missing or empty counts among the other taxes.
  const forVat = numbers.filter((entry) => textAt(entry, 'TaxScheme/ID')?.toUpperCase() === 'VAT').length;
  // One number for VAT and one for another tax give 1 and 2 - 1 = 1, which passes. Two without the
  // VAT scheme give 0 and 2 - 0 = 2, which is a fault.
  return forVat > 1 || numbers.length - forVat > 1;
}

/** Several accounts may be named, but for one way to pay. */
function unequalParts(root: Element): string[] {
  // The set keeps different texts only: codes 58 and 58 leave one, 58 and 59 leave two and are
  // reported. Since textsAt drops empty texts, a payment means without a PaymentID doesn't differ
  // from one that has it.
  return ['PaymentMeansCode', 'PaymentID'].filter((part) => new Set(textsAt(root, [`PaymentMeans/${part}`])).size > 1);
}

/**
 * Gives at most one fault for each need, however many owners lack the part.
 */
function lackingParts(root: Element, syntax: Syntax, needs: readonly Need[]): InvoiceFault[] {
  // The computed key picks the owner and part for the syntax at hand from the record in the tuple.
  return needs.flatMap(([id, text, { [syntax]: places }, mayBeEmpty]) => {
    const [owner, part] = places;
    // Only the truth of the result matters. A missing attribute gives null and an empty one "", so
    // both count as lacking, and 'empty' changes nothing for attributes. For elements, findAt is
    // content with an empty one, whereas textAt wants text in the first element at that path.
    const has = (element: Element) =>
      part.startsWith('@') ? element.getAttribute(part.slice(1)) : (mayBeEmpty ? findAt : textAt)(element, part);
    // An invoice without such an owner has nothing to complete: some() is false for an empty list,
    // so no payee means no fault about the payee's name.
    const isLacking = ownersAt(root, owner).some((element) => !has(element));
    return isLacking ? { id, text: `${text} fehlt` } : [];
  });
}

/**
 * The line and the quantity may name alternatives with spaces between them, one for invoices and
 * one for credit notes. The quantity and the base are paths that start at the line, so each step
 * has to be a direct child.
 */
const QUANTITIES: Record<Syntax, [line: string, quantity: string, base: string]> = {
  UBL: ['InvoiceLine CreditNoteLine', 'InvoicedQuantity CreditedQuantity', 'Price/BaseQuantity'],
  CII: [
    'IncludedSupplyChainTradeLineItem',
    'SpecifiedLineTradeDelivery/BilledQuantity',
    'SpecifiedLineTradeAgreement/NetPriceProductTradePrice/BasisQuantity',
  ],
};

/** A price per 100 kg says nothing about a quantity in pieces. */
function oddBaseQuantities(root: Element, { syntax }: Invoice): InvoiceFault[] {
  const [line, quantity, base] = QUANTITIES[syntax];
  // Keeps quantity and base of the same line together. Either may be undefined, and the checks
  // below have to cope with that.
  const pairs = ownersAt(root, line).map((owner) => [
    quantity.split(' ').flatMap((path) => findAt(owner, path) ?? [])[0],
    findAt(owner, base),
  ]);
  // Units are compared letter by letter, and only if both are stated: KGM against MTR is reported,
  // KGM against no unit isn't.
  const unitsDiffer = pairs.some(([one, other]) => {
    const [unit, baseUnit] = [one, other].map((element) => element?.getAttribute('unitCode'));
    return unit && baseUnit && unit !== baseUnit;
  });
  const faults: InvoiceFault[] = [];
  if (unitsDiffer) {
    faults.push({
      id: 'PEPPOL-EN16931-R130',
      text: 'Preis und Menge einer Position haben verschiedene Einheiten',
      level: 'warning',
    });
  }
  // A base that is missing or isn't a plain number counts as 1, the price then being for one unit,
  // and passes. A stated "0" or "-5" is reported.
  if (pairs.some(([, other]) => (readNumber(other) ?? 1) <= 0)) {
    faults.push({
      id: 'PEPPOL-EN16931-R121',
      text: 'Die Menge, für die ein Preis gilt, ist nicht größer als 0',
      level: 'warning',
    });
  }
  return faults;
}

/** In the currency that VAT is accounted for in, its total is enough. */
function doubledBreakdown(root: Element): InvoiceFault[] {
  // Looks only at direct children of the root, and a TaxTotal with nothing but its amount is left
  // out. So a full breakdown in EUR beside a bare total in another currency counts as one and
  // passes.
  const breakdowns = findChildren(root, 'TaxTotal').filter((total) => findAt(total, 'TaxSubtotal'));
  const text = 'Die Aufschlüsselung der Umsatzsteuer steht mehr als einmal da';
  return breakdowns.length > 1 ? [{ id: 'PEPPOL-EN16931-R053', text, level: 'warning' }] : [];
}

/**
 * Collects doubled parts first, then differing payment details, then lacking parts. The last two
 * checks and the additional needs apply only if the profile names the third version of the
 * XRechnung; without a profile, the empty default leaves them out.
 */
export function findPartFaults(root: Element, invoice: Invoice): InvoiceFault[] {
  const { syntax, profile = '' } = invoice;
  const doubled = doubledParts(root, invoice);
  // The seller can't stand in the table for this part, because two entries are allowed there if
  // their schemes differ. The buyer's row does have it, and if both are doubled, the set in add()
  // names it once.
  if (syntax === 'UBL' && hasDoubledTaxNumber(root)) doubled.push('PartyTaxScheme');
  const faults: InvoiceFault[] = [];
  const add = (text: string, found: readonly string[]) => {
    // Nothing found means no fault, so callers needn't test for empty lists.
    if (found.length > 0) faults.push({ id: 'Angaben', text: `${text}: ${listWithMore([...new Set(found)])}` });
  };
  add('Mehrfach angegeben, nur einmal erlaubt', doubled);
  if (syntax === 'UBL') add('In jeder Zahlungsanweisung anders, nur gleich erlaubt', unequalParts(root));
  if (!/xrechnung_3/i.test(profile)) return [...faults, ...lackingParts(root, syntax, NEEDED_PARTS)];
  const needs = [...NEEDED_PARTS, ...NEEDED_IN_XRECHNUNG_3];
  // What the last two functions find are warnings, while a lacking part carries no level.
  return [
    ...faults,
    ...lackingParts(root, syntax, needs),
    ...oddBaseQuantities(root, invoice),
    ...doubledBreakdown(root),
  ];
}
