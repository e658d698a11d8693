/** The names in certificates: who holds one, and who issued it. */

import { type Asn1Node, decodeAsn1String, decodeOid, derChild, parseDer } from './asn1.ts';

const DN_ATTRIBUTE_NAMES = {
  '2.5.4.3': 'CN',
  '2.5.4.4': 'SN',
  '2.5.4.42': 'GN',
  '2.5.4.5': 'serialNumber',
  '2.5.4.6': 'C',
  '2.5.4.7': 'L',
  '2.5.4.8': 'ST',
  '2.5.4.10': 'O',
  '2.5.4.11': 'OU',
  '2.5.4.97': 'organizationIdentifier',
  '1.2.840.113549.1.9.1': 'E',
} as const;

type DnAttribute = (typeof DN_ATTRIBUTE_NAMES)[keyof typeof DN_ATTRIBUTE_NAMES];
/** Short attribute name to text. Several values of one attribute are joined by ", ". */
export type DnAttributes = Partial<Record<DnAttribute, string>>;

export function parseDistinguishedName(name: Asn1Node): DnAttributes {
  const attributes: DnAttributes = {};
  for (const relativeName of name.children) {
    for (const attribute of relativeName.children) {
      const key = (DN_ATTRIBUTE_NAMES as Record<string, DnAttribute | undefined>)[decodeOid(derChild(attribute, 0))];
      if (!key) continue;
      const value = decodeAsn1String(derChild(attribute, 1));
      const earlier = attributes[key];
      attributes[key] = earlier === undefined ? value : `${earlier}, ${value}`;
    }
  }
  return attributes;
}

export function parseNameDer(der: Uint8Array): DnAttributes {
  return parseDistinguishedName(parseDer(der));
}

/** What a person calls the holder of that name. */
export function displayName(name: DnAttributes): string {
  const person = [name.GN, name.SN].filter(Boolean).join(' ');
  return name.CN ?? (person || name.O || name.E || 'Unbekannt');
}
