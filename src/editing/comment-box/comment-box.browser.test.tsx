/*
 * Opens the comment box the way a reader does, through the page's context menu, and follows one
 * comment from typing to the undo list in a real browser. The keyboard types without a click into
 * the box, so the text arrives only if the box took the focus by itself. A press on the body then
 * has to write the draft, and a second box shows that nothing of the first is left. The second may
 * be opened only once the first draft is gone.
 */
import { afterEach, beforeAll, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import {
  A5,
  makePages,
  openTestDocument,
  pageDrawn,
  type ShownView,
  showDocument,
  until,
} from '../../viewer/view-fixture.tsx';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { hasDraft } from '../../workspace/documents/open-drafts.ts';
import { contribute } from '../../workspace/tools/contributed.ts';
import { DirectEditController } from '../direct/direct-edit-controller.tsx';
import { TextEditors } from '../text-editors/text-editors.tsx';

let shown: ShownView;
beforeAll(() => contribute({ mainViewParts: [async () => DirectEditController, async () => TextEditors] }));
afterEach(() => shown.close());

test('a comment can be typed as soon as it is chosen, is written by a press beside it, and leaves the next box empty', async () => {
  const doc = await openTestDocument(await makePages([A5]));
  shown = await showDocument(doc);
  const { container } = shown.entry;
  await until(() => container.matches('.pv-direct'));
  const box = async () => {
    const { div } = await pageDrawn(shown.entry, 1);
    container.focus();
    const place = { bubbles: true, clientX: 40, clientY: 300 };
    div.querySelector('.textLayer span')!.dispatchEvent(new MouseEvent('contextmenu', place));
    await userEvent.click(page.getByRole('menuitem', { name: 'Kommentar hier …' }));
    return until(() => container.querySelector('textarea'));
  };
  const first = await box();
  await userEvent.keyboard('Bitte prüfen');
  expect(first.value).toBe('Bitte prüfen');
  expect(hasDraft(doc.id)).toBe(true);
  document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
  // The label of the newest undo step shows that the document itself was changed, not just that
  // the box was closed.
  await until(() => getDocument(doc.id)?.undo.at(-1)?.label === 'Kommentar hinzufügen');
  await until(() => !hasDraft(doc.id));
  expect((await box()).value).toBe('');
});
