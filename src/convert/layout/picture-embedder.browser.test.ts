/*
 * Runs a JPEG through pictureEmbedder with a real canvas and inspects the bytes handed to
 * embedJpg.
 */
import type { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test, vi } from 'vitest';
import { pictureEmbedder } from './picture-embedder.ts';

test('what was cut off a picture isn’t in the document', async () => {
  const canvas = new OffscreenCanvas(160, 80);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'red';
  context.fillRect(0, 0, 160, 80);
  context.fillStyle = 'blue';
  context.fillRect(80, 0, 40, 80);
  const bytes = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer());
  const embedJpg = vi.fn(async (_: Uint8Array) => null);
  const embed = pictureEmbedder({ embedJpg } as unknown as PDFDocument);
  // Half is cut off the left and a quarter off the right, which leaves the blue band, 40 by 80
  // pixels. One quarter turn makes it 80 by 40.
  await embed({ bytes, type: 'jpg', view: { cut: [0.5, 0, 0.25, 0], turns: 1 } });
  const drawn = await createImageBitmap(new Blob([embedJpg.mock.lastCall![0] as BlobPart]));
  expect([drawn.width, drawn.height]).toEqual([80, 40]);
  context.drawImage(drawn, 0, 0);
  const { data } = context.getImageData(0, 0, 80, 40);
  // Not exactly zero, since JPEG changes colours slightly.
  expect(data.filter((_, at) => at % 4 === 0).every((red) => red < 40)).toBe(true);
});
