/** Words on a small sheet, and what is drawn there. */

const [width, height] = [300, 120];

/** Black boxes on white paper, as [x0, y0, x1, y1]. */
export function drawn(...boxes: [number, number, number, number][]) {
  const data = new Uint8Array(width * height).fill(255);
  for (const [x0, y0, x1, y1] of boxes) for (let y = y0; y < y1; y++) data.fill(0, y * width + x0, y * width + x1);
  return { data, width, height };
}

export const word = (text: string, x0: number, x1: number, confidence = 95) => ({
  text,
  confidence,
  bbox: { x0, y0: 40, x1, y1: 60 },
});

export function lineOf(...words: ReturnType<typeof word>[]) {
  const bbox = { x0: 0, y0: 40, x1: width, y1: 60 };
  return { baseline: { ...bbox, y0: 60 }, bbox, words };
}
