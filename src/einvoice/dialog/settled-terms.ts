/** Terms by which nobody is to transfer money to the seller. Beside an account and a due date, people would pay all the same. */

const wordsOf = (list: string) => new Set(list.split(/\s+/));

/**
 * All words that such a sentence may consist of. One more can turn it around: "Die Ware bleibt unser Eigentum, bis sie
 * bezahlt ist", "Anzahlung erhalten". An invoice that is wrongly called paid costs its writer the money.
 */
const PAID_WORDS = wordsOf(
  `bezahlt gezahlt beglichen quittiert erhalten betrag rechnungsbetrag gesamtbetrag summe gesamtsumme rechnung zahlung geld
  der die den das dieser diese ist wurde haben wir am von ihnen hiermit bereits schon vollständig komplett dankend vielen
  dank in im voraus vorab vorkasse bar per mit über via durch paypal ec karte kreditkarte girocard kartenzahlung
  barzahlung überweisung sofortüberweisung lastschrift`,
);
const PAID = /(?<!\p{L})(?:[bg]ezahlt|beglichen|quittiert|erhalten)(?!\p{L})/u;
const COLLECTED_WORDS = wordsOf(
  `abgebucht eingezogen lastschrift sepa basislastschrift firmenlastschrift bankeinzug einzug betrag rechnungsbetrag
  gesamtbetrag summe gesamtsumme rechnung zahlung der die den das dieser diese wird erfolgt am zum von ihrem konto
  bankkonto girokonto per mit durch über in den nächsten tagen wie vereinbart`,
);
const COLLECTED = /abgebucht|eingezogen|lastschrift|bankeinzug/;
/** "Vielen Dank!", "Bitte nicht noch einmal überweisen." */
const BESIDE_IT =
  /^(?:(?:danke|(?:vielen|herzlichen|besten) dank)(?: für ihren? (?:auftrag|einkauf|bestellung|vertrauen|zahlung))?|bitte nichts? (?:(?:noch ?einmal|nochmals|mehr|erneut) )?(?:überweisen|(?:be)?zahlen))$/;
const DATE =
  /\d{1,2}\. ?(?:\d{1,2}\.|(?:jan|feb|mär|apr|mai|jun|jul|aug|sep|okt|nov|dez)\p{L}*) ?(?:\d{4}|\d\d)?(?!\d)/gu;

/** Whether the terms say this and nothing else. */
function saysOnly(terms: string, statement: RegExp, words: ReadonlySet<string>): boolean {
  const sentences = terms
    .toLowerCase()
    .replace(DATE, ' ')
    .split(/[.!;\n]/);
  const plain = sentences.map((sentence) => sentence.split(/[\s,:()/–-]+/).filter(Boolean));
  const others = plain.filter((sentence) => sentence.length > 0 && !BESIDE_IT.test(sentence.join(' ')));
  return (
    others.length > 0 &&
    others.every((sentence) => statement.test(sentence.join(' ')) && sentence.every((word) => words.has(word)))
  );
}

export const CREDIT_NOTE = '381';
export const CREDIT_TERMS = 'Dieser Betrag wird gutgeschrieben. Bitte nichts überweisen.';
const ASKS_FOR_PAYMENT = /zahl|fällig|skonto|netto|überweis|\d *tag/i;

/** Whether the whole sum has been paid before. */
export const saysPaid = (terms = ''): boolean => saysOnly(terms, PAID, PAID_WORDS);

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
  return saysOnly(terms, COLLECTED, COLLECTED_WORDS) ? 'collected' : undefined;
}
