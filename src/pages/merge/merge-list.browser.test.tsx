/*
 * Mounts the list in a real page and checks its move buttons by accessible description and by
 * focus. MergeList keeps no order of its own, so the test that moves rows wraps it in List, which
 * does; the other passes a mock and the order stays. Each unmounts its root, because the queries
 * search the whole page.
 */
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { MergeItem } from './merge-items.ts';
import { MergeList } from './merge-list.tsx';

const items = ['Vertrag.pdf', 'Anlage 1.pdf'].map((name, index) => ({
  key: `${index}`,
  name,
  fileBytes: new Uint8Array(1),
  pages: 1,
  range: '',
}));

function List() {
  const [order, setOrder] = useState<MergeItem[]>(items);
  return <MergeList items={order} onChange={setOrder} withRanges />;
}

test('the buttons that move a file say which one', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<MergeList items={items} onChange={vi.fn()} withRanges />));
  for (const label of ['Nach oben', 'Nach unten'])
    for (const [index, { name }] of items.entries())
      await expect.element(page.getByRole('button', { name: label }).nth(index)).toHaveAccessibleDescription(name);
  root.unmount();
});

test('a file moved to the first place by key can be moved back at once', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  // Rendered synchronously, because element() on the next line looks the button up at once,
  // without waiting.
  flushSync(() => root.render(<List />));
  page.getByRole('button', { name: 'Nach oben' }).nth(1).element().focus();
  await userEvent.keyboard('{Enter}');
  // In first place "Nach oben" is disabled, so the focus has gone to its neighbour, and the next
  // Enter moves the file back.
  await expect.element(page.getByRole('button', { name: 'Nach unten' }).first()).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('button', { name: 'Nach oben' }).nth(1)).toHaveFocus();
  root.unmount();
});
