/*
 * Checks that `withLevelEntries` moves entries to the baseline of the text they stand beside and
 * puts them in reading order.
 */
import { expect, test } from 'vitest';
import { withLevelEntries } from './entry-labels.ts';

const item = (str: string, x: number, y: number) => ({
  ...{ str, width: 5 * str.length, height: 10, fontName: 'f' },
  transform: [10, 0, 0, 10, x, y],
});

test('entries get the height and the turn of the line they stand in, and their further lines go along', () => {
  const own = [item('Stundenlohn', 50, 700), item('€', 145, 700), item('Bemerkung', 50, 650), item('Stunden', 80, 600)];
  const entries = [item('13,50', 115, 703), item('kommt später,', 110, 647), item('geht früher', 110, 635)];
  const withoutLabel = [item('20', 65, 603), item('allein', 300, 500)];
  const level = withLevelEntries([...own, ...entries, ...withoutLabel], own.length);
  // "kommt später," rises by 3 to 650, and "geht früher" below it by the same 3, from 635 to 638.
  // "20" follows "Stunden" though it stands further left, and "allein", with nothing beside it,
  // keeps its 500.
  expect(level.map(({ str, transform }) => `${str} ${transform[5]}`)).toEqual([
    ...['Stundenlohn 700', '13,50 700', '€ 700'],
    ...['Bemerkung 650', 'kommt später, 650', 'geht früher 638'],
    ...['Stunden 600', '20 600', 'allein 500'],
  ]);
});
