/** What the screen and the printed page both say about an invoice, beyond its single values. */

import { groupIban } from '../formats/iban.ts';
import type { Invoice, InvoiceAllowance, InvoiceLine, InvoicePeriod, InvoiceTax, InvoiceTerm } from './invoice.ts';
import {
  addressLines,
  adjustmentName,
  exemptionName,
  formatInvoiceDate,
  formatMoney,
  formatPrice,
  formatQuantity,
  formatWrittenNumber,
  untaxedName,
} from './invoice-format.ts';
import { sameCents, sumCents } from './rules/cents.ts';

export type Fact = [label: string, value: string | undefined];

function formatPeriod({ start, end }: InvoicePeriod = {}): string {
  const [from, to] = [start, end].map(formatInvoiceDate);
  if (from && to) return from === to ? from : `${from} – ${to}`;
  return from ? `ab ${from}` : to && `bis ${to}`;
}

/** Nothing when the goods went to the buyer. */
function deliveryPlace({ deliverTo, buyer }: Invoice): string {
  // A branch may be known by its name alone, and a supply abroad by its country.
  const place = addressLines({ ...deliverTo, name: deliverTo?.name ?? '' });
  return place.every((line) => addressLines(buyer).includes(line)) ? '' : place.join(', ');
}

/** When and where the supply was made and which invoice this one changes: the law wants both on the invoice. */
export function supplyFacts(invoice: Invoice): Fact[] {
  const { deliveryDate, period, preceding } = invoice;
  const [day, span] = [formatInvoiceDate(deliveryDate), formatPeriod(period)];
  return [
    ['Leistungsdatum', day],
    ['Leistungszeitraum', span === day ? '' : span],
    ['Lieferadresse', deliveryPlace(invoice)],
    ['Zu Rechnung', preceding.join(', ')],
  ];
}

/** Under which numbers the two know the order, the contract and the buyer. */
export function referenceFacts({ orderReference, contractReference, buyer }: Invoice): Fact[] {
  return [
    ['Bestellnummer', orderReference],
    ['Vertragsnummer', contractReference],
    // Those from a common list, such as a GLN, say nothing to people.
    ['Kundennummer', buyer.ids.find(({ scheme }) => !scheme)?.value],
  ];
}

const reasonOf = ({ reason, reasonCode }: InvoiceAllowance) => reason ?? adjustmentName(reasonCode);

function adjustments(allowances: readonly InvoiceAllowance[], currency: string): string[] {
  return allowances.flatMap((allowance) => {
    const { charge, amount, percent, base } = allowance;
    if (!amount) return [];
    const kind = charge ? 'Zuschlag' : 'Nachlass';
    const share = percent && `${formatQuantity(percent)} %${base ? ` von ${formatMoney(base, currency)}` : ''}`;
    const why = [reasonOf(allowance), share].filter(Boolean).join(', ');
    return `${kind}${why ? ` (${why})` : ''}: ${formatMoney(charge ? amount : -amount, currency)}`;
  });
}

const REGIONS = new Intl.DisplayNames('de', { type: 'region' });

function describeTerm({ label, value, kind }: InvoiceTerm): string {
  if (kind === 'date') return `${label}: ${formatInvoiceDate(value)}`;
  if (kind === 'number') return `${label}: ${formatWrittenNumber(value)}`;
  return `${label}: ${kind === 'country' && /^[A-Z]{2}$/.test(value) ? REGIONS.of(value) : value}`;
}

/** The price before the discount that its net price already has: of one unit, as the price beside it, not of 100 m. */
function listPrice({ grossPrice, priceDiscount, netPrice, unitPrice }: InvoiceLine, currency: string): string[] {
  if (!grossPrice || !priceDiscount) return [];
  const units = netPrice && unitPrice ? Number((netPrice / unitPrice).toPrecision(12)) : 1;
  const [list, discount] = [grossPrice, priceDiscount].map((price) => formatPrice(price / units, currency));
  return [`Listenpreis ${list}, abzüglich ${discount}`];
}

/**
 * Which article a line means, what is noted on it, when its supply was made, and why its amount isn't its quantity times
 * its price.
 */
export function lineRemarks(line: InvoiceLine, currency: string): string[] {
  const { articleNumber, properties = [], more = [], note, allowances, period, hasParts } = line;
  const span = formatPeriod(period);
  const isNamed = [line.name, line.description].some((text) => articleNumber && text?.includes(articleNumber));
  return [
    ...(articleNumber && !isNamed ? [`Artikelnummer: ${articleNumber}`] : []),
    ...properties.map(({ name, value }) => `${name}: ${value}`),
    // One below the other, they would make a long list of a few articles.
    ...(more.length > 0 ? [more.map(describeTerm).join(', ')] : []),
    ...(note ? [note.replace(/\s*\n\s*/g, '\n')] : []),
    ...(span ? [`Leistungszeitraum: ${span}`] : []),
    ...listPrice(line, currency),
    ...adjustments(allowances, currency),
    ...(hasParts ? ['Besteht aus den folgenden Positionen.'] : []),
  ];
}

