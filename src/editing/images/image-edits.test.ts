import {
  degrees,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFName,
  type PDFPage,
  type PDFRef,
  PDFString,
} from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { decodeLatin1 } from '../../formats/bytes.ts';
import { parseContentOps } from '../../pdf/content/content-ops.ts';
import { deleteImage, type ImagePlacement, listPageImages } from '../../pdf/content/image-placements.ts';
import { readPageContent, writePageContent } from '../../pdf/content/page-content.ts';
import { readPageScene } from '../../pdf/content/page-scene.ts';
import { savePdf } from '../../pdf/document.ts';
import { type Matrix, translateMatrix } from '../../pdf/geometry/matrix.ts';
import { mmToPoints } from '../../pdf/geometry/units.ts';
import { resolveItems } from '../../pdf/object-readers.ts';
import { readNumberArray } from '../../pdf/objects/dict-entries.ts';
import { cropImage, findImageAgain, reframeImage, removeImage, replaceImage } from './image-edits.ts';
import { alignFrame, alignmentBox, clipToPage, isAxisAligned, rotateFrame, seenOffset } from './image-geometry.ts';
import { drawUprightImage, embedUprightImage } from './upright-image.ts';

/** As much of a photo as the program reads: its size, and how the camera was held (1 upright, 6 a quarter turn). */
function photo(width: number, height: number, orientation = 1): Uint8Array {
  const exif = [0x45, 0x78, 0x69, 0x66, 0, 0, 0x4d, 0x4d, 0, 42, 0, 0, 0, 8, 0, 1];
  const entry = [1, 0x12, 0, 3, 0, 0, 0, 1, 0, orientation, 0, 0, 0, 0, 0, 0];
  const size = [8, height >> 8, height & 255, width >> 8, width & 255, 1, 1, 0x11, 0];
  return new Uint8Array([0xff, 0xd8, 0xff, 0xe1, 0, 34, ...exif, ...entry, 0xff, 0xc0, 0, 11, ...size, 0xff, 0xd9]);
}

const rounded = (numbers: readonly number[]) => numbers.map((number) => Math.round(number * 100) / 100 + 0);
const frames = (doc: PDFDocument) => listPageImages(doc, 0).map(({ frame }) => rounded(frame));

/** What is embedded becomes part of the document only when it is written out. */
async function replaceWith(doc: PDFDocument, bytes: Uint8Array) {
  await replaceImage(doc, 0, listPageImages(doc, 0)[0].op, bytes);
  await doc.flush();
}

/** A page whose content is `content`; /Im is a picture of 200 × 100 pixels. */
async function pageWith(content: string): Promise<{ doc: PDFDocument; page: PDFPage; image: ImagePlacement }> {
  const doc = await PDFDocument.create();
  const page = doc.addPage([500, 600]);
  const { ref } = await embedUprightImage(doc, photo(200, 100));
  const name = page.node.newXObject('Im', ref).toString();
  await doc.flush();
  writePageContent(doc, page, new TextEncoder().encode(content.replaceAll('/Im', name)));
  return { doc, page, image: listPageImages(doc, 0)[0] };
}

const contentOf = (doc: PDFDocument) => decodeLatin1(readPageContent(doc, doc.getPage(0))).trim();

test.each([
  ['placed alone', 'q 200 0 0 100 50 60 cm /Im Do Q'],
  ['drawn into open state', '200 0 0 100 50 60 cm /Im Do 1 0 0 rg'],
  ['inside its own edge, as office programs write it', 'q 50 60 200 100 re W* n q 200 0 0 100 50 60 cm /Im Do Q Q'],
  ['inside a turned block', 'q 0 1 -1 0 400 0 cm q 0 0 300 300 re W n 100 0 0 50 10 20 cm /Im Do Q Q'],
])('an image %s moves, and again, without a growing page', async (_name, content) => {
  const { doc, image } = await pageWith(content);
  const target: Matrix = translateMatrix(image.frame, 7, -5);
  reframeImage(doc, 0, image.op, target);
  const once = contentOf(doc).length;
  for (let move = 1; move <= 10; move++) {
    const [now] = listPageImages(doc, 0);
    reframeImage(doc, 0, now.op, translateMatrix(now.frame, 1, 0));
  }
  expect(frames(doc)).toEqual([rounded(translateMatrix(target, 10, 0))]);
  expect(contentOf(doc).length).toBeLessThan(once + 10);
});

