/**
 * The engine that opens a document knows the spellings under which programs store a password; the object library takes
 * it letter by letter. Without them a document with "µ" or "ü" in its password would show, but never save.
 */

import { decodeLatin1 } from '../../formats/bytes.ts';

/** As ISO 32000-2 asks (SASLprep): one kind of space, nothing invisible, "²" as "2". */
export function normalisedPassword(password: string): string {
  return password
    .replace(/[\p{Zs}\u200b]/gu, ' ')
    .replace(/[\u00ad\u1806\u2060\ufeff]|\u034f|\p{Variation_Selector}|\p{Join_Control}/gu, '')
    .normalize('NFKC');
}

/** The password itself first. */
export function passwordForms(password: string): string[] {
  // The first kind of AES-256 wants UTF-8, and the library makes one byte of each letter there.
  const utf8 = decodeLatin1(new TextEncoder().encode(password));
  return [...new Set([password, normalisedPassword(password), utf8])];
}
