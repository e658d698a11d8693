/** The headings of contracts and statutes, such as "§ 5 Kündigung". Most are no larger than the text below them. */

import type { PlacedLine } from '../../pdf/text/placed-lines.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';

const SECTION_NUMBER = /^\s*(?:§|Art\.|Artikel)\s*\d{1,3}\s?[a-z]?(?![\p{L}\p{N}])[.:]?\s*/u;

const LONGEST = 100;

/** "§ 5 Abs. 2" and "§ 535 BGB" are only mentioned, and in a table of contents the number of the page comes last. */
const isTitle = (text: string) =>
  /^[(„"]?\p{Lu}/u.test(text) &&
  text.length <= LONGEST &&
  !/^(?:Abs|Absatz|Satz|Nr|Nummer|Buchst|Buchstabe|Ziff|Ziffer|Alt|Halbs)(?![\p{L}\p{N}])/u.test(text) &&
  !/^\p{Lu}\p{Ll}*\p{Lu}+\p{Ll}?(?:[\s,;.)]|$)/u.test(text) &&
  !/(?:[,;:\u2013-]|\s\d+|[\p{Ll})]\.)$/u.test(text);

/** What stands on one line, though it may have come in pieces. */
interface Row {
  line: TextLine;
  text: string;
  size: number;
  left: number;
  right: number;
  baseline: number;
}

function rowsOf(lines: readonly PlacedLine[]): Row[] {
  const rows: Row[] = [];
  for (const { line, left, right, baseline } of lines) {
    const row = rows.at(-1);
    if (row && Math.abs(row.baseline - baseline) < 0.2 * line.size && left > row.left) {
      row.text += ` ${line.text.trim()}`;
      row.right = Math.max(row.right, right);
    } else rows.push({ line, text: line.text.trim(), size: line.size, left, right, baseline });
  }
  return rows;
}

/** On the same axis, as in statutes that set the number over the title. */
const isCentredBelow = (upper: Row, lower: Row) =>
  upper.baseline - lower.baseline < 3 * upper.size &&
  Math.abs(upper.left + upper.right - lower.left - lower.right) < 2 * upper.size;

/** Gives each title by the line that it begins with. `columns` hold the lines of a page in reading order. */
export function findSectionHeadings(columns: readonly (readonly PlacedLine[])[]): Map<TextLine, string> {
  const found = new Map<TextLine, string>();
  for (const rows of columns.map(rowsOf)) {
    const edge = Math.max(...rows.map(({ right }) => right));
    for (const [index, row] of rows.entries()) {
      const number = SECTION_NUMBER.exec(row.text)?.[0];
      if (!number) continue;
      const next = rows[index + 1];
      const isAlone = number.length === row.text.length;
      const title = isAlone ? next && isCentredBelow(row, next) && next.text : row.text.slice(number.length);
      // A sentence that mentions a section fills its line.
      const goesOn = next && row.baseline - next.baseline < 1.75 * row.size && edge - row.right < 3 * row.size;
      if (title && isTitle(title) && (isAlone || !goesOn)) found.set(row.line, `${number.trim()} ${title}`);
    }
  }
  return found;
}
