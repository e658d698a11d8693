/** Notes each entry in the form fields of a view as a step that can be taken back. */

import { getDocument } from '../../../workspace/documents/document-store.ts';
import { isDrawingKey, storageOf } from '../../../workspace/documents/pending-input.ts';
import type { PageView, ViewerEntry } from '../../registry.ts';
import { TypingRun, typingOf } from '../../selection/typing-run.ts';
import {
  FIELDS,
  type Field,
  type FieldState,
  fieldOf,
  isEnteringStep,
  isSame,
  isTick,
  isXfa,
  type StoredChange,
  stateOf,
} from './field-entries.ts';
import { addFieldStep, showSteps } from './field-steps.ts';

type StoredFields = Map<string, { value?: unknown }>;

function storedFields(documentId: string): StoredFields {
  const record = getDocument(documentId);
  const fields = record ? [...storageOf(record.proxy)].filter(([key]) => !isDrawingKey(key)) : [];
  return new Map(fields.map(([key, entry]) => [key, { ...entry }]));
}

/** Follows the fields of a view. */
export function recordFieldSteps({ container, eventBus }: ViewerEntry, documentId: string, signal: AbortSignal): void {
  const typing = new TypingRun();
  /** By field id, before the next entry. */
  const known = new Map<string, FieldState>();
  const idOf = (field: Field) => field.dataset.elementId!;
  /** Options and their like share a name. */
  const groupOf = (field: Field) =>
    isTick(field) && field.name
      ? [...container.querySelectorAll<Field>(`${FIELDS}[name="${CSS.escape(field.name)}"]`)]
      : [field];
  const remember = (field: Field) => {
    for (const one of groupOf(field)) known.set(idOf(one), stateOf(one));
  };
  const push = (fields: Field[], goesOn: boolean, stored: StoredChange[] = [], follows = false) => {
    const changes = fields.flatMap((field) => {
      const [id, after] = [idOf(field), stateOf(field)];
      const before = known.get(id) ?? (typeof after === 'boolean' ? !after : after);
      known.set(id, after);
      const page = Number(field.closest<HTMLElement>('[data-page-number]')?.dataset.pageNumber);
      return isSame(before, after) || !page ? [] : [{ id, page, before, after, follows }];
    });
    addFieldStep(documentId, { changes, stored }, goesOn);
  };
  /** While the scripts of an XFA form follow what a person has entered. */
  let isAnswering = false;
  const onEntry = (event: Event) => {
    const field = fieldOf(event);
    // Ticks tell of themselves twice, and typing ends with a change.
    if (!field || (event.type === 'input') === isTick(field)) return;
    if (isEnteringStep()) {
      typing.end();
      return remember(field);
    }
    if (isXfa(field)) {
      if (!event.isTrusted) return isAnswering ? push(groupOf(field), true, [], true) : remember(field);
      isAnswering = true;
      setTimeout(() => (isAnswering = false));
    }
    const { data } = event as InputEvent;
    const goesOn = !isTick(field) && typing.take(typingOf(event as InputEvent), data ?? '');
    push(groupOf(field), goesOn);
  };
  const onArrival = (event: Event) => {
    const field = fieldOf(event);
    if (field) remember(field);
    typing.end();
  };
  /** A reset button tells each field that is drawn, before it changes. */
  let reset: Field[] = [];
  const onReset = (event: Event) => {
    const field = fieldOf(event);
    if (!field) return;
    known.set(idOf(field), stateOf(field));
    reset.push(field);
  };
  let beforePress: StoredFields = new Map();
  const onPress = ({ target }: Event) => {
    if ((target as Element).closest('.pushButton')) beforePress = storedFields(documentId);
  };
  const onPressed = ({ target }: Event) => {
    if (!(target as Element).closest('.pushButton')) return;
    const fields = reset;
    reset = [];
    const drawn = new Set(fields.map(idOf));
    const now = storedFields(documentId);
    const isChanged = (id: string) =>
      !drawn.has(id) && JSON.stringify(now.get(id)) !== JSON.stringify(beforePress.get(id));
    const stored = [...now.keys()]
      .filter(isChanged)
      .map((id) => ({ id, before: beforePress.get(id), after: now.get(id) }));
    for (const field of fields) {
      const { value } = now.get(idOf(field)) ?? {};
      // The browser shows the first choice where there is none.
      if (field instanceof HTMLSelectElement && !field.multiple && field.value !== value) field.selectedIndex = -1;
    }
    push(fields, false, stored);
  };
  // Tools for the blind, and some browsers, choose without a press or the focus.
  for (const event of ['annotationlayerrendered', 'xfalayerrendered'])
    eventBus.on(event, ({ source }: { source: PageView }) => {
      for (const field of source.div.querySelectorAll<Field>(FIELDS)) known.set(idOf(field), stateOf(field));
    });
  container.addEventListener('input', onEntry, { signal });
  container.addEventListener('change', onEntry, { signal });
  container.addEventListener('focusin', onArrival, { signal });
  container.addEventListener('pointerdown', onArrival, { signal, capture: true });
  container.addEventListener('resetform', onReset, { signal, capture: true });
  container.addEventListener('click', onPress, { signal, capture: true });
  container.addEventListener('click', onPressed, { signal });
  showSteps(documentId);
}
