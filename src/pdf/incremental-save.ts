/**
 * Appends changes to a file and leaves every byte of it as it was, so that signatures stay valid. In an encrypted file
 * what is appended is encrypted like the rest.
 */

import {
  PDFArray,
  type PDFContext,
  PDFDict,
  type PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
  type PDFRef,
  PDFStream,
} from '@cantoo/pdf-lib';
import { appendBytes } from '../formats/append-bytes.ts';
import { concatBytes, encodeLatin1 } from '../formats/bytes.ts';
import { loadPdf } from './document.ts';
import { aes256Pieces, type EncryptPieces, encryptObjects } from './encryption/encrypt-objects.ts';
import { drawChangedFields } from './field-appearances.ts';
import { findLastSection, type LastSection } from './last-section.ts';
import { noteChanges } from './library/change-notes.ts';
import { type Encryption, encryptionOf } from './library/decryption-repairs.ts';
import { partedPages } from './library/page-tree-repair.ts';
import { securityWithKey } from './library/private-members.ts';
import { withoutUnfinishedChange } from './library/unfinished-change.ts';
import { PdfError } from './pdf-error.ts';
import { findReachableRefs } from './prune.ts';

const NOT_POSSIBLE = 'An dieses Dokument lassen sich keine Änderungen anhängen.';

function holdsChange(object: PDFObject | undefined, changed: ReadonlySet<PDFObject>): boolean {
  if (!object) return false;
  if (changed.has(object)) return true;
  if (object instanceof PDFStream) return holdsChange(object.dict, changed);
  if (object instanceof PDFDict) return object.values().some((value) => holdsChange(value, changed));
  return object instanceof PDFArray && object.asArray().some((value) => holdsChange(value, changed));
}

const filterMethod = (encrypt: PDFDict, filter: 'StmF' | 'StrF') => {
  const filters = encrypt.lookupMaybe(PDFName.of('CF'), PDFDict);
  const name = encrypt.get(PDFName.of(filter));
  const chosen = name instanceof PDFName ? filters?.lookupMaybe(name, PDFDict) : undefined;
  return String(chosen?.get(PDFName.of('CFM')) ?? '/None');
};

/** The file's own encryption, or a refusal when texts and streams aren't encrypted alike. */
function encryptLike({ cipher, entry }: Encryption, context: PDFContext): EncryptPieces {
  const encrypt = context.lookup(entry, PDFDict);
  const version = encrypt.lookup(PDFName.of('V'), PDFNumber).asNumber();
  const method = version < 4 ? '/V2' : filterMethod(encrypt, 'StmF');
  if (version >= 4 && method !== filterMethod(encrypt, 'StrF')) throw new PdfError('append', NOT_POSSIBLE);
  if (method === '/AESV3') return aes256Pieces(cipher.encryptionKey);
  if (method !== '/AESV2' && method !== '/V2') throw new PdfError('append', NOT_POSSIBLE);
  const security = securityWithKey(cipher.encryptionKey, method === '/AESV2' ? 4 : 2);
  return (pieces) =>
    pieces.map(({ ref, bytes }) => security.getEncryptFn(ref.objectNumber, ref.generationNumber)(bytes));
}

function objectBytes(ref: PDFRef, object: PDFObject): Uint8Array {
  const body = new Uint8Array(object.sizeInBytes());
  object.copyBytesInto(body, 0);
  return concatBytes(
    encodeLatin1(`${ref.objectNumber} ${ref.generationNumber} obj\n`),
    body,
    encodeLatin1('\nendobj\n'),
  );
}

interface Entry {
  ref: PDFRef;
  offset: number;
}

/** Neighbouring object numbers share a section. */
function sectionsOf(entries: readonly Entry[]): Entry[][] {
  const sections: Entry[][] = [];
  for (const entry of entries) {
    const last = sections.at(-1);
    if (last && last.at(-1)!.ref.objectNumber + 1 === entry.ref.objectNumber) last.push(entry);
    else sections.push([entry]);
  }
  return sections;
}

function listAsTable(entries: readonly Entry[], trailer: PDFDict): Uint8Array {
  const lines = sectionsOf(entries).map((section) => {
    const rows = section.map(({ ref, offset }) => {
      return `${String(offset).padStart(10, '0')} ${String(ref.generationNumber).padStart(5, '0')} n \n`;
    });
    return `${section[0].ref.objectNumber} ${section.length}\n${rows.join('')}`;
  });
  return encodeLatin1(`xref\n${lines.join('')}trailer\n${trailer}\n`);
}

