/**
 * Puts the XML of an XFA form into the layout in which the rendering engine can save it: one stream per packet, the
 * filled-in data among them. Some files hold everything in one stream, or no data yet.
 */

import { PDFArray, type PDFDocument, PDFName, type PDFObject, PDFStream, PDFString } from '@cantoo/pdf-lib';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { decodeStreamBytes } from '../content/page-content.ts';
import { modifyPdf } from '../document.ts';
import { appendToPdf } from '../incremental-save.ts';
import { resolveDict, resolveObject, resolveText } from '../object-readers.ts';
import { PdfError } from '../pdf-error.ts';

interface XfaPacket {
  name: string;
  xml: string;
}

const EMPTY_DATA: XfaPacket = {
  name: 'datasets',
  xml: '<xfa:datasets xmlns:xfa="http://www.xfa.org/schema/xfa-data/1.0/"><xfa:data/></xfa:datasets>',
};

const MARKUP = /<!--.*?-->|<!\[CDATA\[.*?\]\]>|<\?.*?\?>|<![^>]*>|<\/[^>]*>|<[^\s/>](?:[^>"']|"[^"]*"|'[^']*')*>/gs;

const NAMESPACES = /\sxmlns(?::[^\s=]+)?\s*=\s*(?:"[^"]*"|'[^']*')/g;

const namespaceName = (declaration: string) => declaration.slice(0, declaration.indexOf('=')).trim();

/** A packet is read on its own too, so it declares what it otherwise only has from the element around it. */
function withNamespaces(tag: string, outer: readonly string[]): string {
  const own = new Set((tag.match(NAMESPACES) ?? []).map(namespaceName));
  const missing = outer.filter((declaration) => !own.has(namespaceName(declaration)));
  return tag.replace(/^<[^\s/>]+/, (start) => start + missing.join(''));
}

/**
 * The elements inside the root, with what stands before the first and from the root's end on as packets of their own.
 * Joined again they are the same document. Null when the text has no such elements.
 */
export function splitPackets(xml: string): XfaPacket[] | null {
  const starts: { at: number; tag: string }[] = [];
  let root = '';
  let end = -1;
  let depth = 0;
  for (const { 0: tag, index } of xml.matchAll(MARKUP)) {
    if (tag.startsWith('<!') || tag.startsWith('<?')) continue;
    if (tag.startsWith('</')) {
      depth--;
      end = index;
      if (depth === 0) break;
      continue;
    }
    if (depth === 0) root = tag;
    if (depth === 1) starts.push({ at: index, tag });
    if (!tag.endsWith('/>')) depth++;
  }
  if (depth !== 0 || starts.length === 0) return null;
  const outer = root.match(NAMESPACES) ?? [];
  const packets = starts.map(({ at, tag }, index) => ({
    name: /^<(?:[^\s/>:]+:)?([^\s/>]+)/.exec(tag)![1],
    xml: withNamespaces(tag, outer) + xml.slice(at + tag.length, starts[index + 1]?.at ?? end),
  }));
  return [{ name: 'xdp:xdp', xml: xml.slice(0, starts[0].at) }, ...packets, { name: '/xdp:xdp', xml: xml.slice(end) }];
}

function packetsOf(doc: PDFDocument, xfa: PDFObject | undefined): PDFObject[] | null {
  const write = ({ name, xml }: XfaPacket) => [
    PDFString.of(name),
    // One character per byte: the text keeps the encoding it declares.
    doc.context.register(doc.context.flateStream(encodeLatin1(xml))),
  ];
  if (xfa instanceof PDFStream) {
    const packets = splitPackets(decodeLatin1(decodeStreamBytes(doc, xfa) ?? new Uint8Array()));
    if (!packets) return null;
    if (!packets.some(({ name }) => name === 'datasets')) packets.splice(-1, 0, EMPTY_DATA);
    return packets.flatMap(write);
  }
  if (!(xfa instanceof PDFArray)) return null;
  const entries = xfa.asArray();
  const data = entries.findIndex((entry) => resolveText(doc, entry) === 'datasets');
  if (data < 0) return entries.length < 4 ? null : entries.toSpliced(-2, 0, ...write(EMPTY_DATA));
  // Named, but missing from the file.
  const isThere = resolveObject(doc, entries[data + 1]) instanceof PDFStream;
  return isThere ? null : entries.toSpliced(data, 2, ...write(EMPTY_DATA));
}

function separatePackets(doc: PDFDocument): void {
  const form = resolveDict(doc, doc.catalog.get(PDFName.of('AcroForm')));
  const packets = form && packetsOf(doc, resolveObject(doc, form.get(PDFName.of('XFA'))));
  if (packets) form.set(PDFName.of('XFA'), doc.context.obj(packets));
}

/** The file with its packets apart, appended where the file allows it. The same bytes when there is nothing to do. */
export async function withXfaPackets(bytes: Uint8Array, password?: string): Promise<Uint8Array> {
  try {
    return await appendToPdf(bytes, separatePackets, password);
  } catch (error) {
    if (!(error instanceof PdfError && error.kind === 'append')) throw error;
    return modifyPdf(bytes, separatePackets, password);
  }
}
