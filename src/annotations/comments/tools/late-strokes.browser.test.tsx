/*
 * Checks in a real browser that ink strokes made while an edit is running end up whole in the
 * document. takePen opens a one-page document, attaches keepLateStrokes and hands back a pen that
 * sends pointer events. Each test draws during an unfinished edit, waits until the previews are
 * gone, and then reads the annotations from the written bytes, not from the screen.
 */
import { AnnotationEditorType } from 'pdfjs-dist';
import { afterEach, expect, test } from 'vitest';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { undoLast } from '../../../viewer/undo-commands.ts';
import { setEditorMode } from '../../../viewer/view-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../../../viewer/view-fixture.tsx';
import { readViewState } from '../../../viewer/view-store.ts';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { currentBytes, editDocument } from '../../../workspace/documents/edit-document.ts';
import { keepLateStrokes } from './late-strokes.ts';

let shown: ShownView;
afterEach(() => shown.close());

const LAYER = '.page[data-page-number] .annotationEditorLayer.inkEditing';

async function takePen() {
  const { id } = await openTestDocument(await makePages([A5]));
  shown = await showDocument(getDocument(id)!);
  const leaving = new AbortController();
  keepLateStrokes(id, leaving.signal);
  await setEditorMode(id, AnnotationEditorType.INK);
  const { x, y } = (await until(() => document.querySelector(LAYER))).getBoundingClientRect();
  const pen = (type: string, left: number, top: number) => {
    const place = { clientX: x + left, clientY: y + top };
    const target = document.elementFromPoint(place.clientX, place.clientY)!;
    target.dispatchEvent(
      new PointerEvent(type, { ...place, bubbles: true, isPrimary: true, pointerId: 1, pointerType: 'mouse' }),
    );
  };
  return { id, leaving, pen };
}

test.each(['stays in hand', 'is put down'])(
  'strokes made while an edit swaps the pages are drawn as a whole: the pen %s',
  async (then) => {
    const { id, leaving, pen } = await takePen();

    // Not awaited yet, so that the first stroke begins while the edit runs and ends after the
    // pages are swapped.
    const edited = editDocument(id, 'Titel', (doc) => doc.setTitle('Klassenarbeit'));
    pen('pointerdown', 40, 60);
    pen('pointermove', 100, 80);
    await edited;
    await until(() => shown.entry.container.querySelector('.pv-freeze'));
    pen('pointermove', 180, 60);
    pen('pointerup', 180, 60);
    // The second stroke has to begin with no ink layer there to take it.
    expect(document.querySelector(LAYER)).toBeNull();
    pen('pointerdown', 40, 160);
    for (const left of [100, 180]) pen('pointermove', left, 160);
    pen('pointerup', 180, 160);

    if (then === 'is put down') leaving.abort();
    else {
      // Kept strokes are replayed only onto a layer in ink mode, so the mode is set again once the
      // swap has ended it.
      await until(() => readViewState(id).editorMode !== AnnotationEditorType.INK);
      await setEditorMode(id, AnnotationEditorType.INK);
      await until(() => document.querySelector(LAYER));
    }
    await until(() => !document.querySelector('.pv-viewer > svg'));
    leaving.abort();
    const written = await openRenderDocument(await currentBytes(getDocument(id)!));
    const drawings = await (await written.getPage(1)).getAnnotations();
    const { scale } = readViewState(id);
    // Both strokes run from 40 to 180, so each must be 140 pixels wide. An ink list holds x and y
    // in turn, in points, hence the even indexes and the 96 / 72. The precision of -1 allows less
    // than 5 pixels of difference; a stroke cut at 100 would be 60 or 80 wide.
    const widths = drawings.flatMap(({ inkLists }) =>
      (inkLists as number[][]).map((line) => {
        const across = Array.from(line).filter((_, index) => index % 2 === 0);
        return (Math.max(...across) - Math.min(...across)) * scale * (96 / 72);
      }),
    );
    expect(widths).toEqual([expect.closeTo(140, -1), expect.closeTo(140, -1)]);
  },
);

test.each([
  ['before', [1, 1]],
  ['after', [2, 0]],
])('undo asked for %s a stroke, while an edit runs, takes back what was done last by then', async (when, left) => {
  const { id, leaving, pen } = await takePen();
  let goOn = () => {};
  const slow = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  void editDocument(id, 'Leere Seite', async (doc) => {
    await slow;
    doc.addPage();
  });
  await new Promise((resolve) => setTimeout(resolve));
  // Asked for before the stroke, undo takes back the added page: 1 page, 1 drawing. Asked for
  // after it, undo takes back the stroke: 2 pages, 0 drawings.
  let undone = when === 'before' ? undoLast(id) : undefined;
  pen('pointerdown', 40, 60);
  for (const left of [100, 180]) pen('pointermove', left, 60);
  pen('pointerup', 180, 60);
  undone ??= undoLast(id);
  goOn();
  await undone;
  leaving.abort();
  await until(() => !document.querySelector('.pv-viewer > svg'));
  const written = await openRenderDocument(await currentBytes(getDocument(id)!));
  expect([written.numPages, (await (await written.getPage(1)).getAnnotations()).length]).toEqual(left);
});
