/** An invoice as Cross Industry Invoice, the syntax of ZUGFeRD and one of the XRechnung's two. The schema fixes the order. */

import type { Invoice, InvoiceLine, InvoiceParty, InvoiceTax } from '../invoice.ts';
import { BILLING_PROCESS_ID, INVOICE_PROFILES } from './invoice-tables.ts';
import { xmlAmount, xmlDocument, xmlElement, xmlPrice, xmlQuantity, xmlRate, xmlWrapper } from './xml-elements.ts';

const STANDARD = 'urn:un:unece:uncefact:data:standard';

const NAMESPACES = {
  rsm: `${STANDARD}:CrossIndustryInvoice:100`,
  ram: `${STANDARD}:ReusableAggregateBusinessInformationEntity:100`,
  qdt: `${STANDARD}:QualifiedDataType:100`,
  udt: `${STANDARD}:UnqualifiedDataType:100`,
};

const value: typeof xmlElement = (name, ...rest) => xmlElement(`ram:${name}`, ...rest);
const group: typeof xmlWrapper = (name, ...rest) => xmlWrapper(`ram:${name}`, ...rest);

function ciiDate(name: string, date: string | undefined): string {
  return group(name, xmlElement('udt:DateTimeString', date?.replaceAll('-', ''), { format: '102' }));
}

function ciiPartyXml(name: string, party: InvoiceParty, withContact: boolean): string {
  return group(name, [
    // A seller needs some identifier besides the tax registration.
    !party.vatId && value('ID', party.taxNumber),
    value('Name', party.name),
    withContact &&
      group('DefinedTradeContact', [
        value('PersonName', party.contactName),
        group('TelephoneUniversalCommunication', value('CompleteNumber', party.phone)),
        group('EmailURIUniversalCommunication', value('URIID', party.email)),
      ]),
    group('PostalTradeAddress', [
      value('PostcodeCode', party.postcode),
      value('LineOne', party.street),
      value('CityName', party.city),
      value('CountryID', party.country),
    ]),
    group('URIUniversalCommunication', value('URIID', party.email, { schemeID: 'EM' })),
    group('SpecifiedTaxRegistration', value('ID', party.vatId, { schemeID: 'VA' })),
    group('SpecifiedTaxRegistration', value('ID', party.taxNumber, { schemeID: 'FC' })),
  ]);
}

function lineXml(line: InvoiceLine): string {
  return group('IncludedSupplyChainTradeLineItem', [
    group('AssociatedDocumentLineDocument', value('LineID', line.id)),
    group('SpecifiedTradeProduct', [value('Name', line.name), value('Description', line.description)]),
    group(
      'SpecifiedLineTradeAgreement',
      group('NetPriceProductTradePrice', value('ChargeAmount', xmlPrice(line.unitPrice))),
    ),
    group(
      'SpecifiedLineTradeDelivery',
      value('BilledQuantity', xmlQuantity(line.quantity), { unitCode: line.unit ?? 'C62' }),
    ),
    group('SpecifiedLineTradeSettlement', [
      group('ApplicableTradeTax', [
        value('TypeCode', 'VAT'),
        value('CategoryCode', line.category),
        value('RateApplicablePercent', xmlRate(line.vatRate)),
      ]),
      group('SpecifiedTradeSettlementLineMonetarySummation', value('LineTotalAmount', xmlAmount(line.net))),
    ]),
  ]);
}

function taxXml(tax: InvoiceTax): string {
  return group('ApplicableTradeTax', [
    value('CalculatedAmount', xmlAmount(tax.amount)),
    value('TypeCode', 'VAT'),
    value('ExemptionReason', tax.exemptionReason),
    value('BasisAmount', xmlAmount(tax.basis)),
    value('CategoryCode', tax.category),
    value('ExemptionReasonCode', tax.exemptionCode),
    value('RateApplicablePercent', xmlRate(tax.rate)),
  ]);
}

function settlementXml({ number, currency, payment, taxes, dueDate, totals }: Invoice): string {
  return group('ApplicableHeaderTradeSettlement', [
    value('PaymentReference', number),
    value('InvoiceCurrencyCode', currency),
    group('SpecifiedTradeSettlementPaymentMeans', [
      value('TypeCode', payment.meansCode),
      group('PayeePartyCreditorFinancialAccount', [
        value('IBANID', payment.iban),
        value('AccountName', payment.accountName),
      ]),
      group('PayeeSpecifiedCreditorFinancialInstitution', value('BICID', payment.bic)),
    ]),
    ...taxes.map(taxXml),
    group('SpecifiedTradePaymentTerms', [value('Description', payment.terms), ciiDate('DueDateDateTime', dueDate)]),
    group('SpecifiedTradeSettlementHeaderMonetarySummation', [
      value('LineTotalAmount', xmlAmount(totals.lines)),
      value('TaxBasisTotalAmount', xmlAmount(totals.taxBasis)),
      value('TaxTotalAmount', xmlAmount(totals.tax), { currencyID: currency }),
      value('GrandTotalAmount', xmlAmount(totals.gross)),
      !!totals.prepaid && value('TotalPrepaidAmount', xmlAmount(totals.prepaid)),
      value('DuePayableAmount', xmlAmount(totals.due)),
    ]),
  ]);
}

export function writeCiiInvoice(invoice: Invoice): string {
  const context = xmlWrapper('rsm:ExchangedDocumentContext', [
    invoice.profile === INVOICE_PROFILES.XRECHNUNG &&
      group('BusinessProcessSpecifiedDocumentContextParameter', value('ID', BILLING_PROCESS_ID)),
    group('GuidelineSpecifiedDocumentContextParameter', value('ID', invoice.profile)),
  ]);
  const head = xmlWrapper('rsm:ExchangedDocument', [
    value('ID', invoice.number),
    value('TypeCode', invoice.typeCode),
    ciiDate('IssueDateTime', invoice.issueDate),
    ...invoice.notes.map((note) => group('IncludedNote', value('Content', note))),
  ]);
  const delivery = group('ActualDeliverySupplyChainEvent', ciiDate('OccurrenceDateTime', invoice.deliveryDate));
  const transaction = xmlWrapper('rsm:SupplyChainTradeTransaction', [
    ...invoice.lines.map(lineXml),
    group('ApplicableHeaderTradeAgreement', [
      value('BuyerReference', invoice.buyerReference),
      ciiPartyXml('SellerTradeParty', invoice.seller, true),
      ciiPartyXml('BuyerTradeParty', invoice.buyer, false),
      group('BuyerOrderReferencedDocument', value('IssuerAssignedID', invoice.orderReference)),
    ]),
    // The schema wants it even when it is empty.
    group('ApplicableHeaderTradeDelivery', delivery) || '<ram:ApplicableHeaderTradeDelivery/>',
    settlementXml(invoice),
  ]);
  return xmlDocument('rsm:CrossIndustryInvoice', [context, head, transaction], NAMESPACES);
}
