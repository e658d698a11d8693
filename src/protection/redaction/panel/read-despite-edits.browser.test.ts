/*
 * Holds a read open on the engine document that is shown first, marks an area meanwhile, and
 * expects readDespiteEdits to leave that read and call the reader again with another engine
 * document.
 */
import { expect, test } from 'vitest';
import { numberedPages } from '../../../pages/pages-fixture.ts';
import { savePdf } from '../../../pdf/document.ts';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { markPlaces } from './mark-commands.ts';
import { readDespiteEdits } from './read-despite-edits.ts';

test('a search during which something is marked comes to an end, though its pages were closed', async () => {
  const id = (await openDocumentBytes('Akte.pdf', await savePdf(await numberedPages(3))))!;
  const { signal } = new AbortController();
  // Taken before the edit, so that the reader can tell the first pass, which must hang, from the
  // second.
  const shown = getDocument(id)!.proxy;
  const reading = readDespiteEdits(id, signal, async ({ proxy }) => {
    // As the engine leaves whoever waits for a page of a closed document.
    if (proxy === shown) await new Promise(() => {});
    return (await proxy.getPage(3)).pageNumber;
  });
  await markPlaces(id, 'Bereich markieren', [{ page: 1, rect: [20, 30, 80, 60] }], { reason: '' });
  expect(await reading).toBe(3);
});
