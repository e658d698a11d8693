/** Links to an address that says what their text doesn't, as "Kontakt" to somebody's mailbox. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { pageAnnots } from '../../../pdf/annotations/annotation-look.ts';
import { type Quad, quadRect } from '../../../pdf/geometry/quad.ts';
import { rectsOverlap } from '../../../pdf/geometry/rect.ts';
import { annotRect, coreOf } from '../redaction-marks.ts';
import { linksIn } from '../repeated-words.ts';
import { findInAddresses } from './printed-addresses.ts';
import { findSensitiveMatches, type SensitiveMatch } from './sensitive-matches.ts';

/** Others are full of numbers that only look like those of people. */
const PERSONAL = /^(?:mailto|tel|sms):/i;

/** The first find of each; marking its quad removes the link. `marked` links go anyway. */
export function findInLinks(
  doc: PDFDocument,
  pageIndex: number,
  patternIds: readonly string[],
  terms: readonly string[],
  marked: readonly Quad[],
): { quad: Quad; found: SensitiveMatch }[] {
  const areas = marked.map(quadRect);
  return linksIn(pageAnnots(doc.getPage(pageIndex))).flatMap(({ link, text }) => {
    const rect = annotRect(link);
    if (!rect || areas.some((area) => rectsOverlap(coreOf(rect), area))) return [];
    const address = text.replace(PERSONAL, '');
    const patterns = address === text ? [] : patternIds;
    const [found] = [...findSensitiveMatches(address, patterns, terms), ...findInAddresses(address, terms)];
    const [x1, y1, x2, y2] = rect;
    return found ? [{ quad: [x1, y2, x2, y2, x1, y1, x2, y1], found }] : [];
  });
}
