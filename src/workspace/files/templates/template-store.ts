/** The organisation's templates, read once per program run, and the opening of a copy. */

import { createStore } from '../../../ui/create-store.ts';
import { errorMessage } from '../../../ui/error-message.ts';
import { notify } from '../../../ui/notify.ts';
import {
  fetchTemplate,
  fetchTemplateIndex,
  type TemplateEntry,
  TemplateError,
  type TemplateIndex,
} from './template-index.ts';

interface TemplateState {
  index: TemplateIndex | null;
  /** Why a catalogue that is there can't be used. */
  error: string | null;
  load: () => Promise<void>;
}

let loading: Promise<void> | null = null;

export const templateStore = createStore<TemplateState>((set) => {
  async function read() {
    try {
      set({ index: await fetchTemplateIndex() });
    } catch (error) {
      // Nobody but the organisation's administrator can do something about it.
      console.error(error);
      set({ error: error instanceof TemplateError ? error.message : 'vorlagen.json ist kein gültiges JSON.' });
    }
  }
  return {
    index: null,
    error: null,
    load: () => {
      loading ??= read();
      return loading;
    },
  };
});

/** Opens a copy as a new unsaved document; the template itself is never written. */
export async function openTemplate(entry: TemplateEntry): Promise<void> {
  try {
    const { openDocumentBytes } = await import('../open-document.ts');
    await openDocumentBytes(`${entry.titel}.pdf`, await fetchTemplate(entry), { dirty: true });
  } catch (error) {
    notify.error(errorMessage(error, 'Die Vorlage ließ sich nicht öffnen.'));
  }
}
