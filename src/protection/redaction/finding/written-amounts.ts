/** One price, however it is written: "48.750,00 €", "EUR 48.750,–" and "48750,00". */

const CURRENCY = '(?:€|EUR|Euro|CHF|Fr\\.)';
/** Cents as digits, or the dash that says there are none. */
const CENTS = '(?:\\d\\d|[-–—]{1,2})';
const BLANK = '[ \\u00a0\\u2009\\u202f]';
const GROUPED = `[1-9]\\d{0,2}(?:(?:[.'’]|${BLANK})\\d{3})+|\\d+`;
/** What would make it another number, such as the end of a longer one or a date. */
const BEFORE = "(?<![\\p{L}\\p{N}]|\\d[.,'’])";
const AFTER = "(?![\\p{L}\\p{N}%]|[.,'’]\\d)";

/** Digits alone may be anything: a price has cents or a currency. */
const AMOUNT = `(?:${CURRENCY}${BLANK}?(?:${GROUPED})(?:,${CENTS})?|(?:${GROUPED})(?:,${CENTS}(?:${BLANK}?${CURRENCY})?|${BLANK}?${CURRENCY}))`;
const AMOUNTS = new RegExp(`${BEFORE}${AMOUNT}${AFTER}`, 'giu');
const WHOLE_AMOUNT = new RegExp(`^${AMOUNT}$`, 'iu');

function partsOf(amount: string): { euros: string; cents: string } {
  const [euros, cents = ''] = amount.split(',').map((part) => part.replace(/\D/g, ''));
  return { euros, cents: cents || '00' };
}

/** `digits` are without a currency, and `key` is the same for every way to write the price. */
export const amountsIn = (text: string): { digits: string; key: string }[] =>
  Array.from(text.matchAll(AMOUNTS), ([amount]) => {
    const { euros, cents } = partsOf(amount);
    return { digits: amount.replace(/^\D+|\D+$/g, ''), key: `€${euros}${cents}` };
  });

/** Finds this price in every way to write it, also the Swiss and English ones, and where a comma was read as a point. Undefined for what is no price. */
export function amountPattern(term: string): RegExp | undefined {
  if (!WHOLE_AMOUNT.test(term)) return undefined;
  const { euros, cents } = partsOf(term);
  const groups = euros.split(/(?=(?:\d{3})+$)/);
  const grouped = groups.join(`(?:[.'’]|${BLANK})?`);
  const exact = `(?:${grouped},${cents}|${groups.join("[.,'’]?")}\\.${cents})`;
  const round = `(?:${grouped}(?:,[-–—]{1,2})?)`;
  const forms = [`(?:${CURRENCY}${BLANK}?)?${exact}(?:${BLANK}?${CURRENCY})?`];
  if (cents === '00') {
    forms.push(`${CURRENCY}${BLANK}?${round}`, `${round}${BLANK}?${CURRENCY}`, `${grouped},[-–—]{1,2}`);
    if (groups.length > 1) forms.push(groups.join('\\.'));
  }
  return new RegExp(`${BEFORE}(?:${forms.join('|')})${AFTER}`, 'giu');
}
