import { AnnotationEditorType } from 'pdfjs-dist';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { promptStore } from '../../../ui/prompt-store.ts';
import { openTestDocument, showDocument, until } from '../../../viewer/view-fixture.tsx';
import { readViewState } from '../../../viewer/view-store.ts';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { makeForm } from '../../../workspace/documents/fixtures/form.ts';
import { commentToolStore } from './comment-tool-store.ts';
import { useCommentTool } from './use-comment-tool.ts';

const askForNote = () => {};

function Tool({ id }: { id: string }) {
  useCommentTool(getDocument(id)!, askForNote);
  return null;
}

test('a pen for a document certified against comments asks before it draws', async () => {
  const doc = await openTestDocument(await makeForm({ certified: 2 }));
  const shown = await showDocument(doc);
  const root = createRoot(document.createElement('div'));
  onTestFinished(() => {
    root.unmount();
    shown.close();
  });
  root.render(<Tool id={doc.id} />);
  const choosePen = async (answer: string) => {
    commentToolStore.getState().set({ tool: 'ink' });
    const { title, resolve } = await until(() => promptStore.getState().confirm);
    expect(title).toBe('Zertifiziertes Dokument kommentieren?');
    expect(readViewState(doc.id).editorMode).not.toBe(AnnotationEditorType.INK);
    resolve(answer);
  };
  await choosePen('cancel');
  await until(() => commentToolStore.getState().tool === 'select');
  await choosePen('change');
  await until(() => readViewState(doc.id).editorMode === AnnotationEditorType.INK);
});
