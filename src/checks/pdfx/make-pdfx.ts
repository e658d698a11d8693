/** Turns a loaded document into PDF/X-4 for a print shop's profile, in place. Saving it is left to the caller. */

import { type PDFDocument, PDFHeader } from '@cantoo/pdf-lib';
import { listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { prepareForSaving, wasEncrypted } from '../../pdf/document.ts';
import { embedSubstituteFonts } from '../../pdf/fonts/substitute-fonts.ts';
import { deleteEntries, dictAt, entryAt } from '../../pdf/objects/dict-entries.ts';
import { someDict, walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { sanitizeDocument } from '../../protection/sanitising/sanitize-document.ts';
import {
  assessment,
  type ConversionAssessment,
  commonBlockers,
  dropSignatures,
  ensureFileId,
  sentences,
} from '../pdfa/conversion.ts';
import { completeLayerConfigs, isPostScript, removeForbiddenKeys } from '../pdfa/forbidden-keys.ts';
import { dropIdleFonts, substitutionNote } from '../pdfa/missing-fonts.ts';
import { checkPdfX, isProductionMark } from './check-pdfx.ts';
import { convertDeviceRgb } from './convert-device-rgb.ts';
import { flattenPrintables } from './flatten-printables.ts';
import { setTrimBoxes } from './page-boxes.ts';
import { dropPdfXClaim, setOutputIntent, writePdfXMetadata } from './print-metadata.ts';
import type { PrintProfile } from './print-profile.ts';

/** `isEncrypted` is for a document that is decrypted while it is open. */
export function assessPdfX(doc: PDFDocument, isEncrypted = wasEncrypted(doc)): ConversionAssessment {
  // A check that doesn't apply passes `false` instead of a sentence. PostScript is looked for in
  // streams only, so a plain dictionary that resembles such a part doesn't block the conversion.
  return assessment(
    sentences(
      isEncrypted &&
        'Das Dokument ist geschützt. PDF/X erlaubt keine Verschlüsselung; bitte zuerst den Schutz entfernen.',
      ...commonBlockers(doc, 'PDF/X'),
      someDict(doc, (dict, stream) => !!stream && isPostScript(dict)) &&
        'Das Dokument enthält PostScript-Teile, die PDF/X nicht zulässt. Bitte aus der Quelle neu als PDF erzeugen.',
    ),
  );
}

/**
 * False for a count of zero, so that no note appears. The caller has built both texts by then; a
 * "0 Anlagen entfernt." is made but goes unused.
 */
const counted = (count: number, one: string, several: string) => count > 0 && (count === 1 ? one : several);

/**
 * What the list holds has to be read before sanitising, which takes the attachments out. With
 * three listed files and a count of 2 from sanitising, the list stands for 1 of those 2, so 2 - 1
 * + 3 = 4 files are reported. A list that is there but empty cancels itself out: 1 - 1 + 0 = 0,
 * and no note.
 */
function removeScriptsAndAttachments(doc: PDFDocument): string[] {
  const listed = listEmbeddedFiles(doc).length;
  const hasList = entryAt(dictAt(doc.catalog, 'Names'), 'EmbeddedFiles') !== undefined;
  const { scripts, attachments } = sanitizeDocument(doc, { javascript: true, attachments: true });
  // Sanitising counts the whole list as one.
  const files = attachments - Number(hasList) + listed;
  return sentences(
    scripts > 0 && 'Skripte und Aktionen entfernt.',
    counted(files, 'Eine Anlage entfernt.', `${files} Anlagen entfernt.`),
  );
}

/** The claim stays only where the check agrees. */
async function closingNotes(doc: PDFDocument, { description, condition }: PrintProfile): Promise<string[]> {
  // Both steps alter the document, so they come before the check: its findings then describe the
  // state that is handed back.
  await prepareForSaving(doc);
  dropIdleFonts(doc);
  // Encryption is ruled out here by assumption. It is `assessPdfX` that asks about it, and nothing
  // in `makePdfX` calls that, so the caller has to do so first.
  const findings = checkPdfX(doc, { isEncrypted: false });
  if (findings.length > 0) {
    // Only the claim is taken back. The other changes stay in the document, and their notes still
    // stand ahead of the findings.
    dropPdfXClaim(doc);
    return [...findings, 'Die Datei trägt deshalb keine PDF/X-4-Kennung.'];
  }
  // A registered condition leads with its identifier, as in "FOGRA39 (ISO Coated v2 300% (ECI))".
  // For "Custom" the identifier would tell the reader nothing, so the description stands alone.
  const name = condition.identifier === 'Custom' ? description : `${condition.identifier} (${description})`;
  return [`Druckbedingung ${name} mit Farbprofil und PDF/X-4-Kennung ergänzt.`];
}

/** Gives notes on what changed. `readConformanceClaims` tells the caller whether the document could claim PDF/X-4. */
export async function makePdfX(
  doc: PDFDocument,
  profile: PrintProfile,
  fallbackTitle: string,
): Promise<{ changes: string[] }> {
  const fontNote = substitutionNote(await embedSubstituteFonts(doc));
  const removalNotes = removeScriptsAndAttachments(doc);
  const signatureNote = dropSignatures(doc);
  const { drawn: flattened, lost } = await flattenPrintables(doc, isProductionMark);
  const marked = await convertDeviceRgb(doc);
  // Counts just the pages that had no trim box. On the others an existing box may still be cut to
  // the bleed, without a note.
  const trimmed = setTrimBoxes(doc);
  walkDicts(doc, removeForbiddenKeys);
  completeLayerConfigs(doc);
  setOutputIntent(doc, profile);
  // This writes the PDF/X-4 claim before anything has been checked. `closingNotes` has to follow,
  // as it removes the claim again when there are findings.
  writePdfXMetadata(doc, fallbackTitle);
  doc.context.header = PDFHeader.forVersion(1, 6);
  // A version in the catalog takes precedence over the header when it is the later one, so it
  // goes, and the 1.6 set above holds.
  deleteEntries(doc.catalog, 'Version');
  ensureFileId(doc);
  // Arguments are evaluated in order, and `closingNotes` is the last. It still changes and checks
  // the document, so every conversion step has to be finished above this call.
  const changes = sentences(
    fontNote,
    ...removalNotes,
    signatureNote,
    counted(
      flattened,
      'Ein Kommentar oder Feld fest in die Seite übernommen.',
      `${flattened} Kommentare und Felder fest in die Seiten übernommen.`,
    ),
    counted(
      lost,
      'Ein Kommentar ohne eigene Darstellung entfällt.',
      `${lost} Kommentare ohne eigene Darstellung entfallen.`,
    ),
    marked > 0 && 'RGB-Farben als sRGB gekennzeichnet; die Druckerei rechnet sie mit ihrem Profil um.',
    counted(
      trimmed,
      'Endformat (TrimBox) auf einer Seite ergänzt.',
      `Endformat (TrimBox) auf ${trimmed} Seiten ergänzt.`,
    ),
    ...(await closingNotes(doc, profile)),
  );
  return { changes };
}
