/*
 * Checks the picture functions and the store on real canvases, fonts and `localStorage`, which is
 * why it needs a browser. Test pictures are painted with known grays and positions, sent through
 * loading, clearing and trimming, and then measured by alpha and size. The last test uses the
 * shared store and expects it to be empty at its start.
 */
import { expect, test } from 'vitest';
import { savedSignaturesStore } from './saved-signatures.ts';
import {
  HANDWRITING_FONTS,
  initialsOf,
  loadSignatureImage,
  renderTypedSignature,
  trimCanvasToInk,
  withoutWhiteBackground,
} from './signature-pictures.ts';

test('a photo is scaled down, loses its paper and is cut to its ink', async () => {
  const pen = new OffscreenCanvas(4000, 1000).getContext('2d')!;
  // Paper, half-tone and ink, as gray, x, y, width and height. The scale is min(1, 1600 / 4000,
  // 600 / 1000) = 0.4, so the two patches end up at x 400 to 800 and y 200 to 300.
  for (const [gray, x, y, width, height] of [
    [240, 0, 0, 4000, 1000],
    [187, 1000, 500, 500, 250],
    [160, 1500, 500, 500, 250],
  ]) {
    pen.fillStyle = `rgb(${gray} ${gray} ${gray})`;
    pen.fillRect(x, y, width, height);
  }
  const photo = await loadSignatureImage(await pen.canvas.convertToBlob());
  const clear = withoutWhiteBackground(photo);
  const alphaAt = (x: number) => clear.getContext('2d')!.getImageData(x, 250, 1, 1).data[3];
  // 240 is above 215 and turns clear. 187 gives 255 × (215 − 187) / 55 ≈ 130. 160 isn't above the
  // threshold of 160 and stays opaque.
  expect([100, 500, 700].map(alphaAt)).toEqual([0, 130, 255]);
  // With its paper the photo is opaque everywhere, so nothing is cut off.
  expect(trimCanvasToInk(photo)).toMatchObject({ width: 1600, height: 400 });
  const { width, height } = trimCanvasToInk(clear)!;
  // Ink of 400 by 100 plus a margin of 8 on each side is 416 by 116. The rounding leaves room for
  // edges smoothed by the scaling.
  expect([Math.round(width / 8), Math.round(height / 20)]).toEqual([52, 6]);
  await expect(loadSignatureImage(new Blob(['kein Bild']))).rejects.toThrow('lässt sich nicht lesen');
});

// The paper's brightness runs from about 198 down to 125, nowhere above 215, so its light has to
// be estimated first.
test('a dim photo with a shadow loses its paper too', async () => {
  const pen = new OffscreenCanvas(1200, 400).getContext('2d')!;
  const paper = pen.createLinearGradient(0, 0, 1200, 400);
  paper.addColorStop(0, 'rgb(205 200 190)');
  paper.addColorStop(1, 'rgb(130 126 120)');
  pen.fillStyle = paper;
  pen.fillRect(0, 0, 1200, 400);
  pen.lineWidth = 8;
  pen.strokeStyle = 'rgb(40 45 80)';
  pen.strokeRect(300, 150, 600, 100);
  const clear = withoutWhiteBackground(await loadSignatureImage(await pen.canvas.convertToBlob()));
  const alphaAt = (x: number, y: number) => clear.getContext('2d')!.getImageData(x, y, 1, 1).data[3];
  expect([alphaAt(10, 10), alphaAt(600, 200), alphaAt(1190, 390)]).toEqual([0, 0, 0]);
  expect([alphaAt(300, 200), alphaAt(900, 200)]).toEqual([255, 255]);
  // The 8 wide line reaches from 296 to 904, which is 608, plus 8 of margin on each side.
  expect(trimCanvasToInk(clear)?.width).toBe(624);
});

/**
 * No margin, so that the width is that of the ink itself.
 */
const typed = async (text: string, font = HANDWRITING_FONTS[0]) =>
  trimCanvasToInk(await renderTypedSignature(text, font, '#000'), 0);

test('a name looks written by hand, in three ways, on a system without such fonts', async () => {
  // Plain `cursive` is the comparison: a list whose own font failed to load would fall back to it
  // and give the same picture twice.
  const looks = [...HANDWRITING_FONTS, 'cursive'].map((font) => typed('Jörg Müßig, Şahin', font));
  expect(new Set((await Promise.all(looks)).map((look) => look?.dataUrl)).size).toBe(4);
});

test('a long name is drawn smaller instead of being cut off, and blanks are no signature', async () => {
  // The font shrinks until the measured text fits into 1120; the rest is leeway for ink that
  // reaches past the measured width.
  expect((await typed('Maximiliane Luise von und zu Hohenberg-Lichtenstein'))?.width).toBeLessThan(1130);
  expect(await typed(' ')).toBeUndefined();
  expect(initialsOf(' ännchen von  tharau')).toBe('ÄVT');
});

test('eight pictures are kept, and only those to be remembered are stored', () => {
  const { add, remove } = savedSignaturesStore.getState();
  const entry = { kind: 'signature', dataUrl: 'data:image/png;base64,', height: 1 } as const;
  // The widths serve as names, and the odd ones are remembered. The ninth pushes out width 1.
  const added = [1, 2, 3, 4, 5, 6, 7, 8, 9].map((width) => add({ ...entry, width, remembered: width % 2 === 1 }));
  // This is width 5, a remembered one, so it has to vanish from storage as well as from the list.
  remove(added[4].id);
  const stored: { width: number }[] = JSON.parse(localStorage.getItem('parvela.signatures')!);
  expect(stored.map(({ width }) => width)).toEqual([9, 7, 3]);
  expect(savedSignaturesStore.getState().list.map(({ width }) => width)).toEqual([9, 8, 7, 6, 4, 3, 2]);
});
