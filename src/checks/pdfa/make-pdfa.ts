/** Turns a loaded document into PDF/A-2b or PDF/A-3b in place. Saving it, as a new file, is left to the caller. */

import { type PDFDocument, PDFHeader } from '@cantoo/pdf-lib';
import { dropParts, partsThat } from '../../pdf/carried-parts.ts';
import { hasTornText, readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { wasEncrypted } from '../../pdf/document.ts';
import { subsetFonts } from '../../pdf/fonts/subsets/subset-fonts.ts';
import { embedSubstituteFonts } from '../../pdf/fonts/substitute-fonts.ts';
import { setPdfAClaim } from '../../pdf/metadata/xmp-claims.ts';
import { writeXmpPacket } from '../../pdf/metadata/xmp-packet.ts';
import { deleteEntries } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { bindPageResources } from '../../pdf/resources/stream-content.ts';
import { sanitizeDocument } from '../../protection/sanitising/sanitize-document.ts';
import { fitAnnotationsForArchive } from './archive-annotations.ts';
import { describeArchiveColors, describeInks } from './archive-colors.ts';
import { archivePacket } from './archive-metadata.ts';
import { fitObjectsForArchive } from './archive-objects.ts';
import { markAssociatedFiles } from './associated-files.ts';
import {
  assessment,
  type ConversionAssessment,
  commonBlockers,
  dropSignatures,
  ensureFileId,
  sentences,
} from './conversion.ts';
import { fitNumbers } from './fitting-numbers.ts';
import { fitValues } from './fitting-values.ts';
import { fixAppearances } from './fixed-looks.ts';
import { flattenNesting } from './flat-nesting.ts';
import { completeLayerConfigs } from './forbidden-keys.ts';
import { dropIgnoredOperations } from './ignored-operations.ts';
import { mendFonts } from './mend-fonts.ts';
import { mendJpeg2000 } from './mend-jpeg2000.ts';
import { dropIdleFonts, substitutionNote } from './missing-fonts.ts';
import { dropFaultyMetadata } from './object-metadata.ts';
import { fitInlineImages } from './rules/inline-images.ts';
import { writeNamesInUtf8 } from './rules/name-bytes.ts';
import { precheckObjects } from './rules/precheck.ts';
import { tellInksApart } from './same-inks.ts';
import { keepWrittenNotes } from './written-notes.ts';

/** Part 3 keeps attachments, part 2 removes them. */
export type PdfaPart = 2 | 3;

/** The same for both parts. */
export function assessPdfA(doc: PDFDocument): ConversionAssessment {
  return assessment(commonBlockers(doc, 'PDF/A'));
}

/** Claims the part only where the pre-check agrees; else gives what was found. `fonts` are those that stay at fault. */
async function claimWhenTrue(doc: PDFDocument, part: PdfaPart, fonts: readonly string[]): Promise<string[]> {
  const packet = archivePacket(doc, part === 3);
  setPdfAClaim(packet, part);
  writeXmpPacket(doc, packet);

  const check = async () => (await precheckObjects(doc, fonts)).checks.filter(({ ok }) => !ok);
  let failed = await check();
  // Hardly any document has such contents, and reading them all takes a while.
  if (failed.some(({ id }) => id === 'drawing' || id === 'further-entries')) {
    fitValues(doc);
    await dropIgnoredOperations(doc);
    failed = await check();
  }
  if (failed.some(({ id }) => id === 'limits')) {
    await flattenNesting(doc);
    await fitNumbers(doc);
    fitValues(doc);
    failed = await check();
  }
  if (failed.length === 0) return [];
  setPdfAClaim(packet, undefined);
  writeXmpPacket(doc, packet);
  return [
    ...failed.map(({ text, detail }) => `Nicht erfüllt: „${text}“. ${detail ?? ''}`.trim()),
    'Die Datei trägt deshalb keine PDF/A-Kennung.',
  ];
}

/**
 * Gives notes on what changed. Where something stays that PDF/A forbids, the document gets no claim and the notes say
 * why: `readConformanceClaims` tells the caller which it was.
 */
export async function makePdfA(doc: PDFDocument, part: PdfaPart = 2): Promise<string[]> {
  for (const page of doc.getPages())
    if (hasTornText(doc, page)) writePageContent(doc, page, readPageContent(doc, page));
  const substitutions = await embedSubstituteFonts(doc);
  const signatureNote = dropSignatures(doc);
  const keptNotes = keepWrittenNotes(doc, part === 3);
  await fixAppearances(doc);
  // Each takes some 200 KB as a whole, which is more than most scans.
  if (substitutions.length > 0) await subsetFonts(doc, new Set(substitutions.map(({ to }) => to)));
  const annotationNotes = fitAnnotationsForArchive(doc);
  await breathe();

  const addDefaultProfiles = await describeArchiveColors(doc);
  for (const page of doc.getPages()) bindPageResources(page);
  for (const resources of fitObjectsForArchive(doc)) addDefaultProfiles(resources);
  describeInks(doc);
  const inkNote = tellInksApart(doc);
  await fitInlineImages(doc);
  mendJpeg2000(doc);
  completeLayerConfigs(doc);
  writeNamesInUtf8(doc);
  dropFaultyMetadata(doc);
  ensureFileId(doc);
  doc.context.header = PDFHeader.forVersion(1, 7);
  deleteEntries(doc.catalog, 'Version');
  await breathe();
  if (part === 3) markAssociatedFiles(doc);
  // Both drop what nothing refers to any more, which the checks would count.
  dropParts(doc, partsThat(doc, 'archiving', 'goes'));
  sanitizeDocument(doc, { javascript: true, attachments: part === 2 });
  dropIdleFonts(doc);
  const fonts = await mendFonts(doc);

  const lockNote = wasEncrypted(doc) && 'Die Kopie ist nicht verschlüsselt; PDF/A erlaubt keine Verschlüsselung.';
  return sentences(
    substitutionNote(substitutions),
    lockNote,
    signatureNote,
    inkNote,
    keptNotes && 'Kommentare mit Ton oder Dateien bleiben als Notizen, ohne den Ton und die Dateien.',
    ...annotationNotes,
    ...(await claimWhenTrue(doc, part, fonts)),
  );
}
