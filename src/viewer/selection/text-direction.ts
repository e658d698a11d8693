/** Exact positions in the text on the screen, whatever way the text, its page or the view is turned. */

/** A caret between two characters: a line as high as the text, in client coordinates. */
export interface Caret {
  /** The middle of the line. */
  x: number;
  y: number;
  height: number;
}

/** The box around a turned line has the same middle, and its diagonal is the line's length. */
export function caretAt(node: Text, offset: number): Caret {
  const range = document.createRange();
  range.setStart(node, offset);
  const { left, top, width, height } = range.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2, height: Math.hypot(width, height) };
}

/** How a text runs on its page: degrees against the clock, 0 for left to right. */
export function textAngle(node: Text): number {
  const turn = node.parentElement && getComputedStyle(node.parentElement).getPropertyValue('--rotate');
  return -Number.parseFloat(turn || '0');
}

/** The caret's upper and lower end in client coordinates. */
export function caretEnds({ x, y, height }: Caret, node: Text) {
  const layer = node.parentElement?.closest<HTMLElement>('.textLayer');
  const turn = ((Number(layer?.dataset.mainRotation ?? 0) - textAngle(node)) * Math.PI) / 180;
  const [dx, dy] = [(Math.sin(turn) * height) / 2, (-Math.cos(turn) * height) / 2];
  return { top: [x + dx, y + dy], bottom: [x - dx, y - dy] } as const;
}
