/**
 * What a document carries beside what its pages show, and what the tools do with each part. A tool takes from here what
 * it has to think of.
 */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { resolveDict } from './object-readers.ts';
import { dictAt, dictsAt, entryAt, pdfName } from './objects/dict-entries.ts';

type Holder = 'catalog' | 'names' | 'form' | 'fields' | 'info' | 'pages' | 'annotations';

interface CarriedPart {
  /** With its article: what people miss where the part is left behind. */
  missed?: string;
  /** The keys under which it stands. */
  entries: Partial<Record<Holder, readonly string[]>>;
  /** Pages change, or are moved, deleted and inserted. What follows has places in it that are put right. */
  editing: 'stays' | 'follows' | 'stays while true';
  /** Pages become a new document or part of another. What follows brings only what concerns these pages. */
  copying: 'comes' | 'follows' | 'stays behind';
  /** The choice of "Dokument bereinigen" that takes it out. Sharing makes the same choices. */
  cleaning: 'metadata' | 'javascript' | 'attachments' | 'comments' | 'none';
  /** What is searched loses the words that left the pages, or is named where it can't. */
  redacting: 'searched' | 'goes';
  /** In a copy for the archive; PDF/A-2 takes the attachments out as well. */
  archiving: 'stays' | 'goes';
}

