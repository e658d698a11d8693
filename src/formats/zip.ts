/** Writes ZIP archives whose entries can't overwrite each other or leave the folder they are unpacked into. */

import { AsyncDeflate, strToU8, Zip, ZipPassThrough, type Zippable, zipSync } from 'fflate';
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

/**
 * As made on Unix, a file that its owner may write and all may read. Of other archives, unpackers on Linux take the names
 * for those of old DOS programs and garble umlauts.
 */
const MADE_ON = { os: 3, attrs: 0o100644 << 16 };

function zippable(entries: Iterable<ZipEntry>, level?: Level) {
  const unique = uniqueNamer();
  const files: Zippable = {};
  for (const { name, bytes } of entries) {
    const data = typeof bytes === 'string' ? strToU8(bytes) : bytes;
    files[unique(safeEntryName(name))] = [data, { ...MADE_ON, level: level ?? (STORED.test(name) ? 0 : 6) }];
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
/** Handing bytes to the browser or a worker takes a millisecond or two however few they are. */
const PIECE_SIZE = 1 << 20;
/** Of the text that is encoded in one go. */
const TEXT_SLICE = 1 << 18;

/** A text of many pages comes in pieces: put together, it alone would hold the window. */
interface LargeZipEntry {
  name: string;
  bytes: Uint8Array | string | readonly string[];
}

/** Short texts are put together, so that there are few pieces. Bytes are copied, since the worker takes them away. */
function* piecesOf(content: Uint8Array | readonly string[]): Generator<Uint8Array> {
  if (content instanceof Uint8Array) {
    for (let at = 0; at < content.length; at += PIECE_SIZE) yield content.slice(at, at + PIECE_SIZE);
    return;
  }
  let waiting = '';
  for (const text of content) {
    waiting += text;
    if (waiting.length < TEXT_SLICE) continue;
    yield strToU8(waiting);
    waiting = '';
  }
  yield strToU8(waiting);
}

/** Bytes that may wait for the worker. */
const LONGEST_QUEUE = 1 << 23;

/** An entry that a worker compresses piece by piece. */
class StreamedEntry extends ZipPassThrough {
  override compression = 8;
  private readonly deflate = new AsyncDeflate({ level: 6 }, (error, data, isLast) => this.ondata(error, data, isLast));

  protected override process(chunk: Uint8Array, isLast: boolean): void {
    this.deflate.push(chunk, isLast);
  }

  async hasRoom(): Promise<void> {
    while (this.deflate.queuedSize > LONGEST_QUEUE) {
      await new Promise<void>((done) => {
        this.deflate.ondrain = () => done();
      });
    }
  }
}

/** The archive of one large entry. The bytes of a text never stand in memory as a whole. */
async function zipLarge(name: string, content: Uint8Array | readonly string[]): Promise<Uint8Array> {
  const pieces: Uint8Array[] = [];
  const entry = new StreamedEntry(name);
  const finished = new Promise<void>((resolve, reject) => {
    const archive = new Zip((error, data, isLast) => {
      if (error) return reject(error);
      pieces.push(data);
      if (isLast) resolve();
    });
    archive.add(entry);
    archive.end();
  });
  for (const piece of piecesOf(content)) {
    entry.push(piece);
    await Promise.race([entry.hasRoom(), finished]);
    if (isPauseDue()) await breathe();
  }
  entry.push(new Uint8Array(), true);
  await finished;
  return joinBytes(pieces);
}

/** For archives with large texts or many entries, whose compression would block the window. */
export async function writeLargeZip(entries: Iterable<LargeZipEntry>): Promise<Uint8Array> {
  const unique = uniqueNamer();
  const pieces: Uint8Array[] = [];
  const directory: Uint8Array[] = [];
  let size = 0;
  for (const { name, bytes } of entries) {
    const ownName = unique(safeEntryName(name));
    const content = bytes instanceof Uint8Array ? bytes : [bytes].flat();
    const length = content instanceof Uint8Array ? content.length : content.reduce((sum, text) => sum + text.length, 0);
    const isSmall = length < LARGE || STORED.test(name);
    const whole = () => (content instanceof Uint8Array ? content : content.join(''));
    const single = await (isSmall ? writeZip([{ name: ownName, bytes: whole() }]) : zipLarge(ownName, content));
    const { entry, record } = partArchive(single as Uint8Array<ArrayBuffer>, size);
    pieces.push(entry);
    directory.push(record);
    size += entry.length;
    if (isPauseDue()) await breathe();
  }
  const records = joinBytes(directory);
  return joinLarge([...pieces, records, endRecord(directory.length, records.length, size)]);
}

async function joinLarge(parts: readonly Uint8Array[]): Promise<Uint8Array> {
  const joined = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let offset = 0;
  for (const part of parts) {
    joined.set(part, offset);
    offset += part.length;
    if (isPauseDue()) await breathe();
  }
  return joined;
}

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
