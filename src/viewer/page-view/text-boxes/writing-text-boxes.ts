/**
 * The text box that is being written on a page. The engine takes its text only when it is left: until then the text is
 * kept as a draft, and saving takes it along without interrupting the person.
 */

import { matchesShortcut } from '../../../ui/shortcut.ts';
import { noteUnfinished, takeUpDrawing } from '../../../workspace/documents/edit-document.ts';
import { registerDraftEditor } from '../../../workspace/documents/open-drafts.ts';
import type { EditorManager } from '../../registry.ts';
import { EditorHistory, historyDirection } from '../../selection/editor-history.ts';
import { undoBefore } from '../../undo-commands.ts';
import { changeTextBoxes } from './text-box-type.ts';

/** The engine's editor for text boxes, as far as it is used here. */
export interface TextBox {
  pageIndex: number;
  /** Set for one that the file already has. */
  annotationElementId: string | null;
  div: HTMLElement;
  editorDiv: HTMLElement;
  /** Parts of the page; none before the first text is taken. */
  width: number | null;
  height: number | null;
  rotation: number;
  parentRotation: number;
  /** Pixels. */
  parentDimensions: [width: number, height: number];
  parent: { div: HTMLElement } | null;
  _uiManager: unknown;
  isInEditMode: () => boolean;
  isEmpty: () => boolean;
  commit: () => void;
  commitOrRemove: () => void;
  enterInEditMode: () => void;
  serialize: (isForCopying: boolean) => { isCopy?: boolean };
  enableEditMode: () => boolean;
  editorDivInput: (event: Event) => void;
  editorDivKeydown: (event: KeyboardEvent) => void;
  editorDivPaste: (event: ClipboardEvent) => void;
  focusout: (event: FocusEvent) => void;
}

interface Writing {
  box: TextBox;
  documentId: string;
  /** What the engine has of it. */
  taken: string;
  history: EditorHistory;
}

/** There is one at a time: leaving a text box ends it. */
let writing: Writing | null = null;

// biome-ignore lint/performance/useDomNodeTextContent: its lines are elements of their own
export const textOf = ({ editorDiv }: TextBox) => editorDiv.innerText.replaceAll('\xa0', ' ').trimEnd();

/** What the engine doesn't have yet, in any document or in one. */
function untaken(documentId?: string): Writing | null {
  if (!writing || (documentId && writing.documentId !== documentId)) return null;
  const { box, taken } = writing;
  return box.isInEditMode() && !box.isEmpty() && textOf(box) !== taken ? writing : null;
}

/** As the engine would hold it if the box were left now. */
function drawingOf(box: TextBox): object {
  const { width, height } = box;
  const [pageWidth, pageHeight] = box.parentDimensions;
  const shown = box.div.getBoundingClientRect();
  const size = [shown.width, shown.height];
  if (box.rotation % 180 !== box.parentRotation % 180) size.reverse();
  Object.assign(box, { width: size[0] / pageWidth, height: size[1] / pageHeight });
  try {
    const { isCopy: _, ...drawing } = box.serialize(true);
    return { ...drawing, value: textOf(box), id: box.annotationElementId ?? undefined };
  } finally {
    Object.assign(box, { width, height });
  }
}

/** The browser counts what is typed into one box after another as one step of the first, which it can't take back. */
function historyOf({ editorDiv: box }: TextBox): EditorHistory {
  const current = () => {
    const selection = getSelection();
    return selection?.rangeCount && box.contains(selection.anchorNode) ? selection.getRangeAt(0) : null;
  };
  const select = (range: Range) => {
    getSelection()?.removeAllRanges();
    getSelection()?.addRange(range);
  };
  return new EditorHistory(box, { current, select }, () => ({ scale: 1, look: null }));
}

function goInHistory({ box, documentId, history }: Writing, direction: -1 | 1): void {
  if (history.step(direction)) {
    history.select();
    box.editorDivInput(new Event('input'));
  } else if (direction < 0) {
    void undoBefore(documentId, () => box.commitOrRemove());
  }
}

/** Hands the text to the engine and leaves the caret where it is. */
function takeText({ box, history }: Writing): void {
  const hadFocus = box.editorDiv.contains(document.activeElement);
  const selection = getSelection()!;
  const caret = selection.rangeCount > 0 && selection.getRangeAt(0).cloneRange();
  box.commit();
  if (!hadFocus) return;
  box.enterInEditMode();
  if (writing) writing.history = history;
  // The engine takes the box for left, and would begin another one beside it.
  box.parent?.div.classList.remove('freetextEditing');
  if (!caret) return;
  selection.removeAllRanges();
  selection.addRange(caret);
}

