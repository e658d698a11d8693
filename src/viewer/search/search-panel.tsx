/** The sidebar's search: in the document, in all open ones, or in a folder. */

import { ChevronDown, ChevronUp, Folder, TextSearch } from 'lucide-react';
import { useEffect, useLayoutEffect, useRef } from 'react';
import { listWithMore } from '../../formats/list-text.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { SidePanel } from '../../ui/controls/side-panel.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import { NUMBER_FORMAT } from '../../ui/formats.ts';
import { documentStore, showPanel } from '../../workspace/documents/document-store.ts';
import { pickFolder } from '../../workspace/files/pick-files.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { closeFind, focusPages } from '../view-commands.ts';
import { viewStateOf } from '../view-store.ts';
import { uncoverMarkedHit } from './open-search-hit.ts';
import { findAgain, searchInputId, welcomePanel } from './search-commands.ts';
import { SearchResults } from './search-results.tsx';
import { runSearch, stopSearch } from './search-run.ts';
import { searchStatus, textlessNames, unreadNames } from './search-status.ts';
import { type SearchScope, searchStore } from './search-store.ts';

/**
 * Counted from the last change: a word typed with 100 ms between the keys is searched once, 300 ms
 * after its last letter.
 */
const DEBOUNCE_MS = 300;

const SCOPES: { value: SearchScope; label: string }[] = [
  { value: 'doc', label: 'Dokument' },
  { value: 'open', label: 'Offene' },
  { value: 'folder', label: 'Ordner' },
];

const { set } = searchStore.getState();

