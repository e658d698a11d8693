/** A stream may name the cipher it is encrypted with, as the first of its filters. */

import { PDFArray, PDFDict, PDFName } from '@cantoo/pdf-lib';

const FILTER = PDFName.of('Filter');
const PARAMETERS = PDFName.of('DecodeParms');
const CRYPT = PDFName.of('Crypt');

/** Undefined for a stream that is encrypted like the rest of its file. */
export function namedCipher(dict: PDFDict): PDFName | undefined {
  const [filter, parameters] = [FILTER, PARAMETERS].map((key) => {
    const value = dict.get(key);
    return value instanceof PDFArray && value.size() > 0 ? value.get(0) : value;
  });
  if (filter !== CRYPT) return undefined;
  const name = parameters instanceof PDFDict ? parameters.get(PDFName.of('Name')) : undefined;
  return name instanceof PDFName ? name : PDFName.of('Identity');
}

/** Gives the cipher's name and takes the filter out: once the document is decrypted, nothing knows it any more. */
export function takeCryptFilter(dict: PDFDict): PDFName | undefined {
  const name = namedCipher(dict);
  if (!name) return undefined;
  const [filter, parameters] = [dict.get(FILTER), dict.get(PARAMETERS)];
  if (filter instanceof PDFArray) {
    filter.remove(0);
    if (parameters instanceof PDFArray && parameters.size() > 0) parameters.remove(0);
  } else {
    dict.delete(FILTER);
    dict.delete(PARAMETERS);
  }
  return name;
}
