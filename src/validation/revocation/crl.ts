/** Reads and checks the revocation lists (CRL, RFC 5280) that a document holds. Nothing is fetched. */

import {
  ASN1_TAG,
  type Asn1Node,
  decodeAsn1Time,
  decodeOid,
  derChild,
  isContextTag,
  isUniversalTag,
  parseDer,
} from '../../crypto/asn1.ts';
import { type Certificate, extensionValue, webAddresses } from '../../crypto/certificate.ts';
import { bytesEqual } from '../../formats/bytes.ts';
import {
  labelCertificate,
  type RevocationAnswer,
  RevocationError,
  readSigned,
  refuseFuture,
  serialKey,
} from './answer.ts';
import { isSignedBy, type Signed } from './issuers.ts';

/**
 * `checkCrl` needs the signed parts for the signature check, and the rest to find an entry and to
 * judge whether a missing entry means anything.
 */
export interface Crl extends Signed {
  /**
   * Kept encoded, since `checkCrl` compares it byte for byte with the issuer's subject.
   */
  issuerDer: Uint8Array;
  thisUpdate: Date;
  nextUpdate: Date | undefined;
  /** Up to a million, so they stay as they were read. */
  revoked: readonly Asn1Node[];
  extensions: readonly Asn1Node[];
}

const DELTA_LIST = '2.5.29.27';
const SCOPE = '2.5.29.28';

/**
 * Many authorities keep several lists, for other authorities, for parts of their customers, or of what changed since
 * the last one. Such a list says nothing about certificates that belong on another.
 */
function speaksFor({ extensions }: Crl, certificate: Certificate): boolean {
  const find = (wanted: string) => extensions.find((extension) => decodeOid(derChild(extension, 0)) === wanted);
  const extension = find(SCOPE);
  // A list without this extension gets an empty scope, so no field below is set and it counts for
  // the issuer's certificates in general.
  const scope = extension ? extensionValue(extension).children : [];
  const field = (number: number) => scope.find((part) => isContextTag(part, number));
  const holdsOnly = {
    place: field(0),
    holders: field(1),
    authorities: field(2),
    someReasons: field(3),
    attributes: field(5),
  };
  // The flag for the opposite kind rules a certificate out: an authority's can't be on a list of
  // holders only, nor a holder's on a list of authorities only.
  const others = certificate.isCa ? holdsOnly.holders : holdsOnly.authorities;
  // The flags are booleans whose first content byte is nonzero for true. `someReasons` counts by
  // being there at all, because a list limited to some reasons can't show that a certificate is
  // good.
  if (find(DELTA_LIST) || holdsOnly.someReasons || [others, holdsOnly.attributes].some((flag) => flag?.content[0])) {
    return false;
  }
  const places = webAddresses(holdsOnly.place);
  const { crlUrls } = certificate;
  // Addresses decide only when both sides name some; then one in common is enough.
  return places.length === 0 || crlUrls.length === 0 || places.some((place) => crlUrls.includes(place));
}

export function parseCrl(der: Uint8Array): Crl {
  const root = parseDer(der);
  const list = derChild(root, 0, ASN1_TAG.SEQUENCE);
  // The version may be left out, which moves all that follows. With it the issuer is child 2,
  // `thisUpdate` child 3 and the optional parts start at 4; without it these are 1, 2 and 3.
  const first = isUniversalTag(list.children[0], ASN1_TAG.INTEGER) ? 1 : 0;
  const optional = list.children.slice(first + 3);
  const hasNext = [ASN1_TAG.UTC_TIME, ASN1_TAG.GENERALIZED_TIME].some((tag) => isUniversalTag(optional[0], tag));
  // Without revoked certificates this may be the extensions or undefined, so the tag is checked
  // below before its children are taken.
  const revoked = optional[hasNext ? 1 : 0];
  return {
    ...readSigned(root),
    issuerDer: derChild(list, first + 1).der,
    thisUpdate: decodeAsn1Time(derChild(list, first + 2)),
    nextUpdate: hasNext ? decodeAsn1Time(optional[0]) : undefined,
    revoked: isUniversalTag(revoked, ASN1_TAG.SEQUENCE) ? revoked.children : [],
    extensions: optional.find((part) => isContextTag(part, 0))?.children[0]?.children ?? [],
  };
}

export async function checkCrl(crl: Crl, certificate: Certificate, issuer: Certificate): Promise<RevocationAnswer> {
  if (!bytesEqual(crl.issuerDer, issuer.subjectDer)) {
    throw new RevocationError('Die Sperrliste stammt nicht vom Aussteller des Zertifikats.');
  }
  if (!(await isSignedBy(issuer, crl))) throw new RevocationError('Die Signatur der Sperrliste stimmt nicht.');
  const { thisUpdate, nextUpdate } = crl;
  refuseFuture(thisUpdate);
  // The last byte is compared first, so that most entries of a long list are passed over without
  // building a hex string.
  const [wanted, lastByte] = [serialKey(certificate.serial), certificate.serial.at(-1)];
  const entry = crl.revoked.find((candidate) => {
    const serial = derChild(candidate, 0).content;
    return serial.at(-1) === lastByte && serialKey(serial) === wanted;
  });
  // An entry counts whatever the list's scope. Only silence has to be backed by `speaksFor` before
  // it may be read as "good".
  if (!entry && !speaksFor(crl, certificate)) throw new RevocationError('Die Sperrliste gilt anderen Zertifikaten.');
  const revokedAt = entry && decodeAsn1Time(derChild(entry, 1));
  return {
    status: entry ? 'revoked' : 'good',
    source: 'CRL',
    thisUpdate,
    nextUpdate,
    revokedAt,
    by: labelCertificate(issuer),
  };
}
