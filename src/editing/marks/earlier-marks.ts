/** Finds the earlier headers and footers that new ones take the place of. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { glyphsOfRun } from '../../pdf/content/page-glyphs.ts';
import { type PageRuns, readPageRuns } from '../../pdf/content/page-runs.ts';
import { findStampSpans, type StampKind, type StampPlace, type StampSpan } from '../../pdf/content/stamp-markers.ts';
import { shownOperand } from '../../pdf/content/text-runs.ts';
import { runsInSpan } from '../own-text/own-text-hits.ts';

/** `PageNumber`: the headers and footers that new page numbers at the foot replace. */
export type MarkChoice = StampKind | 'PageNumber';

/** Alone in its mark. A longer number without a word may be that of a file, or a year. */
const PAGE_NUMBER =
  /^[\s–—-]*(?:(?:Seite|Blatt|Page|S\.|Bl\.)\s*\d{1,4}|\d{1,3})(?:\s*(?:von|of|\/)\s*\d{1,4})?[\s–—-]*$/i;

function textOf(page: PageRuns, span: StampSpan): string {
  const glyphs = runsInSpan(page, span).flatMap((run) => glyphsOfRun(run, shownOperand(page.ops[run.index])));
  return glyphs.map(({ text = '' }) => text).join('');
}

/**
 * Those at these places. New page numbers also replace the ones elsewhere, where the names of annexes, for one, stay.
 */
export function findEarlierMarks(
  doc: PDFDocument,
  pageIndex: number,
  { places, hasNumber }: { places: readonly StampPlace[]; hasNumber: boolean },
): StampSpan[] {
  const there = findStampSpans(doc, pageIndex, 'HeaderFooter', places);
  const all = hasNumber ? findStampSpans(doc, pageIndex, 'HeaderFooter') : there;
  if (all.length === there.length) return there;
  const here = new Set(there.map(({ start }) => start));
  const page = readPageRuns(doc, doc.getPage(pageIndex));
  return all.filter((span) => here.has(span.start) || PAGE_NUMBER.test(textOf(page, span)));
}

/** The page numbers on a page that the program has written. */
export function pageNumberTexts(doc: PDFDocument, pageIndex: number): string[] {
  const spans = findStampSpans(doc, pageIndex, 'HeaderFooter');
  if (spans.length === 0) return [];
  const page = readPageRuns(doc, doc.getPage(pageIndex));
  return spans.map((span) => textOf(page, span)).filter((text) => PAGE_NUMBER.test(text));
}

export function findMarks(doc: PDFDocument, pageIndex: number, choice: MarkChoice): StampSpan[] {
  return choice === 'PageNumber'
    ? findEarlierMarks(doc, pageIndex, { places: ['Footer'], hasNumber: true })
    : findStampSpans(doc, pageIndex, choice);
}
