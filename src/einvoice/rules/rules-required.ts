/** What every invoice has to state: mandatory elements, lines, periods, allowances, VAT breakdown, identifiers. */

import { listWithMore } from '../../formats/list-text.ts';
import type { InvoiceAllowance, InvoiceLine, InvoiceParty, InvoicePeriod } from '../invoice.ts';
import { hasCountryPrefix } from './code-lists.ts';
import type { InvoiceRule, InvoiceRuleResult, RuleValues } from './rule-values.ts';

/** Dates written year first sort like texts. */
function periodInOrder(period: InvoicePeriod | undefined): boolean {
  // A period with one end open counts as in order, and so does one that starts and ends on the
  // same day. That both ends are missing is left to BR-CO-19 and BR-CO-20.
  return !period?.start || !period.end || period.end >= period.start;
}

/**
 * The flag overrules the name: a party marked lacksLegalName fails even when name is filled.
 */
const isNamed = ({ name, lacksLegalName }: InvoiceParty) => !!name && !lacksLegalName;
const hasReason = ({ reason, reasonCode }: InvoiceAllowance) => !!(reason || reasonCode);
/**
 * Compares with undefined rather than testing for truth, so that an amount of 0 counts as stated.
 */
const hasAmount = ({ amount }: InvoiceAllowance) => amount !== undefined;

/**
 * Entries without a condition run for every invoice, whatever its profile.
 */
export const MANDATORY_RULES: InvoiceRule[] = [
  {
    id: 'BR-01',
    text: 'Kennung der Spezifikation angegeben (z. B. EN 16931 oder XRechnung)',
    met: ({ invoice }) => !!invoice.profile,
  },
  { id: 'BR-02', text: 'Rechnungsnummer vorhanden', met: ({ invoice }) => !!invoice.number },
  { id: 'BR-03', text: 'Rechnungsdatum vorhanden', met: ({ invoice }) => !!invoice.issueDate },
  {
    id: 'BR-04',
    text: 'Art der Rechnung angegeben',
    // A type code may be filled in although lacksTypeCode is set, so both have to be looked at.
    met: ({ invoice }) => !!invoice.typeCode && !invoice.lacksTypeCode,
  },
  { id: 'BR-05', text: 'Währung angegeben', met: ({ invoice }) => !!invoice.currency },
  { id: 'BR-06', text: 'Name des Verkäufers vorhanden', met: ({ invoice }) => isNamed(invoice.seller) },
  { id: 'BR-07', text: 'Name des Käufers vorhanden', met: ({ invoice }) => isNamed(invoice.buyer) },
  {
    id: 'BR-08',
    text: 'Anschrift des Verkäufers vorhanden',
    // Undefined means that nothing is known about the address, and the rule is left out. Only a
    // value of false makes it fail.
    when: ({ invoice }) => invoice.seller.hasAddress !== undefined,
    met: ({ invoice }) => !!invoice.seller.hasAddress,
  },
  { id: 'BR-09', text: 'Land des Verkäufers angegeben', met: ({ invoice }) => !!invoice.seller.country },
  {
    id: 'BR-10',
    text: 'Anschrift des Käufers vorhanden',
    when: ({ invoice, holdsDetails }) => holdsDetails && invoice.buyer.hasAddress !== undefined,
    met: ({ invoice }) => !!invoice.buyer.hasAddress,
  },
  {
    id: 'BR-11',
    text: 'Land des Käufers angegeben',
    // Tied to an existing address, so a buyer without one isn't reported for the missing country
    // as well.
    when: ({ invoice }) => !!invoice.buyer.hasAddress,
    met: ({ invoice }) => !!invoice.buyer.country,
  },
  {
    id: 'BR-12',
    text: 'Summe der Positionen angegeben',
    // BR-12 to BR-15 read the flags in present, not the amounts in totals. Where an invoice has no
    // such record, these four give no result instead of failing.
    when: ({ invoice, holdsDetails }) => holdsDetails && !!invoice.present,
    met: ({ invoice }) => !!invoice.present?.lines,
  },
  {
    id: 'BR-13',
    text: 'Gesamtbetrag ohne Umsatzsteuer angegeben',
    when: ({ invoice }) => !!invoice.present,
    met: ({ invoice }) => !!invoice.present?.taxBasis,
  },
  {
    id: 'BR-14',
    text: 'Gesamtbetrag mit Umsatzsteuer angegeben',
    when: ({ invoice }) => !!invoice.present,
    met: ({ invoice }) => !!invoice.present?.gross,
  },
  {
    id: 'BR-15',
    text: 'Zahlbetrag angegeben',
    when: ({ invoice }) => !!invoice.present,
    met: ({ invoice }) => !!invoice.present?.due,
  },
  {
    id: 'BR-16',
    text: 'Mindestens eine Rechnungsposition',
    // Both summary profiles are exempt, as they can't carry lines.
    when: ({ holdsLines }) => holdsLines,
    met: ({ invoice }) => invoice.lines.length > 0,
  },
];

