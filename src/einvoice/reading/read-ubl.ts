/** The invoice record from a UBL invoice or credit note. */

import type { Invoice, InvoiceAllowance, InvoiceLine, InvoiceParty, InvoiceTax, SchemedId } from '../invoice.ts';
import { unwordedDiscounts } from './discounts.ts';
import { readLineTerms } from './other-terms.ts';
import {
  findAt,
  findChildren,
  numberAt,
  readBoolean,
  readEmbeddedFile,
  readLines,
  readMultilineText,
  readNumber,
  readParagraphs,
  readProperties,
  readSchemedId,
  readUblPeriod,
  sumAmounts,
  textAt,
  totalInCurrency,
  vatTextAt,
} from './xml-readers.ts';

/**
 * Stands for an element that may be missing. The readers accept it, so a path such as party,
 * address, city is followed without a check at each step.
 */
type Maybe = Element | undefined;

/** Marks the seller's creditor number among its identifiers. */
const CREDITOR_SCHEME = 'SEPA';

/**
 * A type guard, so that filter(isText) and find(isText) give plain strings to the compiler. It
 * tests for undefined alone: an empty string would pass.
 */
const isText = (text: string | undefined): text is string => text !== undefined;

/**
 * Returns the identifiers of all schemes, the creditor number included. The two callers part them:
 * readParty leaves out those marked SEPA, readPayment looks for exactly those.
 */
function partyIds(party: Maybe): SchemedId[] {
  // An entry without a readable ID adds nothing, since flatMap flattens the empty list away.
  return findChildren(party, 'PartyIdentification').flatMap((entry) => readSchemedId(findAt(entry, 'ID')) ?? []);
}

/** The norm has the house number in the street's name; many programs outside Germany state it on its own. */
const streetOf = (address: Maybe) =>
  ['StreetName BuildingNumber', 'AdditionalStreetName', 'AddressLine/Line', 'Postbox']
    .map((paths) => paths.split(' ').flatMap((path) => textAt(address, path) ?? []))
    .flatMap((parts) => parts.join(' ') || [])
    .join(', ') || undefined;

/**
 * Serves seller and buyer alike. A missing party still gives a record, with an empty name,
 * hasAddress false and lacksLegalName true, so callers need no check for undefined.
 */
function readParty(party: Maybe): InvoiceParty {
  const address = findAt(party, 'PostalAddress');
  // A party may be registered more than once, for VAT and under its other tax number. Both stand
  // in PartyTaxScheme and differ by the TaxScheme/ID alone.
  const registrations = findChildren(party, 'PartyTaxScheme');
  // The comparison is exact. A registration with another scheme, or with none, counts as not VAT,
  // and the first such one supplies taxNumber.
  const isVat = (registration: Element) => textAt(registration, 'TaxScheme/ID') === 'VAT';
  const taxNumberOf = (registration: Maybe) => textAt(registration, 'CompanyID');
  // The two "lacks" flags are true or undefined, not false. lacksLegalName is set even if the
  // trading name fills the name field. lacksVatId is set as soon as one VAT registration has no
  // number, while vatId comes from the first VAT registration.
  return {
    ids: partyIds(party).filter(({ scheme }) => scheme !== CREDITOR_SCHEME),
    legalId: textAt(party, 'PartyLegalEntity/CompanyID'),
    electronicAddress: readSchemedId(findAt(party, 'EndpointID')),
    hasAddress: address !== undefined,
    // The other name is the one the company trades under.
    name: textAt(party, 'PartyLegalEntity/RegistrationName') ?? textAt(party, 'PartyName/Name') ?? '',
    lacksLegalName: textAt(party, 'PartyLegalEntity/RegistrationName') ? undefined : true,
    street: streetOf(address),
    postcode: textAt(address, 'PostalZone'),
    city: textAt(address, 'CityName'),
    country: textAt(address, 'Country/IdentificationCode'),
    vatId: taxNumberOf(registrations.find(isVat)),
    lacksVatId: registrations.some((registration) => isVat(registration) && !taxNumberOf(registration)) || undefined,
    taxNumber: taxNumberOf(registrations.find((registration) => !isVat(registration))),
    contactName: textAt(party, 'Contact/Name'),
    phone: textAt(party, 'Contact/Telephone'),
    email: textAt(party, 'Contact/ElectronicMail'),
    legalNotes: textAt(party, 'PartyLegalEntity/CompanyLegalForm'),
  };
}

