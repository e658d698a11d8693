/** The rules of PDF/X-4 that the conversion establishes, tested on any document: one sentence for each problem. */

import { type PDFDict, type PDFDocument, PDFStream } from '@cantoo/pdf-lib';
import { pageListText } from '../../formats/list-text.ts';
import { isPrintableAnnot, pageAnnots } from '../../pdf/annotations/annotation-look.ts';
import { readXmpText, readXmpValue } from '../../pdf/catalog-metadata.ts';
import { wasEncrypted } from '../../pdf/document.ts';
import { normalizeRect, type Rect } from '../../pdf/geometry/rect.ts';
import { dictAt, dictsAt, entryAt, hasName, nameAt, pdfName, readNumberArray } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { infoDictionary } from '../catalog-readers.ts';
import { hasForbiddenKeys, isPostScript } from '../pdfa/forbidden-keys.ts';
import { fontNames, missingFonts } from '../pdfa/missing-fonts.ts';
import { hasDeviceRgb } from './device-rgb.ts';
import { pageBoxes } from './page-boxes.ts';

/** False stands for a rule that is met. */
type Findings = (string | false | undefined)[];

/** These belong to print production, and may print. */
export const isProductionMark = (annot: PDFDict) => ['TrapNet', 'PrinterMark'].includes(nameAt(annot, 'Subtype') ?? '');

/**
 * Takes the first PDF/X intent and passes over those of other standards. Undefined when there is
 * none, which checkIntent turns into a finding.
 */
export function pdfXIntent(doc: PDFDocument): PDFDict | undefined {
  return dictsAt(doc.catalog, 'OutputIntents').find((intent) => hasName(intent, 'S', 'GTS_PDFX'));
}

/**
 * Also decides in checkPdfX whether DeviceRGB is a finding at all. An entry that isn't a stream
 * doesn't count as a profile.
 */
const hasProfile = (intent: PDFDict | undefined) => entryAt(intent, 'DestOutputProfile') instanceof PDFStream;

function checkIntent(doc: PDFDocument, intent: PDFDict | undefined): Findings {
  // The other tests all measure against the intent, so without one this is the sole finding.
  if (!intent) return ['Keine PDF/X-Ausgabebedingung.'];
  // Reads the entry without following the reference. pdf-lib keeps one object for each reference,
  // so === tells whether two intents share the same profile stream.
  const profile = (of: PDFDict) => of.get(pdfName('DestOutputProfile'));
  // Another intent without a profile differs too, even if the PDF/X intent lacks one as well.
  const differs = (other: PDFDict) => other !== intent && (!profile(other) || profile(other) !== profile(intent));
  return [
    !entryAt(intent, 'OutputConditionIdentifier') && 'Die Ausgabebedingung hat keine Kennung.',
    !hasProfile(intent) && 'Das Farbprofil der Ausgabebedingung fehlt.',
    dictsAt(doc.catalog, 'OutputIntents').some(differs) && 'Mehrere Ausgabebedingungen mit verschiedenen Farbprofilen.',
  ];
}

/**
 * Reads both places where a document describes itself: the XMP packet for version and identifiers,
 * the info dictionary for trapping and title.
 */
function checkDescription(doc: PDFDocument): Findings {
  const xmp = readXmpText(doc);
  const info = infoDictionary(doc);
  // The pattern wants a tag or a quote right after the version, so it fits the element and the
  // attribute form, while "PDF/X-4p" doesn't pass as X-4. Trapped must be True or False; Unknown
  // counts as not stated.
  return [
    !readXmpValue(xmp, 'GTS_PDFXVersion', `PDF/X-4\\s*[<"']`) && 'Die PDF/X-4-Kennung fehlt in den Metadaten (XMP).',
    ...['DocumentID', 'VersionID', 'RenditionClass'].map(
      (name) => !xmp.includes(`xmpMM:${name}`) && `xmpMM:${name} fehlt in den Metadaten.`,
    ),
    !['True', 'False'].includes(nameAt(info, 'Trapped') ?? '') && 'Ob überfüllt wurde (Trapped), ist nicht angegeben.',
    !decodePdfText(entryAt(info, 'Title')).trim() && 'Das Dokument hat keinen Titel.',
    !doc.context.trailerInfo.ID && 'Die Dateikennung (ID) fehlt.',
  ];
}

/**
 * Allows for rounding in the boxes: an edge at 595.28 still lies inside one at 595.276.
 */
const TOLERANCE = 0.01;

/**
 * Index 0 is the horizontal and 1 the vertical axis; adding 2 gives the opposite corner. Both
 * boxes must have their lower left corner first.
 */
