/*
 * Holds the shown keys against the bound ones by exact spelling, leaving out groups that a tool
 * handles itself.
 */
import { expect, test } from 'vitest';
import { SHORTCUT_GROUPS } from './shortcut-groups.ts';
import { SHORTCUTS } from './shortcuts.ts';

test('the list promises no key that does nothing', () => {
  const bound = SHORTCUTS.map(({ keys }) => keys);
  const listed = SHORTCUT_GROUPS.flatMap(({ tool, rows }) => (tool ? [] : rows.map(([keys]) => keys)));
  expect(listed.filter((keys) => !bound.includes(keys))).toEqual([]);
});
