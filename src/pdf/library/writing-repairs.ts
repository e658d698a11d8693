/** Makes the library write faster, everything that was drawn, and the right number of objects. */

import {
  PDFContentStream,
  type PDFContext,
  type PDFDict,
  PDFName,
  PDFNumber,
  PDFStream,
  PDFStreamWriter,
  PDFWriter,
} from '@cantoo/pdf-lib';
import { encodeLatin1 } from '../../formats/bytes.ts';

const BEFORE_DATA = encodeLatin1('\nstream\n');
const BEHIND_DATA = encodeLatin1('\nendstream');

// The library copies scans and photos byte by byte.
PDFStream.prototype.copyBytesInto = function (this: PDFStream, buffer, offset) {
  this.updateDict();
  let end = offset + this.dict.copyBytesInto(buffer, offset);
  for (const part of [BEFORE_DATA, this.getContents(), BEHIND_DATA]) {
    buffer.set(part, end);
    end += part.length;
  }
  return end - offset;
};

const { forContext } = PDFStreamWriter;

// The library packs 50 objects into each object stream. Each is compressed on its own, and starting to compress takes
// longer than compressing so little.
PDFStreamWriter.forContext = (context, objectsPerTick, encodeStreams = true, objectsPerStream = 200) =>
  forContext(context, objectsPerTick, encodeStreams, objectsPerStream);

const writer = PDFWriter.prototype as unknown as { context: PDFContext; createTrailerDict(previous?: number): PDFDict };
const { createTrailerDict } = writer;

// The library also counts objects that were deleted. Strict readers want one more than the highest number in the file.
writer.createTrailerDict = function (this: typeof writer, previous) {
  const trailer = createTrailerDict.call(this, previous);
  const highest = this.context.enumerateIndirectObjects().at(-1)?.[0].objectNumber ?? 0;
  trailer.set(PDFName.of('Size'), PDFNumber.of(highest + 1));
  return trailer;
};

const { push } = PDFContentStream.prototype;

// Once its bytes have been asked for, the library's stream no longer takes notice of what is drawn into it.
PDFContentStream.prototype.push = function (this: PDFContentStream, ...operators) {
  push.apply(this, operators);
  (this as unknown as { contentsCache: { invalidate(): void } }).contentsCache.invalidate();
};
