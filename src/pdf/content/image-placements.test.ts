import { PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { decodeLatin1 } from '../../formats/bytes.ts';
import type { Matrix } from '../geometry/matrix.ts';
import { deleteImage, listPageImages, reframeMatrix, transformImage } from './image-placements.ts';
import { readPageContent } from './page-content.ts';

async function pageWithImage(content: string): Promise<PDFDocument> {
  const document = await PDFDocument.create();
  const page = document.addPage();
  const { context } = document;
  const image = context.register(context.stream('x', { Subtype: 'Image', Width: 40, Height: 20 }));
  const form = context.register(context.stream('', { Subtype: 'Form' }));
  page.node.set(PDFName.Resources, context.obj({ XObject: { Im1: image, Fm1: form } }));
  page.node.set(PDFName.Contents, context.register(context.stream(content)));
  return document;
}

const rounded = (matrix: Matrix) => matrix.map((value) => Math.round(value * 100) / 100);

test('finds images with their clip and frame; forms are none', async () => {
  const document = await pageWithImage(
    'q 200 0 0 100 50 50 cm 0 0 0.5 1 re W n /Im1 Do Q /Fm1 Do q 0 0 1 1 re W n 9 0 0 9 0 0 cm BI /W 3 /H 2 ID x EI Q',
  );
  const [clipped, inline, ...more] = listPageImages(document, 0);
  expect(more).toEqual([]);
  expect(clipped).toMatchObject({
    start: 2,
    name: 'Im1',
    clip: [0, 0, 0.5, 1],
    frame: [100, 0, 0, 100, 50, 50],
    pixels: [40, 20],
  });
  expect(clipped.corners).toEqual([
    [50, 50],
    [150, 50],
    [150, 150],
    [50, 150],
  ]);
  expect(inline).toMatchObject({ name: null, clip: null, pixels: [3, 2], matrix: [9, 0, 0, 9, 0, 0] });
});

test.each([
  ['placed alone', 'q 2 0 0 2 0 0 cm q 100 0 0 50 10 10 cm 0 0 0.5 1 re W n /Im1 Do Q Q'],
  ['drawn straight onto a page with a matrix', '100 0 0 50 10 10 cm /Im1 Do 5 w'],
])('an image %s lands where it is moved, however often, and the nesting stays', async (_, content) => {
  const document = await pageWithImage(content);
  const levels: number[] = [];
  for (const shift of [30, 60, 90]) {
    const [image] = listPageImages(document, 0);
    const frame: Matrix = [70, 0, 0, 35, shift, 5];
    transformImage(document, 0, image.op, reframeMatrix(image, frame));
    expect(rounded(listPageImages(document, 0)[0].frame)).toEqual(frame);
    levels.push(decodeLatin1(readPageContent(document, document.getPage(0))).split('q ').length);
  }
  expect(levels[2]).toBe(levels[0]);
});

test('deletes an image with its clip only', async () => {
  const document = await pageWithImage('q 9 0 0 9 0 0 cm 0 0 1 1 re W n /Im1 Do Q 5 w');
  deleteImage(document, 0, listPageImages(document, 0)[0].op);
  expect(decodeLatin1(readPageContent(document, document.getPage(0)))).toBe('q 9 0 0 9 0 0 cm  Q 5 w\n\n');
  expect(() => deleteImage(document, 0, 0)).toThrow('Das Bild wurde nicht gefunden.');
});
