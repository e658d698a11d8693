/** How a document is protected when it is saved: by a password or for the owners of certificates. */

export interface Permissions {
  printing: 'highResolution' | 'lowResolution' | false;
  modifying: boolean;
  copying: boolean;
  annotating: boolean;
  fillingForms: boolean;
  contentAccessibility: boolean;
  documentAssembly: boolean;
}

/** Everything is allowed. Callers compare with this very object, so store it, never a copy. */
export const DEFAULT_PERMISSIONS: Permissions = Object.freeze({
  printing: 'highResolution',
  modifying: true,
  copying: true,
  annotating: true,
  fillingForms: true,
  contentAccessibility: true,
  documentAssembly: true,
});

export interface PasswordProtection {
  /** Absent or empty: the document opens without a password. */
  userPassword?: string;
  ownerPassword: string;
  permissions: Permissions;
}

/** What encrypting for the same people again needs. It lives in memory only. */
export interface CertificateLock {
  /** The document's secret, 20 bytes. */
  seed: Uint8Array;
  /** The secret wrapped for each recipient. */
  envelopes: Uint8Array[];
}

export interface CertificateProtection {
  kind: 'certificates';
  lock: CertificateLock;
  /** The recipients as people read them. */
  names: string[];
}

export type Protection = PasswordProtection | CertificateProtection;

export function isCertificateProtection(
  protection: Protection | null | undefined,
): protection is CertificateProtection {
  return !!protection && 'kind' in protection;
}