/** Searches shortly after the last change. Only what the person changes here may move the view. */
function useSearch({ id, version }: { id: string; version: number }): void {
  // Each part is selected on its own, so that the progress and hits a running search writes into
  // the same store don't render this hook's component through it.
  const query = searchStore((state) => state.query);
  const caseSensitive = searchStore((state) => state.caseSensitive);
  const wholeWord = searchStore((state) => state.wholeWord);
  const regex = searchStore((state) => state.regex);
  const scope = searchStore((state) => state.scope);
  const folder = searchStore((state) => state.folder);
  // Stays 0 in the other scopes, so that opening or closing a document starts a new search only
  // where all open ones are searched.
  const openCount = documentStore(({ docs }) => (scope === 'open' ? docs.length : 0));
  // Compared by position and spread into the effect's dependencies, so its length and order must
  // not vary between renders. The folder counts as changed when it is another object, even with
  // the same name.
  const request = [query, caseSensitive, wholeWord, regex, scope, folder];
  // Begins with the request of the first render: a query left from before is searched and marked
  // when the panel opens, but doesn't move the view.
  const searched = useRef(request);

  // The list of another document isn't shown while this one is searched.
  useLayoutEffect(() => {
    // Read straight from the store, so that the effect depends on the document alone. As a layout
    // effect it clears the list before the browser paints. In the wider scopes the list isn't tied
    // to this document and stays.
    const { scope, results } = searchStore.getState();
    if (scope === 'doc' && results?.[0]?.docId !== id) set({ results: null });
  }, [id]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: an edit changes the page texts, closing a document takes its hits away
  useEffect(() => {
    const timer = setTimeout(() => {
      // Compared with what was last searched, not last rendered. If a letter is typed and an edit
      // follows within the pause, the letter still counts and the view may move. If the letter is
      // deleted again in time, nothing has changed and the view stays.
      const keepPlace = request.every((part, index) => part === searched.current[index]);
      searched.current = request;
      void runSearch(id, { keepPlace });
    }, DEBOUNCE_MS);
    // Runs before each new round as well as on closing, so an outdated search ends with the change
    // itself and not only after the pause.
    return () => {
      clearTimeout(timer);
      stopSearch();
    };
  }, [id, version, openCount, ...request]);
}

/**
 * Without the "g" flag on purpose of use: `test` would then remember its position from one name to
 * the next and miss some.
 */
const PDF = /\.pdf$/i;
/**
 * Wider than what can be searched. The other kinds are picked only to be named as left out.
 */
const DOCUMENTS = /\.(?:pdf|xml|jpe?g|png|tiff?|heic|docx?|odt|rtf|txt|xlsx?|ods|csv|eml|msg)$/i;

async function chooseFolder(): Promise<void> {
  const found = await pickFolder(DOCUMENTS);
  // No folder was chosen: scope, earlier folder and list stay as they are.
  if (!found) return;
  const files = found.files.filter(({ name }) => PDF.test(name));
  // Keeps the names that the filter above drops: of "a.pdf" and "b.xml", the first goes into
  // `files` and the second into `leftOut`.
  const leftOut = found.files.flatMap(({ name }) => (PDF.test(name) ? [] : name));
  // The old list belongs to the old folder.
  set({ folder: { ...found, files }, leftOut, scope: 'folder', results: null });
}

function SearchField({ documentId }: { documentId: string }) {
  const query = searchStore((state) => state.query);
  const regex = searchStore((state) => state.regex);
  // `findAgain` does nothing for a regular expression, and the files of a folder aren't the pages
  // in view, so there is nothing to step through.
  const steps = searchStore((state) => !state.regex && state.scope !== 'folder');
  // Only now does the field exist in the page. `openSearch` tries the same in the next frame;
  // whichever finds the field first takes over the keys typed meanwhile, and the other call does
  // nothing.
  useEffect(() => welcomePanel(documentId), [documentId]);
  return (
    <div className="sticky top-0 z-2 flex h-14 items-center bg-surface pr-1.5 pl-3">
      <TextInput
        id={searchInputId(documentId)}
        aria-label="Suchbegriff"
        placeholder={regex ? 'Regulärer Ausdruck…' : 'Im Dokument suchen…'}
        autoComplete="off"
        spellCheck={false}
        styleClass={classes('min-w-0 flex-1 px-2!', regex && 'font-mono')}
        value={query}
        onChange={(event) => set({ query: event.target.value })}
        onKeyDown={(event) => {
          // Works within the pause, too: `findAgain` reads the query from the store, where every
          // keystroke lands at once.
          if (event.key === 'Enter' && steps) findAgain(documentId);
          if (event.key === 'Escape') {
            uncoverMarkedHit(documentId);
            // On the way there by Tab lies every hit.
            focusPages(documentId);
          }
        }}
      />
      {steps && (
        <>
          <IconButton
            size="sm"
            label="Vorheriger Treffer"
            shortcut="Umschalt+F3"
            disabled={!query}
            onClick={() => findAgain(documentId, true)}
          >
            <ChevronUp aria-hidden />
          </IconButton>
          <IconButton
            size="sm"
            label="Nächster Treffer"
            shortcut="F3"
            disabled={!query}
            onClick={() => findAgain(documentId)}
          >
            <ChevronDown aria-hidden />
          </IconButton>
        </>
      )}
    </div>
  );
}

function FolderLine() {
  // Null in the other scopes hides the line, while the store keeps the folder for a return to it.
  const folder = searchStore((state) => (state.scope === 'folder' ? state.folder : null));
  const leftOut = searchStore((state) => state.leftOut);
  if (!folder) return null;
  const count = folder.files.length;
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex items-center gap-2 rounded-field bg-sunken py-1.5 pr-1.5 pl-2.5">
        <Folder aria-hidden className="size-4.5 shrink-0 text-muted" />
        <div className="min-w-0 flex-1">
          <p className="truncate text-label font-semibold" title={folder.name}>
            {folder.name || 'Ordner'}
          </p>
          <Hint>{count === 1 ? 'Eine PDF-Datei' : `${NUMBER_FORMAT.format(count)} PDF-Dateien`}, mit Unterordnern</Hint>
        </div>
        <Button size="sm" variant="ghost" onClick={() => void chooseFolder()}>
          Ändern
        </Button>
      </div>
      {/* Whoever looks for all invoices of a supplier would miss those that are XML files or photos. */}
      {leftOut.length > 0 && <Hint styleClass="wrap-anywhere">Nicht durchsucht: {listWithMore(leftOut, 3)}</Hint>}
    </div>
  );
}

