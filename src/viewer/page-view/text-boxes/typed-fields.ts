/**
 * Keeps text fields as the person left them when the engine draws them anew, and typing alive while a page changes its
 * size or an edit swaps pages.
 */

import type { AnnotationStorage } from 'pdfjs-dist/types/src/display/annotation_storage.js';
import type { PageView, ViewerEntry } from '../../registry.ts';
import { replayTypeAhead } from './type-ahead.ts';

type TextField = HTMLInputElement | HTMLTextAreaElement;

const TEXT_FIELDS = '.annotationLayer :is(input:not([type="checkbox"], [type="radio"]), textarea)[data-element-id]';

interface TypedEntry {
  value?: unknown;
  formattedValue?: unknown;
}

/** What was entered into a field and may not stand in the file yet. */
export function typedEntry(page: PageView, id: string): TypedEntry | undefined {
  const { annotationLayer } = page as PageView & { annotationLayer?: { annotationStorage: AnnotationStorage | null } };
  return annotationLayer?.annotationStorage?.getRawValue(id);
}

/** The engine fills a field from its printed look in the file, also when something else was typed since. */
export function showTypedText(page: PageView): void {
  for (const field of page.div.querySelectorAll<TextField>(TEXT_FIELDS)) {
    const typed = typedEntry(page, field.dataset.elementId!);
    if (typeof typed?.value !== 'string' || typed.formattedValue) continue;
    field.value = typed.value;
    // Else the engine puts the printed look back as soon as the field loses the focus.
    field.dispatchEvent(new Event('input'));
  }
}

interface TypedLayer {
  div: HTMLElement | null;
  hide: () => void;
}

/** The engine hides the layers of a page until it is drawn in its new size. The one that is typed into would lose the keys. */
export function keepTypedLayers({ eventBus }: ViewerEntry): void {
  for (const name of ['annotationLayer', 'annotationEditorLayer', 'xfaLayer'] as const) {
    eventBus.on(`${name.toLowerCase()}rendered`, ({ source }: { source: { [layer in typeof name]?: TypedLayer } }) => {
      const layer = source[name];
      if (!layer || Object.hasOwn(layer, 'hide')) return;
      const hide = layer.hide.bind(layer);
      layer.hide = () => layer.div?.contains(document.activeElement) || hide();
    });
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
  const { selectionStart, selectionEnd, value } = field;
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
      // What a step has changed in it, such as taking back that the form was cleared, already stands in the new page.
      if (field.value !== value) same.value = field.value;
      same.focus({ preventScroll: true });
      same.setSelectionRange(start, end);
    },
  };
}

/** For a press that came before the field under it was there: it gets the cursor, and what was typed since. */
export function beginTyping(target: EventTarget | null): boolean {
  if (!(target instanceof HTMLElement) || !target.matches(TEXT_FIELDS)) return false;
  target.focus({ preventScroll: true });
  replayTypeAhead((text) => document.execCommand('insertText', false, text));
  return true;
}

const LONE_FORM_ID = 'pv-lone-field';

function loneForm(): HTMLElement {
  const known = document.getElementById(LONE_FORM_ID);
  if (known) return known;
  const form = Object.assign(document.createElement('form'), { id: LONE_FORM_ID, hidden: true, autocomplete: 'off' });
  // A form whose button is disabled isn't sent by Enter.
  form.append(Object.assign(document.createElement('button'), { disabled: true }));
  return document.body.appendChild(form);
}

/**
 * For its own autofill the browser goes through all fields of a form after every key, and all fields on the pages count
 * as one: that takes longer than the key itself. So the field that is typed into is a form of its own.
 */
export function typeIntoLoneFields(container: HTMLElement, signal: AbortSignal): void {
  const fieldOf = ({ target }: Event) => (target instanceof Element && target.matches(TEXT_FIELDS) ? target : null);
  container.addEventListener('focusin', (event) => fieldOf(event)?.setAttribute('form', loneForm().id), { signal });
  container.addEventListener('focusout', (event) => fieldOf(event)?.removeAttribute('form'), { signal });
}
