/** The sidebar's tree of bookmarks. */

import { Bookmark as BookmarkIcon, Ellipsis, Heading, Plus } from 'lucide-react';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { useEffect, useRef, useState } from 'react';
import { ONLY_FIELDS } from '../../pdf/xfa/hidden-pages.ts';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Tree } from '../../ui/controls/lists/tree.tsx';
import { Menu, MenuContent, MenuItem, MenuTrigger } from '../../ui/controls/menu.tsx';
import { SidePanel } from '../../ui/controls/side-panel.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { missTypeAhead, startTypeAhead, typedAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { getDocument, showPanel } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import {
  addBookmark,
  type BookmarkChange,
  bookmarkHeadings,
  editBookmark,
  followBookmark,
  nameAddedBookmark,
} from './bookmark-commands.ts';
import { BookmarkNode, BookmarkTitleInput, type TypedTitle } from './bookmark-node.tsx';
import { type Bookmark, listBookmarks } from './list-bookmarks.ts';
import type { OutlinePath } from './outline-edits.ts';
import { draftTitle } from './title-draft.ts';

/** A row of one version of the document: in another, the same path may lead to another bookmark. */
interface Place {
  /**
   * Compared by identity with the proxy that the rows were read from.
   */
  proxy: PDFDocumentProxy | undefined;
  path: OutlinePath;
}

/** The bookmark whose title is in the field. By that title it is found again when another tool changes the document. */
interface RenamedPlace extends Place {
  title?: string;
}

/**
 * A top-level bookmark with 11 children starts open, one with 12 starts closed, and deeper levels
 * start closed.
 */
const startsExpanded = ({ children }: Bookmark, path: OutlinePath) => path.length === 1 && children.length < 12;

/**
 * Shows the outline read from the current proxy and sends changes through the bookmark commands.
 * Each command gives the path to go on with, which is kept together with the proxy it holds for
 * and takes effect once the rows of that version are loaded.
 */
