/**
 * The files that a document carries in its catalog: listed, attached, removed. The library's own attach and detach
 * break on a bracket in the name, on trees with Kids and on two files of one name. Files in annotations are not here.
 */

import {
  PDFDict,
  type PDFDocument,
  PDFName,
  PDFNull,
  type PDFObject,
  PDFRef,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';
import { bytesEqual, decodeLatin1 } from '../../formats/bytes.ts';
import { uniqueNamer } from '../../formats/file-names.ts';
import { dropPdfAClaim, readPdfAPart, readXmpText } from '../catalog-metadata.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import { objectCopier } from '../copying/object-copier.ts';
import {
  flattenNameTree,
  type NameTreeEntry,
  resolveDict,
  resolveItems,
  resolveObject,
  resolveText,
} from '../object-readers.ts';
import { dictOf, ensureDict, hasName } from '../objects/dict-entries.ts';
import { walkDicts } from '../objects/walk-dicts.ts';
import { escapePdfString, pdfDate, pdfText } from '../pdf-strings.ts';
import { mimeTypeFor } from './mime-types.ts';

const EMBEDDED_FILES = PDFName.of('EmbeddedFiles');
const AF = PDFName.of('AF');

export interface EmbeddedFile {
  /** The rendering engine lists the file under it too (`scripts/engine-attachments.mjs`). */
  id: string;
  /** As stored, so possibly with folders in it; empty when the file has none. */
  name: string;
  description: string;
  /** The file specification as the tree holds it: a reference or a direct dictionary. */
  spec: PDFObject;
  /** Undefined when the specification only names a file elsewhere. */
  stream: PDFStream | undefined;
}

interface AttachOptions {
  description?: string;
  /** By default the one of the name's extension. */
  mimeType?: string;
  /** Creation and modification date; by default now. */
  date?: Date;
  relationship?: 'Supplement' | 'Unspecified' | 'Alternative' | 'Data' | 'Source';
}

function platformEntry(dict: PDFDict | undefined): PDFObject | undefined {
  return ['UF', 'F', 'Unix', 'Mac', 'DOS'].map((key) => dict?.get(PDFName.of(key))).find(Boolean);
}

/** Each under a key of its own, and with those that only the catalog's associated files name. */
function fileEntries(doc: PDFDocument): NameTreeEntry[] {
  const entries: NameTreeEntry[] = [];
  const taken = new Set<string>();
  const add = (key: NameTreeEntry['key'], value: PDFObject) => {
    const free = freeKey(key.decodeText(), taken);
    taken.add(free);
    entries.push({ key: free === key.decodeText() ? key : keyText(free), value });
  };
  const nameOf = (spec: PDFObject) => resolveText(doc, platformEntry(resolveDict(doc, spec))) ?? '';
  const listed = flattenNameTree(doc, 'EmbeddedFiles');
  for (const { key, value } of listed) add(key, value);
  const names = new Set(listed.map(({ value }) => nameOf(value)));
  for (const spec of associatedFiles(doc, doc.catalog)) {
    if (resolveDict(doc, spec)?.has(PDFName.of('EF')) && !names.has(nameOf(spec))) add(keyText(nameOf(spec)), spec);
  }
  return entries;
}

export function listEmbeddedFiles(doc: PDFDocument): EmbeddedFile[] {
  return fileEntries(doc).map(({ key, value }) => {
    const spec = resolveDict(doc, value);
    const stream = resolveObject(doc, platformEntry(resolveDict(doc, spec?.get(PDFName.of('EF')))));
    return {
      id: key.decodeText(),
      name: resolveText(doc, platformEntry(spec)) ?? '',
      description: resolveText(doc, spec?.get(PDFName.of('Desc'))) ?? '',
      spec: value,
      stream: stream instanceof PDFStream ? stream : undefined,
    };
  });
}

export function embeddedFileBytes(doc: PDFDocument, file: EmbeddedFile): Uint8Array | undefined {
  return decodeStreamBytes(doc, file.stream) ?? undefined;
}

/** One flat list, sorted by the bytes of the keys: readers search it by halving. */
function writeTree(doc: PDFDocument, entries: readonly NameTreeEntry[]): void {
  const names = ensureDict(doc.catalog, 'Names');
  if (entries.length === 0) {
    names.delete(EMBEDDED_FILES);
    return;
  }
  const pairs = entries
    .map((entry) => ({ ...entry, order: decodeLatin1(entry.key.asBytes()) }))
    .sort((a, b) => (a.order < b.order ? -1 : Number(a.order > b.order)))
    .flatMap(({ key, value }) => [key, value]);
  names.set(EMBEDDED_FILES, doc.context.register(doc.context.obj({ Names: pairs })));
}

/** Where a file's specification is written into the list itself, other entries could only name a copy of it. */
export function registerFileSpecs(doc: PDFDocument): void {
  const entries = fileEntries(doc);
  if (entries.every(({ value }) => value instanceof PDFRef)) return;
  const asRef = (value: PDFObject) => (value instanceof PDFRef ? value : doc.context.register(value));
  writeTree(
    doc,
    entries.map(({ key, value }) => ({ key, value: asRef(value) })),
  );
}

function associatedFiles(doc: PDFDocument, owner: PDFDict): PDFObject[] {
  const stored = owner.get(AF);
  // Some programs leave out the list around a single file.
  return stored && resolveObject(doc, stored) instanceof PDFDict ? [stored] : resolveItems(doc, stored);
}

function writeAssociatedFiles(owner: PDFDict, specs: PDFObject[]): void {
  if (specs.length > 0) owner.set(AF, owner.context.obj(specs));
  else owner.delete(AF);
}

/** For a page that goes into another document: attachments come with the document's list or not at all, never unseen. */
export function dropListedFiles(doc: PDFDocument, page: PDFDict): void {
  if (!page.has(AF)) return;
  const listed = new Set(listEmbeddedFiles(doc).map(({ spec }) => spec));
  writeAssociatedFiles(
    page,
    associatedFiles(doc, page).filter((spec) => !listed.has(spec)),
  );
}

/** For readers that know only the old file name entry. */
export function asciiFileEntry(name: string): PDFString {
  return PDFString.of(escapePdfString(name.replace(/[^\x20-\x7e]/gu, '_')));
}

function freeKey(name: string, taken: ReadonlySet<string>): string {
  let key = name;
  for (let number = 2; taken.has(key); number++) key = `${name} (${number})`;
  return key;
}

/** Programs that look for an invoice compare the key's bytes with the plain name. */
const keyText = (key: string): NameTreeEntry['key'] =>
  /^[\x20-\x7e]*$/.test(key) ? asciiFileEntry(key) : pdfText(key);

const newKey = (name: string, entries: readonly NameTreeEntry[]) =>
  keyText(freeKey(name, new Set(entries.map(({ key }) => key.decodeText()))));

/** PDF/A allows attachments of any kind only from its third part on. */
export const forbidsAttachments = (doc: PDFDocument) => /^[12]$/.test(readPdfAPart(readXmpText(doc)) ?? '');

/**
 * Gives the new file specification. A second file of the same name stays beside the first. A mark of PDF/A that
 * wouldn't be true any more goes.
 */
export function attachFile(doc: PDFDocument, name: string, bytes: Uint8Array, options: AttachOptions = {}): PDFRef {
  const { context } = doc;
  if (forbidsAttachments(doc)) dropPdfAClaim(doc);
  const { mimeType = mimeTypeFor(name), date = new Date(), relationship = 'Supplement' } = options;
  const description = options.description?.trim();
  const stream = context.register(
    context.flateStream(bytes, {
      Type: 'EmbeddedFile',
      Subtype: mimeType,
      Params: { Size: bytes.length, CreationDate: pdfDate(date), ModDate: pdfDate(date) },
    }),
  );
  const spec = context.register(
    context.obj({
      Type: 'Filespec',
      F: asciiFileEntry(name),
      UF: pdfText(name),
      EF: { F: stream, UF: stream },
      Desc: description ? pdfText(description) : undefined,
      AFRelationship: relationship,
    }),
  );
  enterFile(doc, name, spec);
  return spec;
}

function enterFile(doc: PDFDocument, name: string, spec: PDFRef): void {
  const entries = fileEntries(doc);
  writeTree(doc, [...entries, { key: newKey(name, entries), value: spec }]);
  writeAssociatedFiles(doc.catalog, [...associatedFiles(doc, doc.catalog), spec]);
}

function writeFileName(spec: PDFDict, name: string): void {
  for (const key of ['Unix', 'Mac', 'DOS']) spec.delete(PDFName.of(key));
  spec.set(PDFName.of('F'), asciiFileEntry(name));
  spec.set(PDFName.of('UF'), pdfText(name));
}

/** In the list too. */
export function renameFile(doc: PDFDocument, { id, spec }: Pick<EmbeddedFile, 'id' | 'spec'>, name: string): void {
  const entries = fileEntries(doc);
  const dict = resolveDict(doc, spec);
  if (dict) writeFileName(dict, name);
  const others = entries.filter(({ key, value }) => value !== spec || key.decodeText() !== id);
  writeTree(doc, [...others, { key: newKey(name, others), value: spec }]);
}

/**
 * Files of `source`, as they are stored there. One that `target` has already isn't taken twice; these are given back. Another
 * one of the same name gets a number: who saves all files or looks for one by its name would get only one of the two.
 */
export function copyEmbeddedFiles(
  source: PDFDocument,
  target: PDFDocument,
  files: readonly EmbeddedFile[],
): EmbeddedFile[] {
  const present = listEmbeddedFiles(target);
  const shared: EmbeddedFile[] = [];
  const uniqueName = uniqueNamer(present.map(({ name }) => name));
  const { copy } = objectCopier(source, target, {
    standIn: (_, object) => (hasName(dictOf(object), 'Type', 'Page') ? PDFNull : undefined),
  });
  for (const { id, name, spec, stream } of files) {
    const isSame = (other: EmbeddedFile) =>
      other.name === name && !!stream && !!other.stream && bytesEqual(other.stream.getContents(), stream.getContents());
    const same = present.find(isSame);
    if (same) {
      shared.push(same);
      continue;
    }
    const copied = copy(spec);
    const free = name && uniqueName(name);
    const dict = resolveDict(target, copied);
    if (dict && free !== name) writeFileName(dict, free);
    const key = free === name ? id || name : free;
    enterFile(target, key, copied instanceof PDFRef ? copied : target.context.register(copied));
  }
  return shared;
}

/** Removes the file listed under `id`; its bytes leave the document when that is saved. */
export function detachFile(doc: PDFDocument, id: string): void {
  const entries = fileEntries(doc);
  const index = entries.findIndex(({ key }) => key.decodeText() === id);
  if (index < 0) throw new Error('Die Anlage ist nicht mehr im Dokument.');
  const [removed] = entries.splice(index, 1);
  writeTree(doc, entries);

  const streamOf = (spec: PDFObject) => platformEntry(resolveDict(doc, resolveDict(doc, spec)?.get(PDFName.of('EF'))));
  const stream = streamOf(removed.value);
  if (stream && entries.some(({ value }) => streamOf(value) === stream)) return;
  const isRemoved = (spec: PDFObject) => spec === removed.value || (!!stream && streamOf(spec) === stream);
  // Pages, pictures and tags can name the file as theirs too, which would keep it in the document unseen.
  walkDicts(doc, (owner) => {
    const specs = owner.has(AF) ? associatedFiles(doc, owner) : [];
    const kept = specs.filter((spec) => !isRemoved(spec));
    if (kept.length < specs.length) writeAssociatedFiles(owner, kept);
  });
}
