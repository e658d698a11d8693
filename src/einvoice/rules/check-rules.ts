/** Tests an invoice against the business rules of EN 16931 and, where it claims to be one, of the XRechnung. */

import type { Invoice } from '../invoice.ts';
import { type InvoiceRuleResult, prepareValues, runRules } from './rule-values.ts';
import { CODE_RULES, checkIbans, PAYMENT_RULES } from './rules-payment.ts';
import { PEPPOL_RULES } from './rules-peppol.ts';
import { ALLOWANCE_RULES, checkLines, MANDATORY_RULES, REFERENCE_RULES } from './rules-required.ts';
import { checkLineAmounts, checkTaxAmounts, TOTAL_RULES } from './rules-totals.ts';
import { checkVatCategories } from './rules-vat.ts';
import { XRECHNUNG_RULES } from './rules-xrechnung.ts';

/** One result for each rule that applies, met or not. Never fails: what is missing makes rules fail or not apply. */
export function checkInvoiceRules(invoice: Invoice): InvoiceRuleResult[] {
  const values = prepareValues(invoice);
  return [
    ...runRules(MANDATORY_RULES, values),
    ...checkLines(values),
    ...runRules(ALLOWANCE_RULES, values),
    ...runRules(REFERENCE_RULES, values),
    ...(invoice.faults ?? []).map((fault) => ({ ...fault, ok: false })),
    ...runRules(TOTAL_RULES, values),
    ...checkTaxAmounts(values),
    ...checkLineAmounts(values),
    ...checkVatCategories(values),
    ...runRules(PAYMENT_RULES, values),
    ...checkIbans(values),
    ...runRules(CODE_RULES, values),
    ...(values.isXRechnung ? runRules([...XRECHNUNG_RULES, ...PEPPOL_RULES], values) : []),
  ];
}
