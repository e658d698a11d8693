/*
 * Checks in a browser where pages, focus and selection stand after the document on display has
 * changed. Typically a generated PDF is shown and brought into some state, then its bytes are
 * swapped or the view is left, resized or turned, and the outcome is read from the DOM and the
 * view state. Since pages are drawn asynchronously, pageDrawn and until mark the moments at which
 * a check makes sense. The view on display is kept in one shared variable for the clean-up, so a
 * test that leaves its view and comes back has to assign it anew.
 */
import { AnnotationEditorParamsType } from 'pdfjs-dist';
import { flushSync } from 'react-dom';
import { afterEach, expect, test } from 'vitest';
import { openRenderDocument } from '../pdf/render-document.ts';
import { documentStore, getDocument } from '../workspace/documents/document-store.ts';
import { draw } from '../workspace/documents/fixtures/form.ts';
import { getPageView, getViewer, type ViewerEntry } from './registry.ts';
import { goToPage, rotateView, setScrollMode, setSpreadMode, setZoom, updateEditorParams } from './view-commands.ts';
import {
  A3,
  A5,
  beginTextBox,
  makePages,
  openTestDocument,
  pageDrawn,
  type ShownView,
  showDocument,
  swapBytes,
  until,
} from './view-fixture.tsx';
import { readViewState } from './view-store.ts';

let shown: ShownView | undefined;
// Runs after a failed test too, so neither an open view nor the reduced motion that one case sets
// on the root element reaches the next test.
afterEach(() => {
  shown?.close();
  shown = undefined;
  delete document.documentElement.dataset.motion;
});

/** Where a page stands on the screen. */
function placeOf(entry: ViewerEntry, page: number) {
  const { left, top, width } = getPageView(entry, page)!.div.getBoundingClientRect();
  // Whole pixels, so that fractions don't fail a comparison. The width is included because it
  // shows a changed zoom.
  return [left, top, width].map(Math.round);
}

/**
 * 31 pages, of which only the first is small: if unread pages were given the size of page 1, page
 * 20 would stand much too high.
 */
const MIXED = [A5, ...Array<typeof A3>(30).fill(A3)];

test.each([
  ['scrolling down', () => {}],
  ['one page at a time', (id: string) => setScrollMode(id, 'page')],
  ['two pages side by side', (id: string) => setSpreadMode(id, 'odd')],
  ['sideways', (id: string) => setScrollMode(id, 'horizontal')],
  ['with less motion', () => (document.documentElement.dataset.motion = 'reduce')],
])('an edit and its undo leave page, offset and zoom as they were, %s', async (_name, lay) => {
  const before = await makePages(MIXED);
  const after = await makePages(MIXED, (pdf) => pdf.getPage(19).drawText('Neu', { x: 40, y: 900 }));
  const doc = await openTestDocument(before);
  shown = await showDocument(doc);
  const { entry } = shown;
  await until(() => entry.viewer.pageViewsReady);
  // Chosen on the small first page, so that it would give another size on page 20.
  setZoom(doc.id, 'page-fit');
  lay(doc.id);
  goToPage(doc.id, 20);
  await pageDrawn(entry, 20);
  // Away from the top of the page, as a view that merely went back to page 20 would otherwise
  // pass.
  entry.container.scrollTop += 217;
  const place = placeOf(entry, 20);
  const { scale } = readViewState(doc.id);

  // The edited bytes come first and then the original ones, which stands for the undo.
  for (const bytes of [after, before]) {
    await swapBytes(doc.id, bytes);
    await until(() => entry.viewer.pdfDocument === getDocument(doc.id)!.proxy && entry.viewer.pagesCount > 0);
    // Checked as soon as the new pages are set up, and again below when all are read and the
    // frozen picture is gone: page sizes that come in late could still move page 20 in between.
    expect(placeOf(entry, 20)).toEqual(place);
    await pageDrawn(entry, 20);
    await until(() => entry.viewer.pageViewsReady);
    await until(() => !entry.container.querySelector('.pv-freeze'));
    expect(placeOf(entry, 20)).toEqual(place);
    expect(readViewState(doc.id)).toMatchObject({ page: 20, pages: 31, scaleValue: 'page-fit' });
    expect(readViewState(doc.id).scale).toBeCloseTo(scale, 5);
    expect(getDocument(doc.id)!.page).toBe(20);
  }
});

test('what was drawn on the pages is there again when the view comes back', async () => {
  const doc = await openTestDocument(await makePages([A3]));
  shown = await showDocument(doc);
  draw(doc, 'a', 40);
  shown.leave();
  await until(() => getDocument(doc.id)!.undo.length === 1);
  shown = await showDocument(doc);
  // This class belongs to an annotation that the PDF itself holds, not to a drawing still open in
  // the editor, so the stroke must have been written into the document.
  await until(() => shown!.host.querySelector('.inkAnnotation'));
});

