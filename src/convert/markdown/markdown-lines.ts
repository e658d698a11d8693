/** What a single line of Markdown is. All tests take time in proportion to the line. */

const isIndent = (character: string) => character === ' ' || character === '\t';

export const isBlankLine = (line: string): boolean => line.trim() === '';

/** In columns; a tab reaches to the next multiple of four. */
export function indentWidth(line: string): number {
  let columns = 0;
  for (const character of line) {
    if (!isIndent(character)) break;
    columns += character === '\t' ? 4 - (columns % 4) : 1;
  }
  return columns;
}

/** What reaches beyond the removed columns comes back as blanks. */
export function removeIndent(line: string, columns: number): string {
  let removed = 0;
  let at = 0;
  while (removed < columns && at < line.length && isIndent(line[at])) {
    removed += line[at] === '\t' ? 4 - (removed % 4) : 1;
    at++;
  }
  return ' '.repeat(Math.max(0, removed - columns)) + line.slice(at);
}

export interface Fence {
  indent: number;
  sign: string;
  length: number;
}

export function fenceOpener(line: string): Fence | null {
  const found = /^( {0,3})(`{3,}|~{3,})([^`]*)$/.exec(line);
  return found && { indent: found[1].length, sign: found[2][0], length: found[2].length };
}

export function closesFence(line: string, { sign, length }: Fence): boolean {
  const trimmed = line.trim();
  return indentWidth(line) < 4 && trimmed.length >= length && trimmed === sign.repeat(trimmed.length);
}

export function atxHeading(line: string): { level: number; text: string } | null {
  const found = /^ {0,3}(#{1,6})(?:[ \t](.*))?$/.exec(line);
  if (!found) return null;
  const text = (found[2] ?? '').trim();
  let end = text.length;
  while (text[end - 1] === '#') end--;
  const closed = end < text.length && (end === 0 || isIndent(text[end - 1]));
  return { level: found[1].length, text: closed ? text.slice(0, end).trimEnd() : text };
}

/** The level of the heading that the lines above become. */
export function setextLevel(line: string): 1 | 2 | null {
  const sign = /^ {0,3}(=+|-+)[ \t]*$/.exec(line)?.[1][0];
  return sign ? (sign === '=' ? 1 : 2) : null;
}

export function isThematicBreak(line: string): boolean {
  return indentWidth(line) < 4 && /^(-{3,}|\*{3,}|_{3,})$/.test(line.replace(/[ \t]/g, ''));
}

export function quotedText(line: string): string | null {
  return /^ {0,3}> ?(.*)$/.exec(line)?.[1] ?? null;
}

export interface ListMarker {
  /** Columns before the marker. */
  indent: number;
  /** The bullet, or the sign after the number. */
  kind: string;
  marker: string;
  /** Undefined for bullets. */
  number?: number;
  /** With the white space before it. */
  rest: string;
}

export function listMarker(line: string): ListMarker | null {
  const found = /^( {0,3})([-+*]|(\d{1,9})([.)]))(?:([ \t].*)|)$/.exec(line);
  if (!found) return null;
  const [, indent, marker, digits, sign, rest = ''] = found;
  return {
    indent: indent.length,
    kind: sign ?? marker,
    marker,
    ...(digits !== undefined && { number: Number(digits) }),
    rest,
  };
}

export function startsBlock(line: string): boolean {
  return (
    fenceOpener(line) !== null ||
    atxHeading(line) !== null ||
    isThematicBreak(line) ||
    quotedText(line) !== null ||
    listMarker(line) !== null
  );
}

export function splitTableRow(line: string): string[] {
  const cells = line
    .trim()
    .replace(/^\|/, '')
    .split(/(?<!\\)\|/);
  if (cells.length > 1 && cells.at(-1)!.trim() === '') cells.pop();
  return cells.map((cell) => cell.replaceAll('\\|', '|').trim());
}

/** Per column, whether it is aligned to the right; null for any other line. */
export function delimiterRow(line: string): boolean[] | null {
  if (!line.includes('-') || indentWidth(line) > 3) return null;
  const cells = splitTableRow(line);
  if (!cells.every((cell) => /^:?-+:?$/.test(cell))) return null;
  return cells.map((cell) => cell.endsWith(':') && !cell.startsWith(':'));
}
