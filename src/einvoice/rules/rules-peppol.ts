/** Rules of the Peppol network that the German specification has taken over, here as hints. */

import type { Invoice, InvoiceAllowance, InvoiceLine } from '../invoice.ts';
import { sameCents, toCents } from './cents.ts';
import type { InvoiceRule, RuleValues } from './rule-values.ts';

/**
 * Allowances and charges together, from the document and from its lines, so the rules on
 * percentages treat them all alike.
 */
const adjustmentsOf = ({ allowances, lines }: Invoice) => [...allowances, ...lines.flatMap((line) => line.allowances)];
const hasShares = ({ invoice }: RuleValues) => adjustmentsOf(invoice).some(({ percent, base }) => percent ?? base);

/** By more than rounding explains. */
function isOffItsPercentage({ amount, base, percent }: InvoiceAllowance): boolean {
  // With one of the two missing there is nothing to calculate; R041 reports that case.
  if (base === undefined || percent === undefined) return false;
  // A base of 200 at 10 % gives 20.00: an amount of 20.02 still passes, 20.03 doesn't.
  return Math.abs(toCents(amount) - toCents((base * percent) / 100)) > 2;
}

/**
 * Also true when either price is missing, so lines without a gross price don't fail R046. Without
 * a discount both prices must be equal.
 */
const isPriceReduced = ({ netPrice, grossPrice, priceDiscount = 0 }: InvoiceLine) =>
  netPrice === undefined || grossPrice === undefined || sameCents(netPrice, grossPrice - priceDiscount);

const RULES: Omit<InvoiceRule, 'level'>[] = [
  {
    id: 'PEPPOL-EN16931-R005',
    text: 'Die Abrechnungswährung ist eine andere als die der Rechnung',
    when: ({ invoice }) => !!invoice.taxCurrency,
    met: ({ invoice }) => invoice.taxCurrency !== invoice.currency,
  },
  {
    id: 'PEPPOL-EN16931-R041',
    text: 'Nachlässe und Zuschläge in Prozent nennen Prozentsatz und Grundbetrag',
    when: hasShares,
    // Compares two tests for undefined: both values or neither are fine, one alone fails.
    met: ({ invoice }) =>
      adjustmentsOf(invoice).every(({ percent, base }) => (percent === undefined) === (base === undefined)),
  },
  {
    id: 'PEPPOL-EN16931-R040',
    text: 'Nachlässe und Zuschläge in Prozent sind richtig berechnet',
    when: hasShares,
    met: ({ invoice }) => !adjustmentsOf(invoice).some(isOffItsPercentage),
  },
  {
    id: 'PEPPOL-EN16931-R046',
    text: 'Nettopreise sind der Bruttopreis abzüglich des Nachlasses',
    when: ({ invoice }) => invoice.lines.some(({ grossPrice }) => grossPrice !== undefined),
    met: ({ invoice }) => invoice.lines.every(isPriceReduced),
  },
  {
    id: 'PEPPOL-EN16931-R110',
    text: 'Leistungszeiträume der Positionen liegen im Abrechnungszeitraum',
    when: ({ invoice }) => !!invoice.period && invoice.lines.some(({ period }) => period),
    // A bound is compared only when line and invoice both state it, so open periods pass. Equal
    // dates pass as well.
    met: ({ invoice: { period: whole, lines } }) =>
      lines.every(
        ({ period }) =>
          !(period?.start && whole?.start && period.start < whole.start) &&
          !(period?.end && whole?.end && period.end > whole.end),
      ),
  },
];

/**
 * The level is added here for the whole table, which is why its type leaves that field out.
 */
export const PEPPOL_RULES: InvoiceRule[] = RULES.map((rule) => ({ ...rule, level: 'warning' }));
