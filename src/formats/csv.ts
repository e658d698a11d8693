/** Writes tables as CSV the way German spreadsheet programs open it: semicolons, and a byte-order mark for the umlauts. */

const BYTE_ORDER_MARK = '\ufeff';
const NEEDS_QUOTES = /[";\n]/;

/** Spreadsheet programs run what begins like this as a formula, and the texts come from other people's files. */
const FORMULA_START = /^[=+\-@\t\r\n\uff0b\uff0d\uff1d\uff20]/;
/** "-", "-12,50 €" and "+49 (0)170 1234567" begin so too and can't calculate anything. */
const HARMLESS = /^(-+|[+-] ?\d[\d., ]*(\(0\)[\d ]+|€|%|EUR)?)$/;

const mayCalculate = (text: string) => FORMULA_START.test(text) && !HARMLESS.test(text);

function csvCell(given: string): string {
  // Forms part the lines of an entry with a lone carriage return, which Excel shows as nothing.
  const text = given.replace(/\r\n?/g, '\n');
  const safe = mayCalculate(text) ? `'${text}` : text;
  return NEEDS_QUOTES.test(safe) ? `"${safe.replaceAll('"', '""')}"` : safe;
}

/** The first row is the header. */
export function csvText(rows: readonly (readonly string[])[]): string {
  return BYTE_ORDER_MARK + rows.map((row) => `${row.map(csvCell).join(';')}\r\n`).join('');
}

/** A cell as it was before the apostrophe that keeps it from being run. Spreadsheets keep that when they save the table. */
export const withoutGuard = (cell: string) =>
  cell.startsWith("'") && mayCalculate(cell.slice(1)) ? cell.slice(1) : cell;
