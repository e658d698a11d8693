/**
 * An e-invoice in a PDF exists twice: as data and as print. People pay what they see, programs what the data say, so both
 * have to name the same number, day, total and account. Only what is certainly missing in print is told: pages write
 * these in many ways, and leave some of them out.
 */

import { groupIban } from '../formats/iban.ts';
import type { Invoice } from './invoice.ts';
import { formatInvoiceDate, formatMoney } from './invoice-format.ts';

const squeeze = (text: string) => text.replace(/\s+/g, '');

const digitsOf = (text: string) => text.replace(/\D/g, '');

/** "1.234,50", "1,234.5" and "1 234.50" alike. Without the blanks, digits from beside it may join: that hides a difference at most. */
function namesAmount(text: string, amount: number): boolean {
  const digits = digitsOf(Math.abs(amount).toFixed(2)).replace(/^0+|0{1,2}$/g, '');
  return text.replace(/[.,'’]/g, '').includes(digits);
}

/** Whole, or at least with its groups of digits: "RE-2026-0391" may be printed as "Nr. 391/2026". */
function namesNumber(text: string, number: string): boolean {
  const plain = (value: string) => value.replace(/[^\p{L}\p{N}]/gu, '').toLowerCase();
  if (plain(text).includes(plain(number))) return true;
  const groups = number.match(/\d+/g) ?? [];
  return (
    groups.length > 0 &&
    groups.every((digits) => new RegExp(`(?<!\\d)0*${digits.replace(/^0+/, '')}(?!\\d)`).test(text))
  );
}

const PRINTED_DATE = /\d{1,2}\.\d{1,2}\.(?:20)?\d\d|20\d\d-\d\d-\d\d|\d{1,2}\/\d{1,2}\/(?:20)?\d\d/;

function namesDate(text: string, date: string): boolean {
  const [year, month, day] = date.split('-').map(Number);
  const [y, m, d] = [`(?:${Math.floor(year / 100)})?${String(year % 100).padStart(2, '0')}`, `0?${month}`, `0?${day}`];
  const ways = [`${d}[./-]${m}[./-]${y}`, `${m}/${d}/${y}`, `${y}[./-]${m}[./-]${d}`];
  const inWords = [`${d}(?:\\.|st|nd|rd|th)?\\p{L}+[.,]*${y}`, `\\p{L}+\\.?${d}(?:st|nd|rd|th)?,?${year}`];
  // In boxes or with blanks between, nothing stands between the digits.
  const [wholeYear, wholeMonth, wholeDay] = date.split('-');
  const plain = [`${wholeDay}${wholeMonth}${wholeYear}`, `${wholeYear}${wholeMonth}${wholeDay}`];
  return new RegExp([...ways, ...inWords, ...plain].join('|'), 'u').test(text);
}

const PRINTED_IBAN = /DE\d{20}|AT\d{18}|IBAN\W?[A-Z]{2}\d{13}/;

/** Pages with an advance may name only what is left to pay. */
const sumsOf = ({ totals }: Invoice) => [totals.gross, totals.due].filter((sum) => sum !== undefined);

/** Whether pages with this text can be those of the invoice: a list of hours or the seller's terms lack one of the two. */
export function namesInvoice(invoice: Invoice, pageText: string): boolean {
  const text = squeeze(pageText);
  const isNumbered = namesNumber(text, invoice.number) || namesNumber(pageText, invoice.number);
  return isNumbered && sumsOf(invoice).some((sum) => namesAmount(text, sum));
}

interface Fact {
  /** As people read it. */
  told: string;
  isNamed: boolean;
  /** Pages needn't name it, but these name another one. */
  isMissing: boolean;
}

function factsOf(invoice: Invoice, pageText: string): Fact[] {
  const { number, issueDate, payment, currency } = invoice;
  const { gross, due } = invoice.totals;
  const text = squeeze(pageText);
  const facts: Fact[] = [];
  const add = (told: string, isNamed: boolean, isExpected = true) =>
    facts.push({ told, isNamed, isMissing: isExpected && !isNamed });
  if (number) add(`Nummer ${number}`, namesNumber(text, number) || namesNumber(pageText, number));
  const day = /^\d{4}-\d\d-\d\d/.exec(issueDate ?? '')?.[0];
  if (day) add(`Rechnungsdatum ${formatInvoiceDate(day)}`, namesDate(text, day), PRINTED_DATE.test(text));
  const sums = sumsOf(invoice);
  if (sums.length > 0) {
    const isNamed = sums.some((sum) => namesAmount(text, sum));
    add(`Gesamtbetrag ${formatMoney(sums[0], currency)}`, isNamed);
    // Who pays by the pages would pay an advance again that they don't deduct.
    if (isNamed && due && due !== gross) add(`Zahlbetrag ${formatMoney(due, currency)}`, namesAmount(text, due));
  }
  const listed = [payment.iban, ...payment.means.map(({ account }) => account)];
  const accounts = listed.flatMap((iban) => (iban ? squeeze(iban).toUpperCase() : []));
  if (accounts.length > 0) {
    const capitals = text.toUpperCase();
    const isNamed = accounts.some((iban) => capitals.includes(iban));
    add(`IBAN ${groupIban(accounts[0])}`, isNamed, PRINTED_IBAN.test(capitals));
  }
  return facts;
}

/** Two of them show that the text can be read and is that of this invoice. */
const ENOUGH_TO_KNOW = 2;

/**
 * What the data say and the pages don't. Nothing when their text isn't readable as this invoice.
 */
export function pageDifferences(invoice: Invoice, pageText: string): string[] {
  const facts = factsOf(invoice, pageText);
  const isSeller = !!invoice.seller.name && squeeze(pageText).includes(squeeze(invoice.seller.name));
  const known = facts.filter(({ isNamed }) => isNamed).length + (isSeller ? 1 : 0);
  if (known < ENOUGH_TO_KNOW) return [];
  return facts.flatMap(({ told, isMissing }) => (isMissing ? told : []));
}
