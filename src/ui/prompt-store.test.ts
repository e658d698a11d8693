/*
 * Tests the two queues a person sees: notices, which push each other out, and questions, which
 * wait for each other. The stores are module-wide, so a question left open in one test would hold
 * up those of its kind in the next.
 */
import { expect, test } from 'vitest';
import { notify, toastStore } from './notify.ts';
import { askConfirm, askPassword, promptStore } from './prompt-store.ts';

test('a fifth notice pushes out the oldest', () => {
  for (const text of ['1', '2', '3', '4', '5']) notify.info(text);
  expect(toastStore.getState().toasts.map((toast) => toast.text)).toEqual(['2', '3', '4', '5']);
});

test('a second question of a kind waits for the first, and each is answered once', async () => {
  const first = askPassword('a.pdf');
  const second = askPassword('b.pdf', true);
  const other = askConfirm('Titel', 'Text', [{ key: 'yes', label: 'Ja' }]);
  const pending = () => promptStore.getState().password;

  const shown = pending()!;
  expect(shown).toMatchObject({ name: 'a.pdf', wrong: false });
  shown.resolve('eins');
  // The first answer has emptied the slot, so this call no longer finds its own prompt there and
  // returns.
  shown.resolve('zwei');
  expect(pending()).toBeNull();
  expect(await first).toBe('eins');

  // The next question is shown from a timeout, hence the polling.
  await expect.poll(pending).toMatchObject({ name: 'b.pdf', wrong: true });
  // An answer through the old prompt must not reach the question now on the screen.
  shown.resolve('drei');
  pending()!.resolve(null);
  expect(await second).toBeNull();

  promptStore.getState().confirm!.resolve('yes');
  expect(await other).toBe('yes');
  expect(promptStore.getState()).toEqual({ password: null, secret: null, confirm: null, certificate: null });
});

test('a question that has lost its reason leaves the screen', async () => {
  const gone = new AbortController();
  const answer = askConfirm('Gewählte Dateien verwerfen?', '', [], gone.signal);
  // Aborting resolves the prompt with null, which also clears its slot.
  gone.abort();
  expect([await answer, promptStore.getState().confirm]).toEqual([null, null]);
});