function SearchOptions() {
  const { caseSensitive, wholeWord, regex, scope } = searchStore();
  // The first choice of "Ordner" only opens the picker. The scope changes once a folder is chosen,
  // so the control stays where it was if the person cancels. Later the known folder is used again.
  // Choosing the current scope must do nothing: it would clear the list, and as no part of the
  // request changed, no search would fill it again.
  const chooseScope = (value: SearchScope) => {
    if (value === 'folder' && !searchStore.getState().folder) void chooseFolder();
    else if (value !== scope) set({ scope: value, results: null });
  };
  return (
    <div className="flex flex-col gap-3 px-3 pb-3">
      <div>
        <Checkbox checked={caseSensitive} onChange={(checked) => set({ caseSensitive: checked })}>
          Groß- und Kleinschreibung beachten
        </Checkbox>
        <Checkbox checked={wholeWord} onChange={(checked) => set({ wholeWord: checked })}>
          Nur ganze Wörter
        </Checkbox>
        <Checkbox checked={regex} onChange={(checked) => set({ regex: checked })}>
          Regulärer Ausdruck
        </Checkbox>
      </div>
      <div className="[&_[role=radio]]:px-2">
        <SegmentedControl label="Suchen in" value={scope} onChange={chooseScope} options={SCOPES} />
      </div>
      <FolderLine />
    </div>
  );
}

function StatusLine({ documentId }: { documentId: string }) {
  // The whole state, as the status is put together from several parts of it. So this line renders
  // again with each step of a search.
  const state = searchStore();
  const marked = viewStateOf(documentId, (view) => view.find);
  const text = searchStatus(state, marked);
  // Stays in place without text: screen readers announce changes within a status region that
  // already exists, but may pass over one that is inserted together with its text.
  return (
    <p
      role="status"
      className={classes('px-3 text-caption tabular-nums', state.error ? 'text-danger' : 'text-muted', text && 'pb-2')}
    >
      {text}
    </p>
  );
}

function NameList({ title, names }: { title: string; names: readonly string[] }) {
  // No heading without names below it.
  if (names.length === 0) return null;
  return (
    <section aria-label={title} className="px-2 pt-4 text-caption text-muted">
      <h3 className="font-semibold">{title}</h3>
      <ul className="wrap-anywhere">
        {names.map((name) => (
          <li key={name}>{name}</li>
        ))}
      </ul>
    </section>
  );
}

function ResultList() {
  const results = searchStore((state) => state.results);
  const scope = searchStore((state) => state.scope);
  const query = searchStore((state) => state.query);
  // Without a query the introduction shows, even if the last list is still in the store during the
  // pause. With a query but no list yet, the space stays empty.
  if (!results || !query) {
    return query ? null : (
      <EmptyState icon={<TextSearch aria-hidden />} title="Text im Dokument finden">
        Ein Wort, eine Wendung oder ein Muster wie eine IBAN mit regulärem Ausdruck.
      </EmptyState>
    );
  }
  // Once a list can span several documents, the hits need the names of theirs.
  return (
    <div className="px-1 pb-4">
      <SearchResults results={results} named={scope !== 'doc'} />
      <NameList title="Nicht gelesen" names={unreadNames(results)} />
      {scope !== 'doc' && <NameList title="Mit Seiten ohne Text" names={textlessNames(results)} />}
    </div>
  );
}

export function SearchPanel({ doc }: DocumentProps) {
  // Has to stand before the effect below: on closing, React cleans up in this order, so a running
  // search is stopped before the marks are taken away. On a change of document, the cleanup still
  // holds the id of the one being left.
  useSearch(doc);
  // The pages are as before, once nobody searches in them any more.
  useEffect(() => () => closeFind(doc.id), [doc.id]);
  return (
    <SidePanel title="Suchen" onClose={() => showPanel(doc.id, null)}>
      <SearchField documentId={doc.id} />
      <SearchOptions />
      <StatusLine documentId={doc.id} />
      <ResultList />
    </SidePanel>
  );
}