/**
 * Used for the whole invoice and for its lines, as the element has the same form in both places.
 */
function readAllowance(element: Element): InvoiceAllowance {
  // Figures get no default here: an amount that isn't stated stays undefined and can be told from
  // a stated 0.
  return {
    charge: readBoolean(findAt(element, 'ChargeIndicator')),
    amount: numberAt(element, 'Amount'),
    base: numberAt(element, 'BaseAmount'),
    percent: numberAt(element, 'MultiplierFactorNumeric'),
    category: vatTextAt(findAt(element, 'TaxCategory'), 'TaxScheme/ID', 'ID'),
    rate: numberAt(element, 'TaxCategory/Percent'),
    reason: textAt(element, 'AllowanceChargeReason'),
    reasonCode: textAt(element, 'AllowanceChargeReasonCode'),
  };
}

/**
 * The quantity's element has another name in credit notes, so the caller passes it in:
 * InvoicedQuantity or CreditedQuantity.
 */
function readLine(line: Element, quantityName: string): InvoiceLine {
  const item = findAt(line, 'Item');
  // The elements of quantity, price and net amount are kept beside their values. The record puts 0
  // for a missing quantity or net amount, and hasQuantity, hasNetPrice and hasNet tell whether the
  // element was there at all.
  const quantity = findAt(line, quantityName);
  const price = findAt(line, 'Price/PriceAmount');
  // The price as stated, which may hold for more than one unit. It goes into the record unchanged
  // as netPrice and is also the start for unitPrice.
  const netPrice = readNumber(price);
  const net = findAt(line, 'LineExtensionAmount');
  // unitPrice is the price of a single unit: 250 for a base quantity of 100 gives 2.5. A base
  // quantity that is missing or 0 counts as 1, which keeps the division from giving Infinity or
  // NaN.
  return {
    id: textAt(line, 'ID') ?? '',
    name: textAt(item, 'Name') ?? '',
    description: readParagraphs(findAt(item, 'Description')),
    note: readLines(findChildren(line, 'Note')),
    quantity: readNumber(quantity) ?? 0,
    unit: quantity?.getAttribute('unitCode') ?? undefined,
    unitPrice: (netPrice ?? 0) / (numberAt(line, 'Price/BaseQuantity') || 1),
    net: readNumber(net) ?? 0,
    vatRate: numberAt(item, 'ClassifiedTaxCategory/Percent'),
    category: vatTextAt(findAt(item, 'ClassifiedTaxCategory'), 'TaxScheme/ID', 'ID'),
    allowances: findChildren(line, 'AllowanceCharge').map(readAllowance),
    period: readUblPeriod(findAt(line, 'InvoicePeriod')),
    grossPrice: numberAt(line, 'Price/AllowanceCharge/BaseAmount'),
    priceDiscount: numberAt(line, 'Price/AllowanceCharge/Amount'),
    netPrice,
    hasNetPrice: price !== undefined,
    hasQuantity: quantity !== undefined,
    hasNet: net !== undefined,
    standardId: readSchemedId(findAt(item, 'StandardItemIdentification/ID')),
    articleNumber: textAt(item, 'SellersItemIdentification/ID'),
    properties: readProperties(item, 'AdditionalItemProperty', 'Name'),
    more: readLineTerms(line, 'UBL'),
  };
}

