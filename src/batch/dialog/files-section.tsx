/** The dialog's right column: the files, what became of each, and the way to the results. */

import { Download, FilePlus, Files, FolderOpen, X } from 'lucide-react';
import { Button } from '../../ui/controls/button.tsx';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { RunStatus } from '../../ui/controls/run-status.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { formatByteSize } from '../../ui/formats.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import type { BatchSuccess } from '../run-action.ts';
import { chosenFiles, downloadResults, filesOfFolder, filesOfOpenDocuments, openResults } from './file-commands.ts';
import { OutcomeLine } from './outcome-line.tsx';
import type { BatchFiles, FileEntry } from './use-batch-files.ts';

/**
 * The limit is inclusive and counts successful results, not chosen files: with five successes both
 * buttons appear, with six only the download is left.
 */
const MOST_TO_OPEN = 5;

/**
 * Without a result the line shows the size alone, after a failure the error alone, and after a
 * success the size before and after. The check for `error` must come before the last return,
 * because it narrows the union so that `notes` and `bytes` can be read there.
 */
function FileLine({ file, result }: Omit<FileEntry, 'key'>) {
  const size = formatByteSize(file.bytes.length);
  // `missing` is passed only here, so its warning disappears as soon as the file has a result.
  if (!result) return <OutcomeLine name={file.name} detail={size} warning={file.missing} />;
  if ('error' in result) return <OutcomeLine name={file.name} error={result.error} />;
  return (
    <OutcomeLine name={file.name} notes={result.notes} detail={`${size} → ${formatByteSize(result.bytes.length)}`} />
  );
}

function ResultButtons({ results, onCollect }: { results: readonly BatchSuccess[]; onCollect: () => void }) {
  // `onCollect` waits for a truthy answer. A download that gives a falsy one leaves the results
  // marked as uncollected, and the question about losing them still comes.
  const download = async () => {
    if (await downloadResults(results)) onCollect();
  };
  // The dialog is told to close before the results are opened, and the promise is dropped on
  // purpose, so closing doesn't wait for the documents.
  const open = () => {
    dialogStore.getState().close();
    void openResults(results);
  };
  return (
    <div className="flex flex-wrap gap-2">
      <Button variant="primary" icon={<Download aria-hidden />} onClick={download}>
        {results.length === 1 ? 'Herunterladen' : `${results.length} Dateien herunterladen (ZIP)`}
      </Button>
      {results.length <= MOST_TO_OPEN && <Button onClick={open}>Öffnen</Button>}
    </div>
  );
}

/**
 * Holds no state of its own. While `progress` is set, the remove buttons are gone and the fieldset
 * locks the ways to add files, because `run` assigns results by position. If `a` were removed from
 * `a, b, c` during a run, `b` would receive the result of `a`.
 */
export function FilesSection({ batch }: { batch: BatchFiles }) {
  const { entries, progress, adding, add, remove, collect } = batch;
  const hasDocuments = documentStore(({ docs }) => docs.length > 0);
  // Drops failures as well as entries that have no result yet, and keeps the order of the list. Of
  // three entries with one success, one failure and one that was not reached, one result remains,
  // so the button reads "Herunterladen" without a count.
  const successes = entries.flatMap(({ result }) => (result && 'bytes' in result ? [result] : []));
  return (
    <section aria-label="Dateien" className="flex min-w-0 flex-col gap-3">
      <h3 className="text-label font-bold">{entries.length > 0 ? `Dateien (${entries.length})` : 'Dateien'}</h3>
      <fieldset disabled={!!progress || adding.busy} className="flex min-w-0 flex-wrap gap-2">
        <Button size="sm" icon={<FilePlus aria-hidden />} onClick={() => add(chosenFiles)}>
          Dateien wählen
        </Button>
        <Button size="sm" icon={<FolderOpen aria-hidden />} onClick={() => add(filesOfFolder)}>
          Ordner wählen
        </Button>
        {hasDocuments && (
          <Button size="sm" onClick={() => add(filesOfOpenDocuments)}>
            Geöffnete Dokumente
          </Button>
        )}
      </fieldset>
      <RunStatus run={adding} label="Dateien werden gelesen …" />
      {entries.length > 0 ? (
        <div className="max-h-[min(26rem,50dvh)] overflow-y-auto rounded-panel border border-line py-1">
          <VirtualList label="Gewählte Dateien" items={entries} keyOf={({ key }) => key} rowHeight={52}>
            {({ key, file, result }) => (
              <div className="flex items-start gap-2 py-2 pr-2 pl-3">
                <FileLine file={file} result={result} />
                {!progress && (
                  <IconButton size="sm" label={`${file.name} entfernen`} onClick={firstPress(() => remove(key))}>
                    <X aria-hidden />
                  </IconButton>
                )}
              </div>
            )}
          </VirtualList>
        </div>
      ) : (
        <EmptyState framed icon={<Files aria-hidden />} title="Noch keine Dateien gewählt." />
      )}
      {successes.length > 0 && <ResultButtons results={successes} onCollect={collect} />}
    </section>
  );
}
