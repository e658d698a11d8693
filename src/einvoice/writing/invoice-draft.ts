/** An invoice before it is written, and what is still missing or wrong in it. */

import { ibanCheckDigitsOk } from '../../formats/iban.ts';
import type { InvoiceParty } from '../invoice.ts';
import { hasCountryPrefix } from '../rules/code-lists.ts';
import { hasReadableDiscounts } from '../rules/rules-xrechnung.ts';
import type { ProfileKey, VatCategory } from './invoice-tables.ts';
import { buildTerms } from './payment-terms.ts';

export type PartyField =
  'name' | 'street' | 'postcode' | 'city' | 'country' | 'vatId' | 'taxNumber' | 'contactName' | 'phone' | 'email';

export type DraftParty = Partial<Pick<InvoiceParty, PartyField>>;

export type DraftPayment = Partial<Record<'meansCode' | 'iban' | 'bic' | 'accountName' | 'terms', string>>;

export interface DraftLine {
  name: string;
  /** NaN when unreadable, like the price. */
  quantity: number;
  unit: string;
  unitPrice: number;
  /** In percent; counts only with VAT. */
  vatRate: number;
}

/** Dates are yyyy-mm-dd. */
export interface InvoiceDraft {
  number: string;
  typeCode: string;
  issueDate: string;
  dueDate?: string;
  deliveryDate?: string;
  currency: string;
  buyerReference: string;
  orderReference: string;
  seller: DraftParty;
  buyer: DraftParty;
  lines: DraftLine[];
  vatCategory: VatCategory;
  payment: DraftPayment;
  /** Before the invoice was written, with its whole sum. */
  isPaid?: boolean;
  notes: string[];
}

export interface DraftProblem {
  /** "number", "seller.city", "lines.0.name" */
  field: string;
  text: string;
}

type Rule = [field: string, isBroken: boolean, text: string];

const isBlank = (text: string | undefined) => !text?.trim();

/** As registers hold it: people write "de 123 456 789". */
export const plainVatId = (text: string | undefined) => text?.replace(/\s/g, '').toUpperCase() || undefined;

function partyRules({ seller, buyer, vatCategory }: InvoiceDraft): Rule[] {
  const isReverseCharge = vatCategory === 'AE';
  const lacksPrefix = ({ vatId }: DraftParty) => !isBlank(vatId) && !hasCountryPrefix(plainVatId(vatId)!);
  return [
    ['seller.name', isBlank(seller.name), 'Name des Absenders fehlt.'],
    ['seller.street', isBlank(seller.street), 'Straße des Absenders fehlt.'],
    ['seller.postcode', isBlank(seller.postcode), 'Postleitzahl des Absenders fehlt.'],
    ['seller.city', isBlank(seller.city), 'Ort des Absenders fehlt.'],
    ['seller.country', isBlank(seller.country), 'Land des Absenders fehlt.'],
    ['buyer.name', isBlank(buyer.name), 'Name des Empfängers fehlt.'],
    ['buyer.postcode', isBlank(buyer.postcode), 'Postleitzahl des Empfängers fehlt.'],
    ['buyer.city', isBlank(buyer.city), 'Ort des Empfängers fehlt.'],
    ['buyer.country', isBlank(buyer.country), 'Land des Empfängers fehlt.'],
    [
      'seller.vatId',
      isBlank(seller.vatId) && isBlank(seller.taxNumber),
      'Umsatzsteuer-ID oder Steuernummer des Absenders fehlt.',
    ],
    [
      'seller.vatId',
      isReverseCharge && isBlank(seller.vatId),
      'Bei Reverse Charge braucht es die Umsatzsteuer-ID des Absenders.',
    ],
    [
      'buyer.vatId',
      isReverseCharge && isBlank(buyer.vatId),
      'Bei Reverse Charge braucht es die Umsatzsteuer-ID des Empfängers.',
    ],
    ['seller.vatId', lacksPrefix(seller), 'Die Umsatzsteuer-ID des Absenders muss mit dem Ländercode beginnen.'],
    ['buyer.vatId', lacksPrefix(buyer), 'Die Umsatzsteuer-ID des Empfängers muss mit dem Ländercode beginnen.'],
  ];
}

function lineRules({ name, quantity, unitPrice }: DraftLine, index: number): Rule[] {
  const position = `Position ${index + 1}`;
  return [
    [`lines.${index}.name`, isBlank(name), `${position}: Bezeichnung fehlt.`],
    // It is written with four decimals.
    [`lines.${index}.quantity`, !(quantity >= 0.00005), `${position}: Menge muss größer als null sein.`],
    [`lines.${index}.unitPrice`, !(unitPrice >= 0), `${position}: Einzelpreis muss eine Zahl ab null sein.`],
  ];
}

function paymentRules({ dueDate, payment: { meansCode, iban = '', terms } }: InvoiceDraft): Rule[] {
  const isTransfer = meansCode === '58';
  return [
    ['dueDate', !dueDate && isBlank(terms), 'Fälligkeitsdatum oder Zahlungsbedingungen fehlen.'],
    ['payment.iban', isTransfer && isBlank(iban), 'Für eine Überweisung fehlt die IBAN.'],
    ['payment.iban', isTransfer && !isBlank(iban) && !ibanCheckDigitsOk(iban), 'Die IBAN hat eine falsche Prüfziffer.'],
  ];
}

function xRechnungRules({ buyerReference, seller, buyer, payment }: InvoiceDraft): Rule[] {
  return [
    [
      'payment.terms',
      !hasReadableDiscounts({ payment: { terms: buildTerms(payment.terms?.trim()), means: [] } }),
      'In einer XRechnung steht „#“ am Anfang nur vor Skonto, zum Beispiel #SKONTO#TAGE=14#PROZENT=2.00#.',
    ],
    ['buyerReference', isBlank(buyerReference), 'Für eine XRechnung fehlt die Leitweg-ID oder Käuferreferenz.'],
    ['seller.contactName', isBlank(seller.contactName), 'Für eine XRechnung fehlt der Ansprechpartner des Absenders.'],
    ['seller.phone', isBlank(seller.phone), 'Für eine XRechnung fehlt die Telefonnummer des Absenders.'],
    ['seller.email', isBlank(seller.email), 'Für eine XRechnung fehlt die E-Mail-Adresse des Absenders.'],
    ['buyer.email', isBlank(buyer.email), 'Für eine XRechnung fehlt die E-Mail-Adresse des Empfängers.'],
  ];
}

/** Empty when the invoice can be written. One field may have several problems. */
export function checkInvoiceDraft(draft: InvoiceDraft, profile: ProfileKey): DraftProblem[] {
  const rules: Rule[] = [
    ['number', isBlank(draft.number), 'Rechnungsnummer fehlt.'],
    ['issueDate', isBlank(draft.issueDate), 'Rechnungsdatum fehlt.'],
    ...partyRules(draft),
    ['lines', draft.lines.length === 0, 'Mindestens eine Position fehlt.'],
    ...draft.lines.flatMap(lineRules),
    ...paymentRules(draft),
    ...(profile === 'XRECHNUNG' ? xRechnungRules(draft) : []),
  ];
  return rules.filter(([, isBroken]) => isBroken).map(([field, , text]) => ({ field, text }));
}
