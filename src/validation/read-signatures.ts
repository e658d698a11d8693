/**
 * Lists a document's signatures and checks each against its bytes and its certificate. Whether that certificate deserves
 * trust is judged from these records elsewhere.
 */

import { PDFDict, type PDFDocument, PDFInvalidObject, PDFName, PDFRef } from '@cantoo/pdf-lib';
import { type Certificate, isValidAt } from '../crypto/certificate.ts';
import { displayName } from '../crypto/names.ts';
import { changesAllowedBy, changesLeftBy, strictest } from '../pdf/certification.ts';
import { pdfDocumentCache } from '../pdf/document-cache.ts';
import { originalOf } from '../pdf/encryption/original-file.ts';
import type { Rect } from '../pdf/geometry/rect.ts';
import { resolveObject, resolveText } from '../pdf/object-readers.ts';
import { breathe } from '../pdf/pause.ts';
import { parsePdfDate } from '../pdf/pdf-strings.ts';
import { hasByteRange } from '../workspace/documents/file-marks.ts';
import {
  type IntegrityResult,
  parseSignedData,
  type SignedDataInfo,
  uncheckable,
  verifySignedData,
} from './containers/signed-data.ts';
import { verifyTimeStampToken } from './containers/time-stamp.ts';
import { findArchivedLengths } from './revisions/archival-updates.ts';
import { findLaterChanges, type LaterFindings } from './revisions/changes-since.ts';
import type { LaterNote } from './revisions/later-annotations.ts';
import { CHANGES } from './revisions/later-changes.ts';
import { isSignedBy } from './revocation/issuers.ts';
import { type FormField, fieldPageNumber, formFields, widgetRect } from './signature-fields.ts';
import { byteRangeOf, readSignedRange, type SignedRange } from './signed-range.ts';

export interface SignatureTimestamp {
  time: Date;
  authority: string;
  integrity: IntegrityResult;
  /** The authority's own first. */
  certificates: Certificate[];
}

export interface SignatureInfo {
  /** The field's fully qualified name. */
  field: string;
  /** Empty when nothing names the signer. */
  signer: string;
  certificate: Certificate | null;
  /** The signer issued the certificate themselves, whatever issuer it names. */
  isOwnCertificate: boolean;
  /** The container's other certificates. */
  chain: Certificate[];
  reason?: string;
  location?: string;
  contact?: string;
  /** "timestamp" is a document time stamp. */
  kind: 'signature' | 'timestamp';
  /** The time that the signer claims. */
  signedAt: Date | null;
  timestamped: boolean;
  /** Null, too, when it can't be read. */
  timestamp: SignatureTimestamp | null;
  subFilter: string;
  /** Counted from 1. */
  page: number | null;
  visible: boolean;
  /** Of the field on its page, in PDF units. */
  rect?: Rect;
  /** Where the signed range ends. */
  revisionLength: number;
  coversWholeFile: boolean;
  /** Every later revision only adds validation data or a valid document time stamp. */
  archivalOnlyAfter: boolean;
  integrity: IntegrityResult;
  /** Null without a certificate or a time. */
  certificateValidAtSigning: boolean | null;
  pades: boolean;
  /** One of `ALLOWS`, when the signer certified the document. */
  allowedChanges?: number;
  /** One of `CHANGES`: the most that came after the signed revision, if not only archival revisions did. */
  laterChanges: number;
  /** What came later and may change how the signed text reads. */
  laterNotes: readonly LaterNote[];
}

type Findings = Partial<SignatureInfo>;

const isBroken = (integrity: IntegrityResult) => !integrity.ok && !integrity.unchecked;
const failure = (reason: string) => ({ integrity: { ok: false, reason } as const });
const notChecked = (format: string) => ({ integrity: uncheckable(`Das Format ${format} wird nicht geprüft.`) });
const CHECKED_FORMATS = ['adbe.pkcs7.detached', 'adbe.pkcs7.sha1', 'ETSI.CAdES.detached'];
const UNREADABLE = failure('Die Signatur lässt sich nicht lesen.');

/** The time stamp, if it holds. */
export function validTimestamp({ timestamp }: Pick<SignatureInfo, 'timestamp'>): SignatureTimestamp | undefined {
  return timestamp?.integrity.ok ? timestamp : undefined;
}

/** The time that a time stamp proves, else the one that is claimed. */
export function signingTime(signature: Pick<SignatureInfo, 'timestamp' | 'signedAt'>): Date | null {
  return validTimestamp(signature)?.time ?? signature.signedAt;
}

/** The file as it was signed. */
export function signedRevision(bytes: Uint8Array, { revisionLength }: SignatureInfo): Uint8Array {
  return bytes.slice(0, revisionLength);
}

