/** The copy of a document that may go outside under the policy. The document itself stays as it is. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { readConformanceClaims } from '../../checks/conformance-claims.ts';
import { saveWithTrueClaims } from '../../checks/true-claims.ts';
import { stampHeaderFooter, stampWatermark } from '../../editing/marks/page-marks.ts';
import { RECIPIENT_WATERMARK } from '../../editing/marks/recipient-copies.ts';
import { fillWatermarkPlaceholders } from '../../editing/marks/stamp-text.ts';
import { loadPdf } from '../../pdf/document.ts';
import { encryptWithPassword } from '../../pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../../pdf/encryption/protection-record.ts';
import { claimPdfUa } from '../../pdf/metadata/xmp-claims.ts';
import { resolveDict } from '../../pdf/object-readers.ts';
import { entryAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { formatMediumDate } from '../../ui/formats.ts';
import { cleanDocument, DEFAULT_SANITIZE_OPTIONS } from '../sanitising/sanitize-document.ts';
import { readProtectionLevel, writeProtectionLevel } from './protection-level.ts';
import {
  type LevelId,
  type LevelRule,
  levelLabel,
  namesRecipient,
  PolicyError,
  type SharingPolicy,
} from './sharing-policy.ts';

interface ShareOptions {
  recipient?: string;
  /** For the copy. */
  password?: string;
  /** Today when absent. */
  date?: Date;
  /** The document is a dynamic XFA form: nobody would see what is stamped on its pages. */
  hasHiddenPages?: boolean;
}

/**
 * What the caller gets back: `level` is the one that was applied, which is the policy's standard
 * if the document had none, and `steps` are shown to the person after the copy went out.
 */
interface ShareCopy {
  bytes: Uint8Array;
  level: LevelId;
  /** What was done, as sentences. */
  steps: string[];
}

const NO_TEXTS = { left: '', center: '', right: '' };

/**
 * Gives the first reason against the copy, or undefined when it may be made. The ban comes first,
 * so nobody is asked for a password or a name that wouldn't help. The sentences append "e" to the
 * label: "Vertraulich" becomes "Vertrauliche Dokumente".
 */
function refusal(
  label: string,
  rule: LevelRule,
  { recipient, password, hasHiddenPages }: ShareOptions,
): string | undefined {
  if (rule.weitergeben === 'nein')
    return `${label}e Dokumente dürfen laut Richtlinie nicht nach außen weitergegeben werden.`;
  if (rule.weitergeben === 'verschluesselt' && !password)
    return `${label}e Dokumente gehen laut Richtlinie nur mit Kennwort nach außen.`;
  // A name is demanded only if the watermark has a place for it. Spaces alone count as no name.
  if (namesRecipient(rule) && !recipient?.trim()) return 'Für das Wasserzeichen fehlt, an wen das Dokument geht.';
  // Only a watermark the policy demands leads to a refusal here. The header with the level is left
  // out for such a form instead, see `planCopy`.
  if (rule.wasserzeichen && hasHiddenPages)
    return 'Die Richtlinie verlangt ein Wasserzeichen, das ein dynamisches XFA-Formular nicht tragen kann.';
}

async function sanitizeKeepingTitle(doc: PDFDocument): Promise<void> {
  // Has to be read before the cleaning, which removes the metadata that the title belongs to.
  const title = decodePdfText(entryAt(resolveDict(doc, doc.context.trailerInfo.Info), 'Title'));
  await cleanDocument(doc, DEFAULT_SANITIZE_OPTIONS);
  // Without a title there is nothing to put back, and the document stays as the cleaning left it.
  if (!title) return;
  doc.setTitle(title, { showInWindowTitleBar: true });
  // Its mark wants the title in the metadata as well.
  if (readConformanceClaims(doc).some((claim) => claim.startsWith('PDF/UA'))) claimPdfUa(doc);
}

interface CopyPlan {
  isCleaned: boolean;
  /** The text across each page, and the one at its top. */
  watermark?: string;
  header?: string;
}

