/**
 * The collected answers on the screen. Only what lies near the visible part is drawn: hundreds of forms, or a folder of
 * many different ones, stay quick.
 */

import { X } from 'lucide-react';
import { memo, type UIEvent, useMemo, useState } from 'react';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { rowOffsets, rowRange } from '../../ui/controls/lists/row-offsets.ts';

/** Pixels. */
const ROW_HEIGHT = 40;

/** At least twice as many as fit into the table, and redrawn in steps, so that most scrolling draws nothing. */
const ROWS_DRAWN = 24;
const COLUMNS_DRAWN = 28;
const STEP = 5;

/** Characters. */
const NARROWEST = 8;
const WIDEST = 36;

/** Beside the file's name, in rem. */
const BUTTON_WIDTH = 2.5;

interface Span {
  from: number;
  to: number;
}

function drawnAround(first: number, count: number, drawn: number): Span {
  const from = Math.max(0, Math.min(first - STEP, count - drawn));
  return { from, to: Math.min(count, from + drawn) };
}

const inSteps = (index: number) => Math.floor(index / STEP) * STEP;

/** In rem, by the longest text. */
function columnWidth(rows: readonly string[][], column: number): number {
  const longest = rows.reduce((length, row) => Math.max(length, row[column].length), NARROWEST);
  return Math.min(longest, WIDEST) * 0.5 + 2 + (column === 0 ? BUTTON_WIDTH : 0);
}

const CELL = 'truncate border-b border-line px-3 text-left';
const FIRST_COLUMN = 'left-0 bg-surface font-semibold sm:sticky';
/** In place of the columns that aren't drawn. */
const SPACE = <td aria-hidden className="border-b border-line" />;

interface ResponseRowProps {
  cells: readonly string[];
  /** From 0, without the header. */
  index: number;
  from: number;
  to: number;
  onRemove: (index: number) => void;
}

const ResponseRow = memo(function ResponseRow({ cells, index, from, to, onRemove }: ResponseRowProps) {
  const file = cells[0];
  return (
    <tr style={{ height: ROW_HEIGHT }} aria-rowindex={index + 2}>
      <th scope="row" className={`${CELL} ${FIRST_COLUMN}`}>
        <span className="flex items-center gap-1">
          <span className="min-w-0 flex-1 truncate" title={file}>
            {file}
          </span>
          <IconButton size="sm" label={`${file} entfernen`} onClick={firstPress(() => onRemove(index))}>
            <X aria-hidden />
          </IconButton>
        </span>
      </th>
      {SPACE}
      {cells.slice(from, to).map((value, column) => (
        <td key={from + column} aria-colindex={from + column + 1} className={CELL} title={value}>
          {value}
        </td>
      ))}
      {SPACE}
    </tr>
  );
});

interface ResponsesTableProps {
  /** The header row first. */
  rows: readonly string[][];
  onRemove: (index: number) => void;
}

export function ResponsesTable({ rows, onRemove }: ResponsesTableProps) {
  const [firstRow, setFirstRow] = useState(0);
  const [firstColumn, setFirstColumn] = useState(0);
  const [header, ...answers] = rows;

  const widths = useMemo(() => rows[0].map((_, column) => columnWidth(rows, column)), [rows]);
  const widthOf = (from: number, to: number) => widths.slice(from, to).reduce((sum, width) => sum + width, 0);
  const drawnRows = drawnAround(firstRow, answers.length, ROWS_DRAWN);
  // The first column always stands.
  const values = drawnAround(firstColumn, header.length - 1, COLUMNS_DRAWN);
  const [from, to] = [values.from + 1, values.to + 1];

  const follow = ({ currentTarget }: UIEvent<HTMLElement>) => {
    setFirstRow(inSteps(currentTarget.scrollTop / ROW_HEIGHT));
    const left = currentTarget.scrollLeft / Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
    setFirstColumn(inSteps(rowRange(rowOffsets(widths.slice(1)), left, left)[0]));
  };

  const space = (count: number) => count > 0 && <tr aria-hidden style={{ height: count * ROW_HEIGHT }} />;
  return (
    <div
      className="max-h-[min(50dvh,480px)] overflow-auto overscroll-contain rounded-panel border border-line"
      onScroll={follow}
    >
      <table
        className="min-w-full table-fixed border-separate border-spacing-0 text-label"
        style={{ width: `${widthOf(0, widths.length)}rem` }}
        aria-rowcount={rows.length}
        aria-colcount={header.length}
      >
        <caption className="sr-only">Gesammelte Antworten</caption>
        <colgroup>
          <col style={{ width: `${widths[0]}rem` }} />
          <col style={{ width: `${widthOf(1, from)}rem` }} />
          {widths.slice(from, to).map((width, column) => (
            <col key={from + column} style={{ width: `${width}rem` }} />
          ))}
          <col />
        </colgroup>
        <thead className="sticky top-0 z-10 bg-surface">
          <tr style={{ height: ROW_HEIGHT }} aria-rowindex={1}>
            <th scope="col" className={`${CELL} ${FIRST_COLUMN} text-muted`}>
              {header[0]}
            </th>
            {SPACE}
            {header.slice(from, to).map((name, column) => (
              <th
                key={from + column}
                scope="col"
                aria-colindex={from + column + 1}
                className={`${CELL} text-muted`}
                title={name}
              >
                {name}
              </th>
            ))}
            {SPACE}
          </tr>
        </thead>
        <tbody>
          {space(drawnRows.from)}
          {answers.slice(drawnRows.from, drawnRows.to).map((cells, index) => (
            <ResponseRow
              key={drawnRows.from + index}
              cells={cells}
              index={drawnRows.from + index}
              from={from}
              to={to}
              onRemove={onRemove}
            />
          ))}
          {space(answers.length - drawnRows.to)}
        </tbody>
      </table>
    </div>
  );
}