function certificatesOf({ signer, certificates }: SignedDataInfo) {
  return { certificate: signer, chain: certificates.filter((certificate) => certificate !== signer) };
}

async function readTimestamp(token: Uint8Array, stamped: Uint8Array) {
  const { info, integrity } = await verifyTimeStampToken(token, stamped);
  const { certificate, chain } = certificatesOf(parseSignedData(token));
  const certificates = certificate ? [certificate, ...chain] : chain;
  return { certificate, chain, timestamp: { time: info.time, authority: info.authority, integrity, certificates } };
}

async function checkDocumentTimestamp(range: SignedRange): Promise<Findings> {
  const found = await readTimestamp(range.container, range.signedBytes());
  const { authority, time, integrity } = found.timestamp;
  return { ...found, signer: authority, signedAt: time, integrity, timestamped: true, pades: true };
}

async function checkSignature(range: SignedRange, claimedTime: Date | null): Promise<Findings> {
  const container = parseSignedData(range.container);
  const { signer, timestamped, timestampTokens, signature } = container;
  const reading = timestampTokens.map((token) => readTimestamp(token, signature).catch(() => null));
  const stamps = (await Promise.all(reading)).flatMap((stamp) => stamp ?? []);
  const stamp = stamps.find(({ timestamp }) => isBroken(timestamp.integrity)) ?? stamps[0];
  return {
    ...certificatesOf(container),
    ...(signer && { signer: displayName(signer.subject) }),
    signedAt: claimedTime ?? container.signingTime,
    timestamped,
    timestamp: stamp?.timestamp ?? null,
    integrity: await verifySignedData(container, range.signedBytes()),
  };
}

/** `followRefs` is off for a dictionary of an earlier revision: what its references lead to today isn't signed. */
function readEntries(doc: PDFDocument, dict: PDFDict, followRefs: boolean) {
  const text = (key: string) => {
    const value = dict.get(PDFName.of(key));
    return value instanceof PDFRef && !followRefs ? undefined : resolveText(doc, value);
  };
  return {
    signer: text('Name') ?? '',
    reason: text('Reason'),
    location: text('Location'),
    contact: text('ContactInfo'),
    subFilter: text('SubFilter') ?? '',
    signedAt: parsePdfDate(text('M') ?? '') ?? null,
  };
}

async function checkValue(bytes: Uint8Array, doc: PDFDocument, value: PDFDict): Promise<Findings> {
  const [, , gapEnd = 0, rest = 0] = byteRangeOf(doc, value);
  const revisionLength = Math.max(0, gapEnd + rest);
  const range = readSignedRange(bytes, doc, value);
  if (!range) {
    const damaged = failure('Der signierte Bereich des Dokuments ist beschädigt.');
    return { ...readEntries(doc, value, true), revisionLength, ...damaged };
  }
  const { coversWholeFile } = range;
  const entries = readEntries(doc, range.dict, coversWholeFile);
  const found = {
    ...entries,
    revisionLength,
    coversWholeFile,
    pades: entries.subFilter === 'ETSI.CAdES.detached',
    allowedChanges: changesAllowedBy(doc, range.dict),
  };
  if (entries.subFilter === 'adbe.x509.rsa_sha1') {
    return { ...found, integrity: uncheckable('Das veraltete Format adbe.x509.rsa_sha1 wird nicht geprüft.') };
  }
  if (entries.subFilter === 'ETSI.RFC3161') {
    const stamp = await checkDocumentTimestamp(range).catch(() => failure('Der Zeitstempel lässt sich nicht lesen.'));
    return { ...found, kind: 'timestamp', ...stamp };
  }
  const { subFilter } = entries;
  const unreadable = CHECKED_FORMATS.includes(subFilter) || !subFilter ? UNREADABLE : notChecked(subFilter);
  return { ...found, ...(await checkSignature(range, entries.signedAt).catch(() => unreadable)) };
}