/**
 * Unlike an InvoiceRule, this tests a single line, which lets checkLines name the positions that
 * fail.
 */
interface LineRule {
  id: string;
  text: string;
  passes: (line: InvoiceLine) => boolean;
  /** Only when some line has a period. */
  onPeriods?: true;
  /** Group headings and mere information need a number and a name, but no price. */
  onCounted?: true;
}

const LINE_RULES: LineRule[] = [
  { id: 'BR-21', text: 'Jede Position hat eine Kennung', passes: ({ id }) => id !== '' },
  {
    id: 'BR-22',
    text: 'Jede Position hat eine Menge',
    // Only an explicit false fails; undefined passes. The net amount and the net price below are
    // treated the same way.
    passes: ({ hasQuantity }) => hasQuantity !== false,
    onCounted: true,
  },
  { id: 'BR-23', text: 'Jede Position hat eine Mengeneinheit', passes: ({ unit }) => !!unit, onCounted: true },
  {
    id: 'BR-24',
    text: 'Jede Position hat einen Nettobetrag',
    passes: ({ hasNet }) => hasNet !== false,
    onCounted: true,
  },
  { id: 'BR-25', text: 'Jede Position hat eine Bezeichnung', passes: ({ name }) => name !== '' },
  {
    id: 'BR-26',
    text: 'Jede Position hat einen Nettopreis',
    passes: ({ hasNetPrice }) => hasNetPrice !== false,
    onCounted: true,
  },
  { id: 'BR-27', text: 'Kein Nettopreis ist negativ', passes: ({ netPrice = 0 }) => netPrice >= 0 },
  { id: 'BR-28', text: 'Kein Bruttopreis ist negativ', passes: ({ grossPrice = 0 }) => grossPrice >= 0 },
  {
    id: 'BR-CO-04',
    text: 'Jede Position hat eine Umsatzsteuerkategorie',
    // Asked of counted lines only, so a group heading needs no VAT category.
    passes: ({ category }) => !!category,
    onCounted: true,
  },
  {
    id: 'BR-30',
    text: 'Leistungszeiträume der Positionen enden nicht vor ihrem Beginn',
    passes: ({ period }) => periodInOrder(period),
    onPeriods: true,
  },
  {
    id: 'BR-CO-20',
    text: 'Leistungszeiträume der Positionen haben Beginn oder Ende',
    // A line without a period passes. One whose period holds neither date fails, which
    // periodInOrder would let through.
    passes: ({ period }) => !period || !!(period.start || period.end),
    onPeriods: true,
  },
];

/** Lines by their ids, however many there are. */
export function listLines(lines: readonly InvoiceLine[]): string {
  // A line without an id appears as "?", so that lines failing BR-21 still show up in the message.
  return listWithMore(
    lines.map(({ id }) => id || '?'),
    5,
  );
}

/**
 * Gives one result per rule, not per line. Without lines there is nothing to say here; BR-16
 * reports their absence where the profile calls for them.
 */
export function checkLines({ invoice: { lines }, countedLines }: RuleValues): InvoiceRuleResult[] {
  if (lines.length === 0) return [];
  const hasPeriods = lines.some(({ period }) => period);
  // Without any period in the invoice the period rules vanish from the results instead of showing
  // up as met.
  return LINE_RULES.filter(({ onPeriods }) => hasPeriods || !onPeriods).map(({ id, text, passes, onCounted }) => {
    // If all lines are uncounted, the rules marked onCounted test an empty list and pass.
    const failing = (onCounted ? countedLines : lines).filter((line) => !passes(line));
    const ok = failing.length === 0;
    // "Jede Position hat …" asks for something, the others for a sound value.
    const trouble = text.startsWith('Jede') ? 'fehlt' : 'stimmt nicht';
    return { id, ok, text: ok ? text : `${text}: ${trouble} bei Position ${listLines(failing)}`, level: 'error' };
  });
}

