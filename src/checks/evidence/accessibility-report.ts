/** "Prüfbericht Barrierefreiheit": the findings of the check, the gravest first. */

import { type CheckItem, countVerdicts } from '../accessibility/check-item.ts';
import type { CheckedBytes } from './checked-bytes.ts';
import { describeFile, finishReport, ROW, startReport, writeFindings, writeSection } from './report-frame.ts';

/**
 * The keys are the verdicts of the items, and their order is the order of the sections in the
 * report, because `Object.entries` keeps it.
 */
const SECTIONS = { fail: 'Nicht erfüllt', warn: 'Hinweise', pass: 'Erfüllt', manual: 'Von Hand zu prüfen' };

/**
 * `date` is a parameter so that a caller can fix the time of the report.
 */
export async function writeAccessibilityReport(
  name: string,
  checked: CheckedBytes,
  items: readonly CheckItem[],
  date = new Date(),
): Promise<Uint8Array> {
  // The description is made from `checked`, so the report names the checksum of the bytes or file
  // chosen there.
  const file = await describeFile(name, checked);
  const basis = ', nach PDF/UA-1 (ISO 14289-1), dem Matterhorn-Protokoll und WCAG 2.2';
  const writer = await startReport('Prüfbericht Barrierefreiheit', file, date, basis);
  const { pass, fail, warn, manual } = countVerdicts(items);
  const writeCounts = () => {
    writer.row('Erfüllt', String(pass), ROW, 'ok');
    // A count of zero gets no tone, so that "Nicht erfüllt 0" doesn't look like a fault.
    writer.row('Nicht erfüllt', String(fail), ROW, fail > 0 ? 'bad' : undefined);
    writer.row('Hinweise', String(warn), ROW, warn > 0 ? 'warn' : undefined);
    writer.row('Von Hand prüfen', String(manual), ROW);
  };
  writeSection(writer, 'Ergebnis', writeCounts, 10);
  for (const [verdict, heading] of Object.entries(SECTIONS)) {
    const found = items.filter((item) => item.verdict === verdict);
    // A verdict that no item has gets no heading; its zero still shows in the counts above.
    if (found.length > 0) writeFindings(writer, heading, found);
  }
  return finishReport(
    writer,
    'Was dieser Bericht nicht ersetzt',
    'Ob die Lesereihenfolge stimmt, Alternativtexte treffen und Farben genug Kontrast haben, kann nur ein Mensch beurteilen. Erst mit dieser Prüfung ist ein Dokument barrierefrei im Sinne von PDF/UA und WCAG.',
  );
}
