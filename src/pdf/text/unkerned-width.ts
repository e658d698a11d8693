/** How wide the browser draws text when every letter keeps its own width, as on PDF pages and in Word. */

type MeasuringContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** Scripts whose letters look the same whatever stands beside them. */
const SEPARATE_LETTERS = /^[\p{Script=Latin}\p{Script=Greek}\p{Script=Cyrillic}\p{Script=Common}]*$/u;

/** In pixels, in the context's font. */
export function unkernedWidth(context: MeasuringContext, text: string): number {
  const widthOf = (part: string) => context.measureText(part).width;
  // Safari always kerns on a canvas, and so doesn't have this.
  if ('fontKerning' in context) context.fontKerning = 'none';
  else if (SEPARATE_LETTERS.test(text)) return Array.from(text, widthOf).reduce((sum, width) => sum + width, 0);
  return widthOf(text);
}