/** The same three demands on a list of allowances or charges; the lines' own have no VAT category. */
function adjustmentRules(
  ids: [amount: string, reason: string],
  what: string,
  select: (values: RuleValues) => InvoiceAllowance[],
  categoryId?: string,
): InvoiceRule[] {
  // Builds one rule from a demand and its test. Both functions select the list afresh, and an
  // empty list makes the rule not apply.
  const every = (id: string, demand: string, test: (adjustment: InvoiceAllowance) => boolean): InvoiceRule => ({
    id,
    text: `${what} hat ${demand}`,
    when: (values) => select(values).length > 0,
    met: (values) => select(values).every(test),
  });
  // The results come as amount, category, reason, although ids holds only the first and the last.
  // Without a categoryId the middle rule is left out altogether.
  return [
    every(ids[0], 'einen Betrag', hasAmount),
    ...(categoryId ? [every(categoryId, 'eine Umsatzsteuerkategorie', ({ category }) => !!category)] : []),
    every(ids[1], 'einen Grund', hasReason),
  ];
}

export const ALLOWANCE_RULES: InvoiceRule[] = [
  {
    id: 'BR-29',
    text: 'Der Abrechnungszeitraum endet nicht vor seinem Beginn',
    when: ({ invoice }) => !!invoice.period,
    // Shares its test with BR-30, so the invoice period and the periods of the lines follow the
    // same notion of order.
    met: ({ invoice }) => periodInOrder(invoice.period),
  },
  {
    id: 'BR-CO-19',
    text: 'Der Abrechnungszeitraum hat Beginn oder Ende',
    when: ({ invoice }) => !!invoice.period,
    // In UBL the element may also hold nothing but the code that says when VAT falls due.
    met: ({ invoice: { period, syntax, taxDateCode } }) =>
      !!(period?.start || period?.end || (syntax === 'UBL' && taxDateCode)),
  },
  ...adjustmentRules(
    ['BR-31', 'BR-33'],
    'Jeder Nachlass auf die Rechnung',
    ({ documentAllowances }) => documentAllowances,
    'BR-32',
  ),
  ...adjustmentRules(
    ['BR-36', 'BR-38'],
    'Jeder Zuschlag auf die Rechnung',
    ({ documentCharges }) => documentCharges,
    'BR-37',
  ),
  ...adjustmentRules(['BR-41', 'BR-42'], 'Jeder Nachlass auf eine Position', ({ lineAdjustments }) =>
    lineAdjustments.filter(({ charge }) => !charge),
  ),
  ...adjustmentRules(['BR-43', 'BR-44'], 'Jeder Zuschlag auf eine Position', ({ lineAdjustments }) =>
    lineAdjustments.filter(({ charge }) => charge),
  ),
];

/**
 * Just the two fields that the rule reads, so seller, buyer and tax representative all fit.
 * Undefined is allowed because an invoice may have no representative.
 */
type VatRegistered = Pick<InvoiceParty, 'vatId' | 'lacksVatId'> | undefined;

/**
 * Called once for each of three parties under the same id, so only the text tells their results
 * apart.
 */
const vatIdRule = (owner: string, select: (values: RuleValues) => VatRegistered): InvoiceRule => ({
  id: 'BR-CO-09',
  text: `Umsatzsteuer-ID des ${owner} beginnt mit dem Ländercode`,
  // A party marked lacksVatId is checked even though it has no vatId; the test then gets an empty
  // text. A party with neither gives no result.
  when: (values) => !!(select(values)?.vatId || select(values)?.lacksVatId),
  met: (values) => hasCountryPrefix(select(values)?.vatId ?? ''),
});

