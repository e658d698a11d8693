/**
 * Streams may hold their rows as differences to the row above, which packs better. The library unpacks them, but leaves
 * the differences, so that the text of such a page would be lost on the next change. Pictures keep theirs: whoever reads
 * samples undoes them.
 */

import {
  decodePDFRawStream,
  PDFArray,
  type PDFContext,
  PDFDict,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFRawStream,
} from '@cantoo/pdf-lib';
import { deflate } from '../../formats/deflate.ts';
import { undoRowFilters } from '../resources/row-filters.ts';

const [FILTER, PARAMETERS, SUBTYPE, TYPE] = ['Filter', 'DecodeParms', 'Subtype', 'Type'].map((key) => PDFName.of(key));
/** Samples that were stored as differences to their left neighbours; from `ROW_FILTERS` on each row says how. */
const LEFT_DIFFERENCES = 2;
const ROW_FILTERS = 10;

function undoLeftDifferences(data: Uint8Array, width: number, step: number): Uint8Array {
  const rows = data.slice();
  for (let at = 0; at < rows.length; at++) if (at % width >= step) rows[at] += rows[at - step];
  return rows;
}

/** Those of the last filter; undefined where others have some as well, or none are needed. */
function rowParameters({ dict }: PDFRawStream): PDFDict | undefined {
  const stored = dict.lookup(PARAMETERS);
  // Readers ignore a list beside a single filter.
  if (stored instanceof PDFArray && !(dict.lookup(FILTER) instanceof PDFArray)) return undefined;
  const all = stored instanceof PDFArray ? stored.asArray().map((one) => dict.context.lookup(one)) : [stored];
  const own = all.filter((one) => one instanceof PDFDict);
  return own.length === 1 && own[0] === all.at(-1) ? own[0] : undefined;
}

function plainRows(stream: PDFRawStream, parameters: PDFDict): Uint8Array | undefined {
  const numberAt = (key: string, standard: number) => {
    const value = parameters.lookup(PDFName.of(key));
    return value instanceof PDFNumber ? value.asNumber() : standard;
  };
  const predictor = numberAt('Predictor', 1);
  const bits = numberAt('Colors', 1) * numberAt('BitsPerComponent', 8);
  const width = Math.ceil((numberAt('Columns', 1) * bits) / 8);
  const step = Math.max(1, bits >> 3);
  if (predictor >= ROW_FILTERS) return undoRowFilters(decodePDFRawStream(stream).decode(), width, step);
  const isKnown = predictor === LEFT_DIFFERENCES && numberAt('BitsPerComponent', 8) === 8;
  return isKnown ? undoLeftDifferences(decodePDFRawStream(stream).decode(), width, step) : undefined;
}

const storedStreams = new WeakMap<PDFObject, PDFRawStream>();

/** A document's object as its file has it, for whoever compares the two. */
export const asStored = (object: PDFObject): PDFObject => storedStreams.get(object) ?? object;

export async function undoRowDifferences(context: PDFContext): Promise<void> {
  for (const [ref, object] of context.enumerateIndirectObjects()) {
    if (!(object instanceof PDFRawStream) || !object.dict.has(PARAMETERS)) continue;
    const { dict } = object;
    if (dict.lookup(SUBTYPE) === PDFName.of('Image') || dict.lookup(TYPE) === PDFName.of('XRef')) continue;
    const parameters = rowParameters(object);
    try {
      const rows = parameters && plainRows(object, parameters);
      if (!rows) continue;
      const plain = dict.clone();
      plain.delete(PARAMETERS);
      plain.set(FILTER, PDFName.FlateDecode);
      const unpacked = PDFRawStream.of(plain, await deflate(rows));
      storedStreams.set(unpacked, object);
      context.assign(ref, unpacked);
    } catch {
      // What can't be unpacked stays as it is.
    }
  }
}
