/** What of a file doesn't get into the PDF. The person reads it after the file was converted. */

const PLURALS: Record<string, string> = {
  Bild: 'Bilder',
  Diagramm: 'Diagramme',
  Schaubild: 'Schaubilder',
  Kapitel: 'Kapitel',
  Formel: 'Formeln',
  Nummer: 'Nummern',
  Formular: 'Formulare',
  Formularfeld: 'Formularfelder',
  Kommentar: 'Kommentare',
  Änderungsmarke: 'Änderungsmarken',
  Foliennotiz: 'Foliennotizen',
  Tabellenblatt: 'Tabellenblätter',
  Zeile: 'Zeilen',
  Spalte: 'Spalten',
};

export class Gaps {
  /** Sheets that the PDF shows more of than their writers print. */
  readonly printedInPart = new Set<string>();
  /** By their numbers: slides that no show has, and the PDF does. */
  readonly hiddenSlides: number[] = [];
  /** Text in the colour of the paper stands in the PDF. */
  hasWhiteText = false;
  private readonly counts = new Map<string, { what: string; why: string; count: number }>();

  /** `what` is a name, such as "Folie 3", or one of the kinds that are counted. */
  note(what: string, why = 'beschädigt', times = 1): void {
    if (times === 0) return;
    const key = `${what} (${why})`;
    const known = this.counts.get(key) ?? { what, why, count: 0 };
    known.count += times;
    this.counts.set(key, known);
  }

  /** What the writer of a table or a presentation hid, such as the rows that a filter left out. */
  noteHidden(what: string, times = 1): void {
    this.note(what, 'ausgeblendet', times);
  }

  /** What people wrote beside a text, a cell or a slide. */
  noteAside(what: 'Kommentar' | 'Foliennotiz', times: number): void {
    this.note(what, 'nicht umgewandelt', times);
  }

  /** "Folie 3 (beschädigt), 2 Bilder (EMF)"; empty when nothing is missing. */
  text(): string {
    return Array.from(this.counts.values(), ({ what, why, count }) => {
      const many = PLURALS[what];
      const counted = many ? `${count} ${count > 1 ? many : what}` : what;
      return `${counted} (${why})`;
    }).join(', ');
  }
}
