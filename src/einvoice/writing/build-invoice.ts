/** From a draft to the invoice record: line amounts, the VAT breakdown and the totals, each rounded to cents. */

import type { Invoice, InvoiceLine, InvoiceParty, InvoiceTax } from '../invoice.ts';
import { roundCents, sumCents } from '../rules/cents.ts';
import { type DraftLine, type DraftParty, type InvoiceDraft, plainVatId } from './invoice-draft.ts';
import { INVOICE_PROFILES, type ProfileKey, VAT_EXEMPTIONS, type VatCategory } from './invoice-tables.ts';
import { buildTerms } from './payment-terms.ts';
import { PRICE_DECIMALS } from './xml-elements.ts';

/** As banks read it: people copy it in groups, and in small letters. */
const accountCode = (text: string | undefined) => text?.replace(/\s/g, '').toUpperCase();

const trimmed = (text: string | undefined) => text?.trim() || undefined;

/** A field of nothing but blanks would become an empty element, which receivers refuse. */
function withoutBlanks<Fields extends Record<string, string | undefined>>(fields: Fields): Fields {
  // Blank fields keep their key but become undefined, so a default in destructuring applies to
  // them as well.
  return Object.fromEntries(Object.entries(fields).map(([name, text]) => [name, trimmed(text)])) as Fields;
}

function buildParty(party: DraftParty): InvoiceParty {
  // The order matters: name and VAT ID replace what the spread brought in. The name has to be a
  // text, so a blank one becomes empty, not undefined.
  return { ...withoutBlanks(party), name: trimmed(party.name) ?? '', vatId: plainVatId(party.vatId), ids: [] };
}

/** As it is written, so that the receiver's product is the same amount. What is unreadable counts as 0. */
const rounded = (value: number, decimals: number) => Number(value.toFixed(decimals)) || 0;

/**
 * Quantity and price are rounded before they are multiplied, and the product is then rounded to
 * cents. A quantity of 2.00004 at 1000.00 is written as 2 and gives 2000.00, not 2000.04.
 */
function buildLine(line: DraftLine, index: number, vatCategory: VatCategory): InvoiceLine {
  const quantity = rounded(line.quantity, 4);
  const unitPrice = rounded(line.unitPrice, PRICE_DECIMALS);
  // Outside the standard category, the rate in the draft is ignored.
  const vatRate = vatCategory === 'S' ? line.vatRate : 0;
  return {
    id: String(index + 1),
    name: line.name.trim(),
    quantity,
    unit: line.unit,
    unitPrice,
    net: roundCents(quantity * unitPrice),
    vatRate,
    // The standard category demands a rate above 0.
    category: vatCategory === 'S' && vatRate === 0 ? 'Z' : vatCategory,
    allowances: [],
  };
}

/**
 * Makes one row for each rate, in the order in which the rates first appear; without lines there
 * are none.
 */
function buildTaxes(lines: readonly InvoiceLine[], vatCategory: VatCategory): InvoiceTax[] {
  const exemption = VAT_EXEMPTIONS[vatCategory];
  return [...new Set(lines.map(({ vatRate }) => vatRate!))].map((rate) => {
    // Lines with the same rate share their category, since buildLine derives it from the rate and
    // the draft's category. That is why the first one can speak for the group below.
    const group = lines.filter(({ vatRate }) => vatRate === rate);
    const basis = sumCents(group.map(({ net }) => net));
    // Tax is worked out on the sum, not line by line. Three lines of 0.13 at 19 % make 0.39 and a
    // tax of 0.07; rounded singly they would give 0.06.
    const amount = roundCents((basis * rate) / 100);
    return {
      category: group[0].category!,
      rate,
      basis,
      amount,
      exemptionReason: exemption?.text,
      exemptionCode: exemption?.code,
    };
  });
}

/**
 * Lines come first, the breakdown is made from them, and the totals from both. A line of 100.00 at
 * 19 % gives a tax of 19.00 and a gross of 119.00, which is due in full, or entered as prepaid
 * with 0 due if the draft is marked as paid.
 */
export function buildInvoice(draft: InvoiceDraft, profile: ProfileKey = 'EN16931'): Invoice {
  const { vatCategory, typeCode, issueDate, currency } = draft;
  const lines = draft.lines.map((line, index) => buildLine(line, index, vatCategory));
  const taxes = buildTaxes(lines, vatCategory);
  const net = sumCents(lines.map((line) => line.net));
  // Adds up the rounded amounts of the rows, so that the total agrees with the breakdown to the
  // cent.
  const tax = sumCents(taxes.map(({ amount }) => amount));
  const gross = sumCents([net, tax]);
  // withoutBlanks has to run first: it turns a blank means code into undefined, and only then does
  // "58" step in. What isn't named here passes into the payment unchanged.
  const { meansCode = '58', iban, bic, terms, ...payment } = withoutBlanks(draft.payment);
  return {
    syntax: 'CII',
    profile: INVOICE_PROFILES[profile],
    number: draft.number.trim(),
    typeCode,
    issueDate,
    dueDate: trimmed(draft.dueDate),
    deliveryDate: trimmed(draft.deliveryDate),
    currency,
    buyerReference: trimmed(draft.buyerReference),
    orderReference: trimmed(draft.orderReference),
    seller: buildParty(draft.seller),
    buyer: buildParty(draft.buyer),
    lines,
    taxes,
    totals: { lines: net, taxBasis: net, tax, gross, ...(draft.isPaid ? { prepaid: gross, due: 0 } : { due: gross }) },
    payment: {
      ...payment,
      terms: buildTerms(terms),
      meansCode,
      iban: accountCode(iban),
      bic: accountCode(bic),
      means: [],
    },
    notes: draft.notes.flatMap((note) => trimmed(note) ?? []),
    preceding: [],
    allowances: [],
    attachments: [],
  };
}
