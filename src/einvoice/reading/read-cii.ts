/** The invoice record from Cross Industry Invoice XML, the syntax of ZUGFeRD, Factur-X and many XRechnungen. */

import type {
  Invoice,
  InvoiceAllowance,
  InvoiceDiscount,
  InvoiceLine,
  InvoiceParty,
  InvoiceTax,
  SchemedId,
} from '../invoice.ts';
import { unwordedDiscounts } from './discounts.ts';
import { readLineTerms } from './other-terms.ts';
import {
  dateAt,
  findAt,
  findByPath,
  findChildren,
  findDescendants,
  numberAt,
  readBoolean,
  readCiiPeriod,
  readEmbeddedFile,
  readLines,
  readMultilineText,
  readNumber,
  readParagraphs,
  readProperties,
  readSchemedId,
  sumAmounts,
  textAt,
  totalInCurrency,
  vatTextAt,
} from './xml-readers.ts';

/**
 * The result of a lookup that may find nothing. The readers below accept it as their start, so
 * that an optional parent needs no check before its children are read.
 */
type Maybe = Element | undefined;

/**
 * As a filter it also tells the compiler that the remaining list holds strings only.
 */
const isText = (text: string | undefined): text is string => text !== undefined;

/**
 * Looks through the tax registrations of a party for the first with the given scheme: "VA" for the
 * VAT ID, "FC" for the tax number. Entries that readSchemedId can't read are passed over.
 */
function registeredId(party: Maybe, scheme: string): string | undefined {
  return findChildren(party, 'SpecifiedTaxRegistration')
    .map((registration) => readSchemedId(findAt(registration, 'ID')))
    .find((id) => id?.scheme === scheme)?.value;
}

/**
 * Lines that are missing leave no gap: "Tor 3" in LineOne and "Hof B" in LineThree give "Tor 3,
 * Hof B". With no line at all the result is undefined instead of an empty text.
 */
const streetOf = (address: Maybe) =>
  ['LineOne', 'LineTwo', 'LineThree']
    .map((path) => textAt(address, path))
    .filter(isText)
    .join(', ') || undefined;

/**
 * Serves seller and buyer alike. A party that is missing altogether still gives a record, with an
 * empty name and hasAddress false, so code that uses it needn't ask whether there is one.
 */
function readParty(party: Maybe): InvoiceParty {
  const address = findAt(party, 'PostalTradeAddress');
  const taxId = (scheme: string) => registeredId(party, scheme);
  // Plain IDs come before global ones, whatever their order in the file.
  const ids = ['ID', 'GlobalID'].flatMap((name) => findChildren(party, name).map(readSchemedId));
  const vatId = taxId('VA');
  // Asks for the entry itself, not for its value: an element marked "VA" may be there without a
  // number in it. Together with vatId this tells an ID left blank from one never mentioned, and
  // only the former sets lacksVatId.
  const hasVatEntry = findChildren(party, 'SpecifiedTaxRegistration').some(
    (registration) => findAt(registration, 'ID')?.getAttribute('schemeID') === 'VA',
  );
  // An address element counts for hasAddress even when it is empty. The contact's name falls back
  // to the department where no person is named.
  return {
    ids: ids.filter((id): id is SchemedId => id !== undefined),
    legalId: textAt(party, 'SpecifiedLegalOrganization/ID'),
    electronicAddress: readSchemedId(findAt(party, 'URIUniversalCommunication/URIID')),
    hasAddress: address !== undefined,
    name: textAt(party, 'Name') ?? '',
    street: streetOf(address),
    postcode: textAt(address, 'PostcodeCode'),
    city: textAt(address, 'CityName'),
    country: textAt(address, 'CountryID'),
    vatId,
    lacksVatId: (hasVatEntry && !vatId) || undefined,
    taxNumber: taxId('FC'),
    contactName: textAt(party, 'DefinedTradeContact/PersonName') ?? textAt(party, 'DefinedTradeContact/DepartmentName'),
    phone: textAt(party, 'DefinedTradeContact/TelephoneUniversalCommunication/CompleteNumber'),
    email: textAt(party, 'DefinedTradeContact/EmailURIUniversalCommunication/URIID'),
    legalNotes: textAt(party, 'Description'),
  };
}

