/** A check that a person starts for the open document. Its result counts until the document changes. */

import { useState } from 'react';
import { type RunContext, useRun } from '../ui/use-run.ts';
import type { OpenDocument } from '../workspace/documents/document-store.ts';
import { runReadingTask } from '../workspace/documents/document-task.ts';

type Check<Result> = (record: OpenDocument, context: RunContext) => Promise<Result>;

/**
 * The result is kept with the bytes that the check was given. If the document changes while the
 * check runs, its result is stored but not shown.
 */
export function useDocumentCheck<Result>(doc: OpenDocument, label: string, check: Check<Result>) {
  const run = useRun();
  const [kept, keep] = useState<{ bytes: Uint8Array; result: Result }>();
  const start = () =>
    run.busy ||
    run.start((context) =>
      runReadingTask(
        doc.id,
        label,
        async (record) => keep({ bytes: record.bytes, result: await check(record, context) }),
        context.signal,
      ),
    );
  // Compares the arrays by identity, not by content, so a document with a new array of bytes has
  // no result.
  return { run, start, result: kept?.bytes === doc.bytes ? kept.result : undefined };
}
