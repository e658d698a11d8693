/** The print shop's ICC profile: whether it is one, what it is called, and the printing condition it stands for. */

import { decodeLatin1 } from '../../formats/bytes.ts';

interface PrintCondition {
  /** "Custom" for one that isn't registered. */
  identifier: string;
  /**
   * Absent for "Custom", and so absent from the output intent.
   */
  registry?: string;
}

export interface PrintProfile {
  bytes: Uint8Array;
  description: string;
  condition: PrintCondition;
}

/** Its message is the sentence to show. */
export class PrintProfileError extends Error {}

const REGISTRY = 'http://www.color.org';

/** The first that occurs in a description counts. */
const PRINT_CONDITIONS: [pattern: RegExp, identifier: string][] = [
  [/eciCMYK/i, 'FOGRA53'],
  [/PSO Coated v3/i, 'FOGRA51'],
  [/PSO Uncoated v3/i, 'FOGRA52'],
  [/PSO Uncoated ISO12647/i, 'FOGRA47'],
  [/ISO Coated v2/i, 'FOGRA39'],
  [/ISO Uncoated/i, 'FOGRA29'],
  [/ISO Coated(?! v)/i, 'FOGRA27'],
  [/GRACoL\s*2013|CRPC6/i, 'CRPC6'],
  [/GRACoL\s*2006/i, 'CGATS TR 006'],
  [/U\.S\. Web Coated \(SWOP\)/i, 'CGATS TR 001'],
  [/Japan Color 2001 Coated/i, 'JC200103'],
];

/**
 * The header's 128 bytes and the four of the tag count come before the first entry.
 */
const TAG_TABLE = 132;

/**
 * `subarray` stops at the end of the data, so reading beyond it gives a shorter or empty text and
 * doesn't throw.
 */
const asciiAt = (bytes: Uint8Array, offset: number, count: number) =>
  decodeLatin1(bytes.subarray(offset, offset + count));

/** Undefined for what is no ICC profile. */
export function readIccHeader(bytes: Uint8Array) {
  if (bytes.length < TAG_TABLE || asciiAt(bytes, 36, 4) !== 'acsp') return undefined;
  // Signatures are padded to four characters: "RGB " has to lose its space to compare equal to
  // "RGB".
  return { version: bytes[8], deviceClass: asciiAt(bytes, 12, 4), colorSpace: asciiAt(bytes, 16, 4).trim() };
}

function withoutEndMarks(text: string): string {
  let end = text.length;
  while (text[end - 1] === '\0') end--;
  return text.slice(0, end);
}

/** Throws where a number or a Unicode text lies beyond the end. */
function iccDescription(bytes: Uint8Array): string {
  // The bytes may be a section of a larger buffer, so the view needs their offset as well.
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  // A tag count that is too large is capped by the length of the file. A count of 2 ends the table
  // at 132 + 24 = 156.
  const tableEnd = Math.min(bytes.length, TAG_TABLE + 12 * view.getUint32(128));
  for (let tag = TAG_TABLE; tag + 12 <= tableEnd; tag += 12) {
    if (asciiAt(bytes, tag, 4) !== 'desc') continue;
    const data = view.getUint32(tag + 4);
    const type = asciiAt(bytes, data, 4);
    // The length at 8 includes the closing zero: 14 reads 13 characters from 12 on. `Math.max`
    // keeps a length of 0 from becoming -1.
    if (type === 'desc') return withoutEndMarks(asciiAt(bytes, data + 12, Math.max(0, view.getUint32(data + 8) - 1)));
    if (type !== 'mluc') continue;
    let kept = '';
    // A record is 12 bytes: language and country, then the length and the offset of its text,
    // counted from the start of the tag.
    for (let index = 0, record = data + 16; index < view.getUint32(data + 8); index++, record += 12) {
      const start = data + view.getUint32(record + 8);
      const end = start + view.getUint32(record + 4);
      // Without this, `subarray` would quietly return a cut text. It also applies to records whose
      // language is then passed over.
      if (end > bytes.length) throw new RangeError();
      // The first text that isn't empty is kept, and only an English one replaces it: "de, en"
      // gives the English text, "de, fr" the German.
      if (kept && asciiAt(bytes, record, 2) !== 'en') continue;
      kept = withoutEndMarks(new TextDecoder('utf-16be').decode(bytes.subarray(start, end)));
    }
    return kept;
  }
  return '';
}

function printConditionOf(description: string): PrintCondition {
  // A number in the description outranks the table: "Coated FOGRA39 (ISO 12647-2:2004)" gives
  // FOGRA39 without any pattern being tried.
  const digits = /FOGRA\s*(\d\d)/i.exec(description)?.[1];
  const identifier = digits ? `FOGRA${digits}` : PRINT_CONDITIONS.find(([pattern]) => pattern.test(description))?.[1];
  return identifier ? { identifier, registry: REGISTRY } : { identifier: 'Custom' };
}

export function readPrintProfile(bytes: Uint8Array): PrintProfile {
  const header = readIccHeader(bytes);
  if (!header) throw new PrintProfileError('Die Datei ist kein ICC-Farbprofil.');
  if (header.colorSpace !== 'CMYK' || header.deviceClass !== 'prtr') {
    throw new PrintProfileError(
      'Für PDF/X braucht es ein CMYK-Profil für den Druck, wie die Druckerei es angibt (zum Beispiel PSO Coated v3). Dieses Profil ist für einen Bildschirm oder ein anderes Gerät.',
    );
  }
  // Stays in place if the name is missing, blank or unreadable. It matches no pattern, so the
  // condition is then "Custom".
  let description = 'Druckprofil';
  try {
    description = iccDescription(bytes).trim() || description;
  } catch {
    // The profile serves without its name.
  }
  return { bytes, description, condition: printConditionOf(description) };
}
