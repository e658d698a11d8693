import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { MergeList } from './merge-list.tsx';

test('the buttons that move a file say which one', async () => {
  const items = ['Vertrag.pdf', 'Anlage 1.pdf'].map((name, index) => ({
    key: `${index}`,
    name,
    fileBytes: new Uint8Array(1),
    pages: 1,
    range: '',
  }));
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<MergeList items={items} onChange={vi.fn()} withRanges />));
  for (const label of ['Nach oben', 'Nach unten'])
    for (const [index, { name }] of items.entries())
      await expect.element(page.getByRole('button', { name: label }).nth(index)).toHaveAccessibleDescription(name);
  root.unmount();
});
