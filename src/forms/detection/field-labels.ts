/** Which printed words name a place for an entry, and what kind of entry they ask for. */

import type { Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { joinLines, joinNames } from './joined-text.ts';
import { type FormRun, letterBounds } from './letter-bounds.ts';
import { smallest } from './word-boxes.ts';

export type DetectedKind = 'checkbox' | 'text' | 'multiline' | 'signature' | 'date';

/** Words in one line that belong together. */
export interface LabelSpan {
  text: string;
  rect: Rect;
  /** A colon, the end of a sentence or a place for an entry follows. */
  isEnd?: boolean;
  /** The text with the comma behind it. */
  ending?: string;
}

/** What is printed to be written on. */
const FILL_RUN = /_{3,}|(?!(?<=\d)\. )(?:\. ?){8,}|…{4,}/;
/** "__ ____ ____ ____ ____ __" for an account number, "_ _ _ _ _ _" and "|__|__|__|__|__|": one place for all of it. */
export const GROUPED_RUN = /_{1,4}(?:(?: {1,3}(?:\| {0,2})?|\|)_{1,4}(?!_)){4,}/;
/** "____.____.________" and "__.__.20__": a place for the day, one for the month and one for the year. */
export const DATE_RUN = /_{2,} ?[./] ?_{2,} ?[./] ?(?:19|20)?_{2,}/;
/** Empty boxes and circles as text, also as the symbol fonts of word processors name them, and "( )" and "[ ]". */
export const TICK_SIGN = /[\u{20dd}□▢○◯◻☐❏❐❑❒⬜\u{f06f}-\u{f072}\u{f0a8}]|(?<![\p{L}\d])(?:\(\s{1,4}\)|\[\s{1,4}\])/gu;
/** Ends what names one place, and begins what names the next. So do many blanks. */
const PLACE = new RegExp(
  `(?:${DATE_RUN.source}|${GROUPED_RUN.source}|${FILL_RUN.source}|${TICK_SIGN.source}|\\s{3,})[_.…|]*`,
  'gu',
);

/** Of the text's size: words further apart say different things. */
const WIDEST_BLANK = 1.05;
/** Of the text's size: from here on there is a blank between two pieces of text. */
const NARROWEST_BLANK = 0.12;

/** The text without the colon or filling characters behind it, or the sentence before it. */
export function cleanLabel(text: string): string {
  return (
    text
      .replace(/(?<![:_.|\s])[:_.|\s]+$/, '')
      .replace(/^[\s,;:.)]+/, '')
      .replace(/^\([^)]*\),\s*/, '')
      // "(Klasse ____)", and "____ € Fällig am ____".
      .replace(/^\((?=[^)]*$)/, '')
      .replace(/^(?:[€$%=]\s+)+(?=\p{L})/u, '')
      // The unit of the place before: "____ cm Gewicht: ____".
      .replace(/^(?:EUR|Uhr|Std\.?|[ckm]?m[²³]?|kg),?\s+(?=\p{Lu})/u, '')
      .replace(/(?<=\p{L})[,;]$/u, '')
      // The country is printed in front of the digits.
      .replace(/(?<=^IBAN):?\s*D ?E$/, '')
  );
}

interface Piece extends LabelSpan {
  baseline: number;
  size: number;
  /** A place for an entry stands right before or behind it. */
  isFirst: boolean;
  isLast: boolean;
}

function piecesOf(item: PageTextItem, runs: readonly FormRun[]): Piece[] {
  const { str = '', transform, height } = item;
  const pieces: Piece[] = [];
  const add = (start: number, end: number, isFirst: boolean, isLast: boolean) => {
    const text = str.slice(start, end);
    const from = start + text.length - text.trimStart().length;
    const to = start + text.trimEnd().length;
    const rect = /[^\s_]/.test(text) && letterBounds(item, from, to, runs);
    if (rect) pieces.push({ text, rect, baseline: transform[5], size: height || rect[3] - rect[1], isFirst, isLast });
  };
  let start = 0;
  for (const { index, 0: place } of str.matchAll(PLACE)) {
    add(start, index, start > 0, true);
    start = index + place.length;
  }
  add(start, str.length, start > 0, false);
  return pieces;
}

/** A box in a font of its own, as many have no such sign. */
const isTickAlone = ({ str }: PageTextItem) => str.trim() !== '' && !str.replace(TICK_SIGN, '').trim();

