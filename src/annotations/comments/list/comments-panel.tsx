/** The sidebar's list of comments: threads by page, a filter, and the ways in and out. */

import { Download, FileInput, MessageSquare } from 'lucide-react';
import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import { EmptyState } from '../../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../../ui/controls/error-line.tsx';
import { IconButton } from '../../../ui/controls/icon-button.tsx';
import { ListHeading } from '../../../ui/controls/lists/list-heading.tsx';
import { VirtualList } from '../../../ui/controls/lists/virtual-list.tsx';
import { Menu, MenuContent, MenuItem, MenuTrigger } from '../../../ui/controls/menu.tsx';
import { SearchInput } from '../../../ui/controls/search-input.tsx';
import { SidePanel } from '../../../ui/controls/side-panel.tsx';
import { pluralCount } from '../../../ui/formats.ts';
import { useLoaded } from '../../../ui/use-loaded.ts';
import { viewStateOf } from '../../../viewer/view-store.ts';
import { togglePanel } from '../../../workspace/documents/document-store.ts';
import { commitAnnotations } from '../../../workspace/documents/edit-document.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { SuggestionsSection } from '../../review/suggestions-section.tsx';
import { type CommentItem, filterThreads, inThreadOrder } from '../comment-item.ts';
import { exportComments, importComments } from '../exchange/exchange-commands.ts';
import { listComments } from '../list-comments.ts';
import { CommentEntry } from './comment-entry.tsx';

/**
 * The format keys go unchanged to `exportComments`. `as const` keeps them literal types instead of
 * widening them to string.
 */
const EXPORTS = [
  { format: 'csv', label: 'Als Tabelle (CSV)' },
  { format: 'xfdf', label: 'Als XFDF für andere PDF-Programme' },
  { format: 'summary', label: 'Als Zusammenfassung (PDF)' },
] as const;

/**
 * Allows 76 for the comment that opens the thread and 76 for each reply, so two replies give 76 ×
 * 3 = 228. A page heading that may stand above the entry is not counted in.
 */
const guessHeight = ({ replies }: CommentItem) => 76 * (1 + replies.length);

/**
 * The filter narrows the list, but not the number under the search box. A thread gets a page
 * heading when its page differs from that of the thread before it in the filtered list: pages 1,
 * 1, 3 give headings at the first and third entry. The first one gets its heading because
 * `shown[-1]` is undefined. This relies on the threads of a page standing next to each other.
 */
function Threads({ documentId, threads }: { documentId: string; threads: readonly CommentItem[] }) {
  const [filter, setFilter] = useState('');
  // The input shows each keystroke at once, while the list may follow in a later render. Filtering
  // a long list then does not hold up typing.
  const wanted = useDeferredValue(filter);
  const shown = useMemo(() => filterThreads(threads, wanted), [threads, wanted]);
  // Depends on `threads` and not on `shown`, so the number stays the same while the person
  // filters.
  const count = useMemo(() => inThreadOrder(threads).length, [threads]);
  return (
    <>
      <div className="sticky top-0 z-1 bg-surface px-3 pt-3 pb-1">
        <SearchInput
          label="Kommentare filtern"
          placeholder="Filtern nach Text oder Name…"
          value={filter}
          onChange={setFilter}
        />
        <p className="px-1 pt-1.5 text-caption text-muted tabular-nums">
          {pluralCount(count, 'Kommentar', 'Kommentare')}
        </p>
      </div>
      <div className="px-2 pb-3">
        <VirtualList label="Kommentare" items={shown} keyOf={({ page, id }) => `${page}:${id}`} rowHeight={guessHeight}>
          {(thread, index) => (
            <>
              {thread.page !== shown[index - 1]?.page && <ListHeading>Seite {thread.page}</ListHeading>}
              <CommentEntry documentId={documentId} comment={thread} />
            </>
          )}
        </VirtualList>
      </div>
    </>
  );
}

/**
 * Reading comments in stays possible in a document without any, while the export button is
 * disabled until there is a thread.
 */
