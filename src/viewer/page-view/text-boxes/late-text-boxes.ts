/**
 * While an edit swaps the pages, nothing on them answers the tool for text boxes, and the box that is being written has to
 * end in the middle of a word. Presses and letters wait here for the new pages.
 */

import { AnnotationEditorType } from 'pdfjs-dist';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { isBeingChanged } from '../../../workspace/documents/document-task.ts';
import { EDITOR_MODE_NONE } from '../../engine-codes.ts';
import { type EditorManager, getViewer, type ViewerEntry } from '../../registry.ts';
import { setEditorMode } from '../../view-commands.ts';
import { readViewState } from '../../view-store.ts';
import { nextFrame } from '../freeze-frame.ts';
import {
  hasTypedAhead,
  isBoxAwaited,
  missTypeAhead,
  replayTypeAhead,
  startTypeAhead,
  typeAheadTaken,
  waitBehindTypeAhead,
} from './type-ahead.ts';
import { insertLines, type TextBox, textBoxWithCaret, textOf } from './writing-text-boxes.ts';

type Place = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** What a page has for the engine's editors. */
const LAYER = '.annotationEditorLayer';

const layerAt = ({ clientX, clientY }: Place) =>
  document.elementsFromPoint(clientX, clientY).find((element) => element.matches(LAYER));

const isToolReady = (documentId: string) => readViewState(documentId).editorMode === AnnotationEditorType.FREETEXT;

/** Until then, a box that was cut would be cut again and again. */
const isEditDone = ({ viewer }: ViewerEntry, documentId: string) =>
  !isBeingChanged(documentId) && viewer.pdfDocument === getDocument(documentId)?.proxy;

/** Empty once the new text box has the focus. */
function beginTextBox(place: Place): '' | null {
  const layer = layerAt(place);
  const { clientX, clientY } = place;
  for (const type of ['pointerdown', 'pointerup']) {
    layer?.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, clientX, clientY }));
  }
  const box = document.activeElement as HTMLElement | null;
  return box?.isContentEditable && layer?.contains(box) ? '' : null;
}

/** A text box that had to end while someone wrote in it. */
interface CutTextBox extends Place {
  pageIndex: number;
  text: string;
  /** Letters after the caret. */
  behind: number;
  /** The engine cuts blanks off the end. */
  blanks: string;
}

/** Where the engine puts the base of the first line: part of a new text box's height. */
const BASE = 0.72;

function cutTextBox(editors: EditorManager): CutTextBox | null {
  const box = textBoxWithCaret(editors);
  if (!box) return null;
  const { pageIndex, editorDiv } = box;
  const { x, y, height } = editorDiv.getBoundingClientRect();
  const rest = document.createRange();
  rest.selectNodeContents(editorDiv);
  const { focusNode, focusOffset } = getSelection()!;
  if (focusNode && editorDiv.contains(focusNode)) rest.setStart(focusNode, focusOffset);
  const behind = rest.toString().trimEnd().length;
  // biome-ignore lint/performance/useDomNodeTextContent: its lines are elements of their own
  const [end] = /\s*$/.exec(editorDiv.innerText)!;
  const blanks = behind > 0 ? '' : end.includes('\n') ? '\n' : end;
  return { pageIndex, text: textOf(box), behind, blanks, clientX: x, clientY: y + height * BASE };
}

function placeCaret({ editorDiv }: TextBox, behind: number): void {
  const walker = document.createTreeWalker(editorDiv, NodeFilter.SHOW_TEXT);
  const lines: Text[] = [];
  while (walker.nextNode()) lines.push(walker.currentNode as Text);
  let rest = behind;
  for (const line of lines.toReversed()) {
    if (rest < line.length || line === lines[0]) {
      getSelection()!.collapse(line, Math.max(0, line.length - rest));
      return;
    }
    rest -= line.length;
  }
}

/** The engine's store of editors, as far as it is used here. */
interface Editors {
  getEditors: (pageIndex: number) => Iterable<Partial<TextBox>>;
}

const withoutBlanks = (text: string) => text.replaceAll(/\s+/g, '');

