/*
 * Checks what the invoice form fills in by itself: the next number, the due date, and the terms
 * with what they mean for the payment. The tests pass plain form objects through the functions
 * behind the dialog and render nothing. Where one invoice affects the next, a Map takes the place
 * of localStorage, so that saving and starting share the same records.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { localIsoDate } from '../../ui/formats.ts';
import { roundCents } from '../rules/cents.ts';
import { dueDateByTerms } from './due-date.ts';
import {
  draftOf,
  goOnWithInvoice,
  nextInvoiceNumber,
  saveInvoiceDefaults,
  startInvoiceForm,
  withChanges,
} from './invoice-form.ts';
import { settlementOf } from './settled-terms.ts';

// The stubbed storage and time zone are global and would otherwise reach into the tests that
// follow.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.unstubAllEnvs();
});

// The last group of digits counts, so the year before it stays. Leading zeros are kept, "99" grows
// by a digit, and the number of twenty digits is beyond what a double holds exactly. The year 2025
// is used only when there are no digits.
test.each([
  ['RE-2024-0042', 'RE-2024-0043'],
  ['A-99', 'A-100'],
  ['17/B', '18/B'],
  ['20250000000000000009', '20250000000000000010'],
  ['ohne', 'RE-2025-0001'],
  [undefined, 'RE-2025-0001'],
])('after %s comes %s', (last, next) => {
  expect(nextInvoiceNumber(last, 2025)).toBe(next);
});

test('after an older invoice was made anew, the next has a number that none had', () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  const make = (number: string) => saveInvoiceDefaults({ ...startInvoiceForm(), number });
  for (const number of ['RE-2026-0041', 'RE-2026-0042', 'RE-2026-0043']) make(number);
  // This form proposes 0044, which the next line uses up.
  const waiting = startInvoiceForm();
  make('RE-2026-0044');
  make('RE-2026-0041');
  // The last number made is 0041 again; counting on from it passes 0042, 0043 and 0044, which are
  // all used.
  expect(startInvoiceForm().number).toBe('RE-2026-0045');
  expect(goOnWithInvoice(waiting).number).toBe('RE-2026-0045');
  // A slip in a number doesn't count on.
  make('RE-2026-9999');
  // Counting goes on from the last number made, not from the highest one.
  make('RE-2026-0045');
  expect(startInvoiceForm().number).toBe('RE-2026-0046');
});

test('halves of a cent go up, however they are stored', () => {
  // 1.005 * 100 gives 100.49999999999999, so plain rounding would end at 1.00. The last amount is
  // 81,643,093.195, where doubles lie further apart.
  const halves = [1.005, 2.675, 10.075, (42.5 * 19) / 100, (429_700_490.5 * 19) / 100];
  expect(halves.map(roundCents)).toEqual([1.01, 2.68, 10.08, 8.08, 81_643_093.2]);
});

// Each row has the terms, the day they lead to if it isn't 24 March, and the terms as printed.
// Fourteen days from 10 March are 24 March, so the first row stays as it is. With a discount, the
// later day counts, and only its words are replaced.
test.each([
  ['Zahlbar innerhalb von 14 Tagen ohne Abzug.', undefined, 'Zahlbar innerhalb von 14 Tagen ohne Abzug.'],
  ['Zahlbar innerhalb von 30 Tagen nach Rechnungserhalt.', '2027-04-09', 'Zahlbar bis zum 24.03.2027.'],
  ['7 Tage 2 % Skonto, 30 Tage netto', '2027-04-09', '7 Tage 2 % Skonto, bis zum 24.03.2027 netto'],
  ['30 Tage netto', '2027-04-09', 'Bis zum 24.03.2027 netto'],
  ['Innerhalb von 8 Tagen 2 % Skonto', undefined, 'Innerhalb von 8 Tagen 2 % Skonto'],
  ['Sofort zahlbar', '2027-03-10', 'Bis zum 24.03.2027 zahlbar'],
  ['Zahlbar bis 20.3.27', '2027-03-20', 'Zahlbar bis zum 24.03.2027'],
  ['Laut Vertrag vom 01.12.2026', undefined, 'Laut Vertrag vom 01.12.2026'],
  ['30 Tage netto. Garantie bis 31.12.2031', '2027-04-09', 'Bis zum 24.03.2027 netto. Garantie bis 31.12.2031'],
  ['Schäden bitte sofort melden', undefined, 'Schäden bitte sofort melden'],
])(
  'with the terms "%s", the invoice names one day on which it is due, and the form tells of the other',
  (terms, told, printed) => {
    // Set directly, not through withChanges, which could move the due date along with the terms.
    const form = { ...startInvoiceForm(), issueDate: '2027-03-10', dueDate: '2027-03-24', payment: { terms } };
    const due = dueDateByTerms(form);
    expect([due && localIsoDate(due), draftOf(form).payment.terms]).toEqual([told, printed]);
  },
);

test('a credit note asks for no payment, and the next invoice has its terms again', () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  const invoice = withChanges(startInvoiceForm(), { payment: { terms: '30 Tage netto', iban: 'DE1' } });
  // Puts the credit note's own terms in and sets "30 Tage netto" aside in `invoiceTerms`.
  const credit = withChanges(invoice, { typeCode: '381' });
  expect(draftOf(credit).payment).toEqual({
    terms: 'Dieser Betrag wird gutgeschrieben. Bitte nichts überweisen.',
    meansCode: '1',
  });
  expect(draftOf(credit).dueDate).toBeUndefined();
  expect(draftOf({ ...credit, payment: {} }).payment.terms).toBe(credit.payment.terms);
  expect(withChanges(credit, { typeCode: '380' })).toEqual(invoice);
  saveInvoiceDefaults(credit);
  expect(startInvoiceForm().payment.terms).toBe('30 Tage netto');
  // Terms typed into the credit note stay when it turns back into an invoice, and those set aside
  // are dropped; otherwise "30 Tage netto" would be saved over the later "7 Tage netto".
  const again = withChanges(withChanges(credit, { payment: { terms: 'Bar erhalten' } }), { typeCode: '380' });
  saveInvoiceDefaults(withChanges(again, { payment: { terms: '7 Tage netto' } }));
  expect(startInvoiceForm().payment.terms).toBe('7 Tage netto');
  const own = { terms: 'Verrechnung mit der Schlussrechnung' };
  expect(withChanges(withChanges(invoice, { payment: own }), { typeCode: '381' }).payment).toEqual(own);
});

test('the due date goes along with the date of the invoice and its terms, until it is set by hand', () => {
  const payment = { terms: '30 Tage netto' };
  // Without a valid date the due date stays as proposed, so it follows again once a date is there.
  const half = withChanges(startInvoiceForm(), { issueDate: '' });
  const dated = withChanges(half, { issueDate: '2027-01-10' });
  expect([dated.dueDate, withChanges(dated, { payment }).dueDate]).toEqual(['2027-01-24', '2027-02-09']);
  const dueWith = (terms: string) => withChanges(dated, { payment: { terms } }).dueDate;
  // "Sofort" means the day of the invoice itself. A day before the invoice is passed over for the
  // usual fourteen days.
  expect([
    dueWith('Sofort fällig'),
    dueWith('Zahlbar bis zum 20.02.2027'),
    dueWith('Zahlbar bis zum 20.12.2026'),
  ]).toEqual(['2027-01-10', '2027-02-20', '2027-01-24']);
  const set = withChanges(dated, { dueDate: '2027-01-31' });
  expect(withChanges(set, { issueDate: '2027-01-11', payment }).dueDate).toBe('2027-01-31');
});

// Between 20 March and 3 April 2027 a day has 23 hours: adding 14 times 24 hours to 23:30 would
// end on 4 April. In autumn it would fall an hour short, on 2 November.
test.each([
  ['2027-03-20T23:30', '2027-04-03'],
  ['2026-10-20T00:30', '2026-11-03'],
  ['2026-12-31T23:30', '2027-01-14'],
])('an invoice of %s is due after whole days, whatever the clocks do until then', (now, due) => {
  // Has to come before `new Date(now)`, which reads a time without an offset in the local zone.
  vi.stubEnv('TZ', 'Europe/Berlin');
  expect(startInvoiceForm(new Date(now)).dueDate).toBe(due);
});

/**
 * The rows with undefined mention paying too, but as a part, a condition, a denial or a mere
 * possibility; taking them as settled would leave the account off an invoice still to be paid.
 */
