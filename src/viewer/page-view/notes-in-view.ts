/** The engine opens the text of a note beside its icon, also where that lies beyond the edge of the view. */

import { shiftInside } from '../overlays/keep-in-view.ts';

function moveInside(note: HTMLElement, container: HTMLElement): void {
  note.style.translate = 'none';
  const own = note.getBoundingClientRect();
  const { left, top } = container.getBoundingClientRect();
  const right = shiftInside(own.left, own.right, left, left + container.clientWidth);
  const down = shiftInside(own.top, own.bottom, top, top + container.clientHeight);
  note.style.translate = right || down ? `${right}px ${down}px` : '';
}

export function keepNotesInView(container: HTMLElement, signal: AbortSignal): void {
  const opening = new MutationObserver((changes) => {
    for (const { target } of changes) {
      if (target instanceof HTMLElement && target.matches('.popupAnnotation:not([hidden])')) {
        moveInside(target, container);
      }
    }
  });
  opening.observe(container, { subtree: true, attributes: true, attributeFilter: ['hidden'] });
  signal.addEventListener('abort', () => opening.disconnect());
}
