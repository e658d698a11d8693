/** Makes the picture of a signature from a typed name or a photo, and cuts any of them down to its ink. */

import type { SavedSignature } from './saved-signatures.ts';
import './handwriting-fonts.css';

/** The system's own first; the last named of each comes with the program (`handwriting-fonts.css`). */
export const HANDWRITING_FONTS = [
  '"Segoe Script", "Bradley Hand", "Dancing Script", cursive',
  '"Lucida Handwriting", "Snell Roundhand", Sacramento, cursive',
  '"Ink Free", Chalkboard, Caveat, cursive',
];

function newCanvas(width: number, height: number): CanvasRenderingContext2D {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  return canvas.getContext('2d', { willReadFrequently: true })!;
}

export function initialsOf(name: string): string {
  return (name.match(/\S+/g) ?? []).map(([letter]) => letter.toUpperCase()).join('');
}

export async function renderTypedSignature(text: string, font: string, color: string): Promise<HTMLCanvasElement> {
  // A canvas doesn't wait for its font. Without a connection it takes the next one.
  await document.fonts.load(`30px ${font}`, text).catch(() => {});
  const pen = newCanvas(1200, 300);
  let size = 126;
  do {
    size -= 6;
    pen.font = `${size}px ${font}`;
  } while (size > 30 && pen.measureText(text).width > 1120);
  pen.fillStyle = color;
  pen.textBaseline = 'middle';
  pen.fillText(text, 40, 150);
  return pen.canvas;
}

export async function loadSignatureImage(file: Blob): Promise<HTMLCanvasElement> {
  const image = await createImageBitmap(file).catch((cause) => {
    throw new Error('Das Bild lässt sich nicht lesen.', { cause });
  });
  const scale = Math.min(1, 1600 / image.width, 600 / image.height);
  const [width, height] = [image.width, image.height].map((side) => Math.max(1, Math.round(side * scale)));
  const pen = newCanvas(width, height);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(image, 0, 0, width, height);
  image.close();
  return pen.canvas;
}

const pixelsOf = (canvas: HTMLCanvasElement) =>
  canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);

const brightnessAt = (data: Uint8ClampedArray, at: number) => (data[at] + data[at + 1] + data[at + 2]) / 3;

/**
 * Photos taken indoors are often so dim that nothing in them is white. This is the light on their paper: the picture
 * without its details. Undefined where paper is white, or clear already.
 */
function dimLight(photo: HTMLCanvasElement, data: Uint8ClampedArray): Uint8ClampedArray | undefined {
  let white = 0;
  for (let at = 0; at < data.length; at += 4) if (data[at + 3] < 128 || brightnessAt(data, at) > 215) white++;
  if (white > data.length / 4 / 5) return undefined;
  const details = newCanvas(12, 4);
  const light = newCanvas(photo.width, photo.height);
  details.imageSmoothingQuality = 'high';
  details.drawImage(photo, 0, 0, 12, 4);
  light.drawImage(details.canvas, 0, 0, photo.width, photo.height);
  return pixelsOf(light.canvas).data;
}

/** A copy in which paper is clear, and what lies between paper and ink is partly so. */
export function withoutWhiteBackground(photo: HTMLCanvasElement): HTMLCanvasElement {
  const pixels = pixelsOf(photo);
  const { data } = pixels;
  const light = dimLight(photo, data);
  for (let at = 0; at < data.length; at += 4) {
    // More than white, so that the grain of the photo goes with the paper.
    const brightness = brightnessAt(data, at) * (light ? 290 / Math.max(1, brightnessAt(light, at)) : 1);
    if (brightness > 160) data[at + 3] = Math.round((data[at + 3] * Math.max(0, 215 - brightness)) / 55);
  }
  const pen = newCanvas(photo.width, photo.height);
  pen.putImageData(pixels, 0, 0);
  return pen.canvas;
}

/** Undefined when there is no ink. */
export function trimCanvasToInk(
  canvas: HTMLCanvasElement,
  margin = 8,
): Pick<SavedSignature, 'dataUrl' | 'width' | 'height'> | undefined {
  const pixels = pixelsOf(canvas);
  let [left, top, right, bottom] = [canvas.width, canvas.height, -1, -1];
  for (let y = 0, alpha = 3; y < pixels.height; y++) {
    for (let x = 0; x < pixels.width; x++, alpha += 4) {
      if (pixels.data[alpha] <= 8) continue;
      left = Math.min(left, x);
      right = Math.max(right, x);
      top = Math.min(top, y);
      bottom = y;
    }
  }
  if (right < 0) return undefined;
  [left, top] = [Math.max(0, left - margin), Math.max(0, top - margin)];
  const width = Math.min(canvas.width, right + 1 + margin) - left;
  const height = Math.min(canvas.height, bottom + 1 + margin) - top;
  const pen = newCanvas(width, height);
  pen.putImageData(pixels, -left, -top);
  return { dataUrl: pen.canvas.toDataURL('image/png'), width, height };
}
