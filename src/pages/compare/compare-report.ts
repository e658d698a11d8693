/** The "Änderungsbericht": every change between two versions on A4 pages. */

import { breathe } from '../../pdf/pause.ts';
import { ReportWriter } from '../../pdf/typesetting/report-page.ts';
import { pluralCount } from '../../ui/formats.ts';
import { CHANGE_KINDS, countKinds, morePlacesText, pageLabels, type TextChange } from './text-changes.ts';

export interface CompareReport {
  /** The names of the two versions. */
  before: string;
  after: string;
  changes: readonly TextChange[];
  /** Names the pages without text, if there are any. */
  notCompared?: string;
  pagesBefore: number;
  pagesAfter: number;
}

const TITLE = 'Änderungsbericht';
const NOTE = { size: 10, tone: 'muted' } as const;
const indent = 14;

function summary(changes: readonly TextChange[], notCompared?: string): string {
  if (changes.length === 0) {
    return notCompared ? 'Im verglichenen Text ist kein Unterschied.' : 'Der Text beider Fassungen ist gleich.';
  }
  const counts = countKinds(changes).map(({ text }) => text);
  return `${changes.length} Änderungen: ${counts.join(', ')}.`;
}

export async function writeCompareReport({
  before,
  after,
  changes,
  notCompared,
  pagesBefore,
  pagesAfter,
}: CompareReport) {
  const report = await ReportWriter.create(`${TITLE} ${before} und ${after}`);
  report.text(TITLE, { size: 20, strong: true });
  report.gap(6);
  report.text(`Ursprüngliche Fassung: ${before} (${pluralCount(pagesBefore, 'Seite', 'Seiten')})`, NOTE);
  report.text(`Geänderte Fassung: ${after} (${pluralCount(pagesAfter, 'Seite', 'Seiten')})`, NOTE);
  report.text(`Erstellt am ${new Date().toLocaleString('de-DE', { dateStyle: 'long', timeStyle: 'short' })}`, NOTE);
  report.gap(8);
  report.text(summary(changes, notCompared), { size: 11, strong: true });
  if (notCompared) report.text(notCompared, { size: 10 });
  report.text('Striche von Hand und Bilder sind nicht verglichen.', NOTE);
  report.gap(10);
  for (const [index, change] of changes.entries()) {
    const { kind, context, lead } = change;
    report.ensure(60);
    report.text([`${index + 1}. ${CHANGE_KINDS[kind]}`, ...pageLabels(change)].join(', '), { size: 10, strong: true });
    if (context)
      report.text(kind === 'formatted' ? `${lead ? `… ${lead} ` : ''}„${context}“` : `… ${context}`, {
        ...NOTE,
        size: 9,
        indent,
      });
    if (change.before) report.text(`Vorher: ${change.before}`, { size: 10, tone: 'bad', indent });
    if (change.after)
      report.text(`Nachher: ${change.after}${morePlacesText(change)}`, { size: 10, tone: 'ok', indent });
    report.gap(8);
    await breathe();
  }
  return report.finish({ title: TITLE });
}
