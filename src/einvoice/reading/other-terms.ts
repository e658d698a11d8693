/** What an invoice states beyond the fields of its record: nothing reckons with it, but people look for it. */

import type { Invoice, InvoiceTerm } from '../invoice.ts';
import type { Syntax } from './xml-places.ts';
import { findChildren, readCiiDate, readText, textAt } from './xml-readers.ts';

/**
 * One entry of the tables below: the label to show, at most one path for each syntax, and how the
 * found element is read. A syntax without a path yields nothing for that entry. The kind "party"
 * matters for reading only: readTerms leaves it off the finished term, whose value is plain text
 * by then.
 */
type Row = [label: string, places: Partial<Record<Syntax, string>>, kind?: InvoiceTerm['kind'] | 'party'];

/**
 * CII paths start below the root element, whose name is therefore not part of them, and go down
 * one child at a time. A level missing here would leave the rows built on this prefix without
 * values.
 */
const AGREEMENT = 'SupplyChainTradeTransaction/ApplicableHeaderTradeAgreement';
const DELIVERY = 'SupplyChainTradeTransaction/ApplicableHeaderTradeDelivery';
const SETTLEMENT = 'SupplyChainTradeTransaction/ApplicableHeaderTradeSettlement';
/**
 * UBL paths don't name the root either, so the same rows serve an Invoice and a CreditNote.
 */
const SELLER = 'AccountingSupplierParty/Party';
const BUYER = 'AccountingCustomerParty/Party';
/**
 * Last step of the CII paths to a referenced document, for the whole invoice as well as for a
 * single line.
 */
const NUMBER = 'IssuerAssignedID';

