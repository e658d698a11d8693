/** With every zoom the engine closes the text box that is typed into, and removes an empty one. Here it stays open. */

import { AnnotationEditorLayer, AnnotationEditorUIManager } from 'pdfjs-dist';

interface Scaling {
  commitOrRemove(): void;
  onScaleChanging(change: { scale: number }): void;
}

const manager = AnnotationEditorUIManager.prototype as unknown as Scaling;
const { onScaleChanging } = manager;
const { update } = AnnotationEditorLayer.prototype;

const isTyping = () => document.activeElement?.matches('.freeTextEditor [contenteditable]') ?? false;

/** Has to be called before the first document is shown. */
export function keepTextBoxesWhileZooming(): void {
  manager.onScaleChanging = function (change) {
    if (isTyping()) this.commitOrRemove = () => {};
    onScaleChanging.call(this, change);
    delete (this as Partial<Scaling>).commitOrRemove;
  };
  AnnotationEditorLayer.prototype.update = function (change) {
    // Only a turned page has to place its boxes anew.
    if (isTyping() && change.viewport.rotation === this.viewport.rotation) this.viewport = change.viewport;
    else update.call(this, change);
  };
}
