/** Makes the library write faster, and everything that was drawn. */

import { PDFContentStream, PDFStreamWriter } from '@cantoo/pdf-lib';

const { forContext } = PDFStreamWriter;

// The library packs 50 objects into each object stream. Each is compressed on its own, and starting to compress takes
// longer than compressing so little.
PDFStreamWriter.forContext = (context, objectsPerTick, encodeStreams = true, objectsPerStream = 200) =>
  forContext(context, objectsPerTick, encodeStreams, objectsPerStream);

const { push } = PDFContentStream.prototype;

// Once its bytes have been asked for, the library's stream no longer takes notice of what is drawn into it.
PDFContentStream.prototype.push = function (this: PDFContentStream, ...operators) {
  push.apply(this, operators);
  (this as unknown as { contentsCache: { invalidate(): void } }).contentsCache.invalidate();
};
