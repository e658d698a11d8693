/**
 * Lines to write on that stand row by row with their names between them. Each row alone would fit the names above it as
 * well as those below; what stands over the first row and under the last one tells which it is.
 */

import type { Rect } from '../../pdf/geometry/rect.ts';
import type { LabelSpan } from './field-labels.ts';

/** In points: how far names stand from their line, and how far from its start. */
const [REACH, TO_START] = [30, 6];
/** Of the line's room: letters as low as this would be written on. */
const ROOM = 9;
/** Of their height: texts whose sizes differ more have different tasks. */
const SAME_SIZE = 0.12;

type Names = Map<Rect, LabelSpan>;

const middleOf = ([, y1, , y2]: Rect) => (y1 + y2) / 2;
const sizeOf = (names: Names) => Math.max(...Array.from(names.values(), ({ rect }) => rect[3] - rect[1]));
const isSameSize = (a: Names, b: Names) => Math.abs(sizeOf(a) - sizeOf(b)) < SAME_SIZE * sizeOf(b);
const isSameRow = (a: Names, b: Names) => [...a.values()].every((name) => [...b.values()].includes(name));

function rowsOf(lines: readonly Rect[]): Rect[][] {
  const rows: Rect[][] = [];
  for (const line of [...lines].sort((a, b) => b[1] - a[1] || a[0] - b[0])) {
    const row = rows.at(-1);
    if (row && Math.abs(row[0][1] - line[1]) < 2) row.push(line);
    else rows.push([line]);
  }
  return rows.map((row) => row.sort((a, b) => a[0] - b[0]));
}

/** For each line of the row its text in the nearest row of texts, if that has one for each and nothing else. */
function namesOf(
  row: readonly Rect[],
  isNext: (label: Rect) => boolean,
  labels: readonly LabelSpan[],
  places: readonly Rect[],
): Names | undefined {
  const near = labels.filter(({ rect }) => isNext(rect));
  const distance = ({ rect }: LabelSpan) => Math.abs(middleOf(rect) - row[0][1]);
  const nearest = Math.min(...near.map(distance));
  const texts = near.filter((label) => distance(label) < nearest + 3).sort((a, b) => a.rect[0] - b.rect[0]);
  const isWithPlace = places.some((place) =>
    texts.some(({ rect }) => place[1] < middleOf(rect) && middleOf(rect) < place[3]),
  );
  const fits = ([x1, , x2]: Rect, { rect, text }: LabelSpan) =>
    rect[0] > x1 - TO_START && rect[0] < x2 && /\p{L}{2}/u.test(text);
  if (isWithPlace || texts.length !== row.length || !row.every((line, index) => fits(line, texts[index])))
    return undefined;
  return new Map(row.map((line, index) => [line, texts[index]]));
}

/** Only what is certain: other lines are named one by one. `places` are all places for entries on the page. */
export function nameLineRows(labels: readonly LabelSpan[], lines: readonly Rect[], places: readonly Rect[]): Names {
  const rows = rowsOf(lines)
    .filter(([[, y]]) => !labels.some(({ rect }) => y < middleOf(rect) && middleOf(rect) < y + ROOM))
    .map((row) => {
      const y = row[0][1];
      const others = places.filter((place) => !row.includes(place));
      return {
        above: namesOf(row, (rect) => rect[1] >= y + ROOM - 2 && rect[1] - y < REACH, labels, others),
        below: namesOf(row, (rect) => rect[3] <= y + 2 && y - rect[3] < REACH, labels, others),
        count: row.length,
      };
    });
  const names: Names = new Map();
  for (let start = 0, end: number; start < rows.length; start = end) {
    end = start + 1;
    while (
      end < rows.length &&
      rows[end - 1].below &&
      rows[end].above &&
      isSameRow(rows[end - 1].below!, rows[end].above!)
    ) {
      end++;
    }
    const chain = rows.slice(start, end);
    const [first, last] = [chain[0].above, chain[chain.length - 1].below];
    if (chain.length === 1 && chain[0].count === 1) continue;
    const inner = chain.length > 1 ? chain[0].below : undefined;
    const isFirst = first && (!inner || isSameSize(first, inner));
    const isLast = last && (!inner || isSameSize(last, inner));
    if (Boolean(isFirst) === Boolean(isLast)) continue;
    for (const { above, below } of chain) {
      for (const [line, name] of (isFirst ? above : below) ?? []) names.set(line, name);
    }
  }
  return names;
}