const INVOICE_TERMS: Row[] = [
  ['Bezeichnung', { CII: 'ExchangedDocument/Name' }],
  [
    'Auftragsnummer des Verkäufers',
    { UBL: 'OrderReference/SalesOrderID', CII: `${AGREEMENT}/SellerOrderReferencedDocument/${NUMBER}` },
  ],
  ['Angebotsnummer', { CII: `${AGREEMENT}/QuotationReferencedDocument/${NUMBER}` }],
  ['Projektnummer', { UBL: 'ProjectReference/ID', CII: `${AGREEMENT}/SpecifiedProcuringProject/ID` }],
  ['Projekt', { CII: `${AGREEMENT}/SpecifiedProcuringProject/Name` }],
  // A credit note has no element of its own for the project.
  ['Projektnummer', { UBL: 'AdditionalDocumentReference[DocumentTypeCode=50]/ID' }],
  [
    'Ausschreibung oder Los',
    { UBL: 'OriginatorDocumentReference/ID', CII: `${AGREEMENT}/AdditionalReferencedDocument[TypeCode=50]/${NUMBER}` },
  ],
  [
    'Abgerechnetes Objekt',
    {
      UBL: 'AdditionalDocumentReference[DocumentTypeCode=130]/ID',
      CII: `${AGREEMENT}/AdditionalReferencedDocument[TypeCode=130]/${NUMBER}`,
    },
  ],
  [
    'Lieferscheinnummer',
    { UBL: 'DespatchDocumentReference/ID', CII: `${DELIVERY}/DespatchAdviceReferencedDocument/${NUMBER}` },
  ],
  ['Lieferscheinnummer', { CII: `${DELIVERY}/DeliveryNoteReferencedDocument/${NUMBER}` }],
  [
    'Wareneingang',
    { UBL: 'ReceiptDocumentReference/ID', CII: `${DELIVERY}/ReceivingAdviceReferencedDocument/${NUMBER}` },
  ],
  [
    'Buchungsreferenz des Käufers',
    { UBL: 'AccountingCost', CII: `${SETTLEMENT}/ReceivableSpecifiedTradeAccountingAccount/ID` },
  ],
  ['Steuerzeitpunkt', { UBL: 'TaxPointDate', CII: `${SETTLEMENT}/ApplicableTradeTax/TaxPointDate/DateString` }, 'date'],
  [
    'Datum der früheren Rechnung',
    {
      UBL: 'BillingReference/InvoiceDocumentReference/IssueDate',
      CII: `${SETTLEMENT}/InvoiceReferencedDocument/FormattedIssueDateTime/DateTimeString`,
    },
    'date',
  ],
  [
    'Handelsname des Verkäufers',
    {
      UBL: `${SELLER}/PartyName/Name`,
      CII: `${AGREEMENT}/SellerTradeParty/SpecifiedLegalOrganization/TradingBusinessName`,
    },
  ],
  [
    'Registernummer des Verkäufers',
    {
      UBL: `${SELLER}/PartyLegalEntity/CompanyID`,
      CII: `${AGREEMENT}/SellerTradeParty/SpecifiedLegalOrganization/ID`,
    },
  ],
  [
    'Kennung des Verkäufers',
    { UBL: `${SELLER}/PartyIdentification/ID[@schemeID!=SEPA]`, CII: `${AGREEMENT}/SellerTradeParty/ID` },
  ],
  ['Kennung des Verkäufers', { CII: `${AGREEMENT}/SellerTradeParty/GlobalID` }],
  [
    'Region des Verkäufers',
    {
      UBL: `${SELLER}/PostalAddress/CountrySubentity`,
      CII: `${AGREEMENT}/SellerTradeParty/PostalTradeAddress/CountrySubDivisionName`,
    },
  ],
  [
    'Anschrift des Steuervertreters',
    {
      UBL: 'TaxRepresentativeParty/PostalAddress',
      CII: `${AGREEMENT}/SellerTaxRepresentativeTradeParty/PostalTradeAddress`,
    },
    'party',
  ],
  [
    'Handelsname des Käufers',
    {
      UBL: `${BUYER}/PartyName/Name`,
      CII: `${AGREEMENT}/BuyerTradeParty/SpecifiedLegalOrganization/TradingBusinessName`,
    },
  ],
  [
    'Registernummer des Käufers',
    { UBL: `${BUYER}/PartyLegalEntity/CompanyID`, CII: `${AGREEMENT}/BuyerTradeParty/SpecifiedLegalOrganization/ID` },
  ],
  [
    'Kennung des Käufers',
    { UBL: `${BUYER}/PartyIdentification/ID[@schemeID]`, CII: `${AGREEMENT}/BuyerTradeParty/GlobalID` },
  ],
  [
    'Region des Käufers',
    {
      UBL: `${BUYER}/PostalAddress/CountrySubentity`,
      CII: `${AGREEMENT}/BuyerTradeParty/PostalTradeAddress/CountrySubDivisionName`,
    },
  ],
  [
    'Kontakt beim Käufer',
    { UBL: `${BUYER}/Contact`, CII: `${AGREEMENT}/BuyerTradeParty/DefinedTradeContact` },
    'party',
  ],
  ['Kennung der Lieferadresse', { UBL: 'Delivery/DeliveryLocation/ID', CII: `${DELIVERY}/ShipToTradeParty/GlobalID` }],
  ['Kennung der Lieferadresse', { CII: `${DELIVERY}/ShipToTradeParty/ID` }],
  ['Endempfänger der Lieferung', { CII: `${DELIVERY}/UltimateShipToTradeParty` }, 'party'],
  ['Endnutzer', { CII: `${AGREEMENT}/ProductEndUserTradeParty` }, 'party'],
  ['Versandt von', { CII: `${DELIVERY}/ShipFromTradeParty` }, 'party'],
  ['Lieferbedingung', { UBL: 'DeliveryTerms/ID', CII: `${AGREEMENT}/ApplicableTradeDeliveryTerms/DeliveryTypeCode` }],
  ['Ort der Lieferbedingung', { CII: `${AGREEMENT}/ApplicableTradeDeliveryTerms/RelevantTradeLocation/Name` }],
  ['Vermittler', { CII: `${AGREEMENT}/SalesAgentTradeParty` }, 'party'],
  ['Vertreter des Käufers', { CII: `${AGREEMENT}/BuyerAgentTradeParty` }, 'party'],
  ['Steuervertreter des Käufers', { CII: `${AGREEMENT}/BuyerTaxRepresentativeTradeParty` }, 'party'],
  ['Bestellnummer des Endkunden', { CII: `${AGREEMENT}/UltimateCustomerOrderReferencedDocument/${NUMBER}` }],
  ['Zeichen des Ausstellers', { CII: `${SETTLEMENT}/InvoiceIssuerReference` }],
  ['Aussteller der Rechnung', { CII: `${SETTLEMENT}/InvoicerTradeParty` }, 'party'],
  ['Rechnungsempfänger', { CII: `${SETTLEMENT}/InvoiceeTradeParty` }, 'party'],
  ['Zahlungspflichtiger', { CII: `${SETTLEMENT}/PayerTradeParty` }, 'party'],
  [
    'Umrechnungskurs der Umsatzsteuer',
    {
      UBL: 'TaxExchangeRate/CalculationRate',
      CII: `${SETTLEMENT}/TaxApplicableTradeCurrencyExchange/ConversionRate`,
    },
    'number',
  ],
  [
    'Tag des Umrechnungskurses',
    {
      UBL: 'TaxExchangeRate/Date',
      CII: `${SETTLEMENT}/TaxApplicableTradeCurrencyExchange/ConversionRateDateTime/DateTimeString`,
    },
    'date',
  ],
  [
    'Kennung des Zahlungsempfängers',
    { UBL: 'PayeeParty/PartyIdentification/ID[@schemeID!=SEPA]', CII: `${SETTLEMENT}/PayeeTradeParty/GlobalID` },
  ],
  ['Kennung des Zahlungsempfängers', { CII: `${SETTLEMENT}/PayeeTradeParty/ID` }],
  ['Anschrift des Zahlungsempfängers', { CII: `${SETTLEMENT}/PayeeTradeParty/PostalTradeAddress` }, 'party'],
  [
    'Registernummer des Zahlungsempfängers',
    {
      UBL: 'PayeeParty/PartyLegalEntity/CompanyID',
      CII: `${SETTLEMENT}/PayeeTradeParty/SpecifiedLegalOrganization/ID`,
    },
  ],
  [
    'Zahlungsweg',
    {
      UBL: 'PaymentMeans/PaymentMeansCode/@name',
      CII: `${SETTLEMENT}/SpecifiedTradeSettlementPaymentMeans/Information`,
    },
  ],
  ['Hinweis zur Zahlung', { UBL: 'PaymentMeans/InstructionNote' }],
  [
    'Karte',
    {
      UBL: 'PaymentMeans/CardAccount/PrimaryAccountNumberID',
      CII: `${SETTLEMENT}/SpecifiedTradeSettlementPaymentMeans/ApplicableTradeSettlementFinancialCard/ID`,
    },
  ],
  [
    'Karteninhaber',
    {
      UBL: 'PaymentMeans/CardAccount/HolderName',
      CII: `${SETTLEMENT}/SpecifiedTradeSettlementPaymentMeans/ApplicableTradeSettlementFinancialCard/CardholderName`,
    },
  ],
  ['Zahlung an Dritte', { UBL: 'PrepaidPayment/ID' }],
  ['Zahlung an Dritte', { UBL: 'PrepaidPayment/InstructionID' }],
];

