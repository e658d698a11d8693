/*
 * Types into a text box on a page and checks what becomes of the draft. One test writes the draft
 * while the box stays open, goes on typing and then takes the final bytes; the other carries the
 * draft records over to a second document opened from the same bytes. Both read the result back
 * from the annotations of the PDF.
 */
import { AnnotationEditorType } from 'pdfjs-dist';
import { afterEach, expect, test } from 'vitest';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { bytesWhileTyping, currentBytes } from '../../workspace/documents/edit-document.ts';
import { draftRecords, hasDraft, reopenDrafts, writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { setEditorMode } from '../view-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../view-fixture.tsx';
import { readViewState } from '../view-store.ts';

let shown: ShownView;
afterEach(() => shown.close());

const type = (text: string) => document.execCommand('insertText', false, text);

async function textBoxesIn(bytes: Uint8Array): Promise<string[]> {
  const proxy = await openRenderDocument(bytes);
  const annotations = await (await proxy.getPage(1)).getAnnotations();
  await proxy.loadingTask.destroy();
  return annotations.map(({ contentsObj }) => contentsObj.str);
}

async function beginTextBox() {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  await setEditorMode(doc.id, AnnotationEditorType.FREETEXT);
  await until(() => readViewState(doc.id).editorMode === AnnotationEditorType.FREETEXT);
  const layer = await until(() => shown.host.querySelector<HTMLElement>('.annotationEditorLayer.freetextEditing'));
  // Client coordinates count from the window, so the layer's corner is added to reach a point 80
  // pixels right and 120 down inside it.
  const { x, y } = layer.getBoundingClientRect();
  const place = { bubbles: true, clientX: x + 80, clientY: y + 120 };
  for (const event of ['pointerdown', 'pointerup']) layer.dispatchEvent(new PointerEvent(event, place));
  await until(() => document.activeElement?.closest('.freeTextEditor'));
  return doc;
}

test('whoever writes in a text box goes on in it while the document is saved', async () => {
  const doc = await beginTextBox();
  type('Bitte bis Freitag');
  expect(hasDraft(doc.id)).toBe(true);
  await writeDrafts(doc.id);
  expect(hasDraft(doc.id)).toBe(false);
  expect(await textBoxesIn(await bytesWhileTyping(doc))).toEqual(['Bitte bis Freitag']);
  type(' prüfen');
  expect(hasDraft(doc.id)).toBe(true);
  expect(await textBoxesIn(await currentBytes(doc))).toEqual(['Bitte bis Freitag prüfen']);
  // After currentBytes the writing has ended: the focus is no longer in an editable element.
  expect((document.activeElement as HTMLElement).isContentEditable).toBe(false);
});

test('a text box that was being written when the program ended stands on its page again', async () => {
  const doc = await beginTextBox();
  type('Bitte bis Freitag');
  // The clone shares no objects with the first document, whose box is still open, and throws if a
  // record holds something that can't be cloned.
  const records = structuredClone(draftRecords(doc.id)!);
  const again = await openTestDocument(doc.bytes);
  reopenDrafts(again.id, records);
  // The version rises above 0 once the reopened draft has become an edit of the second document.
  const written = await until(() => getDocument(again.id)!.version > 0 && getDocument(again.id));
  expect(await textBoxesIn(written.bytes)).toEqual(['Bitte bis Freitag']);
  documentStore.getState().remove(again.id);
});