const CARRIED_PARTS = {
  attachments: {
    entries: { names: ['EmbeddedFiles'], catalog: ['AF', 'Collection'] },
    editing: 'stays',
    copying: 'comes',
    cleaning: 'attachments',
    redacting: 'searched',
    archiving: 'stays',
  },
  scripts: {
    entries: { names: ['JavaScript'], catalog: ['AA'] },
    editing: 'stays',
    copying: 'comes',
    cleaning: 'javascript',
    redacting: 'searched',
    archiving: 'goes',
  },
  outputIntents: {
    entries: { catalog: ['OutputIntents'] },
    editing: 'stays',
    copying: 'comes',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
  pageLabels: {
    entries: { catalog: ['PageLabels'] },
    editing: 'follows',
    copying: 'follows',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
  bookmarks: {
    entries: { catalog: ['Outlines', 'Dests'], names: ['Dests'] },
    editing: 'follows',
    copying: 'follows',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
  tags: {
    entries: { catalog: ['StructTreeRoot', 'MarkInfo'] },
    editing: 'follows',
    copying: 'follows',
    cleaning: 'none',
    redacting: 'goes',
    archiving: 'stays',
  },
  fields: {
    entries: { catalog: ['AcroForm'] },
    editing: 'follows',
    copying: 'follows',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
  /** What a field was called before it was copied to where another held its name. */
  fieldNames: {
    entries: { fields: ['PVName'] },
    editing: 'stays',
    copying: 'follows',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
  /** Which attachments came with which pages. */
  fileOrigins: {
    entries: { pages: ['PVOrigin'] },
    editing: 'stays',
    copying: 'follows',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
  /** How large a page is printed since it was brought to another paper. */
  printedSizes: {
    entries: { pages: ['PVPrinted'] },
    editing: 'stays',
    copying: 'follows',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
  /** Only for the original's bytes. The fields come with their looks. */
  signatures: {
    missed: 'die digitalen Signaturen',
    entries: { form: ['SigFlags'], catalog: ['DSS'] },
    editing: 'stays',
    copying: 'stays behind',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'goes',
  },
  layers: {
    entries: { catalog: ['OCProperties'] },
    editing: 'stays',
    copying: 'follows',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
  /** The packet also says which standards the document follows. */
  description: {
    entries: { catalog: ['Metadata'] },
    editing: 'stays while true',
    copying: 'stays behind',
    cleaning: 'metadata',
    redacting: 'searched',
    archiving: 'stays',
  },
  foreignNotes: {
    entries: { catalog: ['PieceInfo'], pages: ['PieceInfo'] },
    editing: 'stays while true',
    copying: 'stays behind',
    cleaning: 'metadata',
    redacting: 'goes',
    archiving: 'stays',
  },
  /** Who was asked to comment, by whom and with which note. */
  reviewRound: {
    missed: 'die Prüfrunde',
    entries: { catalog: ['PARVELA_Pruefung'] },
    editing: 'stays',
    copying: 'stays behind',
    cleaning: 'metadata',
    redacting: 'searched',
    archiving: 'goes',
  },
  /** By which comments that were dealt with are known when a copy brings them back. */
  knownComments: {
    entries: { catalog: ['PARVELA_Kommentare'] },
    editing: 'stays',
    copying: 'stays behind',
    cleaning: 'metadata',
    redacting: 'goes',
    archiving: 'goes',
  },
  /** The text that a suggested change stands for, or stands behind. */
  suggestions: {
    entries: { annotations: ['PVOriginal', 'PVBefore'] },
    editing: 'stays',
    copying: 'follows',
    cleaning: 'comments',
    redacting: 'searched',
    archiving: 'stays',
  },
  /** Without it a cleaned document could go where its content must not. */
  protectionLevel: {
    entries: { info: ['Schutzstufe'] },
    editing: 'stays',
    copying: 'comes',
    cleaning: 'none',
    redacting: 'searched',
    archiving: 'stays',
  },
} as const satisfies Record<string, CarriedPart>;

type Tool = 'editing' | 'copying' | 'cleaning' | 'redacting' | 'archiving';
type Part = keyof typeof CARRIED_PARTS;

const HOLDERS: Record<Holder, (doc: PDFDocument) => (PDFDict | undefined)[]> = {
  catalog: ({ catalog }) => [catalog],
  names: ({ catalog }) => [dictAt(catalog, 'Names')],
  form: ({ catalog }) => [dictAt(catalog, 'AcroForm')],
  fields: ({ catalog }) => dictsAt(dictAt(catalog, 'AcroForm'), 'Fields'),
  info: (doc) => [resolveDict(doc, doc.context.trailerInfo.Info)],
  pages: (doc) => doc.getPages().map(({ node }) => node),
  annotations: (doc) => doc.getPages().flatMap(({ node }) => dictsAt(node, 'Annots')),
};

/** Where the part stands in this document: each dictionary that holds it, with the key. */
export function placesOf(doc: PDFDocument, part: Part): { holder: PDFDict; key: string }[] {
  const entries: CarriedPart['entries'] = CARRIED_PARTS[part].entries;
  return Object.entries(entries).flatMap(([name, keys]) =>
    HOLDERS[name as Holder](doc).flatMap((holder) =>
      keys.flatMap((key) => (holder && entryAt(holder, key) ? { holder, key } : [])),
    ),
  );
}

/** For a record with a function for each of them: without one for a new part it doesn't compile. */
export type PartsThat<By extends Tool, Fate extends CarriedPart[By]> = {
  [Name in Part]: (typeof CARRIED_PARTS)[Name][By] extends Fate ? Name : never;
}[Part];

/** The parts that this document has and that the tool treats so. */
export function partsThat<By extends Tool, const Fate extends CarriedPart[By]>(
  doc: PDFDocument,
  tool: By,
  fate: Fate,
): PartsThat<By, Fate>[] {
  const isSuch = (part: Part): part is PartsThat<By, Fate> =>
    (CARRIED_PARTS[part] as CarriedPart)[tool] === fate && placesOf(doc, part).length > 0;
  return (Object.keys(CARRIED_PARTS) as Part[]).filter(isSuch);
}

/** Takes their entries out; what hung on them leaves the document when that is saved. */
export function dropParts(doc: PDFDocument, parts: readonly Part[]): void {
  for (const { holder, key } of parts.flatMap((part) => placesOf(doc, part))) holder.delete(pdfName(key));
}

/** What people miss in a document made of this one's pages. */
export function missedInCopies(doc: PDFDocument): string[] {
  return partsThat(doc, 'copying', 'stays behind').flatMap((part) => (CARRIED_PARTS[part] as CarriedPart).missed ?? []);
}
