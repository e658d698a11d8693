/** Whether a signature's certificates were revoked, and which PAdES level it reaches, by what the document holds. */

import { type Certificate, readableCertificates } from '../../crypto/certificate.ts';
import { bytesEqual, lastIndexOfText } from '../../formats/bytes.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { signedFileOf } from '../../pdf/encryption/original-file.ts';
import { breathe } from '../../pdf/pause.ts';
import { type SignatureInfo, signingTime, validTimestamp } from '../read-signatures.ts';
import { labelCertificate, type RevocationAnswer } from './answer.ts';
import { checkCrl, parseCrl } from './crl.ts';
import { readDssStreams } from './dss.ts';
import { findIssuer } from './issuers.ts';
import { checkOcspResponse, parseOcspResponse } from './ocsp.ts';

export type PadesLevel = 'B-B' | 'B-T' | 'B-LT' | 'B-LTA';

export interface LongTermInfo {
  /** One per certificate that needs an answer. "Unknown" is no answer. */
  answers: { subject: string; answer: RevocationAnswer | undefined }[];
  complete: boolean;
  revoked: boolean;
  /** Also when either time is missing. */
  revokedBeforeSigning: boolean;
  level: PadesLevel;
}

type Source = (certificate: Certificate, issuer: Certificate) => Promise<RevocationAnswer>;

/** Each is read once, when it is first asked. */
function sourcesOf<Parsed>(
  ders: readonly Uint8Array[],
  parse: (der: Uint8Array) => Parsed,
  check: (parsed: Parsed, certificate: Certificate, issuer: Certificate) => Promise<RevocationAnswer>,
): Source[] {
  return ders.map((der) => {
    let parsed: Promise<Parsed> | undefined;
    return async (certificate, issuer) => {
      parsed ??= breathe().then(() => parse(der));
      return check(await parsed, certificate, issuer);
    };
  });
}

/** Anybody can append validation data, so an older "good" in front must not hide a "revoked" behind it. */
async function findAnswer(sources: readonly Source[], certificate: Certificate, issuer: Certificate) {
  let good: RevocationAnswer | undefined;
  for (const source of sources) {
    const answer = await source(certificate, issuer).catch(() => undefined);
    if (answer?.status === 'revoked') return answer;
    if (answer?.status === 'good') good ??= answer;
  }
  return good;
}

/** Walks up from the signer's certificate and from the time stamp's; roots are never asked about. */
async function collectAnswers(signature: SignatureInfo, stored: readonly Certificate[], sources: readonly Source[]) {
  const stampCertificates = signature.timestamp?.certificates ?? [];
  const pool = [...signature.chain, ...stampCertificates, ...stored];
  const queue = [signature.certificate, stampCertificates[0]].filter((certificate) => !!certificate);
  const seen: Certificate[] = [];
  const answers: LongTermInfo['answers'] = [];
  for (const certificate of queue) {
    if (certificate.selfIssued || seen.some(({ der }) => bytesEqual(der, certificate.der))) continue;
    seen.push(certificate);
    const issuer = await findIssuer(certificate, pool);
    if (issuer) queue.push(issuer);
    if (certificate.ocspNoCheck) continue;
    const answer = issuer && (await findAnswer(sources, certificate, issuer));
    answers.push({ subject: labelCertificate(certificate, 'Zertifikat'), answer });
  }
  return answers;
}

/** Where the last document time stamp ends that seals validation data of an earlier revision; 0 without one. */
function sealedLength(bytes: Uint8Array, signatures: readonly SignatureInfo[]): number {
  const stamp = signatures.findLast(({ kind, integrity }) => kind === 'timestamp' && integrity.ok);
  const end = stamp ? lastIndexOfText(bytes, '%%EOF', stamp.revisionLength - 7) : -1;
  return stamp && end > 0 && lastIndexOfText(bytes, '/DSS', end) >= 0 ? stamp.revisionLength : 0;
}

/** For the signatures that have a certificate; document time stamps get no entry. */
export async function collectLongTermInfo(
  bytes: Uint8Array,
  signatures: readonly SignatureInfo[],
  password?: string,
): Promise<Map<SignatureInfo, LongTermInfo>> {
  const doc = await pdfDocumentCache(bytes, password);
  const stored = readableCertificates(readDssStreams(doc, 'Certs'));
  const sources = [
    ...sourcesOf(readDssStreams(doc, 'OCSPs'), parseOcspResponse, checkOcspResponse),
    ...sourcesOf(readDssStreams(doc, 'CRLs'), parseCrl, checkCrl),
  ];
  const sealed = sources.length > 0 ? sealedLength(signedFileOf(bytes), signatures) : 0;
  const infos = new Map<SignatureInfo, LongTermInfo>();
  for (const signature of signatures.filter(({ kind, certificate }) => kind === 'signature' && certificate)) {
    const answers = await collectAnswers(signature, stored, sources);
    const complete = answers.length > 0 && answers.every(({ answer }) => answer);
    const revocations = answers.flatMap(({ answer }) => (answer?.status === 'revoked' ? [answer.revokedAt] : []));
    const time = signingTime(signature);
    const stampedLevel = complete ? 'B-LT' : 'B-T';
    // A stamp says nothing about signatures that came after it.
    const isSealed = complete && signature.revisionLength < sealed;
    infos.set(signature, {
      answers,
      complete,
      revoked: revocations.length > 0,
      revokedBeforeSigning: revocations.some((revokedAt) => !revokedAt || !time || revokedAt <= time),
      level: isSealed ? 'B-LTA' : validTimestamp(signature) ? stampedLevel : 'B-B',
    });
  }
  return infos;
}
