/** How deep the items of lists lie in each other, as their indents tell. */

interface Start {
  left: number;
  /** Of the text behind the bullet or number. */
  textLeft: number;
  size: number;
}

/** In text sizes. Numbers of a list can end below each other, and then only their texts begin there. */
const LEAST_INDENT = 0.8;

const isWithin = (inner: Start, outer: Start) =>
  Math.min(inner.left - outer.left, inner.textLeft - outer.textLeft) > LEAST_INDENT * inner.size;

/** Takes the beginnings of all paragraphs in reading order and gives the depth of each item, 0 for the outermost. */
export function itemDepths(starts: readonly (Start & { isItem: boolean })[]): number[] {
  let open: Start[] = [];
  return starts.map((start) => {
    if (!start.isItem) {
      // A paragraph within an item stands below its text, and the list goes on after it.
      if (open.length > 0 && start.left - open[0].left < LEAST_INDENT * start.size) open = [];
      return 0;
    }
    while (open.length > 0 && !isWithin(start, open[open.length - 1])) open.pop();
    open.push(start);
    return open.length - 1;
  });
}
