/** Which printed words name a place for an entry, and what kind of entry they ask for. */

import type { Rect } from '../../pdf/geometry/rect.ts';

export type DetectedKind = 'checkbox' | 'text' | 'multiline' | 'signature' | 'date';

export interface LabelSpan {
  text: string;
  rect: Rect;
  /** Where the dots behind it end. */
  end?: number;
}

/** "12a", "▪" and "=" name nothing that people would know. */
function isName({ text }: LabelSpan): boolean {
  return /\p{L}{3}|^\p{L}{2}$/u.test(text);
}

/** The text without the colon or filling characters behind it. */
export function cleanLabel(text: string): string {
  return text.replace(/(?<![:_.\s])[:_.\s]+$/, '').trimStart();
}

/** From a line to its caption. */
const CLOSE_BELOW = 6;

interface LabelHints {
  /** Tick boxes have their words to the right. */
  preferRight?: boolean;
  /** Lines often have their words below them, as for a signature. */
  isLine?: boolean;
  /** The line right above, whose text goes on here unless a label stands between them. */
  upper?: { label?: string; rect: Rect };
}

/** The label beside the place, else above, else below it. */
export function findLabel(
  labels: readonly LabelSpan[],
  [x1, y1, x2, y2]: Rect,
  { preferRight, isLine, upper }: LabelHints = {},
): string | undefined {
  const middle = (y1 + y2) / 2;
  const onRow = labels.filter(({ rect }) => rect[1] - 4 <= middle && middle <= rect[3] + 4);
  const left = nameOnLeft(onRow, x1);
  const right = nearest(
    onRow.filter(({ rect }) => rect[0] >= x2 - 2 && rect[0] - x2 < 40),
    ({ rect }) => rect[0],
  );
  const beside = preferRight ? (right ?? left) : (left ?? right);
  if (beside) return beside.text;
  const above = nearest(
    labels.filter(({ rect }) => rect[1] >= y2 - 2 && rect[1] - y2 < 24 && rect[0] < x2 && rect[2] > x1 - 20),
    ({ rect }) => rect[1],
  );
  if (upper && !(above && above.rect[3] <= upper.rect[1] + 2)) return upper.label;
  const below = nearest(
    labels.filter(({ rect }) => rect[3] <= y1 + 2 && y1 - rect[3] < 18 && rect[0] >= x1 - 4 && rect[0] < x2),
    ({ rect }) => -rect[3],
    ({ rect }) => rect[0],
  );
  // What stands right below a line belongs to it, and what stands above it may belong to the line before.
  if (isLine && above && below) return (y1 - below.rect[3] > CLOSE_BELOW ? above : below).text;
  return (above ?? below)?.text;
}

/** Behind the name may stand the number of the line, or a sign. */
function nameOnLeft(onRow: readonly LabelSpan[], x: number): LabelSpan | undefined {
  const endOf = ({ rect, end = 0 }: LabelSpan) => Math.max(rect[2], Math.min(end, x));
  const next = nearest(
    onRow.filter((label) => label.rect[2] <= x + 2 && x - endOf(label) < 160),
    (label) => -endOf(label),
  );
  if (!next || isName(next)) return next;
  const further = nameOnLeft(
    onRow.filter((label) => label !== next),
    next.rect[0],
  );
  return further && isName(further) ? further : next;
}

/** The label with the smallest distance; the second measure decides between equals. */
function nearest(
  labels: readonly LabelSpan[],
  distance: (label: LabelSpan) => number,
  second: (label: LabelSpan) => number = () => 0,
): LabelSpan | undefined {
  return labels.reduce<LabelSpan | undefined>((best, label) => {
    const difference = best ? distance(label) - distance(best) || second(label) - second(best) : -1;
    return difference < 0 ? label : best;
  }, undefined);
}

/** A text field whose label asks for a signature or a date becomes one of that kind. */
export function kindFromLabel(kind: DetectedKind, label: string | undefined): DetectedKind {
  if (kind !== 'text' || !label) return kind;
  if (/unterschrift|signatur/i.test(label)) return 'signature';
  // Not "Bankdaten" or "Dateiname".
  return /datum|\bdate\b/i.test(label) && !/ort|place/i.test(label) ? 'date' : kind;
}