function readAllowance(element: Element): InvoiceAllowance {
  // Used for the whole invoice and for single lines. Amounts that aren't stated are not replaced
  // by 0 here, unlike those in readTax.
  return {
    charge: readBoolean(findAt(element, 'ChargeIndicator/Indicator')),
    amount: numberAt(element, 'ActualAmount'),
    base: numberAt(element, 'BasisAmount'),
    percent: numberAt(element, 'CalculationPercent'),
    category: vatTextAt(findAt(element, 'CategoryTradeTax'), 'TypeCode', 'CategoryCode'),
    rate: numberAt(element, 'CategoryTradeTax/RateApplicablePercent'),
    reason: textAt(element, 'Reason'),
    reasonCode: textAt(element, 'ReasonCode'),
  };
}

/** Shipping and the like: a surcharge with an element of its own, which the total of the surcharges includes. */
function readServiceCharge(element: Element): InvoiceAllowance {
  // The element is a surcharge by its nature, so the flag is fixed and not read. readCii puts
  // these behind the other allowances and charges in one list, which is why they take the same
  // shape.
  return {
    charge: true,
    amount: numberAt(element, 'AppliedAmount'),
    category: textAt(element, 'AppliedTradeTax/CategoryCode'),
    rate: numberAt(element, 'AppliedTradeTax/RateApplicablePercent'),
    reason: textAt(element, 'Description'),
  };
}

/**
 * Some elements are kept beside their numbers, because the record needs both: the value, with 0
 * standing in for a missing one, and whether the element was there at all.
 */
function readLine(line: Element): InvoiceLine {
  const product = findAt(line, 'SpecifiedTradeProduct');
  const agreement = findAt(line, 'SpecifiedLineTradeAgreement');
  const settlement = findAt(line, 'SpecifiedLineTradeSettlement');
  const quantity = findAt(line, 'SpecifiedLineTradeDelivery/BilledQuantity');
  const price = findAt(agreement, 'NetPriceProductTradePrice/ChargeAmount');
  // The price as stated, which may be for more than one unit. unitPrice below is for a single one:
  // 250 with a basis quantity of 100 gives 2.5. A basis that is missing or 0 counts as 1, so
  // nothing is divided by zero.
  const netPrice = readNumber(price);
  const net = findAt(settlement, 'SpecifiedTradeSettlementLineMonetarySummation/LineTotalAmount');
  // Lines may be mere headings or remarks. No status or "DETAIL" means an ordinary line; with
  // another status it is marked as uncounted but stays in the list.
  const status = textAt(line, 'AssociatedDocumentLineDocument/LineStatusReasonCode');
  return {
    id: textAt(line, 'AssociatedDocumentLineDocument/LineID') ?? '',
    name: textAt(product, 'Name') ?? '',
    description: readParagraphs(findAt(product, 'Description')),
    note: readLines(
      findChildren(findAt(line, 'AssociatedDocumentLineDocument'), 'IncludedNote').flatMap(
        (note) => findAt(note, 'Content') ?? [],
      ),
    ),
    quantity: readNumber(quantity) ?? 0,
    unit: quantity?.getAttribute('unitCode') ?? undefined,
    unitPrice: (netPrice ?? 0) / (numberAt(agreement, 'NetPriceProductTradePrice/BasisQuantity') || 1),
    net: readNumber(net) ?? 0,
    vatRate: numberAt(settlement, 'ApplicableTradeTax/RateApplicablePercent'),
    category: vatTextAt(findAt(settlement, 'ApplicableTradeTax'), 'TypeCode', 'CategoryCode'),
    allowances: findChildren(settlement, 'SpecifiedTradeAllowanceCharge').map(readAllowance),
    period: readCiiPeriod(findAt(settlement, 'BillingSpecifiedPeriod')),
    grossPrice: numberAt(agreement, 'GrossPriceProductTradePrice/ChargeAmount'),
    priceDiscount: numberAt(agreement, 'GrossPriceProductTradePrice/AppliedTradeAllowanceCharge/ActualAmount'),
    netPrice,
    hasNetPrice: price !== undefined,
    hasQuantity: quantity !== undefined,
    hasNet: net !== undefined,
    standardId: readSchemedId(findAt(product, 'GlobalID')),
    articleNumber: textAt(product, 'SellerAssignedID'),
    properties: readProperties(product, 'ApplicableProductCharacteristic', 'Description'),
    more: readLineTerms(line, 'CII'),
    uncounted: (status !== undefined && status !== 'DETAIL') || undefined,
  };
}

