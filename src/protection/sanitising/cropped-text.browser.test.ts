/*
 * Checks which warning croppedWarning gives for scans painted pixel by pixel. Dark rectangles on
 * gray become one picture that covers the page, and the page's boxes then crop it. No page here
 * has text operators, so the pass over the text finds nothing and each result comes from the pass
 * over the pictures.
 */
import { expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { writePageContent } from '../../pdf/content/page-content.ts';
import { createPdf } from '../../pdf/document.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { CROPPED_PICTURE_WARNING, croppedWarning } from './cropped-text.ts';

const [WIDTH, HEIGHT] = [600, 850];

type Dark = readonly [left: number, top: number, right: number, bottom: number];

/** Words as a scan has them, by the place of their line. */
const line = (top: number): Dark[] =>
  Array.from({ length: 30 }, (_, letter) => [100 + 9 * letter, top, 104 + 9 * letter, top + 9]);

async function toJpeg(gray: Uint8Array): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(WIDTH, HEIGHT);
  const image = new ImageData(WIDTH, HEIGHT);
  image.data.forEach((_, at) => {
    // A canvas takes four bytes for each pixel: bytes 4 to 6 get the gray of pixel 1, and byte 7
    // is its alpha, which must be 255 to make it opaque.
    image.data[at] = at % 4 === 3 ? 255 : gray[at >> 2];
  });
  canvas.getContext('2d')?.putImageData(image, 0, 0);
  return new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer());
}

/** On gray paper, one pixel for each point. */
async function scan(dark: readonly Dark[], crop: [number, number, number, number], boxes: object = {}, isJpeg = false) {
  const doc = await createPdf();
  const page = doc.addPage([WIDTH, HEIGHT]);
  const pixels = new Uint8Array(WIDTH * HEIGHT).fill(190);
  // Right and bottom are exclusive: the first letter of a line at 100 starts at 100 * 600 + 100
  // and fills 60100 to 60103 in its top row.
  for (const [left, top, right, bottom] of dark)
    for (let y = top; y < bottom; y++) pixels.fill(12, y * WIDTH + left, y * WIDTH + right);
  const entries = { Subtype: 'Image', Width: WIDTH, Height: HEIGHT, ColorSpace: 'DeviceGray', BitsPerComponent: 8 };
  const photo = { ...entries, ColorSpace: 'DeviceRGB', Filter: 'DCTDecode' };
  const Scan = doc.context.register(
    isJpeg ? doc.context.stream(await toJpeg(pixels), photo) : doc.context.flateStream(pixels, entries),
  );
  page.node.set(pdfName('Resources'), doc.context.obj({ XObject: { Scan } }));
  writePageContent(doc, page, encodeLatin1(`q ${WIDTH} 0 0 ${HEIGHT} 0 0 cm /Scan Do Q`));
  for (const [key, box] of Object.entries({ CropBox: crop, ...boxes }))
    page.node.set(pdfName(key), doc.context.obj(box));
  return doc;
}

const LETTER = [100, 200, 300].flatMap(line);
/**
 * Rows count from the top but boxes from the bottom, so this line lies 91 to 100 points up, below
 * the crop that starts at 250.
 */
const ACCOUNT = line(750);
const UPPER = [0, 250, WIDTH, HEIGHT] as [number, number, number, number];

// The dark edges start 10 points beyond their crop, at 540 against 530 and at 250 against 260. The
// bleed lines at rows 5 and 836 are cut off as well, but lie within the BleedBox.
test.each<[string, () => ReturnType<typeof scan>, string | undefined]>([
  ['an account number below the crop', () => scan([...LETTER, ...ACCOUNT], UPPER), CROPPED_PICTURE_WARNING],
  ['an account number in a JPEG', () => scan([...LETTER, ...ACCOUNT], UPPER, {}, true), CROPPED_PICTURE_WARNING],
  ['blank paper in a JPEG', () => scan(LETTER, UPPER, {}, true), undefined],
  ['blank paper below the crop', () => scan(LETTER, UPPER), undefined],
  [
    'the dark edges of a scan',
    () => scan([...LETTER, [540, 0, WIDTH, HEIGHT], [0, 600, WIDTH, HEIGHT]], [20, 260, 530, 840]),
    undefined,
  ],
  [
    'the bleed of a printed page',
    () =>
      scan([...line(5), ...LETTER, ...line(836)], [15, 15, 585, 835], {
        TrimBox: [15, 15, 585, 835],
        BleedBox: [5, 5, 595, 845],
      }),
    undefined,
  ],
])('%s', async (_, make, warning) => {
  expect(await croppedWarning((await make()).getPages())).toBe(warning);
});

test('a page that cannot be read hides nothing of the others', async () => {
  const doc = await scan([...LETTER, ...ACCOUNT], UPPER);
  // Goes in first, so that an error that ended the loop would also lose the warning for the scan
  // after it.
  const unreadable = doc.insertPage(0, [WIDTH, HEIGHT]);
  unreadable.setCropBox(...UPPER);
  const content = doc.context.register(doc.context.stream('q Q', { Filter: 'Unknown' }));
  unreadable.node.set(pdfName('Contents'), content);
  expect(await croppedWarning(doc.getPages())).toBe(CROPPED_PICTURE_WARNING);
});
