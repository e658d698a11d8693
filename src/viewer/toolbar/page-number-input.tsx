/** The toolbar's page field: shows the current page and takes another one. */

import { useState } from 'react';
import { focusPages, goToPage } from '../view-commands.ts';
import { viewStateOf } from '../view-store.ts';

export function PageNumberInput({ documentId }: { documentId: string }) {
  const page = viewStateOf(documentId, (view) => view.page);
  const pages = viewStateOf(documentId, (view) => view.pages);
  /** What is being typed; null shows the current page. */
  const [entry, setEntry] = useState<string | null>(null);

  return (
    <form
      className="flex shrink-0 items-center gap-1.5 pr-1 text-label font-medium"
      onSubmit={(event) => {
        event.preventDefault();
        const wanted = Number.parseInt(entry ?? '', 10);
        if (Number.isFinite(wanted)) goToPage(documentId, wanted);
        setEntry(null);
        focusPages(documentId);
      }}
    >
      <input
        id={`page-input-${documentId}`}
        type="text"
        inputMode="numeric"
        autoComplete="off"
        aria-label="Seite"
        value={entry ?? String(page)}
        onFocus={({ currentTarget }) => {
          setEntry(String(page));
          // Selecting would take the focus back from whoever has it by then.
          requestAnimationFrame(() => document.activeElement === currentTarget && currentTarget.select());
        }}
        onChange={({ target }) => setEntry(target.value.replace(/\D/g, ''))}
        onBlur={() => setEntry(null)}
        className="h-8 rounded-field border border-line-strong bg-surface px-1 text-center tabular-nums transition hover:border-faint focus:border-focus focus:ring-2 focus:ring-focus/40 focus:outline-none"
        style={{ width: `${Math.max(3, String(pages).length) + 2}ch` }}
      />
      <span className="whitespace-nowrap text-muted tabular-nums">von {pages || '…'}</span>
    </form>
  );
}
