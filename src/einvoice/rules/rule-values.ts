/** What the business rules have in common: their form, their results, and the values that many of them read. */

import type { Invoice, InvoiceAllowance, InvoiceLine, InvoicePaymentMeans } from '../invoice.ts';

export interface InvoiceRuleResult {
  /** Several results may carry the same id. */
  id: string;
  ok: boolean;
  /** What the rule demands, or what is wrong. */
  text: string;
  /** A rule that isn't met is an error, unless this says that it is only a hint. */
  level?: 'error' | 'warning';
}

/** The norm has names of its own for the rules of three VAT categories. */
const CATEGORY_RULES: Record<string, string> = { K: 'IC', L: 'AF', M: 'AG' };

/** What a rule is called in the norm, where people look it up: "BR-IC-10" for "BR-K-10". */
export function publishedRuleId(id: string): string {
  return id.replace(/^BR-([KLM])-/, (_, category: string) => `BR-${CATEGORY_RULES[category]}-`);
}

export interface RuleValues {
  invoice: Invoice;
  isXRechnung: boolean;
  /** Two profiles carry a summary only: no lines, and the smaller one little more than the totals. */
  holdsLines: boolean;
  holdsDetails: boolean;
  /** The lines that the sums are made of. */
  countedLines: InvoiceLine[];
  documentAllowances: InvoiceAllowance[];
  documentCharges: InvoiceAllowance[];
  /** Allowances and charges of all lines. */
  lineAdjustments: InvoiceAllowance[];
  /** VAT categories in the order first met. */
  categories: string[];
  sellerVatKnown: boolean;
  sellerTaxKnown: boolean;
  paymentEntries: InvoicePaymentMeans[];
}

export interface InvoiceRule {
  id: string;
  text: string | ((values: RuleValues, met: boolean) => string);
  /** Always, when left out. */
  when?: (values: RuleValues) => boolean;
  met: (values: RuleValues) => boolean;
  level?: 'warning' | ((values: RuleValues) => 'error' | 'warning');
}

/** The largest profile of ZUGFeRD and Factur-X, which has rules of its own for sums and payment terms. */
export const isExtended = (profile = '') => /(factur-x|zugferd).*extended/i.test(profile);

export function prepareValues(invoice: Invoice): RuleValues {
  const { profile = '', seller, taxRepresentative, payment, allowances, lines } = invoice;
  const isMinimum = /:minimum$/i.test(profile);
  const sellerVatKnown = !!(seller.vatId || taxRepresentative?.vatId);
  const categories = [...lines, ...allowances].flatMap(({ category }) => category || []);
  const ownEntry = payment.meansCode ? [{ code: payment.meansCode, account: payment.iban }] : [];
  return {
    invoice,
    isXRechnung: /xrechnung/i.test(profile),
    holdsLines: !isMinimum && !/:basicwl$/i.test(profile),
    holdsDetails: !isMinimum,
    countedLines: lines.filter(({ uncounted }) => !uncounted),
    documentAllowances: allowances.filter(({ charge }) => !charge),
    documentCharges: allowances.filter(({ charge }) => charge),
    lineAdjustments: lines.flatMap((line) => line.allowances),
    categories: [...new Set(categories)],
    sellerVatKnown,
    sellerTaxKnown: sellerVatKnown || !!seller.taxNumber,
    paymentEntries: payment.means.length > 0 ? payment.means : ownEntry,
  };
}

/** One result for each rule that applies, in the order of the table. */
export function runRules(rules: readonly InvoiceRule[], values: RuleValues): InvoiceRuleResult[] {
  return rules
    .filter(({ when }) => when?.(values) ?? true)
    .map(({ id, text, met, level }) => {
      const ok = met(values);
      return {
        id,
        ok,
        text: typeof text === 'string' ? text : text(values, ok),
        level: typeof level === 'function' ? level(values) : (level ?? 'error'),
      };
    });
}
