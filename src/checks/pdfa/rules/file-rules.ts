/** What PDF/A asks of the bytes around the objects, which readers otherwise take as they come. */

import { type PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { indirectObjects } from '../../../pdf/library/private-members.ts';
import { numberAt } from '../../../pdf/objects/dict-entries.ts';

const TABLE = /^xref(\r\n|\r|\n)\d+ \d+(\s*\r|\s*\n)/;

function textAt(bytes: Uint8Array, start: number, end: number): string {
  return decodeLatin1(bytes.subarray(Math.max(0, start), end));
}

/** A stream lies between its two words, each on a line of its own. `doc` was read from these very `bytes`. */
function hasLooseStream(bytes: Uint8Array, doc: PDFDocument): boolean {
  return [...indirectObjects(doc).values()].some((object) => {
    // Those in object streams, and decrypted ones, aren't in the file as they are here.
    if (!(object instanceof PDFRawStream) || object.contents.buffer !== bytes.buffer) return false;
    const start = object.contents.byteOffset - bytes.byteOffset;
    const end = start + (numberAt(object.dict, 'Length') ?? object.contents.length);
    const opensWell = /stream(\r\n|\n)$/.test(textAt(bytes, start - 8, start));
    return !(opensWell && /^(\r\n|\r|\n)endstream/.test(textAt(bytes, end, end + 11)));
  });
}

/** Gives what is wrong. */
export function fileFaults(bytes: Uint8Array, doc: PDFDocument, part: number): string[] {
  const ending = textAt(bytes, bytes.length - 1024, bytes.length);
  const listAt = Number(/startxref\s+(\d+)\s+%%EOF\s*$/.exec(ending)?.[1] ?? Number.NaN);
  const list = Number.isNaN(listAt) ? '' : textAt(bytes, listAt, listAt + 40);
  const isTable = list.startsWith('xref');
  const faults = [
    !/%%EOF(\r\n|\r|\n)?$/.test(ending) && 'Daten hinter dem Ende',
    isTable && !TABLE.test(list) && 'Verzeichnis der Objekte',
    part === 1 && list !== '' && !isTable && 'gepacktes Verzeichnis der Objekte',
    hasLooseStream(bytes, doc) && 'Datenströme ohne klare Grenzen',
  ];
  return faults.filter((fault) => fault !== false);
}
