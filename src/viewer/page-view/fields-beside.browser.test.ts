/*
 * Shows two views at once and checks what an entry in one does to the other. The form of another
 * document keeps its values, while a view of the same proxy follows. Listeners have run by the
 * time dispatchEvent returns, so the values are compared without waiting.
 */
import { afterEach, expect, test } from 'vitest';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { makeForm } from '../../workspace/documents/fixtures/form.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../view-fixture.tsx';

const shown: ShownView[] = [];
afterEach(() => {
  // Emptying the shared array keeps the next test from closing these views again.
  for (const view of shown.splice(0)) view.close();
  documentStore.setState({ docs: [], active: null });
});

test('typing into a form leaves the same form of another document beside it alone', async () => {
  const bytes = await makeForm();
  const fields = [];
  for (const doc of [await openTestDocument(bytes), await openTestDocument(bytes)]) {
    const view = await showDocument(doc);
    shown.push(view);
    const find = (name: string) => view.host.querySelector<HTMLInputElement>(`.annotationLayer input[name="${name}"]`);
    fields.push({ name: await until(() => find('name')), post: await until(() => find('post')) });
  }
  const [first, second] = fields;
  second.name.value = 'Grace';
  second.name.dispatchEvent(new Event('input', { bubbles: true }));
  second.post.click();
  expect([first.name.value, first.post.checked]).toEqual(['Ada', true]);
  expect([second.name.value, second.post.checked]).toEqual(['Grace', false]);
});

test('an entry chosen from a list shows in the other view of the same document', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const list = pdf.getForm().createDropdown('land');
    list.addOptions(['Bayern', 'Hessen']);
    list.addToPage(pdf.getPage(0), { x: 20, y: 200, width: 100, height: 20 });
  });
  const [doc, twin] = [await openTestDocument(bytes), await openTestDocument(bytes)];
  // With a proxy each, the two would count as different documents and the choice would stay in one
  // view. The list stands in one place only, so the other view gets it from the restoring in
  // guardFieldsBeside.
  documentStore.getState().patch(twin.id, { proxy: doc.proxy });
  const lists = [];
  for (const each of [doc, twin]) {
    const view = await showDocument(each);
    shown.push(view);
    lists.push(await until(() => view.host.querySelector<HTMLSelectElement>('.annotationLayer select')));
  }
  lists[1].value = 'Hessen';
  lists[1].dispatchEvent(new Event('input', { bubbles: true }));
  expect(lists[0].value).toBe('Hessen');
});
