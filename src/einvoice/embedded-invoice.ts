/** Finds the e-invoice that a PDF carries as an attachment, and checks it. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { countInvoicesIn } from '../pdf/attachments/invoice-xml.ts';
import { readTextContent } from '../pdf/text/page-text-items.ts';
import { INVOICE_ATTACHMENTS } from '../workspace/files/open-notices.ts';
import { type Invoice, InvoiceError, OutdatedInvoiceError } from './invoice.ts';
import { namesInvoice, pageDifferences } from './page-differences.ts';
import { decodeInvoiceXml, isWrittenAsDeclared, parseInvoice } from './reading/parse-invoice.ts';
import { checkInvoiceRules } from './rules/check-rules.ts';
import type { InvoiceRuleResult } from './rules/rule-values.ts';
import { checkInvoiceSchema } from './schema/schema-check.ts';

interface EmbeddedInvoice {
  invoice: Invoice;
  /** The schema first, then the business rules; null while the checks run. */
  rules: InvoiceRuleResult[] | null;
  /** The attachment as stored. */
  xml: Uint8Array;
  fileName: string;
  /** How many invoices the PDF has, which is one made of several files; 1 while the checks run. */
  count: number;
  /** What the invoice says and the pages don't; none while the checks run. */
  notOnPages: string[];
}

/** Why there is none: XML that could have been one, or that is one in a format of the past. Null without any. */
type NoInvoice = 'invalid' | 'outdated' | null;

export type InvoiceSearch = EmbeddedInvoice | NoInvoice;

interface Attachment {
  id: string;
  fileName: string;
  content?: Uint8Array | null;
}

/** Those with the usual names first. */
function xmlFiles(files: Attachment[]): Attachment[] {
  const isUsual = ({ fileName }: Attachment) => INVOICE_ATTACHMENTS.test(fileName);
  return [...files.filter(isUsual), ...files.filter((one) => !isUsual(one) && /\.xml$/i.test(one.fileName))];
}

/** Files that hang on a page as an icon. */
async function filesOnPages(proxy: PDFDocumentProxy): Promise<Attachment[]> {
  const files: Attachment[] = [];
  for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
    const annotations = await (await proxy.getPage(pageNumber)).getAnnotations();
    for (const { subtype, fileId, file } of annotations)
      if (subtype === 'FileAttachment' && fileId) files.push({ id: fileId, fileName: file.filename });
  }
  return files;
}

async function listCandidates(proxy: PDFDocumentProxy): Promise<Attachment[]> {
  const attachments = (await proxy.getAttachments()) ?? new Map();
  const all = [...attachments].map(([id, { filename, content }]): Attachment => ({ id, fileName: filename, content }));
  const listed = xmlFiles(all);
  return listed.length > 0 ? listed : xmlFiles(await filesOnPages(proxy));
}

function readInvoice(text: string): Invoice | 'invalid' | 'outdated' {
  try {
    return parseInvoice(text);
  } catch (error) {
    if (error instanceof OutdatedInvoiceError) return 'outdated';
    if (error instanceof InvoiceError) return 'invalid';
    throw error;
  }
}

/** Its bytes, in a list that is empty for other XML. */
async function invoiceIn(proxy: PDFDocumentProxy, { id, content }: Attachment): Promise<Uint8Array[]> {
  const xml = content ?? (await proxy.getAttachmentContent(id));
  return xml && typeof readInvoice(decodeInvoiceXml(xml)) === 'object' ? [xml] : [];
}

/** Longer documents hold more than an invoice. */
const MOST_PAGES = 50;

/** Undefined for a document that is too long. */
async function readPageTexts(proxy: PDFDocumentProxy): Promise<string[] | undefined> {
  if (proxy.numPages > MOST_PAGES) return undefined;
  const texts: string[] = [];
  for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
    const { items } = await readTextContent(await proxy.getPage(pageNumber));
    texts.push(items.map(({ str, hasEOL }) => (hasEOL ? `${str}\n` : str)).join(''));
  }
  return texts;
}

async function notOnPages(proxy: PDFDocumentProxy, invoice: Invoice): Promise<string[]> {
  const texts = await readPageTexts(proxy);
  return texts ? pageDifferences(invoice, texts.join('')) : [];
}

/** Whether the pages at these indices are those that show the invoice: without them the document is none any more. */
export async function areInvoicePages(proxy: PDFDocumentProxy, pageIndices: readonly number[]): Promise<boolean> {
  for (const { id, content } of await listCandidates(proxy)) {
    const xml = content ?? (await proxy.getAttachmentContent(id));
    const invoice = xml && readInvoice(decodeInvoiceXml(xml));
    if (!invoice || typeof invoice === 'string') continue;
    const texts = (await readPageTexts(proxy)) ?? [];
    const others = texts.filter((_, index) => !pageIndices.includes(index));
    return namesInvoice(invoice, texts.join('\n')) && !namesInvoice(invoice, others.join('\n'));
  }
  return false;
}

const ODD_ENCODING: InvoiceRuleResult = {
  id: 'XML',
  ok: false,
  text: 'Umlaute sind anders gespeichert, als die Datei angibt. Viele Programme lehnen sie deshalb ab.',
  level: 'error',
};

/** `onRead` gets the invoice as soon as it can be shown: the check against the schema takes a while. */
export async function findEmbeddedInvoice(
  proxy: PDFDocumentProxy,
  onRead?: (found: EmbeddedInvoice) => void,
): Promise<InvoiceSearch> {
  const candidates = await listCandidates(proxy);
  let reason: NoInvoice = candidates.length > 0 ? 'invalid' : null;
  for (const [index, { id, fileName, content }] of candidates.entries()) {
    const xml = content ?? (await proxy.getAttachmentContent(id));
    if (!xml) continue;
    const text = decodeInvoiceXml(xml);
    const invoice = readInvoice(text);
    if (invoice === 'outdated') reason = invoice;
    if (typeof invoice === 'string') continue;
    onRead?.({ invoice, rules: null, xml, fileName, count: 1, notOnPages: [] });
    const schema = await checkInvoiceSchema(text);
    const encoding = isWrittenAsDeclared(xml) ? [] : [ODD_ENCODING];
    const rules = [...encoding, ...(schema ? [schema] : []), ...checkInvoiceRules(invoice)];
    const others = await Promise.all(candidates.slice(index + 1).map((other) => invoiceIn(proxy, other)));
    const count = countInvoicesIn([xml, ...others.flat()]);
    return { invoice, rules, xml, fileName, count, notOnPages: await notOnPages(proxy, invoice) };
  }
  return reason;
}
