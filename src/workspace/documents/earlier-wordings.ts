/** A signed file keeps its earlier versions, and in them the comments and form entries that were deleted or changed since. */

import { bytesEqual } from '../../formats/bytes.ts';
import { notify } from '../../ui/notify.ts';
import { getDocument } from './document-store.ts';
import { hasByteRange } from './file-marks.ts';

/** Where a version ends it says at which byte its list of objects begins, which no other version shares. */
const END = 64;

const isAppended = (before: Uint8Array, after: Uint8Array) =>
  after.length > before.length &&
  bytesEqual(before.subarray(-END), after.subarray(Math.max(0, before.length - END), before.length));

/** By document: one notice covers all that is deleted after it. */
const told = new Set<string>();

export function tellOfEarlierWordings(documentId: string): void {
  if (told.has(documentId)) return;
  told.add(documentId);
  notify.lasting(
    'Was du an Kommentaren oder Formulareingaben löschst oder änderst, bleibt in der signierten Datei lesbar: Sie behält ihre früheren Fassungen. „Weitergeben …“ macht eine Kopie ohne diese.',
  );
}

export async function tellingOfEarlierWordings<T>(documentId: string, change: () => Promise<T>): Promise<T> {
  const before = getDocument(documentId)?.bytes;
  const done = await change();
  const after = getDocument(documentId)?.bytes;
  if (done && before && after && hasByteRange(after) && isAppended(before, after)) tellOfEarlierWordings(documentId);
  return done;
}