test('a text box has the chosen size also where that was set before the page was drawn', async () => {
  const bytes = await makePages([A5]);
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const setEarly = () => updateEditorParams(doc.id, AnnotationEditorParamsType.FREETEXT_SIZE, 28);
  // Registered before the swap, so it catches the editor manager of the new version: size 28 is
  // set when that manager exists but the page isn't drawn yet.
  shown.entry.eventBus.on('annotationeditoruimanager', setEarly, { once: true });
  await swapBytes(doc.id, bytes);
  await beginTextBox(shown, doc.id);
  expect((document.activeElement as HTMLElement).style.fontSize).toContain('28px');
});

test('an edit at the very end of a document with a smaller last page leaves the view there', async () => {
  const pages = [A3, A3, A5];
  const doc = await openTestDocument(await makePages(pages));
  shown = await showDocument(doc);
  const { entry } = shown;
  await until(() => entry.viewer.pageViewsReady);
  // Small enough that the page before reaches into the view too.
  setZoom(doc.id, '0.5');
  goToPage(doc.id, 3);
  // The browser limits this to the greatest possible offset, which is the very end.
  entry.container.scrollTop = entry.container.scrollHeight;
  await pageDrawn(entry, 3);
  await pageDrawn(entry, 2);
  // Page 3 is measured, while takePosition anchors the view to the first page that reaches into
  // it, here an earlier one. The offset has to hold across both pages.
  const place = placeOf(entry, 3);
  await swapBytes(doc.id, await makePages(pages, (pdf) => pdf.getPage(2).drawText('Neu', { x: 40, y: 200 })));
  await until(() => entry.viewer.pdfDocument === getDocument(doc.id)!.proxy && entry.viewer.pagesCount > 0);
  await pageDrawn(entry, 3);
  expect(placeOf(entry, 3)).toEqual(place);
});

test('a page that is asked for while an edit is being installed is shown after it', async () => {
  const bytes = await makePages(Array(12).fill(A3));
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const { entry } = shown;
  goToPage(doc.id, 3);
  await pageDrawn(entry, 3);
  const proxy = await openRenderDocument(bytes);
  // flushSync makes React render the new proxy at once, so the next lines run when the old pages
  // are gone and the new ones not yet set up. The jump to page 9 falls into this gap and must win
  // over the kept position on page 3.
  flushSync(() => documentStore.getState().patch(doc.id, { proxy }));
  expect(entry.viewer.pagesCount).toBe(0);
  goToPage(doc.id, 9);
  await pageDrawn(entry, 9);
  expect(readViewState(doc.id).page).toBe(9);
});

test('a version that comes before the last one has its pages is shown at the same page', async () => {
  const bytes = await makePages(Array(8).fill(A3));
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const { entry } = shown;
  goToPage(doc.id, 5);
  await pageDrawn(entry, 5);
  // Both proxies are opened before the loop begins, so nothing is awaited between the two patches
  // and the second version arrives before the first has its pages.
  for (const proxy of [await openRenderDocument(bytes), await openRenderDocument(bytes)]) {
    flushSync(() => documentStore.getState().patch(doc.id, { proxy }));
  }
  await until(() => entry.viewer.pagesCount > 0);
  expect(getPageView(entry, 5)!.div.checkVisibility()).toBe(true);
  await pageDrawn(entry, 5);
  expect(readViewState(doc.id).page).toBe(5);
});

test('a document that comes right after an edit of another one is not covered by it', async () => {
  const edited = await openTestDocument(await makePages([A3, A3]));
  const next = await openTestDocument(await makePages([A5]));
  shown = await showDocument(edited);
  const { container } = shown.entry;
  container.focus();
  await swapBytes(edited.id, await makePages([A3, A3], (pdf) => pdf.getPage(0).drawText('Neu', { x: 40, y: 900 })));
  // The other document has to come while the picture of the edited one still covers the view;
  // waiting for that picture catches the moment.
  await until(() => container.querySelector('.pv-freeze'));
  shown.change(next);
  const entry = await until(() => readViewState(next.id).ready && getViewer(next.id));
  expect(shown.host.querySelector('.pv-freeze')).toBeNull();
  await pageDrawn(entry, 1);
  // The edited document had two pages and this one has a single page, so a page left behind would
  // show in the count.
  expect(shown.host.querySelectorAll('.page')).toHaveLength(1);
  expect(getViewer(edited.id)).toBeUndefined();
  // The keys scroll on without a click.
  expect(document.activeElement).toBe(entry.container);
  documentStore.getState().remove(next.id);
});