/** The text box that has the caret, in any document or among these editors. */
export function textBoxWithCaret(editors?: EditorManager): TextBox | null {
  const box = writing?.box;
  if (!box?.isInEditMode() || (editors && box._uiManager !== editors)) return null;
  return box.editorDiv.contains(document.activeElement) ? box : null;
}

/** True when a text box of these editors is being written; what is typed so far then counts, and the writing goes on. */
export function typeOnInTextBox(editors: EditorManager): boolean {
  if (writing?.box._uiManager !== editors || !writing.box.isInEditMode()) return false;
  const now = untaken();
  if (now) takeText(now);
  return true;
}

registerDraftEditor({
  name: 'textBox',
  isTyping: (documentId) => untaken(documentId) !== null,
  record: (documentId) => {
    const now = untaken(documentId);
    return now && drawingOf(now.box);
  },
  reopen: takeUpDrawing,
  write: async (documentId) => {
    const now = untaken(documentId);
    if (now) takeText(now);
  },
  // Whatever is typed can be taken, so nothing is ever left to discard.
  discard: () => {},
});

const LEFT_TO_THE_WINDOW = ['Strg+S', 'Strg+P'];

const HISTORY_KEYS = { 'Strg+Z': -1, 'Strg+Umschalt+Z': 1, 'Strg+Y': 1 } as const;

/** From the browser's menu. */
function undoInTextBox(event: InputEvent): void {
  const direction = historyDirection(event);
  if (!direction || !writing || document.activeElement !== writing.box.editorDiv) return;
  event.preventDefault();
  goInHistory(writing, direction);
}

/** Where the caret is. The engine loses line breaks that are no elements, as some browsers write them by themselves. */
export function insertLines(text: string): void {
  for (const [index, line] of text.split('\n').entries()) {
    if (index > 0) document.execCommand('insertParagraph');
    if (line) document.execCommand('insertText', false, line);
  }
}

/** All lines of a pasted text are one step to undo. */
let isPasting = false;

function follow(prototype: TextBox): void {
  document.addEventListener('beforeinput', undoInTextBox, true);
  const { enableEditMode, editorDivInput, editorDivKeydown, focusout } = prototype;
  prototype.enableEditMode = function () {
    const isEntered = enableEditMode.call(this);
    const documentId = this.div.closest<HTMLElement>('[data-document]')?.dataset.document;
    if (isEntered && documentId) {
      writing = { box: this, documentId, taken: textOf(this), history: historyOf(this) };
    }
    return isEntered;
  };
  prototype.editorDivInput = function (event) {
    editorDivInput.call(this, event);
    if (writing?.box !== this) return;
    if (event.isTrusted && !isPasting) writing.history.recordInput(event);
    noteUnfinished(writing.documentId);
  };
  prototype.focusout = function (event) {
    const next = event.relatedTarget as HTMLElement | null;
    // After a question the writing goes on. The dialog gives the focus back.
    if (next?.closest('[data-modal]')) return;
    // So it does after another window: the caret stays here meanwhile.
    if (!next && document.activeElement === this.editorDiv) return;
    focusout.call(this, event);
    // The engine selects the box it ends: the next keys would go there, and one of them deletes it.
    if (next && !next.closest('.annotationEditorLayer')) next.focus({ preventScroll: true });
  };
  // The engine leaves the caret in front of what came with a format.
  prototype.editorDivPaste = (event) => {
    event.preventDefault();
    const text = event.clipboardData?.getData('text/plain');
    if (!text) return;
    isPasting = true;
    insertLines(text.replace(/\r\n?/g, '\n'));
    isPasting = false;
    writing?.history.record();
    writing?.history.endStep();
  };
  // The engine would end the box first.
  prototype.editorDivKeydown = function (event) {
    const back = Object.entries(HISTORY_KEYS).find(([keys]) => matchesShortcut(event, keys));
    if (back && writing?.box === this) {
      event.preventDefault();
      return goInHistory(writing, back[1]);
    }
    if (!LEFT_TO_THE_WINDOW.some((keys) => matchesShortcut(event, keys))) editorDivKeydown.call(this, event);
  };
}

/** Has to be called before the first page is there. */
export const keepWritingInTextBoxes = () => changeTextBoxes(follow);
