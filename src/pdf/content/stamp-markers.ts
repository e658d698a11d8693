/** Headers, footers, Bates numbers and watermarks are marked in the page, so that they can be counted and replaced. */

import { type PDFDocument, type PDFObject, PDFOperator, PDFOperatorNames, type PDFPage } from '@cantoo/pdf-lib';
import { wrapsContentOnDrawing } from '../library/private-members.ts';
import type { ContentOperand } from './content-lexer.ts';
import { type ContentOp, parseContentOps } from './content-ops.ts';
import { findMarkedSpans } from './marked-spans.ts';
import { dictEntry } from './operands.ts';
import { preparePageDrawing, readPageContent, spliceContent, writePageContent } from './page-content.ts';
import { dropUnusedResources, letterShapesIn } from './unused-resources.ts';

/** The private key of the mark's properties; its value is the kind. */
export const STAMP_MARKER_KEY = 'PARVELA';

/** Which tool made the mark. */
export type StampKind = 'HeaderFooter' | 'Bates' | 'Watermark';
/** Where it stands on the page. */
export type StampPlace = 'Header' | 'Footer' | 'Watermark';

export interface StampSpan {
  start: number;
  end: number;
}

const STAMP_KINDS: readonly StampKind[] = ['HeaderFooter', 'Bates', 'Watermark'];

export function beginStampMarker(page: PDFPage, kind: StampKind, place: StampPlace): void {
  if (wrapsContentOnDrawing(page)) preparePageDrawing(page.doc, page);
  const properties = `<</Type /Pagination /Subtype /${place} /${STAMP_MARKER_KEY} /${kind}>>`;
  page.pushOperators(PDFOperator.of(PDFOperatorNames.BeginMarkedContentSequence, ['/Artifact', properties]));
}

export function endStampMarker(page: PDFPage): void {
  page.pushOperators(PDFOperator.of(PDFOperatorNames.EndMarkedContent));
}

type MarkProperties = readonly [string, ContentOperand][];

function kindOf(properties: MarkProperties): StampKind | undefined {
  const value = dictEntry(properties, STAMP_MARKER_KEY);
  return STAMP_KINDS.find((kind) => value?.type === 'name' && value.value === kind);
}

/** Whether the operation opens one of these marks. */
export function isStampMark({ operands: [, properties] }: ContentOp): boolean {
  return properties?.type === 'dict' && kindOf(properties.entries) !== undefined;
}

/** The marks of all kinds, as byte ranges of the content. */
export function allStampSpans(ops: readonly ContentOp[]): StampSpan[] {
  return findMarkedSpans(ops, kindOf);
}

function standsAt(properties: MarkProperties, places: readonly StampPlace[]): boolean {
  const value = dictEntry(properties, 'Subtype');
  return places.some((place) => value?.type === 'name' && value.value === place);
}

function spansOfKind(content: Uint8Array, kind: StampKind, places?: readonly StampPlace[]): StampSpan[] {
  const isWanted = (properties: MarkProperties) =>
    kindOf(properties) === kind && (!places || standsAt(properties, places));
  const spans = findMarkedSpans(parseContentOps(content), (properties) => isWanted(properties) || undefined);
  return spans.filter(({ nested }) => !nested).map(({ start, end }) => ({ start, end }));
}

const MARKER_BYTES = new TextEncoder().encode(STAMP_MARKER_KEY);

/** Most pages have none; finding that out is much faster than parsing them. */
function mayHoldStamps(content: Uint8Array): boolean {
  for (let at = content.indexOf(MARKER_BYTES[0]); at >= 0; at = content.indexOf(MARKER_BYTES[0], at + 1)) {
    if (MARKER_BYTES.every((byte, index) => content[at + index] === byte)) return true;
  }
  return false;
}

/** The program's own marks of this kind, as byte ranges of the page's whole content. */
export function findStampSpans(
  doc: PDFDocument,
  pageIndex: number,
  kind: StampKind,
  places?: readonly StampPlace[],
): StampSpan[] {
  const content = readPageContent(doc, doc.getPage(pageIndex));
  return mayHoldStamps(content) ? spansOfKind(content, kind, places) : [];
}

/** For each kind the number of pages that carry it. */
export function countStampedPages(doc: PDFDocument): Record<StampKind, number> {
  const counts = { HeaderFooter: 0, Bates: 0, Watermark: 0 };
  for (const page of doc.getPages()) {
    const content = readPageContent(doc, page);
    if (!mayHoldStamps(content)) continue;
    for (const kind of STAMP_KINDS) if (spansOfKind(content, kind).length > 0) counts[kind]++;
  }
  return counts;
}

/**
 * Cuts the marks that `find` gives for a page out of the given pages (0-based; all when none are given) and counts
 * changed pages.
 */
export function removeMarks(
  doc: PDFDocument,
  find: (pageIndex: number) => StampSpan[],
  pageIndices?: readonly number[],
): number {
  let changed = 0;
  const shapes = new Set<PDFObject>();
  for (const index of new Set(pageIndices ?? doc.getPageIndices())) {
    const spans = find(index);
    if (spans.length === 0) continue;
    const page = doc.getPage(index);
    const content = readPageContent(doc, page);
    for (const { start, end } of spans) {
      for (const shape of letterShapesIn(doc, page, content.subarray(start, end))) shapes.add(shape);
    }
    const edits = spans.map((span) => ({ ...span, text: '' }));
    writePageContent(doc, page, spliceContent(content, edits));
    changed++;
  }
  if (shapes.size > 0) dropUnusedResources(doc, shapes);
  return changed;
}

export const removeStamps = (doc: PDFDocument, kind: StampKind, pageIndices?: readonly number[]): number =>
  removeMarks(doc, (index) => findStampSpans(doc, index, kind), pageIndices);