test('selected text stays selected through an edit, and a changed text does not', async () => {
  const doc = await openTestDocument(await makePages([A5, A5]));
  shown = await showDocument(doc);
  const selectText = async () => {
    const { div } = await pageDrawn(shown!.entry, 1);
    const text = div.querySelector('.textLayer span')!.firstChild!;
    // Anchor 5 and focus 1 select backwards: in a text that begins with "Seite", offsets 1 to 5
    // give "eite". The focus offset of 1 checked later shows that the direction is kept as well.
    getSelection()!.setBaseAndExtent(text, 5, text, 1);
  };
  await selectText();
  await swapBytes(doc.id, await makePages([A5, A5], (pdf) => pdf.getPage(0).drawText('Darunter', { x: 40, y: 100 })));
  await until(() => getSelection()!.toString() === 'eite');
  expect(getSelection()!.focusOffset).toBe(1);

  await swapBytes(doc.id, await makePages([[300, 300]]));
  await until(() => readViewState(doc.id).pages === 1);
  await pageDrawn(shown.entry, 1);
  await selectText();
  // The page keeps its size of 300 by 300, so only the text differs. Restoring the bare offsets 1
  // to 5 would select "anz " in "Ganz neu"; the selection has to be empty instead.
  await swapBytes(
    doc.id,
    await makePages([], (pdf) => pdf.addPage([300, 300]).drawText('Ganz neu', { x: 40, y: 200 })),
  );
  await until(
    () => shown!.entry.viewer.pdfDocument === getDocument(doc.id)!.proxy && shown!.entry.viewer.pagesCount > 0,
  );
  await pageDrawn(shown.entry, 1);
  expect(getSelection()!.toString()).toBe('');
});

test('the caret stays in a text editor that opens on a selected word while an edit is still being drawn', async () => {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  const { entry } = shown;
  const { div } = await pageDrawn(entry, 1);
  const text = div.querySelector('.textLayer span')!.firstChild!;
  getSelection()!.setBaseAndExtent(text, 1, text, 5);
  const editor = document.createElement('div');
  editor.contentEditable = 'true';
  editor.textContent = 'Seite';
  // The promise is made before the swap, so that the event can't be missed.
  const layerDrawn = new Promise((resolve) => entry.eventBus.on('textlayerrendered', resolve));
  // The editor takes focus and caret after the new pages are set up and before their text layer is
  // drawn. A selection brought back to the page with that layer would pull the caret out of the
  // editor.
  entry.eventBus.on('pagesinit', () => {
    document.body.append(editor);
    editor.focus();
    getSelection()!.collapse(editor.firstChild, 5);
  });
  await swapBytes(doc.id, await makePages([A5], (pdf) => pdf.getPage(0).drawText('Neu', { x: 40, y: 100 })));
  await layerDrawn;
  await pageDrawn(entry, 1);
  // Read before the editor is removed, since removing it would move the selection out of it.
  const { anchorNode, anchorOffset } = getSelection()!;
  editor.remove();
  expect([anchorNode, anchorOffset]).toEqual([editor.firstChild, 5]);
});

test('whoever goes through the pages by key stays on theirs through an edit, unless they left it meanwhile', async () => {
  const doc = await openTestDocument(
    await makePages([A5, A5], (pdf) =>
      pdf.getForm().createCheckBox('Ja').addToPage(pdf.getPage(1), { x: 40, y: 400, width: 20, height: 20 }),
    ),
  );
  shown = await showDocument(doc);
  const { entry } = shown;
  goToPage(doc.id, 2);
  for (const place of ['.textLayer', 'input[type="checkbox"]']) {
    const find = () => getPageView(entry, 2)?.div.querySelector<HTMLElement>(place);
    const before = await until(find);
    before.focus();
    await swapBytes(doc.id, doc.bytes);
    // A swap makes the elements of the page anew. The focus therefore has to be on another element
    // than before, and on the one that the page holds now.
    await until(() => document.activeElement !== before && document.activeElement === find());
  }
  const button = document.createElement('button');
  document.body.append(button);
  await swapBytes(doc.id, doc.bytes);
  // The focus is still on the checkbox when the edit comes and leaves it only afterwards, so
  // bringing it back to the page would take it from the button.
  button.focus();
  await until(() => getPageView(entry, 2)?.div.querySelector('input[type="checkbox"]'));
  await pageDrawn(entry, 2);
  expect(document.activeElement).toBe(button);
  button.remove();
});

