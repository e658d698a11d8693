/** Makes the library write faster, everything that was drawn, and the right number of objects. */

import {
  PDFContentStream,
  type PDFContext,
  type PDFDict,
  PDFName,
  PDFNumber,
  PDFStream,
  PDFWriter,
} from '@cantoo/pdf-lib';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { patch, privateMember } from './patch.ts';

const BEFORE_DATA = encodeLatin1('\nstream\n');
const BEHIND_DATA = encodeLatin1('\nendstream');

// The library copies scans and photos byte by byte.
patch(
  PDFStream.prototype,
  'copyBytesInto',
  () =>
    function (this: PDFStream, buffer, offset) {
      this.updateDict();
      let end = offset + this.dict.copyBytesInto(buffer, offset);
      for (const part of [BEFORE_DATA, this.getContents(), BEHIND_DATA]) {
        buffer.set(part, end);
        end += part.length;
      }
      return end - offset;
    },
);

const writer = PDFWriter.prototype as unknown as {
  context: PDFContext;
  createTrailerDict(previous?: number): PDFDict;
  shouldWaitForTick(): boolean;
  serializeToBuffer(): Promise<Uint8Array>;
};

// The library also counts objects that were deleted. Strict readers want one more than the highest number in the file.
patch(
  writer,
  'createTrailerDict',
  (createTrailerDict) =>
    function (this: typeof writer, previous) {
      const trailer = createTrailerDict.call(this, previous);
      const highest = this.context.enumerateIndirectObjects().at(-1)?.[0].objectNumber ?? 0;
      trailer.set(PDFName.of('Size'), PDFNumber.of(highest + 1));
      return trailer;
    },
);

// Once its bytes have been asked for, the library's stream no longer takes notice of what is drawn into it.
patch(
  PDFContentStream.prototype,
  'push',
  (push) =>
    function (this: PDFContentStream, ...operators) {
      push.apply(this, operators);
      privateMember<{ invalidate(): void }>(this, 'contentsCache').invalidate();
    },
);

/** Milliseconds of writing between two pauses; the library's pause is a timer, which takes about four. */
const WRITING_SLICE = 30;

// The library pauses by the number of objects, whatever they cost, and also in a hidden window, where a timer takes a
// second.
patch(
  writer,
  'serializeToBuffer',
  (serializeToBuffer) =>
    function (this: typeof writer) {
      let resumed = performance.now();
      patch(this, 'shouldWaitForTick', () => () => {
        if (performance.now() - resumed < WRITING_SLICE || globalThis.document?.hidden !== false) return false;
        resumed = performance.now();
        return true;
      });
      return serializeToBuffer.call(this);
    },
);
