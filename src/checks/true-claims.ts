/** After an edit a document goes on saying that it follows PDF/A or PDF/UA only while the checks find nothing new. */

import { PDFDict, type PDFDocument, PDFRef } from '@cantoo/pdf-lib';
import { ANNOTATION_TYPE_LABELS } from '../annotations/comments/comment-item.ts';
import { tagAnnotation } from '../editing/media/media-structure.ts';
import { savePdf } from '../pdf/document.ts';
import { loadPdfForChange, pdfDocumentCache } from '../pdf/document-cache.ts';
import { setPdfAClaim } from '../pdf/metadata/xmp-claims.ts';
import { readXmpPacket, setXmpProperty, writeXmpPacket, type XmpPacket } from '../pdf/metadata/xmp-packet.ts';
import { resolveItems } from '../pdf/object-readers.ts';
import { entryAt, nameAt, pdfName } from '../pdf/objects/dict-entries.ts';
import type { SavedChange } from '../workspace/files/converters.ts';
import { countLinksAndFields } from './accessibility/links-and-fields.ts';
import { checkStructure } from './accessibility/structure-checks.ts';
import { isTagged, textAt } from './catalog-readers.ts';
import { readConformanceClaims } from './conformance-claims.ts';
import { precheckObjects } from './pdfa/precheck.ts';
import { annotationTag } from './structure-tables.ts';

interface Standard {
  /** How its claims begin. */
  name: string;
  /** The requirements that the document doesn't meet. */
  failures(doc: PDFDocument): Promise<string[]>;
  removeClaim(packet: XmpPacket): void;
}

const STANDARDS: Standard[] = [
  {
    name: 'PDF/A',
    failures: async (doc) =>
      precheckObjects(doc)
        .checks.filter(({ ok }) => !ok)
        .map(({ text }) => text),
    removeClaim: (packet) => setPdfAClaim(packet, undefined),
  },
  {
    name: 'PDF/UA',
    async failures(doc) {
      const items = await checkStructure(doc);
      const { linksWithoutText, fieldsWithoutTooltip } = countLinksAndFields(doc);
      return [
        !isTagged(doc) && 'Tags',
        ...items.map(({ verdict, title }) => verdict === 'fail' && title),
        linksWithoutText > 0 && 'Linkbeschreibungen',
        fieldsWithoutTooltip > 0 && 'Beschriftung von Formularfeldern',
      ].filter((title) => title !== false);
    },
    removeClaim: (packet) => setXmpProperty(packet, 'pdfuaid:part', undefined),
  },
];

/** A new comment, link or field can be read aloud, and the document stays accessible. */
function tagNewAnnotations(doc: PDFDocument): void {
  const labels: Record<string, string> = ANNOTATION_TYPE_LABELS;
  for (const [pageIndex, page] of doc.getPages().entries()) {
    for (const entry of resolveItems(doc, page.node.get(pdfName('Annots')))) {
      const annotation = doc.context.lookup(entry);
      if (!(entry instanceof PDFRef && annotation instanceof PDFDict) || entryAt(annotation, 'StructParent')) continue;
      const subtype = nameAt(annotation, 'Subtype') ?? '';
      const tag = annotationTag(subtype);
      const description = textAt(annotation, 'TU') ?? textAt(annotation, 'Contents') ?? labels[subtype] ?? 'Anmerkung';
      if (tag) tagAnnotation(doc, pageIndex, entry, description, tag);
    }
  }
}

/** Saves the changed `doc`, without the claims that no longer hold. */
export async function saveWithTrueClaims(
  doc: PDFDocument,
  before: Uint8Array,
  password?: string,
): Promise<SavedChange> {
  const claims = readConformanceClaims(doc);
  if (claims.length === 0) return { bytes: await savePdf(doc), lost: [] };
  if (claims.some((claim) => claim.startsWith('PDF/UA'))) tagNewAnnotations(doc);
  const bytes = await savePdf(doc);
  const saved = await pdfDocumentCache(bytes);
  const broken: Standard[] = [];
  const lost: string[] = [];
  for (const standard of STANDARDS) {
    const claim = claims.find((one) => one.startsWith(standard.name));
    const failures = claim ? await standard.failures(saved) : [];
    if (failures.length === 0) continue;
    // What was found before may also be the check's own error.
    const known = await standard.failures(await pdfDocumentCache(before, password));
    const added = failures.filter((failure) => !known.includes(failure));
    if (added.length === 0) continue;
    broken.push(standard);
    const names = added.map((failure) => `„${failure}“`).join(', ');
    lost.push(`${claim} gilt nicht mehr, das Kennzeichen ist entfernt. Nicht erfüllt: ${names}.`);
  }
  if (broken.length === 0) return { bytes, lost };
  const changed = await loadPdfForChange(bytes);
  const packet = readXmpPacket(changed);
  for (const { removeClaim } of broken) removeClaim(packet);
  writeXmpPacket(changed, packet);
  return { bytes: await savePdf(changed), lost };
}
