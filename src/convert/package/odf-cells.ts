/** The cells of a row in an OpenDocument text or presentation, as they stand in their columns. */

import { attribute, isNamed } from './office-package.ts';

const MOST_REPEATED = 64;

/**
 * Each with the number of columns that it stands in alike. A place that a cell above reaches into has none; those that the
 * cell before reaches over are left out.
 */
export function* cellsInColumns(row: Element): Generator<{ cell?: Element; span: number; count: number }> {
  let covered = 0;
  for (const cell of row.children) {
    const count = Math.min(MOST_REPEATED, Number(attribute(cell, 'table:number-columns-repeated') ?? 1) || 1);
    if (isNamed(cell, 'table:covered-table-cell')) {
      const joined = Math.max(0, count - covered);
      covered = Math.max(0, covered - count);
      if (joined > 0) yield { span: 1, count: joined };
    } else if (isNamed(cell, 'table:table-cell')) {
      const span = Number(attribute(cell, 'table:number-columns-spanned') ?? 1);
      yield { cell, span: span > 1 && span < 100 ? span : 1, count };
      covered = span - 1;
    }
  }
}
