/**
 * PDF/A wants the names of fonts, inks and tags in UTF-8. Programs that write them in the letters of their system give
 * an umlaut one byte, which reads as nothing there.
 */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { toHex } from '../../../formats/bytes.ts';
import { visitGivenNames } from '../../../pdf/objects/given-names.ts';

const strict = new TextDecoder('utf-8', { fatal: true });

function isReadable(name: PDFName): boolean {
  const bytes = name.asBytes();
  if (bytes.every((byte) => byte < 0x80)) return true;
  try {
    strict.decode(bytes);
    return true;
  } catch {
    return false;
  }
}

function inUtf8(name: PDFName): PDFName {
  if (isReadable(name)) return name;
  const bytes = new TextEncoder().encode(new TextDecoder('windows-1252').decode(name.asBytes()));
  return PDFName.of(toHex(bytes).toUpperCase().replace(/../g, '#$&'));
}

export function unreadableNames(doc: PDFDocument): string[] {
  const found = new Set<string>();
  visitGivenNames(doc, (name) => {
    if (!isReadable(name)) found.add(new TextDecoder('windows-1252').decode(name.asBytes()));
  });
  return [...found];
}

export function writeNamesInUtf8(doc: PDFDocument): void {
  visitGivenNames(doc, (name, replace) => {
    const readable = inUtf8(name);
    if (readable !== name) replace(readable);
  });
}
