/*
 * Opens a drawn page with two lists in a real viewer and plays a person's steps by dispatching
 * events. An entry goes from the typed line into the list and the bytes to be saved, and must
 * return when the page is drawn anew. The steps build on each other, so their order matters.
 */
import { afterEach, expect, test } from 'vitest';
import { loadPdf } from '../../pdf/document.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../../viewer/view-fixture.tsx';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { collectFieldValues } from '../exchange/field-values.ts';
import { takeOwnEntries } from './live-own-entries.ts';

let shown: ShownView;
afterEach(() => {
  shown.close();
  documentStore.setState({ docs: [], active: null });
});

test("a list that takes a text of one's own lets people type it, and only such a list", async () => {
  const bytes = await makePages([A5], (pdf) => {
    for (const [index, name] of ['kasse', 'anrede'].entries()) {
      const list = pdf.getForm().createDropdown(name);
      list.addOptions(['AOK', 'Barmer']);
      if (index === 0) list.enableEditing();
      list.addToPage(pdf.getPage(0), { x: 20, y: 200 + index * 100, width: 100, height: 20 });
    }
  });
  const doc = await openTestDocument(bytes);
  shown = await showDocument(doc);
  takeOwnEntries(shown.entry, new AbortController().signal);
  const list = (name: string) => shown.host.querySelector<HTMLSelectElement>(`.annotationLayer select[name=${name}]`)!;
  // Four are the two options, the engine's blank one and the added choice. All lists of a page get
  // theirs in one pass, so "anrede" is settled by then too.
  await until(() => list('kasse')?.options.length === 4);
  expect(list('anrede').options).toHaveLength(3);
  const choose = (index: number) => {
    list('kasse').selectedIndex = index;
    list('kasse').dispatchEvent(new Event('input', { bubbles: true }));
  };
  // Index 3 is the added choice. The line opens while the event is dispatched, so it can be looked
  // up without waiting.
  choose(3);
  const line = list('kasse').parentElement!.querySelector('input')!;
  for (const text of ['I', 'IK', 'IKK Süd']) {
    line.value = text;
    line.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: 'insertText' }));
  }
  const saved = async () => collectFieldValues(await loadPdf(await currentBytes(doc))).get('kasse');
  expect(await saved()).toEqual(['IKK Süd']);

  // Drawing the page anew discards its list, so the entry can only come back from the document's
  // storage.
  shown.entry.viewer.getPageView(0).reset();
  shown.entry.viewer.update();
  await until(() => list('kasse')?.value === 'IKK Süd');
  expect([...list('kasse').options].map(({ text }) => text)).not.toContain('IK');
});
