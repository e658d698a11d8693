/** Fields that a signature locks take an entry only once the person knows what that does to the signature. */

import { useEffect } from 'react';
import { getViewer, type PageView, type ViewerEntry } from '../../viewer/registry.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { askAboutSignatures } from '../../workspace/documents/edit-document.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';
import { freedStore, lockedWidgetsOf } from './freed-documents.ts';

type Field = HTMLInputElement | HTMLTextAreaElement | HTMLSelectElement;

const FIELDS = '.annotationLayer :is(input, textarea, select)[data-element-id]:enabled';
const LOCKED = 'Durch eine Signatur gesperrt';

const takesText = (field: Field): field is HTMLInputElement | HTMLTextAreaElement =>
  field instanceof HTMLTextAreaElement ||
  !(field instanceof HTMLSelectElement || /^(checkbox|radio)$/.test(field.type));

/** Leaving a field, and in a text also reading and copying, changes nothing. */
function changesField(field: Field, { key, ctrlKey, metaKey }: KeyboardEvent): boolean {
  if (['Tab', 'Escape', 'Shift', 'Control', 'Alt', 'Meta'].includes(key)) return false;
  if (!takesText(field)) return true;
  if (ctrlKey || metaKey) return /^[vx]$/i.test(key);
  return key.length === 1 || ['Backspace', 'Delete', 'Dead', 'Process', 'Unidentified'].includes(key);
}

/** Gives the way to end it, which frees the fields. */
function lockFields({ container, eventBus, viewer }: ViewerEntry, documentId: string): () => void {
  const locked = new Map<Field, { readOnly: boolean }>();
  /** Buttons that empty the form. */
  const resetting = new Set<Element>();
  const ending = new AbortController();
  const { signal } = ending;

  const lockPage = async (page: PageView) => {
    const record = getDocument(documentId);
    const ids = record && (await lockedWidgetsOf(record));
    if (!ids || ids.size === 0) return;
    const annotations: { id: string; resetForm?: object }[] =
      (await page.pdfPage?.getAnnotations({ intent: 'display' })) ?? [];
    if (signal.aborted || getDocument(documentId)?.version !== record.version) return;
    for (const { id } of annotations.filter(({ resetForm }) => resetForm)) {
      const button = page.div.querySelector(`.pushButton[data-annotation-id="${id}"]`);
      if (button) resetting.add(button);
    }
    for (const field of page.div.querySelectorAll<Field>(FIELDS)) {
      if (!ids.has(field.dataset.elementId!) || locked.has(field)) continue;
      // Phones would otherwise open their keyboard, and no script can refuse the words that it hands over.
      locked.set(field, { readOnly: takesText(field) && field.readOnly });
      if (takesText(field)) field.readOnly = true;
      field.title = LOCKED;
    }
  };

  const ask = async (field: Field) => {
    const isWanted = await askAboutSignatures(
      'Gesperrte Felder ändern?',
      'Eine Signatur sperrt Felder in diesem Formular. Andere Programme zeigen sie nach einer Änderung als ungültig.',
    );
    if (!isWanted) return;
    freedStore.setState({ [documentId]: true });
    // Once the question is gone, which gives the focus back to where it was.
    setTimeout(() => field.isConnected && field.focus());
  };

  const guard = (event: Event) => {
    const field = event.target as Field;
    const button = event.type === 'click' && field.closest('.pushButton');
    const isReset = !!button && resetting.has(button);
    if (!locked.has(field) && !isReset) return;
    if (event instanceof KeyboardEvent && !changesField(field, event)) return;
    event.preventDefault();
    event.stopPropagation();
    if (event.type !== 'mousedown') void ask(field);
  };
  for (const type of ['mousedown', 'click', 'keydown']) {
    container.addEventListener(type, guard, { signal, capture: true });
  }

  // A damaged form keeps its fields as they are.
  const lock = (page: PageView) => void lockPage(page).catch(() => {});
  eventBus.on('annotationlayerrendered', ({ source }: { source: PageView }) => lock(source), { signal });
  for (const page of container.querySelectorAll<HTMLElement>('.page[data-loaded][data-page-number]'))
    lock(viewer.getPageView(Number(page.dataset.pageNumber) - 1));
  return () => {
    ending.abort();
    for (const [field, { readOnly }] of locked) {
      if (takesText(field)) field.readOnly = readOnly;
      field.removeAttribute('title');
    }
  };
}

export function LiveLockedFields({ documentId, viewId }: ViewPartProps): null {
  const isFreed = freedStore((freed) => freed[documentId]);
  useEffect(() => {
    const entry = isFreed ? undefined : getViewer(viewId);
    return entry && lockFields(entry, documentId);
  }, [documentId, viewId, isFreed]);
  return null;
}
