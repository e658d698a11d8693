/** Writes ZIP archives whose entries can't overwrite each other or leave the folder they are unpacked into. */

import { strToU8, type Zippable, zipSync } from 'fflate';
import { safeFileName, uniqueNamer } from './file-names.ts';

export interface ZipEntry {
  /** May name folders, and may come from other people's files. */
  name: string;
  /** A text is written as UTF-8. */
  bytes: Uint8Array | string;
}

export const ZIP_TYPE = 'application/zip';

/** Packing these again costs time and gains next to nothing. */
const PACKED_ALREADY = /\.(pdf|png|jpe?g|tiff?|webp|zip|docx|xlsx|pptx)$/i;

/** "../../Akten\\x.pdf" gives "Akten/x.pdf". */
export function safeEntryName(name: string): string {
  const steps = name.split(/[\\/]/).map(safeFileName);
  const path = steps.filter((step) => !/^[. ]*$/.test(step)).join('/') || 'Datei';
  // The library keeps entries in a plain object.
  return path === '__proto__' ? '_proto_' : path;
}

/** Without `level`, texts are compressed and PDFs, pictures and archives are stored. */
export function writeZip(entries: Iterable<ZipEntry>, { level }: { level?: 0 | 1 | 6 | 9 } = {}): Uint8Array {
  const unique = uniqueNamer();
  const files: Zippable = {};
  for (const { name, bytes } of entries) {
    const data = typeof bytes === 'string' ? strToU8(bytes) : bytes;
    files[unique(safeEntryName(name))] = [data, { level: level ?? (PACKED_ALREADY.test(name) ? 0 : 6) }];
  }
  return zipSync(files);
}
