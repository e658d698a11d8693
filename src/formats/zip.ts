/** Writes ZIP archives whose entries can't overwrite each other or leave the folder they are unpacked into. */

import { type AsyncZippable, strToU8, type Zippable, zip, zipSync } from 'fflate';
import { breathe, isPauseDue } from '../pdf/pause.ts';
import { joinBytes } from './bytes.ts';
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

const END_RECORD_SIZE = 22;

/** An archive of one entry is that entry, its directory record and the end record, which says where each is. */
function partArchive(single: Uint8Array<ArrayBuffer>, offset: number) {
  const entrySize = new DataView(single.buffer).getUint32(single.length - 6, true);
  const record = single.slice(entrySize, -END_RECORD_SIZE);
  new DataView(record.buffer).setUint32(42, offset, true);
  return { entry: single.subarray(0, entrySize), record };
}

function endRecord(count: number, directorySize: number, offset: number): Uint8Array<ArrayBuffer> {
  if (offset >= 2 ** 32 || count >= 2 ** 16) throw new Error('Das ist zu viel für eine ZIP-Datei.');
  const end = new DataView(new ArrayBuffer(END_RECORD_SIZE));
  end.setUint32(0, 0x06054b50, true);
  for (const at of [8, 10]) end.setUint16(at, count, true);
  end.setUint32(12, directorySize, true);
  end.setUint32(16, offset, true);
  return new Uint8Array(end.buffer);
}

/** Longer entries are compressed in a worker; for others it takes longer to start one. */
const LARGE = 200_000;
/** Of the text that is encoded in one go. */
const TEXT_SLICE = 1 << 18;

/** A text of many pages comes in pieces: put together, it alone would hold the window. */
interface LargeZipEntry {
  name: string;
  bytes: Uint8Array | string | readonly string[];
}

async function encodeTexts(texts: readonly string[]): Promise<Uint8Array> {
  const parts: Uint8Array[] = [];
  let waiting = '';
  for (const [index, text] of texts.entries()) {
    waiting += text;
    if (waiting.length < TEXT_SLICE && index < texts.length - 1) continue;
    parts.push(strToU8(waiting));
    waiting = '';
    if (isPauseDue()) await breathe();
  }
  return joinBytes(parts);
}

/** For archives with large texts or many entries, whose compression would block the window. */
export async function writeLargeZip(entries: Iterable<LargeZipEntry>): Promise<Uint8Array> {
  const unique = uniqueNamer();
  const pieces: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let size = 0;
  for (const { name, bytes } of entries) {
    const isText = !(bytes instanceof Uint8Array);
    const data = isText ? await encodeTexts([bytes].flat()) : bytes;
    const files = zippable([{ name: unique(safeEntryName(name)), bytes: data }]);
    const single = await (data.length < LARGE || STORED.test(name)
      ? zipSync(files)
      : new Promise<Uint8Array>((resolve, reject) => {
          // The worker takes over the bytes of a text, which nobody else holds.
          zip(files, { consume: isText }, (error, archive) => (error ? reject(error) : resolve(archive)));
        }));
    const { entry, record } = partArchive(single as Uint8Array<ArrayBuffer>, size);
    pieces.push(entry);
    directory.push(record);
    size += entry.length;
    if (isPauseDue()) await breathe();
  }
  const records = joinBytes(directory);
  return joinBytes([...pieces, records, endRecord(directory.length, records.length, size)]);
}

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
      const single = writeZip([{ name: unique(safeEntryName(name)), bytes }]) as Uint8Array<ArrayBuffer>;
      const { entry, record } = partArchive(single, size);
      waiting.push(entry);
      directory.push(record);
      size += entry.length;
      if (size >= 2 ** 32 || directory.length >= 2 ** 16) throw new Error('Das ist zu viel für eine ZIP-Datei.');
      if (size - handedOver < PIECE_SIZE) return;
      entries.push(new Blob(waiting));
      waiting = [];
      handedOver = size;
    },
    finish() {
      const records = new Blob(directory);
      const end = endRecord(directory.length, records.size, size);
      return new Blob([...entries, ...waiting, records, end], { type: ZIP_TYPE });
    },
  };
}
