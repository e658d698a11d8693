/** Names of columns that are turned by a quarter, because these are narrow: they are read as the row that they begin on. */

import { groupBy } from '../../../../formats/group-by.ts';
import type { MarkableItem } from '../../../../pdf/text/raised-marks.ts';
import { groupTextLines, type TextLine } from '../../../../pdf/text/text-lines.ts';

const FEWEST_NAMES = 3;
/** Of the names; a column can be empty at its top. */
const LEAST_SHARE_ABOVE_NUMBERS = 0.5;
/** In text sizes. */
const FARTHEST_NUMBER = 4;
/** Between the lines of one name, in text sizes. */
const LINE_GAP = 0.5;
/** A number, or a sign that says that something applies. */
const VALUE = /\d|^\s*[×xX✓✔●•–]\s*$/;
/** In text sizes: narrower than a line is high, so that there is a blank between the two lines of a name. */
const WIDTH = 0.7;
/** Above the baseline, in text sizes. */
const LETTER_MIDDLE = 0.35;
/** In points. */
const OFF_LEVEL = 2;

/** On the page: the baseline at one side, and where the text ends further down and further up. */
const placeOf = ({ origin: [x, y], dir: [, up], width, size }: TextLine) => ({
  left: up > 0 ? x - size : x,
  right: up > 0 ? x : x + size,
  bottom: up > 0 ? y : y - width,
  top: up > 0 ? y + width : y,
});

type Place = ReturnType<typeof placeOf>;
type Placed = Place & { line: TextLine };

const middleOf = ({ bottom, top }: Place) => (bottom + top) / 2;

/** The lines of each name, from left to right. */
function linesOfNames(row: readonly Placed[]): Placed[][] {
  const names: Placed[][] = [];
  for (const place of row.toSorted((a, b) => a.left - b.left)) {
    const last = names.at(-1)?.at(-1);
    if (last && place.left - last.right < LINE_GAP * place.line.size) names.at(-1)!.push(place);
    else names.push([place]);
  }
  return names;
}

/**
 * How far each line lies from the column that it names. Names that begin at the left of wide cells stand between two
 * columns of numbers; when there are as many of either, the first belongs to the first, and so on.
 */
function distancesToNumbers(row: readonly Placed[], numbers: readonly MarkableItem[]): Map<Placed, number> {
  const names = linesOfNames(row);
  const { size } = names[0][0].line;
  const lowest = Math.min(...row.map(({ bottom }) => bottom));
  const below = numbers.filter(({ transform: [, , , , x, y], width }) => {
    return y < lowest && y > lowest - FARTHEST_NUMBER * size && x + width > names[0][0].left - size;
  });
  const columns = [...groupBy(below, ({ transform }) => Math.round(transform[5])).values()]
    .find((line) => line.length === names.length)
    ?.sort((a, b) => a.transform[4] - b.transform[4]);
  const places = names.map((lines, index) => {
    const { transform, width } = columns?.[index] ?? { transform: [0, 0, 0, 0, 0], width: 0 };
    return { lines, left: lines[0].left, right: lines.at(-1)!.right, from: transform[4], to: transform[4] + width };
  });
  if (!columns || places.every(({ left, right, from, to }) => left < to && right > from)) return new Map();
  return new Map(
    places.flatMap(({ lines, left, right, from, to }) => lines.map((line) => [line, (from + to - left - right) / 2])),
  );
}

/** The items, with turned names above numbers laid on the lowest height that these begin on. */
export function withTurnedNames(items: readonly MarkableItem[]): readonly MarkableItem[] {
  const turned = items.filter(({ transform: [a, b], str }) => Math.abs(a) < 0.01 * Math.abs(b) && str.trim());
  if (turned.length < FEWEST_NAMES) return items;
  const numbers = items.filter(({ transform: [a, b], str }) => a > 0 && Math.abs(b) < 0.01 * a && VALUE.test(str));
  const names: Placed[] = groupTextLines(turned).map((line) => ({ line, ...placeOf(line) }));
  const isAboveNumber = ({ left, right, bottom, line: { size } }: Placed) =>
    numbers.some(({ transform: [, , , , x, y], width }) => {
      const isBelow = y < bottom && y > bottom - FARTHEST_NUMBER * size;
      return isBelow && x < right + size && x + width > left - size;
    });
  const laid = new Map<MarkableItem, MarkableItem | undefined>();
  for (const name of names) {
    if (laid.has(turned[name.line.items[0]])) continue;
    const row = names.filter(
      (other) =>
        other.line.dir[1] * name.line.dir[1] > 0 &&
        [other.bottom - name.bottom, other.top - name.top, middleOf(other) - middleOf(name)].some(
          (distance) => Math.abs(distance) < OFF_LEVEL,
        ),
    );
    const above = row.filter(isAboveNumber);
    if (row.length < FEWEST_NAMES || above.length < LEAST_SHARE_ABOVE_NUMBERS * row.length) continue;
    const lowest = Math.min(...row.map(({ bottom }) => bottom));
    const isLevel = [({ bottom }: Place) => bottom, ({ top }: Place) => top].some(
      (edgeOf) => Math.max(...row.map(edgeOf)) - Math.min(...row.map(edgeOf)) < 2 * OFF_LEVEL,
    );
    // Names in the middle of their cells stand beside others that are, and aren't turned.
    const baseline = isLevel ? lowest : middleOf(name) - LETTER_MIDDLE * name.line.size;
    const distances = distancesToNumbers(row, numbers);
    for (const place of row) {
      const { line } = place;
      const left = place.left + (distances.get(place) ?? 0);
      const [first, ...others] = line.items.map((index) => turned[index]);
      const { text, size } = line;
      const width = WIDTH * size;
      const letterStops = Array.from({ length: text.length + 1 }, (_, index) => index / text.length);
      laid.set(first, { ...first, str: text, transform: [size, 0, 0, size, left, baseline], width, letterStops });
      for (const item of others) laid.set(item, undefined);
    }
  }
  return items.flatMap((item) => (laid.has(item) ? (laid.get(item) ?? []) : item));
}
