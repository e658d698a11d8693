/** After an edit a document goes on saying that it follows PDF/A, PDF/UA or PDF/X-4 only while the checks find nothing new. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { drawFreeText } from '../annotations/appearances/free-text.ts';
import { savePdf } from '../pdf/document.ts';
import { loadPdfForChange, pdfDocumentCache } from '../pdf/document-cache.ts';
import { appendToPdf } from '../pdf/incremental-save.ts';
import { setPdfAClaim } from '../pdf/metadata/xmp-claims.ts';
import { readXmpPacket, setXmpProperty, writeXmpPacket, type XmpPacket } from '../pdf/metadata/xmp-packet.ts';
import { dictsAt, hasName } from '../pdf/objects/dict-entries.ts';
import { PdfError } from '../pdf/pdf-error.ts';
import { hasByteRange } from '../workspace/documents/file-marks.ts';
import type { SavedChange } from '../workspace/files/converters.ts';
import { countLinksAndFields } from './accessibility/links-and-fields.ts';
import { hasXmpTitle, unmetByDrawings, unmetDemands } from './accessibility/mark-demands.ts';
import { summarizeTags, walkStructTree } from './accessibility/struct-tree.ts';
import { checkTags } from './accessibility/structure-checks.ts';
import { readConformanceClaims } from './conformance-claims.ts';
import { repeatEntries } from './pdfa/archive-metadata.ts';
import { missingAppearanceFonts } from './pdfa/missing-fonts.ts';
import { precheckObjects } from './pdfa/rules/precheck.ts';
import { checkPdfX } from './pdfx/check-pdfx.ts';
import { removePdfXClaim } from './pdfx/print-metadata.ts';
import { tagLooseAnnotations } from './tagging/tag-loose-annotations.ts';

interface Standard {
  /** How its claims begin. */
  name: string;
  /** The requirements that the document doesn't meet. */
  failures(doc: PDFDocument): Promise<string[]>;
  removeClaim(packet: XmpPacket, doc: PDFDocument): void;
}

const STANDARDS: Standard[] = [
  {
    name: 'PDF/A',
    failures: async (doc) => (await precheckObjects(doc)).checks.filter(({ ok }) => !ok).map(({ text }) => text),
    removeClaim: (packet) => setPdfAClaim(packet, undefined),
  },
  {
    name: 'PDF/UA',
    async failures(doc) {
      const tree = walkStructTree(doc);
      const tags = summarizeTags(doc, tree);
      const items = await checkTags(doc, tree);
      const { linksWithoutText, fieldsWithoutTooltip } = countLinksAndFields(doc);
      const unmet = new Set([...unmetDemands(doc, tree), ...(await unmetByDrawings(doc))]);
      return [
        !tags.tagged && 'Tags',
        tags.figuresWithoutAlt > 0 && 'Alternativtexte für Bilder',
        ...items.map(({ verdict, title }) => verdict === 'fail' && title),
        linksWithoutText > 0 && 'Linkbeschreibungen',
        fieldsWithoutTooltip > 0 && 'Beschriftung von Formularfeldern',
        !hasXmpTitle(doc) && 'Titel in den Metadaten',
        ...unmet,
      ].filter((title) => title !== false);
    },
    removeClaim: (packet) => setXmpProperty(packet, 'pdfuaid:part', undefined),
  },
  {
    name: 'PDF/X-4',
    failures: async (doc) => checkPdfX(doc).map((finding) => finding.replace(/\.$/, '')),
    removeClaim: removePdfXClaim,
  },
];

/** What an edit leaves open and the standards ask for, where it follows from the document itself. */
async function prepareClaims(doc: PDFDocument, claims: readonly string[]): Promise<void> {
  if (claims.some((claim) => claim.startsWith('PDF/UA'))) tagLooseAnnotations(doc);
  if (!claims.some((claim) => claim.startsWith('PDF/A'))) return;
  const packet = readXmpPacket(doc);
  const before = JSON.stringify(packet.properties);
  repeatEntries(doc, packet);
  if (JSON.stringify(packet.properties) !== before) writeXmpPacket(doc, packet);
}

interface Judgement {
  broken: Standard[];
  /** A sentence for each of them. */
  lost: string[];
}

/** A signature covers the file that it was made in. PDF/A wants one that covers this one. */
const BROKEN_SIGNATURE = 'Signaturen über die ganze Datei';

