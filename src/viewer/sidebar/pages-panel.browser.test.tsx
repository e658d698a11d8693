/*
 * Checks the sidebar's page list and the drawing of its pictures where layout, decoded images and
 * object URLs exist. Each test that needs a document opens it with its view through openPages and
 * may mount the panel with showPanel. Both leave their clean-up in one shared list, which is
 * emptied after each test. The panel tests act through the document store, the view commands or
 * DOM events and then wait for the DOM to follow, while the last two call the thumbnail functions
 * directly.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { delay } from '../../pdf/pause.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { TooltipProvider } from '../../ui/controls/tooltip.tsx';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { runDocumentTask } from '../../workspace/documents/document-task.ts';
import { goToPage } from '../view-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../view-fixture.tsx';
import { readViewState } from '../view-store.ts';
import { PagesPanel } from './pages-panel.tsx';
import { renderThumbnail, runThrottled } from './thumbnails.ts';

const cleanUps: (() => void)[] = [];
afterEach(() => {
  // Taking the entries out with splice(0) means that no clean-up runs twice. They run in the order
  // of registration, so the view closes before the panel is unmounted.
  for (const cleanUp of cleanUps.splice(0)) cleanUp();
});

async function openPages(count: number, change?: Parameters<typeof makePages>[1]) {
  const doc = await openTestDocument(await makePages(Array(count).fill(A5), change));
  const shown: ShownView = await showDocument(doc);
  cleanUps.push(shown.close);
  return doc;
}

/**
 * Looks the record up by id on store changes, so a proxy that a test patches in reaches the panel.
 * A record passed in once would keep the old proxy.
 */
function Panel({ id }: { id: string }) {
  const doc = documentStore(({ docs }) => docs.find((record) => record.id === id));
  return doc && <PagesPanel doc={doc} />;
}

function showPanel({ id }: Awaited<ReturnType<typeof openPages>>): HTMLElement {
  const host = document.createElement('div');
  // The fixed height decides how many entries are visible, and the first test measures against
  // these 500 pixels.
  host.style.cssText = 'position:fixed;left:810px;top:0;width:248px;height:500px';
  document.body.append(host);
  const root = createRoot(host);
  root.render(
    <TooltipProvider>
      <Panel id={id} />
    </TooltipProvider>,
  );
  cleanUps.push(() => {
    root.unmount();
    host.remove();
  });
  return host;
}

test('a long document has pictures only near the visible part of the list, which follows the current page', async () => {
  const doc = await openPages(200, (pdf) => {
    // Pages 1 and 2 are called i and ii, the others keep their numbers.
    const styles = [0, { S: 'r' }, 2, { S: 'D', St: 3 }];
    // The second range starts at index 2 with number 3, so index 156 gets the label 157 and label
    // and page number agree again further down.
    pdf.catalog.set(PDFName.of('PageLabels'), pdf.context.obj({ Nums: styles }));
  });
  const host = showPanel(doc);
  const second = await until(() => host.querySelector<HTMLElement>('[aria-label="Seite ii"]'));
  // An A5 entry is 187 + 44 = 231 pixels high, so about three fit into the panel. The limit of ten
  // leaves room for a few beyond the edge, but not for all 200.
  expect(host.querySelectorAll('button[aria-label^="Seite "]').length).toBeLessThan(10);
  // naturalWidth stays 0 until the image is decoded, so this waits for a real picture and not just
  // for the element.
  await until(() => second.querySelector('img')?.naturalWidth);
  second.click();
  await until(() => readViewState(doc.id).page === 2);

  goToPage(doc.id, 157);
  // The entry for page 157 does not exist until the list has scrolled near it, hence the wait
  // before its position is measured.
  const current = await until(() => host.querySelector('[aria-current="page"][aria-label="Seite 157"]'));
  await until(() => {
    const { top, bottom } = current.getBoundingClientRect();
    return top >= 0 && bottom <= 500;
  });
});

