/** Payment instructions, account numbers and the code lists. */

import { ibanCheckDigitsOk } from '../../formats/iban.ts';
import type { Invoice, InvoicePaymentMeans } from '../invoice.ts';
import {
  ALLOWANCE_REASON_CODES,
  COUNTRY_CODES,
  CREDIT_TYPE_CODES,
  CURRENCY_CODES,
  DOCUMENT_TYPE_CODES,
  EAS_CODES,
  PAYMENT_MEANS_CODES,
  TRANSFER_MEANS,
  VAT_CATEGORY_CODES,
} from './code-lists.ts';
import type { InvoiceRule, InvoiceRuleResult, RuleValues } from './rule-values.ts';

/**
 * Builds a predicate for one set of codes, so it can be handed straight to some and filter. An
 * entry without a code is looked up as an empty text, because the set takes only strings.
 */
export const usesMeans = (codes: ReadonlySet<string>) => (entry: InvoicePaymentMeans) => codes.has(entry.code ?? '');
export const isTransfer = usesMeans(TRANSFER_MEANS);

/** The first six and the last four digits. */
const LONGEST_CARD_PART = 10;

/**
 * runRules keeps the order of this table in its results, so moving an entry moves its result.
 */
export const PAYMENT_RULES: InvoiceRule[] = [
  {
    id: 'BR-49',
    text: 'Jede Zahlungsanweisung nennt die Zahlungsart',
    when: ({ paymentEntries }) => paymentEntries.length > 0,
    // Only entries from payment.means can fail here: prepareValues builds its own entry just when
    // there is a meansCode, and otherwise leaves the list empty.
    met: ({ paymentEntries }) => paymentEntries.every(({ code }) => code),
  },
  {
    id: 'BR-61',
    text: 'Bei Überweisung ist das Zahlungskonto angegeben',
    when: ({ paymentEntries }) => paymentEntries.some(isTransfer),
    // Other kinds of payment are filtered out first, so a card entry without an account does no
    // harm beside a complete transfer.
    met: ({ paymentEntries }) => paymentEntries.filter(isTransfer).every(({ account }) => account),
  },
  {
    id: 'BR-51',
    text: 'Kartennummern sind bis auf die letzten Ziffern gekürzt',
    when: ({ paymentEntries }) => paymentEntries.some(({ cardPan }) => cardPan),
    // Entries without a card number count as length 0 and pass. Four remaining digits pass too,
    // while a full number of 16 digits fails.
    met: ({ paymentEntries }) => paymentEntries.every(({ cardPan = '' }) => cardPan.length <= LONGEST_CARD_PART),
    level: 'warning',
  },
  {
    id: 'BR-CO-25',
    text: 'Bei offenem Betrag: Fälligkeitsdatum oder Zahlungsbedingungen',
    // An amount due that is missing counts as 0, so the rule stays silent for it, just as for a
    // settled or negative amount.
    when: ({ invoice, holdsDetails }) => holdsDetails && invoice.typeCode !== '381' && (invoice.totals.due ?? 0) > 0,
    met: ({ invoice }) => !!(invoice.dueDate || invoice.payment.terms),
    // The norm has withdrawn it.
    level: 'warning',
  },
];

/** Account numbers that don't look like an IBAN may be national ones. */
export function checkIbans({ paymentEntries, isXRechnung }: RuleValues): InvoiceRuleResult[] {
  // Spaces go first, so that an account written in groups of four still matches the pattern.
  // Entries without an account become empty and drop out with the national numbers. Each remaining
  // account gets a result of its own, all under the same id.
  return paymentEntries
    .map(({ account = '' }) => account.replace(/\s/g, ''))
    .filter((account) => /^[A-Z]{2}\d{2}/.test(account))
    .map((account) => ({
      id: 'IBAN',
      ok: ibanCheckDigitsOk(account),
      text: 'IBAN mit gültiger Prüfziffer',
      level: isXRechnung ? 'warning' : 'error',
    }));
}

/**
 * Drops undefined and empty codes and narrows the type to string. A code that is absent therefore
 * can't count as an unknown one in codeRule.
 */
const given = (codes: (string | undefined)[]) => codes.filter((code): code is string => !!code);

