/*
 * Renders the apply footer alone for a document of one page and follows its button while a marking
 * is held open by a promise that the test resolves itself. The marks given to the footer were read
 * before that marking and stay the same, so what the button does afterwards comes from the store
 * of marks in work.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { numberedPages } from '../../../pages/pages-fixture.ts';
import { savePdf } from '../../../pdf/document.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { applyQuestionStore, markPlaces, redactionMarksOf } from './mark-commands.ts';
import { ApplyFooter } from './marks-section.tsx';

test('marks can be applied while the first one is still being written, and not where there are none', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(1))))!;
  const doc = getDocument(id)!;
  const marks = await redactionMarksOf(doc);
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  // Rendered synchronously, as the next line already looks for the button in the page.
  flushSync(() => root.render(<ApplyFooter doc={doc} marks={marks} />));
  const button = document.querySelector('button')!;
  expect(button.disabled).toBe(true);
  let place = () => {};
  const places = new Promise<Awaited<Parameters<typeof markPlaces>[2]>>((resolve) => {
    place = () => resolve([{ page: 1, rect: [20, 30, 80, 60] }]);
  });
  // Awaited only further down: its places arrive with `place()`, so waiting here would not end.
  const writing = markPlaces(id, 'Text markieren', places, { reason: '' });
  await expect.poll(() => button.disabled).toBe(false);
  button.click();
  expect(applyQuestionStore.getState()[id]).toBe(true);
  place();
  await writing;
  // The view here still has the count before.
  await expect.poll(() => button.disabled).toBe(true);
  root.unmount();
  documentStore.setState({ docs: [], active: null });
});
