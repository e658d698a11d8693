import { expect, test } from 'vitest';
import { stampHeaderFooter } from '../editing/marks/page-marks.ts';
import { deletePages } from './operations/delete-pages.ts';
import { pageNumbersNote } from './page-numbers-note.ts';
import { numberedPages, reopened } from './pages-fixture.ts';

test.each([
  ['Seite {seite} von {seiten}', [3], true],
  ['{seite}', [1], true],
  ['{seite}', [3], false],
  ['Entwurf', [1], false],
])('below pages with "%s", deleting %j says that the numbers are wrong: %s', async (center, deleted, isWrong) => {
  const made = await numberedPages(4);
  const none = { left: '', center: '', right: '' };
  const look = { size: 9, margin: 20, color: [0, 0, 0] as const, startNumber: 1 };
  await stampHeaderFooter(made, { ...look, header: none, footer: { ...none, center } });
  const doc = await reopened(made);
  deletePages(doc, deleted);
  expect(pageNumbersNote(doc, deleted) !== '').toBe(isWrong);
});