const SETTLEMENTS: [string, string | undefined][] = [
  ['Bar bezahlt', 'paid'],
  ['Der Betrag wurde bereits per PayPal bezahlt. Bitte nicht noch einmal überweisen.', 'paid'],
  ['Betrag dankend erhalten am 03.12.2026.', 'paid'],
  ['Der Betrag wird per SEPA-Lastschrift eingezogen.', 'collected'],
  ['Anzahlung dankend erhalten, Rest innerhalb von 14 Tagen', undefined],
  ['500 € bereits bezahlt', undefined],
  ['Noch nicht bezahlt', undefined],
  ['Die Ware bleibt unser Eigentum, bis sie vollständig bezahlt ist.', undefined],
  ['Danke, dass Sie die letzte Rechnung so schnell bezahlt haben. Bitte überweisen.', undefined],
  ['3. Rate bezahlt', undefined],
  ['Material bereits bezahlt, Arbeitslohn offen', undefined],
  ['Zahlung per Lastschrift möglich', undefined],
  ['Wird bei Lieferung bezahlt', undefined],
  ['Zahlbar nach Erhalt', undefined],
  ['Per Lastschrift oder Überweisung', undefined],
];

test.each(SETTLEMENTS)('"%s": whoever has paid is given no account to pay into', (terms, settlement) => {
  const payment = { meansCode: '58', iban: 'DE89370400440532013000', terms };
  const form = { ...startInvoiceForm(), payment };
  const { isPaid = false, dueDate, payment: printed } = draftOf(form);
  expect(settlementOf(form)).toBe(settlement);
  // Only a paid invoice loses its due date; one that is collected keeps it, but names no account
  // either.
  expect([isPaid, !dueDate, !printed.iban]).toEqual([settlement === 'paid', settlement === 'paid', !!settlement]);
});

test('that an invoice was paid is said only on this one', () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  // The order matters: the paid invoice is saved second and has to leave the terms of the first in
  // place.
  for (const terms of ['30 Tage netto', 'Bar bezahlt']) {
    saveInvoiceDefaults({ ...startInvoiceForm(), payment: { terms, iban: 'DE1' } });
  }
  expect(startInvoiceForm().payment).toEqual({ meansCode: '58', terms: '30 Tage netto', iban: 'DE1' });
});
