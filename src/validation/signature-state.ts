/** The one judgement that bar, panel and reports show for a signature, and for a document as a whole. */

import { type Certificate, isValidAt } from '../crypto/certificate.ts';
import { OIDS } from '../crypto/oids.ts';
import type { SignatureInfo } from './read-signatures.ts';
import { CHANGES } from './revisions/later-changes.ts';
import type { LongTermInfo } from './revocation/long-term-info.ts';
import type { EidasInfo } from './trust/qualification.ts';

/** The worst comes last. */
const STATES = ['intact', 'unchecked', 'unconfirmed', 'appended', 'changed', 'invalid'] as const;
export type SignatureState = (typeof STATES)[number];

/** Why a signature is invalid, as a sentence; undefined when it isn't. */
export function invalidReason({ integrity, timestamp }: SignatureInfo, longTerm?: LongTermInfo): string | undefined {
  if (!integrity.ok && !integrity.unchecked) return integrity.reason;
  if (timestamp && !timestamp.integrity.ok && !timestamp.integrity.unchecked) return timestamp.integrity.reason;
  return longTerm?.revokedBeforeSigning ? 'Ein Zertifikat war schon vor dem Signieren gesperrt.' : undefined;
}

/** Why a signature can't be checked. Nothing speaks against such a one. */
export function uncheckedReason({ integrity }: SignatureInfo): string | undefined {
  return integrity.ok || !integrity.unchecked ? undefined : integrity.reason;
}

const ONLY_FOR_SERVERS: readonly string[] = [OIDS.serverAuth, OIDS.clientAuth];

/** The keys of web servers may sign as such, but only to show whose server it is. */
export function isUnfit({ canSign, purposes }: Certificate): boolean {
  const isServer =
    purposes.includes(OIDS.serverAuth) && purposes.every((purpose) => ONLY_FOR_SERVERS.includes(purpose));
  return !canSign || isServer;
}

/** Why nobody vouches for the name that an intact signature gives. */
export function doubtAbout(signature: SignatureInfo): 'own' | 'unfit' | 'expired' | undefined {
  const { certificate, isOwnCertificate, certificateValidAtSigning } = signature;
  if (isOwnCertificate) return 'own';
  if (certificate && isUnfit(certificate)) return 'unfit';
  return certificateValidAtSigning === false ? 'expired' : undefined;
}

/** The later changes are more than the signer's certification allows. */
export function breaksCertification({ allowedChanges, laterChanges }: SignatureInfo): boolean {
  const kinds = new Map([
    [CHANGES.refilled, CHANGES.filling],
    [CHANGES.covering, CHANGES.comments],
  ]);
  const kind = kinds.get(laterChanges) ?? laterChanges;
  return allowedChanges !== undefined && kind > allowedChanges;
}

/** The state of the signature by itself, whatever came after it. */
function ownState(signature: SignatureInfo, longTerm?: LongTermInfo): SignatureState {
  if (invalidReason(signature, longTerm)) return 'invalid';
  if (uncheckedReason(signature)) return 'unchecked';
  return doubtAbout(signature) ? 'unconfirmed' : 'intact';
}

function laterState(signature: SignatureInfo): SignatureState {
  if (signature.coversWholeFile || signature.archivalOnlyAfter) return 'intact';
  return signature.laterChanges > CHANGES.comments || breaksCertification(signature) ? 'changed' : 'appended';
}

const worst = (states: readonly SignatureState[]) => STATES[Math.max(...states.map((state) => STATES.indexOf(state)))];

export function classifySignature(signature: SignatureInfo, longTerm?: LongTermInfo): SignatureState {
  const own = ownState(signature, longTerm);
  return own === 'unchecked' ? own : worst([own, laterState(signature)]);
}

/**
 * As bad as the worst signature, except that further signatures, comments and form entries may follow all but the last
 * one. Anybody can make a time stamp, so one that covers the file doesn't vouch for a change that came after the last
 * signature of a person.
 */
export function classifyDocument(
  signatures: readonly SignatureInfo[],
  longTerm: ReadonlyMap<SignatureInfo, LongTermInfo>,
): SignatureState {
  const hasSignature = signatures.some(({ kind }) => kind === 'signature');
  const last = signatures.findLastIndex(({ kind }) => kind === 'signature' || !hasSignature);
  const later = signatures.map((signature, index) => {
    const state = laterState(signature);
    return state === 'appended' && index < last ? 'intact' : state;
  });
  return worst([...signatures.map((signature) => ownState(signature, longTerm.get(signature))), ...later]);
}

/**
 * A certificate can be pasted into any signature, so its rating is shown only beside one that holds; and nothing is
 * qualified that was made while its certificate wasn't valid, or with one that isn't for signing.
 */
export function shownVerdicts(signature: SignatureInfo, longTerm?: LongTermInfo, eidas?: EidasInfo): EidasInfo {
  if (!eidas || invalidReason(signature, longTerm) || uncheckedReason(signature)) return {};
  const { timestamp, certificate, certificateValidAtSigning } = signature;
  const isDoubtful = certificateValidAtSigning === false || (certificate && isUnfit(certificate));
  const authority = timestamp?.certificates[0];
  const stampExpired = authority && !isValidAt(authority, timestamp.time);
  return {
    signature: isDoubtful && eidas.signature?.trusted ? undefined : eidas.signature,
    timestamp: stampExpired && eidas.timestamp?.trusted ? undefined : eidas.timestamp,
  };
}
