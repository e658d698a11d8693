/** Prints a document with all that was typed so far. How it is printed, `print-record.ts` knows. */

import { runDocumentTask } from '../../documents/document-task.ts';
import { settleTyping } from './settle-drafts.ts';

export async function printDocument(id: string): Promise<void> {
  if (!(await settleTyping(id))) return;
  await runDocumentTask(id, 'Drucken', async (record, context) => {
    const { printRecord } = await import('./print-record.ts');
    return printRecord(record, context);
  });
}
