/*
 * Renders the dialog in a browser page with and without an author name, and counts the hints about
 * a missing name before anything is typed.
 */
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { settingsStore } from '../../workspace/settings/settings.ts';
import { StartReviewDialog } from './start-review-dialog.tsx';

test.each([
  ['', 1],
  ['Käthe Grün', 0],
])('whoever has the name "%s" is told of a missing one before they list the participants', async (authorName, told) => {
  // Set before rendering, since the dialog's first message depends on it.
  settingsStore.getState().update({ authorName });
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => {
    root.unmount();
    settingsStore.getState().update({ authorName: '' });
  });
  root.render(<StartReviewDialog documentId="a" onClose={() => {}} />);
  // Without this wait, a count of 0 would also pass on a page not yet drawn.
  await expect.element(page.getByLabelText('Teilnehmende')).toBeVisible();
  expect(page.getByText(/^Trag zuerst deinen Namen/).all()).toHaveLength(told);
});
