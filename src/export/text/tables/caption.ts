/** How the title of a table or a figure begins. */
export const CAPTION =
  /^(?:Table|Tabelle|Tab\.|Figure|Fig\.|Abbildung|Abb\.|Tableau|Diagramm|Exhibit|Annex|Anhang|Appendix)\s*[A-Z]{0,2}[.-]?\s?\d/i;
