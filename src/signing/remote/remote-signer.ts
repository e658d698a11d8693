/** Reads a service's keys and turns one into a signer. Only a digest goes to the service, never the document. */

import { type Certificate, parseCertificate } from '../../crypto/certificate.ts';
import { digestBytes } from '../../crypto/digest.ts';
import { ecdsaRawToDer, isEcdsaDer } from '../../crypto/ecdsa.ts';
import { HASH_OID_BY_NAME } from '../../crypto/hash-oids.ts';
import {
  type RemoteIdentity,
  type SigningAlgorithm,
  signatureAlgorithmOid,
  signingAlgorithmFor,
} from '../../crypto/signing-identity.ts';
import { fromBase64, toBase64 } from '../../formats/bytes.ts';
import { GivenUpError } from '../../workspace/documents/document-task.ts';
import {
  callSigningService,
  probeServiceVersion,
  type SigningService,
  SigningServiceError,
  WrongSecretError,
} from './signing-service.ts';

export interface RemoteCredential {
  id: string;
  description?: string;
  certificate: Certificate;
  chain: Certificate[];
  algorithm: SigningAlgorithm;
  /** The signature algorithms that the service lists for the key; may be empty. */
  keyAlgorithms: string[];
  /** Signing needs a PIN, a one-time password, and the service sends the latter when asked. */
  pin: boolean;
  otp: boolean;
  otpOnline: boolean;
}

export interface RemoteKey {
  service: SigningService;
  credential: RemoteCredential;
}

interface CredentialInfo {
  description: string;
  key: { status?: string; algo?: string[] };
  cert: { status?: string; certificates?: string[] };
  /** Version 1. */
  PIN: { presence?: string };
  OTP: { presence?: string; type?: string };
  /** Version 2. */
  auth: { objects?: { id?: string; type?: string; generator?: string }[] };
}

export async function listCredentials(service: SigningService): Promise<string[]> {
  const body = (await probeServiceVersion(service)) === 1 ? { maxResults: 20 } : {};
  return (await callSigningService<{ credentialIDs: string[] }>(service, 'credentials/list', body)).credentialIDs ?? [];
}

function readNeeds({ PIN, OTP, auth }: Partial<CredentialInfo>, version: 1 | 2) {
  if (version === 1) {
    return { pin: PIN?.presence === 'true', otp: OTP?.presence === 'true', otpOnline: OTP?.type === 'online' };
  }
  const objects = auth?.objects ?? [];
  const otp = objects.find(({ id }) => id === 'OTP');
  return {
    // A one-time password is of the type "Password" too, and is no PIN.
    pin: objects.some((object) => object.id === 'PIN' || (object.type === 'Password' && object !== otp)),
    otp: otp !== undefined,
    otpOnline: otp?.generator === 'server' || otp?.type === 'online',
  };
}

export async function loadCredential(service: SigningService, id: string): Promise<RemoteCredential> {
  const version = await probeServiceVersion(service);
  const request = { credentialID: id, certificates: 'chain', certInfo: true, authInfo: true };
  const info = await callSigningService<CredentialInfo>(service, 'credentials/info', request);
  const { key, cert, description } = info;
  if (key?.status && key.status !== 'enabled') {
    throw new SigningServiceError('Der Signaturschlüssel ist beim Dienst gesperrt.');
  }
  const [certificate, ...chain] = (cert?.certificates ?? []).map((text) => parseCertificate(fromBase64(text)));
  if (!certificate) throw new SigningServiceError('Der Signaturdienst nennt zu diesem Schlüssel kein Zertifikat.');
  if (cert?.status && cert.status !== 'valid') {
    throw new SigningServiceError(`Das Zertifikat ist beim Dienst nicht gültig (${cert.status}).`);
  }
  const algorithm = signingAlgorithmFor(certificate);
  if (!algorithm) {
    throw new SigningServiceError(
      'Der Schlüssel dieses Zertifikats ist weder RSA noch ein elliptischer Schlüssel; damit signiert parvela nicht.',
    );
  }
  const keyAlgorithms = key?.algo ?? [];
  return {
    id,
    ...(description && { description }),
    certificate,
    chain,
    algorithm,
    keyAlgorithms,
    ...readNeeds(info, version),
  };
}

