/** The dialog's files, and the run over them. A result stays with its file's entry: names may come twice. */

import { useEffect, useRef, useState } from 'react';
import { bytesEqual } from '../../formats/bytes.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { closeAfterAsking } from '../../ui/close-after-asking.ts';
import { notify } from '../../ui/notify.ts';
import { useRun } from '../../ui/use-run.ts';
import { createBatchContext } from '../batch-context.ts';
import { type BatchFile, type BatchProgress, type BatchResult, runAction } from '../run-action.ts';
import type { StepConfig } from '../step-config.ts';
import type { FileSource } from './file-commands.ts';

export interface FileEntry {
  key: number;
  file: BatchFile;
  /** Of the last run, if that came as far. */
  result?: BatchResult;
}

/** What is lost with results that were neither downloaded nor opened. */
export const RESULT_LOSS = { title: 'Ergebnisse verwerfen?', text: 'Sie sind noch nicht heruntergeladen.' };

let lastKey = 0;

const withoutResults = (entries: readonly FileEntry[]) => entries.map(({ key, file }) => ({ key, file }));

/** Invoices of two months may have one name and one length. No conversion gives the same bytes twice. */
const isSameFile = (a: BatchFile, b: BatchFile) =>
  a.name === b.name && bytesEqual(a.source ?? a.bytes, b.source ?? b.bytes);

export function useBatchFiles() {
  const [entries, setEntries] = useState<FileEntry[]>([]);
  const [progress, setProgress] = useState<BatchProgress>();
  /** There are results that were neither downloaded nor opened. */
  const [isUncollected, setUncollected] = useState(false);
  const adding = useRun();
  const running = useRef(new AbortController());
  const cancel = () => running.current.abort();
  // Another dialog may take this one's place in the middle of a run.
  useEffect(() => () => running.current.abort(), []);

  async function addNow(source: FileSource): Promise<void> {
    const added = (await adding.start(({ signal }) => source(signal)))?.map((file) => ({ key: ++lastKey, file }));
    if (!added) return;
    setUncollected(false);
    setEntries((listed) => [
      ...withoutResults(listed),
      ...added.filter((entry) => !listed.some(({ file }) => isSameFile(file, entry.file))),
    ]);
  }

  const add = (source: FileSource) => closeAfterAsking(isUncollected && RESULT_LOSS, () => void addNow(source));

  async function run(steps: readonly StepConfig[]): Promise<void> {
    const files = entries.map(({ file }) => file);
    running.current = new AbortController();
    const { signal } = running.current;
    setEntries(withoutResults);
    setProgress({ file: 0, files: files.length, step: 0, steps: steps.length, label: files[0].name });
    const context = createBatchContext(signal);
    try {
      const results = await runAction(files, steps, context, setProgress, () => signal.aborted);
      setEntries((listed) => listed.map((entry, index) => ({ ...entry, result: results[index] })));
      const done = results.filter((result) => 'bytes' in result).length;
      setUncollected(done > 0);
      const failed = results.flatMap((result) => ('error' in result ? [result.name] : []));
      const failures = failed.length > 0 ? ` Fehlgeschlagen: ${listWithMore(failed)}.` : '';
      notify[done === files.length ? 'ok' : 'info'](`${done} von ${files.length} Dateien bearbeitet.${failures}`);
    } finally {
      context.finish();
      setProgress(undefined);
    }
  }

  const remove = (key: number) => setEntries((listed) => listed.filter((entry) => entry.key !== key));
  const collect = () => setUncollected(false);
  return { entries, progress, adding, isUncollected, add, remove, run, cancel, collect };
}

export type BatchFiles = ReturnType<typeof useBatchFiles>;
