/** A check that a person starts for the open document. Its result counts until the document changes. */

import { useState } from 'react';
import { type RunContext, useRun } from '../ui/use-run.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import { runDocumentTask } from '../workspace/documents/document-task.ts';

type Check<Result> = (record: OpenDocument, context: RunContext) => Promise<Result>;

/** Runs in the document's queue, which reports a failure. Giving up is no failure, and skips work that still waits. */
export function runCheckTask<Result>(
  id: string,
  label: string,
  signal: AbortSignal,
  check: (record: OpenDocument) => Promise<Result>,
) {
  return runDocumentTask(id, label, async (record) => {
    try {
      return signal.aborted ? undefined : await check(record);
    } catch (error) {
      if (signal.aborted) return undefined;
      throw error;
    }
  });
}

export function useDocumentCheck<Result>(doc: OpenDocument, label: string, check: Check<Result>) {
  const run = useRun();
  const [kept, keep] = useState<{ bytes: Uint8Array; result: Result }>();
  const start = () =>
    run.busy ||
    run.start((context) =>
      runCheckTask(doc.id, label, context.signal, async (record) =>
        keep({ bytes: record.bytes, result: await check(record, context) }),
      ),
    );
  return { run, start, result: kept?.bytes === doc.bytes ? kept.result : undefined };
}
