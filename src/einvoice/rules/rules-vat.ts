/** The rules for each VAT category that an invoice uses: its breakdown, who needs a tax number, rates, exemption reasons. */

import type { InvoiceTax } from '../invoice.ts';
import { sameCents, sumCents, toCents } from './cents.ts';
import { VAT_CATEGORY_NAMES } from './code-lists.ts';
import type { InvoiceRuleResult, RuleValues } from './rule-values.ts';
import { isOffByRounding, ROUNDING_CENTS, signedAmount } from './rules-totals.ts';

/**
 * An entry can serve several categories: checkVatCategories turns it into one result for each of
 * them that the invoice uses. The same number may come up in more than one entry, as long as their
 * categories don't overlap; otherwise two results would share an ID.
 */
interface CategoryRule {
  /** What follows "BR-" and the category. */
  number: string;
  /**
   * Codes with a single blank between them, as isIn splits them.
   */
  categories: string;
  /**
   * A function where the wording needs the category's name, because the entry serves several
   * categories.
   */
  text: string | ((name: string) => string);
  met: (values: RuleValues, category: string) => boolean;
}

/**
 * Splits first, so that whole codes are compared: a plain search for "E" in "Z AE" would find the
 * end of "AE".
 */
const isIn = (categories: string, category: string) => categories.split(' ').includes(category);

/**
 * Collects the rates of the counted lines and of the allowances in one category. An entry without
 * a rate stays in the list as undefined, because the rules numbered 05 tell a missing rate from 0.
 * An empty list meets all three of them.
 */
function ratesOf(
  { countedLines: lines, invoice: { allowances } }: RuleValues,
  category: string,
): (number | undefined)[] {
  return [
    ...lines.filter((line) => line.category === category).map(({ vatRate }) => vatRate),
    ...allowances.filter((allowance) => allowance.category === category).map(({ rate }) => rate),
  ];
}

/**
 * Within a category, the results come in the order of this table.
 */
const CATEGORY_RULES: CategoryRule[] = [
  {
    number: '02',
    categories: 'S Z E L M',
    text: (name) => `Bei „${name}“: Umsatzsteuer-ID oder Steuernummer des Verkäufers`,
    met: ({ sellerTaxKnown }) => sellerTaxKnown,
  },
  {
    number: '02',
    categories: 'AE',
    text: 'Bei Steuerschuldnerschaft des Leistungsempfängers: Umsatzsteuer-IDs von Verkäufer und Käufer',
    // The buyer's legal ID is enough here, whereas category K below insists on the VAT ID.
    met: ({ sellerTaxKnown, invoice: { buyer } }) => sellerTaxKnown && !!(buyer.vatId || buyer.legalId),
  },
  {
    number: '02',
    categories: 'K',
    text: 'Bei innergemeinschaftlicher Lieferung: Umsatzsteuer-IDs von Verkäufer und Käufer',
    met: ({ sellerVatKnown, invoice: { buyer } }) => sellerVatKnown && !!buyer.vatId,
  },
  {
    number: '02',
    categories: 'G',
    text: 'Bei Ausfuhr: Umsatzsteuer-ID des Verkäufers',
    met: ({ sellerVatKnown }) => sellerVatKnown,
  },
  {
    number: '02',
    categories: 'O',
    text: 'Bei „nicht steuerbar“ keine Umsatzsteuer-IDs',
    // The reverse of the rules above: a VAT ID on either side breaks it.
    met: ({ sellerVatKnown, invoice: { buyer } }) => !sellerVatKnown && !buyer.vatId,
  },
  {
    number: '11',
    categories: 'K',
    text: 'Bei innergemeinschaftlicher Lieferung: Lieferdatum oder Leistungszeitraum',
    met: ({ invoice }) => !!(invoice.deliveryDate || invoice.period),
  },
  {
    number: '12',
    categories: 'K',
    text: 'Bei innergemeinschaftlicher Lieferung: Land der Lieferanschrift',
    met: ({ invoice }) => !!invoice.deliverTo?.country,
  },
  {
    number: '05',
    categories: 'S',
    text: 'Positionen zum Normalsatz haben einen Steuersatz über 0 %',
    // A missing rate fails like 0 does.
    met: (values, category) => ratesOf(values, category).every((rate) => rate !== undefined && rate > 0),
  },
  {
    number: '05',
    categories: 'Z E AE K G',
    text: (name) => `Positionen mit „${name}“ haben den Steuersatz 0 %`,
    // Strictly 0: a line that leaves its rate out fails too.
    met: (values, category) => ratesOf(values, category).every((rate) => rate === 0),
  },
  {
    number: '05',
    categories: 'O',
    text: 'Positionen „nicht steuerbar“ nennen keinen Steuersatz',
    // Here even a rate of 0 is one too many; it has to be absent.
    met: (values, category) => ratesOf(values, category).every((rate) => rate === undefined),
  },
];

/** In these categories each rate has a breakdown of its own. */
const RATED = 'S L M B';

/**
 * Adds up the lines and allowances that belong to a breakdown row and compares the sum with the
 * row's basis. With lines of 100.00 at 19 % and 50.00 at 7 % in category S, the row for 19 % is
 * expected to show 100.00.
 */
