/*
 * Types into text boxes while presses beside them end one and begin the next, then compares the
 * boxes in the saved bytes. Timers are slowed, so that focus given back late would show up as lost
 * or misplaced letters.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  A5,
  beginTextBox,
  makePages,
  openTestDocument,
  type ShownView,
  showDocument,
  textBoxesIn,
  type,
} from '../../../viewer/view-fixture.tsx';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { currentBytes } from '../../../workspace/documents/edit-document.ts';
import { keepTypingInTextBoxes } from './keep-typing.ts';

let shown: ShownView;
afterEach(() => {
  vi.restoreAllMocks();
  shown.close();
});

function pressPage(down: number): void {
  const layer = shown.host.querySelector('.annotationEditorLayer')!;
  const { x, y } = layer.getBoundingClientRect();
  // Sent to the layer itself with the main button, so that it counts as a press on the page and
  // not on a box.
  const place = { bubbles: true, isPrimary: true, clientX: x + 80, clientY: y + down };
  for (const event of ['pointerdown', 'pointerup']) layer.dispatchEvent(new PointerEvent(event, place));
}

const pause = () => new Promise((resolve) => setTimeout(resolve, 100));

test('a press beside the text box being written begins the next one, however late the timers run', async () => {
  keepTypingInTextBoxes();
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  await beginTextBox(shown, doc.id);
  const onTime = window.setTimeout;
  // Every timer takes at least 40 ms; the pause of 100 lets them run between "Zwei" and "ter".
  vi.spyOn(window, 'setTimeout').mockImplementation(((run: () => void, delay = 0) =>
    onTime(run, Math.max(delay, 40))) as typeof setTimeout);
  type('Erster');
  pressPage(200);
  // Nothing is written there.
  pressPage(240);
  type('Zwei');
  await pause();
  type('ter');
  expect(await textBoxesIn(await currentBytes(getDocument(doc.id)!))).toEqual(['Erster', 'Zweiter']);
});
