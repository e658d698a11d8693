/** Exports a copy of the whole document for the archive (PDF/A) or for the print shop (PDF/X-4). */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readConformanceClaims } from '../checks/conformance-claims.ts';
import { assessPdfA, makePdfA, type PdfaPart } from '../checks/pdfa/make-pdfa.ts';
import { assessPdfX, makePdfX } from '../checks/pdfx/make-pdfx.ts';
import type { PrintProfile } from '../checks/pdfx/print-profile.ts';
import { loadPdf, savePdf, wasEncrypted } from '../pdf/document.ts';
import { formatByteSize } from '../ui/formats.ts';
import { blobOf, type ExportedFile, type ExportJob, ExportRefusal } from './export-job.ts';

/** `claim` is such as "PDF/A-2b". A copy that didn't reach it is neither named nor announced as if it had. */
async function convertedFile(
  doc: PDFDocument,
  baseName: string,
  claim: string,
  notes: string[],
): Promise<ExportedFile> {
  const standard = claim.split('-')[0];
  const inName = standard.replace('/', '-');
  const isReached = readConformanceClaims(doc).includes(claim);
  const blob = blobOf(await savePdf(doc), 'application/pdf');
  return {
    name: `${baseName} (${isReached ? inName : `ohne ${inName}-Kennung`}).pdf`,
    blob,
    notice: isReached
      ? { tone: 'ok', text: `${claim} gespeichert, ${formatByteSize(blob.size)}.` }
      : {
          tone: 'error',
          text: `Die gespeicherte Kopie erfüllt ${claim} nicht. Die Gründe stehen unter „Exportieren“.`,
        },
    changes: notes.length > 0 ? { heading: `Für ${standard} angepasst`, notes } : undefined,
  };
}

export async function exportPdfA({ bytes, password, baseName }: ExportJob, part: PdfaPart): Promise<ExportedFile> {
  const doc = await loadPdf(bytes, password);
  const { ok, blockers } = assessPdfA(doc);
  if (!ok) throw new ExportRefusal(...blockers);
  return convertedFile(doc, baseName, `PDF/A-${part}b`, await makePdfA(doc, part));
}

/** `isProtected` is for a document that is decrypted only while it is open. */
export async function exportPdfX(job: ExportJob, profile: PrintProfile, isProtected: boolean): Promise<ExportedFile> {
  const doc = await loadPdf(job.bytes, job.password);
  // The bytes stay encrypted after their password was removed; a file without one only restricts its use.
  const isRestricted = job.password === undefined && wasEncrypted(doc);
  const { ok, blockers } = assessPdfX(doc, isProtected || isRestricted);
  if (!ok) throw new ExportRefusal(...blockers);
  const { changes } = await makePdfX(doc, profile, job.baseName);
  return convertedFile(doc, job.baseName, 'PDF/X-4', changes);
}
