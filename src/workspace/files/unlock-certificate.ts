/** Opens documents that are encrypted for certificates: asks for the certificate file as often as needed. */

import { bytesEqual } from '../../formats/bytes.ts';
import { keepOriginal } from '../../pdf/encryption/original-file.ts';
import type { CertificateProtection } from '../../pdf/encryption/protection-record.ts';
import { askCertificate } from '../../ui/prompt-store.ts';
import { hasByteRange } from '../documents/file-marks.ts';
import type { CertificateTools, KeyHolder } from './converters.ts';

interface UnlockedDocument {
  bytes: Uint8Array;
  protection: CertificateProtection;
}

/** Serial numbers are written with and without leading zeros. */
function withoutLeadingZeros(serial: Uint8Array): Uint8Array {
  // An all-zero serial gives -1 here and keeps its last byte, so 00 00 becomes 00 and still equals
  // a plain 00. 00 8F becomes 8F, and an empty serial stays empty.
  const first = serial.findIndex((byte) => byte !== 0);
  return serial.subarray(first < 0 ? Math.max(0, serial.length - 1) : first);
}

/** One name per recipient. The document names only the issuers; one's own certificate tells more. */
export function recipientNames(
  tools: Pick<CertificateTools, 'recipients' | 'subjectName' | 'issuerName'>,
  lock: CertificateProtection['lock'],
  { certificate }: KeyHolder,
): string[] {
  const ownSerial = withoutLeadingZeros(certificate.serial);
  return tools.recipients(lock).map(({ issuerDer, serial }) => {
    // A serial number is unique only within one issuer, so both have to match before the person's
    // own subject name is shown.
    const own = bytesEqual(issuerDer, certificate.issuerDer) && bytesEqual(withoutLeadingZeros(serial), ownSerial);
    return own ? tools.subjectName(certificate) : `Zertifikat von ${tools.issuerName(issuerDer)}`;
  });
}

/** Null when the person cancels. */
export async function unlockCertificateEncrypted(
  tools: CertificateTools,
  name: string,
  bytes: Uint8Array,
): Promise<UnlockedDocument | null> {
  const unlock = async (identity: KeyHolder): Promise<UnlockedDocument> => {
    const { bytes: decrypted, lock } = await tools.decrypt(bytes, identity);
    // The encrypted file is handed over together with the very array that is returned below, and
    // only when the decrypted bytes contain a byte range.
    if (hasByteRange(decrypted)) keepOriginal(decrypted, { file: bytes, lock });
    return {
      bytes: decrypted,
      protection: { kind: 'certificates', lock, names: recipientNames(tools, lock, identity) },
    };
  };
  const remembered = tools.remembered();
  if (remembered) {
    try {
      // The await matters: without it a rejected unlock would leave this function past the catch,
      // and the person would never be asked for another certificate.
      return await unlock(remembered);
    } catch (error) {
      // Only a certificate that doesn't fit leads on to the question. Every other failure goes to
      // the caller.
      if (!tools.isWrongIdentity(error)) throw error;
    }
  }
  let problem: string | undefined;
  while (true) {
    const answer = await askCertificate(name, problem);
    if (!answer) return null;
    try {
      const identity = await tools.readIdentity(answer.file, answer.password);
      const unlocked = await unlock(identity);
      // Comes after unlock, so that a certificate which can be read but doesn't open this document
      // is not remembered.
      tools.remember(identity, answer.fileName);
      return unlocked;
    } catch (error) {
      // An error worth another try puts its message into the next prompt and the loop asks again.
      // It ends with an opened document, a cancelled prompt or an error that is thrown on.
      if (!(error instanceof Error) || !tools.isWorthAnotherTry(error)) throw error;
      problem = error.message;
    }
  }
}