/** What only the data hold: nobody would look for it there without being told. */
function onlyInData({ attachments, currency, taxCurrency, taxInTaxCurrency }: Invoice): string[] {
  const files = attachments.flatMap(({ id, description, filename }) => {
    const about = [id, description].filter((text) => text && text !== filename).join(', ');
    return filename ? `${filename}${about ? ` (${about})` : ''}` : [];
  });
  const links = attachments.flatMap(({ id, description, link }) =>
    link ? [[id, description].filter(Boolean).join(', '), link].filter(Boolean).join(': ') : [],
  );
  return [
    ...(taxInTaxCurrency !== undefined && taxCurrency && taxCurrency !== currency
      ? [`Umsatzsteuer in ${taxCurrency}: ${formatMoney(taxInTaxCurrency, taxCurrency)}`]
      : []),
    ...(files.length > 0 ? [`Die strukturierten Daten enthalten weitere Anlagen: ${files.join(', ')}`] : []),
    ...(links.length > 0 ? [`Weitere Unterlagen im Internet: ${links.join(', ')}`] : []),
  ];
}

/** Nothing where it only repeats the invoice's number. */
export function paymentReference({ number, payment: { reference } }: Invoice): string {
  return reference && reference !== number ? `Verwendungszweck: ${reference}` : '';
}

/** Who has allowed a direct debit looks for its reference; who pays may choose between the seller's accounts. */
export function accountLines({ payment }: Invoice): string[] {
  const { iban, mandate, creditorId, debitedAccount, means } = payment;
  const debit = [
    mandate && `Mandatsreferenz ${mandate}`,
    creditorId && `Gläubiger-ID ${creditorId}`,
    debitedAccount && `abgebucht von ${groupIban(debitedAccount)}`,
  ];
  const others = new Set(
    means.flatMap(({ account, bic, accountName }) =>
      account && account !== iban
        ? [groupIban(account), bic && `BIC ${bic}`, accountName].filter(Boolean).join(', ')
        : [],
    ),
  );
  // Many state their creditor number on every invoice.
  const isDebit = !!(mandate || debitedAccount || (creditorId && !iban));
  return [
    isDebit ? debit.filter(Boolean).join(', ') : '',
    ...Array.from(others, (one) => `Oder auf IBAN ${one}`),
  ].filter(Boolean);
}

/** Paying the seller instead wouldn't settle the invoice. */
export function payeeLine({ payment: { payee } }: Invoice): string {
  return payee ? `Zahlungsempfänger: ${payee}` : '';
}

/** A seller from abroad may owe the tax through somebody else, whose number then counts. */
export function representativeLine({ taxRepresentative }: Invoice): string {
  const { name, vatId } = taxRepresentative ?? {};
  const who = [name, vatId && `USt-IdNr. ${vatId}`].filter(Boolean).join(', ');
  return who && `Steuerlich vertreten durch ${who}`;
}

/**
 * The notes, why no VAT is charged where no note says it, the reasons for what was taken off or added, and what else is
 * in the data.
 */