test('the edge that hides part of an image moves along', async () => {
  const { doc, image } = await pageWith('q 50 60 200 100 re W n q 200 0 0 100 50 60 cm /Im Do Q Q');
  reframeImage(doc, 0, image.op, translateMatrix(image.frame, 100, 0));
  expect(contentOf(doc)).toMatch(/^q 1 0 0 1 100 0 cm 50 60 200 100 re W n/);
});

test('a link over an image goes where the image goes, and no other', async () => {
  const { doc, page, image } = await pageWith('q 200 0 0 100 50 60 cm /Im Do Q');
  const links = [
    [50, 60, 251, 160],
    [60, 70, 100, 80],
  ].map((Rect) => doc.context.register(doc.context.obj({ Type: 'Annot', Subtype: 'Link', Rect })));
  page.node.set(PDFName.of('Annots'), doc.context.obj(links));
  const places = () =>
    links.map((link) => rounded(readNumberArray(doc.context.lookup(link, PDFDict).lookup(PDFName.of('Rect')))!));
  reframeImage(doc, 0, image.op, translateMatrix(image.frame, 100, 10));
  expect(places()).toEqual([
    [150, 70, 351, 170],
    [60, 70, 100, 80],
  ]);
  cropImage(doc, 0, listPageImages(doc, 0)[0].op, [0.5, 0, 0.5, 1]);
  reframeImage(doc, 0, listPageImages(doc, 0)[0].op, [100, 0, 0, 100, 0, 0]);
  expect(places()[0]).toEqual([0, 0, 100.5, 100]);
  removeImage(doc, 0, listPageImages(doc, 0)[0].op);
  expect(resolveItems(doc, page.node.get(PDFName.of('Annots')))).toEqual([links[1]]);
});

test('an edge that other things share stays where it is', async () => {
  const { doc, image } = await pageWith('q 0 0 500 500 re W n q 200 0 0 100 50 60 cm /Im Do Q 0 0 9 9 re f Q');
  reframeImage(doc, 0, image.op, translateMatrix(image.frame, 100, 0));
  expect(contentOf(doc)).toMatch(/^q 0 0 500 500 re W n q 200 0 0 100 150 60 cm/);
});

test.each(['q 200 0 0 100 50 60 cm /Im Do Q', '200 0 0 100 50 60 cm /Im Do 0 0 9 9 re f'])(
  'cropped, cropped again and shown whole: %s',
  async (content) => {
    const { doc, image } = await pageWith(content);
    const whole = frames(doc);
    cropImage(doc, 0, image.op, [0.25, 0, 0.5, 0.5]);
    expect(frames(doc)).toEqual([[100, 0, 0, 50, 100, 60]]);
    const size = contentOf(doc).length;
    const [cropped] = listPageImages(doc, 0);
    cropImage(doc, 0, cropped.op, [0.5, 0, 0.5, 0.5]);
    expect(listPageImages(doc, 0)[0]).toMatchObject({ clip: [0.5, 0, 0.5, 0.5] });
    expect(contentOf(doc).length).toBeLessThan(size + 3);
    cropImage(doc, 0, listPageImages(doc, 0)[0].op, null);
    expect(frames(doc)).toEqual(whole);
    expect(listPageImages(doc, 0)[0].clip).toBeNull();
    deleteImage(doc, 0, listPageImages(doc, 0)[0].op);
    expect(frames(doc)).toEqual([]);
  },
);

test('a new picture lies whole and centred in what was visible', async () => {
  const { doc } = await pageWith('q 400 0 0 200 50 60 cm 0 0 0.5 0.5 re W n /Im Do Q');
  await replaceWith(doc, photo(10, 10));
  expect(frames(doc)).toEqual([[100, 0, 0, 100, 100, 60]]);
  expect(contentOf(doc)).toContain('/PvIm1 Do');
  await replaceWith(doc, photo(20, 10));
  expect(contentOf(doc)).toContain('/PvIm2 Do');
  await expect(replaceWith(doc, new Uint8Array(9))).rejects.toThrow('weder PNG');
  // A browser cuts pictures to size with a clip that stays.
  const { doc: printed } = await pageWith('q 100 0 100 100 re W n q 400 0 0 100 0 0 cm /Im Do Q Q');
  await replaceWith(printed, photo(10, 10));
  expect(frames(printed)).toEqual([[100, 0, 0, 100, 100, 0]]);
});

