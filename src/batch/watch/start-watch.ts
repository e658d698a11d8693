/** Starts the folder watch and tells the person what becomes of it. */

import { notify } from '../../ui/notify.ts';
import { createBatchContext } from '../batch-context.ts';
import type { BatchAction } from '../stored-actions.ts';
import { FolderWatcher } from './folder-watcher.ts';
import { folderAccess } from './watch-folder.ts';
import { watchStore } from './watch-store.ts';

const MAX_EVENTS = 20;

/** The browser asks before the page goes in the middle of a pile of scans. */
function guardWaitingFiles(event: BeforeUnloadEvent) {
  if (!watchStore.getState().watch?.hasWork) return;
  event.preventDefault();
  event.returnValue = '';
}

export async function startWatch(
  input: FileSystemDirectoryHandle,
  output: FileSystemDirectoryHandle,
  { name, steps }: BatchAction,
  existing: boolean,
): Promise<void> {
  if (await input.isSameEntry(output)) {
    notify.error('Eingang und Ausgang müssen verschiedene Ordner sein, sonst liefe jede Datei immer wieder durch.');
    return;
  }
  const watch = new FolderWatcher(folderAccess(input), folderAccess(output), steps, createBatchContext(), (event) => {
    const { watch: current, log } = watchStore.getState();
    // The last file of a stopped watch may end when the next watch has begun.
    if (!current || current === watch) watchStore.setState({ log: [event, ...log].slice(0, MAX_EVENTS) });
    if (event.error) notify.error(`${event.name}: ${event.error}`);
  });
  watchStore.getState().stop();
  watchStore.setState({ watch, preset: name, log: [] });
  window.addEventListener('beforeunload', guardWaitingFiles);
  try {
    await watch.start({ existing });
    if (watch.running) notify.ok(`„${input.name}“ wird überwacht. Neue PDFs landen bearbeitet in „${output.name}“.`);
  } catch {
    if (watchStore.getState().watch === watch) watchStore.getState().stop();
    notify.error(`Der Ordner „${input.name}“ ließ sich nicht lesen.`);
  }
}
