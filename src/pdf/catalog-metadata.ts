/** The XMP packet that describes a document. */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { decodeTextFile } from '../formats/text-decoding.ts';
import { escapeXml } from '../formats/xml.ts';
import { decodeStreamBytes } from './content/page-content.ts';
import { resolveDict, resolveText } from './object-readers.ts';

/** Packets in UTF-16 seldom begin with a mark, but always with the same sign. */
export function decodeXmp(bytes: Uint8Array): string {
  if (bytes[0] === 0x3c && bytes[1] === 0) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0 && bytes[1] === 0x3c) return new TextDecoder('utf-16be').decode(bytes);
  return decodeTextFile(bytes, 'utf-8');
}

/** An empty text when there is none or it can't be read. */
export function readXmpText(doc: PDFDocument): string {
  try {
    const bytes = decodeStreamBytes(doc, doc.catalog.get(PDFName.of('Metadata')));
    return bytes ? decodeXmp(bytes) : '';
  } catch {
    return '';
  }
}

/** XMP gives a value as an attribute or as an element; `value` is a pattern. */
export function readXmpValue(xmp: string, key: string, value: string): string | undefined {
  return new RegExp(`${key}(?:\\s*=\\s*["']|>)\\s*(${value})`).exec(xmp)?.[1].trim();
}

/** The part of PDF/A that the document says it follows. */
export function readPdfAPart(xmp: string): string | undefined {
  return readXmpValue(xmp, 'pdfaid:part', '\\d');
}

export function replaceXmp(doc: PDFDocument, text: string): void {
  const stream = doc.context.stream(new TextEncoder().encode(text), { Type: 'Metadata', Subtype: 'XML' });
  doc.catalog.set(PDFName.of('Metadata'), doc.context.register(stream));
}

/** An encrypted file can't be PDF/A. Its description must not say so, or strict readers call it broken. */
export function dropPdfAClaim(doc: PDFDocument): void {
  const text = readXmpText(doc);
  const changed = text
    .replace(/<pdfaid:(\w+)[^<>]*>[^<]*<\/pdfaid:\1>\s*/g, '')
    .replace(/\spdfaid:\w+\s*=\s*("[^"]*"|'[^']*')/g, '');
  if (changed !== text) replaceXmp(doc, changed);
}

export interface DocumentDescription {
  title: string;
  author: string;
  subject: string;
  keywords: readonly string[];
}

/** A list of texts; an empty one removes the entry. */
function xmpEntry(name: string, list: 'Alt' | 'Seq' | 'Bag', texts: readonly string[]): string {
  const filled = texts.filter(Boolean);
  if (filled.length === 0) return '';
  const language = list === 'Alt' ? ' xml:lang="x-default"' : '';
  const items = filled.map((text) => `<rdf:li${language}>${escapeXml(text)}</rdf:li>`);
  return `<${name}><rdf:${list}>${items.join('')}</rdf:${list}></${name}>`;
}

/**
 * Takes changes of the document's own entries over into the packet, where it repeats them: many readers show its title
 * first, and an author who was taken out must not stay in it. Call it before the entries change.
 */
export function describeInXmp(doc: PDFDocument, { title, author, subject, keywords }: DocumentDescription): void {
  const text = readXmpText(doc);
  const words = keywords.join(', ');
  const info = resolveDict(doc, doc.context.trailerInfo.Info);
  const isNew = (key: string, value: string) => value !== (resolveText(doc, info?.get(PDFName.of(key))) ?? '');
  const hasNewWords = isNew('Keywords', words);
  const entries: [changes: boolean, name: string, entry: string][] = [
    [isNew('Title', title), 'dc:title', xmpEntry('dc:title', 'Alt', [title])],
    [isNew('Author', author), 'dc:creator', xmpEntry('dc:creator', 'Seq', [author])],
    [isNew('Subject', subject), 'dc:description', xmpEntry('dc:description', 'Alt', [subject])],
    [hasNewWords, 'dc:subject', xmpEntry('dc:subject', 'Bag', keywords)],
    [hasNewWords, 'pdf:Keywords', words && `<pdf:Keywords>${escapeXml(words)}</pdf:Keywords>`],
  ];
  let changed = text;
  for (const [changes, name, entry] of entries) {
    if (!changes) continue;
    const start = changed.search(new RegExp(`<${name}[\\s>]`));
    const end = changed.indexOf(`</${name}>`, start);
    if (start >= 0 && end >= 0) changed = changed.slice(0, start) + entry + changed.slice(end + name.length + 3);
  }
  if (hasNewWords) {
    const attribute = `"${escapeXml(words)}"`;
    changed = changed.replace(/(\spdf:Keywords\s*=\s*)("[^"]*"|'[^']*')/, (_, name) => name + attribute);
  }
  if (changed !== text) replaceXmp(doc, changed);
}