function readTax(tax: Element): InvoiceTax {
  // Kept as an element, since a rate of 0 and a missing rate both end up as 0 below. Only hasRate
  // tells them apart.
  const rate = findAt(tax, 'RateApplicablePercent');
  return {
    category: vatTextAt(tax, 'TypeCode', 'CategoryCode') ?? '',
    rate: readNumber(rate) ?? 0,
    hasRate: rate !== undefined,
    basis: numberAt(tax, 'BasisAmount') ?? 0,
    amount: numberAt(tax, 'CalculatedAmount') ?? 0,
    exemptionReason: textAt(tax, 'ExemptionReason'),
    exemptionCode: textAt(tax, 'ExemptionReasonCode'),
  };
}

/**
 * Also called without an element when the invoice names no means of payment. It returns an object
 * even then, which readPayment relies on when it takes the result apart. An account without an
 * IBAN is given by its proprietary number instead.
 */
function readMeans(means: Maybe) {
  return {
    code: textAt(means, 'TypeCode'),
    account:
      textAt(means, 'PayeePartyCreditorFinancialAccount/IBANID') ??
      textAt(means, 'PayeePartyCreditorFinancialAccount/ProprietaryID'),
    accountName: textAt(means, 'PayeePartyCreditorFinancialAccount/AccountName'),
    bic: textAt(means, 'PayeeSpecifiedCreditorFinancialInstitution/BICID'),
    cardPan: textAt(means, 'ApplicableTradeSettlementFinancialCard/ID'),
    debitedAccount: textAt(means, 'PayerPartyDebtorFinancialAccount/IBANID'),
  };
}

/**
 * The gross total is needed only to leave out a basis that says nothing new: with a gross of 1190,
 * a basis of 1190 is dropped and one of 1000 is kept.
 */
function readDiscount(discount: Element, gross: number | undefined): InvoiceDiscount {
  // A period counts only in days. In another unit the number would be misread, so days stays
  // undefined and readTermsInFigures may give a last day instead.
  const period = findAt(discount, 'BasisPeriodMeasure');
  const basis = numberAt(discount, 'BasisAmount');
  return {
    percent: numberAt(discount, 'CalculationPercent'),
    amount: numberAt(discount, 'ActualDiscountAmount'),
    days: period?.getAttribute('unitCode') === 'DAY' ? readNumber(period) : undefined,
    basis: basis === gross ? undefined : basis,
  };
}

/**
 * Serves as a filter as well: terms without a readable date drop out.
 */
const dueDateOf = (terms: Element) => dateAt(terms, 'DueDateDateTime/DateTimeString');
const discountsOf = (terms: Element) => findChildren(terms, 'ApplicableTradePaymentDiscountTerms');

