/*
 * Gives itemsOfFiles files that hold a single letter instead of a PDF and reads the notices from
 * the toast store: one file gets its own sentence, four share one.
 */
import { expect, test, vi } from 'vitest';
import { toastStore } from '../../ui/notify.ts';
import { itemsOfFiles } from './merge-items.ts';

test.each([
  [['a.pdf'], ['a.pdf lässt sich nicht zusammenführen. Die Datei ist beschädigt oder kein gültiges PDF.']],
  [['a.pdf', 'b.pdf', 'c.pdf', 'd.pdf'], [expect.stringMatching(/^4 Dateien .*a\.pdf.*b\.pdf.*c\.pdf.*d\.pdf/)]],
])('files that can’t be merged, %j, stay named in one place', async (names, texts) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The store outlives a case, and toasts left from the one before would be counted here.
  toastStore.setState({ toasts: [] });
  expect(await itemsOfFiles(names.map((name) => new File(['x'], name)))).toEqual([]);
  const { toasts } = toastStore.getState();
  expect(toasts.map(({ text }) => text)).toEqual(texts);
  expect(toasts.every(({ lasting }) => lasting)).toBe(true);
});
