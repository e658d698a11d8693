/**
 * What the person enters into the form fields on the pages, one step after another. The browser can take back nothing
 * but typing, and not in the order of the rest.
 */

import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { isDrawingKey, storageOf } from '../../../workspace/documents/pending-input.ts';
import { getViewer, type PageView, type ViewerEntry } from '../../registry.ts';
import { TypingRun, typingOf } from '../../selection/typing-run.ts';
import { readViewState, viewStore } from '../../view-store.ts';

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

/** The shown text, whether it is ticked, or the chosen values. */
type FieldState = string | boolean | string[];

interface FieldChange {
  id: string;
  page: number;
  before: FieldState;
  after: FieldState;
}

type StoredFields = Map<string, { value?: unknown }>;

/** Of a field on a page that isn't drawn: what the engine's store holds for it, nothing while it is as in the file. */
interface StoredChange {
  id: string;
  before?: object;
  after?: object;
}

interface FieldStep {
  /** More than one for options of which one is chosen, and for a form that was reset. */
  changes: FieldChange[];
  stored: StoredChange[];
  /** Milliseconds, as in the document's own steps. */
  at: number;
  /** How many drawings waited on the pages then: a later one is taken back first. */
  drawings: number;
  undoneAt?: number;
}

interface FieldSteps {
  undo: FieldStep[];
  redo: FieldStep[];
}

const MOST_STEPS = 500;
/** Milliseconds to wait for the fields of a page that has to be drawn first. */
const LONGEST_DRAWING = 3000;

const FIELDS = '.annotationLayer :is(input, textarea, select)[data-element-id]';

const stepsOf = new Map<string, FieldSteps>();

documentStore.subscribe(({ docs }, before) => {
  if (docs.length >= before.docs.length) return;
  for (const id of stepsOf.keys()) if (!docs.some((doc) => doc.id === id)) stepsOf.delete(id);
});

const fieldOf = ({ target }: Event) => (target instanceof Element && target.matches(FIELDS) ? (target as Field) : null);

const isTick = (field: Field): field is HTMLInputElement => field.type === 'checkbox' || field.type === 'radio';

function stateOf(field: Field): FieldState {
  if (field instanceof HTMLSelectElement) return [...field.selectedOptions].map(({ value }) => value);
  return isTick(field) ? field.checked : field.value;
}

const isSame = (one: FieldState | undefined, other: FieldState) => JSON.stringify(one) === JSON.stringify(other);

function storedFields(documentId: string): StoredFields {
  const record = getDocument(documentId);
  const fields = record ? [...storageOf(record.proxy)].filter(([key]) => !isDrawingKey(key)) : [];
  return new Map(fields.map(([key, entry]) => [key, { ...entry }]));
}

/** Pages that were drawn meanwhile show what the store held then. */
function enterStored({ container, viewer }: ViewerEntry, stored: StoredChange[], side: 'before' | 'after'): void {
  if (stored.length === 0 || !viewer.pdfDocument) return;
  const storage = storageOf(viewer.pdfDocument);
  const outdated = new Set<number>();
  for (const { id, [side]: entry } of stored) {
    // Setting only adds to what is there.
    storage.remove(id);
    if (entry) storage.setValue(id, entry);
    const page = container.querySelector(`${FIELDS}[data-element-id="${CSS.escape(id)}"]`)?.closest('.page');
    if (page instanceof HTMLElement) outdated.add(Number(page.dataset.pageNumber));
  }
  for (const page of outdated) viewer.getPageView(page - 1)?.reset();
  if (outdated.size > 0) viewer.update();
}

function countDrawings(documentId: string): number {
  const record = getDocument(documentId);
  return record ? [...storageOf(record.proxy)].filter(([key]) => isDrawingKey(key)).length : 0;
}

/** For the buttons. */
function showSteps(documentId: string): void {
  const { undo, redo } = stepsOf.get(documentId) ?? { undo: [], redo: [] };
  const state = { fieldUndo: undo.length > 0, fieldRedo: redo.length > 0 };
  const shown = readViewState(documentId);
  if (shown.fieldUndo !== state.fieldUndo || shown.fieldRedo !== state.fieldRedo) {
    viewStore.getState().set(documentId, state);
  }
}

/** Behind the last letter that changed. */
function placeCaret(field: HTMLInputElement | HTMLTextAreaElement, before: string): void {
  const { value } = field;
  const shorter = Math.min(value.length, before.length);
  let same = 0;
  while (same < shorter && value.at(-1 - same) === before.at(-1 - same)) same++;
  field.setSelectionRange(value.length - same, value.length - same);
}

