/** What German authorities demand beyond the European norm. */

import { ibanCheckDigitsOk } from '../../formats/iban.ts';
import type { Invoice } from '../invoice.ts';
import { CARD_MEANS, DEBIT_MEANS, XRECHNUNG_TYPE_CODES } from './code-lists.ts';
import type { InvoiceRule, RuleValues } from './rule-values.ts';
import { isTransfer, usesMeans } from './rules-payment.ts';

/**
 * Both are tests for a single payment entry, so they can be handed straight to some() or combined
 * with other conditions.
 */
const isCard = usesMeans(CARD_MEANS);
const isDebit = usesMeans(DEBIT_MEANS);

/**
 * Has to fit the whole line: whole days, a percentage with a point and exactly two decimals,
 * perhaps a base amount, and a # at the end. "#SKONTO#TAGE=14#PROZENT=2.00#" fits; "PROZENT=2#"
 * and "PROZENT=2,00#" don't.
 */
const CASH_DISCOUNT = /^#SKONTO#TAGE=\d+#PROZENT=\d+\.\d{2}#(BASISBETRAG=-?\d+\.\d{2}#)?$/;
/**
 * Takes any 3.x with a single digit after the point, and further parts only after another #.
 */
const CURRENT_PROFILE = /^urn:cen\.eu:en16931:2017#compliant#urn:xeinkauf\.de:kosit:xrechnung_3\.\d(#.+)?$/;

/** Lines of the payment terms that are meant for machines. */
function markedTerms({ payment }: Pick<Invoice, 'payment'>): string[] {
  // Trimming lets indented lines and Windows line ends through, which the strict pattern would
  // refuse.
  const lines = (payment.terms ?? '').split('\n').map((line) => line.trim());
  return lines.filter((line) => line.startsWith('#'));
}

/**
 * Also true when there are no marked lines. A line that starts with # for some other purpose makes
 * it false.
 */
export function hasReadableDiscounts(invoice: Pick<Invoice, 'payment'>): boolean {
  return markedTerms(invoice).every((line) => CASH_DISCOUNT.test(line));
}

/**
 * A rough test of the shape, not of whether the address exists.
 */
function looksLikeEmail(text: string): boolean {
  // More than one @ leaves something in "more" and is refused.
  const [local, domain, ...more] = text.split('@');
  if (!local || !domain || more.length > 0 || /\s/.test(text)) return false;
  // The domain needs a dot that is neither its first nor its last character: "b.de" is cut to ".d"
  // and passes, ".de" is cut to "d" and fails.
  return !local.startsWith('.') && domain.slice(1, -1).includes('.') && !domain.endsWith('.');
}

/**
 * One of the three is enough to make city and postcode mandatory in BR-DE-10 and BR-DE-11. A
 * delivery address with none of them, say just a name, doesn't trigger those rules.
 */
const hasDeliveryAddress = ({ invoice: { deliverTo } }: RuleValues) =>
  !!(deliverTo?.city || deliverTo?.postcode || deliverTo?.country);

/**
 * Leaves out attachments without a name, so that two of them don't pass for duplicates in
 * BR-DE-22.
 */
const fileNames = ({ attachments }: Invoice) => attachments.flatMap(({ filename }) => filename || []);

