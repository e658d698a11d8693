/*
 * Opens forms in a view and checks the text in their fields while the pages are drawn anew by an
 * edit or the focus comes and goes. Each test waits for the field before it touches it. The open
 * view is held outside the tests, so that it is closed after each, even after a failed one.
 */
import { degrees } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { loadPdf, savePdf } from '../../../pdf/document.ts';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { currentBytes, editDocument } from '../../../workspace/documents/edit-document.ts';
import { makeForm, textOf, typeInto } from '../../../workspace/documents/fixtures/form.ts';
import { openTestDocument, type ShownView, showDocument, until } from '../../view-fixture.tsx';

let shown: ShownView | undefined;
afterEach(() => shown?.close());

test('typing goes on through an edit, in the same field', async () => {
  const { id } = await openTestDocument(await makeForm());
  shown = await showDocument(getDocument(id)!);
  const { container } = shown.entry;
  // Looked up anew at each call, since an edit puts another element in its place.
  const field = () =>
    container.querySelector<HTMLInputElement>('.pdfViewer:not(.pv-freeze) .textWidgetAnnotation input');
  await until(() => !!field());
  const first = field()!;
  first.focus();
  first.select();
  await userEvent.keyboard('a');
  // Not awaited yet: "b" to "e" are typed while the edit may still run, "f" to "j" after it has
  // ended.
  const edited = editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(180)));
  for (const letter of 'bcdefghij') {
    await userEvent.keyboard(letter);
    if (letter === 'e') await edited;
  }
  // Only a new element proves that the pages were swapped; "k" then has to land in that one.
  await until(() => !!field() && field() !== first && !container.querySelector('.pv-freeze'));
  await userEvent.keyboard('k');
  expect(field()!.value).toBe('abcdefghijk');
  expect(document.activeElement).toBe(field());
  const saved = await openRenderDocument(await currentBytes(getDocument(id)!));
  expect(await textOf(saved, 'name')).toBe('abcdefghijk');
});

test('the field with the cursor shows what a step has changed in it', async () => {
  const { id } = await openTestDocument(await makeForm());
  shown = await showDocument(getDocument(id)!);
  const { container } = shown.entry;
  const field = () =>
    container.querySelector<HTMLInputElement>('.pdfViewer:not(.pv-freeze) .textWidgetAnnotation input');
  await until(() => !!field());
  const first = field()!;
  first.focus();
  // Nothing was typed here, so the value of the step has to show, although the field has the
  // focus.
  await editDocument(id, 'Ausfüllen', (doc) => doc.getForm().getTextField('name').setText('Grace'));
  await until(() => !!field() && field() !== first && !container.querySelector('.pv-freeze'));
  expect(document.activeElement).toBe(field());
  expect(field()!.value).toBe('Grace');
});

test.each([false, true])(
  'a field drawn anew keeps what was typed, also once it was left; with boxes: %s',
  async (comb) => {
    const form = await loadPdf(await makeForm());
    const name = form.getForm().getTextField('name');
    name.setText('');
    if (comb) {
      name.setMaxLength(10);
      name.enableCombing();
    }
    const { id } = await openTestDocument(await savePdf(form));
    await typeInto(getDocument(id)!.proxy, 'name', 'Grace');
    shown = await showDocument(getDocument(id)!);
    const field = () => shown!.entry.container.querySelector<HTMLInputElement>('.textWidgetAnnotation input');
    await until(() => field()?.value === 'Grace');
    // Nothing is typed in between: leaving the field must not bring back the empty value of the
    // file.
    field()!.focus();
    field()!.blur();
    expect(field()!.value).toBe('Grace');
  },
);
