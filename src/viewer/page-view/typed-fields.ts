/** Keeps text fields as the person left them when the engine draws them anew, and typing alive while an edit swaps pages. */

import type { AnnotationStorage } from 'pdfjs-dist/types/src/display/annotation_storage.js';
import type { PageView } from '../registry.ts';

type TextField = HTMLInputElement | HTMLTextAreaElement;

const TEXT_FIELDS = '.annotationLayer :is(input:not([type="checkbox"], [type="radio"]), textarea)[data-element-id]';

/** The engine fills a field from its printed look in the file, also when something else was typed since. */
export function showTypedText(page: PageView): void {
  const { annotationLayer } = page as PageView & { annotationLayer?: { annotationStorage: AnnotationStorage | null } };
  const storage = annotationLayer?.annotationStorage;
  if (!storage?.size) return;
  for (const field of page.div.querySelectorAll<TextField>(TEXT_FIELDS)) {
    const typed = storage.getRawValue(field.dataset.elementId!) as { value?: unknown; formattedValue?: unknown };
    if (typeof typed?.value !== 'string' || typed.formattedValue) continue;
    field.value = typed.value;
    // Else the engine puts the printed look back as soon as the field loses the focus.
    field.dispatchEvent(new Event('input'));
  }
}

/**
 * Call it before the pages in `container` are moved aside. When the person is typing in one of their fields, the two
 * steps of the result keep that going: `stay` once the old pages are in their new place, `moveOn` before they leave.
 */
export function holdTyping(container: HTMLElement): { stay: () => void; moveOn: () => void } | null {
  const field = container.querySelector<TextField>(`:is(${TEXT_FIELDS}):focus`);
  if (!field) return null;
  // Moving an element takes the focus away, and with it the cursor's place.
  const { selectionStart, selectionEnd } = field;
  return {
    stay: () => {
      field.focus({ preventScroll: true });
      field.setSelectionRange(selectionStart, selectionEnd);
    },
    moveOn: () => {
      if (document.activeElement !== field) return;
      const same = [...container.querySelectorAll<TextField>(TEXT_FIELDS)].find(
        (other) => other !== field && other.dataset.elementId === field.dataset.elementId,
      );
      if (!same) return;
      const { selectionStart: start, selectionEnd: end } = field;
      same.value = field.value;
      same.focus({ preventScroll: true });
      same.setSelectionRange(start, end);
    },
  };
}
