/** What the invoice dialog holds, as it is typed; what it starts with, and what it remembers for the next invoice. */

import { parseGermanNumber } from '../../formats/german-number.ts';
import { onStoredElsewhere, readStoredJson, writeStoredJson } from '../../formats/stored-json.ts';
import { localIsoDate } from '../../ui/formats.ts';
import type { DraftParty, DraftPayment, InvoiceDraft } from '../writing/invoice-draft.ts';
import { VAT_EXEMPTIONS, type VatCategory } from '../writing/invoice-tables.ts';
import { proposeDueDate, termsOnInvoice } from './due-date.ts';
import { CREDIT_NOTE, CREDIT_TERMS, fitsCreditNote, type Settlement, saysPaid, settlementOf } from './settled-terms.ts';

export type InvoiceFormat = 'zugferd' | 'xrechnung-cii' | 'xrechnung-ubl';

export const FORMATS: { value: InvoiceFormat; label: string }[] = [
  { value: 'zugferd', label: 'ZUGFeRD-PDF' },
  { value: 'xrechnung-cii', label: 'XRechnung (CII)' },
  { value: 'xrechnung-ubl', label: 'XRechnung (UBL)' },
];

export const VAT_TREATMENTS: { value: VatCategory; label: string }[] = [
  { value: 'S', label: 'Mit Umsatzsteuer' },
  { value: 'E', label: 'Kleinunternehmer' },
  { value: 'AE', label: 'Reverse Charge' },
];

export interface FormLine {
  /** Tells rows apart while they come and go. */
  key: number;
  name: string;
  quantity: string;
  unit: string;
  unitPrice: string;
  vatRate: number;
}

export interface InvoiceForm extends Required<Omit<InvoiceDraft, 'lines' | 'notes' | 'currency' | 'isPaid'>> {
  lines: FormLine[];
  note: string;
  format: InvoiceFormat;
  /** What the program put into `number` and `dueDate`. */
  proposedNumber: string;
  proposedDueDate: string;
  /** The terms of invoices, while the form holds a credit note with its own. */
  invoiceTerms?: string;
}

const USUAL_TERMS = 'Zahlbar innerhalb von 14 Tagen ohne Abzug.';

const STORAGE_KEY = 'parvela.invoice';
const USED_NUMBERS_KEY = 'parvela.invoice.numbers';
/** The oldest are forgotten. */
const MOST_NUMBERS = 2000;

let madeLines = 0;

export function newInvoiceLine(): FormLine {
  return { key: madeLines++, name: '', quantity: '1', unit: 'H87', unitPrice: '', vatRate: 19 };
}

/** The number that counts up, and what stands around it. */
function countIn(number = '') {
  const [, before, digits, after] = /^(.*?)(\d+)(\D*)$/s.exec(number) ?? [];
  return digits ? { before, digits, after, count: BigInt(digits) } : undefined;
}

/** "RE-2024-0042" gives "RE-2024-0043"; the year counts only for a first number. */
export function nextInvoiceNumber(last: string | undefined, year: number): string {
  const parts = countIn(last);
  if (!parts) return `RE-${year}-0001`;
  return parts.before + String(parts.count + 1n).padStart(parts.digits.length, '0') + parts.after;
}

const lastNumber = () => textsOf(readStoredJson(STORAGE_KEY))?.lastNumber;

function usedNumbers(): string[] {
  const stored = readStoredJson(USED_NUMBERS_KEY);
  const numbers: string[] = Array.isArray(stored) ? stored.filter((number) => typeof number === 'string') : [];
  const last = lastNumber();
  return last === undefined ? numbers : [...numbers, last];
}

/** Whoever makes an older invoice anew would count on from its number, over those that came after it. */
function nextFreeNumber(last: string | undefined, year: number): string {
  const used = new Set(usedNumbers());
  let number = nextInvoiceNumber(last, year);
  while (used.has(number)) number = nextInvoiceNumber(number, year);
  return number;
}

/** With the terms of an invoice, a credit note would ask its customer to pay once more. */
function withTermsOfType(form: InvoiceForm, typeBefore: string): InvoiceForm {
  const isCredit = form.typeCode === CREDIT_NOTE;
  if (isCredit === (typeBefore === CREDIT_NOTE)) return form;
  const { terms = '' } = form.payment;
  const isFitting = isCredit ? fitsCreditNote(terms) : terms !== CREDIT_TERMS;
  const next = { ...form, invoiceTerms: isCredit && !isFitting ? terms : undefined };
  if (isFitting) return next;
  return { ...next, payment: { ...form.payment, terms: isCredit ? CREDIT_TERMS : form.invoiceTerms } };
}

/** The day on which the invoice is due goes along with its date and its terms, until somebody sets it. */
export function withChanges(form: InvoiceForm, changes: Partial<InvoiceForm>): InvoiceForm {
  const next = withTermsOfType({ ...form, ...changes }, form.typeCode);
  const issued = new Date(`${next.issueDate}T12:00`);
  if (next.dueDate !== form.proposedDueDate || Number.isNaN(issued.getTime())) return next;
  const dueDate = proposeDueDate(issued, next.payment.terms);
  return { ...next, dueDate, proposedDueDate: dueDate };
}

