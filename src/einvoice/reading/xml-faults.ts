/**
 * Faults that an invoice record can't show: doubled elements, missing parts, dates and amounts written in another way
 * than the norm wants. A place is an element's name, or its parent's before it.
 */

import { listWithMore } from '../../formats/list-text.ts';
import type { Invoice, InvoiceFault } from '../invoice.ts';
import { CURRENCY_CODES } from '../rules/code-lists.ts';
import { isExtended } from '../rules/rule-values.ts';
import { findOddCodes } from './xml-codes.ts';
import { findLongSums } from './xml-decimals.ts';
import { findPartFaults } from './xml-parts.ts';
import { elementsAt, ownersAt, type Syntax, textsAt } from './xml-places.ts';
import { findAt, findDescendants, readText } from './xml-readers.ts';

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

/** The schema for CII asks for this one even when there is nothing to say about the delivery. */
const MAY_BE_EMPTY = 'ApplicableHeaderTradeDelivery';

function isEmpty(element: Element): boolean {
  return element.childElementCount === 0 && !readText(element) && element.localName !== MAY_BE_EMPTY;
}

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
const LOOKS_LIKE_DATE = /^\d{4}(0[1-9]|1[0-2])(0[1-9]|[12]\d|3[01])/;

/** The official rules look only at the form, so the 31st of February is no more than a hint. */
function isInCalendar(date: string): boolean {
  const [year, month, day] = [date.slice(0, 4), date.slice(4, 6), date.slice(6, 8)].map(Number);
  return new Date(Date.UTC(year, month - 1, day)).getUTCDate() === day;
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
  const oddDates = dates.filter(
    (date) => date.getAttribute('format') !== CALENDAR_DATE || !LOOKS_LIKE_DATE.test(readText(date) ?? ''),
  );
  add(
    'Datumsangaben',
    'Kein Datum in der Form JJJJMMTT (Format 102)',
    oddDates.flatMap((date) => readText(date) ?? []),
  );
  const impossible = dates
    .flatMap((date) => readText(date) ?? [])
    .filter((date) => LOOKS_LIKE_DATE.test(date) && !isInCalendar(date));
  if (impossible.length > 0) {
    const days = listWithMore([...new Set(impossible)]);
    faults.push({ id: 'Datumsangaben', text: `Diesen Tag gibt es nicht: ${days}`, level: 'warning' });
  }
  faults.push(...findPartFaults(root, invoice));
  if (paysSeller(root, syntax)) {
    faults.push({ id: 'BR-17', text: 'Der Zahlungsempfänger ist der Verkäufer und wird dann nicht eigens genannt' });
  }
  faults.push(...findOddCodes(root, invoice));
  if (/xrechnung/i.test(profile) && lacksLastBreak(root, syntax)) {
    faults.push({ id: 'BR-DE-18', text: 'Nach der letzten Skontoangabe fehlt der Zeilenumbruch' });
  }
  if (/xrechnung_3/i.test(profile)) {
    const empty = findDescendants(root, '*').filter(isEmpty);
    const names = listWithMore([...new Set(empty.map(({ localName }) => localName))]);
    if (names) faults.push({ id: 'PEPPOL-EN16931-R008', text: `Leere Angaben: ${names}`, level: 'warning' });
  }
  // The extended profile has rules of its own for these.
  if (!isExtended(profile)) faults.push(...findLongSums(root, syntax));
  const zeros = textsAt(root, NO_NEGATIVE_ZERO[syntax]).filter((text) => /^-0*\.0+$/.test(text));
  add('Nullbeträge', 'Null mit einem Minus davor, was Empfänger ablehnen', zeros);
  const currencies = findDescendants(root, '*').flatMap((element) => element.getAttribute('currencyID') ?? []);
  add(
    'BR-CL-03',
    'Keine Währung nach ISO 4217',
    currencies.filter((code) => !CURRENCY_CODES.has(code)),
  );
  // The official rules let them pass, and the record has one currency for all.
  const others = currencies.filter((code) => code !== invoice.currency && code !== invoice.taxCurrency);
  const foreign = listWithMore([...new Set(others.filter((code) => CURRENCY_CODES.has(code)))]);
  if (invoice.currency && foreign)
    faults.push({
      id: 'Währung',
      text: `Beträge in einer anderen Währung als der der Rechnung: ${foreign}`,
      level: 'warning',
    });
  if (invoice.currency && !hasClearTaxTotal(root, invoice))
    faults.push({ id: 'BR-CO-15', text: 'Der Steuerbetrag steht nicht genau einmal in der Währung der Rechnung da' });
  return faults;
}