const countriesOf = ({ invoice: { seller, buyer, deliverTo, taxRepresentative } }: RuleValues) =>
  given([seller.country, buyer.country, deliverTo?.country, taxRepresentative?.country]);

/**
 * The same category may come from the breakdown and from the lines. Repeats don't matter, since
 * each code is only looked up.
 */
const vatCategoriesOf = ({ invoice, categories }: RuleValues) =>
  given([...invoice.taxes.map(({ category }) => category), ...categories]);

/**
 * The document allowances are already free of charges; the filter is there for the line
 * adjustments, which hold both kinds.
 */
const allowanceReasonsOf = ({ documentAllowances, lineAdjustments }: RuleValues) =>
  given(
    [...documentAllowances, ...lineAdjustments].filter(({ charge }) => !charge).map(({ reasonCode }) => reasonCode),
  );

const addressSchemesOf = ({ invoice: { seller, buyer } }: RuleValues) =>
  given([seller.electronicAddress?.scheme, buyer.electronicAddress?.scheme]);

/**
 * In UBL the type code and the kind of document must agree: a credit code in a plain invoice
 * compares true with false and fails. The double negation is needed because isCreditNote may be
 * undefined, which would never equal false. Other syntaxes always pass.
 */
const fitsDocument = ({ syntax, typeCode, isCreditNote }: Invoice) =>
  syntax !== 'UBL' || CREDIT_TYPE_CODES.has(typeCode) === !!isCreditNote;

/** Applies when the invoice has such codes at all. */
function codeRule(
  id: string,
  text: InvoiceRule['text'],
  list: ReadonlySet<string>,
  codesOf: (values: RuleValues) => string[],
): InvoiceRule {
  return {
    id,
    text,
    // An empty list would pass the test below, so without this condition the rule would be
    // reported as met for codes that the invoice doesn't have.
    when: (values) => codesOf(values).length > 0,
    met: (values) => codesOf(values).every((code) => list.has(code)),
  };
}

export const CODE_RULES: InvoiceRule[] = [
  {
    id: 'BR-CL-01',
    // The ending appears only when code and document kind disagree. A code missing from the list
    // can thus fail without it, for instance in a UBL invoice that isn't a credit note.
    text: ({ invoice }) =>
      `Art der Rechnung ${invoice.typeCode} ist ein zulässiger Code${fitsDocument(invoice) ? '' : ` für eine UBL-${invoice.isCreditNote ? 'Gutschrift' : 'Rechnung'}`}`,
    when: ({ invoice }) => !!invoice.typeCode,
    met: ({ invoice }) => DOCUMENT_TYPE_CODES.has(invoice.typeCode) && fitsDocument(invoice),
  },
  codeRule(
    'BR-CL-04',
    ({ invoice }) => `Währung ${invoice.currency} ist ein ISO-4217-Code`,
    CURRENCY_CODES,
    ({ invoice }) => given([invoice.currency]),
  ),
  codeRule(
    'BR-CL-05',
    ({ invoice }) => `Abrechnungswährung ${invoice.taxCurrency} ist ein ISO-4217-Code`,
    CURRENCY_CODES,
    ({ invoice }) => given([invoice.taxCurrency]),
  ),
  codeRule(
    'BR-CL-14',
    (values, met) => {
      if (met) return 'Ländercodes nach ISO 3166-1';
      // A code shared by two parties is listed twice, as the countries are not made unique.
      const unknown = countriesOf(values).filter((code) => !COUNTRY_CODES.has(code));
      return `Unbekannter Ländercode: ${unknown.join(', ')}`;
    },
    COUNTRY_CODES,
    countriesOf,
  ),
  codeRule('BR-CL-16', 'Zahlungsart ist ein Code nach UNTDID 4461', PAYMENT_MEANS_CODES, ({ paymentEntries }) =>
    given(paymentEntries.map(({ code }) => code)),
  ),
  codeRule('BR-CL-17', 'Umsatzsteuerkategorien nach UNCL 5305', VAT_CATEGORY_CODES, vatCategoriesOf),
  codeRule('BR-CL-19', 'Gründe für Nachlässe nach UNTDID 5189', ALLOWANCE_REASON_CODES, allowanceReasonsOf),
  codeRule('BR-CL-25', 'Schema der elektronischen Adresse bekannt (EAS)', EAS_CODES, addressSchemesOf),
];
