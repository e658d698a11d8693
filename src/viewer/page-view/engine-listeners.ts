/**
 * The engine's annotation editors listen to the whole window: they would put a dropped or pasted picture onto the page,
 * and take keys and copied text from fields beside it. Here they are kept to what is meant for them.
 */

import { AnnotationEditorUIManager } from 'pdfjs-dist';
import { isDialogOpen, isTypingTarget, matchesShortcut } from '../../ui/shortcut.ts';

interface WindowListeners {
  /** Undefined until the page in view is drawn. */
  currentLayer: object | undefined;
  /** Ends with the document's version that the view shows. */
  _signal: AbortSignal | null;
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

/** After each change the pages are drawn anew, and the engine fails at what is pasted before. */
async function whenPageIsDrawn(engine: WindowListeners): Promise<void> {
  while (!engine.currentLayer && engine._signal && !engine._signal.aborted) {
    await new Promise((resolve) => requestAnimationFrame(resolve));
  }
}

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
    const copied = !isTypingTarget(event) && event.clipboardData?.getData(COPIED_ANNOTATIONS);
    if (!copied) return;
    event.preventDefault();
    await whenPageIsDrawn(this);
    if (!this.currentLayer) return;
    // The clipboard can't be read any more once the event is over.
    const clipboardData = new DataTransfer();
    clipboardData.setData(COPIED_ANNOTATIONS, copied);
    await paste.call(this, new ClipboardEvent('paste', { clipboardData }));
  };
  prototype.keydown = function (event) {
    // Undo has one order for all that was done, which the window's own shortcut keeps.
    const isOurs = UNDO_KEYS.some((keys) => matchesShortcut(event, keys));
    if (!isOurs && !isTypingTarget(event) && !isDialogOpen()) keydown.call(this, event);
  };
}
