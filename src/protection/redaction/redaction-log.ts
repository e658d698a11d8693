/** The record of a redaction: what was done on which page and why, without any of the removed content. */

import { pageListText } from '../../formats/list-text.ts';
import { ReportWriter } from '../../pdf/typesetting/report-page.ts';
import { type RedactionReport, redactedAreas } from './apply-redactions.ts';

interface RedactionLogInput {
  author?: string;
  date: Date;
  report: RedactionReport;
  pageCount: number;
  /** SHA-256, hexadecimal. */
  hashBefore: string;
  /**
   * With `isProtected` this belongs to the document before it is encrypted, and the record says
   * so.
   */
  hashAfter: string;
  metadataRemoved: boolean;
  /** Saving encrypts the file, each time to other bytes. */
  isProtected?: boolean;
}

const TITLE = 'Schwärzungsprotokoll';
/**
 * Printed unchanged in each record, whatever the report holds. When pages are rebuilt in another
 * way, such as at another resolution, this wording has to be changed by hand.
 */
const METHOD =
  'Die markierten Bereiche wurden mit Parvela auf dem Gerät der bearbeitenden Person entfernt. Jede betroffene Seite wurde als Bild mit 200 dpi neu aufgebaut, in dem die Bereiche geschwärzt sind; der übrige Text liegt als unsichtbare, durchsuchbare Ebene darüber. Text, Bilder und Grafiken unter den Schwärzungen sowie Anmerkungen und Formularfelder, die sie berühren, sind in der Datei nicht mehr enthalten. Nicht mehr verwendete Objekte wurden aus der Datei entfernt.';

const BODY = { size: 10 };
const HEADING = { size: 12, strong: true };
/**
 * `as const` keeps `tone` the literal 'muted'; otherwise it would widen to any string.
 */
const COLUMN_HEAD = { size: 9, strong: true, tone: 'muted' } as const;
const SMALL = { size: 8.5, tone: 'muted' } as const;
/** Points from one row of one line to the next. */
const ROW = 16;

/** Empty when the pages show none of it any more. */
export function describeReadable({ readable: { pageNumbers } }: RedactionReport): string {
  return pageNumbers.length > 0
    ? `An anderer Stelle sind geschwärzte Namen oder Nummern noch lesbar (${pageListText(pageNumbers)}).`
    : '';
}

/** What the person has to know beyond "removed"; empty when there is nothing. */
export function describeRemains({ stillIn, hasAttachments }: RedactionReport): string {
  // An empty list formats to an empty string, which drops the sentence below; three places become
  // "A, B und C".
  const places = new Intl.ListFormat('de').format(stillIn);
  return [
    places && `Geschwärzte Wörter stehen außerhalb der Markierungen noch in ${places}.`,
    hasAttachments && 'Die Anlagen des Dokuments sind nicht geschwärzt.',
  ]
    .filter(Boolean)
    .join(' ');
}

/** `beside` draws what stands next to the paragraph's first line. */
function row(log: ReportWriter, text: string, indent: number, width: number, beside: () => void): void {
  // Room is made before anything is drawn, so that `beside` and the text start at the same height
  // of the same page.
  log.ensure(18);
  beside();
  const top = log.y;
  log.text(text, { ...BODY, indent, width });
  // y falls down the page. With `top` at 700, a text that ends at 690 is moved on to 684, while a
  // longer one that ends at 670 stays. After a page break y may be above `top` and is left alone.
  if (log.y < top) log.y = Math.min(log.y, top - ROW);
}

function rule(log: ReportWriter, gap: number): void {
  log.gap(gap);
  log.rule();
  log.gap(12);
}

/**
 * Asks for more room than its own line takes, so that a heading doesn't stand alone at the foot of
 * a page.
 */
function heading(log: ReportWriter, text: string, gap: number): void {
  log.ensure(60);
  log.text(text, HEADING);
  log.gap(gap);
}

/**
 * Written from top to bottom: each step goes on from the y that the one before left, so the order
 * of the calls is the order on paper.
 */
export async function writeRedactionLog(input: RedactionLogInput): Promise<Uint8Array> {
  const { author, report } = input;
  const { fileName } = report;
  const log = await ReportWriter.create(`${TITLE} ${fileName}`);
  if (author) log.doc.setAuthor(author);
  log.text(TITLE, { size: 20, strong: true });
  log.gap(6);
  log.text(fileName, { size: 11, tone: 'muted' });
  rule(log, 14);

  // Rows are printed in the order of these keys. Page indexes count from 0 and are shown from 1:
  // [0, 4] becomes "1, 5".
  const facts = {
    Zeitpunkt: input.date.toLocaleString('de-DE', { dateStyle: 'long', timeStyle: 'short' }),
    'Bearbeitet von': author || 'Nicht angegeben',
    'Seiten des Dokuments': input.pageCount,
    'Seiten mit Schwärzungen': report.pages.map((pageIndex) => pageIndex + 1).join(', '),
    'Geschwärzte Bereiche': redactedAreas(report),
    'Entfernte Anmerkungen': report.annotationsRemoved,
    'Entfernte Formularfelder': report.fieldsRemoved,
    Metadaten: input.metadataRemoved ? 'Entfernt' : 'Unverändert',
  };
  for (const [label, value] of Object.entries(facts)) {
    // Indent and width add up to 483.28. In the table below they come to 60 + 353.28 = 413.28,
    // which leaves the last 70 points to the count.
    row(log, String(value), 170, 313.28, () => log.cell(label, log.left, { ...BODY, tone: 'muted' }));
  }

  rule(log, 8);
  heading(log, 'Schwärzungen nach Seite und Grund', 4);
  log.cell('Seite', log.left, COLUMN_HEAD);
  log.cell('Grund', log.left + 60, COLUMN_HEAD);
  log.cell('Bereiche', log.right - 50, COLUMN_HEAD);
  // Cells don't move y, so the three heads share a line and this gap alone leads to the first row.
  log.gap(18);
  for (const { pageIndex, reason, count } of report.marks) {
    // A mark without a reason has an empty string here, which `??` would let through.
    row(log, reason || 'Ohne Angabe', 60, 353.28, () => {
      log.cell(String(pageIndex + 1), log.left, BODY);
      log.cellTo(String(count), log.right, BODY);
    });
  }

  rule(log, 8);
  heading(log, 'Verfahren', 2);
  log.text(METHOD, BODY);
  // Both give an empty string when there is nothing to tell; filtering them avoids a stray space
  // or an empty paragraph.
  const remains = [describeReadable(report), describeRemains(report)].filter(Boolean).join(' ');
  if (remains) log.text(remains, BODY);
  log.gap(10);
  heading(log, 'Prüfsummen (SHA-256)', 2);
  log.text(`Vor der Schwärzung: ${input.hashBefore}`, SMALL);
  log.text(`Nach der Schwärzung: ${input.hashAfter}`, SMALL);
  if (input.isProtected)
    log.text('Die zweite Prüfsumme gilt für das Dokument, bevor es beim Speichern verschlüsselt wird.', SMALL);
  log.gap(10);
  log.text('Dieses Protokoll enthält keine geschwärzten Inhalte.', { size: 9, tone: 'muted' });
  return log.finish({ title: TITLE, baseline: 32 });
}
