/*
 * Writes one long comment into a new text box on an A5 page and checks where the box stands on the
 * screen and what the saved bytes hold.
 */
import { expect, test } from 'vitest';
import { currentBytes } from '../../../workspace/documents/edit-document.ts';
import { A5, beginTextBox, makePages, openTestDocument, showDocument, textBoxesIn, type } from '../../view-fixture.tsx';

test('a long comment wraps before the page ends, and stays where it was begun', async () => {
  const doc = await openTestDocument(await makePages([A5]));
  const shown = await showDocument(doc);
  await beginTextBox(shown, doc.id);
  const box = document.activeElement!.closest('.freeTextEditor')!;
  const sheet = box.closest('.page')!.getBoundingClientRect();
  const { left, top } = box.getBoundingClientRect();
  const value = 'Bitte diesen Absatz vor dem Druck noch einmal mit der Verwaltung abstimmen. '.repeat(3).trim();
  type(value);
  const written = box.getBoundingClientRect();
  expect([written.left, written.top, written.right <= sheet.right]).toEqual([left, top, true]);
  // Wrapping is a matter of display alone: the text comes back as one string without line breaks.
  expect(await textBoxesIn(await currentBytes(doc))).toEqual([value]);
  shown.close();
});
