/** Adds a PAdES signature to a file by appending to it, so that all that was there, and every signature, stays as it is. */

import {
  PDFBool,
  type PDFDict,
  type PDFDocument,
  PDFName,
  type PDFObject,
  type PDFPage,
  PDFRef,
} from '@cantoo/pdf-lib';
import { keepClaimsWhenSigning } from '../../checks/true-claims.ts';
import { displayName } from '../../crypto/names.ts';
import type { SigningIdentity } from '../../crypto/signing-identity.ts';
import { isEncryptedPdf, modifyPdf } from '../../pdf/document.ts';
import { pageRotation } from '../../pdf/drawing/page-placement.ts';
import { appendToPdf } from '../../pdf/incremental-save.ts';
import { encryptionOf } from '../../pdf/library/decryption-repairs.ts';
import { resolveDict, resolveObject } from '../../pdf/object-readers.ts';
import { PasswordError, PdfError } from '../../pdf/pdf-error.ts';
import { pdfDate, pdfText } from '../../pdf/pdf-strings.ts';
import { formatDateTime } from '../../ui/formats.ts';
import { viewersSeeOtherwise } from '../../validation/revisions/second-reading.ts';
import { fieldPageNumber, widgetSize } from '../../validation/signature-fields.ts';
import { isSigned } from '../../workspace/documents/file-marks.ts';
import { PLACEHOLDERS, prepareByteRange, SigningError } from './byte-range.ts';
import { buildSignatureAppearance } from './signature-appearance.ts';
import {
  addSignatureField,
  findUnsignedField,
  lockReferences,
  type SignaturePlace,
  signedForm,
} from './signature-field.ts';
import { buildSignedData } from './signed-data.ts';

/** With neither `field` nor `place` the signature is invisible. */
export interface SignOptions {
  identity: SigningIdentity;
  reason?: string;
  location?: string;
  /** The fully qualified name of an empty signature field. */
  field?: string;
  place?: SignaturePlace;
  /** Takes a sentence on what the document lost by being signed. */
  note?: (text: string) => void;
}

const PROTECTED = 'Geschützte Dokumente lassen sich nicht signieren. Entferne zuerst den Kennwortschutz.';
const PROTECTED_AND_SIGNED =
  'Das Dokument ist signiert und verschlüsselt. Ohne die Verschlüsselung würden seine Signaturen ungültig; deshalb lässt sich keine weitere hinzufügen.';
export const DYNAMIC_FORM =
  'Ein dynamisches XFA-Formular lässt sich nicht signieren. Wandle es zuerst in ein gewöhnliches PDF um.';
const AMBIGUOUS =
  'Die Datei enthält mehrere Fassungen derselben Seite oder desselben Formulars. Signiert würde womöglich nicht die, die du siehst.';

/** No stamp fits into a box that isn't larger than this. */
const MIN_STAMP_SIDE = 4;

const protectedError = (bytes: Uint8Array) => new SigningError(isSigned(bytes) ? PROTECTED_AND_SIGNED : PROTECTED);

function refuseUnsignable(bytes: Uint8Array, doc: PDFDocument): void {
  if (encryptionOf(doc.context)) throw protectedError(bytes);
  // Such a form is drawn anew from its data by each viewer; the pages that would be signed only say "please wait".
  const hasXfa = resolveDict(doc, doc.catalog.get(PDFName.of('AcroForm')))?.has(PDFName.of('XFA'));
  if (hasXfa && resolveObject(doc, doc.catalog.get(PDFName.of('NeedsRendering'))) === PDFBool.True) {
    throw new SigningError(DYNAMIC_FORM);
  }
}

/** What signing writes again must be what the person has seen, not a twin that lay hidden under the same number. */
function refuseAmbiguous(
  bytes: Uint8Array,
  doc: PDFDocument,
  page: PDFPage | undefined,
  field: (PDFObject | undefined)[],
) {
  const form = doc.catalog.get(PDFName.of('AcroForm'));
  const fields = resolveDict(doc, form)?.get(PDFName.of('Fields'));
  const touched = [doc.context.trailerInfo.Root, form, fields, page?.ref, page?.node.get(PDFName.Annots), ...field];
  const refs = touched.filter((value) => value instanceof PDFRef);
  if (viewersSeeOtherwise(bytes, doc, refs)) throw new SigningError(AMBIGUOUS);
}

