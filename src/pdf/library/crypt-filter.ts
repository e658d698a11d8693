/** A stream may name the cipher it is encrypted with, as the first of its filters. */

import { PDFArray, PDFDict, PDFName } from '@cantoo/pdf-lib';

const FILTER = PDFName.of('Filter');
const PARAMETERS = PDFName.of('DecodeParms');
const CRYPT = PDFName.of('Crypt');

/** Gives the cipher's name and takes the filter out: once the document is decrypted, nothing knows it any more. */
export function takeCryptFilter(dict: PDFDict): PDFName | undefined {
  const filter = dict.get(FILTER);
  const parameters = dict.get(PARAMETERS);
  const isList = filter instanceof PDFArray;
  if ((isList && filter.size() > 0 ? filter.get(0) : filter) !== CRYPT) return undefined;
  const own = parameters instanceof PDFArray && parameters.size() > 0 ? parameters.get(0) : parameters;
  const name = own instanceof PDFDict ? own.get(PDFName.of('Name')) : undefined;
  if (isList) {
    filter.remove(0);
    if (parameters instanceof PDFArray && parameters.size() > 0) parameters.remove(0);
  } else {
    dict.delete(FILTER);
    dict.delete(PARAMETERS);
  }
  return name instanceof PDFName ? name : PDFName.of('Identity');
}
