/** "Ordner überwachen": sets a watch up, or shows the one that runs. */

import { FolderInput, FolderOutput } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { pickFolderHandle } from '../../workspace/files/pick-files.ts';
import type { BatchAction } from '../stored-actions.ts';
import type { FolderWatcher } from '../watch/folder-watcher.ts';
import { startWatch } from '../watch/start-watch.ts';
import { watchStore } from '../watch/watch-store.ts';
import { OutcomeLine } from './outcome-line.tsx';

/**
 * Limits the display only. The list takes the head of the log, so of twelve entries those at index
 * 0 to 4 are shown.
 */
const SHOWN_EVENTS = 5;

/**
 * `mode` goes to the folder picker: the input is only read, the output must also be writable. `as
 * const` keeps the keys as literals, which lets a row index `Folders`.
 */
const FOLDERS = [
  { key: 'input', mode: 'read', word: 'Eingang', empty: 'Eingangsordner', Icon: FolderInput },
  { key: 'output', mode: 'readwrite', word: 'Ausgang', empty: 'Ausgangsordner', Icon: FolderOutput },
] as const;

/**
 * A key is absent until its folder is chosen, and the start button stays disabled while either is.
 */
type Folders = Partial<Record<'input' | 'output', FileSystemDirectoryHandle>>;

/**
 * The name of the action comes from the store, not from the steps shown above, which may have been
 * edited since the start. `at` is split off for the list key, and the rest of each event fits the
 * props of `OutcomeLine` as it is.
 */
function RunningWatch({ watch }: { watch: FolderWatcher }) {
  const { preset, log, stop } = watchStore();
  return (
    <>
      <p className="break-words text-caption text-muted">
        {`„${watch.input.name}“ → „${watch.output.name}“, mit „${preset}“. Solange Parvela geöffnet ist.`}
      </p>
      <ul className="flex flex-col gap-2 empty:hidden">
        {log.slice(0, SHOWN_EVENTS).map(({ at, ...event }) => (
          <li key={`${at} ${event.name}`}>
            <OutcomeLine {...event} />
          </li>
        ))}
      </ul>
      <Button size="sm" styleClass="self-start" onClick={stop}>
        Überwachung beenden
      </Button>
    </>
  );
}

/**
 * Whether a watch runs is read from the store, while the choices for the next one are local state.
 * That state sits here and not in the branch that shows it, so folders chosen before a start are
 * still there when the watch ends with the dialog open.
 */
export function WatchSection({ action }: { action: BatchAction }) {
  const watch = watchStore((state) => state.watch);
  const [folders, setFolders] = useState<Folders>({});
  const [existing, setExisting] = useState(false);
  // The assertions in the start button's handler rest on its `disabled` condition, which needs
  // both folders and at least one step. Loosening the condition would let `undefined` through to
  // `startWatch`.
  const { input, output } = folders;
  // The update merges into the latest state, because time passes while the picker is open. If no
  // folder comes back, the earlier choice stays.
  const choose = async ({ key, mode }: (typeof FOLDERS)[number]) => {
    const folder = await pickFolderHandle(mode);
    if (folder) setFolders((chosen) => ({ ...chosen, [key]: folder }));
  };
  return (
    <section aria-label="Ordner überwachen" className="mt-2 flex flex-col gap-3 border-line border-t pt-4">
      <h3 className="font-bold text-label">Ordner überwachen</h3>
      {watch ? (
        <RunningWatch watch={watch} />
      ) : (
        <>
          <Hint>
            Jedes PDF, das im Eingangsordner ankommt, läuft durch die Aktion oben und landet im Ausgangsordner.
          </Hint>
          <div className="flex flex-wrap gap-2">
            {FOLDERS.map((row) => {
              // A chosen folder turns the button's "Eingangsordner" into "Eingang: " with the
              // folder's name, and pressing it again replaces the choice.
              const folder = folders[row.key];
              return (
                <Button
                  key={row.key}
                  size="sm"
                  styleClass="max-w-full"
                  icon={<row.Icon aria-hidden />}
                  onClick={() => choose(row)}
                >
                  <span className="truncate">{folder ? `${row.word}: ${folder.name}` : row.empty}</span>
                </Button>
              );
            })}
          </div>
          <Checkbox checked={existing} onChange={setExisting}>
            PDFs, die schon im Eingangsordner liegen, auch bearbeiten
          </Checkbox>
          <Button
            variant="primary"
            size="sm"
            styleClass="self-start"
            disabled={!input || !output || action.steps.length === 0}
            onClick={() => startWatch(input!, output!, action, existing)}
          >
            Überwachung starten
          </Button>
        </>
      )}
    </section>
  );
}
