/** How earlier states of a document are named: those of this session and the saved ones. */

import { stripExtension } from '../../../formats/file-names.ts';
import { formatByteSize, formatDateTime, formatMediumDate, formatTime } from '../../../ui/formats.ts';
import { type StoredBytes, storedSize } from '../../files/stored-bytes.ts';
import type { DocumentFile, UndoEntry } from '../document-store.ts';
import type { EarlierBytes } from '../earlier-bytes.ts';
import type { SavedVersion } from './version-store.ts';

export interface VersionEntry {
  /** Milliseconds since the epoch. */
  at: number;
  bytes: EarlierBytes | StoredBytes;
  /** See `UndoEntry`. */
  input?: UndoEntry['input'];
  title: string;
  detail: string;
  /** Completes "Die Fassung … öffnen". */
  what: string;
  /** What the state is called when it opens as a document of its own. */
  fileName: string;
  /** The undo entry that restoring leaves behind. */
  restoreLabel: string;
  /** Name and file that the document had then, when a later step made another document of it. */
  file?: DocumentFile;
}

/** Newest first. */
export function sessionVersions(documentName: string, undo: readonly UndoEntry[]): VersionEntry[] {
  let file: DocumentFile | undefined;
  return undo.toReversed().map(({ bytes, input, label, at, file: before }) => {
    // What is not yet redacted must not go by the name of what is.
    file = before ?? file;
    const time = formatTime(at);
    return {
      at,
      bytes,
      input,
      title: `Vor „${label}“`,
      detail: `${time}, ${formatByteSize(bytes.length)}`,
      what: `vor „${label}“`,
      fileName: `${stripExtension(file?.name ?? documentName)} (Fassung ${time}).pdf`,
      restoreLabel: `Fassung ${time} wiederhergestellt`,
      file,
    };
  });
}

/** Newest first. */
export function savedVersions(documentName: string, versions: readonly SavedVersion[]): VersionEntry[] {
  const minutes = versions.map(({ at }) => formatDateTime(at));
  return versions.toReversed().map(({ bytes, at }) => {
    const minute = formatDateTime(at);
    const isOnlyOne = minutes.indexOf(minute) === minutes.lastIndexOf(minute);
    const moment = isOnlyOne ? minute : `${formatMediumDate(at)}, ${formatTime(at)}`;
    return {
      at,
      bytes,
      title: `Gespeichert am ${moment}`,
      detail: formatByteSize(storedSize(bytes)),
      what: `vom ${moment}`,
      fileName: `${stripExtension(documentName)} (gespeichert ${moment.replace(/[:/]/g, '.')}).pdf`,
      restoreLabel: `Gespeicherte Fassung vom ${moment} wiederhergestellt`,
    };
  });
}
