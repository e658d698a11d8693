/**
 * The engine looks for the other fields of a name in the whole window. With a second view beside, it would write what is
 * typed into the form of another document. There the fields get back what they had; those of the same document follow.
 */

import { otherViewers, type ViewerEntry } from '../registry.ts';
import { choose } from './fields/chosen-entries.ts';

const FIELDS = '.annotationLayer :is(input, textarea, select)[data-element-id]';

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

export function guardFieldsBeside(entry: ViewerEntry, signal: AbortSignal): void {
  const { viewer, container } = entry;
  let putBack: (() => void)[] = [];

  const keep = (other: ViewerEntry, field: Field) => {
    const { value } = field;
    const checked = field instanceof HTMLInputElement && field.checked;
    return () => {
      const shown = viewer.pdfDocument;
      const entered =
        other.viewer.pdfDocument === shown
          ? (shown?.annotationStorage.getRawValue(field.dataset.elementId!) as { value?: unknown } | undefined)?.value
          : undefined;
      if (field instanceof HTMLSelectElement) return choose(field, entered);
      const text = typeof entered === 'string' ? entered : value;
      if (field.value !== text) field.value = text;
      if (field instanceof HTMLInputElement) field.checked = typeof entered === 'boolean' ? entered : checked;
    };
  };

  for (const type of ['input', 'change']) {
    // Before the engine's own listener on the field, and after it.
    container.addEventListener(
      type,
      () => {
        putBack = otherViewers(entry).flatMap((other) =>
          [...other.container.querySelectorAll<Field>(FIELDS)].map((field) => keep(other, field)),
        );
      },
      { capture: true, signal },
    );
    container.addEventListener(type, () => putBack.splice(0).forEach((restore) => void restore()), { signal });
  }
}
