/**
 * The packed data of some streams lack their last bytes. Readers show what is there; the library would refuse the whole
 * page.
 */

import { decodePDFRawStream, PDFContext, PDFRawStream } from '@cantoo/pdf-lib';
import { Unzlib, zlibSync } from 'fflate';
import { patch } from './patch.ts';

interface PackedStream {
  stream: { reset(): void; getBytes(): Uint8Array };
  buffer: Uint8Array;
  bufferLength: number;
  eof: boolean;
  readBlock(): void;
}

/** Nothing where the data are damaged before their end. */
function unpackedPart(packed: Uint8Array): Uint8Array {
  let part = new Uint8Array();
  try {
    new Unzlib((data) => {
      part = data;
    }).push(packed);
  } catch {
    // Whoever asked gets the library's own error.
  }
  return part;
}

const probe = PDFRawStream.of(PDFContext.create().obj({ Filter: 'FlateDecode' }), zlibSync(new Uint8Array(1)));

patch(
  Object.getPrototypeOf(decodePDFRawStream(probe)) as PackedStream,
  'readBlock',
  (original) =>
    function (this: PackedStream) {
      try {
        original.call(this);
      } catch (error) {
        this.stream.reset();
        const part = unpackedPart(this.stream.getBytes());
        if (part.length === 0) throw error;
        Object.assign(this, { buffer: part, bufferLength: part.length, eof: true });
      }
    },
);
