/** The window's keys: one table that runs them, one that shows them. Who handles a key itself comes first. */

import { dialogStore } from '../../../ui/dialog-store.ts';
import { isDialogOpen, isTypingTarget, matchesShortcut } from '../../../ui/shortcut.ts';
import { getViewer } from '../../../viewer/registry.ts';
import { findAgain, openSearch } from '../../../viewer/search/search-commands.ts';
import { enterFullscreen } from '../../../viewer/toolbar/fullscreen.ts';
import { redoLast, undoLast } from '../../../viewer/undo-commands.ts';
import { goToPage, rotateView, setZoom, turnPage, zoomStep } from '../../../viewer/view-commands.ts';
import { documentStore, getDocument, togglePanel } from '../../documents/document-store.ts';
import { openFilesFromPicker } from '../../files/open-files.ts';
import { printDocument } from '../../files/saving/print-pdf.ts';
import { saveDocument } from '../../files/saving/save-document.ts';

async function toggleReadingAloud(documentId: string) {
  const { toggleReadAloud } = await import('../../../viewer/reading/read-aloud.ts');
  toggleReadAloud(documentId);
}

interface ShortcutBinding {
  keys: string;
  /** Takes the active document, whose id is also that of its main view. */
  run: (documentId: string) => void;
  /** `run` takes the document in whose pages the focus is: beside the active one another may be shown. */
  inFocus?: boolean;
  /** Also without a document; `run` then gets an empty id. */
  global?: boolean;
  /** Only while the pages are shown: in a view that takes their place the key scrolls as usual. */
  onPages?: boolean;
  /** Also while the focus is in a text field: in any, or in those that the function lets through. */
  whileTyping?: true | ((field: Element) => boolean);
}

/** What is entered into a form field on the page is a step like any other. */
const isPageField = (field: Element) => field.closest('.annotationLayer, .xfaLayer') !== null;

function focusPageInput(documentId: string) {
  const input = document.getElementById(`page-input-${documentId}`);
  if (input instanceof HTMLInputElement) input.focus();
}

/** The first entry that matches a key decides, also when it then refuses: turning the view stands before zooming. */
export const SHORTCUTS: readonly ShortcutBinding[] = [
  { keys: 'Strg+O', run: () => void openFilesFromPicker(), global: true, whileTyping: true },
  { keys: 'Strg+/', run: () => dialogStore.getState().open('shortcuts'), global: true },
  { keys: 'Strg+S', run: (id) => void saveDocument(id), whileTyping: true, inFocus: true },
  { keys: 'Strg+Umschalt+S', run: (id) => void saveDocument(id, { as: true }), whileTyping: true, inFocus: true },
  { keys: 'Strg+P', run: (id) => void printDocument(id), whileTyping: true, inFocus: true },
  { keys: 'Strg+D', run: (id) => documentStore.getState().patch(id, { tool: 'properties' }) },
  { keys: 'Strg+Z', run: undoLast, whileTyping: isPageField, inFocus: true },
  { keys: 'Strg+Umschalt+Z', run: redoLast, whileTyping: isPageField, inFocus: true },
  { keys: 'Strg+Y', run: redoLast, whileTyping: isPageField, inFocus: true },
  { keys: 'Strg+F', run: openSearch, whileTyping: true },
  { keys: 'F3', run: (id) => findAgain(id), whileTyping: true },
  { keys: 'Umschalt+F3', run: (id) => findAgain(id, true), whileTyping: true },
  { keys: 'Strg+Umschalt+Plus', run: (id) => rotateView(id, 90) },
  { keys: 'Strg+Umschalt+Minus', run: (id) => rotateView(id, -90) },
  { keys: 'Strg+Plus', run: (id) => zoomStep(id, 1) },
  { keys: 'Strg+Minus', run: (id) => zoomStep(id, -1) },
  { keys: 'Strg+0', run: (id) => setZoom(id, 'page-fit') },
  { keys: 'Strg+1', run: (id) => setZoom(id, '1') },
  { keys: 'Strg+2', run: (id) => setZoom(id, 'page-width') },
  { keys: 'Strg+L', run: (id) => void enterFullscreen(id) },
  { keys: 'Strg+Umschalt+Y', run: toggleReadingAloud },
  { keys: 'F4', run: (id) => togglePanel(id, getDocument(id)?.panel ?? 'thumbnails') },
  { keys: 'Strg+G', run: focusPageInput },
  { keys: 'Bild_ab', run: (id) => turnPage(id, 1), onPages: true },
  { keys: 'Bild_auf', run: (id) => turnPage(id, -1), onPages: true },
  { keys: 'Pos1', run: (id) => goToPage(id, 1), onPages: true },
  { keys: 'Ende', run: (id) => goToPage(id, Number.MAX_SAFE_INTEGER), onPages: true },
];

/** What a key event runs now, or null when it stays with the field or the browser. */
export function bindingFor(event: KeyboardEvent, documentId: string | null): ShortcutBinding | null {
  const binding = SHORTCUTS.find(({ keys }) => matchesShortcut(event, keys));
  if (!binding) return null;
  if (!documentId && !binding.global) return null;
  if (!isTypingTarget(event)) return binding;
  const { whileTyping } = binding;
  return (typeof whileTyping === 'function' ? whileTyping(event.target as Element) : whileTyping) ? binding : null;
}

function documentAround({ target }: Event): string | undefined {
  return target instanceof Element ? target.closest<HTMLElement>('[data-document]')?.dataset.document : undefined;
}

/** Listens to the window's `keydown`. */
export function runShortcut(event: KeyboardEvent): void {
  if (event.defaultPrevented) return;
  const { active } = documentStore.getState();
  const binding = bindingFor(event, active);
  if (!binding || (binding.onPages && !getViewer(active))) return;
  if (isDialogOpen()) {
    // The browser's own saving, printing and opening would come up instead.
    if (binding.whileTyping === true) event.preventDefault();
    return;
  }
  event.preventDefault();
  binding.run((binding.inFocus && documentAround(event)) || (active ?? ''));
}
