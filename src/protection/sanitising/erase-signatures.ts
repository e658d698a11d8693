/**
 * Signatures that a change ends anyway. In the file they would only go on naming the signer, with all that a certificate
 * holds about a person.
 */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { ANNOT_FLAGS, annotFlags } from '../../pdf/annotations/annotation-look.ts';
import { deleteEntries, dictAt, dictsAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { endSignature } from '../../pdf/objects/end-signature.ts';
import { annotRect } from '../redaction/redaction-marks.ts';
import { eraseAnnotations, fieldParents } from './erase-annotations.ts';
import { eraseObjects } from './erase-objects.ts';

const NEVER_SEEN = ANNOT_FLAGS.hidden | ANNOT_FLAGS.noView;

const widgetsOf = (field: PDFDict) => [field, ...dictsAt(field, 'Kids')];

function isInSight(widget: PDFDict): boolean {
  const [x1, y1, x2, y2] = annotRect(widget) ?? [0, 0, 0, 0];
  return x2 - x1 > 1 && y2 - y1 > 1 && !(annotFlags(widget) & NEVER_SEEN);
}

const isSignature = (value: PDFDict | undefined) => !!value?.has(pdfName('ByteRange'));

/** By field, as the value of each. */
function signedFields(doc: PDFDocument): { field: PDFDict; signature: PDFDict }[] {
  return [...fieldParents(doc).keys()].flatMap((field) => {
    const signature = dictAt(field, 'V');
    return signature && isSignature(signature) ? { field, signature } : [];
  });
}

/** What they show on a page stays, as a picture. */
export function eraseSignatures(doc: PDFDocument, signatures: ReadonlySet<PDFDict>): void {
  if (signatures.size === 0) return;
  const fields = signedFields(doc).flatMap(({ field, signature }) => (signatures.has(signature) ? field : []));
  for (const field of fields) endSignature(field);
  eraseAnnotations(doc, fields.filter((field) => !widgetsOf(field).some(isInSight)).flatMap(widgetsOf));
  deleteEntries(doc.catalog, 'DSS');
  eraseObjects(doc, signatures);
}

/** Those that no page shows. Gives their number. */
export function eraseUnseenSignatures(doc: PDFDocument): number {
  const unseen = signedFields(doc).filter(({ field }) => !widgetsOf(field).some(isInSight));
  eraseSignatures(doc, new Set(unseen.map(({ signature }) => signature)));
  return unseen.length;
}
