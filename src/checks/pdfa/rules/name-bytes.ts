/**
 * PDF/A wants the names of fonts, inks and tags in UTF-8. Programs that write them in the letters of their system give
 * an umlaut one byte, which reads as nothing there.
 */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { toHex } from '../../../formats/bytes.ts';
import { visitGivenNames } from '../../../pdf/objects/given-names.ts';

const strict = new TextDecoder('utf-8', { fatal: true });

/** Undefined for other letters than those of UTF-8. */
function readUtf8(name: PDFName): string | undefined {
  try {
    return strict.decode(name.asBytes());
  } catch {
    return undefined;
  }
}

const readAnyhow = (name: PDFName) => readUtf8(name) ?? new TextDecoder('windows-1252').decode(name.asBytes());

function inUtf8(name: PDFName): PDFName {
  if (readUtf8(name) !== undefined) return name;
  const bytes = new TextEncoder().encode(readAnyhow(name));
  return PDFName.of(toHex(bytes).toUpperCase().replace(/../g, '#$&'));
}

/** Checkers take no other letters in the names of fonts, however they are written. */
const isAscii = (name: PDFName) => name.asBytes().every((byte) => byte < 0x80);

export function unreadableNames(doc: PDFDocument): string[] {
  const found = new Set<string>();
  visitGivenNames(doc, (name, _, kind) => {
    if (kind === 'font' ? !isAscii(name) : readUtf8(name) === undefined) found.add(readAnyhow(name));
  });
  return [...found];
}

export function writeNamesInUtf8(doc: PDFDocument): void {
  visitGivenNames(doc, (name, replace) => {
    const readable = inUtf8(name);
    if (readable !== name) replace(readable);
  });
}
