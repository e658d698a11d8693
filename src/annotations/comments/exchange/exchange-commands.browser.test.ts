import { afterEach, expect, test, vi } from 'vitest';
import { modifyPdf } from '../../../pdf/document.ts';
import { toastStore } from '../../../ui/notify.ts';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { addStickyNote } from '../../builders/add-annotations.ts';
import { BLUE, blankPages } from '../../comment-fixture.ts';
import { importComments } from './exchange-commands.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  documentStore.setState({ docs: [], active: null });
  toastStore.setState({ toasts: [] });
});

test('a returned copy without new comments leaves the document as it is', async () => {
  const bytes = await blankPages();
  const commented = await modifyPdf(bytes, (doc) => addStickyNote(doc, 0, [50, 50], { color: BLUE, contents: 'Neu' }));
  const id = (await openDocumentBytes('Kapitel.pdf', bytes))!;
  const answers: [Uint8Array, notice: string, steps: number][] = [
    [bytes, 'Keine neuen Kommentare.', 0],
    [commented, 'Ein Kommentar übernommen.', 1],
    [commented, 'Keine neuen Kommentare.', 1],
  ];
  for (const [returned, notice, steps] of answers) {
    const file = new File([returned as Uint8Array<ArrayBuffer>], 'Kopie.pdf');
    vi.stubGlobal('showOpenFilePicker', async () => [{ name: file.name, getFile: async () => file }]);
    await importComments(id, 'Kommentare einlesen');
    expect(toastStore.getState().toasts.at(-1)).toMatchObject({ text: notice });
    expect(getDocument(id)).toMatchObject({ dirty: steps > 0, undo: { length: steps } });
  }
});