/**
 * These paths start at the element of a single invoice line, not at the root, so they can't use
 * the prefixes above. Otherwise the same rules hold, including that of the repeated label:
 * "Charge" is looked up in the product instance and, for CII, also directly in the product.
 */
const LINE_TERMS: Row[] = [
  [
    'Artikelnummer des Käufers',
    { UBL: 'Item/BuyersItemIdentification/ID', CII: 'SpecifiedTradeProduct/BuyerAssignedID' },
  ],
  ['Artikelkennung', { UBL: 'Item/StandardItemIdentification/ID', CII: 'SpecifiedTradeProduct/GlobalID' }],
  ['Marke', { UBL: 'Item/BrandName', CII: 'SpecifiedTradeProduct/BrandName' }],
  ['Modell', { UBL: 'Item/ModelName', CII: 'SpecifiedTradeProduct/ModelName' }],
  [
    'Seriennummer',
    {
      UBL: 'Item/ItemInstance/SerialID',
      CII: 'SpecifiedTradeProduct/IndividualTradeProductInstance/SupplierAssignedSerialID',
    },
  ],
  [
    'Charge',
    {
      UBL: 'Item/ItemInstance/LotIdentification/LotNumberID',
      CII: 'SpecifiedTradeProduct/IndividualTradeProductInstance/BatchID',
    },
  ],
  [
    'Warenklasse',
    {
      UBL: 'Item/CommodityClassification/ItemClassificationCode',
      CII: 'SpecifiedTradeProduct/DesignatedProductClassification/ClassCode',
    },
  ],
  [
    'Herkunftsland',
    { UBL: 'Item/OriginCountry/IdentificationCode', CII: 'SpecifiedTradeProduct/OriginTradeCountry/ID' },
    'country',
  ],
  ['Charge', { CII: 'SpecifiedTradeProduct/BatchID' }],
  ['Enthält', { CII: 'SpecifiedTradeProduct/IncludedReferencedProduct/Name' }],
  [
    'Bestellnummer',
    {
      UBL: 'OrderLineReference/OrderReference/ID',
      CII: `SpecifiedLineTradeAgreement/BuyerOrderReferencedDocument/${NUMBER}`,
    },
  ],
  [
    'Position der Bestellung',
    { UBL: 'OrderLineReference/LineID', CII: 'SpecifiedLineTradeAgreement/BuyerOrderReferencedDocument/LineID' },
  ],
  ['Vertragsnummer', { CII: `SpecifiedLineTradeAgreement/ContractReferencedDocument/${NUMBER}` }],
  [
    'Zu Rechnung',
    {
      UBL: 'BillingReference/InvoiceDocumentReference/ID',
      CII: `SpecifiedLineTradeSettlement/InvoiceReferencedDocument/${NUMBER}`,
    },
  ],
  [
    'Bestellnummer des Endkunden',
    { CII: `SpecifiedLineTradeAgreement/UltimateCustomerOrderReferencedDocument/${NUMBER}` },
  ],
  [
    'Lieferscheinnummer',
    {
      UBL: 'DespatchLineReference/DocumentReference/ID',
      CII: `SpecifiedLineTradeDelivery/DespatchAdviceReferencedDocument/${NUMBER}`,
    },
  ],
  ['Lieferscheinnummer', { CII: `SpecifiedLineTradeDelivery/DeliveryNoteReferencedDocument/${NUMBER}` }],
  [
    'Leistungsdatum',
    {
      UBL: 'Delivery/ActualDeliveryDate',
      CII: 'SpecifiedLineTradeDelivery/ActualDeliverySupplyChainEvent/OccurrenceDateTime/DateTimeString',
    },
    'date',
  ],
  ['Lieferung an', { UBL: 'Delivery/DeliveryParty/PartyName/Name' }],
  [
    'Lieferadresse',
    { UBL: 'Delivery/DeliveryLocation/Address', CII: 'SpecifiedLineTradeDelivery/ShipToTradeParty' },
    'party',
  ],
  ['Endempfänger der Lieferung', { CII: 'SpecifiedLineTradeDelivery/UltimateShipToTradeParty' }, 'party'],
  ['Kostenfreie Menge', { CII: 'SpecifiedLineTradeDelivery/ChargeFreeQuantity' }, 'number'],
  ['Packstücke', { CII: 'SpecifiedLineTradeDelivery/PackageQuantity' }, 'number'],
  [
    'Abgerechnetes Objekt',
    {
      UBL: 'DocumentReference/ID',
      CII: `SpecifiedLineTradeSettlement/AdditionalReferencedDocument[TypeCode=130]/${NUMBER}`,
    },
  ],
  [
    'Buchungsreferenz des Käufers',
    { UBL: 'AccountingCost', CII: 'SpecifiedLineTradeSettlement/ReceivableSpecifiedTradeAccountingAccount/ID' },
  ],
];