test('a turned view stays at its page', async () => {
  // Turned by 90 degrees, a page of 300 by 900 is a third as high at the same zoom, so the 19
  // pages before page 20 shift it far from its old scroll offset.
  const doc = await openTestDocument(await makePages(Array(30).fill([300, 900])));
  shown = await showDocument(doc);
  await until(() => shown!.entry.viewer.pageViewsReady);
  goToPage(doc.id, 20);
  for (const rotation of [90, 180, 90]) {
    // rotateView takes the difference to the present turn: the steps are 90, 90 and then -90, so
    // turning back is covered too.
    rotateView(doc.id, rotation - readViewState(doc.id).rotation);
    await pageDrawn(shown.entry, 20);
    expect(readViewState(doc.id)).toMatchObject({ rotation, page: 20 });
    expect(Math.abs(placeOf(shown.entry, 20)[1])).toBeLessThan(30);
  }
});

test('a jump while the view gets another size leads to its page', async () => {
  const doc = await openTestDocument(await makePages(Array(30).fill(A3)));
  shown = await showDocument(doc);
  const { entry, host } = shown;
  await until(() => entry.viewer.pageViewsReady);
  setZoom(doc.id, 'page-width');
  const { scale } = readViewState(doc.id);
  // The view hears of its size first, and fits the pages in the next frame.
  const resizing = new ResizeObserver(() => host.offsetWidth < 800 && goToPage(doc.id, 20));
  resizing.observe(entry.container);
  host.style.width = '600px';
  // The scale falls only when the pages have been fitted to the narrower view, which is the step
  // that could undo the jump.
  await until(() => readViewState(doc.id).scale < scale);
  resizing.disconnect();
  await pageDrawn(entry, 20);
  expect(readViewState(doc.id).page).toBe(20);
});

test('a document shown again has its zoom, layout, turn and place; a page read elsewhere meanwhile counts', async () => {
  const doc = await openTestDocument(await makePages(MIXED));
  shown = await showDocument(doc);
  await until(() => shown!.entry.viewer.pageViewsReady);
  setZoom(doc.id, '0.75');
  setSpreadMode(doc.id, 'odd');
  rotateView(doc.id, 90);
  goToPage(doc.id, 20);
  shown.entry.container.scrollTop += 120;
  await pageDrawn(shown.entry, 20);
  const place = placeOf(shown.entry, 20);
  const look = { scaleValue: '0.75', spread: 'odd', rotation: 90 };

  shown.leave();
  shown = await showDocument(doc);
  await until(() => shown!.entry.viewer.pageViewsReady);
  expect(readViewState(doc.id)).toMatchObject({ ...look, page: 20 });
  for (const [index, value] of placeOf(shown.entry, 20).entries()) {
    // On leaving, the place is taken from what the engine noted while scrolling and not measured,
    // so two pixels of difference are allowed here, where the edits above ask for equal numbers.
    expect(Math.abs(value - place[index])).toBeLessThanOrEqual(2);
  }

  shown.leave();
  // The page changes while no view is open, so it differs from the kept 20. returnToPosition then
  // keeps zoom, layout and turn but sets the offset from the top to 0: page 8 has to stand at the
  // top, without the 120 pixels scrolled on page 20.
  documentStore.getState().patch(doc.id, { page: 8 });
  shown = await showDocument(doc);
  expect(readViewState(doc.id)).toMatchObject({ ...look, page: 8 });
  expect(Math.abs(placeOf(shown.entry, 8)[1])).toBeLessThan(2);
});

test('pages that follow the size of the view fit into it, whatever the layout', async () => {
  const doc = await openTestDocument(await makePages(Array(6).fill(A5)));
  shown = await showDocument(doc);
  const { container, viewer } = shown.entry;
  await until(() => viewer.pageViewsReady);
  for (const scroll of ['vertical', 'wrapped', 'page'] as const) {
    for (const spread of ['none', 'odd'] as const) {
      setScrollMode(doc.id, scroll);
      setSpreadMode(doc.id, spread);
      for (const zoom of ['page-fit', 'page-width']) {
        setZoom(doc.id, zoom);
        // Equal widths mean that nothing reaches out sideways. The settings stand in both arrays
        // only so that a failure names its combination, one of twelve.
        expect([scroll, spread, zoom, container.scrollWidth]).toEqual([scroll, spread, zoom, container.clientWidth]);
      }
    }
  }
  setScrollMode(doc.id, 'vertical');
  setSpreadMode(doc.id, 'none');
  container.scrollTop += 300;
  // Read after scrolling, as 300 pixels may have led on to another page.
  const { page } = readViewState(doc.id);
  setZoom(doc.id, 'page-fit');
  expect(placeOf(shown.entry, page)[1]).toBe(0);
  setZoom(doc.id, 'page-width');
  // Beside the page there is some of the background to see.
  expect(placeOf(shown.entry, 1)[0]).toBeGreaterThan(10);
});
