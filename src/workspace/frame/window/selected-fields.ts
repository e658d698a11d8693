/** After "Alles auswählen", browsers leave the focus around a selected field that a finger taps: what is typed is lost. */

const FIELDS = 'input, textarea, select, [contenteditable]';

export function focusTappedFields(): void {
  // With the press and not with the touch: whoever scrolls from a field on keeps the selection.
  window.addEventListener(
    'mousedown',
    ({ target }) => {
      const field = target instanceof Element && target.closest(FIELDS);
      const selection = getSelection();
      if (!field || !selection || selection.isCollapsed || field.contains(selection.anchorNode)) return;
      if (selection.containsNode(field, true)) selection.removeAllRanges();
    },
    { capture: true },
  );
}
