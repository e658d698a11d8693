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

const askForNote = () => {};

function Tool({ id }: { id: string }) {
  useCommentTool(getDocument(id)!, askForNote);
  return null;
}

test.each([0, 90])(
  'a framed text box keeps its frame while text boxes can be written, on a page turned by %i',
  async (turn) => {
    const bytes = await modifyPdf(await blankPages(turn), (doc) => {
      for (const C of [[1, 1, 0], undefined]) {
        COMMENT_KINDS['text box'](doc);
        setEntries(listPageAnnotations(doc, 0).at(-1)!.dict, { Rect: [90, 60, 150, 130], C });
      }
    });
    const doc = await openTestDocument(bytes);
    const shown = await showDocument(doc);
    const root = createRoot(document.createElement('div'));
    onTestFinished(() => {
      commentToolStore.getState().set({ tool: 'select' });
      root.unmount();
      shown.close();
    });
    root.render(<Tool id={doc.id} />);
    commentToolStore.getState().set({ tool: 'text' });
    const frame = await until(() => document.querySelector('.pv-frame rect'));
    const page = frame.closest('.page')!.querySelector('canvas')!.getBoundingClientRect();
    const { left, top, right, bottom } = frame.getBoundingClientRect();
    const scale = Math.max(page.width, page.height) / 300;
    const edges = [left - page.left, top - page.top, right - page.left, bottom - page.top].map((edge) => edge / scale);
    const wanted = turn ? [60, 90, 130, 150] : [90, 70, 150, 140];
    for (const [side, edge] of edges.entries()) expect(Math.abs(edge - wanted[side])).toBeLessThan(3);
    expect(document.querySelectorAll('.pv-frame')).toHaveLength(1);
  },
);