/** The line, and below it those that its amount is made of, as invoices for building works have them. */
function readLineGroup(line: Element, kind: string, quantityName: string): InvoiceLine[] {
  // Calls itself for SubInvoiceLine or SubCreditNoteLine, so parts may have parts of their own.
  // The kind has to be handed down, because it is in the element's name at each depth.
  const parts = findChildren(line, `Sub${kind}Line`).flatMap((part) => readLineGroup(part, kind, quantityName));
  // hasParts is true or undefined and tells that the amount of this line is explained by lines
  // that follow it.
  const whole = { ...readLine(line, quantityName), hasParts: parts.length > 0 || undefined };
  return [whole, ...parts.map((part) => ({ ...part, uncounted: true }))];
}

/**
 * Makes one row of the VAT breakdown. Missing figures become 0 and a missing category becomes an
 * empty string, so the fields can be used in sums and comparisons without a check.
 */
function readTax(subtotal: Element): InvoiceTax {
  const category = findAt(subtotal, 'TaxCategory');
  // hasRate looks at this element alone. A rate found directly in the subtotal fills the rate
  // field but leaves hasRate false.
  const rate = findAt(category, 'Percent');
  return {
    category: vatTextAt(category, 'TaxScheme/ID', 'ID') ?? '',
    // Where older versions of UBL had it.
    rate: readNumber(rate) ?? numberAt(subtotal, 'Percent') ?? 0,
    hasRate: rate !== undefined,
    basis: numberAt(subtotal, 'TaxableAmount') ?? 0,
    amount: numberAt(subtotal, 'TaxAmount') ?? 0,
    exemptionReason: textAt(category, 'TaxExemptionReason'),
    exemptionCode: textAt(category, 'TaxExemptionReasonCode'),
  };
}

/** Sellers from abroad list the rates a second time in the currency of their own tax office. */
function taxRows(taxTotals: readonly Element[], currency: string): Element[] {
  // Rows of all TaxTotal elements in one list, as the second currency may have a TaxTotal of its
  // own.
  const rows = taxTotals.flatMap((taxTotal) => findChildren(taxTotal, 'TaxSubtotal'));
  // A row whose amount names no currency counts as one in the invoice's currency. In a EUR
  // invoice, rows in EUR and rows without currencyID stay, and rows in SEK go.
  const own = rows.filter((row) => (findAt(row, 'TaxAmount')?.getAttribute('currencyID') ?? currency) === currency);
  // If no row fits, for instance because the invoice states no currency but its amounts do, all
  // rows are returned rather than an empty breakdown.
  return own.length > 0 ? own : rows;
}

/**
 * Called for the first means of payment, whose values stand directly in the payment record, and
 * again for the full list. With undefined it gives a record of undefined fields.
 */
function readMeans(means: Maybe) {
  return {
    code: textAt(means, 'PaymentMeansCode'),
    account: textAt(means, 'PayeeFinancialAccount/ID'),
    accountName: textAt(means, 'PayeeFinancialAccount/Name'),
    bic:
      textAt(means, 'PayeeFinancialAccount/FinancialInstitutionBranch/ID') ??
      textAt(means, 'PayeeFinancialAccount/FinancialInstitutionBranch/FinancialInstitution/ID'),
    cardPan: textAt(means, 'CardAccount/PrimaryAccountNumberID'),
    mandate: textAt(means, 'PaymentMandate/ID'),
    debitedAccount: textAt(means, 'PaymentMandate/PayerFinancialAccount/ID'),
  };
}

