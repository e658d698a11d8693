/*
 * Checks in a real browser that text boxes of a PDF keep their frames while the text tool is in
 * hand. A test describes its boxes as raw annotation entries, which a helper writes into blank
 * pages before the document is opened and shown. A component that renders nothing then runs the
 * hook under test, and choosing the tool in the shared store makes the frames appear. The tests
 * compare where the drawn frame lies on screen with the text or with the page.
 */
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { modifyPdf } from '../../../pdf/document.ts';
import { openTestDocument, showDocument, until } from '../../../viewer/view-fixture.tsx';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { setEntries } from '../../appearances/annotation-entries.ts';
import { listPageAnnotations } from '../../builders/find-annotation.ts';
import { blankPages, COMMENT_KINDS } from '../../comment-fixture.ts';
import { commentToolStore } from './comment-tool-store.ts';
import { useCommentTool } from './use-comment-tool.ts';

/**
 * One function for the whole module, because the hook lists it as an effect dependency and a new
 * one per render would set up placing again.
 */
const askForNote = () => {};

function Tool({ id }: { id: string }) {
  useCommentTool(getDocument(id)!, askForNote);
  return null;
}

/**
 * `turn` is the page's rotation. Resolves to the first frame's `rect`, which is drawn only for a
 * box with a border width or a background, so at least one entry needs either.
 */
async function showTextBoxes(turn: number, entries: Record<string, unknown>[]): Promise<Element> {
  const bytes = await modifyPdf(await blankPages(turn), (doc) => {
    for (const one of entries) {
      COMMENT_KINDS['text box'](doc);
      setEntries(listPageAnnotations(doc, 0).at(-1)!.dict, one as Parameters<typeof setEntries>[1]);
    }
  });
  const doc = await openTestDocument(bytes);
  const shown = await showDocument(doc);
  const root = createRoot(document.createElement('div'));
  onTestFinished(() => {
    // The store outlives the test, so the tool is put down before the component and the view go.
    commentToolStore.getState().set({ tool: 'select' });
    root.unmount();
    shown.close();
  });
  root.render(<Tool id={doc.id} />);
  commentToolStore.getState().set({ tool: 'text' });
  return until(() => document.querySelector('.pv-frame rect'));
}

test('a text box with a long line to what it is about stays in its place near the edge of the page', async () => {
  const frame = await showTextBoxes(0, [
    { Rect: [120, 60, 295, 130], RD: [100, 0, 0, 0], CL: [120, 60, 220, 90], C: [1, 1, 0] },
  ]);
  const text = frame.closest('.freeTextEditor')!.querySelector('.internal')!;
  expect(Math.abs(text.getBoundingClientRect().left - frame.getBoundingClientRect().left)).toBeLessThan(5);
});

test.each([0, 90])(
  'a framed text box keeps its frame while text boxes can be written, on a page turned by %i',
  async (turn) => {
    const Rect = [90, 60, 150, 130];
    const frame = await showTextBoxes(turn, [
      { Rect, C: [1, 1, 0] },
      { Rect, C: undefined },
    ]);
    const page = frame.closest('.page')!.querySelector('canvas')!.getBoundingClientRect();
    const { left, top, right, bottom } = frame.getBoundingClientRect();
    const scale = Math.max(page.width, page.height) / 300;
    // Screen pixels become points of the page as seen, because its longer side measures 300 points
    // whichever way it is turned.
    const edges = [left - page.left, top - page.top, right - page.left, bottom - page.top].map((edge) => edge / scale);
    // The page is 300 by 200 points. Upright, the top edge lies at 200 - 130 = 70 and the bottom
    // at 200 - 60 = 140. Turned by 90, x and y change places, which gives 60, 90, 130, 150.
    const wanted = turn ? [60, 90, 130, 150] : [90, 70, 150, 140];
    for (const [side, edge] of edges.entries()) expect(Math.abs(edge - wanted[side])).toBeLessThan(3);
    // The second box has the same place but no colour, and must get no frame at all.
    expect(document.querySelectorAll('.pv-frame')).toHaveLength(1);
  },
);
