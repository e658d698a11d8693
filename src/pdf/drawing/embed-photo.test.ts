/*
 * Builds a small JPEG by hand, puts it into a PDF and searches the bytes that ended up inside. The
 * private texts sit in the Exif part, the caption and the trailer, so each way of dropping them is
 * tested. Orientation 1 leaves no Exif part behind, while 6 gets a new one with only the turn.
 */
import { PDFRawStream } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { concatBytes, decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { loadPdf } from '../document.ts';
import { jpegOrientation } from './embed-photo.ts';
import { imagesToPdf } from './images-to-pdf.ts';

/**
 * The length counts its own two bytes, and its high byte stays 0, so `data` may have at most 253
 * bytes.
 */
const segment = (marker: number, data: Uint8Array) =>
  concatBytes(new Uint8Array([0xff, marker, 0, data.length + 2]), data);

/** As a phone writes it: with the place in its Exif part, an editor's caption, and a video behind the picture. */
function photo(orientation: number): Uint8Array {
  // Tag 0x0112 is 274, and the last four zeros say that no further directory follows.
  const entry = [1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0];
  const exif = [...encodeLatin1('Exif\0\0MM'), 0, 42, 0, 0, 0, 8, 0, 1, ...entry, ...encodeLatin1('54.78 N')];
  return concatBytes(
    new Uint8Array([0xff, 0xd8]),
    segment(0xe0, encodeLatin1('JFIF\0\x01\x01\0\0\x01\0\x01\0\0')),
    segment(0xe1, new Uint8Array(exif)),
    segment(0xed, encodeLatin1('Photoshop 3.0\0Haus Petersen')),
    segment(0xc0, new Uint8Array([8, 0, 10, 0, 20, 1, 1, 0x11, 0])),
    segment(0xda, new Uint8Array([1, 1, 0, 0, 63, 0])),
    new Uint8Array([0x12, 0xff, 0, 0xff, 0xd0, 0x34, 0xff, 0xd9]),
    encodeLatin1('\0\0\0\x18ftypmp42 what was said before the photo'),
  );
}

test.each([1, 6])(
  'a photo in a PDF says nothing of its place, brings no video, and keeps its turn %i',
  async (orientation) => {
    const doc = await loadPdf(await imagesToPdf([{ bytes: photo(orientation) }]));
    const streams = doc.context.enumerateIndirectObjects().map(([, object]) => object);
    const files = streams.filter((object) => object instanceof PDFRawStream).map(({ contents }) => contents);
    const embedded = files.find((file) => file[0] === 0xff && file[1] === 0xd8)!;
    expect(decodeLatin1(embedded)).toContain('JFIF');
    expect(decodeLatin1(embedded)).not.toMatch(/54\.78|Petersen|said/);
    // Neither 0xff 0 nor 0xff 0xd0 may pass for the end of the scan, and nothing may follow 0xff
    // 0xd9.
    expect([...embedded.slice(-8)]).toEqual([0x12, 0xff, 0, 0xff, 0xd0, 0x34, 0xff, 0xd9]);
    expect(jpegOrientation(embedded)).toBe(orientation);
  },
);
