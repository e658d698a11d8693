import type { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test, vi } from 'vitest';
import { pictureEmbedder } from './picture-embedder.ts';

test('what was cut off a picture isn’t in the document', async () => {
  const canvas = new OffscreenCanvas(40, 20);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'red';
  context.fillRect(0, 0, 40, 20);
  context.fillStyle = 'blue';
  context.fillRect(20, 0, 10, 20);
  const bytes = new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
  const embedPng = vi.fn(async (_: Uint8Array) => null);
  const embed = pictureEmbedder({ embedPng } as unknown as PDFDocument);
  await embed({ bytes, type: 'png', view: { cut: [0.5, 0, 0.25, 0], turns: 1 } });
  const drawn = await createImageBitmap(new Blob([embedPng.mock.lastCall![0] as BlobPart]));
  expect([drawn.width, drawn.height]).toEqual([20, 10]);
  context.drawImage(drawn, 0, 0);
  const colors = context.getImageData(0, 0, 20, 10).data;
  expect(colors.every((value, at) => value === [0, 0, 255, 255][at % 4])).toBe(true);
});
