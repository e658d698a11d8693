/** The rules of PDF/A on which files fail most often. A quick look at the structure, not a formal validation. */

import { type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { decodeXmp, readPdfAPart, readXmpValue } from '../../pdf/catalog-metadata.ts';
import { decodeStreamBytes } from '../../pdf/content/page-content.ts';
import { wasEncrypted } from '../../pdf/document.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { readXmpPacket } from '../../pdf/metadata/xmp-packet.ts';
import { decodeXmlEntities } from '../../pdf/metadata/xmp-tree.ts';
import { dictAt, dictsAt, entryAt, flagAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { infoDictionary } from '../catalog-readers.ts';
import { InkScanner } from '../print/page-scan.ts';
import { fontNames, missingFonts } from './missing-fonts.ts';
import { findInObjects, hasNoArea } from './object-findings.ts';
import { xmpFaults } from './xmp-rules.ts';

export interface PdfaClaim {
  part: number;
  /** "A", "B" or "U". */
  conformance: string;
}

interface PdfaCheck {
  id: string;
  ok: boolean;
  /** What is required. */
  text: string;
  /** What was found instead. */
  detail?: string;
}

export interface PdfaPrecheck {
  claim: PdfaClaim | undefined;
  /** Without the rules that don't apply to this document or the part it claims. */
  checks: PdfaCheck[];
}

export function parsePdfaClaim(xmp: string | undefined): PdfaClaim | undefined {
  const part = readPdfAPart(xmp ?? '');
  if (!xmp || part === undefined) return undefined;
  return { part: Number(part), conformance: readXmpValue(xmp, 'pdfaid:conformance', '[ABUabu]')?.toUpperCase() ?? 'B' };
}

function readXmpMetadata(doc: PDFDocument): { text: string; filtered: boolean } | undefined {
  const stream = entryAt(doc.catalog, 'Metadata');
  if (!(stream instanceof PDFStream)) return undefined;
  const text = decodeXmp(decodeStreamBytes(doc, stream) ?? new Uint8Array());
  return { text, filtered: entryAt(stream.dict, 'Filter') !== undefined };
}

const check = (id: string, ok: unknown, text: string, detail?: string): PdfaCheck =>
  ok || !detail ? { id, ok: !!ok, text } : { id, ok: false, text, detail };

const listed = (items: Iterable<string>) => [...new Set(items)].join(', ');

function checkDescription(doc: PDFDocument): PdfaPrecheck {
  const xmp = readXmpMetadata(doc);
  const claim = parsePdfaClaim(xmp?.text);
  const info = infoDictionary(doc);
  const title = decodePdfText(entryAt(info, 'Title'));
  const faults = xmpFaults(readXmpPacket(doc));
  const hasTitle = xmp && [xmp.text, decodeXmlEntities(xmp.text)].some((text) => text.includes(title));
  const checks = [
    check('id', doc.context.trailerInfo.ID, 'Dateikennung (ID) im Trailer'),
    check('xmp', xmp, 'XMP-Metadaten vorhanden', 'Dem Katalog fehlen die XMP-Metadaten.'),
    xmp && check('xmp-filter', !xmp.filtered, 'XMP-Metadaten unkomprimiert', 'Der Metadaten-Strom ist komprimiert.'),
    xmp && check('xmp-rules', !faults.length, 'XMP-Angaben bekannt oder beschrieben, in ihrer Form', listed(faults)),
    check('claim', claim, 'PDF/A-Kennung (pdfaid) in den Metadaten', 'Die Metadaten nennen keinen PDF/A-Teil.'),
    xmp &&
      info &&
      check(
        'title-sync',
        hasTitle,
        'Titel in Eigenschaften und XMP gleich',
        `Der Titel „${title}“ fehlt in den XMP-Metadaten.`,
      ),
  ];
  return { claim, checks: checks.filter((entry) => entry !== undefined) };
}

/** An output intent says what device colours mean and in which space transparency is blended; else it may be left out. */
function needsIntent(doc: PDFDocument, isTransparent: boolean): boolean {
  const scanner = new InkScanner(doc);
  return doc
    .getPages()
    .some(
      (page) =>
        (isTransparent && !entryAt(dictAt(page.node, 'Group'), 'CS')) ||
        pageAnnots(page).some((annot) => entryAt(annot, 'AP') && !hasNoArea(annot)) ||
        scanner.scanPage(page).deviceSpaces.size > 0,
    );
}

function checkContent(doc: PDFDocument, claim: PdfaClaim | undefined): PdfaCheck[] {
  const part = claim?.part ?? 2;
  const hasIntent = dictsAt(doc.catalog, 'OutputIntents').some(
    (intent) => hasName(intent, 'S', 'GTS_PDFA1') && entryAt(intent, 'DestOutputProfile'),
  );
  const fonts = missingFonts(doc);
  const found = findInObjects(doc, part);
  const { scripts, annotations, transparent } = found;
  const files = listEmbeddedFiles(doc).length;
  const form = dictAt(doc.catalog, 'AcroForm');
  const checks = [
    (hasIntent || !claim || needsIntent(doc, transparent > 0)) &&
      check(
        'output-intent',
        hasIntent,
        'Ausgabebedingung (OutputIntent) mit Farbprofil',
        'Es fehlt eine OutputIntent GTS_PDFA1 mit ICC-Profil.',
      ),
    check('fonts', !fonts.length, 'Alle Schriften eingebettet', fontNames(fonts)),
    check('javascript', !scripts, 'Kein JavaScript', `${scripts} ${scripts === 1 ? 'Skript' : 'Skripte'} im Dokument.`),
    check('actions', !found.actions.size, 'Keine verbotenen Aktionen', listed(found.actions)),
    check(
      'annotations',
      !annotations.length,
      'Anmerkungen druckbar und mit Darstellung',
      `${annotations.length} Anmerkungen ohne Druck-Kennzeichen oder Erscheinungsbild (${listed(annotations)}).`,
    ),
    check(
      'annotation-types',
      !found.annotationTypes.size,
      'Keine verbotenen Anmerkungsarten',
      listed(found.annotationTypes),
    ),
    check('lzw', !found.lzw, 'Keine LZW-Komprimierung', `${found.lzw} Ströme mit LZW.`),
    check(
      'external',
      !found.external,
      'Keine externen Inhalte',
      `${found.external} Ströme verweisen auf externe Dateien.`,
    ),
    check(
      'interpolate',
      !found.interpolated,
      'Keine Bildinterpolation',
      `${found.interpolated} Bilder mit Interpolate.`,
    ),
    part === 1 &&
      check('transparency', !transparent, 'Keine Transparenz (PDF/A-1)', `${transparent} Stellen mit Transparenz.`),
    part === 1 &&
      check('attachments', !files, 'Keine eingebetteten Dateien (PDF/A-1)', `${files} eingebettete Dateien.`),
    part === 3 &&
      files > 0 &&
      check(
        'attachments',
        found.hasAssociatedFiles,
        'Eingebettete Dateien mit Beziehung (AF)',
        'Eingebettete Dateien brauchen in PDF/A-3 einen Eintrag in /AF.',
      ),
    form &&
      check(
        'need-appearances',
        !flagAt(form, 'NeedAppearances'),
        'Formularfelder mit festen Erscheinungsbildern',
        'NeedAppearances ist gesetzt.',
      ),
    form && check('xfa', !entryAt(form, 'XFA'), 'Kein XFA-Formular', 'Das Formular enthält XFA.'),
    part === 1 &&
      check(
        'layers',
        !entryAt(doc.catalog, 'OCProperties'),
        'Keine Ebenen (PDF/A-1)',
        'Das Dokument hat Ebenen (optionale Inhalte).',
      ),
  ];
  return checks.filter((entry) => !!entry);
}

/** The rules that don't depend on how the file is written. A document that claims no part is tested as part 2. */
export function precheckObjects(doc: PDFDocument): PdfaPrecheck {
  const { claim, checks } = checkDescription(doc);
  return { claim, checks: [...checks, ...checkContent(doc, claim)] };
}

/** `doc` is the file `bytes`, loaded. `isEncrypted` is for a document that is decrypted while it is open. */
export function precheckPdfA(bytes: Uint8Array, doc: PDFDocument, isEncrypted = wasEncrypted(doc)): PdfaPrecheck {
  const hasHeader = /^%PDF-\d\.\d[\r\n]*%[\x80-\xff]{4}/.test(decodeLatin1(bytes.subarray(0, 64)));
  const { claim, checks } = precheckObjects(doc);
  const ofFile = [
    check('header', hasHeader, 'Dateikopf mit Binärkennung'),
    check(
      'encryption',
      !isEncrypted,
      'Nicht verschlüsselt',
      'Die Datei ist verschlüsselt; PDF/A erlaubt keine Verschlüsselung.',
    ),
  ];
  return { claim, checks: [...ofFile, ...checks] };
}

export async function precheckPdfABytes(
  bytes: Uint8Array,
  password?: string,
  isEncrypted?: boolean,
): Promise<PdfaPrecheck> {
  return precheckPdfA(bytes, await pdfDocumentCache(bytes, password), isEncrypted);
}
