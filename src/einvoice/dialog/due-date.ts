/** When an invoice is due by the words of its payment terms, and those words with another day in them. */

import { formatMediumDate, localIsoDate } from '../../ui/formats.ts';

const DAYS_TO_PAY = 14;

/** "nach Erhalt der Rechnung" */
const FROM_RECEIPT = String.raw`(?: +(?:nach|ab|bei) +(?:Rechnungs|Erhalt|Eingang|Zugang)\p{L}*(?: +(?:der|dieser) +Rechnung)?)?`;
/** "innerhalb von 14 Tagen", "sofort" and "bis zum 20.1.2027", but not the day of a contract. */
const NAMED_DAY = new RegExp(
  [
    String.raw`(?:(?:innerhalb|binnen|in) +)?(?:von +)?(\d+) *Tagen?\b${FROM_RECEIPT}`,
    String.raw`(?:bis +(?:zum +)?|(?<=(?:fällig|zahlbar) )am +)(\d{1,2})\.(\d{1,2})\.((?:20)?\d\d)(?!\d)`,
    String.raw`\bsofort\b${FROM_RECEIPT}`,
  ].join('|'),
  'giu',
);

const PAYING = /zahl|fällig|überweis|begleich|netto|skonto|abzug/i;

/** "Garantie bis zum 31.12.2031" and "Bitte sofort melden" say nothing of the money. */
function isOfPayment(terms: string, words: string, at: number): boolean {
  const before = terms
    .slice(0, at)
    .split(/[.,;\n]/)
    .at(-1);
  const [after] = terms.slice(at + words.length).split(/[.,;\n]/);
  return /\d *Tag/i.test(words) || PAYING.test(`${before} ${after}`);
}

/** The same time on a later day: the night in which the clocks change has an hour more or less. */
function daysAfter(date: Date, days: number): Date {
  const later = new Date(date);
  later.setDate(later.getDate() + days);
  return later;
}

/** `parts` are those of the pattern. */
function meantDay(issued: Date, [, days, day, month, year]: readonly (string | undefined)[]): Date {
  return day
    ? new Date(2000 + (Number(year) % 100), Number(month) - 1, Number(day), 12)
    : daysAfter(issued, Number(days ?? 0));
}

/** The day on which the whole amount is due; undefined when the terms don't say. */
function dueByTerms(issued: Date, terms = ''): Date | undefined {
  const named = [...terms.matchAll(NAMED_DAY)].filter(({ 0: words, index }) => isOfPayment(terms, words, index));
  const days = named.map((parts) => meantDay(issued, parts));
  // A single day for a discount doesn't tell when the rest is due.
  if (days.length === 0 || (days.length === 1 && /skonto/i.test(terms))) return undefined;
  const latest = new Date(Math.max(...days.map(Number)));
  // So many days that no calendar has the last one.
  return Number.isNaN(latest.getTime()) ? undefined : latest;
}

/** Terms kept from an older invoice may name a day that has passed. */
export function proposeDueDate(issued: Date, terms?: string): string {
  const due = dueByTerms(issued, terms);
  return localIsoDate(due && localIsoDate(due) >= localIsoDate(issued) ? due : daysAfter(issued, DAYS_TO_PAY));
}

export interface DueForm {
  issueDate: string;
  dueDate: string;
  payment: { terms?: string };
}

/** The day that the terms lead to, when it isn't the one that stands in the form: both would be on the invoice. */
export function dueDateByTerms({ issueDate, dueDate, payment }: DueForm): Date | undefined {
  const issued = new Date(`${issueDate}T12:00`);
  if (!dueDate || Number.isNaN(issued.getTime())) return undefined;
  const due = dueByTerms(issued, payment.terms);
  return due && localIsoDate(due) !== dueDate ? due : undefined;
}

/** What the invoice says: with a due date of its own, the terms would name a second one. */
export function termsOnInvoice(form: DueForm): string | undefined {
  const due = dueDateByTerms(form);
  if (!due) return form.payment.terms;
  const terms = form.payment.terms!.trim();
  const issued = new Date(`${form.issueDate}T12:00`);
  const date = formatMediumDate(new Date(`${form.dueDate}T12:00`));
  return terms.replace(NAMED_DAY, (words: string, ...rest: (string | number)[]) => {
    const parts = [words, ...rest.slice(0, 4)] as (string | undefined)[];
    const at = rest[4] as number;
    if (!isOfPayment(terms, words, at) || meantDay(issued, parts).getTime() !== due.getTime()) return words;
    return `${at === 0 ? 'Bis' : 'bis'} zum ${date}`;
  });
}
