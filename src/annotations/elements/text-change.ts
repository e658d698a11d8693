/** A change of single properties of an own text. What it doesn't name stays, the looks of single words included. */

import type { OwnText, OwnTextChanges } from '../../editing/own-text/own-text.ts';
import { layoutOfDraft, type TextDraft } from '../../editing/placement/draft-layout.ts';
import { DEFAULT_LEADING, mergeRuns, type RichRun } from '../../editing/rich-text/rich-runs.ts';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import { changedRect, pointRect, type SeenBox, type Sheet } from './element-geometry.ts';

/** A `width` that is given as undefined frees the width. `place` is that of the start of the first baseline. */
export interface TextChange extends Partial<Omit<TextDraft, 'runs' | 'align'>> {
  place?: Partial<Pick<SeenBox, 'left' | 'top'>>;
}

const RUN_PROPERTIES = ['family', 'bold', 'italic', 'size', 'color'] as const;

/** In what the change sets, every run follows the whole text. A new text has no runs. */
export function runsAfter(runs: RichRun[] | undefined, change: TextChange): RichRun[] | undefined {
  if (!runs || change.text !== undefined) return undefined;
  const following = runs.map((run) => ({ ...run }));
  for (const property of RUN_PROPERTIES) if (property in change) for (const run of following) delete run[property];
  return mergeRuns(following);
}

export function placeAfter(sheet: Sheet, point: { x: number; y: number }, place: TextChange['place']) {
  const [x, y] = place ? changedRect(sheet, pointRect(point), place) : pointRect(point);
  return { x, y };
}

export function ownTextChanges(own: OwnText, sheet: Sheet, change: TextChange): OwnTextChanges {
  const { style, layout } = own;
  const merged = { ...style.font, size: style.size, leading: DEFAULT_LEADING, ...layout, ...change };
  const { family, bold, italic, size } = merged;
  return {
    text: change.text,
    ...placeAfter(sheet, own, change.place),
    style: { font: { family, bold, italic }, size, color: change.color ? hexToRgb(change.color) : style.color },
    layout: layoutOfDraft(merged),
    runs: runsAfter(own.runs, change),
  };
}