test('the box of an image ends with its page', () => {
  const page = { width: 100, height: 200 };
  expect(clipToPage({ left: -10, top: 20, width: 150, height: 300 }, page)).toBe('inset(-4px 40px 120px 10px)');
});

test('a photo taken upright stands upright, on turned pages too, and so does what takes its place', async () => {
  for (const turn of [0, 90, 180, 270]) {
    const doc = await PDFDocument.create();
    const page = doc.addPage([500, 600]);
    page.setRotation(degrees(turn));
    drawUprightImage(page, await embedUprightImage(doc, photo(300, 200, 6)), [100, 100, 400, 400]);
    await doc.flush();
    const [placed] = listPageImages(doc, 0);
    // Its stored left edge is the upper one: from there the stored right edge lies below, as seen.
    const [right, up] = [rounded(placed.frame.slice(0, 2)), seenOffset([0, -300], turn)];
    expect(right).toEqual(rounded(up));
    await replaceWith(doc, photo(10, 20));
    const { frame } = listPageImages(doc, 0)[0];
    expect(rounded(frame.slice(2, 4))).toEqual(rounded(seenOffset([0, 300], turn)));
  }
});

test('an image is found again after changes before it, and not mistaken for another', async () => {
  const { doc } = await pageWith('q 200 0 0 100 0 0 cm /Im Do Q 200 0 0 100 50 60 cm /Im Do');
  const [first, second] = listPageImages(doc, 0);
  deleteImage(doc, 0, first.op);
  expect(listPageImages(doc, 0)[0].op).not.toBe(second.op);
  expect(findImageAgain(doc, 0, second)).toBe(listPageImages(doc, 0)[0].op);
  expect(() => findImageAgain(doc, 0, first)).toThrow('Das Bild wurde nicht gefunden.');
});

test('frames turn around their middle and stay axis-aligned', () => {
  const frame: Matrix = [200, 0, 0, 100, 50, 60];
  expect(rotateFrame(frame, 90)).toEqual([0, 200, -100, 0, 200, 10]);
  expect(isAxisAligned(rotateFrame(frame, -90))).toBe(true);
  expect(isAxisAligned(rotateFrame(frame, 30))).toBe(false);
});

test('images are aligned to the text, or to the margins of a page without any, as the page is seen', () => {
  const frame: Matrix = [200, 0, 0, 100, 50, 60];
  const text = { str: 'Text', transform: [10, 0, 0, 10, 80, 300], width: 120 };
  const area = alignmentBox([text, { ...text, str: ' ', transform: [1, 0, 0, 1, 0, 0] }], [0, 0, 500, 600], 0);
  expect(area).toEqual([80, 297.5, 200, 308]);
  expect(alignFrame(frame, area, 'left').slice(4)).toEqual([80, 60]);
  expect(alignFrame(frame, area, 'middle').slice(4)).toEqual([50, 252.75]);
  const margin = mmToPoints(20);
  expect(alignFrame(frame, alignmentBox([], [0, 0, 500, 600], 0), 'right')[4]).toBeCloseTo(300 - margin);
  // Turned with the clock, the seen left edge is the page's lower one.
  expect(alignFrame(frame, alignmentBox([], [0, 0, 500, 600], 90), 'left', 90)[5]).toBeCloseTo(margin);
  expect(alignFrame(frame, alignmentBox([], [0, 0, 500, 600], 90), 'left', 90)[4]).toBeCloseTo(50);
});