export function BookmarksPanel({ doc }: DocumentProps) {
  const { id, proxy, busy } = doc;
  // The proxy is kept beside its nodes, so pathIn can tell which version the rows on screen belong
  // to while a newer one is loading.
  const read = async () => ({ proxy, nodes: await listBookmarks(proxy) });
  const { value: outline, loading, error } = useLoaded(read, [proxy], { keep: true });
  const [edited, setEdited] = useState<Place>();
  const [renaming, startRenaming] = useState<RenamedPlace>();
  // Lives here and not in the field, so a field that is mounted anew goes on with the same text
  // and selection.
  const typed = useRef<TypedTitle>(null);
  /** The title that was saved while the person goes on typing. */
  const [saving, setSaving] = useState<Promise<string | undefined>>();
  // Opens the field at a place, or closes it without one. Text, draft and pending save belong to
  // the previous field and are dropped first; otherwise the next field would start with the old
  // text.
  const setRenaming = (place?: RenamedPlace) => {
    typed.current = null;
    draftTitle(id);
    setSaving(undefined);
    startRenaming(place);
  };
  // Gives nothing while the place and the rows are of different versions, so a path isn't applied
  // to rows it wasn't meant for.
  const pathIn = (place?: Place) => (place?.proxy === outline?.proxy ? place?.path : undefined);

  // A ref, because `add` reads it after waiting, when state captured at the click would be out of
  // date.
  const gone = useRef(false);
  useEffect(() => {
    // In Strict Mode React runs the cleanup and then the effect again on the same component;
    // without this line the ref would stay true.
    gone.current = false;
    return () => {
      gone.current = true;
    };
  }, []);

  // The proxy comes from the store, as the one in this closure is from the render before the edit.
  // Without a path, the last edited place stays.
  const goOnAt = (path: OutlinePath | undefined) => {
    const place = path && { proxy: getDocument(id)?.proxy, path };
    if (place) setEdited(place);
    return place;
  };
  const add = async () => {
    // Whoever knows the title types it at once, before its field is there.
    const isAwaited = startTypeAhead(false, id);
    const path = await addBookmark(id);
    // Whoever has gone on to another document meanwhile gets no field.
    const title = path && gone.current && isAwaited() && typedAhead().trim();
    // No field will take over the typed keys when adding failed or when the title is written
    // directly below.
    if (!path || title) missTypeAhead();
    if (title) await nameAddedBookmark(id, path, title);
    else setRenaming(goOnAt(path));
  };

  const row = (node: Bookmark, path: OutlinePath, siblings: number) => {
    const edit = async (label: string, change: BookmarkChange) =>
      goOnAt(await editBookmark(id, label, node, path, change));
    // Waits for a save that is still running and matches against the title it wrote. If "Kaution"
    // was saved as "Bürg" and typing ends with "Bürgschaft", the document holds "Bürg", and the
    // row's old "Kaution" would be refused. When that save didn't go through, the row's title
    // still holds.
    const write = async (title: string) => {
      const saved = await saving;
      const shown = { title: saved ?? node.title };
      return editBookmark(id, 'Lesezeichen umbenennen', shown, path, { kind: 'rename', title });
    };
    const rename = async (title?: string) => {
      // Closes the field before the edit is done. This resets `saving`, but `write` still waits
      // for the promise that this render captured.
      setRenaming(undefined);
      if (title !== undefined) goOnAt(await write(title));
    };
    // Writes the title while the field stays open. Unlike `rename`, it leaves `typed` alone, so
    // the person's text and caret survive.
    const save = (title: string) => {
      draftTitle(id);
      const isSaved = write(title).then((done) => {
        // Moves the open field to the new version. If it was closed meanwhile, `now` is empty and
        // it stays closed.
        if (done) startRenaming((now) => now && { proxy: getDocument(id)?.proxy, path: done });
        return done && title;
      });
      setSaving(isSaved);
    };
    // The rows may still be those before it was saved.
    const isSameRow = saving || pathIn(renaming) || renaming?.title === node.title;
    // Paths are arrays and may be different objects for the same row, so they are compared as
    // text: [1, 0] as "1.0".
    if (isSameRow && renaming?.path.join('.') === path.join('.')) {
      const note = (text?: string) => {
        // Remembers the title of the row being typed in, which a save drops from the place.
        // Returning `now` unchanged spares a render on every further key.
        startRenaming((now) => (now?.title === node.title ? now : now && { ...now, title: node.title }));
        // Without a new title, as when the text is back to the old one, the draft is withdrawn.
        draftTitle(id, text ? { path, shown: node.title, typed: text } : undefined);
      };
      return <BookmarkTitleInput title={node.title} typed={typed} onType={note} onSave={save} onEnd={rename} />;
    }
    // The menu's changes are off while rows may be outdated or the document is busy; following a
    // bookmark still works.
    return (
      <BookmarkNode
        node={node}
        path={path}
        siblings={siblings}
        isStale={loading || !!busy}
        onFollow={() => followBookmark(id, node)}
        onRename={() => setRenaming({ proxy, path, title: node.title })}
        onEdit={edit}
      />
    );
  };

  // The pages of a dynamic form aren't pages of the file.
  const actions = !proxy.isPureXfa && (
    <>
      <IconButton size="sm" label="Lesezeichen hinzufügen" onClick={add}>
        <Plus aria-hidden />
      </IconButton>
      <Menu>
        <MenuTrigger>
          <IconButton size="sm" label="Weitere Aktionen">
            <Ellipsis aria-hidden />
          </IconButton>
        </MenuTrigger>
        <MenuContent>
          <MenuItem icon={<Heading aria-hidden />} onSelect={() => void bookmarkHeadings(id)}>
            Aus Überschriften erzeugen
          </MenuItem>
        </MenuContent>
      </Menu>
    </>
  );

  // Until a first outline is loaded, neither the empty state nor the tree shows, so "no bookmarks"
  // isn't claimed too early.
  return (
    <SidePanel title="Lesezeichen" onClose={() => showPanel(id, null)} actions={actions}>
      {error && <ErrorLine styleClass="p-4">Die Lesezeichen dieses Dokuments lassen sich nicht lesen.</ErrorLine>}
      {outline?.nodes.length === 0 && (
        <EmptyState icon={<BookmarkIcon aria-hidden />} title="Keine Lesezeichen">
          {proxy.isPureXfa
            ? ONLY_FIELDS
            : 'Mit Plus legst du ein Lesezeichen für die aktuelle Seite an, über das Menü auch alle aus den Überschriften.'}
        </EmptyState>
      )}
      {!!outline?.nodes.length && (
        <div className="p-2">
          <Tree
            label="Lesezeichen"
            nodes={outline.nodes}
            childrenOf={({ children }) => children}
            keyOf={({ key }) => key}
            startsExpanded={startsExpanded}
            reveal={pathIn(edited)}
            onActivate={(node) => followBookmark(id, node)}
          >
            {row}
          </Tree>
        </div>
      )}
    </SidePanel>
  );
}
