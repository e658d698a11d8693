/*
 * Mounts the name field's section in a real browser page and checks that closing it writes a name
 * to the settings store just when someone has typed one.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { settingsStore } from './settings.ts';
import { PersonSettings } from './settings-general.tsx';

// Both cases end by unmounting instead of leaving the field, so the write has to come from the
// effect's cleanup.
test('only a typed name is stored, also when the dialog closes over the field', async () => {
  const show = () => {
    const root = createRoot(document.body.appendChild(document.createElement('div')));
    flushSync(() => root.render(<PersonSettings />));
    return () => flushSync(() => root.unmount());
  };
  // With no typing there is nothing to store, so the 'Ada' set meanwhile must survive the unmount.
  const closeUntouched = show();
  settingsStore.getState().update({ authorName: 'Ada' });
  closeUntouched();
  expect(settingsStore.getState().authorName).toBe('Ada');

  const close = show();
  await page.getByLabelText('Dein Name').fill(' Grace ');
  close();
  await expect.poll(() => settingsStore.getState().authorName).toBe('Grace');
});
