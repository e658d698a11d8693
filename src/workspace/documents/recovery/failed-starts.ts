/**
 * Notices when the program ended each time while it reopened the same document, as it does when that document crashes
 * the window. It would otherwise crash at every start.
 */

import { readStoredJson, writeStoredJson } from '../../../formats/stored-json.ts';

const KEY = 'parvela.reopening';
const MOST_FAILED_STARTS = 2;

/** The document that is being reopened, and the starts in a row that got no further than it. */
interface Reopening {
  id: string;
  starts: number;
}

const readFailed = () => (readStoredJson(KEY) ?? []) as Reopening[];

function writeFailed(failed: Reopening[]): void {
  writeStoredJson(KEY, failed.length > 0 ? failed : undefined);
}

/** Counts a start against the document until `outlived` is called. False when it has ended too many already. */
export function beginReopening(id: string): boolean {
  const failed = readFailed();
  const { starts } = failed.find((one) => one.id === id) ?? { starts: 0 };
  if (starts >= MOST_FAILED_STARTS) return false;
  writeFailed([...failed.filter((one) => one.id !== id), { id, starts: starts + 1 }]);
  return true;
}

export function outlived(id: string): void {
  writeFailed(readFailed().filter((one) => one.id !== id));
}