/** Goes on in a text box that was cut, once the pages have it. Gives the blanks that its end has lost. */
function writeOn(editors: EditorManager, cut: CutTextBox): string | null {
  const onPage = [...(editors as unknown as Editors).getEditors(cut.pageIndex)];
  const distance = ({ div }: TextBox) => {
    const { x, y } = div.getBoundingClientRect();
    return Math.hypot(x - cut.clientX, y - cut.clientY);
  };
  const [box] = onPage
    .filter((editor): editor is TextBox => !!editor.editorDiv && !!editor.div?.isConnected)
    .filter((editor) => withoutBlanks(textOf(editor)) === withoutBlanks(cut.text))
    .toSorted((one, other) => distance(one) - distance(other));
  if (!box) return null;
  box.enterInEditMode();
  placeCaret(box, cut.behind);
  return cut.blanks;
}

/** The document whose text box was asked for last. */
let lateIn = '';

/** `open` is tried until it gives a text: the caret then stands where that and the letters belong. */
async function typeOnceOpen(documentId: string, open: (entry: ViewerEntry) => string | null): Promise<void> {
  lateIn = documentId;
  let isAwaited = startTypeAhead(false, documentId);
  while (isAwaited() && isBoxAwaited()) {
    const entry = getViewer(documentId);
    if (!entry) return missTypeAhead();
    const before = isToolReady(documentId) ? open(entry) : null;
    if (before !== null) {
      insertLines(before);
      return replayTypeAhead(insertLines, true);
    }
    // However long the edit takes.
    if (isBeingChanged(documentId)) isAwaited = startTypeAhead(true, documentId);
    await nextFrame();
  }
}

/** The last text box that had to be finished after its tool was put down. */
let finishing: { documentId: string; done: Promise<void> } | undefined;

async function finishLateTextBox(documentId: string): Promise<void> {
  await setEditorMode(documentId, AnnotationEditorType.FREETEXT);
  await typeAheadTaken();
  await setEditorMode(documentId, EDITOR_MODE_NONE);
}

/** Puts another of the engine's tools in hand. Letters that still wait for their text box get it before. */
export async function changeEditorTool(documentId: string, mode: number, isWanted = () => true): Promise<void> {
  if (mode !== AnnotationEditorType.FREETEXT && lateIn === documentId && hasTypedAhead()) {
    finishing = { documentId, done: finishLateTextBox(documentId) };
  }
  if (finishing?.documentId === documentId) await finishing.done;
  if (isWanted()) await setEditorMode(documentId, mode);
}

const OWN_ANSWER = 'a, button, input, textarea, select';

/** For as long as the tool for text boxes is in hand. */
export function keepLatePresses(documentId: string, signal: AbortSignal): void {
  const container = getViewer(documentId)?.container;
  const options = { signal, capture: true };
  let isAnswered = false;
  const onDown = (event: PointerEvent) => {
    isAnswered = isToolReady(documentId) && !!layerAt(event);
  };
  const onClick = (event: MouseEvent) => {
    const { target } = event;
    if (isAnswered || !(target instanceof Element) || target.closest(OWN_ANSWER)) return;
    if (!target.closest('.page') && !container?.querySelector('.pv-freeze')) return;
    if (getSelection()?.isCollapsed === false) return;
    event.stopPropagation();
    const answer = () => void typeOnceOpen(documentId, () => beginTextBox(event));
    if (!waitBehindTypeAhead(answer)) answer();
  };
  container?.addEventListener('pointerdown', onDown, options);
  container?.addEventListener('click', onClick, options);
}

/** Ends what is being drawn or written. Whoever types in a text box during an edit goes on in it on the next pages. */
export function endEditing({ editor }: ViewerEntry, documentId: string): void {
  const cut = editor && isBeingChanged(documentId) ? cutTextBox(editor) : null;
  editor?.endCurrentEditing();
  if (!cut) return;
  // The engine has selected it: Backspace would delete it.
  (document.activeElement as HTMLElement | null)?.blur();
  void typeOnceOpen(documentId, (entry) => {
    if (!entry.editor || !isEditDone(entry, documentId)) return null;
    return cut.text ? writeOn(entry.editor, cut) : beginTextBox(cut);
  });
}