/** What the policy does to the copy, to be said before it is made. */
export function planCopy(
  policy: SharingPolicy,
  level: LevelId,
  { recipient = '', date = new Date(), hasHiddenPages }: ShareOptions,
): CopyPlan {
  // Changes nothing and needs no document, so the dialog can call it on each render.
  // `createShareCopy` follows the same plan, which keeps the announcement and the copy in step.
  const { bereinigen, wasserzeichen } = policy.stufen[level];
  // Public copies carry no header even if the policy wants marking, and pages that nobody sees
  // aren't stamped.
  const isMarked = policy.kennzeichnen && level !== 'oeffentlich' && !hasHiddenPages;
  return {
    isCleaned: bereinigen,
    watermark: wasserzeichen
      ? fillWatermarkPlaceholders(wasserzeichen, recipient.trim(), formatMediumDate(date))
      : undefined,
    header: isMarked ? levelLabel(level).toUpperCase() : undefined,
  };
}

/** Fails with a `PolicyError` when the policy doesn't allow this copy. */
export async function createShareCopy(
  source: Uint8Array,
  documentPassword: string | undefined,
  policy: SharingPolicy,
  options: ShareOptions = {},
): Promise<ShareCopy> {
  const { password = '' } = options;
  const recipient = options.recipient?.trim() ?? '';
  const doc = await loadPdf(source, documentPassword);
  // A document without a readable level counts as the policy's standard, and all that follows, the
  // refusal included, goes by that level.
  const level = readProtectionLevel(doc) ?? policy.standard;
  const [rule, label] = [policy.stufen[level], levelLabel(level)];
  // Decided before the document is changed in any way, so a refused copy costs no more than the
  // loading.
  const reason = refusal(label, rule, options);
  if (reason) throw new PolicyError(reason);

  const plan = planCopy(policy, level, options);
  const steps: string[] = [];
  // Cleaning comes before the stamps and keywords: run later, it could remove the keywords along
  // with the other metadata.
  if (plan.isCleaned) {
    await sanitizeKeepingTitle(doc);
    steps.push('Metadaten, Skripte, Anlagen und versteckte Ebenen entfernt.');
  }
  if (plan.watermark) {
    await stampWatermark(doc, { ...RECIPIENT_WATERMARK, text: plan.watermark });
    // The keywords name the recipient only together with a watermark. For a level without one, a
    // name typed in the dialog is not written into the file.
    if (recipient) doc.setKeywords([`Ausfertigung für ${recipient}`]);
    steps.push(`Wasserzeichen „${plan.watermark}“ auf jeder Seite.`);
  }
  if (plan.header) {
    const header = { ...NO_TEXTS, right: plan.header };
    const { color } = RECIPIENT_WATERMARK;
    await stampHeaderFooter(doc, { header, footer: NO_TEXTS, size: 8, margin: 18, color, startNumber: 1 });
    steps.push(`Mit „${label}“ oben auf jeder Seite gekennzeichnet.`);
  }
  // Written even if the document had no level, so the copy states the one it was made under:
  // "geheim" falls back to "intern", and the copy then says "intern".
  writeProtectionLevel(doc, level);
  // Saved after the last change, because the claims are checked against the finished copy. What
  // had to be dropped comes back in `lost` as sentences for the steps.
  const { bytes, lost } = await saveWithTrueClaims(doc);
  steps.push(...lost);
  if (rule.weitergeben !== 'verschluesselt') return { bytes, level, steps };
  // The empty default for `password` can't get here: `refusal` has already stopped an encrypted
  // copy without a password. Encryption works on the saved bytes and is therefore last.
  const protection = { userPassword: password, ownerPassword: password, permissions: DEFAULT_PERMISSIONS };
  return {
    bytes: await encryptWithPassword(bytes, protection),
    level,
    steps: [...steps, 'Mit Kennwort verschlüsselt (AES-256).'],
  };
}
