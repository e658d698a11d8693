/** Cuts the picture of a page into pieces that move with its texts. */

import type { LayoutPage } from '../layout/paragraphs/layout-paragraphs.ts';
import { bottomOf, FOOT_TOP, SPACER_HEIGHT, type Stretch, topOf } from './stretches.ts';

/** White around a piece, in points: programs drop pictures that are thinner than a dot of the screen. */
const PIECE_MARGIN = 3;

/** In points: less of it is only the edge of something else. */
const LEAST_PICTURE = 0.5;

/** More pieces than this are a drawing or a form, and its lines belong together. */
const MOST_PIECES = 30;

/** Higher ones are the ground that a page stands on. */
const HIGHEST_BAND = 0.8;

/** The borders around a table are one drawing, but each row has its own piece of them. */
function cutBand(
  [from, to]: readonly [number, number],
  rowStarts: readonly number[],
  height: number,
): [number, number][] {
  const cuts = to - from > HIGHEST_BAND * height ? [] : rowStarts.filter((at) => at > from + 1 && at < to - 1);
  return [from, ...cuts].map((start, index) => [start, cuts[index] ?? to]);
}

/** The parts of a band that no table draws itself. */
function besideTables(band: readonly [number, number], stretches: readonly Stretch[]): [number, number][] {
  const drawn = stretches.flatMap(({ table }) => (table?.drawn ? [table.drawn] : []));
  return drawn
    .reduce<[number, number][]>(
      (parts, [top, bottom]) =>
        parts.flatMap(([from, to]): [number, number][] =>
          top < to && bottom > from
            ? [
                [from, top],
                [bottom, to],
              ]
            : [[from, to]],
        ),
      [[band[0], band[1]]],
    )
    .filter(([from, to]) => to - from > LEAST_PICTURE);
}

/** The whole picture of a page, where nothing of it moves. */
function stayingPieces(page: LayoutPage, stretches: readonly Stretch[]) {
  const bands = (page.bands ?? [[0, page.height] as const]).flatMap((band) => besideTables(band, stretches));
  const isDrawn = ([from, to]: readonly [number, number]) => bands.some((band) => band[0] < to && band[1] > from);
  return besideTables([0, page.height], stretches)
    .filter(isDrawn)
    .map(([from, to]) => ({ from, to, owner: undefined }));
}

/**
 * Which stretch of the page's picture moves with which of `stretches`, by index: lines under a heading, the frame of a
 * table. The index of the foot stands for what is below the text, as a signature, and `undefined` for what stays, such
 * as a letterhead.
 */
export function picturePieces(page: LayoutPage, stretches: readonly Stretch[], foot: number) {
  const bottoms = stretches.map(bottomOf);
  // What moves needs a spacer of its own, and without room that would push the text down.
  const hasRoom = (index: number) => {
    const next = stretches.at(index);
    const isFree = !next || !(next.flows || next.row || next.table);
    return isFree || topOf(next) - bottoms[index - 1] >= SPACER_HEIGHT;
  };
  const pieces: { from: number; to: number; owner: number | undefined }[] = [];
  if (foot === 0) return stayingPieces(page, stretches);
  const rowStarts = stretches.flatMap(({ row }, index) =>
    row && index > 0 && hasRoom(index) ? bottoms[index - 1] : [],
  );
  const bands = (page.bands ?? []).flatMap((band) => besideTables(band, stretches));
  for (const [from, to] of bands.flatMap((band) => cutBand(band, rowStarts, page.height))) {
    const index = bottoms.findIndex((bottom) => bottom > from);
    const isFoot = (index < 0 || index >= foot) && from > FOOT_TOP.small * page.height;
    let owner: number | undefined = index === 0 || isFoot ? undefined : Math.min(foot, index < 0 ? foot : index);
    while (owner && owner < foot && !hasRoom(owner)) owner--;
    owner ||= undefined;
    const last = pieces.at(-1);
    if (last && last.owner === owner) last.to = to;
    else pieces.push({ from, to, owner });
  }
  const isMoving = pieces.length <= MOST_PIECES && pieces.some(({ owner }) => owner !== undefined);
  if (!isMoving) return stayingPieces(page, stretches);
  return pieces.map(({ from, to, owner }, index) => {
    const above = index > 0 ? (from - pieces[index - 1].to) / 2 : from;
    const below = index < pieces.length - 1 ? (pieces[index + 1].from - to) / 2 : page.height - to;
    return { from: from - Math.min(PIECE_MARGIN, above), to: to + Math.min(PIECE_MARGIN, below), owner };
  });
}
