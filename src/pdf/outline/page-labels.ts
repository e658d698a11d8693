/** What each page is called beside its place: "iv", "Anhang 7". */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { flattenNumberTree, resolveDict } from '../object-readers.ts';
import { deleteEntries, dictAt, entryAt, nameAt, numberAt, pdfName } from '../objects/dict-entries.ts';
import { decodePdfText, pdfText } from '../pdf-strings.ts';

export interface PageLabel {
  prefix: string;
  /** "D", "R", "r", "A" or "a"; absent for a label without a number. */
  style?: string;
  number: number;
}

/** A new page that nobody named. */
export const NO_LABEL: PageLabel = { prefix: '', number: 1 };

/** What readers show where a document says nothing. */
export const placeLabel = (index: number): PageLabel => ({ prefix: '', style: 'D', number: index + 1 });

const follows = (label: PageLabel, before: PageLabel | undefined) =>
  label.prefix === before?.prefix &&
  label.style === before.style &&
  (!label.style || label.number === before.number + 1);

const readRange = (range: PDFDict | undefined): PageLabel => ({
  prefix: decodePdfText(entryAt(range, 'P')),
  style: nameAt(range, 'S'),
  number: numberAt(range, 'St') ?? 1,
});

/** One for each page; undefined when the pages are simply counted. */
export function readPageLabels(doc: PDFDocument): PageLabel[] | undefined {
  const ranges = flattenNumberTree(doc, dictAt(doc.catalog, 'PageLabels'));
  if (ranges.size === 0) return undefined;
  let [first, label] = [0, NO_LABEL];
  const labels = doc.getPageIndices().map((index) => {
    if (ranges.has(index)) [first, label] = [index, readRange(resolveDict(doc, ranges.get(index)))];
    return { ...label, number: label.number + index - first };
  });
  return isCounted(labels) ? undefined : labels;
}

const isCounted = (labels: readonly PageLabel[]) =>
  labels.every(({ prefix, style, number }, index) => !prefix && style === 'D' && number === index + 1);

export function writePageLabels(doc: PDFDocument, labels: readonly PageLabel[]): void {
  const ranges = labels.flatMap((label, index) => {
    if (follows(label, labels[index - 1])) return [];
    const { prefix, style, number } = label;
    return [
      index,
      { S: style, P: prefix ? pdfText(prefix) : undefined, St: style && number !== 1 ? number : undefined },
    ];
  });
  if (isCounted(labels)) deleteEntries(doc.catalog, 'PageLabels');
  else doc.catalog.set(pdfName('PageLabels'), doc.context.register(doc.context.obj({ Nums: ranges })));
}
