/**
 * The marker marks text within earlier drawings, under text boxes and in highlights, too. The engine would select what lies
 * there, and move that with the next drag. A tap still selects it.
 */

import { AnnotationEditorType } from 'pdfjs-dist';
import { getViewer } from '../../../viewer/registry.ts';
import { pageAt } from '../../../viewer/selection/page-hit.ts';
import { readViewState } from '../../../viewer/view-store.ts';
import { EARLIER, isTap, selectEarlier } from './earlier-editors.ts';
import './mark-anywhere.css';

/** The topmost one. The marker looks through them all. */
function earlierAt(page: Element | undefined, { clientX, clientY }: MouseEvent): HTMLElement | undefined {
  const earlier = [...(page?.querySelectorAll<HTMLElement>(EARLIER) ?? [])];
  return earlier.findLast((editor) => {
    const { left, right, top, bottom } = editor.getBoundingClientRect();
    return clientX >= left && clientX <= right && clientY >= top && clientY <= bottom;
  });
}

/** For as long as the marker is in hand. */
export function markAnywhere(documentId: string, signal: AbortSignal): void {
  const container = getViewer(documentId)?.container;
  if (!container) return;
  let pressed: PointerEvent | null = null;
  const onDown = (event: PointerEvent) => {
    const isReady = readViewState(documentId).editorMode === AnnotationEditorType.HIGHLIGHT;
    pressed = isReady && event.isPrimary && !(event.target as Element).closest(EARLIER) ? event : null;
  };
  const onClick = (event: MouseEvent) => {
    if (!pressed || !isTap([pressed, event])) return;
    const { pointerId, pointerType } = pressed;
    const { clientX, clientY } = event;
    const editor = earlierAt(pageAt(container, clientX, clientY), event);
    if (editor) selectEarlier(editor, { pointerId, pointerType, clientX, clientY });
  };
  container.classList.add('pv-marking');
  signal.addEventListener('abort', () => container.classList.remove('pv-marking'));
  container.addEventListener('pointerdown', onDown, { signal, capture: true });
  container.addEventListener('click', onClick, { signal, capture: true });
}