/** The norm has discounts in the words of the terms; others state them in figures. */
function readDiscounts(root: Element): Invoice['payment']['discounts'] {
  // Each PaymentTerms element is read on its own, so a discount in figures is matched with the
  // notes beside it and not with those of other terms.
  const discounts = findChildren(root, 'PaymentTerms').flatMap((terms) => {
    const percent = numberAt(terms, 'SettlementDiscountPercent');
    // A percentage that is missing or 0 stops the expression at a falsy value, and such terms then
    // yield no discount.
    const discount = percent && { percent, until: textAt(terms, 'SettlementPeriod/EndDate') };
    return discount ? unwordedDiscounts([discount], readLines(findChildren(terms, 'Note'))) : [];
  });
  // No discounts are stated as undefined, not as an empty list.
  return discounts.length > 0 ? discounts : undefined;
}

function readPayment(root: Element): Invoice['payment'] {
  const means = findChildren(root, 'PaymentMeans');
  // Undefined if the invoice has no PaymentMeans; readMeans and textAt can deal with that.
  const [first] = means;
  // Code and account are taken out because the payment record calls them meansCode and iban. The
  // other fields keep their names and are spread into it.
  const { code, account, ...rest } = readMeans(first);
  // The order matters: the number is the first identifier marked SEPA, so one given for a separate
  // payee goes before the seller's.
  const creditorIds = ['PayeeParty', 'AccountingSupplierParty/Party'].flatMap((path) => partyIds(findAt(root, path)));
  // The fields at the top describe the first means of payment, while the list in means holds all
  // of them, the first included.
  return {
    meansCode: code,
    iban: account,
    payee: textAt(root, 'PayeeParty/PartyName/Name'),
    terms: readLines(findChildren(root, 'PaymentTerms').flatMap((terms) => findChildren(terms, 'Note'))),
    ...rest,
    discounts: readDiscounts(root),
    creditorId: creditorIds.find(({ scheme }) => scheme === CREDITOR_SCHEME)?.value,
    reference: textAt(first, 'PaymentID'),
    means: means.map(readMeans),
  };
}

