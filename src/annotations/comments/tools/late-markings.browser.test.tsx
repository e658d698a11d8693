/*
 * Draws with the marker while an edit has the pages frozen, and expects the stroke in the saved
 * document. keepLateMarkings collects the pointer events and queues the stroke. It is then
 * replayed on the new page if the marker is still in hand, or written straight into the document
 * if not.
 */
import { AnnotationEditorType } from 'pdfjs-dist';
import { afterEach, expect, test } from 'vitest';
import { openRenderDocument } from '../../../pdf/render-document.ts';
import { setEditorMode } from '../../../viewer/view-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../../../viewer/view-fixture.tsx';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { currentBytes, editDocument } from '../../../workspace/documents/edit-document.ts';
import { waitingCommandsDone } from '../../../workspace/documents/waiting-commands.ts';
import { keepLateMarkings } from './late-markings.ts';

let shown: ShownView;
afterEach(() => shown.close());

test.each(['stays in hand', 'is put down'])(
  'what the marker draws beside text while an edit swaps the pages is kept: the marker %s',
  async (then) => {
    const { id } = await openTestDocument(await makePages([A5]));
    shown = await showDocument(getDocument(id)!);
    // Aborting this signal stands for putting the marker down.
    const leaving = new AbortController();
    keepLateMarkings(id, leaving.signal);
    await setEditorMode(id, AnnotationEditorType.HIGHLIGHT);
    const page = await until(() => document.querySelector('.page .textLayer.highlighting'));
    const { x, y } = page.getBoundingClientRect();
    const marker = (type: string, left: number) => {
      const place = { clientX: x + left, clientY: y + 60 };
      const pointer = { bubbles: true, isPrimary: true, pointerId: 1, pointerType: 'mouse' };
      // Looked up for each event, since what lies at that place changes while the pages are
      // swapped.
      document
        .elementFromPoint(place.clientX, place.clientY)!
        .dispatchEvent(new PointerEvent(type, { ...place, ...pointer }));
    };

    await editDocument(id, 'Titel', (doc) => doc.setTitle('Klassenarbeit'));
    // The stroke must begin during the freeze: beginPress decides at pointerdown whether it is
    // early, and others aren't kept.
    await until(() => document.querySelector('.pv-freeze'));
    marker('pointerdown', 40);
    for (const left of [80, 120, 180]) marker('pointermove', left);
    marker('pointerup', 180);
    // Only after pointerup, as the signal also removes the listeners: aborted earlier, the stroke
    // would never be queued.
    if (then === 'is put down') leaving.abort();
    else {
      // As the tool does after every edit.
      await until(() => shown.entry.editor);
      await setEditorMode(id, AnnotationEditorType.HIGHLIGHT);
    }
    // The stroke waits in this queue, so the bytes are read only once it is through.
    await waitingCommandsDone(id);
    leaving.abort();

    const written = await openRenderDocument(await currentBytes(getDocument(id)!));
    const marks = await (await written.getPage(1)).getAnnotations();
    // That is how the engine writes what the marker draws.
    expect(marks.map(({ subtype }) => subtype)).toEqual(['Ink']);
  },
);
