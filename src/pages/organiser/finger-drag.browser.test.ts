/*
 * Drives dragPagesByFinger in a real browser with touch events built by hand. A document of three
 * pages, told apart by their widths, is opened and shown as three plain tiles. The first tile is
 * held until it is picked up, taken out of the grid, and then the finger moves to the last tile
 * and lets go. The widths of the rewritten document show where the page went.
 */
import { afterEach, expect, test } from 'vitest';
import { makePages, until } from '../../viewer/view-fixture.tsx';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { dragPagesByFinger } from './finger-drag.ts';
import { createOrganiser } from './organiser-store.ts';

const area = document.createElement('div');
afterEach(() => {
  area.remove();
  documentStore.setState({ docs: [], active: null });
});

test('a page that is scrolled out of the grid while a finger holds it still follows, and is put down', async () => {
  const widths = [100, 200, 300];
  const id = (await openDocumentBytes('Mappe.pdf', await makePages(widths.map((width) => [width, 400]))))!;
  area.innerHTML = widths.map((_, index) => `<div data-page="${index}" style="height: 40px"></div>`).join('');
  document.body.replaceChildren(area);
  const stop = dragPagesByFinger(area, createOrganiser(id, getDocument(id)!.proxy));
  const [held, , last] = area.children;
  const send = (type: string, on: Element) => {
    const { right: clientX, top: clientY } = on.getBoundingClientRect();
    // Touch events keep going to the element where the touch began, so the target stays the held
    // tile while the coordinates come from the tile under the finger. Two pixels inside the right
    // edge means the gap behind that tile.
    const touch = new Touch({ identifier: 1, target: held, clientX: clientX - 2, clientY: clientY + 9 });
    const touches = type === 'touchend' ? [] : [touch];
    held.dispatchEvent(new TouchEvent(type, { touches, changedTouches: [touch], bubbles: true, cancelable: true }));
  };
  send('touchstart', held);
  // Longer than the hold of 350 ms. A far move before that would count as scrolling and end the
  // gesture.
  await new Promise((resolve) => setTimeout(resolve, 500));
  // From here on its events no longer bubble to the area, so only the listeners put on the tile
  // itself can answer.
  held.remove();
  send('touchmove', last);
  send('touchend', last);
  const pages = () => getDocument(id)!.proxy;
  // The drop is written asynchronously, so the old proxy is kept to notice when a new one takes
  // its place.
  const before = pages();
  await until(() => pages() !== before);
  const views = await Promise.all([1, 2, 3].map(async (number) => (await pages().getPage(number)).view[2]));
  expect(views).toEqual([200, 300, 100]);
  stop();
});