export function noticesOf(invoice: Invoice): string[] {
  const { notes, taxes, allowances, currency } = invoice;
  const reasons = taxes.flatMap(({ exemptionReason, exemptionCode }) =>
    exemptionReason ? exemptionReason : exemptionCode ? exemptionName(exemptionCode) : [],
  );
  const missing = reasons.filter((reason) => !notes.some((note) => note.includes(reason)));
  // UBL has no other place for a note's subject than "#ADU#" before it; indented XML has blanks before its lines.
  const texts = notes.map((note) => note.replace(/^#[A-Z]{3}#/, '').replace(/\s*\n\s*/g, '\n'));
  // Those without a reason would only repeat the sums.
  const reasoned = allowances.filter((allowance) => reasonOf(allowance) || allowance.percent);
  return [...texts, ...new Set(missing), ...adjustments(reasoned, currency), ...onlyInData(invoice)];
}

/** The law wants a final invoice to list what was paid before, with its VAT. */
function advancePayments({ payment: { advances = [] }, currency }: Invoice): string[] {
  return advances.map(({ date, amount, tax, invoiceNumber }) => {
    const day = date ? ` vom ${formatInvoiceDate(date)}` : '';
    const share = tax ? `, darin Umsatzsteuer ${formatMoney(tax, currency)}` : '';
    const number = invoiceNumber ? `, Rechnung ${invoiceNumber}` : '';
    return `Anzahlung${day}: ${formatMoney(amount, currency)}${share}${number}`;
  });
}

/** For the end of the page: what few people ask for, but what nobody would see otherwise. */
export function otherTerms(invoice: Invoice): string[] {
  const { more = [], taxes, totals, currency } = invoice;
  const sum = taxes.length > 1 && totals.tax ? [`Umsatzsteuer insgesamt: ${formatMoney(totals.tax, currency)}`] : [];
  const adjustments = (invoice.payment.adjustments ?? []).map(
    ({ reason, amount }) => `${reason ?? 'Anpassung'}: ${formatMoney(amount, currency)}`,
  );
  return [...sum, ...advancePayments(invoice), ...adjustments, ...more.map(describeTerm)];
}

/** "0 %" alone would hide that for one part of the invoice the buyer owes the tax, and for the other nobody. */
function rateName({ rate, category }: InvoiceTax, taxes: readonly InvoiceTax[]): string {
  const isShared = taxes.some((other) => other.rate === rate && other.category !== category);
  const name = isShared && untaxedName(category);
  return `${formatQuantity(rate)} %${name ? ` (${name})` : ''}`;
}

/** Where rates differ, each has a basis, which the law wants on the invoice. */
export function taxBases({ taxes, currency }: Invoice): string[] {
  if (taxes.length < 2) return [];
  return taxes.map(
    (tax) => `Grundlage der Umsatzsteuer zu ${rateName(tax, taxes)}: ${formatMoney(tax.basis, currency)}`,
  );
}

function withinDays(days: number): string {
  return days === 1 ? 'eines Tages' : `von ${days} Tagen`;
}

function termsInFigures({ payment: { discounts = [], instalments = [] }, currency }: Invoice): string[] {
  return [
    ...discounts.flatMap(({ percent, amount, days, until, basis }) => {
      const share = [percent && `${formatQuantity(percent)} %`, amount && formatMoney(amount, currency)];
      const what = share.filter(Boolean).join(' oder ');
      const part = basis ? ` auf ${formatMoney(basis, currency)}` : '';
      const time = days ? `innerhalb ${withinDays(days)}` : until && `bis ${formatInvoiceDate(until)}`;
      return what ? `${what} Skonto${part}${time ? ` bei Zahlung ${time}` : ''}` : [];
    }),
    ...instalments.map(({ date, amount }) =>
      [amount ? formatMoney(amount, currency) : 'Teilbetrag', date && `fällig am ${formatInvoiceDate(date)}`]
        .filter(Boolean)
        .join(' '),
    ),
  ];
}

const CASH_DISCOUNT = /^#SKONTO#TAGE=(\d+)#PROZENT=(\d+(?:\.\d+)?)#(?:BASISBETRAG=(-?\d+(?:\.\d+)?)#)?$/;

/** Cash discounts are written for machines: "#SKONTO#TAGE=14#PROZENT=2.00#". */
export function termLines(invoice: Invoice): string[] {
  const {
    payment: { terms = '' },
    currency,
  } = invoice;
  const lines = terms.split('\n').map((line) => line.trim());
  const worded = lines.filter(Boolean).map((line) => {
    const [, days, percent, basis] = CASH_DISCOUNT.exec(line) ?? [];
    if (!days) return line;
    const amount = basis ? ` auf ${formatMoney(Number(basis), currency)}` : '';
    return `${formatQuantity(Number(percent))} % Skonto${amount} bei Zahlung innerhalb ${withinDays(Number(days))}`;
  });
  return [...worded, ...termsInFigures(invoice)];
}

interface TotalRow {
  label: string;
  /** Of a tax: the amount it is reckoned from. */
  basis?: number;
  amount: number;
  strong?: boolean;
}

const negative = (amount: number | undefined) => (amount ? -amount : undefined);

/** From the sum of the lines to what is to be paid. */
export function totalRows({ totals, taxes }: Invoice): TotalRow[] {
  const { lines, taxBasis, gross, prepaid, rounding, thirdParty, due } = totals;
  // Some list here what was prepaid, which has a row of its own.
  const addsUp = sameCents(due, sumCents([gross, negative(prepaid), rounding, thirdParty]));
  const rows: (Omit<TotalRow, 'amount'> & { amount?: number })[] = [
    { label: 'Summe Positionen', amount: lines === taxBasis ? undefined : lines },
    { label: 'Nachlässe', amount: negative(totals.allowances) },
    { label: 'Zuschläge', amount: totals.charges },
    { label: 'Nettobetrag', amount: taxBasis },
    ...taxes.map((tax) => {
      const { rate, hasRate, basis, amount } = tax;
      const isUnknown = hasRate === false && rate === 0 && amount !== 0;
      return { label: isUnknown ? 'Umsatzsteuer' : `Umsatzsteuer ${rateName(tax, taxes)}`, basis, amount };
    }),
    { label: 'Umsatzsteuer', amount: taxes.length > 0 ? undefined : totals.tax },
    { label: 'Gesamtbetrag', amount: gross, strong: true },
    // Insurers put there, below 0, what is still open from before.
    { label: (prepaid ?? 0) < 0 ? 'Weitere Forderung' : 'Bereits gezahlt', amount: negative(prepaid) },
    { label: 'Rundung', amount: rounding || undefined },
    { label: 'Zahlungen an Dritte', amount: addsUp && thirdParty ? thirdParty : undefined },
    { label: 'Zu zahlen', amount: due === gross ? undefined : due, strong: true },
  ];
  return rows.filter((row): row is TotalRow => row.amount !== undefined);
}