test.each([
  ['its own, with a line width in it', 'q 50 50 100 50 re 0 w W n 100 0 0 50 50 50 cm/Im Do Q', [250, 50, 350, 100]],
  ['one that it shares', 'q 40 40 150 80 re W n 45 45 9 9 re f q 100 0 0 50 50 50 cm /Im Do Q Q', undefined],
  [
    'a shared one that crops it',
    'q 40 40 60 80 re W n 45 45 9 9 re f 100 0 0 50 50 50 cm /Im Do Q',
    [250, 50, 300, 100],
  ],
])('a moved picture doesn’t vanish behind a clip: %s', async (_, content, clip) => {
  const { doc, page, image } = await pageWith(content);
  reframeImage(doc, 0, image.op, translateMatrix(image.frame, 200, 0));
  const [moved, ...others] = listPageImages(doc, 0);
  expect([rounded(moved.matrix), others]).toEqual([[100, 0, 0, 50, 250, 50], []]);
  expect(readPageScene(parseContentOps(readPageContent(doc, page))).settings.get(moved.op)?.clip).toEqual(clip);
});

test.each([
  ['a scan on a turned page', 90, '200 0 0 100 0 0', [0, 100, -50, 0, 125, 0]],
  ['a picture that is placed upside down', 0, '200 0 0 -100 0 100', [200, 0, 0, 100, 0, 0]],
  ['a picture that looks the other way', 0, '-200 0 0 100 200 0', [200, 0, 0, 100, 0, 0]],
])('what replaces %s stands upright', async (_, turn, matrix, expected) => {
  const { doc, page } = await pageWith(`q ${matrix} cm /Im Do Q`);
  page.setRotation(degrees(turn));
  await replaceWith(doc, photo(40, 20));
  expect(frames(doc)).toEqual([expected]);
});

test.each([
  ['deleted', (doc: PDFDocument) => removeImage(doc, 0, listPageImages(doc, 0)[0].op)],
  ['replaced', (doc: PDFDocument) => replaceWith(doc, photo(30, 30))],
])('a %s picture leaves the file', async (_, change) => {
  const { doc } = await pageWith('q 200 0 0 100 50 50 cm /Im Do Q');
  // From its size on: what the camera noted before that isn't kept.
  const picture = decodeLatin1(photo(200, 100)).slice(-15);
  const holdsPhoto = async () => decodeLatin1(await savePdf(doc)).includes(picture);
  expect(await holdsPhoto()).toBe(true);
  await change(doc);
  expect(await holdsPhoto()).toBe(false);
});

test.each([
  ['that names its content', '/Figure <</MCID 0 /Alt (Anna)>> BDC', { K: 0 }],
  ['that names only its place', '/Artifact BMC', { A: { O: 'Layout', BBox: [50, 60, 251, 160] } }],
])('what describes a picture leaves with it, from a tag %s', async (_, mark, figure) => {
  const tagged = async () => {
    const { doc, page } = await pageWith(
      `${mark} q 200 0 0 100 50 60 cm /Im Do Q EMC /P <</MCID 1>> BDC 0 0 9 9 re f EMC q 9 0 0 9 0 0 cm /Im Do Q`,
    );
    const { context } = doc;
    const tag = (S: string, entries: object) =>
      context.register(context.obj({ S, Pg: page.ref, Alt: PDFString.of('Porträt'), ...entries }));
    const K = [tag('Figure', figure), tag('P', { K: 1 })];
    page.node.set(PDFName.of('StructParents'), context.obj(0));
    const root = context.obj({ K, ParentTree: { Nums: [0, K] } });
    doc.catalog.set(PDFName.of('StructTreeRoot'), context.register(root));
    const tags = () => {
      const rest = root.lookup(PDFName.of('K'), PDFArray).asArray() as PDFRef[];
      return rest.map((ref) => [ref === K[0] ? 'Figure' : 'P', context.lookup(ref, PDFDict).has(PDFName.of('Alt'))]);
    };
    return { doc, tags };
  };
  const replaced = await tagged();
  await replaceWith(replaced.doc, photo(30, 30));
  expect(replaced.tags()).toEqual([
    ['Figure', false],
    ['P', true],
  ]);
  expect(contentOf(replaced.doc)).not.toContain('Anna');
  const removed = await tagged();
  removeImage(removed.doc, 0, listPageImages(removed.doc, 0)[0].op);
  expect(removed.tags()).toEqual([['P', true]]);
  expect(contentOf(removed.doc)).not.toContain('Anna');
});
