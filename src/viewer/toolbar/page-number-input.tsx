/** The toolbar's page field: shows the current page and takes another one. */

import { type CSSProperties, useState } from 'react';
import { focusPages, goToPage } from '../view-commands.ts';
import { viewStateOf } from '../view-store.ts';

export function PageNumberInput({ documentId }: { documentId: string }) {
  const page = viewStateOf(documentId, (view) => view.page);
  const pages = viewStateOf(documentId, (view) => view.pages);
  /** What is being typed; null shows the current page. */
  const [entry, setEntry] = useState<string | null>(null);

  return (
    <form
      className="flex shrink-0 items-center gap-1.5 pr-1 text-label font-medium @max-[20rem]:gap-1 @max-[20rem]:pr-0"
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
        className="h-8 w-[calc(var(--digits)*1ch+2ch)] rounded-field border border-line-strong bg-surface px-1 text-center tabular-nums transition hover:border-faint focus:border-focus focus:ring-2 focus:ring-focus/40 focus:outline-none @max-[23rem]:w-[calc(var(--digits)*1ch+1ch)] @max-[23rem]:px-0"
        style={{ '--digits': Math.max(3, String(pages).length) } as CSSProperties}
      />
      {/* On a phone a stroke stands for the word: with it, long documents would need a second row. */}
      <span className="whitespace-nowrap text-muted tabular-nums @max-[23rem]:before:content-['/']">
        <span className="@max-[23rem]:sr-only">von </span>
        {pages || '…'}
      </span>
    </form>
  );
}
