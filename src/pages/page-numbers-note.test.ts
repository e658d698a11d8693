import { expect, test } from 'vitest';
import { stampHeaderFooter } from '../editing/marks/page-marks.ts';
import { deletePages } from './operations/delete-pages.ts';
import { pageNumbersNote } from './page-numbers-note.ts';
import { numberedPages, reopened } from './pages-fixture.ts';

test.each([
  ['Seite {seite} von {seiten}', 1, [3], true],
  ['{seite}', 1, [1], true],
  ['{seite}', 1, [0], true],
  ['{seite}', 1, [3], false],
  // The title page was not counted.
  ['Seite {seite} von {seiten}', 0, [0], false],
  ['Entwurf', 1, [1], false],
])('below pages with "%s" from %i on, deleting %j makes the numbers wrong: %s', async (...of) => {
  const [center, startNumber, deleted, isWrong] = of;
  const made = await numberedPages(4);
  const none = { left: '', center: '', right: '' };
  const look = { size: 9, margin: 20, color: [0, 0, 0] as const, startNumber };
  await stampHeaderFooter(made, { ...look, header: none, footer: { ...none, center } });
  const doc = await reopened(made);
  deletePages(doc, deleted);
  expect(pageNumbersNote(doc, deleted) !== '').toBe(isWrong);
});
