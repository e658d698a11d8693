/*
 * Sends a small table with centred headings through flowPageOf and checks its first two rows.
 */
import { expect, test } from 'vitest';
import { flowPageOf } from '../../flow-page.ts';
import { type LineText, lineOf } from '../text-line-fixture.ts';

test('a name stays above those of its columns, beside a name of two lines and others at half their height', () => {
  // The name of two lines stands at 700 and 689, with its middle at 694.5, just where "Code" and
  // "Industry" stand. The units at 684 have to stay a row of their own.
  const lines: [number, ...LineText[]][] = [
    [700, ['Average number', 200], ['Wages in all', 322]],
    [694.5, ['Code', 50], ['Industry', 90]],
    [689, ['of persons', 200]],
    [684, ['EUR', 335], ['Index', 375]],
    [668, ['A', 50], ['Agriculture', 90], ['34.6', 250], ['68,996', 320], ['81.4', 380]],
    [656, ['B', 50], ['Manufacturing', 90], ['411.8', 245], ['45,350', 320], ['35.3', 380]],
    [644, ['F', 50], ['Construction', 90], ['249.7', 245], ['32,109', 320], ['44.3', 380]],
  ];
  const items = lines.flatMap(([y, ...texts]) => lineOf(y, ...texts));
  const [table] = flowPageOf({ items, boldFonts: new Set() }).flat();
  // Without a table the left side is false, which fails too.
  expect('kind' in table && table.rows.slice(0, 2).map((row) => row.join('|'))).toEqual([
    'Code|Industry|Average number of persons|Wages in all|',
    '|||EUR|Index',
  ]);
});
