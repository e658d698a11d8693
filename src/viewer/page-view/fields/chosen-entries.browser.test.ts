import { afterEach, expect, test } from 'vitest';
import { documentStore } from '../../../workspace/documents/document-store.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../../view-fixture.tsx';

let shown: ShownView;
afterEach(() => {
  shown.close();
  documentStore.setState({ docs: [], active: null });
});

test('a list in two places of a form is one field, also drawn anew', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const list = pdf.getForm().createDropdown('anrede');
    list.addOptions(['Herr Dr.', 'Herr', 'Frau']);
    for (const y of [200, 400]) list.addToPage(pdf.getPage(0), { x: 20, y, width: 100, height: 20 });
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const find = () => [...shown.host.querySelectorAll<HTMLSelectElement>('.annotationLayer select')];
  const values = () => find().map(({ value }) => value);
  await until(() => find().length === 2);
  const choose = (index: number, value: string) => {
    find()[index].value = value;
    find()[index].dispatchEvent(new Event('input', { bubbles: true }));
  };
  choose(0, 'Herr');
  choose(1, 'Frau');
  expect(values()).toEqual(['Frau', 'Frau']);
  choose(0, 'Herr Dr.');
  expect(values()).toEqual(['Herr Dr.', 'Herr Dr.']);

  const [before] = find();
  shown.entry.viewer.getPageView(0).reset();
  shown.entry.viewer.update();
  await until(() => find().length === 2 && find()[0] !== before);
  expect(values()).toEqual(['Herr Dr.', 'Herr Dr.']);
});
