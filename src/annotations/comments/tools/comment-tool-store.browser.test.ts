/*
 * Checks that the store takes over each valid remembered setting by itself and writes back only
 * settings.
 */
import { expect, test } from 'vitest';

const KEY = 'parvela.remember.comment';

test('the settings are remembered one by one, the tool is not', async () => {
  localStorage.setItem(KEY, JSON.stringify({ tool: 'ink', pen: '#123456', opacity: 'viel', stamp: 'Weg' }));
  // Imported only now because the store reads what is remembered while its module loads. The
  // invalid opacity and stamp fall back to their defaults, while the valid pen colour stays.
  const { commentToolStore } = await import('./comment-tool-store.ts');
  expect(commentToolStore.getState()).toMatchObject({ tool: 'select', pen: '#123456', opacity: 1, stamp: 'Approved' });

  commentToolStore.getState().set({ tool: 'rect', opacity: 0.6 });
  const stored = JSON.parse(localStorage.getItem(KEY)!);
  localStorage.removeItem(KEY);
  expect(stored).toEqual({
    highlight: '#FFE14D',
    pen: '#123456',
    width: '2',
    stamp: 'Approved',
    fontSize: 12,
    fill: false,
    opacity: 0.6,
  });
});
