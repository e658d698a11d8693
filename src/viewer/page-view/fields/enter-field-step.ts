/** Enters into the form fields on the pages what they held before or after a step, as if the person had. */

import { documentStore } from '../../../workspace/documents/document-store.ts';
import { storageOf } from '../../../workspace/documents/pending-input.ts';
import { contributed } from '../../../workspace/tools/contributed.ts';
import { getViewer, type ViewerEntry } from '../../registry.ts';
import { readViewState } from '../../view-store.ts';
import { choose } from './chosen-entries.ts';
import {
  FIELDS,
  type Field,
  type FieldChange,
  type FieldChanges,
  type FieldState,
  isSame,
  isTick,
  isXfa,
  type StoredChange,
  stateOf,
  whileEntering,
} from './field-entries.ts';

/** Milliseconds to wait for the fields of a page that has to be drawn first. */
const LONGEST_DRAWING = 3000;

/** Milliseconds to wait for the pages of a document that are to be shown again. */
const LONGEST_RETURN = 10_000;

/**
 * A view that has taken the pages' place makes way: only on the pages does the form calculate, and the person sees what
 * changes. Undefined for a document that isn't in front.
 */
export async function returnToPages(documentId: string): Promise<ViewerEntry | undefined> {
  const isInFront = () => documentStore.getState().active === documentId;
  if (!isInFront()) return undefined;
  documentStore
    .getState()
    .patch(documentId, ({ tool }) => ({ tool: tool && tool in contributed.mainViews ? null : tool }));
  const end = performance.now() + LONGEST_RETURN;
  while (!readViewState(documentId).ready && isInFront() && performance.now() < end)
    await new Promise((resolve) => setTimeout(resolve, 50));
  return getViewer(documentId);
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
  if (field instanceof HTMLSelectElement) choose(field, state);
  else if (isTick(field)) field.checked = state as boolean;
  else field.value = state as string;
  if (!isTick(field)) field.dispatchEvent(new Event('input', { bubbles: true }));
  // Of no choice the engine stores null, and then can't draw the page's fields any more.
  const isEmpty = field instanceof HTMLSelectElement && !field.multiple && field.selectedIndex < 0 && !isXfa(field);
  if (isEmpty) viewer.pdfDocument?.annotationStorage.setValue(field.dataset.elementId!, { value: '' });
  field.dispatchEvent(new Event('change', { bubbles: true }));
}

/** False when the document no longer has these fields. */
export async function enterStep(
  entry: ViewerEntry,
  { changes, stored }: FieldChanges,
  side: 'before' | 'after',
): Promise<boolean> {
  enterStored(entry, stored, side);
  if (changes.length === 0) return true;
  const find = ({ id }: FieldChange) =>
    entry.container.querySelector<Field>(`.page[data-page-number] ${FIELDS}[data-element-id="${CSS.escape(id)}"]`);
  const [{ page }] = changes;
  const { viewer } = entry;
  const end = performance.now() + LONGEST_DRAWING;
  let isInView = false;
  while (!find(changes[0]) && performance.now() < end) {
    // Right after a step of the document, there are no pages for a moment.
    if (viewer.pagesCount > 0 && !isInView) {
      if (page > viewer.pagesCount) break;
      viewer.scrollPageIntoView({ pageNumber: page });
      isInView = true;
    }
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  // The option that gets chosen switches the others off, and what the form's scripts entered they enter again.
  const rank = (change: FieldChange) => (change.follows ? 2 : Number(change[side] === true));
  const inOrder = changes.toSorted((one, other) => rank(one) - rank(other));
  const found = inOrder.flatMap((change) => find(change) ?? []);
  if (found.length === 0) return false;
  whileEntering(() => {
    const shown = changes.filter(({ follows }) => !follows).length === 1 ? found[0] : null;
    shown?.focus();
    for (const change of inOrder) {
      const field = find(change);
      if (!field) continue;
      const before = stateOf(field);
      if (isSame(before, change[side])) continue;
      enter(entry, field, change[side]);
      if (field === shown && typeof before === 'string') placeCaret(field as HTMLInputElement, before);
    }
  });
  return true;
}
