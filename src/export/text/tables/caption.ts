/** How the title of a table or a figure begins; "Anhang" before a date names a column of notes. */
export const CAPTION =
  /^(?!Anhang \d{1,2}\.\d{1,2}\.(?:\d{2}|$))(?:Table|Tabelle|Tab\.|Figure|Fig\.|Abbildung|Abb\.|Tableau|Diagramm|Exhibit|Annex|Anhang|Appendix)\s*[A-Z]{0,2}[.-]?\s?\d/i;
