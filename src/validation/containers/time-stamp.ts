/** Reads and checks time stamps (RFC 3161): the proof of a service that certain bytes existed at a certain moment. */

import {
  ASN1_TAG,
  type Asn1Node,
  decodeAsn1String,
  decodeAsn1Time,
  decodeOid,
  derChild,
  isContextTag,
  isUniversalTag,
  parseDer,
} from '../../crypto/asn1.ts';
import { digestBytes, type HashName } from '../../crypto/digest.ts';
import { HASH_NAME_BY_OID } from '../../crypto/hash-oids.ts';
import { displayName } from '../../crypto/names.ts';
import { OIDS } from '../../crypto/oids.ts';
import { bytesEqual, toHex } from '../../formats/bytes.ts';
import {
  type IntegrityResult,
  parseSignedData,
  type SignedDataInfo,
  uncheckable,
  verifySignedData,
} from './signed-data.ts';

const TST_INFO = '1.2.840.113549.1.9.16.1.4';
const COMMON_NAME = '2.5.4.3';

class TimestampError extends Error {
  override name = 'TimestampError';
  constructor() {
    super('Das ist kein Zeitstempel.');
  }
}

export interface TimeStampInfo {
  time: Date;
  /** Who vouches for the time. */
  authority: string;
  /** Lower-case hexadecimal. */
  serial: string;
  policy: string;
  /** Empty when the digest isn't one we know. */
  hash: HashName | '';
  /** The digest of the stamped bytes. */
  imprint: Uint8Array;
  nonce: Uint8Array | null;
}

export function parseTimeStampToken(der: Uint8Array): TimeStampInfo {
  return readToken(parseSignedData(der)).info;
}

function readToken(container: SignedDataInfo): { info: TimeStampInfo; content: Uint8Array } {
  const { contentType, eContent: content, signer } = container;
  if (contentType !== TST_INFO || !content) throw new TimestampError();
  const node = parseDer(content);
  const imprint = derChild(node, 2, ASN1_TAG.SEQUENCE);
  const optional = node.children.slice(5);
  const info: TimeStampInfo = {
    time: decodeAsn1Time(derChild(node, 4, ASN1_TAG.GENERALIZED_TIME)),
    authority: signer ? displayName(signer.subject) : authorityName(optional.find((field) => isContextTag(field, 0))),
    serial: toHex(derChild(node, 3, ASN1_TAG.INTEGER).content),
    policy: decodeOid(derChild(node, 1, ASN1_TAG.OID)),
    hash: HASH_NAME_BY_OID[decodeOid(derChild(derChild(imprint, 0), 0))] ?? '',
    imprint: derChild(imprint, 1, ASN1_TAG.OCTET_STRING).content,
    nonce: optional.find((field) => isUniversalTag(field, ASN1_TAG.INTEGER))?.content ?? null,
  };
  return { info, content };
}

/** From the name in the stamp itself, which only a directory name tells. */
function authorityName(field: Asn1Node | undefined): string {
  const name = field?.children[0];
  const attributes = isContextTag(name, 4) ? name.children[0]?.children.flatMap(({ children }) => children) : [];
  const commonName = attributes?.findLast((attribute) => decodeOid(derChild(attribute, 0)) === COMMON_NAME);
  return commonName ? decodeAsn1String(derChild(commonName, 1)) : 'Zeitstempeldienst';
}

export async function verifyTimeStampToken(
  token: Uint8Array,
  stampedBytes: Uint8Array,
): Promise<{ info: TimeStampInfo; integrity: IntegrityResult }> {
  const container = parseSignedData(token);
  const { info, content } = readToken(container);
  const found = (integrity: IntegrityResult) => ({ info, integrity });
  const fail = (reason: string) => found({ ok: false, reason });
  if (!info.hash) return found(uncheckable('Das Hashverfahren des Zeitstempels wird nicht unterstützt.'));
  if (!bytesEqual(info.imprint, await digestBytes(info.hash, stampedBytes))) {
    return fail('Der Zeitstempel gehört nicht zu diesen Daten.');
  }
  // Here the enclosed content is what was signed, not the digest of something else.
  const integrity = await verifySignedData({ ...container, eContent: null }, content);
  const invalid = (reason: string) => fail(`Der Zeitstempel ist ungültig: ${reason}`);
  if (!integrity.ok && !integrity.unchecked) return invalid(integrity.reason);
  // Otherwise whoever gets somebody to sign a file of their choosing has a time stamp in that person's name.
  if (container.signedContentType !== TST_INFO) return invalid('Er wurde nicht als Zeitstempel signiert.');
  if (container.signer && !container.signer.purposes.includes(OIDS.timeStamping)) {
    return invalid('Das Zertifikat ist nicht für Zeitstempel vorgesehen.');
  }
  return found(integrity.ok ? integrity : uncheckable(`Der Zeitstempel lässt sich nicht prüfen: ${integrity.reason}`));
}
