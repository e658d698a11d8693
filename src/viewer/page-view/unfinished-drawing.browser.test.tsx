/*
 * Draws with the engine's pen through made-up pointer events and checks what becomes of strokes
 * that aren't saved yet, or only just. `takePen` opens a page and waits for its drawing layer, and
 * `drawStroke` sends the events there. From then on the tests compare the draft, the engine's
 * annotation storage and the annotations read back from the written file.
 */
import { PDFName, PDFNumber } from '@cantoo/pdf-lib';
import { AnnotationEditorType } from 'pdfjs-dist';
import { afterEach, expect, test } from 'vitest';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { draftRecords, hasDraft, reopenDrafts, writeDrafts } from '../../workspace/documents/open-drafts.ts';
import { getPageView } from '../registry.ts';
import { undoLast } from '../undo-commands.ts';
import { setEditorMode, whenEditorReady } from '../view-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../view-fixture.tsx';

let shown: ShownView;
afterEach(() => shown.close());

/** `later`: milliseconds from now. */
function drawStroke(page: Element, top: number, pointerType = 'mouse', later = 0): void {
  const { left, top: pageTop } = page.getBoundingClientRect();
  const steps = ['pointerdown', 'pointermove', 'pointermove', 'pointerup'];
  for (const [index, type] of steps.entries()) {
    // With `top` 60 the stroke runs from 60, 60 to 150, 90, counted from the corner of the page.
    const at = { clientX: left + 60 + 30 * index, clientY: pageTop + top + 10 * index };
    const event = new PointerEvent(type, { ...at, bubbles: true, pointerId: 1, pointerType, button: 0 });
    // The time of an event can't be set when it is made. A property of its own hides the real one,
    // so seconds can pass without waiting.
    page.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: event.timeStamp + later }));
  }
}

async function takePen(change?: Parameters<typeof makePages>[1]) {
  const doc = await openTestDocument(await makePages([A5], change));
  shown = await showDocument(doc);
  await whenEditorReady(doc.id);
  await setEditorMode(doc.id, AnnotationEditorType.INK);
  // The layer has this class only with the pen in hand; strokes sent earlier would not draw.
  const page = await until(() => document.querySelector('.annotationEditorLayer.inkEditing'));
  return { doc, page };
}

test('strokes count while the pen is still in hand, and are there again after a crash', async () => {
  const { doc, page } = await takePen();
  for (const top of [60, 120, 180]) drawStroke(page, top);
  expect(getDocument(doc.id)!.dirty).toBe(true);
  expect(hasDraft(doc.id)).toBe(true);
  await undoLast(doc.id);
  // Has to be copied before the drafts are written, which leaves none. Of the three strokes two
  // remain after the undo.
  const records = structuredClone(draftRecords(doc.id)!);
  await writeDrafts(doc.id);
  expect(hasDraft(doc.id)).toBe(false);
  // What the engine itself would save is the measure for the draft.
  const [taken] = [...(doc.proxy.annotationStorage.serializable.map as Map<string, object>).values()];

  const again = await openTestDocument(doc.bytes);
  reopenDrafts(again.id, { ...records });
  const written = await until(() => getDocument(again.id)!.version > 0 && getDocument(again.id));
  const [ink] = await (await (await openRenderDocument(written.bytes)).getPage(1)).getAnnotations();
  expect(ink).toMatchObject({ subtype: 'Ink', inkLists: { length: 2 } });
  const { thickness, color, rect } = taken as { thickness: number; color: Uint8Array; rect: number[] };
  // With 0 digits a side may be off by less than half a unit.
  const sides = rect.map((side) => expect.closeTo(side, 0));
  expect(records.drawing).toMatchObject({ thickness, color: [...color], rect: sides });
  documentStore.getState().remove(again.id);
});

test('a pen draws also after a finger, which only rests on the page until the pen is put away', async () => {
  const { doc, page } = await takePen();
  // The first finger, the pen and the mouse each leave a line; the finger after the pen leaves
  // none, which makes three of four.
  for (const [index, kind] of ['touch', 'pen', 'touch', 'mouse'].entries()) drawStroke(page, 60 + 60 * index, kind);
  expect(draftRecords(doc.id)!.drawing).toMatchObject({ paths: { lines: { length: 3 } } });
  // Ten seconds on, the pen counts as put away and a finger draws again.
  drawStroke(page, 300, 'touch', 10_000);
  expect(draftRecords(doc.id)!.drawing).toMatchObject({ paths: { lines: { length: 4 } } });
});

test('on a page that counts in units of two points, a stroke looks as thick as it is saved', async () => {
  const { page } = await takePen((pdf) => pdf.getPage(0).node.set(PDFName.of('UserUnit'), PDFNumber.of(2)));
  drawStroke(page, 60);
  const { scale } = getPageView(shown.entry, 1)!.viewport;
  const stroke = await until(() => page.parentElement!.querySelector('svg.draw'));
  // At a scale of 1.5, for example, the line has to be 3 wide.
  expect(Number(stroke.getAttribute('stroke-width'))).toBeCloseTo(2 * scale);
});

test('a drawing that was just saved isn’t selected, so that the next stroke doesn’t drag it', async () => {
  const { doc, page } = await takePen();
  drawStroke(page, 60);
  // The focus has to be in the layer beforehand, or the test would not cover the case in which the
  // person is still at the page.
  (page as HTMLElement).focus();
  expect(page.contains(document.activeElement)).toBe(true);
  await writeDrafts(doc.id);
  // Without this wait the check below would also pass because no drawing is there yet.
  await until(() => page.querySelector('.inkEditor'));
  expect(page.querySelector('.selectedEditor')).toBeNull();
});

/** The engine's editor of a drawing. */
interface Editor {
  remove: () => void;
  translate: (x: number, y: number) => void;
  _onTranslated: () => void;
}

test('a drawing that is moved or deleted while an edit runs is moved or deleted in its result', async () => {
  const { doc, page } = await takePen();
  for (const top of [60, 160, 260]) {
    drawStroke(page, top);
    // Writing after each stroke makes three drawings of one line instead of one drawing of three.
    await writeDrafts(doc.id);
  }
  const drawings = Array.from(doc.proxy.annotationStorage as unknown as Iterable<[string, Editor]>, ([, one]) => one);
  // The drawings are changed inside the edit, when it already has its `pdf` in hand, so its result
  // must take up both changes afterwards.
  await editDocument(doc.id, 'Seite anhängen', (pdf) => {
    pdf.addPage();
    drawings[0].translate(100, 0);
    drawings[0]._onTranslated();
    drawings[1].remove();
  });
  const { bytes } = getDocument(doc.id)!;
  const annotations = await (await (await openRenderDocument(bytes)).getPage(1)).getAnnotations();
  // Heights count from the bottom of the page, so the largest upper edge belongs to the stroke
  // drawn first, the one that was moved.
  const [moved, left, ...others] = annotations.toSorted((a, b) => b.rect[3] - a.rect[3]);
  expect(others).toEqual([]);
  // Both strokes began at the same distance from the left, so only the move can set them apart.
  expect(moved.rect[0]).toBeGreaterThan(left.rect[0] + 30);
});

test('whoever goes from the pen to a field types there', async () => {
  const { doc, page } = await takePen();
  const field = document.body.appendChild(document.createElement('input'));
  drawStroke(page, 60);
  field.focus();
  expect(document.activeElement).toBe(field);
  // The stroke was handed to the engine when the pen was left, not lost.
  expect(doc.proxy.annotationStorage.size).toBe(1);
  field.remove();
});
