/**
 * What is typed with the tool for text boxes lands in one. The engine only ends the box that is being written with a
 * press beside it: the next keys would go nowhere, or delete that box. Here the press also begins the next one.
 *
 * And when a box is made or ended, the engine sorts it among the others of its page, which takes the focus away. It gives
 * that back only on a timer and with the caret at the start: keys would be lost, the rest land before the first, and the
 * next box would close again.
 */
import { AnnotationEditorLayer, AnnotationEditorUIManager } from 'pdfjs-dist';
import { textBoxWithCaret } from '../../../viewer/page-view/text-boxes/writing-text-boxes.ts';

/** The engine's layer of editors on a page, as far as it is used here. */
interface Layer {
  div: HTMLElement;
  createAndAddNewEditor: (place: MouseEvent, isCentered: boolean) => void;
  moveEditorInDOM: (editor: Editor) => void;
  pointerdown: (event: PointerEvent) => void;
  pointerup: (event: PointerEvent) => void;
  setActiveEditor: (editor: object | null) => void;
}

interface Editor {
  div: HTMLElement;
  _focusEventsAllowed: boolean;
}

const prototype = AnnotationEditorLayer.prototype as unknown as Layer;
const { moveEditorInDOM, pointerdown, pointerup } = prototype;

function moveKeepingCaret(this: Layer, editor: Editor): void {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement) || !editor.div.contains(focused)) {
    moveEditorInDOM.call(this, editor);
    return;
  }
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection()!;
  editor._focusEventsAllowed = false;
  // Without the focus in it, the engine starts no timer.
  editor.div.contains = () => false;
  moveEditorInDOM.call(this, editor);
  delete (editor.div as Partial<HTMLElement>).contains;
  if (focused !== document.activeElement) {
    focused.focus({ preventScroll: true });
    if (anchorNode && focusNode) getSelection()!.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
  }
  editor._focusEventsAllowed = true;
}

const manager = AnnotationEditorUIManager.prototype;
const { focusMainContainer } = manager;

/** The page on which a press has begun. */
let pressed: Layer | null = null;

/** Without a new text box. */
function endPress(layer: Layer, event: PointerEvent): void {
  layer.createAndAddNewEditor = () => {};
  pointerup.call(layer, event);
  delete (layer as Partial<Layer>).createAndAddNewEditor;
}

export function keepTypingInTextBoxes(): void {
  prototype.moveEditorInDOM = moveKeepingCaret;
  // Comes a while after a box was removed: the next one may be there.
  manager.focusMainContainer = function () {
    if (document.activeElement === document.body) focusMainContainer.call(this);
  };
  prototype.pointerdown = function (event) {
    const box = textBoxWithCaret();
    // With a second finger it becomes a pinch.
    pressed = event.target === this.div && event.button === 0 && event.isPrimary ? this : null;
    // The engine begins a text box only while it knows of none that is being written.
    if (box) this.setActiveEditor(null);
    // Where a press has ended beside the page, the engine still waits for that, and would leave out the next one.
    if (pressed) endPress(this, event);
    pointerdown.call(this, event);
    if (box) this.setActiveEditor(box);
  };
  prototype.pointerup = function (event) {
    const isPress = event.type === 'pointerup' && event.target === this.div && pressed === this;
    pressed = null;
    // A finger leaves the focus where it is, and the box would take it back from the next one.
    if (isPress) textBoxWithCaret()?.commitOrRemove();
    // A finger that scrolls isn't one.
    if (isPress) pointerup.call(this, event);
    else endPress(this, event);
  };
}