export const REFERENCE_RULES: InvoiceRule[] = [
  {
    id: 'BR-CO-18',
    text: 'Mindestens eine Aufschlüsselung der Umsatzsteuer',
    when: ({ holdsDetails }) => holdsDetails,
    met: ({ invoice }) => invoice.taxes.length > 0,
  },
  {
    id: 'BR-47',
    text: 'Jede Aufschlüsselung nennt die Umsatzsteuerkategorie',
    when: ({ invoice }) => invoice.taxes.length > 0,
    // Only an empty category fails. With no breakdown at all the rule doesn't apply, and BR-CO-18
    // reports that instead.
    met: ({ invoice }) => invoice.taxes.every(({ category }) => category !== ''),
  },
  {
    id: 'BR-48',
    text: 'Jede Aufschlüsselung nennt den Steuersatz (außer bei „nicht steuerbar“)',
    when: ({ invoice }) => invoice.taxes.length > 0,
    // Category O passes without a rate. For the others only an explicit false in hasRate fails.
    met: ({ invoice }) => invoice.taxes.every(({ category, hasRate }) => category === 'O' || hasRate !== false),
  },
  {
    id: 'BR-53',
    text: ({ invoice }) => `Umsatzsteuer auch in der Abrechnungswährung ${invoice.taxCurrency} angegeben`,
    when: ({ invoice }) => !!invoice.taxCurrency,
    // A tax of 0 in the second currency counts as stated, since only undefined fails.
    met: ({ invoice }) => invoice.taxInTaxCurrency !== undefined,
  },
  {
    id: 'BR-56',
    text: 'Der Steuervertreter hat eine Umsatzsteuer-ID',
    when: ({ invoice }) => !!invoice.taxRepresentative,
    met: ({ invoice }) => !!invoice.taxRepresentative?.vatId,
  },
  {
    id: 'BR-57',
    text: 'Land der Lieferanschrift angegeben',
    // Any one of the three parts calls for a country; a delivery party without them doesn't.
    when: ({ invoice: { deliverTo } }) => !!(deliverTo?.city || deliverTo?.postcode || deliverTo?.street),
    met: ({ invoice }) => !!invoice.deliverTo?.country,
  },
  {
    id: 'BR-52',
    text: 'Jedes beigefügte Dokument hat eine Kennung',
    when: ({ invoice }) => invoice.attachments.length > 0,
    met: ({ invoice }) => invoice.attachments.every(({ id }) => id),
  },
  {
    id: 'BR-62',
    text: 'Elektronische Adresse des Verkäufers mit Schema',
    when: ({ invoice }) => !!invoice.seller.electronicAddress,
    met: ({ invoice }) => !!invoice.seller.electronicAddress?.scheme,
  },
  {
    id: 'BR-63',
    text: 'Elektronische Adresse des Käufers mit Schema',
    when: ({ invoice }) => !!invoice.buyer.electronicAddress,
    met: ({ invoice }) => !!invoice.buyer.electronicAddress?.scheme,
  },
  {
    id: 'BR-64',
    text: 'Standardkennungen der Artikel mit Schema',
    when: ({ invoice }) => invoice.lines.some(({ standardId }) => standardId),
    // Lines without a standard id pass, so one line that has one doesn't oblige the others.
    met: ({ invoice }) => invoice.lines.every(({ standardId }) => !standardId || standardId.scheme),
  },
  {
    id: 'BR-CO-03',
    text: 'Steuerzeitpunkt entweder als Datum oder als Code, nicht beides',
    when: ({ invoice }) => !!(invoice.taxPointDate || invoice.taxDateCode),
    // The condition above already ensures that at least one is given, so this fails exactly when
    // both are.
    met: ({ invoice }) => !(invoice.taxPointDate && invoice.taxDateCode),
  },
  {
    id: 'BR-CO-26',
    text: 'Verkäufer erkennbar an Kennung, Registernummer oder Umsatzsteuer-ID',
    // In UBL the creditor number for direct debits stands among the identifiers and counts as one.
    met: ({ invoice: { seller, syntax, payment } }) =>
      seller.ids.length > 0 || !!(seller.legalId || seller.vatId || (syntax === 'UBL' && payment.creditorId)),
  },
  vatIdRule('Verkäufers', ({ invoice }) => invoice.seller),
  vatIdRule('Käufers', ({ invoice }) => invoice.buyer),
  vatIdRule('Steuervertreters', ({ invoice }) => invoice.taxRepresentative),
];
