/*
 * Types into a page while its text box is gone or not there yet, then reads the text boxes from
 * the document's bytes. Each test opens a view with `open`, sends keys with `press`, and compares
 * the saved text, so a letter that is lost or out of order shows.
 */
import { AnnotationEditorType } from 'pdfjs-dist';
import { afterEach, expect, test } from 'vitest';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { currentBytes, editDocument } from '../../../workspace/documents/edit-document.ts';
import { EDITOR_MODE_NONE } from '../../engine-codes.ts';
import { setEditorMode } from '../../view-commands.ts';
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
import { changeEditorTool, keepLatePresses } from './late-text-boxes.ts';

let shown: ShownView;
afterEach(() => shown.close());

const press = (...keys: string[]) => {
  for (const key of keys) {
    // `dispatchEvent` returns false once a listener has prevented the default, so a letter that
    // was held back is not typed a second time here.
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    // What the browser does with a key that nobody took.
    if ((document.activeElement ?? document.body).dispatchEvent(event)) type(key);
  }
};

const writtenText = () => until(() => document.activeElement?.closest<HTMLElement>('.freeTextEditor .internal'));

async function open() {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  return doc.id;
}

test('whoever is writing in a text box when an edit swaps the pages goes on in it', async () => {
  const id = await open();
  await beginTextBox(shown, id);
  type('Bitte bis ');
  const edited = editDocument(id, 'Titel', (doc) => doc.setTitle('Brief'));
  // From here on no text box has the focus, so "Frei" is pressed during the edit and "tag" after
  // it, both before the tool is back.
  await until(() => !document.activeElement?.closest('.freeTextEditor'));
  press('F', 'r', 'e', 'i');
  await edited;
  press('t', 'a', 'g');
  await setEditorMode(id, AnnotationEditorType.FREETEXT);
  await writtenText();
  press('!');
  expect(await textBoxesIn(await currentBytes(getDocument(id)!))).toEqual(['Bitte bis Freitag!']);
});

/**
 * Clicks the text layer 80 pixels right of and 120 below the page's corner.
 */
function pressPage(): void {
  const { x, y } = shown.host.querySelector('.page')!.getBoundingClientRect();
  const place = { bubbles: true, clientX: x + 80, clientY: y + 120 };
  shown.host.querySelector('.page .textLayer')!.dispatchEvent(new MouseEvent('click', place));
}

test('a press with the tool for text boxes waits until the pages answer, and so do the letters and lines after it', async () => {
  const id = await open();
  const leaving = new AbortController();
  keepLatePresses(id, leaving.signal);
  pressPage();
  // Enter counts as a letter here and becomes the line break in the expected text.
  press('J', 'a', 'Enter', 'g');
  await setEditorMode(id, AnnotationEditorType.FREETEXT);
  await writtenText();
  press('u', 't');
  leaving.abort();
  expect(await textBoxesIn(await currentBytes(getDocument(id)!))).toEqual(['Ja\ngut']);
});

test('letters are in their text box, too, when another tool is chosen before it is there', async () => {
  const id = await open();
  const leaving = new AbortController();
  keepLatePresses(id, leaving.signal);
  pressPage();
  press('J', 'a');
  // Unlike in the test before, this comes before any text box is there, and the change of tool has
  // to be awaited before the bytes are read.
  leaving.abort();
  await changeEditorTool(id, EDITOR_MODE_NONE);
  expect(await textBoxesIn(await currentBytes(getDocument(id)!))).toEqual(['Ja']);
});