/** Beside terms for the whole amount, those of a discount have the last day for it. */
function readDueDate(terms: readonly Element[]): string | undefined {
  // Terms without a date can't decide anything here. If none has one, the result is undefined.
  const dated = terms.filter(dueDateOf);
  // With a discount until 10 March and the whole amount due on 31 March, the second is taken,
  // whatever their order. If all dated terms carry discounts, the first of them has to do.
  const due = dated.find((one) => discountsOf(one).length === 0) ?? dated[0];
  return due && dueDateOf(due);
}

/** Only the extended profile has several terms, and discounts in figures. */
function readTermsInFigures(
  terms: readonly Element[],
  gross: number | undefined,
): Pick<Invoice['payment'], 'discounts' | 'instalments'> {
  // Needed to tell the last day of a discount from the day the invoice is due.
  const dueDate = readDueDate(terms);
  // Goes term by term, because each discount is compared with the words of its own terms and not
  // with those of others.
  const discounts = terms.flatMap((one) => {
    const date = dueDateOf(one);
    const found = discountsOf(one).map((entry): InvoiceDiscount => {
      const discount = readDiscount(entry, gross);
      // A discount with a number of days needs no date. Without one, the date of its terms is its
      // last day, unless that is the due date itself: then it may be the day for the whole amount,
      // and no last day is claimed.
      return discount.days || date === dueDate ? discount : { ...discount, until: date };
    });
    return unwordedDiscounts(found, readLines(findChildren(one, 'Description')));
  });
  // Terms count as an instalment if they name a part of the amount, or have a date and no
  // discount. A dated discount alone is no instalment. The terms are carried along just for this
  // test and dropped afterwards.
  const instalments = terms
    .map((one) => ({ date: dueDateOf(one), amount: numberAt(one, 'PartialPaymentAmount'), terms: one }))
    .filter(({ date, amount, terms: one }) => amount || (date && discountsOf(one).length === 0))
    .map(({ date, amount }) => ({ date, amount }));
  // Words spread over several terms repeat the day on which the whole amount is due.
  const isSplit = new Set(instalments.map(({ date }) => date)).size > 1 || instalments.some(({ amount }) => amount);
  // Two terms both dated 31 March and without amounts give a single date, so there are no
  // instalments. With 31 March and 30 April there are two, and a single partial amount is enough
  // as well.
  return {
    discounts: discounts.length > 0 ? discounts : undefined,
    instalments: isSplit ? instalments : undefined,
  };
}

/**
 * Payments already made, each with the VAT contained in it. The same PaidAmount values are added
 * up for totals.thirdParty in readCii, so a change of the element's name concerns both places.
 */
function readAdvances(settlement: Maybe): Invoice['payment']['advances'] {
  const advances = findChildren(settlement, 'SpecifiedAdvancePayment').map((payment) => ({
    date: dateAt(payment, 'FormattedReceivedDateTime/DateTimeString'),
    amount: numberAt(payment, 'PaidAmount'),
    tax: sumAmounts(findChildren(payment, 'IncludedTradeTax').flatMap((tax) => findAt(tax, 'CalculatedAmount') ?? [])),
    invoiceNumber: textAt(payment, 'InvoiceSpecifiedReferencedDocument/IssuerAssignedID'),
  }));
  // An empty list would look like a statement about advances, so the field is left undefined, as
  // it is for adjustments and discounts.
  return advances.length > 0 ? advances : undefined;
}

function readAdjustments(settlement: Maybe): Invoice['payment']['adjustments'] {
  const adjustments = findChildren(settlement, 'SpecifiedFinancialAdjustment').map((entry) => ({
    reason: textAt(entry, 'Reason'),
    amount: numberAt(entry, 'ActualAmount'),
  }));
  return adjustments.length > 0 ? adjustments : undefined;
}

/**
 * Gives the first means of payment twice: spread over the fields of the payment itself, and again
 * as the first entry of the list with all means.
 */
