/*
 * Checks moving between pages by key in a real viewer whose document has fields on pages 1, 2 and
 * 8 only. Dispatched keys don't move the focus by themselves, so each move seen here is the work
 * of `tabOverPages`.
 */
import { afterEach, expect, test } from 'vitest';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../../viewer/view-fixture.tsx';
import { tabOverPages } from './tab-over-pages.ts';

let shown: ShownView;
/**
 * Once aborted it stays so: a second test in here would need its own.
 */
const listening = new AbortController();
afterEach(() => {
  listening.abort();
  shown.close();
});

const press = (key: string, shiftKey = false) =>
  document.activeElement!.dispatchEvent(
    new KeyboardEvent('keydown', { key, shiftKey, bubbles: true, cancelable: true }),
  );

const focused = () => (document.activeElement as HTMLInputElement).name;

test('Tab goes from the last field of a page to the next page with fields, and what is typed at once goes along', async () => {
  const bytes = await makePages(Array(8).fill(A5), (pdf) => {
    for (const [name, page] of Object.entries({ eins: 0, zwei: 1, acht: 7 })) {
      const field = pdf.getForm().createTextField(name);
      field.addToPage(pdf.getPage(page), { x: 40, y: 400, width: 120, height: 20 });
    }
  });
  shown = await showDocument(await openTestDocument(bytes));
  const { container } = shown.entry;
  tabOverPages(shown.entry, listening.signal);
  const field = (name: string) => until(() => container.querySelector<HTMLInputElement>(`input[name=${name}]`));
  // With both pages drawn, the first Tab finds its target at once and needs no waiting.
  await field('zwei');
  (await field('eins')).focus();

  press('Tab');
  expect(focused()).toBe('zwei');
  // The list of pages with fields is read meanwhile.
  await until(() => {
    if (focused() === 'zwei') press('Tab');
    return focused() !== 'zwei';
  });
  // The focus may rest on the container here, while page 8 is still being drawn.
  press('b');
  await until(() => focused() === 'acht');
  expect((await field('acht')).value).toBe('b');
  press('Tab', true);
  await until(() => focused() === 'zwei');
});
