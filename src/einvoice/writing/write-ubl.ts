/** An invoice in UBL 2.1, the XRechnung's other syntax. The schema fixes the order. */

import type { Invoice, InvoiceLine, InvoiceParty } from '../invoice.ts';
import { BILLING_PROCESS_ID } from './invoice-tables.ts';
import { xmlAmount, xmlDocument, xmlElement, xmlPrice, xmlQuantity, xmlRate, xmlWrapper } from './xml-elements.ts';

const SCHEMA = 'urn:oasis:names:specification:ubl:schema:xsd';

/**
 * An empty or undefined value makes the helper return an empty string, which the enclosing group
 * filters out. Callers can therefore pass optional fields without checking them, and a group whose
 * members are all absent vanishes too.
 */
const value: typeof xmlElement = (name, ...rest) => xmlElement(`cbc:${name}`, ...rest);
const group: typeof xmlWrapper = (name, ...rest) => xmlWrapper(`cac:${name}`, ...rest);

const taxScheme = (id: string) => group('TaxScheme', value('ID', id));

/**
 * The test on `number` cannot be dropped: the tax scheme is never empty, so without it a party
 * lacking the number would still get a PartyTaxScheme, with no CompanyID inside.
 */
function registrationXml(number: string | undefined, scheme: string): string | undefined {
  return number && group('PartyTaxScheme', [value('CompanyID', number), taxScheme(scheme)]);
}

/**
 * Without a VAT ID the tax number is written twice, as PartyIdentification and as the registration
 * under FC. With a VAT ID the first of these is left out, and both registrations stand if both
 * numbers are given.
 */
function ublPartyXml(name: string, party: InvoiceParty): string {
  const inner = group('Party', [
    value('EndpointID', party.email, { schemeID: 'EM' }),
    !party.vatId && group('PartyIdentification', value('ID', party.taxNumber)),
    group('PartyName', value('Name', party.name)),
    group('PostalAddress', [
      value('StreetName', party.street),
      value('CityName', party.city),
      value('PostalZone', party.postcode),
      group('Country', value('IdentificationCode', party.country)),
    ]),
    registrationXml(party.vatId, 'VAT'),
    registrationXml(party.taxNumber, 'FC'),
    group('PartyLegalEntity', value('RegistrationName', party.name)),
    group('Contact', [
      value('Name', party.contactName),
      value('Telephone', party.phone),
      value('ElectronicMail', party.email),
    ]),
  ]);
  return group(name, inner);
}

function totalsXml({ currency: currencyID, taxes, totals }: Invoice): string {
  // A missing number becomes "0.00" through the default of `xmlAmount`, so an amount is never
  // dropped for being empty. Whatever should be absent has to be left out by the caller.
  const amount = (name: string, number: number | undefined) => value(name, xmlAmount(number), { currencyID });
  // A tax without a rate still gets a Percent of "0", while the exemption code and reason
  // disappear when they are not set.
  const subtotals = taxes.map((tax) =>
    group('TaxSubtotal', [
      amount('TaxableAmount', tax.basis),
      amount('TaxAmount', tax.amount),
      group('TaxCategory', [
        value('ID', tax.category),
        value('Percent', xmlRate(tax.rate)),
        value('TaxExemptionReasonCode', tax.exemptionCode),
        value('TaxExemptionReason', tax.exemptionReason),
        taxScheme('VAT'),
      ]),
    ]),
  );
  // `!!` turns a prepaid sum of 0 or undefined into false, which the list accepts and drops.
  // Otherwise "0.00" would be written.
  const sums = [
    amount('LineExtensionAmount', totals.lines),
    amount('TaxExclusiveAmount', totals.taxBasis),
    amount('TaxInclusiveAmount', totals.gross),
    !!totals.prepaid && amount('PrepaidAmount', totals.prepaid),
    amount('PayableAmount', totals.due),
  ];
  // Two sibling elements come back as one string, which is why the caller places them as a single
  // entry of its list.
  return group('TaxTotal', [amount('TaxAmount', totals.tax), ...subtotals]) + group('LegalMonetaryTotal', sums);
}

/**
 * The price keeps more decimals than the net amount: a unit price of 0.12345 is written as
 * "0.12345" and one of 2 as "2.00", while the net always has two.
 */
function lineXml(line: InvoiceLine, currencyID: string, isCredit: boolean): string {
  return group(isCredit ? 'CreditNoteLine' : 'InvoiceLine', [
    value('ID', line.id),
    value(isCredit ? 'CreditedQuantity' : 'InvoicedQuantity', xmlQuantity(line.quantity), {
      unitCode: line.unit ?? 'C62',
    }),
    value('LineExtensionAmount', xmlAmount(line.net), { currencyID }),
    group('Item', [
      value('Description', line.description),
      value('Name', line.name),
      group('ClassifiedTaxCategory', [
        value('ID', line.category),
        value('Percent', xmlRate(line.vatRate)),
        taxScheme('VAT'),
      ]),
    ]),
    group('Price', value('PriceAmount', xmlPrice(line.unitPrice), { currencyID })),
  ]);
}

export function writeUblInvoice(invoice: Invoice): string {
  const { number, dueDate, currency, payment } = invoice;
  // The norm allows this code only in a document of its own kind, which has its due date elsewhere.
  const isCredit = invoice.typeCode === '381';
  // The kind goes into the root tag, its namespace and the name of the type code, which have to
  // agree: 381 gives `ubl:CreditNote` and `CreditNoteTypeCode`.
  const kind = isCredit ? 'CreditNote' : 'Invoice';
  // The entries stand in the order in which they are written. A due date follows the issue date in
  // an invoice but moves into PaymentMeans in a credit note.
  const parts = [
    value('CustomizationID', invoice.profile),
    value('ProfileID', BILLING_PROCESS_ID),
    value('ID', number),
    value('IssueDate', invoice.issueDate),
    !isCredit && value('DueDate', dueDate),
    value(`${kind}TypeCode`, invoice.typeCode),
    ...invoice.notes.map((note) => value('Note', note)),
    value('DocumentCurrencyCode', currency),
    value('BuyerReference', invoice.buyerReference),
    group('OrderReference', value('ID', invoice.orderReference)),
    ublPartyXml('AccountingSupplierParty', invoice.seller),
    ublPartyXml('AccountingCustomerParty', invoice.buyer),
    group('Delivery', value('ActualDeliveryDate', invoice.deliveryDate)),
    group('PaymentMeans', [
      value('PaymentMeansCode', payment.meansCode),
      isCredit && value('PaymentDueDate', dueDate),
      value('PaymentID', number),
      group('PayeeFinancialAccount', [
        value('ID', payment.iban),
        value('Name', payment.accountName),
        group('FinancialInstitutionBranch', value('ID', payment.bic)),
      ]),
    ]),
    group('PaymentTerms', value('Note', payment.terms)),
    totalsXml(invoice),
    ...invoice.lines.map((line) => lineXml(line, currency, isCredit)),
  ];
  // The keys become the `xmlns:` declarations, so they must match the prefixes that `value`,
  // `group` and the root tag put before their names.
  return xmlDocument(`ubl:${kind}`, parts, {
    ubl: `${SCHEMA}:${kind}-2`,
    cac: `${SCHEMA}:CommonAggregateComponents-2`,
    cbc: `${SCHEMA}:CommonBasicComponents-2`,
  });
}
