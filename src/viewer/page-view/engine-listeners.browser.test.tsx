/*
 * Sends drop, paste and copy events by hand at a shown document and looks at what reaches its
 * pages. Pictures must leave no trace, while an annotation that was copied on a page must arrive
 * even if the page isn't drawn yet. Both tests wait for the editor, set an editor mode and then
 * judge by hasFormInput. The view stands in the shared `shown`, which is closed after each test.
 */
import { AnnotationEditorType } from 'pdfjs-dist';
import { afterEach, expect, test } from 'vitest';
import { hasFormInput } from '../../workspace/documents/pending-input.ts';
import { setEditorMode } from '../view-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../view-fixture.tsx';
import { readViewState } from '../view-store.ts';

let shown: ShownView;
afterEach(() => shown.close());

async function picture(): Promise<DataTransfer> {
  const canvas = new OffscreenCanvas(8, 8);
  canvas.getContext('2d')!.fillRect(0, 0, 8, 8);
  const transfer = new DataTransfer();
  transfer.items.add(new File([await canvas.convertToBlob()], 'Logo.png', { type: 'image/png' }));
  return transfer;
}

test('a picture dropped on the window or pasted beside the pages never gets onto them', async () => {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  await until(() => shown.entry.editor);
  const field = document.createElement('textarea');
  shown.host.append(field);
  for (const mode of [AnnotationEditorType.NONE, AnnotationEditorType.HIGHLIGHT]) {
    await setEditorMode(doc.id, mode);
    await until(() => readViewState(doc.id).editorMode === mode);
    // Bubbling carries the events up to the window, where the engine listens. If they weren't
    // cancelable, defaultPrevented would stay false whoever handled them, and the check below
    // would prove nothing.
    const options = { bubbles: true, cancelable: true };
    const drop = new DragEvent('drop', { ...options, dataTransfer: await picture() });
    const paste = new ClipboardEvent('paste', { ...options, clipboardData: await picture() });
    const copy = new ClipboardEvent('copy', { ...options, clipboardData: new DataTransfer() });
    shown.entry.container.dispatchEvent(drop);
    for (const event of [paste, copy]) field.dispatchEvent(event);
    // A stamp needs a moment to read its picture.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect([drop, paste, copy].map(({ defaultPrevented }) => defaultPrevented)).toEqual([false, false, false]);
    expect(hasFormInput(doc)).toBe(false);
    expect(readViewState(doc.id).editorMode).toBe(mode);
  }
});

test('a copied text box that is pasted while the page is still being drawn gets onto it', async () => {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  const { editor } = await until(() => shown.entry.editor && shown.entry);
  await setEditorMode(doc.id, AnnotationEditorType.FREETEXT);
  await until(() => readViewState(doc.id).editorMode === AnnotationEditorType.FREETEXT);
  const layer = await until(() => (editor as unknown as { currentLayer?: object }).currentLayer);
  let isDrawn = false;
  // A property on the instance itself hides the prototype's getter. While it gives undefined,
  // whenPageIsDrawn goes on waiting frame by frame.
  Object.defineProperty(editor, 'currentLayer', { get: () => (isDrawn ? layer : undefined) });
  const text = { annotationType: 3, color: [0, 0, 0], fontSize: 12, value: 'Hallo', pageIndex: 0, rotation: 0 };
  const clipboardData = new DataTransfer();
  clipboardData.setData('application/pdfjs', JSON.stringify([{ ...text, rect: [50, 50, 90, 70], isCopy: true }]));
  document.dispatchEvent(new ClipboardEvent('paste', { clipboardData, cancelable: true }));
  // Dispatching returns as soon as the paste handler first waits, so nothing can be on the page
  // yet.
  expect(hasFormInput(doc)).toBe(false);
  isDrawn = true;
  await until(() => hasFormInput(doc));
});
