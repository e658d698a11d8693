/** Which printed words name a place for an entry, and what kind of entry they ask for. */

import type { Rect } from '../../pdf/geometry/rect.ts';

export type DetectedKind = 'checkbox' | 'text' | 'multiline' | 'signature' | 'date';

export interface LabelSpan {
  text: string;
  rect: Rect;
}

/** The text without the colon or filling characters behind it. */
export function cleanLabel(text: string): string {
  return text.replace(/(?<![:_.\s])[:_.\s]+$/, '').trimStart();
}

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
  const left = nearest(
    onRow.filter(({ rect }) => rect[2] <= x1 + 2 && x1 - rect[2] < 160),
    ({ rect }) => -rect[2],
  );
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
  if (isLine && above && below) return (above.rect[1] - y2 <= y1 - below.rect[3] ? above : below).text;
  return (above ?? below)?.text;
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
