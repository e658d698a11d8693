/** The one judgement that bar, panel and reports show for a signature, and for a document as a whole. */

import { isValidAt } from '../crypto/certificate.ts';
import type { SignatureInfo } from './read-signatures.ts';
import type { LongTermInfo } from './revocation/long-term-info.ts';
import type { EidasInfo } from './trust/qualification.ts';

export type SignatureState = 'intact' | 'appended' | 'invalid';

/** Why a signature is invalid, as a sentence; undefined when it isn't. */
export function invalidReason({ integrity, timestamp }: SignatureInfo, longTerm?: LongTermInfo): string | undefined {
  if (!integrity.ok) return integrity.reason;
  if (timestamp && !timestamp.integrity.ok) return timestamp.integrity.reason;
  return longTerm?.revokedBeforeSigning ? 'Ein Zertifikat war schon vor dem Signieren gesperrt.' : undefined;
}

export function classifySignature(signature: SignatureInfo, longTerm?: LongTermInfo): SignatureState {
  if (invalidReason(signature, longTerm)) return 'invalid';
  return signature.coversWholeFile || signature.archivalOnlyAfter ? 'intact' : 'appended';
}

/**
 * Anybody can make a time stamp, so one that covers the file doesn't vouch for a change that came after the last
 * signature of a person.
 */
export function classifyDocument(
  signatures: readonly SignatureInfo[],
  longTerm: ReadonlyMap<SignatureInfo, LongTermInfo>,
): SignatureState {
  const states = signatures.map((signature) => classifySignature(signature, longTerm.get(signature)));
  if (states.includes('invalid')) return 'invalid';
  const lastSignature = signatures.findLastIndex(({ kind }) => kind === 'signature');
  return states.slice(lastSignature).includes('appended') ? 'appended' : 'intact';
}

/**
 * A certificate can be pasted into any signature, so its rating is shown only beside one that holds; and nothing is
 * qualified that was made while its certificate wasn't valid.
 */
export function shownVerdicts(signature: SignatureInfo, longTerm?: LongTermInfo, eidas?: EidasInfo): EidasInfo {
  if (!eidas || classifySignature(signature, longTerm) === 'invalid') return {};
  const { timestamp, certificateValidAtSigning } = signature;
  const authority = timestamp?.certificates[0];
  const stampExpired = authority && !isValidAt(authority, timestamp.time);
  return {
    signature: certificateValidAtSigning === false && eidas.signature?.trusted ? undefined : eidas.signature,
    timestamp: stampExpired && eidas.timestamp?.trusted ? undefined : eidas.timestamp,
  };
}
