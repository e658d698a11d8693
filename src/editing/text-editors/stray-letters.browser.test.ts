/*
 * Real key presses and hand-made events go through the window listeners of `watchStrayLetters`,
 * and the toasts, the focus and the pressed buttons show what became of them. The listeners and
 * their counters outlive a test, so a `pointerdown` is what starts the count and the notice
 * afresh.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { toastStore } from '../../ui/notify.ts';
import { openSearch, searchInputId } from '../../viewer/search/search-commands.ts';
import { searchStore } from '../../viewer/search/search-store.ts';
import { makePages, openTestDocument } from '../../viewer/view-fixture.tsx';
import { watchStrayLetters } from './stray-letters.ts';

afterEach(() => document.body.replaceChildren());

test('a text that is typed where nothing takes it presses no button, and the person is told once', async () => {
  await openTestDocument(await makePages([[400, 400]]));
  watchStrayLetters();
  const pressed: string[] = [];
  const buttons = ['Schließen', 'Drucken'].map((name) => {
    const button = document.body.appendChild(document.createElement('button'));
    button.addEventListener('click', () => pressed.push(name));
    return button;
  });
  const told = () => toastStore.getState().toasts.filter(({ text }) => text.startsWith('Das Getippte')).length;
  buttons[0].focus();
  // Two letters stay below the three that bring the notice. The blank behind "b" is swallowed, so
  // Tab no longer follows a letter and moves the focus.
  await userEvent.keyboard('ab {Tab}');
  expect([document.activeElement, told()]).toEqual([buttons[1], 0]);
  // Tab and Enter each follow a letter here, so neither moves the focus nor presses the button.
  await userEvent.keyboard('Anna Sommer{Tab}Ulm{Enter}');
  expect([document.activeElement, told(), pressed]).toEqual([buttons[1], 1, []]);
  // Enter has just ended the word, so these two keys reach the button again.
  await userEvent.keyboard('{Enter} ');
  expect(pressed).toEqual(['Drucken', 'Drucken']);
  // Allows a second notice, which replaces the first: the count stays at one.
  document.body.dispatchEvent(new PointerEvent('pointerdown'));
  await userEvent.keyboard('Anna');
  expect(told()).toBe(1);
});

test('letters typed before the search field is there are meant for it, and nobody is told that they are lost', async () => {
  const { id } = await openTestDocument(await makePages([[400, 400]]));
  watchStrayLetters();
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  toastStore.setState({ toasts: [] });
  openSearch(id);
  // No field exists yet; the letters must be kept until the input with the awaited id appears.
  for (const key of 'Miete') document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
  document.body.appendChild(document.createElement('input')).id = searchInputId(id);
  await expect.poll(() => searchStore.getState().query).toBe('Miete');
  expect(toastStore.getState().toasts).toEqual([]);
});
