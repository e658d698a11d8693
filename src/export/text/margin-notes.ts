/** Notes in the margin of a text: small type to the left or right of all its lines. They stand between its paragraphs. */

import { median } from '../../formats/arithmetic.ts';
import { inRows, type PlacedLine } from '../../pdf/text/placed-lines.ts';
import { type FlowPart, type FlowRow, isTextRow, WIDEST_PITCH } from './flow-rows.ts';

const FEWEST_WORDS = 6;
const FEWEST_TEXT_LINES = 4;
/** Of the size of the text. */
const LARGEST_NOTE = 0.92;

const wordCount = ({ line }: PlacedLine) => line.text.match(/\p{L}{2,}/gu)?.length ?? 0;

/** Several rows with texts beside each other are a table, though it stands beside the text in small type. */
const holdsTable = (lines: readonly PlacedLine[]) => inRows(lines).filter((row) => row.length > 1).length > 1;

/** The lines of each note. */
export function findMarginNotes(lines: readonly PlacedLine[]): PlacedLine[][] {
  const long = lines.filter((line) => wordCount(line) >= FEWEST_WORDS);
  const size = median(long.map(({ line }) => line.size)) ?? 0;
  const text = long.filter(({ line }) => line.size > LARGEST_NOTE * size);
  if (text.length < FEWEST_TEXT_LINES) return [];
  const [left, right] = [Math.min(...text.map((line) => line.left)), Math.max(...text.map((line) => line.right))];
  const heights = text.map(({ baseline }) => baseline);
  const [top, bottom] = [Math.max(...heights) + size, Math.min(...heights) - size];
  const isNote = ({ line, left: start, right: end, baseline }: PlacedLine) =>
    line.size < LARGEST_NOTE * size && baseline < top && baseline > bottom && (end < left || start > right);
  const notes: PlacedLine[][] = [];
  const small = lines.filter(isNote);
  const besideText = [small.filter((line) => line.left > right), small.filter((line) => line.left <= right)];
  for (const line of besideText
    .filter((side) => !holdsTable(side))
    .flat()
    .sort((a, b) => b.baseline - a.baseline)) {
    const isNext = (above: PlacedLine) =>
      above.left > right === line.left > right && above.baseline - line.baseline < WIDEST_PITCH * line.line.size;
    const note = notes.find((other) => isNext(other[other.length - 1]));
    if (note) note.push(line);
    else notes.push([line]);
  }
  // The column of a table has none of the text beside it.
  const isBesideText = ([first]: PlacedLine[]) => heights.some((height) => Math.abs(height - first.baseline) < size);
  return notes.filter((note) => isBesideText(note) && note.some((line) => /\p{L}{2}/u.test(line.line.text)));
}

/** Whether a paragraph ends above the row: its first word would have had room there. */
function beginsParagraph(rows: readonly FlowPart[], index: number, edge: number): boolean {
  const [above, row] = [rows[index - 1], rows[index]];
  if (!isTextRow(above) || !isTextRow(row)) return true;
  const [word] = row.pieces[0].words;
  return (
    above.baseline - row.baseline > WIDEST_PITCH * row.size ||
    Math.abs(above.size - row.size) > 0.1 * row.size ||
    above.right + word.right - word.left + 0.3 * row.size < edge
  );
}

/** Puts a note before the paragraph that it stands to the left of, or behind the one that it stands to the right of. */
export function withMarginNote(stretches: readonly FlowPart[][], note: readonly FlowRow[]): FlowPart[][] {
  const [first] = note;
  const rows = stretches.flat().filter(isTextRow);
  const distanceTo = (row: FlowRow) => Math.abs(row.baseline - first.baseline);
  const beside = rows.reduce<FlowRow | undefined>(
    (nearest, row) => (!nearest || distanceTo(row) < distanceTo(nearest) ? row : nearest),
    undefined,
  );
  const labels = note.map((row) => ({ ...row, isLabel: true, isInMargin: true }));
  if (!beside) return [...stretches, labels];
  return stretches.map((parts) => {
    let at = parts.indexOf(beside);
    if (at < 0) return parts;
    const edge = Math.max(...parts.filter(isTextRow).map(({ right }) => right));
    if (first.left < beside.left) while (at > 0 && !beginsParagraph(parts, at, edge)) at--;
    else
      do at++;
      while (at < parts.length && !beginsParagraph(parts, at, edge));
    return parts.toSpliced(at, 0, ...labels);
  });
}