/** What an address or a contact is made of, in the order of an envelope; the parts of one entry stand without a comma. */
const PARTY_PARTS = [
  'Name',
  'PersonName',
  'DepartmentName',
  'StreetName BuildingNumber',
  'AdditionalStreetName',
  'AddressLine/Line',
  'LineOne',
  'LineTwo',
  'LineThree',
  'PostalZone PostcodeCode CityName',
  'CountrySubentity',
  'CountrySubDivisionName',
  'Country/IdentificationCode',
  'CountryID',
  'Telephone',
  'TelephoneUniversalCommunication/CompleteNumber',
  'ElectronicMail',
  'EmailURIUniversalCommunication/URIID',
];

/**
 * Makes one line of text from an address, a contact or a whole party. Each entry of PARTY_PARTS
 * gives one piece, and entries without text are dropped, so no stray commas appear. StreetName
 * "Hauptstr.", BuildingNumber "5", PostalZone "10115" and CityName "Berlin" become "Hauptstr. 5,
 * 10115 Berlin". When nothing is found the result is empty, which valuesAt takes as no value.
 */
function describeParty(party: Element): string {
  // A CII party keeps its address in a child element. For rows whose path already leads to the
  // address or to a contact, this list is empty and the parts are read from the element itself.
  const address = findChildren(party, 'PostalTradeAddress');
  // The party goes first, so that its name precedes the street and town of the address inside it.
  return [party, ...address]
    .flatMap((element) => PARTY_PARTS.map((paths) => paths.split(' ').flatMap((path) => textAt(element, path) ?? [])))
    .flatMap((parts) => parts.join(' ') || [])
    .join(', ');
}

