/** Do the sums add up: document totals, VAT amounts, and each line's quantity times price. */

import type { InvoiceAllowance, InvoiceLine, InvoiceTax } from '../invoice.ts';
import { roundCents, sameCents, sumCents, toCents } from './cents.ts';
import { type InvoiceRule, type InvoiceRuleResult, isExtended, type RuleValues } from './rule-values.ts';
import { listLines } from './rules-required.ts';

const amountOf = ({ amount }: InvoiceAllowance) => amount;
/**
 * A missing total counts as 0; negating undefined would give NaN and spoil the sum.
 */
const minus = (amount = 0) => -amount;

/** Charges count up, allowances down. */
export const signedAmount = ({ charge, amount = 0 }: InvoiceAllowance) => (charge ? amount : -amount);

/**
 * Uses the counted lines only, so amounts on uncounted lines don't enter the sum.
 */
const lineSum = ({ countedLines }: RuleValues) => sumCents(countedLines.map(({ net }) => net));

/** The extended Factur-X profile lists here what was prepaid, which has a total of its own. */
function thirdParty({ invoice, isXRechnung }: RuleValues): number {
  // XRechnung is tested first: a profile that matches both patterns keeps its third-party amount.
  // A result of 0 also keeps the mention of third parties out of the text of BR-CO-16.
  return !isXRechnung && isExtended(invoice.profile) ? 0 : (invoice.totals.thirdParty ?? 0);
}

/** The extended profile rounds its lines less often, and lets their sum be off by a cent for each of them. */
export function isOffByRounding({ invoice }: RuleValues, stated: number | undefined, sum: number, entries: number) {
  // With three entries, 100.03 against a sum of 100.00 is within the three cents allowed; with two
  // entries it isn't. Outside the extended profile this is always false.
  return isExtended(invoice.profile) && Math.abs(toCents(stated) - toCents(sum)) <= entries;
}

export const TOTAL_RULES: InvoiceRule[] = [
  {
    id: 'BR-CO-10',
    // Shows the sum calculated from the lines, not the stated one, so a reader can compare the
    // two.
    text: (values) => `Summe der Positionen stimmt (${lineSum(values).toFixed(2)})`,
    when: ({ invoice, holdsLines }) => holdsLines && invoice.totals.lines !== undefined,
    met: (values) => sameCents(values.invoice.totals.lines, lineSum(values)),
    // runRules asks for the level even when the rule is met, so a correct sum in the extended
    // profile carries "warning" too. Read it together with ok.
    level: (values) =>
      isOffByRounding(values, values.invoice.totals.lines, lineSum(values), values.countedLines.length)
        ? 'warning'
        : 'error',
  },
  {
    id: 'BR-CO-11',
    text: 'Summe der Nachlässe stimmt',
    // Either side is enough: allowances without a stated total are compared, and so is a stated
    // total without allowances.
    when: ({ invoice, documentAllowances }) => documentAllowances.length > 0 || invoice.totals.allowances !== undefined,
    met: ({ invoice, documentAllowances }) =>
      sameCents(invoice.totals.allowances, sumCents(documentAllowances.map(amountOf))),
  },
  {
    id: 'BR-CO-12',
    text: 'Summe der Zuschläge stimmt',
    when: ({ invoice, documentCharges }) => documentCharges.length > 0 || invoice.totals.charges !== undefined,
    met: ({ invoice, documentCharges }) => sameCents(invoice.totals.charges, sumCents(documentCharges.map(amountOf))),
  },
  {
    id: 'BR-CO-13',
    text: 'Nettobetrag stimmt mit Positionen, Nachlässen und Zuschlägen',
    when: ({ invoice, holdsDetails }) => holdsDetails && invoice.totals.taxBasis !== undefined,
    met: (values) => {
      // The stated line total takes precedence, and the calculated sum only fills in when it is
      // missing. A wrong line total is thus BR-CO-10's matter and doesn't by itself fail this
      // rule. Lines of 100, allowances of 10 and charges of 5 must give 95.
      const { lines = lineSum(values), allowances, charges, taxBasis } = values.invoice.totals;
      return sameCents(taxBasis, sumCents([lines, minus(allowances), charges]));
    },
  },
  {
    id: 'BR-CO-14',
    text: 'Steuerbetrag stimmt mit der Aufschlüsselung',
    when: ({ invoice }) => invoice.taxes.length > 0 && invoice.totals.tax !== undefined,
    met: ({ invoice }) => sameCents(invoice.totals.tax, sumCents(invoice.taxes.map(({ amount }) => amount))),
  },
  {
    id: 'BR-CO-15',
    text: 'Bruttobetrag ist Netto plus Steuer',
    when: ({ invoice: { totals } }) => totals.gross !== undefined && totals.taxBasis !== undefined,
    met: ({ invoice: { totals } }) => sameCents(totals.gross, sumCents([totals.taxBasis, totals.tax])),
  },
  {
    id: 'BR-CO-16',
    text: (values) =>
      `Zahlbetrag ist Brutto minus Vorauszahlung plus Rundung${thirdParty(values) === 0 ? '' : ' und Zahlungen an Dritte'}`,
    // The smallest profile can't say what was prepaid.
    when: ({ invoice: { totals }, holdsDetails }) =>
      holdsDetails && totals.due !== undefined && totals.gross !== undefined,
    met: (values) => {
      const { gross, prepaid, rounding, due } = values.invoice.totals;
      // Gross 119, prepaid 19 and no rounding or third-party amount must give 100 due. The prepaid
      // amount may be missing and then takes nothing off.
      return sameCents(due, sumCents([gross, minus(prepaid), rounding, thirdParty(values)]));
    },
  },
];

