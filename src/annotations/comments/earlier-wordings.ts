/** A signed file keeps its earlier versions, and in them what a comment said that was deleted or reworded since. */

import { bytesEqual } from '../../formats/bytes.ts';
import { notify } from '../../ui/notify.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { hasByteRange } from '../../workspace/documents/file-marks.ts';

/** Where a version ends it says at which byte its list of objects begins, which no other version shares. */
const END = 64;

const isAppended = (before: Uint8Array, after: Uint8Array) =>
  after.length > before.length &&
  bytesEqual(before.subarray(-END), after.subarray(Math.max(0, before.length - END), before.length));

/** By document: one notice covers all that is deleted after it. */
const told = new Set<string>();

export async function tellingOfEarlierWordings<T>(documentId: string, change: () => Promise<T>): Promise<T> {
  const before = getDocument(documentId)?.bytes;
  const done = await change();
  const after = getDocument(documentId)?.bytes;
  if (!done || !before || !after || told.has(documentId)) return done;
  if (!hasByteRange(after) || !isAppended(before, after)) return done;
  told.add(documentId);
  notify.lasting(
    'Was du an Kommentaren löschst oder änderst, bleibt in der signierten Datei lesbar: Sie behält ihre früheren Fassungen. „Weitergeben …“ macht eine Kopie ohne diese.',
  );
  return done;
}
