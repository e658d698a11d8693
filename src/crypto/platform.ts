/** The platform's cryptography service, which browsers give only to pages that came over a secure connection. */

export const NEEDS_SECURE_CONNECTION =
  'Verschlüsseln und Signieren gehen im Browser nur über eine sichere Verbindung. Öffne Parvela über HTTPS.';

export function platformCrypto(): SubtleCrypto {
  if (!crypto.subtle) throw new Error(NEEDS_SECURE_CONNECTION);
  return crypto.subtle;
}
