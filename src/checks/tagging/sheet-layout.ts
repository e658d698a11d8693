/** Sheets that hold several pages, such as handouts: each page is read by itself, in the order in which they were placed. */

import type { PlacedForm } from '../../pdf/content/placed-forms.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import { transformPoint } from '../../pdf/geometry/matrix.ts';
import { boundingRect, cornersOf, type Rect } from '../../pdf/geometry/rect.ts';
import { entryAt, numberArray } from '../../pdf/objects/dict-entries.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { SpanOwner } from './content-spans.ts';
import { type DrawnParts, type PageLayout, readPageLayout } from './page-layout.ts';
import type { FormOwners } from './text-in-forms.ts';

/** Where the form lies on the page; undefined when it doesn't say how large it is. */
export function placeOf({ form, matrix }: PlacedForm): Rect | undefined {
  const box = numberArray(entryAt(form.dict, 'BBox'), 4);
  return box && boundingRect(cornersOf(box as Rect).map((corner) => transformPoint(matrix, corner)));
}

const holds = ([x1, y1, x2, y2]: Rect, x: number, y: number) => x >= x1 && x < x2 && y >= y1 && y < y2;

function movedOwner(owner: SpanOwner, blocks: number, tables: number): SpanOwner {
  if (owner.kind === 'block') return { ...owner, index: owner.index + blocks };
  if (owner.kind === 'cell') return { ...owner, table: owner.table + tables };
  if (owner.kind !== 'form') return owner;
  const moved = (index: number | undefined) => (index === undefined ? undefined : index + blocks);
  return { ...owner, position: moved(owner.position), block: moved(owner.block) };
}

/** Without `places`, the page is read as one. What lies in none of them belongs to the first. */
export function readSheetLayout(
  places: readonly Rect[],
  runs: readonly TextRun[],
  items: readonly PageTextItem[],
  runningKeys: ReadonlySet<string>,
  drawn: DrawnParts,
  formOwners?: FormOwners,
): PageLayout {
  if (places.length < 2) return readPageLayout(runs, items, runningKeys, drawn, formOwners);
  const placeAt = (x: number, y: number) =>
    Math.max(
      places.findIndex((place) => holds(place, x, y)),
      0,
    );
  const sheet: PageLayout = { blocks: [], tables: [], owners: new Map() };
  for (const place of places.keys()) {
    const { blocks, tables, owners } = readPageLayout(
      runs.filter(({ origin: [x, y] }) => placeAt(x, y) === place),
      items.filter(({ transform: [, , , , x, y] }) => placeAt(x, y) === place),
      runningKeys,
      {
        tables: drawn.tables.filter(({ placed: [{ x1, y1 }] }) => placeAt(x1, y1) === place),
        rules: drawn.rules,
        bullets: drawn.bullets.filter(([x, y]) => placeAt(x, y) === place),
      },
      formOwners,
    );
    const [before, tablesBefore] = [sheet.blocks.length, sheet.tables.length];
    sheet.blocks.push(...blocks);
    sheet.tables.push(...tables.map((table) => ({ ...table, position: table.position + before })));
    for (const [index, owner] of owners) sheet.owners.set(index, movedOwner(owner, before, tablesBefore));
  }
  return sheet;
}
