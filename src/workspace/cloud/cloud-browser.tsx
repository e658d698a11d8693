/** The folders and documents of the connected server. */

import { ArrowUp, FileText, Folder, LogOut } from 'lucide-react';
import { Fragment, useDeferredValue, useEffect, useMemo, useRef, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Waiting } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { stepThroughButtons } from '../../ui/controls/lists/row-keys.ts';
import { SearchInput } from '../../ui/controls/search-input.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { formatByteSize, formatNumericDate } from '../../ui/formats.ts';
import { notify } from '../../ui/notify.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { cloudMessage } from './cloud-error.ts';
import { cloudStore } from './cloud-store.ts';
import { openCloudFile, visibleEntries } from './open-cloud-file.ts';
import { type CloudConnection, cloudClient, type WebDavClient } from './webdav-client.ts';
import type { CloudEntry } from './webdav-xml.ts';

/**
 * A failed read is a listing too, with no entries and a message, so that null can mean nothing but
 * waiting.
 */
interface Listing {
  entries: CloudEntry[];
  error?: string;
}

/** View hook: what the folder holds, or null while it is being read. Answers for folders left meanwhile are dropped. */
function useListing(client: WebDavClient, folder: string): Listing | null {
  // Turns a rejection into a value, so the caller handles one result instead of a result and an
  // exception.
  const read = (): Promise<Listing> =>
    client.list(folder).then(
      (entries) => ({ entries }),
      (error) => ({ entries: [], error: cloudMessage(error, 'Der Ordner ließ sich nicht lesen.') }),
    );
  // Client and folder are the dependencies, so the caller has to pass the same client from render
  // to render.
  return useLoaded(read, [client, folder]).value ?? null;
}

/** "/a/b/" gives the folders "/a/" and "/a/b/". */
function folderTrail(folder: string): { name: string; path: string }[] {
  // The slashes at both ends give empty names, which are dropped here; the root "/" therefore has
  // an empty trail.
  const names = folder.split('/').filter(Boolean);
  // Each path ends with a slash, as the folder in the store does. PathBar finds the current step
  // by comparing the two strings.
  return names.map((name, index) => ({ name, path: `/${names.slice(0, index + 1).join('/')}/` }));
}

/**
 * The host stands for the root, which folderTrail leaves out. Paths serve as keys because names
 * can repeat, as in "/a/a/".
 */
function PathBar({ host, folder, onGo }: { host: string; folder: string; onGo: (folder: string) => void }) {
  const steps = [{ name: host, path: '/' }, ...folderTrail(folder)];
  return (
    <nav aria-label="Ordnerpfad" className="flex min-w-0 flex-1 flex-wrap items-center text-label">
      {steps.map(({ name, path }, index) => (
        <Fragment key={path}>
          {index > 0 && <span className="px-0.5 text-faint">/</span>}
          <button
            type="button"
            aria-current={path === folder ? 'location' : undefined}
            className="max-w-full truncate rounded-field px-1.5 py-1 font-medium text-muted transition hover:bg-hover hover:text-ink aria-[current]:font-semibold aria-[current]:text-ink"
            onClick={() => onGo(path)}
          >
            {name}
          </button>
        </Fragment>
      ))}
    </nav>
  );
}

/**
 * Folders show no details, and a file whose date is missing shows its size alone.
 */
function entryDetails({ folder, size, modified }: CloudEntry): string {
  if (folder) return '';
  return formatByteSize(size) + (modified ? `, ${formatNumericDate(modified)}` : '');
}

/**
 * `opening` marks the one row being read, while `disabled` applies to the whole list during that
 * time.
 */
interface EntryRowProps {
  entry: CloudEntry;
  opening: boolean;
  disabled: boolean;
  onChoose: () => void;
}

function EntryRow({ entry, opening, disabled, onChoose }: EntryRowProps) {
  const Icon = entry.folder ? Folder : FileText;
  const details = opening ? 'Wird geöffnet …' : entryDetails(entry);
  return (
    // Long folders stay quick: what is out of sight isn't drawn.
    <li className="[contain-intrinsic-size:auto_48px] [content-visibility:auto]">
      <button
        type="button"
        disabled={disabled}
        className="flex min-h-12 w-full items-center gap-3 rounded-field -outline-offset-2 px-3 py-1.5 text-left text-label transition enabled:hover:bg-hover disabled:text-faint"
        onClick={onChoose}
      >
        <Icon className={classes('size-5 shrink-0 text-muted', entry.folder && 'fill-line')} aria-hidden />
        <span className="line-clamp-2 min-w-0 flex-1 font-medium break-words">{entry.name}</span>
        {details && (
          <span className="shrink-0 text-caption text-muted max-sm:max-w-24 max-sm:text-right">{details}</span>
        )}
      </button>
    </li>
  );
}

/**
 * Shows one folder at a time. The current folder lives in cloudStore, and changing it there makes
 * useListing read the new one; choosing a document reads it, closes the dialog and hands it on to
 * openCloudFile.
 */