/** "Reference[TypeCode=50]" takes those with such a child, "ID[@schemeID!=SEPA]" those without such an attribute. */
const STEP = /^(\w+)(?:\[(@?)(\w+)(?:(!?=)(\w+))?\])?$/;

/**
 * Follows one step of a path from one element to its matching children; there may be none, one or
 * several.
 */
function elementsOnStep(element: Element, step: string): Element[] {
  const [, name, isAttribute, key, sign, wanted] = STEP.exec(step)!;
  const children = findChildren(element, name);
  // Without a condition in brackets there is no key, and all children of that name count.
  if (!key) return children;
  return children.filter((child) => {
    const value = isAttribute ? child.getAttribute(key) : textAt(child, key);
    return sign ? (value === wanted) === (sign === '=') : !!value;
  });
}

/**
 * Walks the whole path from the start element and returns the text of everything at its end, in
 * the order found. Places without a value leave no gap in the list.
 */
function valuesAt(start: Element, path: string, kind: Row[2]): string[] {
  const steps = path.split('/');
  // Taking the attribute off shortens the list of steps as well, so that the walk below ends at
  // the element that carries it. This has to happen before the walk, as STEP doesn't match a step
  // that begins with "@".
  const attribute = steps.at(-1)!.startsWith('@') ? steps.pop()!.slice(1) : undefined;
  // Each step is applied to all elements found so far, so repeated elements are all followed: two
  // PaymentMeans with a card each lead to two card numbers. Once a step finds nothing, the
  // remaining ones have nothing to go on from.
  const elements = steps.reduce((found, step) => found.flatMap((one) => elementsOnStep(one, step)), [start]);
  return elements.flatMap((element) => {
    // An attribute is taken as trimmed text whatever the kind of the row. A missing one and one of
    // blanks only both count as no value.
    if (attribute) return element.getAttribute(attribute)?.trim() || [];
    if (kind === 'party') return describeParty(element) || [];
    // Rows of kind "date" have paths in both syntaxes, so readCiiDate gets UBL elements here too.
    // The kinds "number" and "country" are read as plain text and only passed on with the term.
    return (kind === 'date' ? readCiiDate(element) : readText(element)) ?? [];
  });
}

/**
 * Turns a table into terms for one start element. The syntax selects the path of each row, and
 * rows that lack one for it are skipped.
 */
function readTerms(start: Element, syntax: Syntax, rows: readonly Row[]): InvoiceTerm[] | undefined {
  // The Set removes repeats within a row: a delivery note named three times in the same place is
  // told once. One term is made for each value left, so a label can occur several times in the
  // result.
  const terms = rows.flatMap(([label, { [syntax]: path }, kind]) =>
    path
      ? [...new Set(valuesAt(start, path, kind))].map(
          (value): InvoiceTerm => ({ label, value, ...(kind && kind !== 'party' ? { kind } : {}) }),
        )
      : [],
  );
  // No terms are given as undefined, not as an empty list, so the field counts as absent in the
  // record.
  return terms.length > 0 ? terms : undefined;
}

/**
 * The line reader calls this with the element of its line, from which the paths in LINE_TERMS
 * start.
 */
export const readLineTerms = (line: Element, syntax: Syntax) => readTerms(line, syntax, LINE_TERMS);

/** The norm asks for this name beside each project number. */
const NO_PROJECT_NAME = 'Project reference';

/** Where the companies trade under their own names, these aren't said again. */
export function readInvoiceTerms(root: Element, { syntax, seller, buyer }: Invoice): InvoiceTerm[] | undefined {
  // The names come from the finished record, so this can run only after the reader for the syntax,
  // as parseInvoice does it.
  const names = [seller.name, buyer.name, NO_PROJECT_NAME];
  // Values are compared whole and whatever their label. An end user described by nothing but the
  // buyer's name is dropped, while one with an address stays, because its text is longer than the
  // name. A trading name that differs from the company's name in a single letter stays as well.
  return readTerms(root, syntax, INVOICE_TERMS)?.filter(({ value }) => !names.includes(value));
}