function listAsStream(entries: readonly Entry[], trailer: PDFDict, own: PDFRef): Uint8Array {
  const rows = new Uint8Array(entries.length * 8);
  const view = new DataView(rows.buffer);
  for (const [index, { ref, offset }] of entries.entries()) {
    view.setUint8(index * 8, 1);
    view.setUint8(index * 8 + 1, Math.floor(offset / 2 ** 32));
    view.setUint32(index * 8 + 2, offset % 2 ** 32);
    view.setUint16(index * 8 + 6, ref.generationNumber);
  }
  const { context } = trailer;
  trailer.set(PDFName.Type, PDFName.of('XRef'));
  trailer.set(PDFName.of('W'), context.obj([1, 5, 2]));
  const index = sectionsOf(entries).flatMap((section) => [section[0].ref.objectNumber, section.length]);
  trailer.set(PDFName.of('Index'), context.obj(index));
  return objectBytes(own, PDFRawStream.of(trailer, rows));
}

function trailerOf(context: PDFContext, previous: LastSection): PDFDict {
  const { Root, Info, ID } = context.trailerInfo;
  const id = context.lookup(ID);
  const newId = PDFHexString.fromBytes(crypto.getRandomValues(new Uint8Array(16)));
  return context.obj({
    Size: context.largestObjectNumber + 1,
    Root,
    Info,
    ID: [id instanceof PDFArray && id.size() > 0 ? id.get(0) : newId, newId],
    Encrypt: encryptionOf(context)?.entry,
    Prev: previous.offset,
  });
}

/**
 * Makes the change and appends only the objects it touched. Refuses, with a sentence to read, where a file's structure
 * or encryption doesn't allow it; such a document can only be written anew.
 */
export async function appendToPdf(
  file: Uint8Array,
  change: (doc: PDFDocument) => unknown,
  password?: string,
): Promise<Uint8Array> {
  const bytes = withoutUnfinishedChange(file);
  const previous = findLastSection(bytes);
  // Readers find the objects of such a file by searching; a list that leads into nowhere would confuse them.
  if (!previous) throw new PdfError('append', NOT_POSSIBLE);
  const doc = await loadPdf(bytes, password);
  const { context } = doc;
  if (partedPages.has(context)) throw new PdfError('append', NOT_POSSIBLE);
  const encryption = encryptionOf(context);
  const encrypt = encryption && encryptLike(encryption, context);
  const size = context.trailerInfo.Size?.asNumber() ?? 0;
  context.largestObjectNumber = Math.max(context.largestObjectNumber, size - 1);

  const before = new Map(context.enumerateIndirectObjects());
  const changed = noteChanges(context);
  await change(doc);
  await drawChangedFields(doc, { onlyChanged: true });
  await doc.flush();

  const reached = await findReachableRefs(doc);
  const refs = context
    .enumerateIndirectObjects()
    .filter(([ref, object]) => reached.has(ref) && (before.get(ref) !== object || holdsChange(object, changed)))
    .map(([ref]) => ref);
  if (refs.length === 0) return file;
  if (encrypt) await encryptObjects(context, encrypt, refs);

  const parts = [encodeLatin1('\n')];
  let offset = bytes.length - previous.base + 1;
  const entries: Entry[] = [];
  const append = (part: Uint8Array<ArrayBuffer>) => {
    parts.push(part);
    offset += part.length;
  };
  for (const ref of refs) {
    entries.push({ ref, offset });
    append(objectBytes(ref, context.lookup(ref)!) as Uint8Array<ArrayBuffer>);
  }
  const start = offset;
  if (previous.isStream) {
    const own = context.nextRef();
    entries.push({ ref: own, offset });
    append(listAsStream(entries, trailerOf(context, previous), own) as Uint8Array<ArrayBuffer>);
  } else append(listAsTable(entries, trailerOf(context, previous)) as Uint8Array<ArrayBuffer>);
  append(encodeLatin1(`startxref\n${start}\n%%EOF\n`));
  return appendBytes(bytes, concatBytes(...parts));
}
