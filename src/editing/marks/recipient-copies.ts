/** One copy of a document for each recipient, with a watermark that names them, so that a leaked copy can be traced. */

import { saveWithTrueClaims } from '../../checks/true-claims.ts';
import { dropParts } from '../../pdf/carried-parts.ts';
import { loadPdf } from '../../pdf/document.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { breathe } from '../../pdf/pause.ts';
import { formatMediumDate } from '../../ui/formats.ts';
import { stampWatermark } from './page-marks.ts';
import { fillWatermarkPlaceholders } from './stamp-text.ts';

export interface RecipientCopy {
  name: string;
  bytes: Uint8Array;
}

export const RECIPIENT_WATERMARK = { size: 30, fit: true, opacity: 0.16, color: [0.72, 0.14, 0.24] as Rgb, angle: 45 };

/** `template` may hold {empfänger} and {datum}. Blank names are left out. */
export async function recipientCopies(
  bytes: Uint8Array,
  names: readonly string[],
  template: string,
  {
    date = formatMediumDate(new Date()),
    password,
    opacity = RECIPIENT_WATERMARK.opacity,
    onProgress,
  }: { date?: string; password?: string; opacity?: number; onProgress?: (done: number, total: number) => void } = {},
): Promise<RecipientCopy[]> {
  const copies: RecipientCopy[] = [];
  const recipients = names.map((text) => text.trim()).filter(Boolean);
  for (const name of recipients) {
    await breathe();
    const doc = await loadPdf(bytes, password);
    // Who was asked to comment, and with which note, is nothing for those outside.
    dropParts(doc, ['reviewRound']);
    const text = fillWatermarkPlaceholders(template, name, date);
    await stampWatermark(doc, { ...RECIPIENT_WATERMARK, text, opacity }, (done, pages) =>
      onProgress?.(copies.length + done / pages, recipients.length),
    );
    const keywords = doc.getKeywords();
    doc.setKeywords([...(keywords ? [keywords] : []), `Ausfertigung für ${name}`]);
    copies.push({ name, bytes: (await saveWithTrueClaims(doc)).bytes });
  }
  return copies;
}
