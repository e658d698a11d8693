import { AnnotationEditorType } from 'pdfjs-dist';
import { afterEach, expect, test } from 'vitest';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { draftRecords, hasDraft, reopenDrafts, writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { undoLast } from '../undo-commands.ts';
import { setEditorMode, whenEditorReady } from '../view-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../view-fixture.tsx';

let shown: ShownView;
afterEach(() => shown.close());

function drawStroke(page: Element, top: number): void {
  const { left, top: pageTop } = page.getBoundingClientRect();
  const steps = ['pointerdown', 'pointermove', 'pointermove', 'pointerup'];
  for (const [index, type] of steps.entries()) {
    const at = { clientX: left + 60 + 30 * index, clientY: pageTop + top + 10 * index };
    page.dispatchEvent(new PointerEvent(type, { ...at, bubbles: true, pointerId: 1, pointerType: 'mouse', button: 0 }));
  }
}

test('strokes count while the pen is still in hand, and are there again after a crash', async () => {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  await whenEditorReady(doc.id);
  await setEditorMode(doc.id, AnnotationEditorType.INK);
  const page = await until(() => document.querySelector('.annotationEditorLayer.inkEditing'));
  for (const top of [60, 120, 180]) drawStroke(page, top);
  expect(getDocument(doc.id)!.dirty).toBe(true);
  expect(hasDraft(doc.id)).toBe(true);
  await undoLast(doc.id);
  const records = structuredClone(draftRecords(doc.id)!);
  await writeDrafts(doc.id);
  expect(hasDraft(doc.id)).toBe(false);
  const [taken] = [...(doc.proxy.annotationStorage.serializable.map as Map<string, object>).values()];

  const again = await openTestDocument(doc.bytes);
  reopenDrafts(again.id, { ...records });
  const written = await until(() => getDocument(again.id)!.version > 0 && getDocument(again.id));
  const [ink] = await (await (await openRenderDocument(written.bytes)).getPage(1)).getAnnotations();
  expect(ink).toMatchObject({ subtype: 'Ink', inkLists: { length: 2 } });
  const { thickness, color, rect } = taken as { thickness: number; color: Uint8Array; rect: number[] };
  const sides = rect.map((side) => expect.closeTo(side, 0));
  expect(records.drawing).toMatchObject({ thickness, color: [...color], rect: sides });
  documentStore.getState().remove(again.id);
});
