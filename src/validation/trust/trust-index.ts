/** Finds the services of a trusted list by their certificates, of which only those that are hit get parsed. */

import { type Certificate, readableCertificates } from '../../crypto/certificate.ts';
import { bytesEqual, decodeLatin1, fromBase64 } from '../../formats/bytes.ts';
import { breathe } from '../../pdf/pause.ts';
import type { TrustList, TrustService } from './trust-list.ts';

export interface TrustEntry {
  service: TrustService;
  der: Uint8Array;
  spki: Uint8Array;
  /** Set on first use; null when it can't be read. */
  certificate?: Certificate | null;
}

/** By the DER of the subject's name, one character per byte. */
export type TrustIndex = Map<string, TrustEntry[]>;

/** Subject and public key, found by stepping over the elements before them. */
function certificateKeyParts(der: Uint8Array): [subject: Uint8Array, spki: Uint8Array] | undefined {
  let at = 0;
  const enter = () => {
    const first = der[at + 1];
    at += 2;
    if (first < 0x80) return first;
    let length = 0;
    for (let count = first & 0x7f; count > 0; count--) length = length * 256 + der[at++];
    return length;
  };
  const next = () => {
    const start = at;
    const length = enter();
    at += length;
    return der.subarray(start, at);
  };
  enter();
  enter();
  for (let skipped = der[at] === 0xa0 ? 5 : 4; skipped > 0; skipped--) next();
  const parts: [Uint8Array, Uint8Array] = [next(), next()];
  return at <= der.length ? parts : undefined;
}

function addService(index: TrustIndex, service: TrustService): void {
  if (!Array.isArray(service?.certificates) || !Array.isArray(service.periods)) return;
  for (const text of service.certificates) {
    try {
      const der = fromBase64(text);
      const parts = certificateKeyParts(der);
      if (!parts) continue;
      const subject = decodeLatin1(parts[0]);
      index.set(subject, [...(index.get(subject) ?? []), { service, der, spki: parts[1] }]);
    } catch {
      // One damaged certificate doesn't spoil the list.
    }
  }
}

async function buildTrustIndex({ services }: TrustList): Promise<TrustIndex> {
  const index: TrustIndex = new Map();
  for (const service of services) {
    await breathe();
    addService(index, service);
  }
  return index;
}

const trustIndexCache = new WeakMap<TrustList, Promise<TrustIndex>>();

export function trustIndexOf(list: TrustList): Promise<TrustIndex> {
  const index = trustIndexCache.get(list) ?? buildTrustIndex(list);
  trustIndexCache.set(list, index);
  return index;
}

export function entriesBySubject(index: TrustIndex, nameDer: Uint8Array): TrustEntry[] {
  return index.get(decodeLatin1(nameDer)) ?? [];
}

/** Those with this certificate's own name and key. */
export function entriesByKey(index: TrustIndex, { subjectDer, spki }: Certificate): TrustEntry[] {
  return entriesBySubject(index, subjectDer).filter((entry) => bytesEqual(entry.spki, spki));
}

export function trustEntryCertificate(entry: TrustEntry): Certificate | null {
  if (entry.certificate === undefined) entry.certificate = readableCertificates([entry.der])[0] ?? null;
  return entry.certificate;
}
