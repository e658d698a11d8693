/** What opening and saving need for documents that are encrypted for certificates. */

import { displayName, parseNameDer } from '../../crypto/names.ts';
import { CertificateFileError, WrongPasswordError } from '../../crypto/password-based.ts';
import { readPkcs12 } from '../../crypto/pkcs12.ts';
import type { FileIdentity } from '../../crypto/signing-identity.ts';
import { signingIdentityStore } from '../../signing/signing-identity-store.ts';
import type { CertificateTools } from '../../workspace/files/converters.ts';
import { decryptForCertificate, encryptForCertificates, isCertificateEncrypted } from './certificate-encryption.ts';
import { lockRecipients, NotEncryptedForCertificateError } from './certificate-lock.ts';

/**
 * Errors the user can answer with another password or another certificate file. What is listed
 * here reaches the caller of readIdentity with its class and message intact.
 */
const ANSWERED_BY_ANOTHER_TRY = [WrongPasswordError, CertificateFileError, NotEncryptedForCertificateError];

const isWorthAnotherTry = (error: unknown) => ANSWERED_BY_ANOTHER_TRY.some((kind) => error instanceof kind);

/**
 * Opens the certificate file with its password and lets errors out in one of the listed kinds
 * only, so isWorthAnotherTry holds for whatever this throws.
 */
async function readIdentity(file: Uint8Array, password: string): Promise<FileIdentity> {
  try {
    return await readPkcs12(file, password);
  } catch (error) {
    // Must come before the general error below, or a mistyped password would be reported as a file
    // that is no certificate file.
    if (isWorthAnotherTry(error)) throw error;
    // Damage deep inside; left as it is, the document would be called damaged.
    throw new CertificateFileError('Die Datei lässt sich nicht öffnen. Ist es eine Zertifikatsdatei (.p12, .pfx)?');
  }
}

export const certificateTools: CertificateTools<FileIdentity> = {
  isNeeded: isCertificateEncrypted,
  // Asks the store at the time of the call, so an identity remembered since this module was loaded
  // is found.
  remembered: () => signingIdentityStore.getState().identity,
  remember: (identity, fileName) => signingIdentityStore.getState().remember(identity, fileName),
  readIdentity,
  decrypt: decryptForCertificate,
  encrypt: encryptForCertificates,
  recipients: lockRecipients,
  subjectName: ({ subject }) => displayName(subject),
  // The issuer arrives as DER and has to be parsed first; the subject above is passed on as it is.
  issuerName: (issuerDer) => displayName(parseNameDer(issuerDer)),
  // Narrower than isWorthAnotherTry: a wrong password or an unreadable file says nothing about
  // whether the identity fits the document.
  isWrongIdentity: (error) => error instanceof NotEncryptedForCertificateError,
  isWorthAnotherTry,
};
