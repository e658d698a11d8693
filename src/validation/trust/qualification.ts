/** Rates the certificates of signers and time-stamp authorities against the trusted list, as eIDAS asks. */

import { type Certificate, readableCertificates } from '../../crypto/certificate.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { type SignatureInfo, signingTime, validTimestamp } from '../read-signatures.ts';
import { readDssStreams } from '../revocation/dss.ts';
import { findIssuer, isIssuedBy } from '../revocation/issuers.ts';
import {
  entriesByKey,
  entriesBySubject,
  type TrustEntry,
  type TrustIndex,
  trustEntryCertificate,
  trustIndexOf,
} from './trust-index.ts';
import {
  EIDAS_START,
  isRecognisedStatus,
  type ServicePeriod,
  servicePeriodAt,
  type TrustCriteria,
  type TrustList,
  type TrustService,
} from './trust-list.ts';

type ServiceType = 'CA/QC' | 'TSA/QTST';

export interface Qualification {
  /** Undefined when no list knows the issuer. */
  service?: TrustService;
  /**
   * Undefined when the service is known but had no period in force at that time.
   */
  period?: ServicePeriod;
  /** The service was recognised at that time. */
  trusted: boolean;
  /**
   * For a signature this takes a qualified certificate and a device; for a time stamp, a
   * recognised service and a time since eIDAS.
   */
  qualified: boolean;
  qualifiedCertificate: boolean;
  qscd: boolean;
  kind?: 'signature' | 'seal';
  beforeEidas: boolean;
}

export interface EidasInfo {
  /** Undefined for a document time stamp. */
  signature?: Qualification;
  timestamp?: Qualification;
}

/**
 * Turns each key usage set, policy set and nested criterion into one result, then combines them as
 * assert says. Within a set everything must hold.
 */
export function matchesCriteria(certificate: Certificate, criteria: TrustCriteria): boolean {
  // Without this, an unknown condition standing alone would leave no results, and 'all' would
  // match every certificate.
  if (criteria.unknown) return false;
  const usage: readonly string[] = certificate.keyUsage;
  // A value of false asks that the usage be absent.
  const results = [
    ...(criteria.keyUsage ?? []).map((set) => set.every(({ name, value }) => usage.includes(name) === value)),
    ...(criteria.policySets ?? []).map((set) => set.every((oid) => certificate.policies.includes(oid))),
    ...(criteria.nested ?? []).map((nested) => matchesCriteria(certificate, nested)),
  ];
  if (criteria.assert === 'all') return results.every(Boolean);
  // For the results true and false, 'atLeastOne' compares true with true and matches, while 'none'
  // compares true with false and doesn't.
  return results.includes(true) === (criteria.assert === 'atLeastOne');
}

/** Before eIDAS the lists knew time-stamp services of several types, and none that was qualified. */
const isOfType = (period: ServicePeriod, type: ServiceType, anyTsa: boolean) =>
  period.type === type || (anyTsa && type === 'TSA/QTST' && period.type.startsWith('TSA'));

function isRecognised(service: TrustService, time: Date, type: ServiceType): boolean {
  const period = servicePeriodAt(service, time);
  return !!period && isRecognisedStatus(period) && isOfType(period, type, time.getTime() < EIDAS_START);
}

/** Goes up from the certificate until one is listed, or was issued by one that is. */
async function findService(
  leaf: Certificate,
  pool: readonly Certificate[],
  index: TrustIndex,
  time: Date,
  type: ServiceType,
) {
  // Any period of the right type will do, not just the one in force, so that a service that was
  // withdrawn can still be named with its status. Entries with an unreadable certificate drop out
  // here, which the non-null assertion below relies on.
  const isEligible = (entry: TrustEntry) =>
    entry.service.periods.some((period) => isOfType(period, type, true)) && trustEntryCertificate(entry) !== null;
  // Dozens of certificates stand in the lists twice, for a service of today and for one that has ended.
  const eligible = (entries: TrustEntry[]) => {
    // Recognised services sort first; the sort is stable, so the others keep the order of the
    // list.
    const rank = ({ service }: TrustEntry) => (isRecognised(service, time, type) ? 0 : 1);
    return entries.filter(isEligible).sort((a, b) => rank(a) - rank(b));
  };
  const listed = (certificate: Certificate) => eligible(entriesByKey(index, certificate)).at(0);
  // Each issuer taken from the pool leaves it, so certificates that issued one another can't keep
  // the loop going.
  let left = pool;
  for (let current: Certificate | undefined = leaf; current; ) {
    const own = listed(current);
    if (own) return own.service;
    // The list can supply the issuer itself, so a signature gets rated even when its file lacks
    // that certificate. The name only narrows the search; isIssuedBy has to confirm the match.
    // Time stamps skip this step and need a listed certificate in their own chain.
    for (const entry of type === 'CA/QC' ? eligible(entriesBySubject(index, current.issuerDer)) : []) {
      if (await isIssuedBy(trustEntryCertificate(entry)!, current, true)) return entry.service;
    }
    current = await findIssuer(current, left, (candidate) => listed(candidate) !== undefined);
    left = left.filter((candidate) => candidate !== current);
  }
  return undefined;
}