function Actions({ documentId, canExport }: { documentId: string; canExport: boolean }) {
  return (
    <>
      <IconButton
        size="sm"
        label="Kommentare einlesen (PDF oder XFDF)"
        onClick={() => importComments(documentId, 'Kommentare einlesen')}
      >
        <FileInput aria-hidden />
      </IconButton>
      <Menu>
        <MenuTrigger>
          <IconButton size="sm" label="Kommentare exportieren" disabled={!canExport}>
            <Download aria-hidden />
          </IconButton>
        </MenuTrigger>
        <MenuContent>
          {EXPORTS.map(({ format, label }) => (
            <MenuItem key={format} onSelect={() => void exportComments(documentId, format)}>
              {label}
            </MenuItem>
          ))}
        </MenuContent>
      </Menu>
    </>
  );
}

/** Milliseconds without a hand on mouse or keys: the new version would interrupt what is being drawn or written. */
const QUIET = 700;

/** A text box can keep the caret on a slow device, although its tool was put down. */
const isWriting = (element: Element | null) =>
  element instanceof HTMLElement && element.isContentEditable && !element.closest('.annotationEditorLayer.disabled');

/** What is drawn on the pages joins the list as soon as the person pauses, or takes another tool. */
function useDrawingsInList({ id, tool }: DocumentProps['doc']): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tool ends what was being drawn
  useEffect(() => void commitAnnotations(id), [id, tool]);
  // As long as this is falsy, the effect below sets neither timer nor listeners.
  const isDrawn = viewStateOf(id, (view) => view.editorUndo);
  useEffect(() => {
    if (!isDrawn) return;
    const leaving = new AbortController();
    let timer: ReturnType<typeof setTimeout>;
    // Each call replaces the countdown before it, so the commit comes 700 ms after the last event:
    // keys at 0 and 500 ms lead to a commit at 1200 ms.
    const wait = () => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        // With the caret still in a text box, a further 700 ms start instead of a commit. This
        // repeats until the focus has left the box or its editor layer is disabled.
        if (isWriting(document.activeElement)) wait();
        else void commitAnnotations(id);
      }, QUIET);
    };
    // In the capture phase the window hears these events before a handler on the page can stop
    // them. One signal takes all the listeners away together.
    const options = { capture: true, signal: leaving.signal };
    // Pressing only stops the countdown. A stroke that takes longer than the pause is therefore
    // not committed halfway, as the countdown starts anew when the pointer is released or
    // cancelled.
    window.addEventListener('pointerdown', () => clearTimeout(timer), options);
    for (const type of ['pointerup', 'pointercancel', 'keydown']) window.addEventListener(type, wait, options);
    // Something may already be drawn when this effect runs, and no further event need follow, so
    // the first countdown starts by itself.
    wait();
    // Aborting removes the listeners but not a countdown that is running. Without `clearTimeout`
    // it could still commit after the panel has closed.
    return () => {
      clearTimeout(timer);
      leaving.abort();
    };
  }, [id, isDrawn]);
}

/**
 * `threads` has three states. While it is undefined, neither the empty state nor the list appears;
 * an empty array brings the empty state, and anything longer the list. A comparison with `=== 0`
 * keeps "not loaded yet" from looking like "no comments".
 */
export function CommentsPanel({ doc }: DocumentProps) {
  const { id, proxy } = doc;
  useDrawingsInList(doc);
  // The proxy is the key for loading: when the document gets another one, the comments are read
  // again from it.
  const { value: threads, error } = useLoaded(() => listComments(proxy), [proxy], { keep: true });

  return (
    <SidePanel
      title="Kommentare"
      onClose={() => togglePanel(id, null)}
      actions={<Actions documentId={id} canExport={!!threads?.length} />}
    >
      <SuggestionsSection doc={doc} />
      {error && <ErrorLine styleClass="p-4">Die Kommentare dieses Dokuments lassen sich nicht lesen.</ErrorLine>}
      {threads?.length === 0 && (
        <EmptyState icon={<MessageSquare aria-hidden />} title="Noch keine Kommentare">
          Mit dem Werkzeug Kommentieren markierst du Text, setzt Notizen und zeichnest.
        </EmptyState>
      )}
      {!!threads?.length && <Threads documentId={id} threads={threads} />}
    </SidePanel>
  );
}
