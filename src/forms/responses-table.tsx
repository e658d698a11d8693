/** The collected answers on the screen. Only the rows near the visible part are drawn: hundreds of forms stay quick. */

import { X } from 'lucide-react';
import { memo, useState } from 'react';
import { IconButton } from '../ui/icon-button.tsx';

/** Pixels. */
const ROW_HEIGHT = 40;
/** As many fit into the table's greatest height, and some more for a quick scroll. */
const ROWS_DRAWN = 40;
const ROWS_BEFORE = 12;

/** In characters. */
const NARROWEST = 8;
const WIDEST = 36;

function columnWidths(rows: readonly string[][]): number[] {
  return rows[0].map((_, column) => {
    const longest = rows.reduce((length, row) => Math.max(length, row[column].length), NARROWEST);
    return Math.min(longest, WIDEST) + 4;
  });
}

const CELL = 'truncate border-b border-line px-3 text-left';
const FIRST_COLUMN = 'sticky left-0 bg-surface font-semibold';

interface ResponseRowProps {
  cells: readonly string[];
  /** From 0, without the header. */
  index: number;
  onRemove: (index: number) => void;
}

const ResponseRow = memo(function ResponseRow({ cells: [file, ...values], index, onRemove }: ResponseRowProps) {
  return (
    <tr style={{ height: ROW_HEIGHT }} aria-rowindex={index + 2}>
      <th scope="row" className={`${CELL} ${FIRST_COLUMN}`}>
        <span className="flex items-center gap-1">
          <span className="min-w-0 flex-1 truncate" title={file}>
            {file}
          </span>
          <IconButton size="sm" label={`${file} entfernen`} onClick={() => onRemove(index)}>
            <X aria-hidden />
          </IconButton>
        </span>
      </th>
      {values.map((value, column) => (
        <td key={column} className={CELL} title={value}>
          {value}
        </td>
      ))}
    </tr>
  );
});

interface ResponsesTableProps {
  /** The header row first. */
  rows: readonly string[][];
  onRemove: (index: number) => void;
}

export function ResponsesTable({ rows, onRemove }: ResponsesTableProps) {
  const [first, setFirst] = useState(0);
  const [header, ...answers] = rows;
  const from = Math.max(0, Math.min(first, answers.length - ROWS_DRAWN));
  const shown = answers.slice(from, from + ROWS_DRAWN);
  const space = (count: number) => count > 0 && <tr aria-hidden style={{ height: count * ROW_HEIGHT }} />;
  return (
    <div
      className="max-h-[min(50dvh,480px)] overflow-auto overscroll-contain rounded-panel border border-line"
      onScroll={({ currentTarget }) => {
        // In steps, so that most scroll events draw nothing.
        const row = Math.floor(currentTarget.scrollTop / ROW_HEIGHT / ROWS_BEFORE) * ROWS_BEFORE;
        setFirst(Math.max(0, row - ROWS_BEFORE));
      }}
    >
      <table className="w-max table-fixed border-separate border-spacing-0 text-label" aria-rowcount={rows.length}>
        <caption className="sr-only">Gesammelte Antworten</caption>
        <colgroup>
          {columnWidths(rows).map((width, column) => (
            <col key={column} style={{ width: `${width}ch` }} />
          ))}
        </colgroup>
        <thead className="sticky top-0 z-10 bg-surface">
          <tr style={{ height: ROW_HEIGHT }} aria-rowindex={1}>
            {header.map((name, column) => (
              <th
                key={column}
                scope="col"
                className={`${CELL} text-muted ${column === 0 ? FIRST_COLUMN : ''}`}
                title={name}
              >
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {space(from)}
          {shown.map((cells, index) => (
            <ResponseRow key={from + index} cells={cells} index={from + index} onRemove={onRemove} />
          ))}
          {space(answers.length - from - shown.length)}
        </tbody>
      </table>
    </div>
  );
}