/** The engine gives parts of words as well as whole lines; a label is what stands together in a line. */
export function findLabels(items: readonly PageTextItem[], runs: readonly FormRun[]): LabelSpan[] {
  const pieces = items.flatMap((item) => piecesOf(item, runs)).sort((a, b) => a.rect[0] - b.rect[0]);
  const loneTicks = items.filter(isTickAlone).map(({ transform: [, , , , x, y] }) => ({ x, y }));
  const labels: Piece[] = [];
  for (const piece of pieces) {
    const before = labels.findLast((label) => {
      const gap = piece.rect[0] - label.rect[2];
      const size = Math.min(label.size, piece.size);
      return (
        !label.isLast &&
        !piece.isFirst &&
        Math.abs(label.baseline - piece.baseline) < 0.35 * size &&
        gap > -size &&
        gap < WIDEST_BLANK * size &&
        Math.max(label.size, piece.size) < 1.4 * size &&
        !loneTicks.some(
          ({ x, y }) => x > label.rect[2] - 1 && x < piece.rect[0] && Math.abs(y - piece.baseline) < 0.35 * size,
        )
      );
    });
    if (!before) {
      labels.push({ ...piece, rect: [...piece.rect] });
      continue;
    }
    const hasBlank = piece.rect[0] - before.rect[2] > NARROWEST_BLANK * piece.size;
    before.text = `${before.text}${hasBlank ? ' ' : ''}${piece.text}`;
    before.rect = [
      Math.min(before.rect[0], piece.rect[0]),
      Math.min(before.rect[1], piece.rect[1]),
      Math.max(before.rect[2], piece.rect[2]),
      Math.max(before.rect[3], piece.rect[3]),
    ];
    before.isLast = piece.isLast;
  }
  return labels.flatMap(({ text, rect, isLast }) => {
    const clean = cleanLabel(text.replace(/\s+/g, ' '));
    return clean ? [{ text: clean, rect, isEnd: isLast || /[:.?!]\s*$/.test(text), ending: text.trimEnd() }] : [];
  });
}

/** A numbered question stands above the line for its answer, never below. */
const isNumbered = ({ text }: LabelSpan) => /^(\d{1,2}|\p{Ll})[.)] \p{L}/u.test(text);

/** A line that ends with these goes on in the next one. */
const GOES_ON =
  /(^|\s)(und|oder|bzw|sowie|de[rnms]|die|das|eine?[rnms]?|[Ii]hre?[rnms]?|durch|v[oa][nm]|zu[rm]?|für|mit|i[nm]|a[nm]|auf|bei|bis|nach|über|ob|als|je|and|or|of|the|your|to|for|with|by|from|if)$|[-/&,]$/;
