/** What can be read in signatures and certificates: binary, with the names of people and offices between. */

import { ASN1_TAG, type Asn1Node, decodeAsn1String, parseDer } from '../../../crypto/asn1.ts';

const READABLE = /[\p{L}\p{N} .@-]{6,}/gu;
/** Older certificates write names in these; as UTF-8 their umlauts can't be read. */
const OTHER_LETTERS: readonly number[] = [ASN1_TAG.T61, ASN1_TAG.BMP, ASN1_TAG.UNIVERSAL_STRING];

function textsIn(node: Asn1Node): string[] {
  if (node.constructed) return node.children.flatMap(textsIn);
  return node.cls === 0 && OTHER_LETTERS.includes(node.tag) ? [decodeAsn1String(node)] : [];
}

function otherTexts(bytes: Uint8Array): string[] {
  try {
    return textsIn(parseDer(bytes));
  } catch {
    return [];
  }
}

export function certificateText(bytes: Uint8Array): string {
  return [...(new TextDecoder().decode(bytes).match(READABLE) ?? []), ...otherTexts(bytes)].join(' ');
}