export const XRECHNUNG_RULES: InvoiceRule[] = [
  { id: 'BR-DE-1', text: 'Zahlungsanweisung angegeben', met: ({ paymentEntries }) => paymentEntries.length > 0 },
  {
    id: 'BR-DE-2',
    text: 'Kontakt beim Verkäufer angegeben',
    // Any one of the three will do; BR-DE-5 to BR-DE-7 then ask for each by itself. A seller with
    // nothing but an e-mail address meets this rule and fails two of those.
    met: ({ invoice: { seller } }) => !!(seller.contactName || seller.email || seller.phone),
  },
  { id: 'BR-DE-3', text: 'Ort des Verkäufers angegeben', met: ({ invoice }) => !!invoice.seller.city },
  { id: 'BR-DE-4', text: 'Postleitzahl des Verkäufers angegeben', met: ({ invoice }) => !!invoice.seller.postcode },
  {
    id: 'BR-DE-5',
    text: 'Ansprechpartner beim Verkäufer angegeben',
    met: ({ invoice }) => !!invoice.seller.contactName,
  },
  { id: 'BR-DE-6', text: 'Telefonnummer beim Verkäufer angegeben', met: ({ invoice }) => !!invoice.seller.phone },
  { id: 'BR-DE-7', text: 'E-Mail-Adresse beim Verkäufer angegeben', met: ({ invoice }) => !!invoice.seller.email },
  { id: 'BR-DE-8', text: 'Ort des Käufers angegeben', met: ({ invoice }) => !!invoice.buyer.city },
  { id: 'BR-DE-9', text: 'Postleitzahl des Käufers angegeben', met: ({ invoice }) => !!invoice.buyer.postcode },
  {
    id: 'BR-DE-10',
    text: 'Ort der Lieferanschrift angegeben',
    when: hasDeliveryAddress,
    met: ({ invoice }) => !!invoice.deliverTo?.city,
  },
  {
    id: 'BR-DE-11',
    text: 'Postleitzahl der Lieferanschrift angegeben',
    when: hasDeliveryAddress,
    met: ({ invoice }) => !!invoice.deliverTo?.postcode,
  },
  {
    id: 'BR-DE-14',
    text: 'Jede Aufschlüsselung nennt den Steuersatz',
    when: ({ invoice }) => invoice.taxes.length > 0,
    // Only an explicit false fails. Where hasRate is left out, as in the rows that buildInvoice
    // makes, the rate counts as given.
    met: ({ invoice }) => invoice.taxes.every(({ hasRate }) => hasRate !== false),
  },
  {
    id: 'BR-DE-15',
    text: 'Leitweg-ID oder Käuferreferenz angegeben',
    met: ({ invoice }) => !!invoice.buyerReference,
  },
  {
    id: 'BR-DE-16',
    text: 'Umsatzsteuer-ID, Steuernummer oder Steuervertreter des Verkäufers angegeben',
    // Invoices that use only other categories, such as O, need no tax number here.
    when: ({ categories }) => categories.some((category) => 'S Z E AE K G L M'.split(' ').includes(category)),
    met: ({ sellerTaxKnown }) => sellerTaxKnown,
  },
  {
    id: 'BR-DE-17',
    text: ({ invoice }) => `Art der Rechnung ${invoice.typeCode} ist für die XRechnung vorgesehen`,
    when: ({ invoice }) => !!invoice.typeCode,
    met: ({ invoice }) => XRECHNUNG_TYPE_CODES.has(invoice.typeCode),
    level: 'warning',
  },
  {
    id: 'BR-DE-18',
    text: 'Skontoangaben im vorgeschriebenen Format (#SKONTO#TAGE=…#PROZENT=…#)',
    // hasReadableDiscounts would be true without marked lines anyway; the condition keeps the rule
    // to invoices that have some.
    when: ({ invoice }) => markedTerms(invoice).length > 0,
    met: ({ invoice }) => hasReadableDiscounts(invoice),
  },
  {
    id: 'BR-DE-20',
    text: 'IBAN des belasteten Kontos mit gültiger Prüfziffer',
    when: ({ invoice }) => !!invoice.payment.debitedAccount,
    met: ({ invoice }) => ibanCheckDigitsOk(invoice.payment.debitedAccount ?? ''),
    level: 'warning',
  },
  {
    id: 'BR-DE-21',
    text: 'Kennung der Spezifikation ist die der XRechnung 3',
    // A missing profile is tested as an empty text and fails.
    met: ({ invoice }) => CURRENT_PROFILE.test(invoice.profile ?? ''),
    level: 'warning',
  },
  {
    id: 'BR-DE-22',
    text: 'Dateinamen beigefügter Dokumente sind eindeutig',
    when: ({ invoice }) => fileNames(invoice).length > 0,
    // Compares letter by letter, so "a.pdf" and "A.pdf" count as two names.
    met: ({ invoice }) => new Set(fileNames(invoice)).size === fileNames(invoice).length,
  },
  {
    id: 'BR-DE-23',
    text: 'Überweisung mit Konto und ohne Karten- oder Lastschriftangaben',
    when: ({ paymentEntries }) => paymentEntries.some(isTransfer),
    // The first condition covers every entry, whatever its means: card or debit details in another
    // entry break the rule too. The second covers just the transfers.
    met: ({ paymentEntries }) =>
      paymentEntries.every((entry) => !entry.cardPan && !entry.debitedAccount) &&
      paymentEntries.filter(isTransfer).every(({ account, mandate }) => account && !mandate),
  },
  {
    id: 'BR-DE-24',
    text: 'Kartenzahlung mit Kartennummer und ohne Konten',
    when: ({ paymentEntries }) => paymentEntries.some(isCard),
    // The card number may stand in the payment itself or in any entry. Accounts are forbidden in
    // the card entries only, so a transfer offered beside the card may keep its own.
    met: ({ invoice, paymentEntries }) =>
      (!!invoice.payment.cardPan || paymentEntries.some(({ cardPan }) => cardPan)) &&
      !paymentEntries.some((entry) => isCard(entry) && (entry.account || entry.debitedAccount)),
  },
  {
    id: 'BR-DE-25',
    text: 'Lastschrift mit Mandatsreferenz, Gläubiger-ID und belastetem Konto, ohne Empfängerkonto und Karte',
    when: ({ paymentEntries }) => paymentEntries.some(isDebit),
    // Mandate and debited account may stand in the payment or in any entry, the creditor ID only
    // in the payment. As with cards, the last condition spares entries of other means.
    met: ({ invoice: { payment }, paymentEntries }) =>
      !!(payment.mandate || paymentEntries.some(({ mandate }) => mandate)) &&
      !!payment.creditorId &&
      !!(payment.debitedAccount || paymentEntries.some(({ debitedAccount }) => debitedAccount)) &&
      !paymentEntries.some((entry) => isDebit(entry) && (entry.account || entry.cardPan)),
  },
  {
    id: 'BR-DE-26',
    text: 'Korrekturrechnung nennt die korrigierte Rechnung',
    when: ({ invoice }) => invoice.typeCode === '384',
    met: ({ invoice }) => invoice.preceding.length > 0,
    level: 'warning',
  },
  {
    id: 'BR-DE-27',
    text: 'Telefonnummer des Verkäufers hat mindestens drei Ziffern',
    when: ({ invoice }) => !!invoice.seller.phone,
    // Counts digits and ignores everything else: "+49 (0)" has three and passes. Without any
    // digit, match gives null, hence the 0.
    met: ({ invoice }) => (invoice.seller.phone?.match(/\d/g)?.length ?? 0) >= 3,
    level: 'warning',
  },
  {
    id: 'BR-DE-28',
    text: 'E-Mail-Adresse des Verkäufers ist gültig',
    when: ({ invoice }) => !!invoice.seller.email,
    met: ({ invoice }) => looksLikeEmail(invoice.seller.email ?? ''),
    level: 'warning',
  },
];
