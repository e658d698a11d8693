import { afterEach, expect, test } from 'vitest';
import { savePdf } from '../../pdf/document.ts';
import { documentStore, getDocument } from '../../workspace/documents/document-store.ts';
import { redoEdit, undoEdit } from '../../workspace/documents/undo.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { numberedPages } from '../pages-fixture.ts';
import { createOrganiser } from './organiser-store.ts';

afterEach(() => documentStore.setState({ docs: [], active: null }));

test('undo and redo bring back the pictures that the pages had, and the selection stays on its pages', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(4))))!;
  const { store, edit, followDocument } = createOrganiser(id, getDocument(id)!.proxy);
  const drawAll = (state: string) => {
    for (const { look } of store.getState().pages) {
      if (!look.drawnWidth)
        Object.assign(look, { picture: Object.assign(new Image(), { alt: state }), drawnWidth: 160 });
    }
  };
  const pictures = () => store.getState().pages.map(({ look }) => (look.drawnWidth ? look.picture?.alt : 'to draw'));

  drawAll('first');
  await edit('Drehen', { kind: 'rotate', pages: [2], turn: 90 });
  expect(pictures()).toEqual(['first', 'first', 'to draw', 'first']);
  drawAll('turned');
  await edit('Löschen', { kind: 'delete', pages: [0] });
  expect(pictures()).toEqual(['first', 'turned', 'first']);
  store.setState({ selected: new Set([1]) });

  await undoEdit(id);
  followDocument();
  expect(pictures()).toEqual(['first', 'first', 'turned', 'first']);
  expect([...store.getState().selected]).toEqual([2]);
  await undoEdit(id);
  followDocument();
  expect(pictures()).toEqual(['first', 'first', 'first', 'first']);
  await redoEdit(id);
  followDocument();
  expect(pictures()).toEqual(['first', 'first', 'turned', 'first']);
});
