/*
 * Drives a real document view in the browser and checks what a text selection over many pages
 * yields when copied. Each test builds a document, shows it, scrolls pages into view to get at
 * their text nodes, and then dispatches a copy event by hand. The clipboard's write is replaced by
 * a spy, so the copied text is read back from the item handed to it. Both tests share the shown
 * view, which is closed after each.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { getPageView } from '../registry.ts';
import { A5, makePages, openTestDocument, pageDrawn, type ShownView, showDocument, until } from '../view-fixture.tsx';
import { onLetters } from './letter-quads.ts';
import { longSelectionText } from './long-selection.ts';
import { selectionQuads } from './selection-quads.ts';

/** Points. Page numbers are of different width, and letters on the screen of another typeface. */
const SAME_PLACE = 20;

let shown: ShownView;
afterEach(() => shown.close());

/** Scrolls there as a wheel does. */
const textOf = async (page: number) => {
  getPageView(shown.entry, page)!.div.scrollIntoView();
  const { div } = await pageDrawn(shown.entry, page);
  return div.querySelector('.textLayer span')!.firstChild!;
};

test('a selection stands while its start is scrolled far away, and copies pages that were never drawn', async () => {
  const pages = 30;
  const doc = await openTestDocument(await makePages(Array(pages).fill(A5)));
  shown = await showDocument(doc);
  const { viewer } = shown.entry;
  const lines = (from: number, to: number) =>
    Array.from({ length: to - from + 1 }, (_, index) => `Seite ${from + index}`);
  const selected = () =>
    getSelection()!
      .toString()
      .split(/\s*\n\s*/);

  const first = await textOf(1);
  getSelection()!.setBaseAndExtent(first, 0, first, 7);
  // Page by page, so that each text layer is there when the selection passes it. The anchor stays
  // at the start of page 1.
  for (let page = 2; page <= 15; page++) {
    const text = await textOf(page);
    getSelection()!.extend(text, `Seite ${page}`.length);
  }
  expect(viewer.getCachedPageViews().has(viewer.getPageView(0))).toBe(false);
  expect(selected()).toEqual(lines(1, 15));
  // Null leaves the copying to the browser: every selected page still has its text layer, even
  // page 1, which the cache has dropped.
  expect(longSelectionText()).toBeNull();

  // Jumps from page 15 to 30, so pages between are selected without being drawn. Offset 5 ends
  // after "Seite", hence the last entry without a number.
  getSelection()!.extend(await textOf(pages), 5);
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  document.dispatchEvent(new ClipboardEvent('copy'));
  const copied = await write.mock.lastCall![0][0].getType('text/plain');
  expect((await copied.text()).split(/\s*\n\s*/)).toEqual([...lines(1, pages - 1), 'Seite']);
  // What is marked has to reach as far as what is copied.
  const marked = await onLetters(viewer.pdfDocument!, selectionQuads(doc.id));
  expect(marked.map(({ page, quads }) => [page, quads.length])).toEqual(
    lines(1, pages).map((_, index) => [index + 1, 1]),
  );
  // Index 27 is page 28, one of those jumped over.
  const [drawn, undrawn] = [marked[0].quads[0], marked[pages - 3].quads[0]];
  for (const [index, value] of drawn.entries()) expect(Math.abs(undrawn[index] - value)).toBeLessThan(SAME_PLACE);

  // Nothing holds the text any longer.
  getSelection()!.removeAllRanges();
  await textOf(20);
  await until(() => !viewer.getPageView(0).div.querySelector('.textLayer'));
});

test('"Alles auswählen" copies every page, and asks for the clipboard at once, as Safari demands', async () => {
  shown = await showDocument(await openTestDocument(await makePages([A5, A5, A5])));
  await textOf(1);
  getSelection()!.selectAllChildren(document.body);
  const write = vi.spyOn(navigator.clipboard, 'write').mockResolvedValue();
  // The spy may still hold the call of the test before, which would break the count below.
  write.mockClear();
  document.dispatchEvent(new ClipboardEvent('copy'));
  // Nothing is awaited since the event, so a write that came only after reading the pages would
  // fail here.
  expect(write).toHaveBeenCalledOnce();
  const copied = await write.mock.lastCall![0][0].getType('text/plain');
  expect((await copied.text()).split(/\s*\n\s*/)).toEqual(['Seite 1', 'Seite 2', 'Seite 3']);
});
