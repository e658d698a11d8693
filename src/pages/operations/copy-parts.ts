/** What belongs to a document as a whole comes along when its pages go into another. */

import { type PDFDocument, PDFNull, type PDFObject, type PDFPage } from '@cantoo/pdf-lib';
import { longText } from '../../forms/fields/field-value.ts';
import { copyEmbeddedFiles, type EmbeddedFile, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { type PartsThat, partsThat } from '../../pdf/carried-parts.ts';
import { objectCopier } from '../../pdf/copying/object-copier.ts';
import { copyInvoiceEntries } from '../../pdf/metadata/invoice-entries.ts';
import { flattenNameTree } from '../../pdf/object-readers.ts';
import { dictAt, dictOf, dictsAt, ensureDict, entryAt, hasName, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { readProtectionLevel, writeProtectionLevel } from '../../protection/sharing/protection-level.ts';
import { stricterLevel } from '../../protection/sharing/sharing-policy.ts';
import { countOwnPages, fileOrigins, forgetOrigin, markOrigin } from './file-origins.ts';
import { endInvoices, isEInvoice } from './several-invoices.ts';

/** Actions may lead to pages, and through them to the whole file. */
const PLACES = ['Page', 'Pages', 'Catalog', 'StructElem'];

const partCopier = (source: PDFDocument, target: PDFDocument) =>
  objectCopier(source, target, {
    standIn: (_, object) => (PLACES.some((type) => hasName(dictOf(object), 'Type', type)) ? PDFNull : undefined),
  });

/** As text, to know a script or a profile again. */
function contentOf(doc: PDFDocument, value: PDFObject | undefined): string {
  const stream = tryDecodeStream(doc, value);
  return stream ? new TextDecoder('latin1').decode(stream) : `${value}`;
}

const scriptText = (doc: PDFDocument, action: PDFObject) =>
  contentOf(doc, entryAt(dictOf(doc.context.lookup(action)), 'JS'));

const FUNCTION = /\bfunction\s+([\w$]+)/g;
const NAMES_FIELD = /\bgetField\s*\(\s*["']/;

/** By the names of the functions that fields share: the script that defines each. */
function sharedFunctions(doc: PDFDocument): Map<string, string> {
  const actions = flattenNameTree(doc, 'JavaScript').map(({ value }) => dictOf(doc.context.lookup(value)));
  const scripts = actions.map((action) => longText(doc, entryAt(action, 'JS')) ?? '');
  return new Map(scripts.flatMap((script) => Array.from(script.matchAll(FUNCTION), ([, name]) => [name, script])));
}

/**
 * The functions that both documents bring and that serve only one of them once they are together: the last of a name wins,
 * and a field that it names is one of the first form.
 */
export function clashingFunctions(target: PDFDocument, source: PDFDocument): string[] {
  const present = sharedFunctions(target);
  return [...sharedFunctions(source)].flatMap(([name, script]) => {
    const own = present.get(name);
    return own !== undefined && (own !== script || NAMES_FIELD.test(script)) ? name : [];
  });
}

/** The scripts that fields share. Those that run on saving or printing mean the file that they came with. */
function copyScripts(source: PDFDocument, target: PDFDocument, { isEmpty }: Target): void {
  const { copy } = partCopier(source, target);
  const present = flattenNameTree(target, 'JavaScript');
  const names = new Set(present.map(({ key }) => key.decodeText()));
  const texts = new Set(present.map(({ value }) => scriptText(target, value)));
  const added = flattenNameTree(source, 'JavaScript').flatMap(({ key, value }) => {
    if (texts.has(scriptText(source, value))) return [];
    let name = key.decodeText();
    for (let number = 2; names.has(name); number++) name = `${key.decodeText()} (${number})`;
    names.add(name);
    return { key: pdfText(name), value: copy(value) };
  });
  if (added.length > 0) {
    // They run in the order of the list.
    const Names = [...present, ...added].flatMap(({ key, value }) => [key, value]);
    ensureDict(target.catalog, 'Names').set(pdfName('JavaScript'), target.context.obj({ Names }));
  }
  const events = dictAt(source.catalog, 'AA');
  if (events && isEmpty) target.catalog.set(pdfName('AA'), copy(events));
}

/** It says what the colours of all pages mean, so only files with the same one can have it together. */
function copyOutputIntents(source: PDFDocument, target: PDFDocument, { isNew, isEmpty }: Target): void {
  const profiles = (doc: PDFDocument) =>
    dictsAt(doc.catalog, 'OutputIntents')
      .map((intent) => `${entryAt(intent, 'S')} ${contentOf(doc, entryAt(intent, 'DestOutputProfile'))}`)
      .join();
  const key = pdfName('OutputIntents');
  const own = source.catalog.get(key);
  if (isEmpty && own) target.catalog.set(key, partCopier(source, target).copy(own));
  else if (isNew && profiles(source) !== profiles(target)) target.catalog.delete(key);
}

interface Target {
  /** It is being made of other documents' pages. */
  isNew: boolean;
  /** It has none yet. */
  isEmpty: boolean;
  /** All pages of the source come. */
  isWhole: boolean;
  /** Their indices in the source, and what has become of them. */
  pageIndices: readonly number[];
  copies: readonly PDFPage[];
  /** Those of the source that go with them. */
  files: readonly EmbeddedFile[];
}

/** Made of several documents, it is as confidential as the strictest. */
function copyLevel(source: PDFDocument, target: PDFDocument, { isNew, isEmpty }: Target): void {
  const level = readProtectionLevel(source);
  if (isEmpty || level || isNew)
    writeProtectionLevel(target, isEmpty ? level : stricterLevel(level, readProtectionLevel(target)));
}

/** An invoice without some of the pages that it came with is none any more. */
function copyFiles(source: PDFDocument, target: PDFDocument, { isNew, isWhole, files, pageIndices, copies }: Target) {
  const own = listEmbeddedFiles(target);
  for (const shared of copyEmbeddedFiles(source, target, files)) forgetOrigin(target, shared);
  const ownIds = new Set(own.map(({ id }) => id));
  const added = files.length > 0 ? listEmbeddedFiles(target).filter(({ id }) => !ownIds.has(id)) : [];
  if (added.length > 0) {
    const copied = new Set(copies.map(({ ref }) => ref));
    const others = isNew ? [] : target.getPages().filter(({ ref }) => !copied.has(ref));
    markOrigin(
      target,
      others.map((page, place) => [page, place]),
      own,
    );
    markOrigin(
      target,
      copies.map((page, index) => [page, pageIndices[index]]),
      added,
      countOwnPages(source),
    );
    const parted = fileOrigins(target, added, copies).filter(({ pages, isWhole: hasAll }) =>
      pages ? !hasAll : !isWhole,
    );
    endInvoices(
      target,
      parted.map(({ file }) => file),
    );
  }
  if (isNew && (isWhole || isEInvoice(target))) copyInvoiceEntries(source, target);
}

type Copy = (source: PDFDocument, target: PDFDocument, state: Target) => void;

export type CopiedPart = PartsThat<'copying', 'comes'>;

const COPIES: Record<CopiedPart, Copy> = {
  attachments: copyFiles,
  scripts: copyScripts,
  outputIntents: copyOutputIntents,
  protectionLevel: copyLevel,
};

export function copyParts(
  source: PDFDocument,
  target: PDFDocument,
  { without = [], ...state }: Target & { without?: readonly CopiedPart[] },
): void {
  const parts = new Set([source, target].flatMap((doc) => partsThat(doc, 'copying', 'comes')));
  for (const part of parts) if (!without.includes(part)) COPIES[part](source, target, state);
}