/** What goes on with the line above: no new caption begins like this. */
const CONTINUES = /^[\p{Ll}(&]/u;
/** Of a line's height: lines of one caption stand this close. */
const CAPTION_GAP = 0.6;

/** A caption may take several lines; `others` are places for entries, which end it. */
export function wholeLabel(
  labels: readonly LabelSpan[],
  label: LabelSpan,
  place: Rect,
  isTick: boolean,
  others: readonly Rect[],
): string {
  /** A line beside another place names that one, unless that stands in a further column. */
  const isTaken = ({ rect: [x1, y1, x2, y2] }: LabelSpan) =>
    others.some((other) => {
      const isOnRow = other[1] < (y1 + y2) / 2 && other[3] > (y1 + y2) / 2;
      const isBehind = other[0] >= x2 - 2 && (other[0] < place[2] || x1 > place[2]);
      return isOnRow && (isBehind || Math.abs(x1 - other[2]) < 20);
    });
  /** All lines beside a place belong to it. */
  const isBeside = ({ rect: [x1, y1, x2, y2] }: LabelSpan) =>
    isTick ? x1 >= place[2] - 2 : x2 <= place[0] + 2 && place[1] < (y1 + y2) / 2 && (y1 + y2) / 2 < place[3];
  const isUnder = ({ rect }: LabelSpan) =>
    rect[3] <= place[1] + 2 && rect[0] >= place[0] - 4 && rect[2] <= place[2] + 4;
  /** The next word had no room behind the caption below a line to sign on. */
  const isWrapped = (upper: LabelSpan, lower: LabelSpan) => {
    const firstWord = lower.text.split(' ')[0].length / lower.text.length;
    const needed = upper.rect[2] + firstWord * (lower.rect[2] - lower.rect[0]);
    return !isTick && /^\p{L}/u.test(lower.text) && isUnder(upper) && isUnder(lower) && needed > place[2];
  };
  const goesOn = (upper: LabelSpan, lower: LabelSpan) => {
    const [a, b] = [upper.rect, lower.rect];
    const height = Math.min(a[3] - a[1], b[3] - b[1]);
    const gap = a[1] - b[3];
    return (
      (!upper.isEnd || (isTick && lower !== label)) &&
      (Math.abs(a[0] - b[0]) < 3 ||
        (isNumbered(upper) && b[0] > a[0] && b[0] - a[0] < 2.5 * height) ||
        (isBeside(upper) && isBeside(lower) && Math.abs(a[2] - b[2]) < 3)) &&
      Math.abs(a[3] - a[1] - (b[3] - b[1])) < 0.25 * height &&
      gap > -0.5 * height &&
      gap < CAPTION_GAP * height &&
      (CONTINUES.test(lower.text) ||
        GOES_ON.test(upper.ending ?? upper.text) ||
        (isBeside(upper) && isBeside(lower)) ||
        isWrapped(upper, lower))
    );
  };
  const withComma = ({ ending = '' }: LabelSpan, text: string) => (/,$/.test(ending) ? `${text},` : text);
  let { text } = label;
  for (let line: LabelSpan | undefined = label; line && !isTick; ) {
    const lower: LabelSpan = line;
    line = labels.find((upper) => goesOn(upper, lower) && !isTaken(upper));
    if (line) text = joinLines(withComma(line, line.text), text);
  }
  const isBefore = ({ rect }: LabelSpan) => rect[2] <= place[0] + 2;
  for (let line: LabelSpan | undefined = label; line; ) {
    const upper: LabelSpan = line;
    // In running text, the next line goes on with what stands behind the place.
    line = labels.find((lower) => goesOn(upper, lower) && !isTaken(lower) && (isBefore(lower) || !isBefore(label)));
    if (line) text = joinLines(withComma(upper, text), line.text);
  }
  return text;
}

interface LabelHints {
  /** Tick boxes have their words to the right. */
  preferRight?: boolean;
  /** Lines often have their words below them, as for a signature. */
  isLine?: boolean;
  /** The line right above, whose text goes on here unless a label stands between them. */
  upper?: { label?: string; rect: Rect };
  /** Other places; what stands before one of them names that one. */
  others?: readonly Rect[];
}

/** The label beside the place, else above, else below it. */
export function findLabel(labels: readonly LabelSpan[], place: Rect, hints: LabelHints = {}): string | undefined {
  const found = findNearest(labels, place, hints);
  if (typeof found !== 'object') return found;
  return wholeLabel(labels, found, place, hints.preferRight ?? false, hints.others ?? []);
}

/** Stands below the line that is signed on. */
const SIGNING = /^(ort|datum|unterschrift)(?!\p{L})/iu;

/** "= ____ Arbeitstage" and "ja, ____ Zigaretten am Tag": what is counted stands behind the place. */
const OPERATOR = /^(?:[=+/–-]|ja|nein|yes|no)$/i;
const isWordy = ({ text }: LabelSpan) => /\p{L}{2}/u.test(text);
/** In points: the nearest words to the left name a place, before and after those above it are asked. */
const [NEAR_LEFT, FAR_LEFT] = [160, 320];

/** Gives the text itself where it belongs to the line above. */
function findNearest(
  labels: readonly LabelSpan[],
  [x1, y1, x2, y2]: Rect,
  { preferRight, isLine, upper, others = [] }: LabelHints,
): LabelSpan | string | undefined {
  const middle = (y1 + y2) / 2;
  const onRow = labels.filter(({ rect }) => rect[1] - 4 <= middle && middle <= rect[3] + 4);
  const isBetween = (from: number, to: number) =>
    others.some((other) => other[0] >= from - 2 && other[2] <= to + 2 && other[1] < middle && middle < other[3]);
  const leftWithin = (reach: number) =>
    smallest(
      onRow.filter(({ rect }) => rect[2] <= x1 + 2 && x1 - rect[2] < reach && !isBetween(rect[2], x1)),
      ({ rect }) => -rect[2],
    );
  const nearest = leftWithin(NEAR_LEFT);
  // Official forms number their places, between the words and the place or before them.
  const isNumber = nearest && !/\p{L}/u.test(nearest.text);
  const left = isNumber
    ? smallest(
        onRow.filter(
          (label) =>
            label.rect[2] <= nearest.rect[0] &&
            nearest.rect[0] - label.rect[2] < FAR_LEFT &&
            isWordy(label) &&
            !isBetween(label.rect[2], x1),
        ),
        ({ rect }) => -rect[2],
      )
    : nearest;
  const right = smallest(
    onRow.filter(({ rect }) => rect[0] >= x2 - 2 && rect[0] - x2 < 40 && !isBetween(x2, rect[0])),
    ({ rect }) => rect[0],
  );
  if (preferRight && (right || left)) return (right ?? left)!;

  /** What goes on behind a place is running text. */
  const isBehindOther = ([start, low, , high]: Rect, widest = Number.POSITIVE_INFINITY) =>
    others.some(
      (other) =>
        start >= other[2] - 2 &&
        start - other[2] < 12 &&
        other[2] - other[0] < widest &&
        other[1] < (low + high) / 2 &&
        (low + high) / 2 < other[3],
    );
  const nearestBelow = smallest(
    labels.filter(
      (label) =>
        !(isLine && isBehindOther(label.rect)) &&
        label.rect[3] <= y1 + 2 &&
        y1 - label.rect[3] < 18 &&
        label.rect[0] < x2 &&
        // Blanks put in by hand seldom lead exactly to the start of a line.
        (label.rect[0] >= x1 - 4 || (isLine && (label.rect[0] + label.rect[2]) / 2 > x1)),
    ),
    ({ rect }) => 1000 * Math.round(y1 - rect[3]) + rect[0],
  );
  const below = isLine && nearestBelow && isNumbered(nearestBelow) ? undefined : nearestBelow;
  const isBeforeOther = ([, low, end, high]: Rect) =>
    others.some(
      (other) =>
        other[0] >= end - 2 && other[0] - end < 12 && other[1] < (low + high) / 2 && (low + high) / 2 < other[3],
    );
  const isBehindTick = (rect: Rect) => isBehindOther(rect, 22);
  const isSigned = below && SIGNING.test(below.text) && !isBeforeOther(below.rect);
  if (right && nearest && OPERATOR.test(nearest.text) && right.rect[0] - x2 < 12 && isWordy(right)) return right;
  /** Several lines may share the words before the first: "3 × ____ = ____". */
  const sharedLeft = () =>
    smallest(
      onRow.filter((label) => isWordy(label) && label.rect[2] <= x1 && x1 - label.rect[2] < NEAR_LEFT),
      ({ rect }) => -rect[2],
    );
  /** Words meant to stand below the line that begin too far to the left. */
  const reachingUnder = () =>
    smallest(
      labels.filter(({ rect }) => rect[3] <= y1 + 2 && y1 - rect[3] < 18 && rect[0] < x1 && rect[2] > x1 + 20),
      ({ rect }) => y1 - rect[3],
    );
  const allAbove = labels.filter(
    ({ text, rect }) =>
      rect[1] >= y2 - 2 &&
      rect[1] - y2 < 24 &&
      rect[0] < x2 &&
      rect[2] > x1 - 20 &&
      // Neither the unit behind another line names this one, nor the words before another, nor those of a box to tick.
      !(isLine && (/^[€$%=\s]+$/.test(text) || isBeforeOther(rect) || ((isNumber || isSigned) && isBehindTick(rect)))),
  );
  const above = smallest(
    allAbove.some(isWordy) ? allAbove.filter(isWordy) : allAbove,
    ({ rect }) => 1000 * Math.round(rect[1]) + Math.abs(rect[0] - x1),
  );
  if (left && x1 - left.rect[2] < 12) return left;
  /** "Datum:" at the end of a line, whose place had no room behind it. */
  const wrapped = (): LabelSpan | undefined =>
    smallest(
      labels.filter(
        ({ ending = '', rect: [start, low, end, high] }) =>
          /(?::|(?<!\p{L})(?:Tel|Fax|Nr)\.)$/u.test(ending) &&
          (start > x2 - 2 || isBehindOther([start, low, end, high])) &&
          low > y1 &&
          low - y1 < 1.6 * (high - low) &&
          !isBeforeOther([start, low, end, high]),
      ),
      ({ rect }) => -rect[2],
    );
  const question = isLine && !left ? wrapped() : undefined;
  if (question) {
    const { rect } = question;
    const isAboveRow = !above || above === question || above.rect[1] > rect[3] - 2;
    // Captions are in small print; other texts below are the next line.
    const isCaption = below && below.rect[3] - below.rect[1] < 0.9 * (rect[3] - rect[1]);
    if (isAboveRow && !isCaption && !(upper && upper.rect[1] < rect[1])) return question;
  }
  if (upper && !left && !(above && above.rect[3] <= upper.rect[1] + 2)) return upper.label;
  /** In running text, the words before a place may end the line above. */
  const endOfLineAbove = ({ rect: [start, , , high], rect }: LabelSpan) =>
    start - x2 < 12
      ? smallest(
          labels.filter(
            (label) => label.rect[1] > high - 2 && label.rect[1] - high < 1.6 * (high - rect[1]) && label.rect[2] > x2,
          ),
          (label) => -label.rect[2],
        )
      : undefined;
  if (isLine && !left && right && /^\s*[,;)]/.test(right.ending ?? '')) {
    const ending = endOfLineAbove(right);
    if (ending) return ending;
  }
  // Words right below a line belong to it, whatever stands further away.
  if (isLine && below) {
    const gap = y1 - below.rect[3];
    if (gap < 0.5 * (below.rect[3] - below.rect[1]) || (above && gap < 0.2 * (above.rect[1] - y1))) return below;
  }
  if (left) return left;
  if (isLine && right && /^\p{Ll}/u.test(right.text)) {
    const ending = endOfLineAbove(right);
    if (ending) return ending;
  }
  return (
    above ??
    (isLine && !below ? wrapped() : undefined) ??
    (isLine && isNumber ? sharedLeft() : undefined) ??
    leftWithin(FAR_LEFT) ??
    below ??
    nearest ??
    right ??
    (isLine ? reachingUnder() : undefined)
  );
}

