/** Payment terms as receivers read them: discounts marked for machines, and plain text. */

/** "2" and "2,5" per cent are written with two decimals, and so is the amount that the discount is granted on. */
const FIGURE = /(?<=#SKONTO#TAGE=\d+#PROZENT=(?:[\d.,]+#BASISBETRAG=-?)?)(\d+)(?:[.,](\d\d?))?(?=#)/g;
const CASH_DISCOUNT = /\s*(#SKONTO#TAGE=\d+#PROZENT=\d+\.\d\d#(?:BASISBETRAG=-?\d+\.\d\d#|(?!BASISBETRAG)))\s*/;

/** Authorities want each marked discount on a line of its own, ended by a break. The form has but one line. */
export function buildTerms(terms: string | undefined): string | undefined {
  const lines = terms
    ?.replace(FIGURE, (_, whole: string, decimals = '') => `${whole}.${decimals.padEnd(2, '0')}`)
    .split(CASH_DISCOUNT)
    .filter(Boolean);
  return lines && lines.join('\n') + (lines.at(-1)?.startsWith('#') ? '\n' : '');
}
