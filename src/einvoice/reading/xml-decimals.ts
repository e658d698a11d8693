/** Sums of money end with the cents; prices may go on. The norm has a rule for each kind of sum. */

import { listWithMore } from '../../formats/list-text.ts';
import type { InvoiceFault } from '../invoice.ts';
import { ownersAt, type Syntax } from './xml-places.ts';
import { findAt, findDescendants, readBoolean, readText } from './xml-readers.ts';

/** By parent and element; the names of the two syntaxes never meet. */
const RULES: Record<string, string> = {
  'LegalMonetaryTotal/LineExtensionAmount': '09',
  'LegalMonetaryTotal/AllowanceTotalAmount': '10',
  'LegalMonetaryTotal/ChargeTotalAmount': '11',
  'LegalMonetaryTotal/TaxExclusiveAmount': '12',
  'TaxTotal/TaxAmount': '13',
  'LegalMonetaryTotal/TaxInclusiveAmount': '14',
  'LegalMonetaryTotal/PrepaidAmount': '16',
  'LegalMonetaryTotal/PayableRoundingAmount': '17',
  'LegalMonetaryTotal/PayableAmount': '18',
  'TaxSubtotal/TaxableAmount': '19',
  'TaxSubtotal/TaxAmount': '20',
  'InvoiceLine/LineExtensionAmount': '23',
  'CreditNoteLine/LineExtensionAmount': '23',
  'SpecifiedTradeSettlementHeaderMonetarySummation/LineTotalAmount': '09',
  'SpecifiedTradeSettlementHeaderMonetarySummation/AllowanceTotalAmount': '10',
  'SpecifiedTradeSettlementHeaderMonetarySummation/ChargeTotalAmount': '11',
  'SpecifiedTradeSettlementHeaderMonetarySummation/TaxBasisTotalAmount': '12',
  'SpecifiedTradeSettlementHeaderMonetarySummation/TaxTotalAmount': '13',
  'SpecifiedTradeSettlementHeaderMonetarySummation/GrandTotalAmount': '14',
  'SpecifiedTradeSettlementHeaderMonetarySummation/TotalPrepaidAmount': '16',
  'SpecifiedTradeSettlementHeaderMonetarySummation/RoundingAmount': '17',
  'SpecifiedTradeSettlementHeaderMonetarySummation/DuePayableAmount': '18',
  'ApplicableTradeTax/BasisAmount': '19',
  'ApplicableTradeTax/CalculatedAmount': '20',
  'SpecifiedTradeSettlementLineMonetarySummation/LineTotalAmount': '23',
};

/**
 * The sums at the foot of the invoice aren't listed, because sumsOf takes all children of that
 * element. The prices of the lines are left out, as they may have more decimals.
 */
const CII_SUMS = [
  'SpecifiedTradeSettlementLineMonetarySummation/LineTotalAmount',
  'SpecifiedTradeAllowanceCharge/ActualAmount',
  'SpecifiedTradeAllowanceCharge/BasisAmount',
  'ApplicableTradeTax/BasisAmount',
  'ApplicableTradeTax/CalculatedAmount',
].join(' ');

/** Amounts and their bases are counted on from here: discounts and charges on the invoice, then on its lines. */
const ADJUSTMENT_RULES = { invoice: [1, 5], line: [24, 27] };

/**
 * Works out the rule's number from three facts: where the adjustment stands, whether it is a
 * charge, and whether the sum is its base.
 */
function adjustmentRule(adjustment: Element, isBase: boolean): string {
  // The parent's name decides: InvoiceLine, CreditNoteLine and SpecifiedLineTradeSettlement all
  // contain "Line".
  const owner = /Line/.test(adjustment.parentElement?.localName ?? '') ? 'line' : 'invoice';
  // CII has the value one level deeper, in Indicator. That path goes first, since ChargeIndicator
  // exists in both syntaxes.
  const indicator = findAt(adjustment, 'ChargeIndicator/Indicator') ?? findAt(adjustment, 'ChargeIndicator');
  const [discount, charge] = ADJUSTMENT_RULES[owner];
  // The base has the number after its amount: the base of a charge on a line is 27 + 1 = 28, the
  // amount of a discount on the invoice is 1, padded to "01".
  return String((readBoolean(indicator) ? charge : discount) + Number(isBase)).padStart(2, '0');
}

function ruleOf({ parentElement: parent, localName }: Element): string {
  // The ending covers AllowanceCharge and SpecifiedTradeAllowanceCharge, and "Bas" covers
  // BaseAmount and BasisAmount.
  if (parent?.localName.endsWith('AllowanceCharge'))
    return `BR-DEC-${adjustmentRule(parent, localName.startsWith('Bas'))}`;
  const number = RULES[`${parent?.localName}/${localName}`];
  // A sum that isn't in the table is still reported, under the general id without a number.
  return number ? `BR-DEC-${number}` : 'BR-DEC';
}

function sumsOf(root: Element, syntax: Syntax): Element[] {
  if (syntax === 'CII') {
    const totals = ownersAt(root, 'SpecifiedTradeSettlementHeaderMonetarySummation');
    return [...totals.flatMap(({ children }) => [...children]), ...ownersAt(root, CII_SUMS)];
  }
  // UBL amounts are known by the end of their names. Those inside Price, at any depth, are prices
  // or discounts on them and may go on after the cents.
  return findDescendants(root, '*')
    .filter(({ localName }) => localName.endsWith('Amount'))
    .filter((element) => !element.closest('Price'));
}

export function findLongSums(root: Element, syntax: Syntax): InvoiceFault[] {
  // Sums are gathered by rule, and the set keeps a text that occurs repeatedly from being listed
  // twice.
  const found = new Map<string, Set<string>>();
  for (const element of sumsOf(root, syntax)) {
    const text = readText(element) ?? '';
    // Judges the text, not the number: "12.500" is reported although its last digit is 0, "12.50"
    // isn't. Reading it as a number first would lose such zeros.
    if (/\.\d{3}/.test(text)) found.set(ruleOf(element), (found.get(ruleOf(element)) ?? new Set()).add(text));
  }
  return [...found].map(([id, sums]) => ({ id, text: `Mehr als zwei Nachkommastellen: ${listWithMore([...sums])}` }));
}