function readPayment(settlement: Maybe): Invoice['payment'] {
  const means = findChildren(settlement, 'SpecifiedTradeSettlementPaymentMeans');
  const [first] = means;
  // Only the code and the account get other names in the payment. iban can therefore hold a
  // proprietary number that is no IBAN.
  const { code, account, ...rest } = readMeans(first);
  // The remaining fields of readMeans are spread in as they are. A new field there shows up in the
  // payment too, and would replace one of the same name written above the spread.
  return {
    meansCode: code,
    iban: account,
    payee: textAt(settlement, 'PayeeTradeParty/Name'),
    // The extended profile has one for each discount.
    terms: readLines(
      findChildren(settlement, 'SpecifiedTradePaymentTerms').flatMap((terms) => findChildren(terms, 'Description')),
    ),
    ...rest,
    mandate: textAt(settlement, 'SpecifiedTradePaymentTerms/DirectDebitMandateID'),
    creditorId: textAt(settlement, 'CreditorReferenceID'),
    reference: textAt(settlement, 'PaymentReference'),
    advances: readAdvances(settlement),
    adjustments: readAdjustments(settlement),
    ...readTermsInFigures(
      findChildren(settlement, 'SpecifiedTradePaymentTerms'),
      numberAt(settlement, 'SpecifiedTradeSettlementHeaderMonetarySummation/GrandTotalAmount'),
    ),
    means: means.map(readMeans),
  };
}

/**
 * Builds the record without judging it: a missing number, type or currency becomes an empty text,
 * and missing totals stay undefined. parseInvoice adds the further terms and the faults
 * afterwards.
 */
