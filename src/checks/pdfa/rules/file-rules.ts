/** What PDF/A asks of the bytes around the objects, which readers otherwise take as they come. */

import { PDFArray, PDFDict, type PDFDocument, PDFHexString, PDFRawStream, PDFString } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../../formats/bytes.ts';
import { indirectObjects } from '../../../pdf/library/private-members.ts';
import { dictAt, entryAt, numberArray, numberAt } from '../../../pdf/objects/dict-entries.ts';
import { someDict } from '../../../pdf/objects/walk-dicts.ts';
import { parseSignedData } from '../../../validation/containers/signed-data.ts';

/** The first part lets nothing but one space stand between the two numbers. */
const TABLE = /^xref(\r\n|\r|\n)\d+ \d+(\s*\r|\s*\n)/;
const LATER_TABLE = /^xref(\r\n|\r|\n)\d+\s+\d+(\s*\r|\s*\n)/;

const HEADER = /^%PDF-1\.[0-7](\r\n|\r|\n)%[\x80-\xff]{4}/;
const FOURTH_HEADER = /^%PDF-2\.\d(\r\n|\r|\n)%[\x80-\xff]{4}/;
/** The first part is content with any version, and with words behind it. */
const FIRST_HEADER = /^%PDF-\d\.\d[^\r\n]*(\r\n|\r|\n)%[\x80-\xff]{4}/;

function textAt(bytes: Uint8Array, start: number, end: number): string {
  return decodeLatin1(bytes.subarray(Math.max(0, start), end));
}

export function hasArchiveHeader(bytes: Uint8Array, part: number): boolean {
  return (part === 1 ? FIRST_HEADER : part === 4 ? FOURTH_HEADER : HEADER).test(textAt(bytes, 0, 128));
}

/**
 * A stream lies between its two words, each on a line of its own. The fourth part only wants its length to be right,
 * which a last byte that could be the line's end makes doubtful. `doc` was read from these very `bytes`.
 */
function hasLooseStream(bytes: Uint8Array, doc: PDFDocument, part: number): boolean {
  const opening = part === 4 ? /stream(\r\n|\n|\r)$/ : /stream(\r\n|\n)$/;
  return [...indirectObjects(doc).values()].some((object) => {
    // Those in object streams, and decrypted ones, aren't in the file as they are here.
    if (!(object instanceof PDFRawStream) || object.contents.buffer !== bytes.buffer) return false;
    const start = object.contents.byteOffset - bytes.byteOffset;
    const end = start + (numberAt(object.dict, 'Length') ?? object.contents.length);
    const closesWell =
      /^(\r\n|\r|\n)endstream/.test(textAt(bytes, end, end + 11)) ||
      (part === 4 && /^[^\r\n]endstream/.test(textAt(bytes, end - 1, end + 9)));
    return !(closesWell && opening.test(textAt(bytes, start - 8, start)));
  });
}

interface TableOfObjects {
  /** Where objects start. */
  objects: number[];
  /** Where the file's tables start. */
  tables: number[];
  /** The entries behind the newest table. */
  trailer: string;
  /** As they stand behind the tables, where these name one. */
  ids: string[];
}

const TRAILER_LENGTH = 4000;

/** The tables from the newest to the oldest; those in packed form hold no places that could be read here. */
function readTables(bytes: Uint8Array, newest: number): TableOfObjects {
  const read: TableOfObjects = { objects: [], tables: [], trailer: '', ids: [] };
  for (let at = newest; !read.tables.includes(at) && textAt(bytes, at, at + 4) === 'xref'; ) {
    read.tables.push(at);
    let next = at + 4;
    for (;;) {
      const head = /^\s*\d+\s+(\d+)\s*?(\r\n|\r|\n)\s*/.exec(textAt(bytes, next, next + 60));
      if (!head) break;
      next += head[0].length;
      for (let entry = 0; entry < Number(head[1]) && next < bytes.length; entry++, next += 20) {
        const text = textAt(bytes, next, next + 18);
        if (text[17] === 'n') read.objects.push(Number(text.slice(0, 10)));
      }
    }
    const [trailer] = textAt(bytes, next, next + TRAILER_LENGTH).split('startxref');
    read.trailer ||= trailer;
    read.ids.push(...(/\/ID\s*\[[^\]]*\]/.exec(trailer) ?? []));
    at = Number(/\/Prev\s+(\d+)/.exec(trailer)?.[1] ?? Number.NaN);
  }
  return read;
}

const OBJECT_START = /^\d+\s\d+\sobj(\r|\n)/;

/** Each object begins and ends with a word on a line of its own. */
function hasLooseObject(bytes: Uint8Array, { objects, tables }: TableOfObjects): boolean {
  const starts = [...objects, ...tables].sort((a, b) => a - b);
  const places = new Set(objects);
  return starts.some((start, index) => {
    if (!places.has(start)) return false;
    const head = textAt(bytes, start, start + 30);
    // Where no object stands, readers look for it, and nothing can be said about its lines.
    if (!/^\d+\s+\d+\s+obj/.test(head)) return false;
    const end = starts[index + 1] ?? bytes.length;
    const tail = textAt(bytes, Math.max(start, end - 60), end);
    const last = tail.lastIndexOf('endobj');
    return !OBJECT_START.test(head) || (last > 0 && !/[\r\n]endobj[\r\n]/.test(tail.slice(last - 1, last + 7)));
  });
}

