/** Numbers as people type them into the program's own fields. */

/** "1.234,50", "1.000" and "12.5" as people here mean them; 0 for no text, NaN for an unreadable one. */
export function parseGermanNumber(typed: string): number {
  const text = typed.replace(/\s/g, '');
  // "1,234.50" is English; read as German it would be a thousandth.
  if (/,.*\./.test(text)) return Number.NaN;
  const isGrouped = text.includes(',') || /^[+-]?[1-9]\d{0,2}(\.\d{3})+$/.test(text);
  const plain = isGrouped ? text.replaceAll('.', '').replace(',', '.') : text;
  return /^[+-]?\d{0,15}\.?\d*$/.test(plain) ? Number(plain) : Number.NaN;
}
