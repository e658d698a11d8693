/*
 * Sends presses and moves over drawn pages, partly while an edit swaps them, and checks what
 * reaches a selection tool. `takeTool` mounts the tool, whose `run` notes what it is given in
 * `taken`; the tests send events with `mouse`, set the browser's selection by hand where needed,
 * and wait for `taken` to grow. Each test sets the shared `shown`, which is closed after it.
 */
import { Underline } from 'lucide-react';
import { AnnotationEditorType } from 'pdfjs-dist';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { setEditorMode } from '../view-commands.ts';
import {
  A5,
  makePages,
  openTestDocument,
  pageDrawn,
  type ShownView,
  showDocument,
  swapBytes,
  until,
} from '../view-fixture.tsx';
import { readViewState } from '../view-store.ts';
import { useSelectionAction } from './selection-action.ts';
import type { PageQuads } from './selection-quads.ts';

let shown: ShownView;
afterEach(() => shown.close());

const LINES = ['Anfang der Seite', 'Text in der Mitte', 'Ende der Seite'];

/** Both events, as a mouse sends them. False when the browser may not do its own part. */
function mouse(kind: 'down' | 'move' | 'up', clientX: number, clientY: number, detail = 1): boolean {
  // Null outside the visible window, so the points have to lie on screen. The target is looked up
  // anew for each event, since a swap puts other elements there.
  const target = document.elementFromPoint(clientX, clientY)!;
  const place = { clientX, clientY, detail, bubbles: true, cancelable: true, buttons: kind === 'up' ? 0 : 1 };
  target.dispatchEvent(new PointerEvent(`pointer${kind}`, { ...place, isPrimary: true, pointerType: 'mouse' }));
  return target.dispatchEvent(new MouseEvent(`mouse${kind}`, place));
}

interface ToolProps {
  id: string;
  run: (parts: PageQuads[]) => void;
  isEngines?: boolean;
}

function Tool({ id, run, isEngines }: ToolProps) {
  useSelectionAction(id, { label: 'Unterstreichen', Icon: Underline, run, isEngines });
  return null;
}

/** It listens from now on, as after a click on its button. */
function takeTool(props: ToolProps): () => void {
  // The root stays out of the page: `Tool` renders nothing, and only its hook counts. `flushSync`
  // renders it before the function returns.
  const root = createRoot(document.createElement('div'));
  flushSync(() => root.render(<Tool {...props} />));
  return () => root.unmount();
}

/** The engine learns of a selection, and of its end, by this event. */
const selectionTold = () =>
  new Promise((resolve) => document.addEventListener('selectionchange', resolve, { once: true }));

/** Three lines, and a tool that notes what text it is given. */
async function showLines() {
  const bytes = await makePages([A5], (pdf) => {
    for (const [index, line] of LINES.entries()) pdf.getPage(0).drawText(line, { x: 20, y: 460 - index * 30 });
  });
  const { id } = await openTestDocument(bytes);
  shown = await showDocument(getDocument(id)!);
  const taken: string[] = [];
  const run = (parts: PageQuads[]) => {
    const letters = parts.flatMap((part) => part.letters!);
    // Pieces are joined with a bar, so a selection that strays into another line can't pass for
    // one whole line.
    taken.push(letters.map(({ text, start, end }) => text.slice(start, end)).join('|'));
  };
  const dropTool = takeTool({ id, run });
  const { div } = await pageDrawn(shown.entry, 1);
  const boxes = LINES.map((text) => {
    const line = [...div.querySelectorAll('.textLayer span')].find((span) => span.textContent === text)!;
    const { left, right, top, height } = line.getBoundingClientRect();
    return { line, left, right, middle: top + height / 2 };
  });
  const swap = async () => {
    // The copied bytes have the same content, so the boxes measured above still fit. It returns
    // once the frozen picture is there, without waiting for the new pages' text.
    await swapBytes(id, getDocument(id)!.bytes.slice());
    await until(() => shown.entry.container.querySelector('.pv-freeze'));
  };
  return { boxes, taken, swap, dropTool };
}