export async function requestOtp({ service, credential }: RemoteKey): Promise<void> {
  await callSigningService(service, 'credentials/sendOTP', { credentialID: credential.id });
}

function signAlgorithmFor({ algorithm, keyAlgorithms }: RemoteCredential): string {
  const wanted = signatureAlgorithmOid(algorithm);
  return keyAlgorithms.includes(wanted) ? wanted : (keyAlgorithms[0] ?? wanted);
}

interface Secrets {
  pin?: string;
  otp?: string;
}

/** Asks for a secret that the service has refused; null when the person gives up. */
type AskAgain = (refused: WrongSecretError) => Promise<string | null>;

/** The PIN and the one-time password stay inside the signer. */
export async function createRemoteSigner(
  { service, credential }: RemoteKey,
  secrets: Secrets = {},
  askAgain?: AskAgain,
): Promise<RemoteIdentity> {
  const { id: credentialID, certificate, chain, algorithm } = credential;
  if (credential.pin && !secrets.pin) throw new SigningServiceError('Der Signaturschlüssel verlangt eine PIN.');
  if (credential.otp && !secrets.otp)
    throw new SigningServiceError('Der Signaturschlüssel verlangt ein Einmalkennwort.');
  const version = await probeServiceVersion(service);
  const known = { ...secrets };

  async function authorize(asked: SigningService, hashes: string[]): Promise<string | undefined> {
    const given = Object.entries({ PIN: known.pin, OTP: known.otp }).filter(([, value]) => value);
    const hashAlgorithmOID = HASH_OID_BY_NAME[algorithm.hash];
    try {
      const answer = await callSigningService<{ SAD: string }>(asked, 'credentials/authorize', {
        credentialID,
        numSignatures: 1,
        ...(version === 1
          ? { hash: hashes, ...Object.fromEntries(given) }
          : { hashes, hashAlgorithmOID, authData: given.map(([id, value]) => ({ id, value })) }),
      });
      return answer.SAD;
    } catch (error) {
      if (!(error instanceof WrongSecretError) || !askAgain) throw error;
      const secret = await askAgain(error);
      if (secret === null) throw new GivenUpError();
      known[error.secret] = secret;
      return authorize(asked, hashes);
    }
  }

  async function sign(bytes: Uint8Array, signal?: AbortSignal): Promise<Uint8Array> {
    const asked = { ...service, signal };
    const hashes = [toBase64(await digestBytes(algorithm.hash, bytes))];
    const hashAlgorithmOID = HASH_OID_BY_NAME[algorithm.hash];
    const SAD = await authorize(asked, hashes);
    if (!SAD) throw new SigningServiceError('Der Signaturdienst hat die Signatur nicht freigegeben.');
    const { signatures } = await callSigningService<{ signatures: string[] }>(asked, 'signatures/signHash', {
      credentialID,
      SAD,
      signAlgo: signAlgorithmFor(credential),
      ...(version === 1
        ? { hash: hashes, hashAlgo: hashAlgorithmOID }
        : { hashes, hashAlgorithmOID, operationMode: 'S' }),
    });
    const text = signatures?.[0];
    if (typeof text !== 'string' || !/^[\s\d+/=A-Za-z]+$/.test(text)) {
      throw new SigningServiceError('Der Signaturdienst hat keine Signatur zurückgegeben.');
    }
    const value = fromBase64(text);
    return algorithm.name === 'ECDSA' && !isEcdsaDer(value) ? ecdsaRawToDer(value) : value;
  }
  return { certificate, chain, algorithm, sign };
}
