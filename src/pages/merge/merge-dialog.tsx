/** The dialog "Dateien zusammenführen": several files become one PDF, or a portfolio. */

import { Combine, Plus } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { RunStatus } from '../../ui/controls/run-status.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { pluralCount } from '../../ui/formats.ts';
import { useRun } from '../../ui/use-run.ts';
import { documentStore, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { listedNames } from '../../workspace/documents/listed-names.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { openMerged, openPortfolio } from './merge-commands.ts';
import {
  itemsOfDocument,
  itemsOfFiles,
  lostLocks,
  type MergeItem,
  mergeObstacles,
  sortedByName,
  totalPages,
} from './merge-items.ts';
import { MergeList } from './merge-list.tsx';

/**
 * `as const` keeps the values literal, so modeId can hold nothing but 'merge' or 'portfolio' and
 * the lookup in MergeDialog finds its entry. A new mode needs a look at `merges` there, which
 * treats everything but 'merge' as a portfolio.
 */
const MODES = [
  {
    value: 'merge',
    label: 'Ein PDF',
    description: 'In der Reihenfolge der Liste entsteht ein neues PDF. Die Dateien selbst bleiben unverändert.',
    empty: 'Füge mindestens zwei PDF-Dateien oder Bilder hinzu.',
    action: 'Zusammenführen',
    kinds: ['pdf', 'image'],
  },
  {
    value: 'portfolio',
    label: 'Portfolio',
    description:
      'Ein PDF, das die Dateien unverändert enthält, auch Word, Excel oder Bilder, mit einer Übersicht als erster Seite.',
    empty: 'Füge die Dateien hinzu, die das Portfolio enthalten soll.',
    action: 'Portfolio erstellen',
    kinds: [],
  },
] as const;

/** A closed list would add the first document that an arrow or a letter reaches; opened, it waits for Enter. */
function openBeforeChoosing(event: KeyboardEvent<HTMLSelectElement>) {
  const { key, altKey, ctrlKey, metaKey, currentTarget: list } = event;
  // A key of length 1 is a character, such as "b" or the space. Enter, Tab and Escape have longer
  // names, don't match the pattern either, and so keep their usual effect.
  const chooses = key.length === 1 || /^(Arrow|Page|Home|End)/.test(key);
  // The order of the tests matters: matches() throws on a selector that the browser doesn't know,
  // so CSS.supports has to come first. Where either feature is missing, the key acts as in any
  // other list.
  const canOpen = 'showPicker' in list && CSS.supports('selector(:open)') && !list.matches(':open');
  if (!chooses || !canOpen || altKey || ctrlKey || metaKey) return;
  // Without this the closed list would also change its value by the same key, and onChange would
  // add that document.
  event.preventDefault();
  list.showPicker();
}

/**
 * Works as a menu, not as a field: the value is fixed to the empty option, so after a choice the
 * list shows its prompt again and the same document can be added once more. That option takes
 * index 0, which is why 1 is subtracted: selectedIndex 1 stands for docs[0]. The names must come
 * back in the order of `docs`, as both are matched by index.
 */
function OpenDocuments({ onChoose }: { onChoose: (record: OpenDocument) => void }) {
  const docs = documentStore((state) => state.docs);
  if (docs.length === 0) return null;
  return (
    <Select
      aria-label="Geöffnetes Dokument hinzufügen"
      value=""
      onChange={({ target }) => onChoose(docs[target.selectedIndex - 1])}
      onKeyDown={openBeforeChoosing}
      styleClass="flex-1 basis-64"
    >
      <option value="">Geöffnetes Dokument hinzufügen …</option>
      {listedNames(docs).map((name, index) => (
        <option key={docs[index].id} value={docs[index].id}>
          {name}
        </option>
      ))}
    </Select>
  );
}

/**
 * Holds the rows and options until they are handed to openMerged or openPortfolio, which close the
 * dialog once the result is open. Rows stay when the mode changes, with their ranges, so switching
 * to the portfolio and back loses nothing.
 */
export function MergeDialog() {
  const [items, setItems] = useState<MergeItem[]>([]);
  const [modeId, setModeId] = useState<(typeof MODES)[number]['value']>('merge');
  const [bookmarkPerFile, setBookmarkPerFile] = useState(true);
  // Separate runs, so that reading files and making the result each have their own status line.
  // Either one blocks the submit button.
  const [adding, making] = [useRun(), useRun()];
  const { close } = dialogStore.getState();
  const mode = MODES.find(({ value }) => value === modeId)!;
  const merges = modeId === 'merge';
  // A portfolio takes files of other kinds too and ignores ranges, so neither can stand in its
  // way.
  const obstacles = merges ? mergeObstacles(items) : [];
  // One row is enough for a portfolio but not for merging: with a single PDF, 1 >= 2 fails and 1
  // >= 1 holds. While files are still being read the button waits, or the result would be made
  // without them.
  const isReady = items.length >= (merges ? 2 : 1) && obstacles.length === 0 && !adding.busy && !making.busy;

  const add = (read: () => Promise<MergeItem[]>) =>
    adding.start(async () => {
      const added = await read();
      // Appends to the list as it is now, not as it was when reading began. Rows removed or sorted
      // in the meantime would otherwise come back or lose their new order.
      setItems((present) => [...present, ...added]);
    });
  const addFiles = async () => {
    // The picker may return no file; then no run is started.
    const picked = await pickFiles({ kinds: mode.kinds });
    if (picked.length > 0) await add(() => itemsOfFiles(picked.map(({ file }) => file)));
  };
  // Uses the rows of this render. The fieldset is disabled during the run, so they can't be
  // changed under it.
  const make = () =>
    making.start((run) => (merges ? openMerged(items, bookmarkPerFile, run) : openPortfolio(items, run.signal)));

  // The disabled fieldset covers the controls but not files dropped on the dialog, so onDropFiles
  // checks making.busy itself. The page total, and the sort button with it, appears only when
  // every row has a `pdf`, since a row without one counts no pages.
  return (
    <FormDialog
      width="lg"
      title="Dateien zusammenführen"
      description={mode.description}
      submitLabel={making.busy ? 'Wird erstellt …' : mode.action}
      canSubmit={isReady}
      loss={items.length > 0 && { title: 'Gewählte Dateien verwerfen?', text: 'Die Liste ist danach wieder leer.' }}
      error={obstacles.length > 0 && obstacles.join(' ')}
      onSubmit={make}
      onClose={close}
      onDropFiles={(files) => making.busy || void add(() => itemsOfFiles(files))}
    >
      <fieldset disabled={making.busy} className="flex min-w-0 flex-col gap-4">
        <SegmentedControl label="Ergebnis" value={modeId} onChange={setModeId} options={MODES} />
        <div className="flex flex-wrap gap-2">
          <Button icon={<Plus aria-hidden />} onClick={addFiles}>
            Dateien hinzufügen
          </Button>
          <OpenDocuments onChoose={(record) => add(() => itemsOfDocument(record))} />
        </div>
        {items.length > 0 ? (
          <MergeList items={items} onChange={setItems} withRanges={merges} />
        ) : (
          <EmptyState framed icon={<Combine aria-hidden />} title={mode.empty} />
        )}
        <RunStatus run={adding} label="Dateien werden gelesen …" cancellable={false} />
        <RunStatus run={making} label="Wird erstellt …" cancellable={false} />
        {merges && items.length > 0 && items.every(({ pdf }) => pdf) && (
          <div className="flex flex-wrap items-center justify-between gap-2">
            <p className="flex-1 basis-64 text-caption text-muted">
              {`Zusammen ${pluralCount(totalPages(items), 'Seite', 'Seiten')}. Lesezeichen und Formularfelder der Dateien bleiben erhalten.`}
            </p>
            {items.length > 1 && (
              <Button size="sm" onClick={() => setItems(sortedByName(items))}>
                Nach Name sortieren
              </Button>
            )}
          </div>
        )}
        {merges && lostLocks(items) && <Note tone="warn">{lostLocks(items)}</Note>}
        {merges && (
          <Checkbox
            checked={bookmarkPerFile}
            onChange={setBookmarkPerFile}
            hint="Im Ergebnis führt je ein Lesezeichen zum Anfang jeder Datei."
          >
            Für jede Datei ein Lesezeichen
          </Checkbox>
        )}
      </fieldset>
    </FormDialog>
  );
}
