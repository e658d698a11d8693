/*
 * Drives the comment tools in a real browser, through the store that holds the chosen tool and
 * through synthetic pointer and mouse events on the text layer. A helper opens and shows a
 * document, then renders an empty component that runs the hook. The switch to an engine editor is
 * asynchronous, so the tests wait for the view's editor mode before they press anything. They
 * cover the question before a certified document is drawn on, and how many marks quick clicks
 * leave behind.
 */
import { AnnotationEditorType } from 'pdfjs-dist';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { promptStore } from '../../../ui/prompt-store.ts';
import { A5, makePages, openTestDocument, pageDrawn, showDocument, until } from '../../../viewer/view-fixture.tsx';
import { readViewState } from '../../../viewer/view-store.ts';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { makeForm } from '../../../workspace/documents/fixtures/form.ts';
import { commentToolStore } from './comment-tool-store.ts';
import { markSelectedText } from './marked-text.ts';
import { useCommentTool } from './use-comment-tool.ts';

// With `spy`, the module's functions still do their work and their calls are recorded as well.
vi.mock('./marked-text.ts', { spy: true });

const askForNote = () => {};

function Tool({ id }: { id: string }) {
  useCommentTool(getDocument(id)!, askForNote);
  return null;
}

/**
 * The document has to be open before `Tool` renders, since `Tool` looks it up by id and counts on
 * finding it.
 */
async function showTool(bytes: Uint8Array) {
  const doc = await openTestDocument(bytes);
  const shown = await showDocument(doc);
  const root = createRoot(document.createElement('div'));
  onTestFinished(() => {
    commentToolStore.getState().set({ tool: 'select' });
    root.unmount();
    shown.close();
  });
  root.render(<Tool id={doc.id} />);
  return { doc, shown };
}

test('a pen for a document certified against comments asks before it draws', async () => {
  const { doc } = await showTool(await makeForm({ certified: 2 }));
  // Picks the pen, checks that the engine is not drawing while the question is open, and then
  // answers it.
  const choosePen = async (answer: string) => {
    commentToolStore.getState().set({ tool: 'ink' });
    const { title, resolve } = await until(() => promptStore.getState().confirm);
    expect(title).toBe('Zertifiziertes Dokument kommentieren?');
    expect(readViewState(doc.id).editorMode).not.toBe(AnnotationEditorType.INK);
    resolve(answer);
  };
  await choosePen('cancel');
  // The refusal has to be through first. The hook acts on a change of tool, so choosing the pen
  // while it is still chosen would ask nothing.
  await until(() => commentToolStore.getState().tool === 'select');
  await choosePen('change');
  await until(() => readViewState(doc.id).editorMode === AnnotationEditorType.INK);
});

// Each row is a list of arguments, hence the extra brackets: the array of clicks arrives as one
// argument. Its numbers are the `detail` of the mouse events, the browser's count of clicks in
// quick succession.
test.each([[[1, 2]], [[1, 2, 3]]])('the marker marks text once after the quick clicks %j', async (clicks) => {
  // Calls recorded in an earlier run would otherwise count as marks of this one.
  vi.mocked(markSelectedText).mockClear();
  const { doc, shown } = await showTool(await makePages([A5]));
  commentToolStore.getState().set({ tool: 'highlight' });
  await until(() => readViewState(doc.id).editorMode === AnnotationEditorType.HIGHLIGHT);
  const { div } = await pageDrawn(shown.entry, 1);
  const text = div.querySelector('.textLayer span')!;
  const { left, top, height } = text.getBoundingClientRect();
  const place = { clientX: left + 1, clientY: top + height / 2, bubbles: true, cancelable: true };
  for (const detail of clicks) {
    text.dispatchEvent(new PointerEvent('pointerdown', place));
    text.dispatchEvent(new MouseEvent('mousedown', { ...place, detail }));
    // The engine hears of it only after the release.
    if (detail > 1) getSelection()!.selectAllChildren(text);
    text.dispatchEvent(new PointerEvent('pointerup', place));
    text.dispatchEvent(new MouseEvent('mouseup', { ...place, detail }));
  }

  // A mark can come about in two ways, as the engine's own editor or through `markSelectedText`.
  // Adding both up reveals text that was marked once by each.
  const marks = () => div.querySelectorAll('.highlightEditor').length + vi.mocked(markSelectedText).mock.calls.length;
  await until(marks);
  // One more turn of the event loop gives a surplus second mark the chance to show up before the
  // count.
  await new Promise((resolve) => setTimeout(resolve));
  expect(marks()).toBe(1);
});

test("a third click marks the line instead of the word, also after the word's mark is there", async () => {
  const { doc, shown } = await showTool(await makePages([A5]));
  commentToolStore.getState().set({ tool: 'highlight' });
  await until(() => readViewState(doc.id).editorMode === AnnotationEditorType.HIGHLIGHT);
  const { div } = await pageDrawn(shown.entry, 1);
  // The text node itself is needed, because selection offsets count characters in a text node but
  // children in an element.
  const text = div.querySelector('.textLayer span')!.firstChild as Text;
  const { left, top, height } = text.parentElement!.getBoundingClientRect();
  const place = { clientX: left + 1, clientY: top + height / 2, bubbles: true, cancelable: true };
  const marks = () => [...div.querySelectorAll('.highlightEditor')];
  // `length` is how many characters from the start are selected between press and release: five
  // stand for the word, the full length for the line.
  const press = (detail: number, length: number) => {
    text.parentElement!.dispatchEvent(new PointerEvent('pointerdown', place));
    text.parentElement!.dispatchEvent(new MouseEvent('mousedown', { ...place, detail }));
    getSelection()!.setBaseAndExtent(text, 0, text, length);
    text.parentElement!.dispatchEvent(new PointerEvent('pointerup', place));
    text.parentElement!.dispatchEvent(new MouseEvent('mouseup', { ...place, detail }));
  };
  press(2, 5);
  // An empty array is truthy, so the length is tested first; otherwise the wait would end before
  // there is a mark.
  const [word] = await until(() => marks().length > 0 && marks());
  await new Promise((resolve) => setTimeout(resolve));
  press(3, text.length);
  // The new mark is told from the word's by identity. A count of one afterwards proves that the
  // word's mark has gone.
  await until(() => marks().some((mark) => mark !== word));
  expect(marks()).toHaveLength(1);
});
