/**
 * Makes the library leave out what a later change of the file has deleted. It finds objects by reading the file from its
 * start, so that a comment which some page or tag still names would be back after the next save.
 */

import { type PDFContext, PDFDict, PDFName, PDFNumber, PDFRef, PDFXRefStreamParser } from '@cantoo/pdf-lib';
import { undoRowFilters } from '../resources/row-filters.ts';
import { type ByteStream, fileParser } from './parser.ts';
import { patch, privateMember } from './patch.ts';

interface Entry {
  ref: PDFRef;
  deleted: boolean;
}

const NEVER_AGAIN = 65535;

/** Numbers that were never used, and objects that are hidden from old readers, are called free in another way. */
function dropDeleted(context: PDFContext, entries: readonly Entry[]): void {
  for (const { ref, deleted } of entries) {
    const { objectNumber, generationNumber: next } = ref;
    if (deleted && next > 0 && next < NEVER_AGAIN) context.delete(PDFRef.of(objectNumber, next - 1));
  }
}

patch(
  fileParser,
  'maybeParseCrossRefSection',
  (original) =>
    function (this: typeof fileParser) {
      const section = original.call(this);
      if (section) dropDeleted(this.context, privateMember<Entry[][]>(section, 'subsections').flat());
      return section;
    },
);

interface ListParser {
  dict: PDFDict;
  bytes: ByteStream;
  context: PDFContext;
  parseIntoContext(): Entry[];
}

/** The library inflates the list, but leaves its rows as differences to their neighbours. */
function undoDifferences({ dict, bytes }: ListParser): void {
  const parameters = dict.lookup(PDFName.of('DecodeParms'));
  if (!(parameters instanceof PDFDict)) return;
  const [predictor, columns] = ['Predictor', 'Columns'].map((key) => parameters.lookup(PDFName.of(key)));
  if (!(predictor instanceof PDFNumber && predictor.asNumber() >= 10 && columns instanceof PDFNumber)) return;
  const rows = undoRowFilters(bytes.bytes, columns.asNumber(), 1);
  if (rows) Object.assign(bytes, { bytes: rows, length: rows.length });
}

patch(
  PDFXRefStreamParser.prototype as unknown as ListParser,
  'parseIntoContext',
  (original) =>
    function (this: ListParser) {
      undoDifferences(this);
      const entries = original.call(this);
      dropDeleted(this.context, entries);
      return entries;
    },
);
