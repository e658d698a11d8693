/** What the properties panel shows of a document, and how its form is written back. */

import { type PDFDocument, PDFName, type PDFPage } from '@cantoo/pdf-lib';
import {
  isTagged,
  readDisplayDocTitle,
  readDocumentLanguage,
  readHeaderVersion,
} from '../../../checks/catalog-readers.ts';
import { readConformanceClaims } from '../../../checks/conformance-claims.ts';
import { type FontUsage, listFonts } from '../../../checks/font-usage.ts';
import { describeInXmp } from '../../../pdf/catalog-metadata.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { pageRotation } from '../../../pdf/drawing/page-placement.ts';
import { describePageSize } from '../../../pdf/geometry/page-size.ts';
import { resolveDict, resolveText } from '../../../pdf/object-readers.ts';
import { parsePdfDate, pdfText } from '../../../pdf/pdf-strings.ts';

/** What people can change. */
export interface DocumentProperties {
  title: string;
  author: string;
  subject: string;
  /** Separated by commas. */
  keywords: string;
  /** A language code, or empty. */
  language: string;
  /** Viewers show the title in place of the file name. */
  showTitle: boolean;
}

export interface DocumentFacts {
  properties: DocumentProperties;
  creator?: string;
  producer?: string;
  created?: Date;
  modified?: Date;
  /** "1.7", or empty. */
  version: string;
  pages: number;
  /** Each page size once, in page order. */
  paper: string[];
  fonts: FontUsage[];
  tagged: boolean;
  standards: string[];
  fields: number;
}

export const DOCUMENT_LANGUAGES: readonly (readonly [code: string, label: string])[] = [
  ['de-DE', 'Deutsch (Deutschland)'],
  ['de-AT', 'Deutsch (Österreich)'],
  ['de-CH', 'Deutsch (Schweiz)'],
  ['en-GB', 'Englisch (Vereinigtes Königreich)'],
  ['en-US', 'Englisch (USA)'],
  ['fr-FR', 'Französisch'],
  ['it-IT', 'Italienisch'],
  ['es-ES', 'Spanisch'],
  ['nl-NL', 'Niederländisch'],
  ['pl-PL', 'Polnisch'],
];

function countFields(doc: PDFDocument): number {
  // Asking a document without a form for its form would give it one.
  if (!doc.catalog.getAcroForm()) return 0;
  try {
    return doc.getForm().getFields().length;
  } catch {
    return 0;
  }
}

/** As the page is shown: a sheet that lies on its side in the file may stand upright in the view. */
function paperOf(page: PDFPage): string {
  const { width, height } = page.getSize();
  return pageRotation(page) % 180 === 90 ? describePageSize(height, width) : describePageSize(width, height);
}

export async function readDocumentFacts(bytes: Uint8Array, password?: string): Promise<DocumentFacts> {
  const doc = await pdfDocumentCache(bytes, password);
  const info = resolveDict(doc, doc.context.trailerInfo.Info);
  const text = (key: string) => resolveText(doc, info?.get(PDFName.of(key)));
  return {
    properties: {
      title: text('Title') ?? '',
      author: text('Author') ?? '',
      subject: text('Subject') ?? '',
      keywords: text('Keywords') ?? '',
      language: readDocumentLanguage(doc) ?? '',
      showTitle: readDisplayDocTitle(doc),
    },
    creator: text('Creator'),
    producer: text('Producer'),
    created: parsePdfDate(text('CreationDate') ?? ''),
    modified: parsePdfDate(text('ModDate') ?? ''),
    version: readHeaderVersion(bytes),
    pages: doc.getPageCount(),
    paper: [...new Set(doc.getPages().map(paperOf))],
    fonts: listFonts(doc),
    tagged: isTagged(doc),
    standards: readConformanceClaims(doc),
    fields: countFields(doc),
  };
}

/** An empty language leaves the document's own. */
export function writeProperties(doc: PDFDocument, properties: DocumentProperties): void {
  const { title, author, subject, keywords, language, showTitle } = properties;
  const words = keywords
    .split(',')
    .map((word) => word.trim())
    .filter(Boolean);
  describeInXmp(doc, { title: title.trim(), author: author.trim(), subject: subject.trim(), keywords: words });
  doc.setTitle(title.trim());
  doc.catalog.getOrCreateViewerPreferences().setDisplayDocTitle(showTitle);
  doc.setAuthor(author.trim());
  doc.setSubject(subject.trim());
  // The library joins keywords by blanks, which makes one keyword of several.
  resolveDict(doc, doc.context.trailerInfo.Info)?.set(PDFName.of('Keywords'), pdfText(words.join(', ')));
  if (language) doc.setLanguage(language);
  doc.setModificationDate(new Date());
}
