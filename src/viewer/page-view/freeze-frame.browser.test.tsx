/*
 * Draws an ink stroke on a page with made-up pointer events, starts an edit, and expects the
 * stroke still to show on the old page that is held over the view meanwhile.
 */
import { AnnotationEditorType } from 'pdfjs-dist';
import { afterEach, expect, test } from 'vitest';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { setEditorMode } from '../view-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../view-fixture.tsx';

let shown: ShownView;
afterEach(() => shown.close());

test('what was drawn on a page stays in sight while an edit swaps the pages', async () => {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  const { container } = shown.entry;
  await setEditorMode(doc.id, AnnotationEditorType.INK);
  const layer = await until(() => container.querySelector('.annotationEditorLayer.inkEditing'));
  const { x, y } = layer.getBoundingClientRect();
  for (const [event, left] of [
    ['pointerdown', 40],
    ['pointermove', 100],
    ['pointerup', 100],
  ] as const) {
    const place = { clientX: x + left, clientY: y + 40 };
    layer.dispatchEvent(
      new PointerEvent(event, { ...place, bubbles: true, isPrimary: true, pointerId: 1, pointerType: 'mouse' }),
    );
  }
  await setEditorMode(doc.id, AnnotationEditorType.NONE);

  // Not awaited yet: the held page goes once the new one is drawn or the longest wait is over, so
  // the search for it begins while the edit runs.
  const edited = editDocument(doc.id, 'Titel', (pdf) => pdf.setTitle('Klassenarbeit'));
  const frozen = await until(() => container.querySelector<HTMLElement>('.pv-freeze .page'));
  // The stroke found here is the copy that keepMarks put in place of the engine's own.
  expect(frozen.querySelectorAll('svg.draw')).toHaveLength(1);
  await edited;
});