/** In points: places in one row or column of a form are as far apart. */
const [NEXT_PLACE, SAME_EDGE] = [40, 3];

/**
 * "Geburtsdatum: Ehegatte" for places that stand in rows and columns without lines around them, each row named to its
 * left and each column above it.
 */
export function findGridLabel(labels: readonly LabelSpan[], place: Rect, others: readonly Rect[]): string | undefined {
  const isSameRow = (a: Rect, b: Rect) => Math.abs(a[1] - b[1]) < SAME_EDGE && Math.abs(a[3] - b[3]) < SAME_EDGE;
  const isSameColumn = (a: Rect, b: Rect) => Math.abs(a[0] - b[0]) < SAME_EDGE && Math.abs(a[2] - b[2]) < SAME_EDGE;
  const isFree = (x1: number, y1: number, x2: number, y2: number) =>
    !labels.some(({ rect }) => rect[0] < x2 && rect[2] > x1 && rect[1] < y2 && rect[3] > y1);
  const all = [place, ...others];
  const leftOf = (from: Rect): Rect | undefined =>
    all.find(
      (other) =>
        isSameRow(other, from) &&
        from[0] - other[2] > -SAME_EDGE &&
        from[0] - other[2] < NEXT_PLACE &&
        isFree(other[2], other[1] + 2, from[0], other[3] - 2),
    );
  const above = (from: Rect): Rect | undefined =>
    all.find(
      (other) =>
        isSameColumn(other, from) &&
        other[1] - from[3] > -SAME_EDGE &&
        other[1] - from[3] < NEXT_PLACE &&
        isFree(from[0], from[3] + 1, from[2], other[1] - 1),
    );
  const last = (from: Rect, next: (from: Rect) => Rect | undefined): Rect => {
    const other = next(from);
    return other ? last(other, next) : from;
  };
  const [first, top] = [last(place, leftOf), last(place, above)];
  const hasRow = first !== place || others.some((other) => leftOf(other) === place);
  const hasColumn = top !== place || others.some((other) => above(other) === place);
  if (!hasRow || !hasColumn) return undefined;
  const middle = (first[1] + first[3]) / 2;
  const row = smallest(
    labels.filter(
      ({ rect }) => rect[1] < middle && middle < rect[3] && rect[2] <= first[0] + 2 && first[0] - rect[2] < NEAR_LEFT,
    ),
    ({ rect }) => -rect[2],
  );
  const column = smallest(
    labels.filter(
      ({ rect }) =>
        rect[1] >= top[3] - 2 &&
        rect[1] - top[3] < 24 &&
        rect[0] < top[2] &&
        rect[2] > top[0] &&
        rect[0] > first[0] - 4,
    ),
    ({ rect }) => rect[1],
  );
  if (!row || !column || !isWordy(row) || !isWordy(column)) return undefined;
  const joined = (label: LabelSpan, of: Rect) => wholeLabel(labels, label, of, false, others);
  return joinNames(joined(row, first), joined(column, top));
}

/** A text field whose label asks for a signature or a date becomes one of that kind. */
export function kindFromLabel(kind: DetectedKind, label: string | undefined): DetectedKind {
  if (kind !== 'text' || !label) return kind;
  if (/unterschrift|signatur/i.test(label)) return 'signature';
  // Not "Bankdaten" or "Dateiname".
  return /datum|\bdate\b/i.test(label) && !/ort|place/i.test(label) ? 'date' : kind;
}