/** Only the newest list of entries counts, though readers look into the older ones too. */
const lacksId = ({ trailer }: TableOfObjects) => trailer.includes('trailer') && !/\/ID\b/.test(trailer);

/** A file that is ordered for the web has two lists of entries from the start, which name the same file. */
function hasTwoIds(bytes: Uint8Array, { ids }: TableOfObjects): boolean {
  const [head] = textAt(bytes, 0, 1024).split('endobj');
  const isOrdered = /\/Linearized\b/.test(head) && Number(/\/L\s+(\d+)/.exec(head)?.[1]) === bytes.length;
  return isOrdered && new Set(ids.map((id) => id.replace(/\s/g, ''))).size > 1;
}

/** Programs that keep notes of their own in a file need its date of change there. */
function hasInfoBesideXmp({ context, catalog }: PDFDocument): boolean {
  const info = context.lookup(context.trailerInfo.Info);
  const isDate = info instanceof PDFDict && info.keys().length === 1 && entryAt(info, 'ModDate') !== undefined;
  return context.trailerInfo.Info !== undefined && !(isDate && entryAt(catalog, 'PieceInfo'));
}

function hasEmptyId({ context }: PDFDocument): boolean {
  const id = context.lookup(context.trailerInfo.ID);
  const first = id instanceof PDFArray && id.size() > 0 ? id.lookup(0) : undefined;
  return (
    id !== undefined && !((first instanceof PDFString || first instanceof PDFHexString) && first.asBytes().length > 0)
  );
}

/** A signature covers the file as it was then, to its very end. */
function hasPartialSignature(bytes: Uint8Array, doc: PDFDocument): boolean {
  // A field that the form doesn't have signs nothing.
  if (!dictAt(doc.catalog, 'AcroForm')) return false;
  return someDict(doc, (field) => {
    const range = numberArray(entryAt(dictAt(field, 'V'), 'ByteRange'), 4);
    if (!range) return false;
    const end = range[2] + range[3];
    return range[0] !== 0 || end > bytes.length || !/%%EOF\s*$/.test(textAt(bytes, end - 10, end));
  });
}

/** One signer, whose certificate comes with the signature: else nobody could check it in years to come. */
function isWholeSignature(container: Uint8Array): boolean {
  try {
    const { certificates, cosigners } = parseSignedData(container);
    return certificates.length > 0 && cosigners.length === 0;
  } catch {
    return false;
  }
}

function hasPoorSignature(doc: PDFDocument): boolean {
  if (!dictAt(doc.catalog, 'AcroForm')) return false;
  return someDict(doc, (field) => {
    const signature = dictAt(field, 'V');
    const container = entryAt(signature, 'Contents');
    return (
      entryAt(signature, 'ByteRange') !== undefined &&
      !(container instanceof PDFHexString && isWholeSignature(container.asBytes()))
    );
  });
}

/** Gives what is wrong. */
export function fileFaults(bytes: Uint8Array, doc: PDFDocument, part: number): string[] {
  const ending = textAt(bytes, bytes.length - 1024, bytes.length);
  const listAt = Number(/startxref\s+(\d+)\s+%%EOF\s*$/.exec(ending)?.[1] ?? Number.NaN);
  const list = Number.isNaN(listAt) ? '' : textAt(bytes, listAt, listAt + 40);
  const isTable = list.startsWith('xref');
  const tables = readTables(bytes, listAt);
  const faults = [
    !/%%EOF(\r\n|\r|\n)?$/.test(ending) && 'Daten hinter dem Ende',
    isTable && !(part === 1 ? TABLE : LATER_TABLE).test(list) && 'Verzeichnis der Objekte',
    part === 1 && list !== '' && !isTable && 'gepacktes Verzeichnis der Objekte',
    hasLooseStream(bytes, doc, part) && 'Datenströme ohne klare Grenzen',
    hasLooseObject(bytes, tables) && 'Objekte ohne klare Grenzen',
    part === 4 && hasInfoBesideXmp(doc) && 'Eigenschaften außerhalb von XMP',
    part === 1 && hasTwoIds(bytes, tables) && 'zwei verschiedene Dateikennungen',
    [2, 3].includes(part) && hasPartialSignature(bytes, doc) && 'Signatur über einen Teil der Datei',
    [2, 3].includes(part) && hasPoorSignature(doc) && 'Signatur ohne lesbares Zertifikat',
    doc.context.trailerInfo.ID !== undefined &&
      (lacksId(tables) || (part > 1 && hasEmptyId(doc))) &&
      'leere Dateikennung',
  ];
  return faults.filter((fault) => fault !== false);
}
