/** Terms by which nobody is to transfer money to the seller. Beside an account and a due date, people would pay all the same. */

const PAID =
  /(?<!\p{L})(?:[bg]ezahlt|beglichen|quittiert)(?!\p{L})|(?:dankend|bar|betrag|geld|zahlung) (?:\p{L}+ )?erhalten(?! +(?:wir|sie))/iu;
/** "Anzahlung dankend erhalten, Rest in 14 Tagen" and "Wird bei Lieferung bezahlt" */
const STILL_OPEN =
  /[€%]|anzahlung|teilzahlung|teilbetrag|abschlag|zahlbar|fällig|\d *tag|\bnoch\b(?! *(?:ein)?mal)|\bnicht +[be]|\b(?:rest|euro?\b|(?:wird|werden|muss|kann|sobald|wenn|falls|zu)\b)/i;
const COLLECTED = /abgebucht|eingezogen|(?:per|durch|mit) +(?:sepa-?)?lastschrift|bankeinzug/i;
const MAY_TRANSFER = /\b(?:oder|sonst|falls|wenn|kein\w*|nicht +[ae])/i;

export const CREDIT_NOTE = '381';
export const CREDIT_TERMS = 'Dieser Betrag wird gutgeschrieben. Bitte nichts überweisen.';
const ASKS_FOR_PAYMENT = /zahl|fällig|skonto|netto|überweis|\d *tag/i;

/** Whether the whole sum has been paid before. */
export function saysPaid(terms = ''): boolean {
  return PAID.test(terms) && !STILL_OPEN.test(terms);
}

/** Whether a credit note can have these terms. */
export const fitsCreditNote = (terms = '') => terms === CREDIT_TERMS || !ASKS_FOR_PAYMENT.test(terms);

export type Settlement = 'paid' | 'credited' | 'collected';

interface SettledForm {
  typeCode: string;
  payment: { terms?: string };
}

/** Undefined where the buyer is to transfer the money. */
export function settlementOf({ typeCode, payment }: SettledForm): Settlement | undefined {
  const { terms = '' } = payment;
  if (typeCode === CREDIT_NOTE && fitsCreditNote(terms)) return 'credited';
  if (saysPaid(terms)) return 'paid';
  return COLLECTED.test(terms) && !MAY_TRANSFER.test(terms) ? 'collected' : undefined;
}