/** The texts of a stored record; undefined when it is none. */
function textsOf(stored: unknown): Record<string, string> | undefined {
  if (!stored || typeof stored !== 'object') return undefined;
  return Object.fromEntries(Object.entries(stored).filter(([, value]) => typeof value === 'string'));
}

/** "Bar bezahlt" was true of one invoice: on the next, it would give the money away. */
function usualPayment(stored: unknown): DraftPayment | undefined {
  const payment: DraftPayment | undefined = textsOf(stored);
  return payment && saysPaid(payment.terms) ? { ...payment, terms: USUAL_TERMS } : payment;
}

export function startInvoiceForm(now = new Date()): InvoiceForm {
  const stored = Object(readStoredJson(STORAGE_KEY));
  const seller: DraftParty | undefined = textsOf(stored.seller);
  const payment = usualPayment(stored.payment) ?? { terms: USUAL_TERMS };
  const number = nextFreeNumber(lastNumber(), now.getFullYear());
  const dueDate = proposeDueDate(now, payment.terms);
  return {
    typeCode: '380',
    number,
    proposedNumber: number,
    issueDate: localIsoDate(now),
    deliveryDate: localIsoDate(now),
    dueDate,
    proposedDueDate: dueDate,
    orderReference: '',
    buyerReference: '',
    note: '',
    seller: { country: 'DE', ...seller },
    buyer: { country: 'DE' },
    lines: [newInvoiceLine()],
    payment: { meansCode: '58', ...payment },
    vatCategory: VAT_TREATMENTS.find(({ value }) => value === stored.vatCategory)?.value ?? 'S',
    format: FORMATS.find(({ value }) => value === stored.format)?.value ?? 'zugferd',
  };
}

/** Two windows start with the same number. Once one of them has used it, the other goes on to the next, unless it was typed. */
export function withFreeNumber(form: InvoiceForm): InvoiceForm {
  const last = lastNumber();
  const [used, own] = [countIn(last), countIn(form.number)];
  const isPassed = used && own && used.before === own.before && used.count >= own.count;
  const isTaken = isPassed || usedNumbers().includes(form.number);
  if (!isTaken || form.number !== form.proposedNumber) return form;
  const number = nextFreeNumber(last, new Date().getFullYear());
  return { ...form, number, proposedNumber: number };
}

/** Tells when another window has made an invoice. The result ends that. */
export const onInvoiceElsewhere = (follow: () => void) => onStoredElsewhere(STORAGE_KEY, follow);

/** What an earlier page held of an invoice. Its lines get keys of this page. */
export function goOnWithInvoice(kept: InvoiceForm): InvoiceForm {
  return withFreeNumber({ ...kept, lines: kept.lines.map((line) => ({ ...line, key: madeLines++ })) });
}

export function saveInvoiceDefaults(form: InvoiceForm): void {
  const { seller, vatCategory, number, format, invoiceTerms } = form;
  const isPaid = saysPaid(form.payment.terms);
  const before = isPaid ? usualPayment(Object(readStoredJson(STORAGE_KEY)).payment) : undefined;
  const terms = isPaid ? (before?.terms ?? USUAL_TERMS) : form.payment.terms;
  const payment = { ...form.payment, terms: invoiceTerms ?? terms };
  // First, as other windows look at both when the record below changes.
  writeStoredJson(USED_NUMBERS_KEY, [...new Set([...usedNumbers(), number])].slice(-MOST_NUMBERS));
  writeStoredJson(STORAGE_KEY, { seller, payment, vatCategory, lastNumber: number, format });
}

/** Codes for how the money goes: "not defined", or by direct debit. */
const MEANS: Record<Settlement, string> = { paid: '1', credited: '1', collected: '49' };

/** Where nobody is to transfer money to the seller, the invoice names neither the account nor, once paid, a due date. */
function paymentDraft(
  form: Pick<InvoiceForm, 'typeCode' | 'issueDate' | 'dueDate' | 'payment'>,
): Pick<InvoiceDraft, 'payment' | 'dueDate' | 'isPaid'> {
  const settlement = settlementOf(form);
  const terms = termsOnInvoice(form);
  if (!settlement) return { payment: { ...form.payment, terms }, dueDate: form.dueDate };
  const isSilent = settlement === 'credited' && !terms?.trim();
  return {
    payment: { terms: isSilent ? CREDIT_TERMS : terms, meansCode: MEANS[settlement] },
    dueDate: settlement === 'collected' ? form.dueDate : undefined,
    isPaid: settlement === 'paid',
  };
}

export function draftOf({
  lines,
  note,
  format: _format,
  proposedNumber: _number,
  proposedDueDate: _dueDate,
  invoiceTerms: _terms,
  ...form
}: InvoiceForm): InvoiceDraft {
  return {
    ...form,
    ...paymentDraft(form),
    currency: 'EUR',
    lines: lines.map((line) => ({
      ...line,
      quantity: parseGermanNumber(line.quantity),
      unitPrice: parseGermanNumber(line.unitPrice),
    })),
    notes: [note, VAT_EXEMPTIONS[form.vatCategory]?.text ?? ''],
  };
}