/** Without `before`, all that is found counts. */
async function judgeClaims(
  bytes: Uint8Array,
  before: Uint8Array | undefined,
  claims: readonly string[],
  password?: string,
  hasBrokenSignature = false,
): Promise<Judgement> {
  const saved = await pdfDocumentCache(bytes, password);
  const broken: Standard[] = [];
  const lost: string[] = [];
  for (const standard of STANDARDS) {
    const claim = claims.find((one) => one.startsWith(standard.name));
    const failures = claim ? await standard.failures(saved) : [];
    // What was found before may also be the check's own error.
    const known =
      before && failures.length > 0 ? await standard.failures(await pdfDocumentCache(before, password)) : [];
    const added = failures.filter((failure) => !known.includes(failure));
    if (claim?.startsWith('PDF/A') && hasBrokenSignature) added.push(BROKEN_SIGNATURE);
    if (added.length === 0) continue;
    broken.push(standard);
    const names = added.map((failure) => `„${failure}“`).join(', ');
    const verdict = before ? 'gilt nicht mehr' : 'trifft nicht zu';
    lost.push(`${claim} ${verdict}, das Kennzeichen ist entfernt. Nicht erfüllt: ${names}.`);
  }
  return { broken, lost };
}

function removeClaims(doc: PDFDocument, broken: readonly Standard[]): void {
  const packet = readXmpPacket(doc);
  for (const { removeClaim } of broken) removeClaim(packet, doc);
  writeXmpPacket(doc, packet);
}

/**
 * Saves the changed `doc`, without the claims that no longer hold. What goes to others has no `before`: it claims only
 * what the checks confirm.
 */
export async function saveWithTrueClaims(
  doc: PDFDocument,
  before?: Uint8Array,
  password?: string,
): Promise<SavedChange> {
  const claims = readConformanceClaims(doc);
  if (claims.length === 0) return { bytes: await savePdf(doc), lost: [] };
  await prepareClaims(doc, claims);
  const bytes = await savePdf(doc);
  const { broken, lost } = await judgeClaims(bytes, before, claims, password, hasByteRange(bytes));
  if (broken.length === 0) return { bytes, lost };
  const changed = await loadPdfForChange(bytes);
  removeClaims(changed, broken);
  return { bytes: await savePdf(changed), lost };
}

/**
 * Call it in the change that adds a signature: its field is a new one, and what stands under earlier ones must stay.
 * Gives a sentence for a mark that is lost.
 */
export function keepClaimsWhenSigning(doc: PDFDocument, isSignedAlready: boolean): string {
  const claim = readConformanceClaims(doc).find((one) => one.startsWith('PDF/UA'));
  if (claim && !isSignedAlready) tagLooseAnnotations(doc);
  if (!claim || !isSignedAlready) return '';
  removeClaims(
    doc,
    STANDARDS.filter(({ name }) => name === 'PDF/UA'),
  );
  return `${claim} gilt nicht mehr, das Kennzeichen ist entfernt. Die neue Signatur hat keinen Tag, weil die früheren Signaturen sonst ungültig wären.`;
}

/** The rendering engine draws text boxes in fonts that it doesn't embed. */
async function drawTextBoxes(doc: PDFDocument): Promise<void> {
  for (const page of doc.getPages())
    for (const annot of dictsAt(page.node, 'Annots'))
      if (hasName(annot, 'Subtype', 'FreeText') && missingAppearanceFonts(doc, annot).length > 0)
        await drawFreeText(doc, annot, page);
}

/** The same for `written`, which is `before` with something appended; so is the result. */
export async function appendTrueClaims(
  written: Uint8Array,
  before: Uint8Array,
  password?: string,
): Promise<SavedChange> {
  const claims = readConformanceClaims(await pdfDocumentCache(before, password));
  if (claims.length === 0) return { bytes: written, lost: [] };
  try {
    const bytes = await appendToPdf(
      written,
      async (doc) => {
        await drawTextBoxes(doc);
        // In a signed document no more may change than a comment or an entry brings.
        if (!hasByteRange(before)) await prepareClaims(doc, claims);
      },
      password,
    );
    const { broken, lost } = await judgeClaims(bytes, before, claims, password);
    if (broken.length === 0) return { bytes, lost };
    return { bytes: await appendToPdf(bytes, (doc) => removeClaims(doc, broken), password), lost };
  } catch (error) {
    // What was entered is in the file; it must be saved all the same.
    if (!(error instanceof PdfError)) throw error;
    return { bytes: written, lost: [] };
  }
}