test('a page whose fields were filled looks so, before anything is written into the document', async () => {
  const doc = await openPages(1, (pdf) => {
    const box = { x: 20, y: 20, width: 300, height: 300 };
    pdf.getForm().createTextField('name').addToPage(pdf.getPage(0), box);
  });
  const { proxy } = doc;
  const panel = showPanel(doc);
  const picture = await until(() => panel.querySelector('img'));
  const [field] = await (await proxy.getPage(1)).getAnnotations();
  // Asks for the picture anew each time and gives the byte size of its PNG, a cheap measure of how
  // much is drawn on it.
  const sizeOf = async () => (await (await fetch(await renderThumbnail(proxy, 1, 132))).blob()).size;
  const empty = await sizeOf();
  // This changes the cache key from "1:132:0" to "1:132:0:1", so the next call draws again instead
  // of returning the empty page.
  proxy.annotationStorage.setValue(field.id, { value: 'Jürgen' });
  const filled = await sizeOf();
  expect(filled).toBeGreaterThan(1.1 * empty);
  expect(await sizeOf()).toBe(filled);

  const shown = picture.src;
  // Setting the storage value sends no event. The panel listens on the document for input from
  // inside a page of the view, so the event must bubble, and the redraw follows after the typing
  // pause of 500 ms.
  document.querySelector('.pdfViewer .page')!.dispatchEvent(new InputEvent('input', { bubbles: true }));
  await until(() => picture.src !== shown);
});

test('a version that another waiting change replaces at once gets no pictures', async () => {
  const { id, bytes } = await openPages(1);
  const panel = showPanel(getDocument(id)!);
  const first = (await until(() => panel.querySelector('img'))).src;
  const [passing, last] = [await openRenderDocument(bytes), await openRenderDocument(bytes)];
  // Drawing a picture starts with getPage, so a spy on it shows whether anyone began to draw this
  // version.
  const reading = vi.spyOn(passing, 'getPage');
  const { patch } = documentStore.getState();
  // Not awaited, so that the second task is already waiting when the first one puts its proxy into
  // the store.
  void runDocumentTask(id, 'Eintrag', () => patch(id, { proxy: passing }));
  await runDocumentTask(id, 'Eintrag', async () => {
    // Longer than the 80 ms an entry rests before drawing, so a picture of the passing version
    // would have time to start if nothing held it back.
    await delay(300);
    patch(id, { proxy: last });
  });
  await until(() => panel.querySelector('img')!.src !== first);
  expect(reading).not.toHaveBeenCalled();
});

test('a page is drawn once per size, and its picture goes with its document', async () => {
  const { proxy } = await openPages(2);
  const picture = renderThumbnail(proxy, 1, 132);
  // Compares the promises themselves: the second call joins the first while that is still drawing.
  expect(renderThumbnail(proxy, 1, 132)).toBe(picture);
  const address = await picture;
  expect((await fetch(address)).ok).toBe(true);
  // picturesOf has wrapped this destroy, which now also revokes the addresses of the document's
  // pictures. Fetching a revoked address fails.
  await proxy.loadingTask.destroy();
  await expect(fetch(address)).rejects.toThrow();
});

test('two tasks run at once, the others in the order in which they came, also after a failure', async () => {
  const started: number[] = [];
  // Filled in the order of starting, which here is also the order of the tasks, so finish[2] ends
  // task 2.
  const finish: (() => void)[] = [];
  const tasks = [0, 1, 2, 3].map((index) =>
    runThrottled(async () => {
      started.push(index);
      await new Promise<void>((resolve) => finish.push(resolve));
      if (index === 0) throw new Error('broken');
      return index;
    }),
  );
  // Attached before any task ends, so that the failure of task 0 doesn't count as an unhandled
  // rejection.
  const outcome = Promise.allSettled(tasks);
  await expect.poll(() => started).toEqual([0, 1]);
  finish[0]();
  await expect.poll(() => started).toEqual([0, 1, 2]);
  // Task 1 still holds its place here, so task 3 can only start in the one that task 2 gives up.
  finish[2]();
  await expect.poll(() => started).toEqual([0, 1, 2, 3]);
  finish[1]();
  finish[3]();
  expect((await outcome).map(({ status }) => status)).toEqual(['rejected', 'fulfilled', 'fulfilled', 'fulfilled']);
});
