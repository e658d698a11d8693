/** For tests: documents put together from raw objects, and a search through everything a file holds. */

import { type PDFDict, PDFName, type PDFRef, PDFStream, PDFString } from '@cantoo/pdf-lib';
import { decodeLatin1, toHex } from '../formats/bytes.ts';
import { createPdf, loadPdf } from '../pdf/document.ts';
import { tryDecodeStream } from '../pdf/resources/stream-content.ts';

/** In the records given here a string is a name; `text` makes a string. */
export async function rawDocument() {
  const doc = await createPdf();
  const { context } = doc;
  const set = (dict: PDFDict, entries: object) => {
    for (const [key, value] of Object.entries(entries)) dict.set(PDFName.of(key), context.obj(value));
  };
  const stream = (content: string | Uint8Array, entries = {}) => context.register(context.stream(content, entries));
  const add = (entries: object): PDFRef => context.register(context.obj({ ...entries }));
  const font = (name: string) => add({ Type: 'Font', Subtype: 'Type1', BaseFont: name, Encoding: 'WinAnsiEncoding' });
  const fonts = { Helv: font('Helvetica'), Cour: font('Courier'), Times: font('Times-Roman') };
  return {
    doc,
    add,
    stream,
    fonts,
    text: PDFString.of,
    set: (target: PDFDict | PDFRef, entries: object) => set(context.lookup(target) as PDFDict, entries),
    form: (content: string, entries = {}) =>
      stream(content, { Subtype: 'Form', BBox: [0, 0, 400, 400], Resources: { Font: fonts }, ...entries }),
    /** One row of gray pixels that spell the word. */
    picture: (word: string | Uint8Array, entries = {}) =>
      stream(word, {
        Subtype: 'Image',
        Width: word.length,
        Height: 1,
        ColorSpace: 'DeviceGray',
        BitsPerComponent: 8,
        ...entries,
      }),
    page(content: string, entries: object = {}) {
      const page = doc.addPage([400, 400]);
      set(page.node, { Contents: stream(content), Resources: { Font: fonts }, ...entries });
      return page;
    },
  };
}

/** The words that stand in any object or unpacked stream of the file, as bytes or as the digits of a hex string. */
export async function survivors(bytes: Uint8Array, words: readonly string[]): Promise<string[]> {
  const doc = await loadPdf(bytes);
  const everything = doc.context
    .enumerateIndirectObjects()
    .map(([, object]) =>
      object instanceof PDFStream
        ? object.dict + decodeLatin1(tryDecodeStream(doc, object) ?? object.getContents())
        : `${object}`,
    )
    .join('\n')
    .toLowerCase();
  const spellings = (word: string) => {
    const hex = toHex(new TextEncoder().encode(word));
    return [word.toLowerCase(), hex, hex.replace(/../g, '00$&')];
  };
  return words.filter((word) => spellings(word).some((spelling) => everything.includes(spelling)));
}
