/** The organisation's forms and documents on the start page; nothing at all when there are none. */

import { FileText, TextCursorInput } from 'lucide-react';
import { useEffect } from 'react';
import { openTemplate, templateStore } from '../../files/templates/template-store.ts';
import { HomeSection } from './home-section.tsx';

/**
 * Looked up by an entry's `art`. The text stands in where an entry has no `beschreibung`. There is
 * no key for 'briefpapier', so such entries must be sorted out before the lookup.
 */
const KINDS = {
  formular: { Icon: TextCursorInput, text: 'Formular zum Ausfüllen' },
  dokument: { Icon: FileText, text: 'Dokument als Vorlage' },
};

export function TemplateList() {
  const index = templateStore((state) => state.index);
  // Runs after mounting; the subscription above then brings the index and renders again. `void`
  // drops the promise, because React would take a returned value for the cleanup function.
  useEffect(() => void templateStore.getState().load(), []);

  // Letterheads are offered where they are put under pages.
  const entries = index?.vorlagen.flatMap((entry) =>
    entry.art === 'briefpapier' ? [] : { entry, ...KINDS[entry.art] },
  );
  // Covers an index that isn't there yet, where `entries` is undefined, and one with nothing but
  // letterheads, where the list is empty.
  if (!entries?.length) return null;
  // Without a name in the index the title is just "Vorlagen".
  return (
    <HomeSection title={`Vorlagen${index?.name ? ` von ${index.name}` : ''}`}>
      <div className="grid grid-cols-[repeat(auto-fill,minmax(min(100%,232px),1fr))] gap-3">
        {entries.map(({ entry, Icon, text }, position) => (
          <button
            key={position}
            type="button"
            className="group flex items-center gap-3 rounded-panel border border-line bg-surface p-3 text-left transition hover:border-line-strong hover:shadow-page"
            onClick={() => void openTemplate(entry)}
          >
            <span className="grid size-14 shrink-0 place-items-center rounded-field border border-line text-muted transition group-hover:border-accent group-hover:text-accent">
              <Icon className="size-6" aria-hidden />
            </span>
            <span className="min-w-0">
              <span className="line-clamp-2 text-label font-bold wrap-anywhere">{entry.titel}</span>
              <span className="line-clamp-2 text-caption text-muted">{entry.beschreibung ?? text}</span>
            </span>
          </button>
        ))}
      </div>
    </HomeSection>
  );
}
