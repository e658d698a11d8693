/** All that the program can state about a file. It is about the bytes as given: nothing is repaired or saved. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { PDFDocumentProxy } from 'pdfjs-dist';
import { findEmbeddedInvoice } from '../../einvoice/embedded-invoice.ts';
import { profileLabel } from '../../einvoice/invoice-format.ts';
import type { InvoiceRuleResult } from '../../einvoice/rules/rule-values.ts';
import { wasEncrypted } from '../../pdf/document.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { encryptionOf } from '../../pdf/library/decryption-repairs.ts';
import { dictAt, entryAt, hasName } from '../../pdf/objects/dict-entries.ts';
import { someDict } from '../../pdf/objects/walk-dicts.ts';
import { readSignatures, type SignatureInfo } from '../../validation/read-signatures.ts';
import { attachmentNames, INVOICE_ATTACHMENTS } from '../../workspace/files/open-notices.ts';
import { checkAccessibility } from '../accessibility/check-accessibility.ts';
import type { CheckItem } from '../accessibility/check-item.ts';
import { readDocumentLanguage } from '../catalog-readers.ts';
import { type PdfaPrecheck, precheckPdfA } from '../pdfa/rules/precheck.ts';
import type { CheckedBytes } from './checked-bytes.ts';
import { type CheckedFile, describeFile } from './report-frame.ts';

export type ProtectionKind = 'password' | 'certificates' | 'none';

export interface InvoiceEvidence {
  /** The attachment's name. */
  file: string;
  profile: string;
  rules: InvoiceRuleResult[];
}

export interface ConformanceEvidence extends CheckedFile {
  pdfa: PdfaPrecheck;
  accessibility: CheckItem[];
  signatures: SignatureInfo[];
  invoice?: InvoiceEvidence;
  protection: ProtectionKind;
  /** The file came encrypted with something weaker than what the program writes. */
  hasOlderCipher: boolean;
  scripts: boolean;
  /** File names. */
  attachments: string[];
}

/** The version of the encryption dictionary. */
const AES_256 = 5;

const UNREADABLE: InvoiceRuleResult = { id: 'XML', ok: false, text: 'Die angehängte Rechnung lässt sich nicht lesen.' };

/** Also scripts that are written inside a field or an annotation. */
function hasJavaScript(doc: PDFDocument): boolean {
  return (
    !!entryAt(dictAt(doc.catalog, 'Names'), 'JavaScript') || someDict(doc, (dict) => hasName(dict, 'S', 'JavaScript'))
  );
}

async function readInvoice(proxy: PDFDocumentProxy, attachments: string[]): Promise<InvoiceEvidence | undefined> {
  const found = await findEmbeddedInvoice(proxy).catch(() => null);
  if (found && typeof found === 'object')
    return { file: found.fileName, profile: profileLabel(found.invoice), rules: found.rules ?? [] };
  // Other XML that is no invoice never said it was one.
  const file = attachments.find((name) => INVOICE_ATTACHMENTS.test(name));
  return file ? { file, profile: 'nicht lesbar', rules: [UNREADABLE] } : undefined;
}

export async function collectEvidence(
  name: string,
  checked: CheckedBytes,
  proxy: PDFDocumentProxy,
  protection: ProtectionKind,
): Promise<ConformanceEvidence> {
  const { bytes, password } = checked;
  const doc = await pdfDocumentCache(bytes, password);
  const isEncrypted = wasEncrypted(doc);
  const attachments = await attachmentNames(proxy);
  return {
    ...(await describeFile(name, checked)),
    lang: readDocumentLanguage(doc),
    pdfa: await precheckPdfA(bytes, doc, isEncrypted || protection !== 'none'),
    accessibility: await checkAccessibility({ doc, proxy }),
    signatures: await readSignatures(bytes, password),
    invoice: await readInvoice(proxy, attachments),
    // A file that opens without asking can be encrypted all the same.
    protection: protection === 'none' && isEncrypted ? 'password' : protection,
    hasOlderCipher: (encryptionOf(doc.context)?.cipher.algorithm ?? AES_256) < AES_256,
    scripts: hasJavaScript(doc),
    attachments,
  };
}
