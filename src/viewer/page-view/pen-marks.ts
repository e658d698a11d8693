/** Strokes that lie apart, such as circles around several places, are drawings of their own. Handwriting stays together. */

/** Pixels: more than between the words and lines of handwriting. */
const GAP = 80;

interface Mark<Stroke> {
  strokes: Stroke[];
  box: [left: number, top: number, right: number, bottom: number];
}

/** `points` are parts of the page, whose size is in pixels. The strokes of a mark keep their order. */
export function marksOf<Stroke extends { points: ArrayLike<number> }>(
  strokes: readonly Stroke[],
  [width, height]: readonly [width: number, height: number],
): Stroke[][] {
  let marks: Mark<Stroke>[] = [];
  for (const stroke of strokes) {
    const xs = Array.from(stroke.points).filter((_, index) => index % 2 === 0);
    const ys = Array.from(stroke.points).filter((_, index) => index % 2 === 1);
    const [left, right] = [Math.min(...xs) * width, Math.max(...xs) * width];
    const [top, bottom] = [Math.min(...ys) * height, Math.max(...ys) * height];
    const isNear = ({ box }: Mark<Stroke>) =>
      left - box[2] < GAP && box[0] - right < GAP && top - box[3] < GAP && box[1] - bottom < GAP;
    const near = marks.filter(isNear);
    const boxes = [...near.map(({ box }) => box), [left, top, right, bottom]];
    const side = (index: number, choose: typeof Math.min) => choose(...boxes.map((box) => box[index]));
    const joined: Mark<Stroke> = {
      strokes: [...near.flatMap((mark) => mark.strokes), stroke],
      box: [side(0, Math.min), side(1, Math.min), side(2, Math.max), side(3, Math.max)],
    };
    marks = [...marks.filter((mark) => !near.includes(mark)), joined];
  }
  const inOrder = (some: readonly Stroke[]) =>
    some.toSorted((one, other) => strokes.indexOf(one) - strokes.indexOf(other));
  return marks.map((mark) => inOrder(mark.strokes));
}
