/** Runs the reading of encrypted documents in a worker. */

import { parseCertificate } from '../../crypto/certificate.ts';
import { type DecryptedDocument, decryptDocument, isPubSecDocument } from './encrypted-document.ts';

export interface DecryptionRequest {
  bytes: Uint8Array;
  /** DER of the certificate and its key. Without them the question is only whether the document needs one. */
  identity?: { certificate: Uint8Array; pkcs8: Uint8Array };
}

export type DecryptionAnswer =
  | { result: DecryptedDocument | boolean }
  /** Errors lose their class on the way. */
  | { error: { name: string; message: string } };

self.onmessage = async ({ data: { bytes, identity } }: MessageEvent<DecryptionRequest>) => {
  const answer = (message: DecryptionAnswer) => self.postMessage(message);
  try {
    if (!identity) return answer({ result: await isPubSecDocument(bytes) });
    const certificate = parseCertificate(identity.certificate);
    answer({ result: await decryptDocument(bytes, { certificate, pkcs8: identity.pkcs8 }) });
  } catch (error) {
    const { name, message } = error instanceof Error ? error : new Error(String(error));
    answer({ error: { name, message } });
  }
};
