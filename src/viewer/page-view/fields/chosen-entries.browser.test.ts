/*
 * Checks the two kinds of choice in a form whose places have to agree: a list that stands twice on
 * a page, and radio options of which the form lists only one. Each test builds its own PDF, shows
 * it and works on the engine's real fields, then reads either the shown values or the annotation
 * storage.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { documentStore } from '../../../workspace/documents/document-store.ts';
import { storageOf } from '../../../workspace/documents/pending-input.ts';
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
  // Looked up anew each time, because drawing the page again replaces the elements.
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
  // The page is dropped and drawn again, so its lists must be filled from the storage. Waiting for
  // another first element keeps the old lists from passing the check. "Herr" is part of "Herr Dr."
  // and stands after it in the options, so a partial match would show the wrong entry.
  shown.entry.viewer.getPageView(0).reset();
  shown.entry.viewer.update();
  await until(() => find().length === 2 && find()[0] !== before);
  expect(values()).toEqual(['Herr Dr.', 'Herr Dr.']);
});

test('of options that the form lists only in part, one stays chosen', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const group = pdf.getForm().createRadioGroup('Weise');
    for (const [x, name] of [
      [20, 'Bar'],
      [60, 'Karte'],
    ] as const) {
      group.addOptionToPage(name, pdf.getPage(0), { x, y: 200, width: 14, height: 14 });
    }
    const { dict } = group.acroField;
    const options = group.acroField.getWidgets().map((widget) => widget.dict);
    // Each option takes over the group's name, type and flags and loses its parent, so it is a
    // field by itself. The form's own list then names just the first, "Bar".
    for (const option of options) {
      for (const key of ['T', 'FT', 'Ff']) option.set(PDFName.of(key), dict.get(PDFName.of(key))!);
      option.delete(PDFName.of('Parent'));
    }
    pdf.getForm().acroForm.dict.set(PDFName.of('Fields'), pdf.context.obj([pdf.context.getObjectRef(options[0])!]));
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  const find = () => [...shown.host.querySelectorAll<HTMLInputElement>('.annotationLayer input[type=radio]')];
  await until(() => find().length === 2);
  const [cash, card] = find();
  card.click();
  cash.click();
  // Choosing the card first stores true for it. When cash is chosen, leaveOtherOptions has to set
  // that to false, or both would be saved as chosen.
  const stored = [cash, card].map(({ dataset }) => storageOf(doc.proxy).getRawValue(dataset.elementId!)?.value);
  expect(stored).toEqual([true, false]);
  // The frame that it gets under the pointer or a finger would be a square around it.
  expect(getComputedStyle(cash).borderRadius).toBe('50%');
});
