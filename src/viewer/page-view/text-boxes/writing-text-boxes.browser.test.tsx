/*
 * Plays out in a real browser what happens to a text box while it is being written: saving, a
 * crash, a change of focus and undo. `openWithTextBox` leaves the caret in a new box, so from then
 * on `document.activeElement` is that box. The document shown stands in `shown`, which is closed
 * after each test. Drafts are checked in a fixed order, as writing them out is what empties them.
 */
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { bytesWhileTyping, currentBytes } from '../../../workspace/documents/edit-document.ts';
import { draftRecords, hasDraft, reopenDrafts, writeDrafts } from '../../../workspace/documents/open-drafts.ts';
import {
  A5,
  beginTextBox,
  makePages,
  openTestDocument,
  type ShownView,
  showDocument,
  textBoxesIn,
  type,
  until,
} from '../../view-fixture.tsx';

let shown: ShownView;
afterEach(() => shown.close());

async function openWithTextBox() {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  await beginTextBox(shown, doc.id);
  return doc;
}

test('whoever writes in a text box goes on in it while the document is saved', async () => {
  const doc = await openWithTextBox();
  type('Bitte bis Freitag');
  expect(hasDraft(doc.id)).toBe(true);
  await writeDrafts(doc.id);
  // The engine now has the text, so nothing counts as untaken although the box is still open.
  expect(hasDraft(doc.id)).toBe(false);
  expect(await textBoxesIn(await bytesWhileTyping(doc))).toEqual(['Bitte bis Freitag']);
  // Typed without a new click: this reaches the end of the text only if the caret came back after
  // the text was taken.
  type(' prüfen');
  expect(hasDraft(doc.id)).toBe(true);
  expect(await textBoxesIn(await currentBytes(doc))).toEqual(['Bitte bis Freitag prüfen']);
  // Unlike `bytesWhileTyping`, asking for the current bytes has ended the box.
  expect((document.activeElement as HTMLElement).isContentEditable).toBe(false);
});

test('a text box that was being written when the program ended stands on its page again', async () => {
  const doc = await openWithTextBox();
  type('Bitte bis Freitag');
  // Cloning throws on functions and elements, so the record has to be plain data.
  const records = structuredClone(draftRecords(doc.id)!);
  const again = await openTestDocument(doc.bytes);
  reopenDrafts(again.id, records);
  // The call above isn't awaited; the raised version tells that the text has gone in.
  const written = await until(() => getDocument(again.id)!.version > 0 && getDocument(again.id));
  expect(await textBoxesIn(written.bytes)).toEqual(['Bitte bis Freitag']);
  documentStore.getState().remove(again.id);
});

test('a question leaves the text box open, and a field that is pressed gets the keys', async () => {
  await openWithTextBox();
  type('Bitte');
  const box = document.activeElement as HTMLElement;
  const dialog = document.body.appendChild(document.createElement('div'));
  // This mark is what the box looks for around the element that gets the focus.
  dialog.dataset.modal = '';
  const [answer, field] = [document.createElement('button'), document.createElement('input')];
  dialog.append(answer);
  document.body.append(field);
  answer.focus();
  expect(box.isContentEditable).toBe(true);
  box.focus();
  field.focus();
  expect([document.activeElement, box.isContentEditable]).toEqual([field, false]);
  dialog.remove();
  field.remove();
});

test('a text box is still being written after the person has looked something up in another window', async () => {
  await openWithTextBox();
  type('Bitte');
  const box = document.activeElement as HTMLElement;
  // As browsers report it: the caret stays where it is.
  for (const name of ['blur', 'focusout']) box.dispatchEvent(new FocusEvent(name, { bubbles: name === 'focusout' }));
  // The focusout above names no next element and the box is still the active one, so the engine
  // isn't told of it.
  window.dispatchEvent(new FocusEvent('blur'));
  window.dispatchEvent(new FocusEvent('focus'));
  await userEvent.keyboard(' sehr');
  expect([box.isContentEditable, box.textContent]).toEqual([true, 'Bitte sehr']);
});

test('undo in a text box leaves the caret there when what was typed last stands elsewhere', async () => {
  const field = document.body.appendChild(document.createElement('input'));
  await userEvent.type(field, 'Suche');
  await openWithTextBox();
  const box = document.activeElement as HTMLElement;
  // The box has no step of its own yet. The browser's own undo would go to "Suche" and take the
  // caret along.
  await userEvent.keyboard('{Control>}z{/Control}');
  await userEvent.keyboard('Bitte');
  expect([box.textContent, field.value]).toEqual(['Bitte', 'Suche']);
  field.remove();
});

test('undo takes back what was typed and pasted in the second text box, then the first one', async () => {
  const { id } = await openWithTextBox();
  type('Erste');
  await userEvent.keyboard('{Escape}{Escape}');
  await beginTextBox(shown, id, 300);
  type('Bitte ');
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/html', '<b>bis</b><br>Freitag');
  // The plain text is the one that counts: its "\r\n" becomes one line break, and the bold type is
  // dropped.
  clipboardData.setData('text/plain', 'bis\r\nFreitag');
  document.activeElement!.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
  type(' prüfen');
  const seen = [];
  for (let step = 0; step < 5; step++) {
    const boxes = [...shown.host.querySelectorAll<HTMLElement>('.freeTextEditor .internal')];
    // Each line is a node of its own, or the engine would join them.
    seen.push(boxes.map(({ childNodes }) => [...childNodes].map((line) => line.textContent).join('|')));
    await userEvent.keyboard('{Control>}z{/Control}');
  }
  // Each entry was read before its undo. The paste goes in one step although it has two lines, and
  // the fourth undo takes the emptied second box together with the first.
  expect(seen).toEqual([
    ['Erste', 'Bitte bis|Freitag prüfen'],
    ['Erste', 'Bitte bis|Freitag'],
    ['Erste', 'Bitte '],
    ['Erste', ''],
    [],
  ]);
});
