/** Brings together what a page shows, as the engine reads it, and the operations that draw it. */

import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import { analyzePageBlocks, type PageBlocks } from '../../pdf/text/page-blocks.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { RuledTable } from '../../pdf/text/tables/ruled-tables.ts';
import type { RulingLine } from '../../pdf/text/tables/rulings.ts';
import type { TextTable } from '../../pdf/text/tables/text-tables.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { findBoldHeadings, partBoldTops } from './bold-headings.ts';
import { ARTIFACT, EXTRA, type SpanOwner } from './content-spans.ts';
import { findFormulas } from './formulas.ts';
import { countHeadRows } from './head-rows.ts';
import { findNumberedHeadings } from './numbered-headings.ts';
import { findPageTables } from './page-tables.ts';
import {
  joinNumbers,
  joinRows,
  partAtBullets,
  partAtGaps,
  partAtNumbers,
  partAtSentenceEnds,
  partAtTables,
  partCloseParagraphs,
  partNotes,
  type TaggedBlock,
} from './parted-blocks.ts';
import { runAcrossLine, runOnLine } from './run-on-line.ts';
import type { FormOwners } from './text-in-forms.ts';

export interface PlacedTable extends TextTable {
  /** How many of its first rows name the columns. */
  headRows: number;
  /** Its place in the reading order, measured in indices of blocks. */
  position: number;
}

/** What a page draws that tells how its text belongs together. */
export interface DrawnParts {
  tables: readonly RuledTable[];
  bullets: readonly Rect[];
  /** Horizontal lines; few pages need them. */
  rules(): readonly RulingLine[];
}

export const NOTHING_DRAWN: DrawnParts = { tables: [], bullets: [], rules: () => [] };

export interface PageLayout {
  blocks: TaggedBlock[];
  tables: PlacedTable[];
  /** By the index of the operation that shows the text, or draws the form that it lies in. */
  owners: Map<number, SpanOwner>;
}

/** Text that begins with blanks starts before its line; its middle stands on it. */
function middleOf(run: TextRun): TextRun {
  return { ...run, origin: [(run.origin[0] + run.end[0]) / 2, (run.origin[1] + run.end[1]) / 2] };
}

function blockOf(run: TextRun, { blocks }: PageBlocks, isOn = runOnLine): number {
  return blocks.findIndex(({ lines }) => lines.some((line) => isOn(line, run)));
}

/**
 * The words of a slanted scan stand upright, each a little higher or lower than the one before: the last ones are far
 * from where their line began, and near another.
 */
function goesOnFrom({ end, userSize }: TextRun, { origin }: TextRun): boolean {
  const [across, up] = [origin[0] - end[0], origin[1] - end[1]].map(Math.abs);
  return across < 0.3 * userSize && up > 0 && up < 0.2 * userSize;
}

function ownerOnLine(run: TextRun, text: PageBlocks, isOn = runOnLine): SpanOwner | undefined {
  const index = blockOf(run, text, isOn);
  if (index >= 0) return { kind: 'block', index };
  return text.running.some((line) => isOn(line, run)) ? ARTIFACT : undefined;
}

/** Before the first block made of its own text; by height alone it would slip into the next column of the page. */
function positionOf({ rows: [first] }: TextTable, runs: readonly TextRun[], text: PageBlocks): number {
  const own = runs.map((run) => blockOf(run, text)).find((index) => index >= 0);
  return (own ?? text.blocks.filter(({ top }) => top > first.y + first.size + 1).length) - 0.25;
}

export function readPageLayout(
  runs: readonly TextRun[],
  items: readonly PageTextItem[],
  runningKeys: ReadonlySet<string>,
  drawn: DrawnParts = NOTHING_DRAWN,
  ownersOfForms: FormOwners = () => [],
): PageLayout {
  const text = analyzePageBlocks(items, runningKeys);
  partNotes(text);
  partAtBullets(text, drawn.bullets);
  partAtGaps(text);
  partCloseParagraphs(text);
  partAtSentenceEnds(text);
  partBoldTops(text, runs);
  findNumberedHeadings(text);
  const { tables: grids, listItems, joined, cellOf } = findPageTables(runs, items, text, drawn.tables);
  joinNumbers(text);
  partAtNumbers(text, listItems);
  const inCells = grids.length > 0 ? runs.filter((run) => cellOf(run)) : [];
  const isInTable = (line: TextLine) => inCells.some((run) => runOnLine(line, run));
  const plain = joinRows(text, [...findFormulas(text, isInTable), ...joined]);
  if (inCells.length > 0) {
    partAtTables(text, isInTable);
    // What stood below rows of a table begins a block only now.
    partBoldTops(text, runs, plain);
  }
  const found = grids.map((table) => ({ table, rows: table.rows.map((): TextRun[] => []) }));
  const owners = new Map<number, SpanOwner>();
  for (const [index, run] of runs.entries()) {
    const cell = cellOf(run);
    if (cell) found[cell.table].rows[cell.row].push(run);
    const last = runs[index - 1];
    const before = last && goesOnFrom(last, run) ? owners.get(last.index) : undefined;
    const owner = cell ?? before ?? ownerOnLine(run, text) ?? ownerOnLine(middleOf(run), text);
    owners.set(run.index, owner ?? ownerOnLine(run, text, runAcrossLine) ?? EXTRA);
  }
  findBoldHeadings(text, runs, owners, plain);
  for (const [index, owner] of ownersOfForms(text.blocks, (run) => blockOf(run, text))) owners.set(index, owner);
  const tables = found.map(({ table, rows }) => ({
    ...table,
    headRows: countHeadRows(table, rows, drawn.rules),
    position: positionOf(table, rows.flat(), text),
  }));
  return { blocks: text.blocks, tables, owners };
}

export function blockOfOwner(owner: SpanOwner): number | undefined {
  if (owner.kind === 'form') return owner.block;
  return owner.kind === 'block' ? owner.index : undefined;
}

/** The structure type that the owner's content is marked with. */
export function roleOf(owner: SpanOwner, { blocks, tables }: PageLayout): string {
  if (owner.kind === 'figure') return 'Figure';
  if (owner.kind === 'cell') return owner.row < tables[owner.table].headRows ? 'TH' : 'TD';
  const block = blockOfOwner(owner);
  if (block === undefined) return 'P';
  const { kind, level = 1, isFormula } = blocks[block];
  if (isFormula) return 'Formula';
  return { heading: `H${level}`, item: 'LBody', paragraph: 'P' }[kind];
}
