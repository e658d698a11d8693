/** The proposed changes at the top of the comment list, each to accept or reject. */

import { Check, X } from 'lucide-react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Button } from '../../ui/controls/button.tsx';
import { firstPress } from '../../ui/controls/first-press.ts';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { goToPage, uncoverPages } from '../../viewer/view-commands.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { editComments } from '../comments/comment-commands.ts';
import { confirmSettling } from './confirm-settling.ts';
import { listSuggestions, removeSuggestion, type SuggestionItem } from './suggestions.ts';

function SuggestionCard({ documentId, suggestion }: { documentId: string; suggestion: SuggestionItem }) {
  const { id, pageIndex, kind, anchor, text, author } = suggestion;
  // The code that carries a suggestion out is loaded with the first press. It gets the whole item,
  // with the text untrimmed.
  const accept = async () => (await import('./apply-suggestion.ts')).acceptSuggestion(documentId, suggestion);
  const reject = () =>
    editComments(documentId, 'Vorschlag ablehnen', async (doc) => {
      // Must come before the removal: if this rejects, the line below is not reached and the
      // suggestion stays.
      await confirmSettling(documentId, doc, suggestion);
      // The item is plain data without a link to its annotation, so the annotation is looked up
      // again by page and name in the `doc` being edited.
      removeSuggestion(doc, pageIndex, id);
    });
  // A replacement shows its old wording struck through, an insertion the text before it after an
  // ellipsis. Trimming is for display only; spaces at the edges stay part of the suggestion.
  return (
    <div className="flex flex-col gap-2 rounded-panel border border-line p-2">
      <button
        type="button"
        className="rounded-field px-1 text-left text-label wrap-anywhere"
        onClick={() => {
          // `pageIndex` counts from 0 but pages are addressed from 1, so index 0 goes to page 1,
          // the same number the label shows.
          goToPage(documentId, pageIndex + 1);
          uncoverPages(documentId);
        }}
      >
        <span className="block text-caption text-muted">
          Seite {pageIndex + 1}
          {author && `, ${author}`}
        </span>
        {kind === 'replace' ? (
          <del className="text-danger">{anchor}</del>
        ) : (
          <span className="text-muted">… {anchor.trim()}</span>
        )}{' '}
        <ins className="rounded-xs bg-ok-soft px-0.5 font-semibold text-ok no-underline">{text.trim()}</ins>
      </button>
      <div className="flex flex-wrap gap-0.5 *:gap-1! *:px-2! *:text-xs!">
        <Button size="sm" icon={<Check aria-hidden />} onClick={firstPress(accept)}>
          Übernehmen
        </Button>
        <Button size="sm" variant="ghost" icon={<X aria-hidden />} onClick={firstPress(reject)}>
          Ablehnen
        </Button>
      </div>
    </div>
  );
}

export function SuggestionsSection({ doc: { id, bytes, password } }: DocumentProps) {
  // The list is derived from the document's bytes and not kept anywhere else, so an accepted or
  // rejected suggestion leaves it once the bytes have changed.
  const read = async () => listSuggestions(await pdfDocumentCache(bytes, password));
  // `keep` holds the old list in sight during the next read. Without it the default `[]` would
  // make the whole section vanish and return after each edit. The default covers the time before
  // the first read.
  const { value: suggestions = [] } = useLoaded(read, [bytes, password], { keep: true });
  if (suggestions.length === 0) return null;
  // The key joins page and name because names are looked up within one page: "0:a" and "1:a" stay
  // two rows.
  return (
    <section aria-label="Vorschläge" className="border-b border-line px-2 py-3">
      <h3 className="px-2 text-label font-bold">Vorschläge ({suggestions.length})</h3>
      <VirtualList
        label="Vorschläge"
        items={suggestions}
        keyOf={(item) => `${item.pageIndex}:${item.id}`}
        rowHeight={104}
      >
        {(suggestion) => (
          <div className="pt-2">
            <SuggestionCard documentId={id} suggestion={suggestion} />
          </div>
        )}
      </VirtualList>
    </section>
  );
}
