/**
 * Some programs clip to a frame that ends far beyond any page, in numbers that PDF/A doesn't allow. The nearest one that
 * it does shows the same.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { changeContents } from './change-contents.ts';
import { LARGEST_INTEGER, SMALLEST_REAL } from './rules/limits.ts';

/** Others stay as they are written, with all their digits. */
export function nearest(written: string): string {
  const value = Number(written);
  if (Number.isInteger(value))
    return Math.abs(value) > LARGEST_INTEGER ? `${Math.sign(value) * LARGEST_INTEGER}` : written;
  return Math.abs(value) < SMALLEST_REAL ? '0' : written;
}

export const fitNumbers = (doc: PDFDocument) =>
  changeContents(doc, (content) =>
    parseContentOps(content).flatMap(({ start, end, operands }) => {
      if (operands.length === 0 || operands.some(({ type }) => type !== 'number')) return [];
      const written = decodeLatin1(content.subarray(start, end));
      const text = written.replace(/[+-]?(\d+\.?\d*|\.\d+)/g, nearest);
      return text === written ? [] : [{ start, end, text }];
    }),
  );