/**
 * The order is the precedence: the list's qualifiers beat what the certificate says of itself, and
 * the usage of the period comes last. A certificate of the type 'esign' with the qualifier
 * QCForESeal is a seal.
 */
function kindOf(certificate: Certificate, has: (...names: string[]) => boolean, usage: readonly string[] = []) {
  if (has('QCForESeal', 'QCForLegalPerson')) return 'seal';
  if (has('QCForESig') || certificate.qcType === 'esign') return 'signature';
  if (certificate.qcType === 'eseal') return 'seal';
  if (usage.includes('ForeSignatures')) return 'signature';
  return usage.includes('ForeSeals') ? 'seal' : undefined;
}

export async function qualifyCertificate(
  certificate: Certificate,
  pool: readonly Certificate[],
  time: Date,
  list: TrustList,
  type: ServiceType = 'CA/QC',
): Promise<Qualification> {
  const beforeEidas = time.getTime() < EIDAS_START;
  const service = await findService(certificate, pool, await trustIndexOf(list), time, type);
  if (!service) return { trusted: false, qualified: false, qualifiedCertificate: false, qscd: false, beforeEidas };

  // When no period is in force, trusted is false and no qualifiers apply, yet the service is still
  // returned so that it can be named.
  const period = servicePeriodAt(service, time);
  const trusted = isRecognised(service, time, type);
  const qualifiers = (period?.qualifications ?? [])
    .filter(({ criteria }) => matchesCriteria(certificate, criteria))
    .flatMap((qualification) => qualification.qualifiers);
  const has = (...names: string[]) => names.some((name) => qualifiers.includes(name));
  // NotQualified outweighs both the certificate's own claim and QCStatement.
  const qualifiedCertificate = trusted && !has('NotQualified') && (certificate.qualified || has('QCStatement'));
  // The list has the first word: a qualifier that grants the device wins over one that denies it,
  // and the certificate's own claim counts only when neither is there.
  const qscd =
    has('QCWithSSCD', 'QCWithQSCD', 'QCQSCDManagedOnBehalf') || (!has('QCNoSSCD', 'QCNoQSCD') && certificate.qscd);
  const qualified = type === 'TSA/QTST' ? trusted && !beforeEidas : qualifiedCertificate && qscd;
  const kind = kindOf(certificate, has, period?.usage);
  return { service, period, trusted, qualified, qualifiedCertificate, qscd, kind, beforeEidas };
}

/** Rates certificates only. Whether a verdict may be shown for its signature is `shownVerdicts`' to say. */
export async function qualifySignatures(
  bytes: Uint8Array,
  signatures: readonly SignatureInfo[],
  list: TrustList,
  password?: string,
): Promise<Map<SignatureInfo, EidasInfo>> {
  // Certificates stored in the document can fill gaps in a chain. If it can't be opened, the
  // rating goes on without them.
  const stored = await pdfDocumentCache(bytes, password).then(
    (doc) => readableCertificates(readDssStreams(doc, 'Certs')),
    () => [],
  );
  // Puts the signer's own chain before the stored certificates. Without a time it rates as of now,
  // and without a certificate it gives undefined.
  const rate = ([certificate, ...chain]: Certificate[], time: Date | null, type: ServiceType) =>
    certificate && qualifyCertificate(certificate, [...chain, ...stored], time ?? new Date(), list, type);
  const infos = new Map<SignatureInfo, EidasInfo>();
  for (const signature of signatures) {
    // Such a signature gets no entry in the map, so callers must expect get to return undefined.
    if (!signature.certificate) continue;
    const own = [signature.certificate, ...signature.chain];
    if (signature.kind === 'timestamp') {
      infos.set(signature, { timestamp: await rate(own, signature.signedAt, 'TSA/QTST') });
    } else {
      // The stamp is rated by its own certificates at its own time, apart from the signer. Without
      // a valid stamp, timestamp stays undefined.
      const stamp = validTimestamp(signature);
      infos.set(signature, {
        signature: await rate(own, signingTime(signature), 'CA/QC'),
        timestamp: stamp && (await rate(stamp.certificates, stamp.time, 'TSA/QTST')),
      });
    }
  }
  return infos;
}
