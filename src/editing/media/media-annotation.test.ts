import {
  degrees,
  type PDFArray,
  PDFDict,
  PDFDocument,
  PDFName,
  PDFNumber,
  type PDFRawStream,
  type PDFRef,
} from '@cantoo/pdf-lib';
import { unzlibSync } from 'fflate';
import { beforeEach, expect, test } from 'vitest';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { flattenNumberTree } from '../../pdf/object-readers.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { addMediaAnnotation, circlePath } from './media-annotation.ts';
import { asciiFileName, mediaKind, mediaTypeOf } from './media-types.ts';

const name = PDFName.of;
const FILE = { bytes: new Uint8Array([1, 2, 3, 4]), name: 'Führung (1).mp4', mime: 'video/mp4' };

let doc: PDFDocument;

beforeEach(async () => {
  doc = await PDFDocument.create();
  doc.addPage([400, 400]);
});

const place = () => addMediaAnnotation(doc, 0, [100, 100, 260, 190], FILE, null, 'Führung');

/** Follows names and array positions. */
function follow(from: PDFDict, ...path: (string | number)[]) {
  return path.reduce<unknown>(
    (at, key) => (typeof key === 'number' ? (at as PDFArray).lookup(key) : (at as PDFDict).lookup(name(key))),
    from,
  );
}

test('the file can be taken out of the saved document again, under its own name', async () => {
  await place();
  // Written out and parsed again, so the entries are checked as a reader would find them, not as
  // the objects still in memory.
  const saved = await loadPdf(await savePdf(doc));
  const annotation = saved.getPage(0).node.Annots()!.lookup(0, PDFDict);
  const clip = follow(annotation, 'A', 'R', 'C') as PDFDict;
  expect(decodePdfText(follow(clip, 'CT') as never)).toBe('video/mp4');
  expect(decodePdfText(follow(clip, 'D', 'UF') as never)).toBe(FILE.name);
  // NFKD splits "ü" into "u" and a combining mark, and the mark becomes "_".
  expect(decodePdfText(follow(clip, 'D', 'F') as never)).toBe('Fu_hrung (1).mp4');
  const file = follow(clip, 'D', 'EF', 'F') as PDFRawStream;
  expect(unzlibSync(file.getContents())).toEqual(FILE.bytes);
  expect(follow(file.dict, 'Subtype')).toBe(name('video/mp4'));
  // Without a StructTreeRoot the tagging returns early and gives the annotation no number.
  expect(annotation.has(name('StructParent'))).toBe(false);
});

test('in a tagged document the new number is free, and readers find it through every node above', async () => {
  const { context, catalog } = doc;
  const leaf = (first: number, last: number) =>
    context.register(context.obj({ Limits: [first, last], Nums: [first, 0, last, 0] }));
  const upper = context.register(context.obj({ Limits: [4, 7], Kids: [leaf(4, 5), leaf(6, 7)] }));
  const tree = context.obj({ Kids: [leaf(0, 3), upper] });
  const top = context.register(context.obj({ Type: 'StructElem', S: 'Document' }));
  // The next key says 3 although the leaves use keys up to 7. Trusting it would overwrite an
  // entry, so the expected number is 8, and the next key then moves on to 9.
  const root = context.obj({ Type: 'StructTreeRoot', K: [top], ParentTree: tree, ParentTreeNextKey: 3 });
  catalog.set(name('StructTreeRoot'), context.register(root));

  const annotation = context.lookup(await place(), PDFDict);
  expect(annotation.lookup(name('StructParent'))).toEqual(PDFNumber.of(8));
  expect(root.lookup(name('ParentTreeNextKey'))).toEqual(PDFNumber.of(9));
  // The inner node's upper limit has to grow from 7 to 8 along with its leaf; a reader that
  // searches by limits would otherwise pass over this branch.
  expect(follow(context.lookup(upper, PDFDict), 'Limits', 1)).toEqual(PDFNumber.of(8));
  const element = context.lookup(flattenNumberTree(doc, tree).get(8), PDFDict);
  expect(decodePdfText(element.lookup(name('Alt')))).toBe('Führung');
  expect(element.get(name('P'))).toBe(top);
  // The top element had no K before, so its first kid creates the array; the second annotation
  // below is pushed onto it.
  expect((follow(context.lookup(top, PDFDict), 'K') as PDFArray).asArray()).toEqual([context.getObjectRef(element)]);

  // A second one joins the first.
  const second = context.lookup(await place(), PDFDict);
  expect(second.lookup(name('StructParent'))).toEqual(PDFNumber.of(9));
  expect((follow(context.lookup(top as PDFRef, PDFDict), 'K') as PDFArray).size()).toBe(2);
});

test('browsers name some types in their own way; the file name then decides', () => {
  const kindOf = (fileName: string, type: string) => mediaKind(mediaTypeOf({ name: fileName, type }));
  expect(kindOf('Notiz.m4a', 'audio/x-m4a')).toBe('audio');
  expect(kindOf('Film.MOV', '')).toBe('video');
  expect(kindOf('Film', 'video/webm;codecs=vp9')).toBe('video');
  expect(kindOf('Film.flv', 'video/x-flv')).toBe('other');
  expect(kindOf('constructor', '')).toBe('other');
});

test('old readers get a plain file name, and the button a round disc', () => {
  expect(asciiFileName('Übung ß 1.mp3')).toBe('U_bung _ 1.mp3');
  // The control points lie 0.5523 * 2 = 1.1046 from the middle, rounded to 1.1: hence 11.1 and 8.9
  // around 10.
  expect(circlePath(10, 10, 2, 'x')).toBe(
    'q x 12 10 m 12 11.1 11.1 12 10 12 c 8.9 12 8 11.1 8 10 c 8 8.9 8.9 8 10 8 c 11.1 8 12 8.9 12 10 c f Q',
  );
});

test('on a turned page the still stands upright and keeps its shape', async () => {
  doc.getPage(0).setRotation(degrees(90));
  const { dict } = follow(doc.context.lookup(await place(), PDFDict), 'AP', 'N') as PDFRawStream;
  // The area is 160 by 90 in the page's own space; after a quarter turn it is seen as 90 by 160,
  // and the matrix turns the box back to fit.
  expect(String(follow(dict, 'BBox'))).toBe('[ 0 0 90 160 ]');
  expect(String(follow(dict, 'Matrix'))).toBe('[ 0 1 -1 0 0 0 ]');
});
