/**
 * The engine's annotation editors listen to the whole window: they would put a dropped or pasted picture onto the page,
 * and take keys and copied text from fields beside it. Here they are kept to what is meant for them.
 */

import { AnnotationEditorUIManager } from 'pdfjs-dist';
import { isDialogOpen, isTypingTarget, matchesShortcut } from '../../ui/shortcut.ts';

interface WindowListeners {
  hasSelection: boolean;
  copy(event: ClipboardEvent): void;
  cut(event: ClipboardEvent): void;
  paste(event: ClipboardEvent): Promise<void>;
  keydown(event: KeyboardEvent): void;
  dragOver(event: DragEvent): void;
  drop(event: DragEvent): void;
}

const prototype = AnnotationEditorUIManager.prototype as unknown as WindowListeners;
const { copy, cut, paste, keydown } = prototype;

/** Under this type the engine keeps annotations that were copied on a page. */
const COPIED_ANNOTATIONS = 'application/pdfjs';

const UNDO_KEYS = ['Strg+Z', 'Strg+Umschalt+Z', 'Strg+Y'];

/** Has to be called before the first document is shown. */
export function tameEngineListeners(): void {
  // Dropped files belong to the window, which opens them.
  prototype.dragOver = () => {};
  prototype.drop = () => {};
  prototype.copy = function (event) {
    if (this.hasSelection && !isTypingTarget(event)) copy.call(this, event);
  };
  prototype.cut = function (event) {
    if (this.hasSelection && !isTypingTarget(event)) cut.call(this, event);
  };
  prototype.paste = async function (event) {
    const isMeant = !isTypingTarget(event) && event.clipboardData?.types.includes(COPIED_ANNOTATIONS);
    if (isMeant) await paste.call(this, event);
  };
  prototype.keydown = function (event) {
    // Undo has one order for all that was done, which the window's own shortcut keeps.
    const isOurs = UNDO_KEYS.some((keys) => matchesShortcut(event, keys));
    if (!isOurs && !isTypingTarget(event) && !isDialogOpen()) keydown.call(this, event);
  };
}