/** Up to one currency unit may come from rounding line by line. */
export const ROUNDING_CENTS = 100;

/** Rounding moves the tax by no more than a cent for each line; a summary doesn't say how many it has. */
function canBeRounding({ countedLines }: RuleValues, { category, rate }: InvoiceTax, deviation: number): boolean {
  // A line without a rate counts as 0 %, so it matches a breakdown entry of the same category at
  // rate 0.
  const lines = countedLines.filter((line) => line.category === category && (line.vatRate ?? 0) === rate);
  // Three matching lines explain up to three cents. One cent is granted even when no line matches,
  // and any deviation passes when the invoice has no counted lines.
  return countedLines.length === 0 || deviation <= Math.max(lines.length, 1);
}

export function checkTaxAmounts(values: RuleValues): InvoiceRuleResult[] {
  // Without a stated rate there is nothing to multiply, so such entries are left out here; BR-48
  // deals with the missing rate.
  return values.invoice.taxes
    .filter(({ hasRate }) => hasRate !== false)
    .map((tax) => {
      const { category, rate, basis, amount } = tax;
      // A basis of 100 at 19 % gives 19.00; a stated 19.02 deviates by 2 cents.
      const deviation = Math.abs(toCents(amount) - toCents((basis * rate) / 100));
      const subject = `Steuer der Kategorie ${category} zu ${rate} %`;
      // No deviation is met and more than 100 cents is an error. What lies between goes on to the
      // warning below, which still has ok set to false.
      if (deviation === 0 || deviation > ROUNDING_CENTS) {
        return { id: 'BR-CO-17', ok: deviation === 0, text: `${subject} richtig berechnet`, level: 'error' };
      }
      const reason = canBeRounding(values, tax, deviation)
        ? 'wohl durch Rundung'
        : `mehr, als Rundung erklärt: Richtig wären ${roundCents((basis * rate) / 100).toFixed(2)}`;
      const text = `${subject} weicht um ${deviation} Cent von Grundlage × Satz ab, ${reason}`;
      return { id: 'BR-CO-17', ok: false, text, level: 'warning' };
    });
}

function deviates({ quantity, unitPrice, allowances, net }: InvoiceLine): boolean {
  // Quantity 3 at 10 with an allowance of 2 gives 28; a charge of 2 would give 32.
  const expected = quantity * unitPrice + sumCents(allowances.map(signedAmount));
  // One cent either way is tolerated.
  return Math.abs(toCents(expected) - toCents(net)) > 1;
}

export function checkLineAmounts({ countedLines }: RuleValues): InvoiceRuleResult[] {
  // A single counted line without price or quantity calls off the check for the whole invoice, so
  // no comparison rests on a value that wasn't stated. BR-22 and BR-26 report the gap.
  const isComplete = countedLines.every((line) => line.hasNetPrice !== false && line.hasQuantity !== false);
  if (countedLines.length === 0 || !isComplete) return [];
  const wrong = countedLines.filter(deviates);
  const text =
    wrong.length === 0
      ? 'Nettobeträge der Positionen passen zu Menge und Preis'
      : `Nettobetrag weicht von Menge × Preis ab: Position ${listLines(wrong)}`;
  // One result covers all lines and names those that deviate, never as more than a warning.
  return [{ id: 'Positionen', ok: wrong.length === 0, text, level: 'warning' }];
}
