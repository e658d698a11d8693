/**
 * Words of the pages turn up again beside them: a heading as a bookmark, a name in a comment. Labels that only describe
 * something lose the redacted words; what somebody wrote or attached stays, and is reported.
 */

import { type PDFDict, type PDFDocument, PDFHexString, type PDFObject, PDFStream, PDFString } from '@cantoo/pdf-lib';
import { readXmpText } from '../../pdf/catalog-metadata.ts';
import { flattenNameTree, resolveDict, resolveText } from '../../pdf/object-readers.ts';
import { deleteEntries, dictAt, entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { destinationResolver } from '../../pdf/outline/destinations.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { changeDescriptions } from './content-descriptions.ts';
import type { LostWords } from './lost-words.ts';

/** Of bookmarks and threads, layers, page labels, fields and pictures. */
const LABELS = ['Title', 'Name', 'P', 'TU', 'Alt', 'ActualText'];

/** By key, as the notice names them. */
const PLACES: Record<string, string> = {
  Contents: 'Kommentaren',
  RC: 'Kommentaren',
  Subj: 'Kommentaren',
  V: 'Formularfeldern',
  DV: 'Formularfeldern',
  RV: 'Formularfeldern',
  Opt: 'Formularfeldern',
  URI: 'Links',
  F: 'Links',
  UF: 'Links',
  Base: 'Links',
  JS: 'Skripten',
  Info: 'Druckprofilen',
  OutputCondition: 'Druckprofilen',
};

interface Entry {
  dict: PDFDict;
  key: string;
  text: string;
  /** Undefined for a label. */
  place?: string;
}

function textOf(doc: PDFDocument, key: string, value: PDFObject | undefined): string {
  if (value instanceof PDFString || value instanceof PDFHexString) return value.decodeText();
  if (value instanceof PDFStream && ['JS', 'RC', 'RV', 'V'].includes(key)) {
    return new TextDecoder().decode(tryDecodeStream(doc, value)).replaceAll('\0', '');
  }
  if (key !== 'Opt' && key !== 'V') return '';
  return itemsOf(value)
    .flatMap((item) => [item, ...itemsOf(item)].map(decodePdfText))
    .join(' ');
}

/** Signatures and their certificates are binary, with the signers' names in the clear between. */
function textInCertificates(doc: PDFDocument, value: PDFObject | undefined): string {
  const isString = value instanceof PDFString || value instanceof PDFHexString;
  const bytes = isString ? value.asBytes() : value instanceof PDFStream && tryDecodeStream(doc, value);
  return (
    (bytes &&
      new TextDecoder()
        .decode(bytes)
        .match(/[\p{L}\p{N} .@-]{6,}/gu)
        ?.join(' ')) ||
    ''
  );
}

function placeOf(dict: PDFDict, key: string): string | undefined {
  // The author of a comment, or the name of a field.
  if (key === 'T') return dict.has(pdfName('Rect')) && !hasName(dict, 'Subtype', 'Widget') ? PLACES.Contents : PLACES.V;
  return PLACES[key];
}

function entriesOf(doc: PDFDocument): Entry[] {
  const info = resolveDict(doc, doc.context.trailerInfo.Info);
  const entries: Entry[] = [{ dict: doc.catalog, key: 'Metadata', text: xmpValues(doc), place: 'Metadaten' }];
  for (const certificate of itemsOf(entryAt(dictAt(doc.catalog, 'DSS'), 'Certs'))) {
    entries.push({ dict: doc.catalog, key: 'DSS', text: textInCertificates(doc, certificate), place: 'Signaturen' });
  }
  walkDicts(doc, (dict) => {
    const isSignature = dict.has(pdfName('ByteRange'));
    for (const name of dict.keys()) {
      const key = name.asString().slice(1);
      const place = dict === info ? 'Metadaten' : isSignature ? 'Signaturen' : placeOf(dict, key);
      if (!place && !LABELS.includes(key)) continue;
      const value = dict.lookup(name);
      const text = isSignature && key === 'Contents' ? textInCertificates(doc, value) : textOf(doc, key, value);
      if (text) entries.push({ dict, key, text, place });
    }
  });
  return entries;
}

/** Without the names of elements and namespaces. */
function xmpValues(doc: PDFDocument): string {
  return (readXmpText(doc) ?? '').replace(/xmlns:[\w-]+="[^"]*"|<\/?[\w:-]+|[\w:-]+=/g, ' ');
}

function destinationNames(doc: PDFDocument): string[] {
  const older = dictAt(doc.catalog, 'Dests')?.keys() ?? [];
  return [...older, ...flattenNameTree(doc, 'Dests').map(({ key }) => key)].map((name) => name.decodeText());
}

/** Some programs name a destination after its heading. Whatever led there by that name gets the place itself. */
function dropDestinationNames(doc: PDFDocument, names: ReadonlySet<string>): void {
  if (names.size === 0) return;
  const resolve = destinationResolver(doc);
  walkDicts(doc, (dict) => {
    for (const key of hasName(dict, 'S', 'GoTo') ? ['D'] : ['Dest', 'OpenAction']) {
      const name = entryAt(dict, key);
      if (!names.has(resolveText(doc, name) ?? '')) continue;
      const place = resolve(name);
      if (place) dict.set(pdfName(key), place.clone());
      else deleteEntries(dict, key);
    }
  });
  const older = dictAt(doc.catalog, 'Dests');
  for (const name of older?.keys() ?? []) if (names.has(name.decodeText())) older?.delete(name);
  const kept = flattenNameTree(doc, 'Dests').filter(({ key }) => !names.has(key.decodeText()));
  const tree = doc.context.obj({ Names: kept.flatMap(({ key, value }) => [key, value]) });
  dictAt(doc.catalog, 'Names')?.set(pdfName('Dests'), doc.context.register(tree));
}

/** Gives the places that still hold a lost word, each as it reads after "in". `also` are texts that will be asked about. */
export async function clearRepeatedWords(
  doc: PDFDocument,
  lost: LostWords,
  readText: (pageIndex: number) => Promise<string>,
  also: readonly string[],
): Promise<string[]> {
  const entries = entriesOf(doc);
  const names = destinationNames(doc);
  const descriptions: string[] = [];
  changeDescriptions(doc, (text) => {
    if (text) descriptions.push(text);
    return text;
  });
  const texts = [...entries.map(({ text }) => text), ...names, ...descriptions, ...also];
  await lost.compareWithPages(texts, doc.getPageCount(), readText);
  const places = new Set<string>();
  for (const { dict, key, text, place } of entries.filter(({ text }) => lost.foundIn(text))) {
    if (place) places.add(place);
    else dict.set(pdfName(key), pdfText(lost.blackOut(text)));
  }
  if (descriptions.some((text) => lost.foundIn(text))) changeDescriptions(doc, (text) => lost.blackOut(text));
  dropDestinationNames(doc, new Set(names.filter((name) => lost.foundIn(name))));
  return [...places];
}
