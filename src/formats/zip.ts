/** Writes ZIP archives whose entries can't overwrite each other or leave the folder they are unpacked into. */

import { type AsyncZippable, strToU8, type Zippable, zip, zipSync } from 'fflate';
import { safeFileName, uniqueNamer } from './file-names.ts';

export interface ZipEntry {
  /** May name folders, and may come from other people's files. */
  name: string;
  /** A text is written as UTF-8. */
  bytes: Uint8Array | string;
}

export const ZIP_TYPE = 'application/zip';

/** Packing these again costs time and gains next to nothing; OpenDocument wants its `mimetype` readable. */
const STORED = /\.(pdf|png|jpe?g|tiff?|webp|zip|docx|xlsx|pptx)$|^mimetype$/i;

/** "../../Akten\\x.pdf" gives "Akten/x.pdf". */
function safeEntryName(name: string): string {
  const steps = name.split(/[\\/]/).map(safeFileName);
  const path = steps.filter((step) => !/^[. ]*$/.test(step)).join('/') || 'Datei';
  // The library keeps entries in a plain object.
  return path === '__proto__' ? '_proto_' : path;
}

type Level = 0 | 1 | 6 | 9;

function zippable(entries: Iterable<ZipEntry>, level?: Level) {
  const unique = uniqueNamer();
  const files: Zippable & AsyncZippable = {};
  for (const { name, bytes } of entries) {
    const data = typeof bytes === 'string' ? strToU8(bytes) : bytes;
    files[unique(safeEntryName(name))] = [data, { level: level ?? (STORED.test(name) ? 0 : 6) }];
  }
  return files;
}

/** Without `level`, texts are compressed and PDFs, pictures and archives are stored. */
export function writeZip(entries: Iterable<ZipEntry>, { level }: { level?: Level } = {}): Uint8Array {
  return zipSync(zippable(entries, level));
}

/** For archives with large texts, whose compression would block the window: it runs in workers. */
export function writeLargeZip(entries: Iterable<ZipEntry>): Promise<Uint8Array> {
  return new Promise((resolve, reject) => {
    zip(zippable(entries), (error, bytes) => (error ? reject(error) : resolve(bytes)));
  });
}

const END_RECORD_SIZE = 22;
/** Handing bytes to the browser takes a millisecond or two however few they are, so small entries go together. */
const PIECE_SIZE = 1 << 20;

/** For many large entries: each goes to the browser's own storage as it comes, and is never held twice. */
export function createZipCollector(): { add(entry: ZipEntry): void; finish(): Blob } {
  const unique = uniqueNamer();
  const entries: Blob[] = [];
  const directory: Uint8Array<ArrayBuffer>[] = [];
  let waiting: Uint8Array<ArrayBuffer>[] = [];
  let handedOver = 0;
  let size = 0;
  return {
    add({ name, bytes }) {
      // An archive of one entry is that entry, its directory record and the end record, which says where each is.
      const single = writeZip([{ name: unique(safeEntryName(name)), bytes }]) as Uint8Array<ArrayBuffer>;
      const entrySize = new DataView(single.buffer).getUint32(single.length - 6, true);
      const record = single.slice(entrySize, -END_RECORD_SIZE);
      new DataView(record.buffer).setUint32(42, size, true);
      waiting.push(single.subarray(0, entrySize));
      directory.push(record);
      size += entrySize;
      if (size >= 2 ** 32 || directory.length >= 2 ** 16) throw new Error('Das ist zu viel für eine ZIP-Datei.');
      if (size - handedOver < PIECE_SIZE) return;
      entries.push(new Blob(waiting));
      waiting = [];
      handedOver = size;
    },
    finish() {
      const records = new Blob(directory);
      const end = new DataView(new ArrayBuffer(END_RECORD_SIZE));
      end.setUint32(0, 0x06054b50, true);
      for (const at of [8, 10]) end.setUint16(at, directory.length, true);
      end.setUint32(12, records.size, true);
      end.setUint32(16, size, true);
      return new Blob([...entries, ...waiting, records, end], { type: ZIP_TYPE });
    },
  };
}