async function addStamp(doc: PDFDocument, widget: PDFDict, page: PDFPage | undefined, texts: string[]): Promise<void> {
  const size = widgetSize(doc, widget);
  if (!size || Math.min(...size) <= MIN_STAMP_SIDE) {
    // Archives want every field to have a look, even one that never shows.
    const empty = doc.context.stream('', { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 0, 0], Resources: {} });
    if (!widget.has(PDFName.of('AP')))
      widget.set(PDFName.of('AP'), doc.context.obj({ N: doc.context.register(empty) }));
    return;
  }
  const rotation = page ? pageRotation(page) : 0;
  const [width, height] = rotation % 180 === 90 ? size.toReversed() : size;
  const lines = texts.filter(Boolean).map((text, index) => ({ text, strong: index === 1, muted: index !== 1 }));
  const appearance = await buildSignatureAppearance(doc, width, height, lines, rotation);
  widget.set(PDFName.of('AP'), doc.context.obj({ N: appearance }));
}

async function addSignature(bytes: Uint8Array, doc: PDFDocument, options: SignOptions): Promise<void> {
  refuseUnsignable(bytes, doc);
  const { identity, place } = options;
  const field = options.field === undefined ? undefined : findUnsignedField(doc, options.field);
  const page = field ? doc.getPages()[(fieldPageNumber(doc, field) ?? 0) - 1] : doc.getPage(place?.page ?? 0);
  refuseAmbiguous(bytes, doc, field ? undefined : page, [field?.ref, field?.widgets[0]?.ref]);

  const time = new Date();
  const name = displayName(identity.certificate.subject) || 'Unbekannt';
  const [reason, location] = [options.reason?.trim() ?? '', options.location?.trim() ?? ''];
  const locks = field && lockReferences(doc, field);
  const value = doc.context.register(
    doc.context.obj({
      Type: 'Sig',
      Filter: 'Adobe.PPKLite',
      SubFilter: 'ETSI.CAdES.detached',
      ...PLACEHOLDERS,
      M: pdfDate(time),
      Name: pdfText(name),
      ...(reason && { Reason: pdfText(reason) }),
      ...(location && { Location: pdfText(location) }),
      ...(locks && { Reference: locks }),
    }),
  );
  const form = signedForm(doc);
  field?.dict.set(PDFName.of('V'), value);
  const widget = field
    ? field.widgets[0]?.dict
    : addSignatureField(doc, form, page, place?.rect ?? [0, 0, 0, 0], value);
  if (widget) await addStamp(doc, widget, page, ['Digital signiert von', name, formatDateTime(time), reason]);
  const lost = field ? '' : keepClaimsWhenSigning(doc, isSigned(bytes));
  if (lost) options.note?.(lost);
}

async function appendSignature(bytes: Uint8Array, options: SignOptions): Promise<Uint8Array> {
  const file = await appendToPdf(bytes, (doc) => addSignature(bytes, doc, options));
  const { digest, fill } = prepareByteRange(file, bytes.length);
  return fill(await buildSignedData(options.identity, await digest(options.identity.algorithm.hash)));
}

/** Any save but an appending one ends the signature: the result must be stored as it is. */
export async function signPdf(bytes: Uint8Array, options: SignOptions): Promise<Uint8Array> {
  try {
    return await appendSignature(bytes, options);
  } catch (error) {
    if (error instanceof PasswordError) throw protectedError(bytes);
    if (!(error instanceof PdfError && error.kind === 'append')) throw error;
    if (await isEncryptedPdf(bytes)) throw protectedError(bytes);
    if (isSigned(bytes)) throw error;
    // Nothing can be appended to a damaged file; without a signature to break, it is mended first.
    return appendSignature(await modifyPdf(bytes, () => {}), options);
  }
}