function checkBasis(values: RuleValues, name: string, row: InvoiceTax): InvoiceRuleResult {
  const { category, rate, basis } = row;
  const byRate = isIn(RATED, category);
  // An entry without a rate counts as 0 %. Outside the rated categories the rate isn't compared at
  // all, so a line with a wrong rate still counts towards the basis, and the rules numbered 05
  // report it.
  const belongs = (entry: { category?: string }, entryRate: number | undefined) =>
    entry.category === category && (!byRate || (entryRate ?? 0) === rate);
  // The number of amounts matters as well as their sum: isOffByRounding gets it below.
  const amounts = [
    ...values.countedLines.filter((line) => belongs(line, line.vatRate)).map(({ net }) => net),
    ...values.invoice.allowances.filter((allowance) => belongs(allowance, allowance.rate)).map(signedAmount),
  ];
  const expected = sumCents(amounts);
  const subject = `Bemessungsgrundlage für „${name}“${byRate ? ` zu ${rate} %` : ''}`;
  // Where rates apply, the official rules for UBL let the basis deviate by less than one currency unit.
  const isRounding =
    isOffByRounding(values, basis, expected, amounts.length) ||
    (byRate && values.invoice.syntax === 'UBL' && Math.abs(toCents(basis) - toCents(expected)) < ROUNDING_CENTS);
  // A rounding difference still makes the result not ok; only its level drops to a warning.
  return {
    id: `BR-${category}-08`,
    ok: sameCents(basis, expected),
    text: `${subject} stimmt (${expected.toFixed(2)})`,
    level: isRounding ? 'warning' : 'error',
  };
}

/**
 * Checks a single breakdown row. The basis is left out when the invoice holds no lines, since
 * there would be nothing to add up and compare it with.
 */
function checkBreakdown(values: RuleValues, name: string, row: InvoiceTax): InvoiceRuleResult[] {
  const { category, amount } = row;
  const isExplained = !!(row.exemptionReason || row.exemptionCode);
  const results: InvoiceRuleResult[] = values.holdsLines ? [checkBasis(values, name, row)] : [];
  const add = (number: string, ok: boolean, text: string) =>
    results.push({ id: `BR-${category}-${number}`, ok, text: `Bei „${name}“ ${text}`, level: 'error' });
  // Only the categories outside RATED are held to a tax of 0; the amount of a rated row isn't
  // looked at here.
  if (!isIn(RATED, category)) add('09', toCents(amount) === 0, 'ist die Steuer 0');
  // S and Z must not give an exemption reason, the five categories in the next line must. Either
  // the text or the code counts as one. L, M and B get no result numbered 10.
  if (isIn('S Z', category)) add('10', !isExplained, 'kein Befreiungsgrund');
  if (isIn('E AE K G O', category)) add('10', isExplained, 'ist der Befreiungsgrund angegeben');
  return results;
}

/**
 * Goes through the categories one by one: first whether usage and breakdown match, then the
 * table's rules, then each breakdown row.
 */
export function checkVatCategories(values: RuleValues): InvoiceRuleResult[] {
  const { taxes } = values.invoice;
  // A row that no line has would be VAT out of nowhere.
  const listed = values.holdsLines ? taxes.flatMap(({ category }) => category || []) : [];
  // The set merges categories that are both used and listed, so none is checked twice. Those in
  // use come first.
  const results = [...new Set([...values.categories, ...listed])].flatMap((category): InvoiceRuleResult[] => {
    // The code comes from the invoice, so only the table's own keys count; a text like
    // "constructor" would otherwise find something inherited. An unknown code stands for itself.
    const name = Object.hasOwn(VAT_CATEGORY_NAMES, category) ? VAT_CATEGORY_NAMES[category] : category;
    const rows = taxes.filter((row) => row.category === category);
    const isUsed = values.categories.includes(category);
    // A rated category may have several rows: S with 19 % and 7 % passes with two. Any other needs
    // exactly one, so two rows for E fail. A category that is only listed fails in any case.
    const isPaired: InvoiceRuleResult = {
      id: `BR-${category}-01`,
      ok: isUsed && (isIn(RATED, category) ? rows.length > 0 : rows.length === 1),
      text: isUsed
        ? `Aufschlüsselung der Umsatzsteuer für „${name}“ vorhanden`
        : `Zur Aufschlüsselung für „${name}“ gibt es eine Position`,
      level: 'error',
    };
    return [
      // A row without tax may stand alone.
      ...(isUsed || isIn(RATED, category) ? [isPaired] : []),
      ...CATEGORY_RULES.filter(({ categories }) => isUsed && isIn(categories, category)).map(
        ({ number, text, met }): InvoiceRuleResult => ({
          id: `BR-${category}-${number}`,
          ok: met(values, category),
          text: typeof text === 'string' ? text : text(name),
          level: 'error',
        }),
      ),
      ...rows.flatMap((row) => checkBreakdown(values, name, row)),
    ];
  });
  // Looks across all rows, so it can't be part of the loop over single categories.
  if (taxes.some(({ category }) => category === 'O')) {
    results.push({
      id: 'BR-O-11',
      ok: taxes.every(({ category }) => category === 'O'),
      text: 'Neben „nicht steuerbar“ keine andere Umsatzsteuerkategorie',
      level: 'error',
    });
  }
  return results;
}
