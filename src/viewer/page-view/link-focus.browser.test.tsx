/*
 * Opens a document of 30 pages in a real view and follows links to two of them, checking after
 * each where the focus ends up.
 */
import { afterEach, expect, test } from 'vitest';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../view-fixture.tsx';

let shown: ShownView;
afterEach(() => shown.close());

test('following a bookmark leads the focus to its page, but never away from a field that one types into', async () => {
  const doc = await openTestDocument(await makePages(Array.from({ length: 30 }, () => A5)));
  shown = await showDocument(doc);
  const { linkService, viewer } = shown.entry;
  const [bookmark, field] = [document.createElement('button'), document.createElement('input')];
  shown.host.append(bookmark, field);
  // Pages count from 1 in this test, but from 0 in the viewer and in destinations.
  const textOf = (page: number) => viewer.getPageView(page - 1)?.textLayer?.div;
  const follow = async (page: number) => {
    bookmark.focus();
    await linkService.goToDestination([page - 1, { name: 'Fit' }]);
  };
  await follow(12);
  await until(() => document.activeElement === textOf(12));

  await follow(25);
  field.focus();
  // The focus would move when the text of page 25 arrives, so a check before that proves nothing.
  const isShown = new Promise((resolve) =>
    shown.entry.eventBus.on('textlayerrendered', ({ pageNumber }: { pageNumber: number }) => {
      if (pageNumber === 25) resolve(true);
    }),
  );
  await isShown;
  expect(document.activeElement).toBe(field);
});
