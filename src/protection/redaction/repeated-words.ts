/**
 * Words of the pages turn up again beside them: a heading as a bookmark, a name in a comment. Labels that only describe
 * something lose the redacted words, and signatures that hold them go; what somebody wrote or attached stays, and is
 * reported.
 */

import {
  PDFArray,
  type PDFDict,
  type PDFDocument,
  PDFHexString,
  type PDFObject,
  type PDFPage,
  PDFRawStream,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';
import { decodeXmlFile } from '../../formats/text-decoding.ts';
import { drawnText, writtenText } from '../../pdf/annotations/drawn-text.ts';
import { flattenNameTree, resolveDict, resolveText } from '../../pdf/object-readers.ts';
import { deleteEntries, dictAt, entryAt, hasName, itemsOf, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { removeDestinationNames } from '../../pdf/outline/destination-names.ts';
import { destinationResolver } from '../../pdf/outline/destinations.ts';
import { breathe, type PageStep } from '../../pdf/pause.ts';
import { pdfText, readableText } from '../../pdf/pdf-strings.ts';
import { tryDecodeStream } from '../../pdf/resources/stream-content.ts';
import { allAnnots, eraseAnnotations } from '../sanitising/erase-annotations.ts';
import { eraseSignatures } from '../sanitising/erase-signatures.ts';
import { photoNotes } from '../sanitising/photo-notes.ts';
import { buttonStates, renameStates } from './button-states.ts';
import { textInField, textOfEntry } from './finding/annotation-text.ts';
import { certificateText } from './finding/certificate-text.ts';
import { withoutCharacterCodes } from './finding/character-codes.ts';
import { changeDescriptions } from './finding/content-descriptions.ts';
import type { LostWords } from './lost-words.ts';
import { programNames, renameInksAndResources } from './program-names.ts';

/** What somebody wrote or attached, by key, as the notice names it. Every other text only describes something. */
const PLACES: Record<string, string> = {
  Contents: 'Kommentaren',
  Subj: 'Kommentaren',
  V: 'Formularfeldern',
  DV: 'Formularfeldern',
  RV: 'Formularfeldern',
  Opt: 'Formularfeldern',
  CA: 'Formularfeldern',
  AC: 'Formularfeldern',
  URI: 'Links',
  F: 'Links',
  UF: 'Links',
  Base: 'Links',
  JS: 'Skripten',
  Info: 'Druckprofilen',
  OutputCondition: 'Druckprofilen',
};
const FILES = 'Anlagen';
const FILE_NAMES = 'Namen von Anlagen';
/** Right behind the files, as in "in Kommentaren, Anlagen und deren Namen". */
const THEIR_NAMES = 'deren Namen';
const FONT_NAMES = 'Namen von Schriften';
const HIDDEN_TEXT = 'ausgeblendeten oder abgeschnittenen Teilen der Seiten';

/** These may be streams; under other keys those are files, pages and pictures. */
const LONG_TEXTS = new Set(['JS', 'RC', 'V', 'DV', 'RV']);

/** Written as texts, but read by programs only. */
const CODES = new Set(
  'DA DS NM ID Id Lang Registry Ordering FontFamily CharSet OutputConditionIdentifier RegistryName CheckSum D Dest Names Limits'.split(
    ' ',
  ),
);
const CONTROL_CHARACTER = /(?![\t\n\r])\p{Cc}/u;
const DATE = /^D:\d{4}/;
/** Attached, such as the data of an invoice, which say all that its pages say. */
const TEXT_FILE = /\.(?:csv|json|txt|xml)$/i;
/** Pictures and documents within a text file: by chance, any short word stands in their letters. */
const ENCODED_BYTES = /[A-Za-z\d+/]{60,}/g;
/** Characters of a file, about a second's work. The notice says in any case that attached files aren't redacted. */
const MOST_READ = 1_000_000;

interface Entry {
  text: string;
  /** Undefined for what loses the words. */
  place?: string;
  write?: (text: string) => void;
  /** Redacting has ended it, so it goes as a whole. */
  signature?: PDFDict;
}

const isString = (value: PDFObject | undefined): value is PDFString | PDFHexString =>
  value instanceof PDFString || value instanceof PDFHexString;

function textInCertificates(doc: PDFDocument, value: PDFObject | undefined): string {
  const bytes = value instanceof PDFStream ? tryDecodeStream(doc, value) : isString(value) && value.asBytes();
  return bytes ? certificateText(bytes) : '';
}

function placeOf(dict: PDFDict, key: string): string | undefined {
  // The author and the text of a comment, or the name of a field and the caption of a button.
  if (key === 'T' || key === 'RC')
    return dict.has(pdfName('Rect')) && !hasName(dict, 'Subtype', 'Widget') ? PLACES.Contents : PLACES.V;
  // Only a description for those who can't see where it leads.
  if (key === 'Contents' && hasName(dict, 'Subtype', 'Link')) return undefined;
  if (dictAt(dict, 'EF') && ['F', 'UF', 'Desc'].includes(key)) return FILE_NAMES;
  return PLACES[key];
}

/** Of a list and the lists in it, such as the names of layers. */
function labelsIn(list: PDFArray, depth = 0): Entry[] {
  if (depth > 9 || list.size() === 0 || list.lookup(0) === pdfName('Indexed')) return [];
  return itemsOf(list).flatMap((item, index) => {
    if (item instanceof PDFArray) return labelsIn(item, depth + 1);
    if (!isString(item)) return [];
    return { text: textOfString(item), write: (text: string) => list.set(index, pdfText(text)) };
  });
}

function textOfString(value: PDFObject | undefined): string {
  const text = value instanceof PDFString || value instanceof PDFHexString ? readableText(value) : '';
  return CONTROL_CHARACTER.test(text) || DATE.test(text) ? '' : text;
}

/** Also of pages and pictures; a list of resources may have a picture of that name. */
function packetText(doc: PDFDocument, value: PDFObject | undefined): string {
  return value instanceof PDFStream && !hasName(value.dict, 'Type', 'XObject')
    ? xmlValues(new TextDecoder().decode(tryDecodeStream(doc, value)))
    : '';
}

/** Of the file that a specification attaches; "" for pictures, office files and the like. */
function textOfFile(doc: PDFDocument, spec: PDFDict): string {
  const file = dictAt(spec, 'EF');
  if (!file || !['UF', 'F'].some((key) => TEXT_FILE.test(textOfString(entryAt(spec, key))))) return '';
  const bytes = tryDecodeStream(doc, entryAt(file, 'F') ?? entryAt(file, 'UF'));
  const text = decodeXmlFile(bytes ?? new Uint8Array()).replace(ENCODED_BYTES, ' ');
  return (/^\s*</.test(text) ? xmlValues(text) : text).slice(0, MOST_READ);
}

/** Where pages may hold text that neither the screen nor the search shows. */
function pagesWithHiddenText(doc: PDFDocument): PDFPage[] {
  const boxOf = ({ node }: PDFPage, key: string) => `${node.getInheritableAttribute(pdfName(key))}`;
  const hasLayers = !!dictAt(doc.catalog, 'OCProperties');
  return doc
    .getPages()
    .filter((page) => hasLayers || ![`${undefined}`, boxOf(page, 'MediaBox')].includes(boxOf(page, 'CropBox')));
}

function hiddenTextOf(page: PDFPage): string {
  try {
    return writtenText(page);
  } catch {
    return '';
  }
}

/** With the address of each; nobody sees it, and without it a link is none. */
export function linksIn(
  annots: readonly PDFDict[],
): { link: PDFDict; text: string; holders: (PDFDict | undefined)[] }[] {
  return annots.flatMap((link) => {
    const action = hasName(link, 'Subtype', 'Link') ? dictAt(link, 'A') : undefined;
    const holders = [action, dictAt(action, 'F')];
    const parts = holders.flatMap((holder) => ['URI', 'F', 'UF'].map((key) => textOfString(entryAt(holder, key))));
    const text = withoutCharacterCodes(parts.filter(Boolean).join('\n'));
    return text ? { link, text, holders } : [];
  });
}

/** Without what stands in the dictionaries of `others`. */
async function entriesOf(doc: PDFDocument, others: ReadonlySet<PDFDict | undefined>): Promise<Entry[]> {
  const info = resolveDict(doc, doc.context.trailerInfo.Info);
  const entries: Entry[] = [];
  for (const certificate of itemsOf(entryAt(dictAt(doc.catalog, 'DSS'), 'Certs'))) {
    entries.push({ text: textInCertificates(doc, certificate), write: () => deleteEntries(doc.catalog, 'DSS') });
  }
  for (const { key } of flattenNameTree(doc, 'EmbeddedFiles'))
    entries.push({ text: readableText(key), place: FILE_NAMES });
  for (const { key } of flattenNameTree(doc, 'JavaScript')) entries.push({ text: readableText(key), place: PLACES.JS });
  for (const page of pagesWithHiddenText(doc)) {
    entries.push({ text: hiddenTextOf(page), place: HIDDEN_TEXT });
    await breathe();
  }
  for (const annot of allAnnots(doc)) {
    const place = hasName(annot, 'Subtype', 'Widget') ? PLACES.V : PLACES.Contents;
    entries.push({ text: drawnText(doc, annot), place });
  }
  walkDicts(doc, (dict, stream) => {
    if (others.has(dict)) return;
    const isSignature = dict.has(pdfName('ByteRange'));
    entries.push({ text: textOfFile(doc, dict), place: FILES });
    if (stream instanceof PDFRawStream) entries.push({ text: photoNotes(doc, stream), place: 'Metadaten' });
    for (const name of dict.keys()) {
      const key = name.asString().slice(1);
      const place = dict === info ? 'Metadaten' : placeOf(dict, key);
      const value = dict.lookup(name);
      if (isSignature)
        entries.push({
          text: key === 'Contents' || key === 'Cert' ? textInCertificates(doc, value) : textOfString(value),
          signature: dict,
        });
      else if (key === 'Metadata') entries.push({ text: packetText(doc, value), place: 'Metadaten' });
      else if (place && (!(value instanceof PDFStream) || LONG_TEXTS.has(key)))
        entries.push({ text: place === PLACES.V ? textInField(doc, dict, value) : textOfEntry(doc, value), place });
      else if (CODES.has(key)) continue;
      // The catalog has no stream of its own but the packet: others are a program's own notes.
      else if (dict === doc.catalog && value instanceof PDFStream)
        entries.push({ text: textOfEntry(doc, value), write: () => dict.delete(name) });
      else if (value instanceof PDFArray) entries.push(...labelsIn(value));
      else entries.push({ text: textOfString(value), write: (text) => dict.set(name, pdfText(text)) });
    }
  });
  return entries
    .filter(({ text }) => text.trim())
    .map((entry) => ({ ...entry, text: withoutCharacterCodes(entry.text) }));
}

/** Without the names of elements and namespaces. */
function xmlValues(xml: string): string {
  return xml.replace(/xmlns[\w:-]*=(?:"[^"]*"|'[^']*')|<\/?[\w:-]+|[\w:-]+=/g, ' ');
}

/** Each as links refer to it, and as it reads. */
function destinationNames(doc: PDFDocument): { name: string; text: string }[] {
  const older = dictAt(doc.catalog, 'Dests')?.keys() ?? [];
  return [...older, ...flattenNameTree(doc, 'Dests').map(({ key }) => key)].map((name) => ({
    name: name.decodeText(),
    text: withoutCharacterCodes(readableText(name)),
  }));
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
  removeDestinationNames(doc, names);
}

/**
 * Gives the places that still hold a lost word, each as it reads after "in", and how many links and signatures are gone
 * since they held one. `also` are texts that will be asked about, and `nextLook` is called before each look at all pages.
 */
export async function clearRepeatedWords(
  doc: PDFDocument,
  lost: LostWords,
  readText: (pageIndex: number) => Promise<string>,
  also: readonly string[],
  nextLook: () => PageStep = () => breathe,
): Promise<{ places: string[]; linksRemoved: number; signaturesRemoved: number }> {
  const links = linksIn([...allAnnots(doc)]);
  const entries = await entriesOf(doc, new Set(links.flatMap(({ holders }) => holders)));
  const names = destinationNames(doc);
  const states = buttonStates(doc);
  const programs = programNames(doc);
  const descriptions: string[] = [];
  const noteDescription = (text: string) => {
    if (text) descriptions.push(text);
    return text;
  };
  await changeDescriptions(doc, noteDescription, nextLook());
  const texts = [
    ...[...entries, ...links, ...names].map(({ text }) => text),
    ...states.map(readableText),
    ...descriptions,
    ...programs.fonts,
    ...programs.others,
    ...also,
  ];
  await lost.compareWithPages(texts, doc.getPageCount(), readText, nextLook());
  const places = new Set<string>();
  const signatures = new Set<PDFDict>();
  for (const { text, place, write, signature } of entries.filter(({ text }) => lost.foundIn(text))) {
    if (signature) signatures.add(signature);
    else if (place) places.add(place);
    else write?.(lost.blackOut(text));
  }
  if (programs.fonts.some((text) => lost.foundIn(text))) places.add(FONT_NAMES);
  if (programs.others.some((text) => lost.foundIn(text))) renameInksAndResources(doc, (text) => lost.foundIn(text));
  if (descriptions.some((text) => lost.foundIn(text))) await changeDescriptions(doc, (text) => lost.blackOut(text));
  if (places.has(FILES) && places.delete(FILE_NAMES)) {
    places.delete(FILES);
    places.add(FILES).add(THEIR_NAMES);
  }
  dropDestinationNames(doc, new Set(names.filter(({ text }) => lost.foundIn(text)).map(({ name }) => name)));
  renameStates(
    doc,
    states.filter((state) => lost.foundIn(readableText(state))),
  );
  const gone = links.filter(({ text }) => lost.foundIn(text)).map(({ link }) => link);
  eraseAnnotations(doc, gone);
  eraseSignatures(doc, signatures);
  return { places: [...places], linksRemoved: gone.length, signaturesRemoved: signatures.size };
}
