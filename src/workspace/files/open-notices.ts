/** After a document has opened: what else is in the file. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { plainFileName } from '../../formats/file-names.ts';
import { decodeXmlFile } from '../../formats/text-decoding.ts';
import { parseXml, withoutXmlDeclaration } from '../../formats/xml.ts';
import { notify } from '../../ui/notify.ts';
import { documentStore, showPanel } from '../documents/document-store.ts';

/** The names under which PDFs carry their e-invoice. */
export const INVOICE_ATTACHMENTS = /^(factur-x|zugferd-invoice|xrechnung|zugferd_invoice)\.xml$/i;

const OUTDATED_INVOICE =
  'Dieses PDF enthält Rechnungsdaten im älteren Format ZUGFeRD 1.0. Sie werden hier nicht angezeigt.';

/** ZUGFeRD up to 1.0 has elements of its own; in its drafts the first one is called like that of UBL. */
export function isOutdatedInvoice({ localName, namespaceURI }: Element): boolean {
  return (
    localName === 'CrossIndustryDocument' || (localName === 'Invoice' && /^urn:(ferd|un):/.test(namespaceURI ?? ''))
  );
}

/** In bytes; what programs add behind the end is shorter. */
const END_AREA = 2048;

/** A download that broke off opens as far as it goes, and nobody would notice that its last pages are missing. */
export function missingEndNotice(bytes: Uint8Array): string | undefined {
  let end = bytes.length;
  while (end > 0 && bytes[end - 1] <= 32) end--;
  const tail = decodeLatin1(bytes.subarray(Math.max(0, end - END_AREA), end));
  // What was appended to a finished file, such as a signature, can be cut off as well.
  const behind = /(?:startxref|%%EOF)(?!.*(?:startxref|%%EOF))(.*)/s.exec(tail)?.[1];
  if (behind !== undefined && !/\d\s+obj\b/.test(behind)) return undefined;
  return 'Das Ende der Datei fehlt. Es können Seiten, Inhalte oder Unterschriften fehlen.';
}

export function announceMissingEnd(name: string, bytes: Uint8Array): void {
  const notice = missingEndNotice(bytes);
  if (notice) notify.lasting(`${name} ist unvollständig: ${notice}`);
}

interface Attachment {
  filename: string;
  content?: Uint8Array | null;
}

/** A document that can't be asked has none. */
export async function listAttachments(proxy: PDFDocumentProxy): Promise<[id: string, Attachment][]> {
  const attachments: Map<string, Attachment> | null = await proxy.getAttachments().catch(() => null);
  return [...(attachments ?? [])].map(([id, one]) => [id, { ...one, filename: plainFileName(one.filename) }]);
}

export async function attachmentNames(proxy: PDFDocumentProxy): Promise<string[]> {
  return (await listAttachments(proxy)).map(([, { filename }]) => filename);
}

/** What a notice about the invoice offers. */
export const showingInvoice = (id: string) => ({
  label: 'Rechnung anzeigen',
  run: () => documentStore.getState().patch(id, { tool: 'invoice' }),
});

export async function announceEmbeddedInvoice(id: string, proxy: PDFDocumentProxy): Promise<void> {
  const found = (await listAttachments(proxy)).find(([, { filename }]) => INVOICE_ATTACHMENTS.test(filename));
  if (!found) return;
  const [attachmentId, { content }] = found;
  const xml = content ?? (await proxy.getAttachmentContent(attachmentId).catch(() => null));
  const root = xml && parseXml(withoutXmlDeclaration(decodeXmlFile(xml)));
  if (root && isOutdatedInvoice(root)) {
    notify.info(OUTDATED_INVOICE);
    return;
  }
  notify.info('Dieses PDF enthält eine E-Rechnung.', showingInvoice(id));
}

/** The only page of a portfolio often just says that another program is needed. */
async function opensWithAttachments(proxy: PDFDocumentProxy): Promise<boolean> {
  if ((await proxy.getPageMode()) === 'UseAttachments') return true;
  const { info } = await proxy.getMetadata();
  return 'IsCollectionPresent' in info && info.IsCollectionPresent === true;
}

export async function showRequestedAttachments(id: string, proxy: PDFDocumentProxy): Promise<void> {
  if (!(await opensWithAttachments(proxy).catch(() => false))) return;
  const { length } = await attachmentNames(proxy);
  if (length === 0) return;
  showPanel(id, 'attachments');
  const files = length === 1 ? 'Eine Datei ist' : `${length} Dateien sind`;
  notify.info(`${files} in diesem PDF enthalten. Du findest sie links unter „Anlagen“.`);
}
