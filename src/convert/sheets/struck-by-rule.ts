/** Rules that strike cells out where a cell says "erledigt" or "storniert". Other rules mostly colour what shows anyway. */

import type { Gaps } from '../gaps.ts';
import { allBelow, below, child, children } from '../package/office-package.ts';
import type { SourceCell } from './source-sheet.ts';
import { columnIndexOf } from './xlsx-package.ts';

/** Each one looks at all cells of its area. */
const MOST_RULES = 100;

/** `$C2="ja"`; the place is that for the first cell of the rule's area. */
const COMPARISON = /^(\$?)([A-Z]{1,3})(\$?)(\d+)\s*(=|<>)\s*(?:"([^"]*)"|(TRUE|FALSE))$/i;

type Condition = (rows: readonly SourceCell[][], row: number, column: number) => boolean;

/**
 * Missing rows and cells read as empty text, so a `<>` comparison with a word holds for them.
 */
const textAt = (rows: readonly SourceCell[][], row: number, column: number) =>
  (rows[row]?.[column]?.text ?? '').toLowerCase();

/**
 * Gives undefined for a rule it can't evaluate, which the caller notes as a gap. `top` and `left`
 * are the zero-based place that relative references count from.
 */
function conditionOf(rule: Element, top: number, left: number): Condition | undefined {
  const formula = child(rule, 's:formula')?.textContent?.trim() ?? '';
  const type = rule.getAttribute('type');
  if (type === 'containsText') {
    const wanted = rule.getAttribute('text')?.toLowerCase();
    return wanted ? (rows, row, column) => textAt(rows, row, column).includes(wanted) : undefined;
  }
  if (type === 'cellIs' && rule.getAttribute('operator') === 'equal') {
    const wanted = /^"([^"]+)"$/.exec(formula)?.[1].toLowerCase();
    return wanted ? (rows, row, column) => textAt(rows, row, column) === wanted : undefined;
  }
  const found = type === 'expression' ? COMPARISON.exec(formula) : null;
  if (!found) return undefined;
  const [, fixedColumn, letters, fixedRow, digits, sign, text, truth] = found;
  // With `||` in place of `??`, a comparison with "" would go on to `truth`, which is undefined
  // there, and throw.
  const wanted = (text ?? (truth.toUpperCase() === 'TRUE' ? 'WAHR' : 'FALSCH')).toLowerCase();
  // For `$C2="ja"` on an area from B2, top and left are 1, so the shifts are 0 and 1. The cell at
  // row index 4 then looks at C5, whatever its own column.
  const [rowShift, columnShift] = [Number(digits) - 1 - top, columnIndexOf(letters.toUpperCase()) - left];
  return (rows, row, column) => {
    const at = textAt(
      rows,
      fixedRow ? Number(digits) - 1 : row + rowShift,
      fixedColumn ? columnShift + left : column + columnShift,
    );
    return (at === wanted) === (sign === '=');
  };
}

/** By the number of a look that rules refer to, whether it strikes out. */
export function strikingLooks(styles: Element | undefined): boolean[] {
  // The order must stay that of the file, since `dxfId` is used as an index into this list.
  return children(below(styles, 's:dxfs'), 's:dxf').map((look) => {
    const strike = child(child(look, 's:font'), 's:strike');
    // A strike element without `val` counts as on.
    return !!strike && !/^(0|false)$/.test(strike.getAttribute('val') ?? '');
  });
}

/** `rows` are all of the sheet, hidden ones too. */
export function strikeByRules(sheet: Element, rows: SourceCell[][], looks: readonly boolean[], gaps?: Gaps): void {
  if (!looks.includes(true)) return;
  // A rule without `dxfId` looks up index -1, finds nothing and is dropped.
  const rules = allBelow(sheet, 's:cfRule').filter((rule) => looks[Number(rule.getAttribute('dxfId') ?? -1)]);
  for (const rule of rules.slice(0, MOST_RULES)) {
    const areas = (rule.parentElement?.getAttribute('sqref') ?? '').split(/\s+/).map((area) => {
      const [from, to = from] = area.split(':');
      const row = (place: string) => Number(/\d+$/.exec(place)?.[0] ?? 0) - 1;
      return { top: row(from), left: columnIndexOf(from), bottom: row(to), right: columnIndexOf(to) };
    });
    // All areas of a rule share one condition, anchored at the first cell of the first area.
    const holds = conditionOf(rule, areas[0].top, areas[0].left);
    if (!holds) {
      gaps?.note('Durchstreichungen', 'bedingte Formatierung');
      continue;
    }
    for (const { top, left, bottom, right } of areas) {
      // Cut to the rows that exist, so an area reaching far below the data costs nothing extra.
      for (let row = Math.max(0, top); row <= Math.min(bottom, rows.length - 1); row++) {
        const cells = rows[row];
        for (let column = left; cells && column <= Math.min(right, cells.length - 1); column++) {
          // A new object, because cells such as EMPTY_CELL can stand in many places and a change
          // in place would strike them all. The text stays as it was, so later rules compare the
          // same words.
          if (holds(rows, row, column)) cells[column] = { ...cells[column], strike: true };
        }
      }
    }
  }
}