export function readCii(root: Element): Invoice {
  const header = findByPath(root, 'ExchangedDocument');
  const transaction = findByPath(root, 'SupplyChainTradeTransaction');
  const agreement = findByPath(transaction, 'ApplicableHeaderTradeAgreement');
  const delivery = findByPath(transaction, 'ApplicableHeaderTradeDelivery');
  const settlement = findByPath(transaction, 'ApplicableHeaderTradeSettlement');
  const summation = findByPath(settlement, 'SpecifiedTradeSettlementHeaderMonetarySummation');
  // Stays an element so that the record can have no representative at all, instead of one with an
  // empty name. The delivery address is handled in the same way.
  const representative = findAt(agreement, 'SellerTaxRepresentativeTradeParty');
  const shipTo = findAt(delivery, 'ShipToTradeParty');
  // The date and the code for the tax point are taken from the first entry alone, although each
  // entry could have its own.
  const taxes = findChildren(settlement, 'ApplicableTradeTax');

  const currency = textAt(settlement, 'InvoiceCurrencyCode') ?? '';
  const taxCurrency = textAt(settlement, 'TaxCurrencyCode');
  // There may be one total for each currency. In an invoice in USD with VAT accounted for in EUR,
  // the USD amount is meant for totals.tax and the EUR amount for taxInTaxCurrency, so the
  // currency attribute has to decide and not the position.
  const taxTotals = findChildren(summation, 'TaxTotalAmount');
  const isInTaxCurrency = (total: Element) => total.getAttribute('currencyID') === taxCurrency;

  // The due date comes from the same function as in readTermsInFigures, which keeps it in line
  // with the last days of the discounts. The flags under "present" ask for the elements, so a
  // total that is there but unreadable differs from one that was left out.
  return {
    syntax: 'CII',
    profile: textAt(findByPath(root, 'GuidelineSpecifiedDocumentContextParameter'), 'ID'),
    number: textAt(header, 'ID') ?? '',
    typeCode: textAt(header, 'TypeCode') ?? '',
    issueDate: dateAt(header, 'IssueDateTime/DateTimeString'),
    dueDate: readDueDate(findChildren(settlement, 'SpecifiedTradePaymentTerms')),
    deliveryDate: dateAt(delivery, 'ActualDeliverySupplyChainEvent/OccurrenceDateTime/DateTimeString'),
    currency,
    taxCurrency,
    taxInTaxCurrency: taxCurrency === undefined ? undefined : readNumber(taxTotals.find(isInTaxCurrency)),
    taxPointDate: dateAt(taxes[0], 'TaxPointDate/DateString'),
    taxDateCode: textAt(taxes[0], 'DueDateTypeCode'),
    period: readCiiPeriod(findAt(settlement, 'BillingSpecifiedPeriod')),
    preceding: findChildren(settlement, 'InvoiceReferencedDocument')
      .map((reference) => textAt(reference, 'IssuerAssignedID'))
      .filter(isText),
    allowances: [
      ...findChildren(settlement, 'SpecifiedTradeAllowanceCharge').map(readAllowance),
      ...findChildren(settlement, 'SpecifiedLogisticsServiceCharge').map(readServiceCharge),
    ],
    taxRepresentative: representative && {
      name: textAt(representative, 'Name') ?? '',
      vatId: registeredId(representative, 'VA'),
      country: textAt(representative, 'PostalTradeAddress/CountryID'),
    },
    deliverTo: shipTo && {
      name: textAt(shipTo, 'Name'),
      street: streetOf(findAt(shipTo, 'PostalTradeAddress')),
      city: textAt(shipTo, 'PostalTradeAddress/CityName'),
      postcode: textAt(shipTo, 'PostalTradeAddress/PostcodeCode'),
      country: textAt(shipTo, 'PostalTradeAddress/CountryID'),
    },
    attachments: findChildren(agreement, 'AdditionalReferencedDocument')
      // 916 is a supporting document; other codes are references to tenders or objects.
      .filter((reference) => textAt(reference, 'TypeCode') === '916')
      .map((reference) => ({
        id: textAt(reference, 'IssuerAssignedID'),
        description: textAt(reference, 'Name'),
        ...readEmbeddedFile(findAt(reference, 'AttachmentBinaryObject')),
        link: textAt(reference, 'URIID'),
      })),
    present: {
      lines: findAt(summation, 'LineTotalAmount') !== undefined,
      taxBasis: findAt(summation, 'TaxBasisTotalAmount') !== undefined,
      gross: findAt(summation, 'GrandTotalAmount') !== undefined,
      due: findAt(summation, 'DuePayableAmount') !== undefined,
    },
    buyerReference: textAt(agreement, 'BuyerReference'),
    orderReference: textAt(agreement, 'BuyerOrderReferencedDocument/IssuerAssignedID'),
    contractReference: textAt(agreement, 'ContractReferencedDocument/IssuerAssignedID'),
    seller: readParty(findAt(agreement, 'SellerTradeParty')),
    buyer: readParty(findAt(agreement, 'BuyerTradeParty')),
    lines: findDescendants(transaction, 'IncludedSupplyChainTradeLineItem').map(readLine),
    taxes: taxes.map(readTax),
    totals: {
      lines: numberAt(summation, 'LineTotalAmount'),
      allowances: numberAt(summation, 'AllowanceTotalAmount'),
      charges: numberAt(summation, 'ChargeTotalAmount'),
      taxBasis: numberAt(summation, 'TaxBasisTotalAmount'),
      // The invoice may state its VAT a second time in the currency it is accounted for in.
      tax: readNumber(totalInCurrency(taxTotals, currency)),
      gross: numberAt(summation, 'GrandTotalAmount'),
      prepaid: numberAt(summation, 'TotalPrepaidAmount'),
      rounding: numberAt(summation, 'RoundingAmount'),
      thirdParty: sumAmounts(
        findChildren(settlement, 'SpecifiedAdvancePayment').flatMap((payment) => findAt(payment, 'PaidAmount') ?? []),
      ),
      due: numberAt(summation, 'DuePayableAmount'),
    },
    payment: readPayment(settlement),
    notes: findDescendants(header, 'IncludedNote')
      .map((note) => readMultilineText(findAt(note, 'Content')))
      .filter(isText),
  };
}
