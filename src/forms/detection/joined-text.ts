/** The lines of a caption as one text. */

/** "Vor- und Nachname" keeps its hyphen and its blank. */
const LEFT_OPEN = /^(und|oder|bzw|sowie|and|or)\b/;

/** Words parted at the end of a line become whole again. */
export function joinLines(upper: string, lower: string): string {
  if (!/\p{L}[-/]$/u.test(upper) || LEFT_OPEN.test(lower)) return `${upper} ${lower}`;
  return (/-$/.test(upper) && /^\p{Ll}/u.test(lower) ? upper.slice(0, -1) : upper) + lower;
}

/** "Montag: Beginn", "Diabetes? ja": what a row and a column say of a place. */
export function joinNames(row: string, column: string): string {
  return `${row}${/[?!]$/.test(row) ? '' : ':'} ${column}`;
}