export function readUbl(root: Element): Invoice {
  // The name of the root decides. Any root other than CreditNote is read as an invoice.
  const isCredit = root.localName === 'CreditNote';
  // Goes into the names of elements: InvoiceLine, SubInvoiceLine and InvoiceTypeCode, or
  // CreditNoteLine, SubCreditNoteLine and CreditNoteTypeCode.
  const kind = isCredit ? 'CreditNote' : 'Invoice';
  const quantityName = isCredit ? 'CreditedQuantity' : 'InvoicedQuantity';
  const total = findAt(root, 'LegalMonetaryTotal');
  const delivery = findAt(root, 'Delivery');
  const place = findAt(delivery, 'DeliveryLocation/Address');
  // Kept as an element, because the record has taxRepresentative only if it exists. The same holds
  // for delivery and deliverTo.
  const representative = findAt(root, 'TaxRepresentativeParty');
  // Read once for two uses: the subtotals inside give the breakdown, the amounts directly below
  // give the total VAT.
  const taxTotals = findChildren(root, 'TaxTotal');
  const lines = findChildren(root, `${kind}Line`);

  const currency = textAt(root, 'DocumentCurrencyCode') ?? '';
  const taxCurrency = textAt(root, 'TaxCurrencyCode');
  // One amount at most from each TaxTotal. With a second currency there are two, told apart by
  // their currencyID.
  const taxAmounts = taxTotals.flatMap((taxTotal) => findAt(taxTotal, 'TaxAmount') ?? []);
  // The comparison needs a stated currencyID: an amount without one has null there and never
  // matches.
  const isInTaxCurrency = (amount: Element) => amount.getAttribute('currencyID') === taxCurrency;

  // A missing type code is replaced by 381 for a credit note and 380 for an invoice, and
  // lacksTypeCode keeps the fact that it was missing. In the same way, present tells which totals
  // were stated, whatever their values.
  return {
    syntax: 'UBL',
    profile: textAt(root, 'CustomizationID'),
    number: textAt(root, 'ID') ?? '',
    typeCode: textAt(root, `${kind}TypeCode`) ?? (isCredit ? '381' : '380'),
    lacksTypeCode: textAt(root, `${kind}TypeCode`) ? undefined : true,
    isCreditNote: isCredit || undefined,
    issueDate: textAt(root, 'IssueDate'),
    dueDate: textAt(root, 'DueDate') ?? textAt(root, 'PaymentMeans/PaymentDueDate'),
    deliveryDate: textAt(delivery, 'ActualDeliveryDate'),
    currency,
    taxCurrency,
    taxInTaxCurrency: taxCurrency === undefined ? undefined : readNumber(taxAmounts.find(isInTaxCurrency)),
    taxPointDate: textAt(root, 'TaxPointDate'),
    taxDateCode: textAt(root, 'InvoicePeriod/DescriptionCode'),
    period: readUblPeriod(findAt(root, 'InvoicePeriod')),
    preceding: findChildren(root, 'BillingReference')
      .map((reference) => textAt(reference, 'InvoiceDocumentReference/ID'))
      .filter(isText),
    allowances: findChildren(root, 'AllowanceCharge').map(readAllowance),
    taxRepresentative: representative && {
      name: textAt(representative, 'PartyName/Name') ?? '',
      vatId: findChildren(representative, 'PartyTaxScheme')
        .map((registration) => vatTextAt(registration, 'TaxScheme/ID', 'CompanyID'))
        .find(isText),
      country: textAt(representative, 'PostalAddress/Country/IdentificationCode'),
    },
    deliverTo: delivery && {
      name: textAt(delivery, 'DeliveryParty/PartyName/Name'),
      street: streetOf(place),
      city: textAt(place, 'CityName'),
      postcode: textAt(place, 'PostalZone'),
      country: textAt(place, 'Country/IdentificationCode'),
    },
    attachments: findChildren(root, 'AdditionalDocumentReference').map((reference) => ({
      id: textAt(reference, 'ID'),
      description: textAt(reference, 'DocumentDescription'),
      ...readEmbeddedFile(findAt(reference, 'Attachment/EmbeddedDocumentBinaryObject')),
      link: textAt(reference, 'Attachment/ExternalReference/URI'),
    })),
    present: {
      lines: findAt(total, 'LineExtensionAmount') !== undefined,
      taxBasis: findAt(total, 'TaxExclusiveAmount') !== undefined,
      gross: findAt(total, 'TaxInclusiveAmount') !== undefined,
      due: findAt(total, 'PayableAmount') !== undefined,
    },
    buyerReference: textAt(root, 'BuyerReference'),
    orderReference: textAt(root, 'OrderReference/ID'),
    contractReference: textAt(root, 'ContractDocumentReference/ID'),
    seller: readParty(findAt(root, 'AccountingSupplierParty/Party')),
    buyer: readParty(findAt(root, 'AccountingCustomerParty/Party')),
    lines: lines.flatMap((line) => readLineGroup(line, kind, quantityName)),
    taxes: taxRows(taxTotals, currency).map(readTax),
    totals: {
      lines: numberAt(total, 'LineExtensionAmount'),
      allowances: numberAt(total, 'AllowanceTotalAmount'),
      charges: numberAt(total, 'ChargeTotalAmount'),
      taxBasis: numberAt(total, 'TaxExclusiveAmount'),
      // The invoice may state its VAT a second time in the currency it is accounted for in.
      tax: readNumber(totalInCurrency(taxAmounts, currency)),
      gross: numberAt(total, 'TaxInclusiveAmount'),
      prepaid: numberAt(total, 'PrepaidAmount'),
      rounding: numberAt(total, 'PayableRoundingAmount'),
      thirdParty: sumAmounts(
        findChildren(root, 'PrepaidPayment').flatMap((payment) => findAt(payment, 'PaidAmount') ?? []),
      ),
      due: numberAt(total, 'PayableAmount'),
    },
    payment: readPayment(root),
    notes: findChildren(root, 'Note').map(readMultilineText).filter(isText),
  };
}
