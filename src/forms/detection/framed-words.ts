/**
 * Small frames around single words, such as keys, marks and numbers. Their sides nearly reach the lines of the table row in
 * which they stand, and would part its cells into places to write in.
 */

import type { Box } from '../../pdf/geometry/rect.ts';
import type { RulingLine, Rulings } from '../../pdf/text/tables/rulings.ts';
import type { WordBox } from './word-boxes.ts';

/** In points: how far a frame stands from its word, and by how much its lines may miss each other. */
const [NEAREST, FARTHEST] = [-2, 6];
const MEETING = 1;
/** Frames below each other share their sides, but for the gaps between them. */
const COVERED = 0.8;

const isAbout = (a: number, b: number) => Math.abs(a - b) <= MEETING;
const isNear = (distance: number) => distance > NEAREST && distance < FARTHEST;

function frameOf({ x1, y1, x2, y2 }: WordBox, { horizontal, vertical }: Rulings): Box | undefined {
  const around = horizontal.filter(({ from, to }) => isNear(x1 - from) && isNear(to - x2));
  const tops = around.filter(({ at }) => isNear(at - y2));
  for (const { at: bottom, from, to } of around.filter(({ at }) => isNear(y1 - at))) {
    // Boxes for letters stand beside each other, and some are printed already.
    if (horizontal.some((line) => isAbout(line.at, bottom) && (isAbout(line.to, from) || isAbout(line.from, to))))
      continue;
    const top = tops.find((line) => {
      const hasSide = (x: number) =>
        vertical.some((side) => isAbout(side.at, x) && side.from <= bottom + MEETING && side.to >= line.at - MEETING);
      return isAbout(line.from, from) && isAbout(line.to, to) && hasSide(from) && hasSide(to);
    });
    if (top) return { x1: from, y1: bottom, x2: to, y2: top.at };
  }
  return undefined;
}

export function withoutWordFrames(rulings: Rulings, words: readonly WordBox[]): Rulings {
  const frames = words.flatMap((word) => frameOf(word, rulings) ?? []);
  if (frames.length === 0) return rulings;
  const isEdge = ({ at, from, to }: RulingLine) =>
    frames.some(
      (frame) => [frame.y1, frame.y2].some((y) => isAbout(y, at)) && isAbout(frame.x1, from) && isAbout(frame.x2, to),
    );
  const isSide = ({ at, from, to }: RulingLine) => {
    const beside = frames.filter(
      (frame) => [frame.x1, frame.x2].some((x) => isAbout(x, at)) && frame.y1 < to && frame.y2 > from,
    );
    return beside.reduce((sum, { y1, y2 }) => sum + y2 - y1, 0) > COVERED * (to - from);
  };
  return {
    ...rulings,
    horizontal: rulings.horizontal.filter((line) => !isEdge(line)),
    vertical: rulings.vertical.filter((line) => !isSide(line)),
  };
}
