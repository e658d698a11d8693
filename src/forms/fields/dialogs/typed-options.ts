/** The options of a new field, as they are typed in one line. */

/** A comma within a number ends no entry where others part them: "Erwachsene 96,00 €, Jugend 48,00 €". */
const SEPARATOR = /[\n;]|,(?!\d)|(?<!\d),/;

export function typedOptions(text: string): string[] {
  const entries = text.split(SEPARATOR.test(text) ? SEPARATOR : ',');
  return entries.map((entry) => entry.trim()).filter(Boolean);
}
