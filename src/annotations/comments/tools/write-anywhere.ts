/**
 * Letters with the tool for text boxes in hand always land in one. The engine would only select the drawing, stamp or
 * highlight that is tapped on, or a text box that is there already, and what is typed then would go nowhere.
 */

import { AnnotationEditorType } from 'pdfjs-dist';
import type { TextBox } from '../../../viewer/page-view/text-boxes/writing-text-boxes.ts';
import { getViewer } from '../../../viewer/registry.ts';
import { readViewState } from '../../../viewer/view-store.ts';
import { EARLIER, isTap } from './earlier-editors.ts';

const LAYER = '.annotationEditorLayer';
const OTHER_EDITOR = `${EARLIER}:not(.freeTextEditor)`;

function beginTextBox(layer: Element, { clientX, clientY }: MouseEvent): void {
  for (const type of ['pointerdown', 'pointerup'])
    layer.dispatchEvent(new PointerEvent(type, { bubbles: true, isPrimary: true, clientX, clientY }));
}

/** The caret goes behind the last letter, and the key that is being pressed writes there. */
function goOnIn(box: TextBox): void {
  box.enterInEditMode();
  getSelection()!.selectAllChildren(box.editorDiv);
  getSelection()!.collapseToEnd();
}

/** For as long as the tool for text boxes is in hand. */
export function writeAnywhere(documentId: string, signal: AbortSignal): void {
  const entry = getViewer(documentId);
  if (!entry) return;
  const { container } = entry;
  /** Where the press on something else has begun. */
  let pressed: PointerEvent | null = null;

  const onDown = (event: PointerEvent) => {
    const target = event.target as Element;
    const isReady = readViewState(documentId).editorMode === AnnotationEditorType.FREETEXT;
    const isMeant = isReady && event.isPrimary && !target.closest('button, input') && target.closest(OTHER_EDITOR);
    pressed = isMeant ? event : null;
  };
  const onClick = (event: MouseEvent) => {
    const from = pressed;
    pressed = null;
    // Whoever drags moves what lies there.
    if (!from || !isTap([from, event])) return;
    const layer = (from.target as Element).closest(LAYER);
    if (layer) beginTextBox(layer, event);
  };
  const onKey = (event: KeyboardEvent) => {
    const isShortcut = (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph');
    const selected = container.querySelectorAll('.selectedEditor');
    if (isShortcut || [...event.key].length !== 1 || selected.length !== 1) return;
    const box = entry.editor?.firstSelectedEditor as Partial<TextBox> | undefined;
    if (!box?.editorDiv || event.target !== box.div || box.isInEditMode!()) return;
    goOnIn(box as TextBox);
  };

  const options = { signal, capture: true };
  container.addEventListener('pointerdown', onDown, options);
  container.addEventListener('click', onClick, options);
  container.addEventListener('keydown', onKey, options);
}
