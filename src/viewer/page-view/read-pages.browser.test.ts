/*
 * Runs the reading of pages in a real view, once with an edit that overtakes it and once with a
 * damaged page. Each test opens its view into `shown`, which is closed after it.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { toastStore } from '../../ui/notify.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import type { PageView } from '../registry.ts';
import {
  A3,
  A5,
  makePages,
  openTestDocument,
  type ShownView,
  showDocument,
  swapBytes,
  until,
} from '../view-fixture.tsx';

let shown: ShownView | undefined;
afterEach(() => shown?.close());

test('pages of the state before an edit that are read late never get into the edited document', async () => {
  const doc = await openTestDocument(await makePages([A5, A5, A5]));
  const { proxy } = doc;
  const read = proxy.getPage.bind(proxy);
  let isAsked = false;
  let letThrough = () => {};
  const held = new Promise<void>((resolve) => {
    letThrough = resolve;
  });
  // Page 1 passes at once, because the others are asked for only after it has been drawn.
  proxy.getPage = async (page) => {
    if (page === 1) return read(page);
    isAsked = true;
    await held;
    return read(page);
  };
  shown = await showDocument(doc);
  const { viewer, eventBus } = shown.entry;
  // If the swap came before this, no old page would be on its way and the test would prove
  // nothing.
  await until(() => isAsked);

  // The late pages arrive as soon as the new ones stand, before those are read themselves.
  eventBus.on('pagesinit', letThrough, { once: true });
  await swapBytes(doc.id, await makePages([A3, A3, A3]));
  const edited = getDocument(doc.id)!.proxy;
  await until(() => viewer.pdfDocument === edited && viewer.pagesCount > 0 && viewer.pageViewsReady);

  for (const page of [1, 2, 3]) {
    const view = viewer.getPageView(page - 1) as PageView;
    // The engine hands out one object per page of a document, so identity tells which state the
    // page comes from.
    expect(view.pdfPage === (await edited.getPage(page)), `page ${page} is the edited one`).toBe(true);
  }
});

test('a page whose drawing breaks off says that something may be missing', async () => {
  const bytes = await makePages([A5], (pdf) => {
    // A closing parenthesis without its opening one stands between two rectangles.
    const contents = pdf.context.register(pdf.context.stream('0 0 99 99 re f ) 0 200 99 99 re f'));
    pdf.getPage(0).node.set(PDFName.of('Contents'), contents);
  });
  shown = await showDocument(await openTestDocument(bytes));
  const isSaid = () => toastStore.getState().toasts.some(({ text }) => text.includes('auf Seite 1 beschädigt'));
  await until(isSaid);
});
