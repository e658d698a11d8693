/**
 * Just after a text box is made, the engine sorts it among the others of its page, which takes the focus away. It gives
 * that back only on a timer and with the caret at the start: keys would be lost, and the rest land before the first.
 */
import { AnnotationEditorLayer } from 'pdfjs-dist';

const { prototype } = AnnotationEditorLayer;
const { moveEditorInDOM } = prototype;

function moveKeepingCaret(this: AnnotationEditorLayer, editor: Parameters<typeof moveEditorInDOM>[0]): void {
  const box = document.activeElement;
  const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection()!;
  moveEditorInDOM.call(this, editor);
  if (!(box instanceof HTMLElement) || !box.isContentEditable || box === document.activeElement) return;
  box.focus({ preventScroll: true });
  if (anchorNode && focusNode) getSelection()!.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
}

export function keepTypingInTextBoxes(): void {
  prototype.moveEditorInDOM = moveKeepingCaret;
}