const liesInside = (a: Rect, b: Rect) =>
  [0, 1].every((at) => a[at] >= b[at] - TOLERANCE && a[at + 2] <= b[at + 2] + TOLERANCE);

function printsInto(annot: PDFDict, bleed: Rect): boolean {
  const numbers = readNumberArray(entryAt(annot, 'Rect'));
  // Without a readable rectangle there is no place to compare, so such an annotation isn't
  // reported.
  if (!numbers || !isPrintableAnnot(annot) || isProductionMark(annot)) return false;
  const rect = normalizeRect(numbers);
  // The comparisons are strict, so touching isn't overlapping: with a bleed box ending at 100, an
  // annotation that starts at 100 may stay.
  return [0, 1].every((at) => rect[at] < bleed[at + 2] && rect[at + 2] > bleed[at]);
}

/**
 * Collects page numbers for each rule, so that a rule broken on many pages gives one sentence
 * instead of many.
 */
function checkPages(doc: PDFDocument): Findings {
  const [untrimmed, outside, annotated]: number[][] = [[], [], []];
  for (const [pageIndex, page] of doc.getPages().entries()) {
    // An art box stands in for a missing trim box, and the crop box for a missing bleed box.
    const { media, crop, art, trim = art, bleed = crop } = pageBoxes(page);
    if (!trim) untrimmed.push(pageIndex + 1);
    // The trim box must lie in the bleed box and that in the media box. A page without a trim box
    // is still tested for the second half, and a page enters the list once even if both fail.
    if ((trim && !liesInside(trim, bleed)) || !liesInside(bleed, media)) outside.push(pageIndex + 1);
    if (pageAnnots(page).some((annot) => printsInto(annot, bleed))) annotated.push(pageIndex + 1);
  }
  // Gives false for an empty list, which checkPdfX filters out like every other met rule.
  const on = (pages: number[], finding: string) => pages.length > 0 && `${finding} auf ${pageListText(pages)}.`;
  return [
    on(untrimmed, 'Kein Endformat (TrimBox)'),
    on(outside, 'Endformat oder Anschnitt liegen außerhalb des Seitenformats'),
    on(annotated, 'Kommentare oder Felder, die mitdrucken,'),
  ];
}

/**
 * One walk serves both rules. Once a flag is true, ||= no longer calls its test for the remaining
 * dictionaries.
 */
function checkObjects(doc: PDFDocument): Findings {
  let postScript = false;
  let forbidden = false;
  walkDicts(doc, (dict) => {
    postScript ||= isPostScript(dict);
    forbidden ||= hasForbiddenKeys(dict);
  });
  return [
    entryAt(dictAt(doc.catalog, 'Names'), 'JavaScript') && 'Das Dokument enthält JavaScript.',
    postScript && 'PostScript-Teile sind nicht zulässig.',
    forbidden && 'Transferfunktionen, Ersatzbilder oder OPI-Verweise sind nicht zulässig.',
  ];
}

interface FileFacts {
  /** The file's first line; without it the version isn't tested. */
  header?: string;
  /** For a document that is decrypted while it is open. */
  isEncrypted?: boolean;
}

/** Empty when the rules are met. */
export function checkPdfX(doc: PDFDocument, { header, isEncrypted = wasEncrypted(doc) }: FileFacts = {}): string[] {
  // Shared by the intent's own checks and the RGB rule below.
  const intent = pdfXIntent(doc);
  const fonts = missingFonts(doc, true);
  // "%PDF-1.7" gives 7 and is too new. "%PDF-2.0" doesn't match, so the 9 stands in and it is too
  // new as well, as is any header that can't be read.
  const isTooNew = header !== undefined && Number(/%PDF-1\.(\d)/.exec(header)?.[1] ?? 9) > 6;
  // The order here is the order of the sentences in the result. DeviceRGB is reported only where
  // the intent has a profile.
  const findings: Findings = [
    ...checkIntent(doc, intent),
    ...checkDescription(doc),
    isTooNew && `Die Datei ist als ${header.trim().slice(1)} gekennzeichnet; PDF/X-4 beruht auf PDF 1.6.`,
    isEncrypted && 'Das Dokument ist verschlüsselt.',
    ...checkPages(doc),
    fonts.length > 0 && `Nicht eingebettete Schriften: ${fontNames(fonts)}.`,
    hasProfile(intent) && hasDeviceRgb(doc) && 'RGB-Farben ohne Farbprofil (DeviceRGB) bei einer CMYK-Druckbedingung.',
    ...checkObjects(doc),
  ];
  // Drops the false and undefined entries, leaving the sentences.
  return findings.filter((finding) => typeof finding === 'string');
}