test.each(['before', 'while'])('a drag that begins %s an edit swaps the pages selects its own line', async (begins) => {
  const { boxes, taken, swap, dropTool } = await showLines();
  const { line, left, right, middle } = boxes[1];

  if (begins === 'while') await swap();
  const isLeftToBrowser = mouse('down', left + 1, middle);
  if (begins === 'before') {
    mouse('move', left + 20, middle);
    // Events sent by a script select nothing, so the browser's part of the drag is set by hand.
    getSelection()!.setBaseAndExtent(line.firstChild!, 0, line.firstChild!, 3);
    await swap();
  }
  // It is enough that one of the two events was refused to the browser. The move stands first, so
  // that it is sent in either case.
  expect(mouse('move', right - 20, middle) && isLeftToBrowser).toBe(false);
  expect(getSelection()!.isCollapsed).toBe(true);
  mouse('up', right - 1, middle);
  await until(() => taken.length > 0);
  expect(taken).toEqual([LINES[1]]);
  dropTool();
});

test('marks made in quick succession each get their own line', async () => {
  const { boxes, taken, swap, dropTool } = await showLines();
  const [first, second, third] = boxes;
  const drag = (kind: 'down' | 'move' | 'up', { left, right, middle }: typeof first) =>
    mouse(kind, kind === 'down' ? left + 1 : right - 1, middle);

  // The next press comes before any timer, and takes the selection away.
  drag('down', first);
  getSelection()!.selectAllChildren(first.line);
  drag('up', first);
  getSelection()!.removeAllRanges();
  drag('down', first);
  // `drag` releases at `right - 1`, here `left + 1`: the very point of the press. This is a click
  // and must not add an entry.
  drag('up', { ...first, right: first.left + 2 });
  await until(() => taken.length > 0);

  await swap();
  for (const kind of ['down', 'move', 'up'] as const) drag(kind, second);
  // This press deletes a drag that `keepLateSelections` has waiting, so the second line has to
  // reach the tool another way.
  for (const detail of [1, 2]) {
    for (const kind of ['down', 'up'] as const) mouse(kind, third.left + 5, third.middle, detail);
  }
  // Whatever is done next, the tool may be another by then.
  dropTool();
  await until(() => taken.length > 2);
  expect(taken).toEqual([...LINES.slice(0, 2), 'Ende']);
});

test("the engine's editor marks text of one page; text over a page break, or selected before it was there, is taken", async () => {
  const { id } = await openTestDocument(await makePages([A5, A5]));
  shown = await showDocument(getDocument(id)!);
  const taken: number[][] = [];
  const dropTool = takeTool({ id, run: (parts) => taken.push(parts.map(({ page }) => page)), isEngines: true });
  const [first, second] = await Promise.all(
    [1, 2].map(async (page) => (await pageDrawn(shown.entry, page)).div.querySelector('.textLayer span')!.firstChild!),
  );
  const select = async (end: Node, offset: number) => {
    const { left, top, height } = first.parentElement!.getBoundingClientRect();
    mouse('down', left + 1, top + height / 2);
    // Listens before the change, since the event could otherwise be missed.
    const selected = selectionTold();
    getSelection()!.setBaseAndExtent(first, 0, end, offset);
    await selected;
    // Whoever takes the text ends its selection.
    const ended = selectionTold();
    mouse('up', left + 1, top + height / 2);
    await ended;
  };
  await select(first, 7);
  await setEditorMode(id, AnnotationEditorType.HIGHLIGHT);
  await until(() => readViewState(id).editorMode === AnnotationEditorType.HIGHLIGHT);
  await select(first, 7);
  await select(second, 5);
  // Three selections, two entries: the first was made before the mode was set, the second lies on
  // page 1 alone and is left to the engine, the third reaches page 2.
  expect(taken).toEqual([[1], [1, 2]]);
  dropTool();
});