/** As if the person had entered it: what is calculated from it follows. */
function enter({ viewer }: ViewerEntry, field: Field, state: FieldState): void {
  if (field instanceof HTMLSelectElement) {
    const isChosen = (option: HTMLOptionElement) => (state as string[]).includes(option.value);
    // The browser would choose the first instead of none.
    if (field.multiple) for (const option of field.options) option.selected = isChosen(option);
    else field.selectedIndex = [...field.options].findIndex(isChosen);
  } else if (isTick(field)) field.checked = state as boolean;
  else field.value = state as string;
  if (!isTick(field)) field.dispatchEvent(new Event('input', { bubbles: true }));
  // Of no choice the engine stores null, and then can't draw the page's fields any more.
  const isEmpty = field instanceof HTMLSelectElement && !field.multiple && field.selectedIndex < 0;
  if (isEmpty) viewer.pdfDocument?.annotationStorage.setValue(field.dataset.elementId!, { value: '' });
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

let isEntering = false;

/** False when the document no longer has these fields. */
async function enterStep(
  entry: ViewerEntry,
  { changes, stored }: FieldStep,
  side: 'before' | 'after',
): Promise<boolean> {
  enterStored(entry, stored, side);
  if (changes.length === 0) return true;
  const find = ({ id }: FieldChange) =>
    entry.container.querySelector<Field>(`.page[data-page-number] ${FIELDS}[data-element-id="${CSS.escape(id)}"]`);
  const [{ page }] = changes;
  if (!find(changes[0]) && page <= entry.viewer.pagesCount) {
    entry.viewer.scrollPageIntoView({ pageNumber: page });
    const end = performance.now() + LONGEST_DRAWING;
    while (!find(changes[0]) && performance.now() < end) await new Promise((resolve) => setTimeout(resolve, 50));
  }
  // The option that gets chosen switches the others off.
  const inOrder = changes.toSorted((one, other) => Number(one[side] === true) - Number(other[side] === true));
  const found = inOrder.flatMap((change) => find(change) ?? []);
  if (found.length === 0) return false;
  isEntering = true;
  try {
    const shown = changes.length === 1 ? found[0] : null;
    shown?.focus();
    for (const change of inOrder) {
      const field = find(change);
      if (!field) continue;
      const before = stateOf(field);
      if (isSame(before, change[side])) continue;
      enter(entry, field, change[side]);
      if (field === shown && typeof before === 'string') placeCaret(field as HTMLInputElement, before);
    }
  } finally {
    isEntering = false;
  }
  return true;
}

/** Whether the last thing that was done to the document is an entry in a field. */
export function isFieldStepLast(documentId: string): boolean {
  const step = stepsOf.get(documentId)?.undo.at(-1);
  const documentStep = getDocument(documentId)?.undo.at(-1);
  return !!step && (documentStep?.at ?? 0) <= step.at && countDrawings(documentId) <= step.drawings;
}

/** Whether an entry in a field is the next thing to bring again. */
export function isFieldStepNext(documentId: string): boolean {
  const steps = stepsOf.get(documentId);
  const step = steps?.redo.at(-1);
  const record = getDocument(documentId);
  if (!steps || !step || !record) return false;
  // Another way was taken since.
  if ((record.undo.at(-1)?.at ?? 0) > step.undoneAt!) {
    steps.redo = [];
    showSteps(documentId);
    return false;
  }
  const documentStep = record.redo.at(-1);
  return !documentStep || step.at < documentStep.at;
}

/** False when there was none that the document still has. */
export async function goInFields(documentId: string, from: 'undo' | 'redo'): Promise<boolean> {
  const steps = stepsOf.get(documentId);
  const entry = getViewer(documentId);
  const step = steps?.[from].pop();
  if (!steps || !step || !entry) return false;
  const isEntered = await enterStep(entry, step, from === 'undo' ? 'before' : 'after');
  if (isEntered) steps[from === 'undo' ? 'redo' : 'undo'].push({ ...step, undoneAt: Date.now() });
  showSteps(documentId);
  return isEntered;
}

/** Follows the fields of a view. */
export function recordFieldSteps({ container, eventBus }: ViewerEntry, documentId: string, signal: AbortSignal): void {
  const typing = new TypingRun();
  /** By field id, before the next entry. */
  const known = new Map<string, FieldState>();
  const idOf = (field: Field) => field.dataset.elementId!;
  /** Options and their like share a name. */
  const groupOf = (field: Field) =>
    isTick(field) ? [...container.querySelectorAll<Field>(`${FIELDS}[name="${CSS.escape(field.name)}"]`)] : [field];
  const remember = (field: Field) => {
    for (const one of groupOf(field)) known.set(idOf(one), stateOf(one));
  };
  const push = (fields: Field[], goesOn: boolean, stored: StoredChange[] = []) => {
    const changes = fields.flatMap((field) => {
      const [id, after] = [idOf(field), stateOf(field)];
      const before = known.get(id) ?? (typeof after === 'boolean' ? !after : after);
      known.set(id, after);
      const page = Number(field.closest<HTMLElement>('[data-page-number]')?.dataset.pageNumber);
      return isSame(before, after) || !page ? [] : [{ id, page, before, after }];
    });
    if (changes.length + stored.length === 0) return;
    const steps = stepsOf.get(documentId) ?? { undo: [], redo: [] };
    stepsOf.set(documentId, steps);
    const last = steps.undo.at(-1);
    steps.redo = [];
    if (goesOn && last?.changes[0]?.id === changes[0].id) last.changes[0].after = changes[0].after;
    else steps.undo.push({ changes, stored, at: Date.now(), drawings: countDrawings(documentId) });
    steps.undo.splice(0, steps.undo.length - MOST_STEPS);
    showSteps(documentId);
  };
  const onEntry = (event: Event) => {
    const field = fieldOf(event);
    // Ticks tell of themselves twice, and typing ends with a change.
    if (!field || (event.type === 'input') === isTick(field)) return;
    if (isEntering) {
      typing.end();
      return remember(field);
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
  eventBus.on('annotationlayerrendered', ({ source }: { source: PageView }) => {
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
