/** Runs the checks once per version of a document's bytes, for every view and report that shows them. */

import { readSignatures, type SignatureInfo } from './read-signatures.ts';
import { CHANGES } from './revisions/later-changes.ts';
import { collectLongTermInfo, type LongTermInfo } from './revocation/long-term-info.ts';
import { type EidasInfo, qualifySignatures } from './trust/qualification.ts';
import type { TrustList } from './trust/trust-list.ts';

/** Both come together: a signature must not show as valid for the moment until its revocation is known. */
export interface CheckedSignatures {
  signatures: SignatureInfo[];
  longTerm: Map<SignatureInfo, LongTermInfo>;
}

/** The findings for a document in which something typed or drawn waits to be appended to the bytes that were checked. */
export function withWaitingInput({ signatures, longTerm }: CheckedSignatures): CheckedSignatures {
  const followed = signatures.map((signature) => ({
    ...signature,
    coversWholeFile: false,
    archivalOnlyAfter: false,
    laterChanges: Math.max(signature.laterChanges, CHANGES.filling),
  }));
  const infos = [...longTerm].map(([signature, info]) => [followed[signatures.indexOf(signature)], info] as const);
  return { signatures: followed, longTerm: new Map(infos) };
}

const checks = new WeakMap<Uint8Array, Promise<CheckedSignatures>>();
const ratings = new WeakMap<Uint8Array, { list: TrustList; eidas: Promise<Map<SignatureInfo, EidasInfo>> }>();

async function check(bytes: Uint8Array, password?: string): Promise<CheckedSignatures> {
  const signatures = await readSignatures(bytes, password).catch((cause) => {
    checks.delete(bytes);
    throw new Error('Die Signaturen dieses Dokuments lassen sich nicht lesen.', { cause });
  });
  if (signatures.length === 0) return { signatures, longTerm: new Map() };
  return { signatures, longTerm: await collectLongTermInfo(bytes, signatures, password).catch(() => new Map()) };
}

/** Give its results to `classifySignature`. Fails for a signed file that can't be read. */
export function checkSignatures(bytes: Uint8Array, password?: string): Promise<CheckedSignatures> {
  const checking = checks.get(bytes) ?? check(bytes, password);
  checks.set(bytes, checking);
  return checking;
}

/** Empty when the rating fails. */
export function rateSignatures(bytes: Uint8Array, list: TrustList, password?: string) {
  let rating = ratings.get(bytes);
  if (rating?.list !== list) {
    const eidas = checkSignatures(bytes, password)
      .then(({ signatures }) => qualifySignatures(bytes, signatures, list, password))
      .catch(() => new Map<SignatureInfo, EidasInfo>());
    rating = { list, eidas };
    ratings.set(bytes, rating);
  }
  return rating.eidas;
}
