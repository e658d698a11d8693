/** Writes TIFF files of several pages: little-endian, RGB, one deflated strip per page. */

export interface TiffPage {
  width: number;
  height: number;
  dpi: number;
  /** Red, green and blue of all pixels as one zlib stream. */
  data: Blob;
}

const [SHORT, LONG, RATIONAL] = [3, 4, 5];
const HEADER_SIZE = 8;
const DIRECTORY_SIZE = 2 + 13 * 12 + 4;
/** Bits per sample and both resolutions, which are too long to stand in their entries. */
const VALUES_SIZE = 24;

const evenUp = (offset: number) => offset + (offset % 2);

function directoryOf(page: TiffPage, dataAt: number, nextAt: number): ArrayBuffer {
  const { width, height, dpi, data } = page;
  const valuesAt = evenUp(dataAt + data.size) + DIRECTORY_SIZE;
  const entries: [tag: number, type: number, value: number, count?: number][] = [
    [256, LONG, width],
    [257, LONG, height],
    [258, SHORT, valuesAt, 3], // bits per sample
    [259, SHORT, 8], // deflated
    [262, SHORT, 2], // RGB
    [273, LONG, dataAt],
    [277, SHORT, 3], // samples per pixel
    [278, LONG, height], // rows per strip
    [279, LONG, data.size],
    [282, RATIONAL, valuesAt + 8],
    [283, RATIONAL, valuesAt + 16],
    [284, SHORT, 1], // the samples of a pixel stand together
    [296, SHORT, 2], // resolution per inch
  ];
  const view = new DataView(new ArrayBuffer(DIRECTORY_SIZE + VALUES_SIZE));
  view.setUint16(0, entries.length, true);
  for (const [index, [tag, type, value, count = 1]] of entries.entries()) {
    const at = 2 + 12 * index;
    view.setUint16(at, tag, true);
    view.setUint16(at + 2, type, true);
    view.setUint32(at + 4, count, true);
    view.setUint32(at + 8, value, true);
  }
  view.setUint32(DIRECTORY_SIZE - 4, nextAt, true);
  for (const at of [0, 2, 4]) view.setUint16(DIRECTORY_SIZE + at, 8, true);
  for (const at of [8, 16]) {
    view.setUint32(DIRECTORY_SIZE + at, Math.round(dpi * 100), true);
    view.setUint32(DIRECTORY_SIZE + at + 4, 100, true);
  }
  return view.buffer;
}

export function encodeTiff(pages: readonly TiffPage[]): Blob {
  const directoryAt = (dataAt: number, page: TiffPage | undefined) => (page ? evenUp(dataAt + page.data.size) : 0);
  const header = new DataView(new ArrayBuffer(HEADER_SIZE));
  header.setUint32(0, 0x49492a00);
  header.setUint32(4, directoryAt(HEADER_SIZE, pages[0]), true);
  const parts: BlobPart[] = [header.buffer];
  let dataAt = HEADER_SIZE;
  for (const [index, page] of pages.entries()) {
    const end = directoryAt(dataAt, page) + DIRECTORY_SIZE + VALUES_SIZE;
    if (end >= 2 ** 32)
      throw new Error('Die TIFF-Datei würde größer als 4 GB. Weniger Seiten oder eine kleinere Auflösung helfen.');
    parts.push(
      page.data,
      new Uint8Array(page.data.size % 2),
      directoryOf(page, dataAt, directoryAt(end, pages[index + 1])),
    );
    dataAt = end;
  }
  return new Blob(parts, { type: 'image/tiff' });
}