/** Undefined for an empty field. A signature that somebody has crippled is listed, not passed over. */
async function readField(bytes: Uint8Array, doc: PDFDocument, field: FormField): Promise<SignatureInfo | undefined> {
  const value = resolveObject(doc, field.dict.get(PDFName.of('V')));
  const isSigned = value instanceof PDFDict && ['ByteRange', 'Contents'].some((key) => value.has(PDFName.of(key)));
  if (!isSigned && !(value instanceof PDFInvalidObject)) return undefined;
  const rect = field.widgets[0] && widgetRect(doc, field.widgets[0].dict);
  const signature: SignatureInfo = {
    field: field.name,
    signer: '',
    certificate: null,
    isOwnCertificate: false,
    chain: [],
    kind: 'signature',
    signedAt: null,
    timestamped: false,
    timestamp: null,
    subFilter: '',
    page: fieldPageNumber(doc, field),
    visible: rect !== undefined && Math.min(rect[2] - rect[0], rect[3] - rect[1]) > 1,
    rect,
    revisionLength: 0,
    coversWholeFile: false,
    archivalOnlyAfter: false,
    certificateValidAtSigning: null,
    pades: false,
    laterChanges: CHANGES.nothing,
    laterNotes: [],
    ...UNREADABLE,
    ...(isSigned && (await checkValue(bytes, doc, value))),
  };
  signature.allowedChanges = strictest([signature.allowedChanges, changesLeftBy(doc, field.dict)]);
  const { certificate } = signature;
  const time = signingTime(signature);
  if (certificate && time) signature.certificateValidAtSigning = isValidAt(certificate, time);
  if (certificate) signature.isOwnCertificate = certificate.selfIssued || (await isSignedBy(certificate, certificate));
  return signature;
}

/** The file that was signed, and what it holds. */
async function loadSigned(shown: Uint8Array, password?: string): Promise<{ bytes: Uint8Array; doc: PDFDocument }> {
  const original = originalOf(shown);
  if (!original) return { bytes: shown, doc: await pdfDocumentCache(shown, password) };
  const { readLockedFile } = await import('../protection/encryption/encrypted-document.ts');
  return { bytes: original.file, doc: await readLockedFile(original.file, original.lock) };
}

/** Pages are drawn only where something lies on a scan or a signature has a picture, and only where there is a canvas. */
async function lookAtPictures(
  shown: Uint8Array,
  doc: PDFDocument,
  changes: readonly LaterFindings[],
  password?: string,
): Promise<void> {
  const covers = changes.flatMap(({ scanCovers }) => scanCovers);
  const pictured = changes.flatMap((change) => change.pictured);
  if (typeof document === 'undefined') return;
  if (covers.length > 0) {
    const { coversOfWriting } = await import('./revisions/covered-scans.ts');
    const hiding = await coversOfWriting(shown, covers, password);
    for (const change of changes) {
      if (change.scanCovers.some((cover) => hiding.has(cover)))
        change.change = Math.max(change.change, CHANGES.covering);
    }
  }
  if (pictured.length > 0) {
    const { readPictured } = await import('./revisions/pictured-text.ts');
    const findings = await readPictured(shown, doc, pictured, password);
    for (const change of changes) {
      const found = change.pictured.flatMap(({ widget }) => findings.get(widget) ?? []);
      change.notes = [...change.notes, ...found.flatMap(({ notes }) => notes)];
      if (found.some(({ misleads }) => misleads)) change.change = Math.max(change.change, CHANGES.covering);
    }
  }
}

/**
 * Oldest first. Fails only when the document can't be loaded; what is wrong with a signature is its `integrity`. `shown`
 * are the bytes of an open document, or of a file.
 */
export async function readSignatures(shown: Uint8Array, password?: string): Promise<SignatureInfo[]> {
  if (!hasByteRange(shown)) return [];
  const { bytes, doc } = await loadSigned(shown, password);
  const fields = new Map<SignatureInfo, FormField>();
  for (const field of formFields(doc, true).filter(({ type }) => type === 'Sig')) {
    await breathe();
    const signature = await readField(bytes, doc, field);
    if (signature) fields.set(signature, field);
  }
  const signatures = [...fields.keys()].sort((a, b) => a.revisionLength - b.revisionLength);

  const standing = signatures.filter(({ integrity }) => integrity.ok || integrity.unchecked);
  if (standing.every(({ coversWholeFile }) => coversWholeFile)) return signatures;
  const stamps = standing
    .filter(({ kind, integrity }) => kind === 'timestamp' && integrity.ok)
    .map((stamp) => ({ field: fields.get(stamp)!, end: stamp.revisionLength }));
  const lengths = standing.map(({ revisionLength }) => revisionLength);
  const archived = await findArchivedLengths(bytes, doc, lengths, stamps);
  const changes = await findLaterChanges(
    bytes,
    doc,
    lengths.filter((length) => !archived.has(length)),
  );
  await lookAtPictures(shown, doc, [...changes.values()], password);
  for (const signature of standing) {
    const { revisionLength } = signature;
    signature.archivalOnlyAfter = archived.has(revisionLength);
    const later = changes.get(revisionLength);
    signature.laterChanges = later?.change ?? CHANGES.nothing;
    signature.laterNotes = later?.notes ?? [];
  }
  return signatures;
}