export function CloudBrowser({ connection }: { connection: CloudConnection }) {
  const folder = cloudStore((state) => state.folder);
  // Kept until the connection changes. A new client on each render would count as a changed
  // dependency of useListing and have the folder read again.
  const client = useMemo(() => cloudClient(connection), [connection]);
  const listing = useListing(client, folder);
  const [search, setSearch] = useState('');
  const [opening, setOpening] = useState<string | null>(null);
  // A ref, because `open` looks at it after waiting, when the values of its own render may be out
  // of date.
  const shown = useRef(true);
  useEffect(() => {
    // Set again here because React's strict mode runs the cleanup and then the effect once more in
    // development; the initial value alone would leave it false.
    shown.current = true;
    return () => {
      shown.current = false;
    };
  }, []);

  const go = (path: string) => {
    // The search belongs to the folder being left and would hide entries of the next one.
    setSearch('');
    void cloudStore.getState().setFolder(path);
  };
  const open = async (entry: CloudEntry) => {
    // Any value but null disables all rows, so no second document can be started while this one is
    // being read.
    setOpening(entry.path);
    let wanted = true;
    try {
      // Each document has its own client, because a client knows the locks it holds.
      const own = cloudClient(connection);
      // Noted in `finally`, so that a failed read is covered as well: once the dialog is closed,
      // its error stays silent. It has to happen before close() below, which takes this component
      // away. An error from openCloudFile is still reported, because `wanted` keeps the value from
      // before.
      const file = await own.read(entry.path).finally(() => {
        // Closing the dialog meanwhile calls it off.
        wanted = shown.current;
      });
      if (!wanted) return;
      dialogStore.getState().close();
      // The client that read the file goes along with it, so that the document keeps using the one
      // that knows its locks.
      await openCloudFile(own, entry, file);
    } catch (error) {
      if (wanted) notify.error(cloudMessage(error, `${entry.name} ließ sich nicht öffnen.`));
    } finally {
      // Runs after success, failure and calling off alike, so the rows never stay disabled.
      setOpening(null);
    }
  };

  const list = useRef<HTMLUListElement>(null);
  // The pressed folder went with its list; the keyboard goes on in the new one.
  useEffect(() => {
    // Focus on a button or in the search field is left alone, so typing isn't interrupted. When a
    // pressed row is removed, focus falls back to the page and the first row takes it; an empty
    // folder has no list and nothing happens.
    if (listing && !document.activeElement?.closest('button, input')) list.current?.querySelector('button')?.focus();
  }, [listing]);

  // Typing comes first, long lists follow.
  const entries = visibleEntries(listing?.entries ?? [], useDeferredValue(search));
  // While the folder is read or after an error there are no entries, so waiting, error, empty
  // state and list exclude one another. The way up takes the last step but one of the trail: from
  // "/a/b/" to "/a/", and from "/a/", which has one step, to the root.
  return (
    <div className="flex flex-col gap-3">
      <div className="flex flex-wrap items-center gap-2">
        <IconButton
          label="Übergeordneter Ordner"
          disabled={folder === '/'}
          onClick={() => go(folderTrail(folder).at(-2)?.path ?? '/')}
        >
          <ArrowUp aria-hidden />
        </IconButton>
        <PathBar host={new URL(connection.url).host} folder={folder} onGo={go} />
        <SearchInput
          label="In diesem Ordner suchen"
          placeholder="In diesem Ordner suchen"
          styleClass="w-full sm:w-64"
          value={search}
          onChange={setSearch}
        />
      </div>
      <div className="h-[min(400px,45dvh)] overflow-y-auto overscroll-contain rounded-panel border border-line p-1.5">
        {!listing && <Waiting>Der Ordner wird gelesen …</Waiting>}
        <ErrorLine styleClass="px-3 py-2.5">{listing?.error}</ErrorLine>
        {listing && !listing.error && entries.length === 0 && (
          <EmptyState
            title={search.trim() ? 'Nichts gefunden.' : 'Keine Ordner und keine Dokumente, die Parvela öffnet.'}
          />
        )}
        {entries.length > 0 && (
          <ul ref={list} aria-label="Inhalt des Ordners" onKeyDown={stepThroughButtons}>
            {entries.map((entry) => (
              <EntryRow
                key={entry.path}
                entry={entry}
                opening={opening === entry.path}
                disabled={opening !== null}
                onChoose={() => (entry.folder ? go(entry.path) : void open(entry))}
              />
            ))}
          </ul>
        )}
      </div>
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <p className="min-w-0 flex-1 basis-56 text-caption break-words text-muted">
          Angemeldet als {connection.user}. „Speichern“ schreibt in die Datei auf dem Server zurück.
        </p>
        <Button
          size="sm"
          variant="ghost"
          icon={<LogOut aria-hidden />}
          onClick={() => void cloudStore.getState().forget()}
        >
          Abmelden
        </Button>
      </div>
    </div>
  );
}
