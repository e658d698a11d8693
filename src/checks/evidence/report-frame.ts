/** What the two reports about a file share: the head that names the file, headings, rows and findings. */

import { sha256Hex } from '../../crypto/digest.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import type { Tone } from '../../pdf/typesetting/page-ink.ts';
import { ReportWriter, type RowLayout } from '../../pdf/typesetting/report-page.ts';
import { formatDateTimeLong, pluralCount } from '../../ui/formats.ts';
import type { CheckItem, Verdict } from '../accessibility/check-item.ts';
import { readDocumentTitle, readHeaderVersion } from '../catalog-readers.ts';
import type { CheckedBytes } from './checked-bytes.ts';

/**
 * Filled by describeFile and read by startReport; describeFile never sets lang, so a caller that
 * wants the language named must add it.
 */
export interface CheckedFile {
  name: string;
  /** In upper case. */
  sha256: string;
  /** Empty when the header names none. */
  version: string;
  pages: number;
  title?: string;
  lang?: string;
}

/**
 * Typed as a full Record, so a new verdict doesn't compile until it has a tone here.
 */
const VERDICT_TONES: Record<Verdict, Tone> = { pass: 'ok', fail: 'bad', warn: 'warn', manual: 'muted' };

/**
 * The value column ends at 176 + 363.28 = 539.28, which leaves 56 on an A4 page 595.28 points
 * wide, as much as stands left of the label.
 */
export const ROW: RowLayout = {
  label: { x: 56, size: 9.5, strong: true },
  value: { x: 176, width: 363.28, size: 9.5, step: 13.5 },
  gap: 4,
};

export async function describeFile(
  name: string,
  { bytes, password, file = bytes }: CheckedBytes,
): Promise<CheckedFile> {
  // Pages and title come from bytes, opened with the password; hash and header version come from
  // file, which is bytes itself unless the caller passes another.
  const doc = await pdfDocumentCache(bytes, password);
  return {
    name,
    sha256: (await sha256Hex(file)).toUpperCase(),
    version: readHeaderVersion(file),
    pages: doc.getPageCount(),
    title: readDocumentTitle(doc) || undefined,
  };
}

/** `basis` follows the line that says when and with what the file was checked. */
export async function startReport(heading: string, file: CheckedFile, date: Date, basis = ''): Promise<ReportWriter> {
  const { name, title, pages, version, lang, sha256 } = file;
  const writer = await ReportWriter.create(`${heading}: ${name}`);
  writer.text(heading, { size: 20, strong: true });
  writer.gap(6);
  // Version "1.7" with lang "de" gives "PDF 1.7, Sprache de"; an empty version without lang gives
  // "PDF unbekannt".
  const lines = [
    `Dokument: ${name}${title ? ` („${title}“)` : ''}`,
    `${pluralCount(pages, 'Seite', 'Seiten')}, PDF ${version || 'unbekannt'}${lang ? `, Sprache ${lang}` : ''}`,
    `Geprüft am ${formatDateTimeLong(date)} mit Parvela${basis}`,
  ];
  for (const line of lines) writer.text(line, { size: 10, tone: 'muted' });
  // The 64 hex digits fall into four groups of 16, so the pattern drops none.
  writer.text(`SHA-256 der geprüften Datei: ${sha256.match(/.{16}/g)?.join(' ')}`, { size: 9, tone: 'muted' });
  writer.gap(12);
  return writer;
}

function writeHeading(writer: ReportWriter, heading: string): void {
  // Room for what follows, so that no heading ends a page.
  writer.ensure(72);
  writer.text(heading, { size: 12, strong: true });
}

/**
 * The result of write is ignored, not awaited: rows that it added after an await would land below
 * the closing gap.
 */
export function writeSection(writer: ReportWriter, heading: string, write: () => void, gap = 8): void {
  writeHeading(writer, heading);
  writer.gap(2);
  write();
  writer.gap(gap);
}

export function writeFindings(writer: ReportWriter, heading: string, items: readonly CheckItem[]): void {
  writeSection(writer, heading, () => {
    for (const { title, detail, verdict, rule } of items)
      writer.item(`${title}: ${detail}`, VERDICT_TONES[verdict], rule);
  });
}

/** Every report ends with its limits. */
export function finishReport(writer: ReportWriter, heading: string, limits: string): Promise<Uint8Array> {
  // Takes the heading without the gaps of writeSection, then closes the document, so all sections
  // must be written before.
  writeHeading(writer, heading);
  writer.text(limits, { size: 9.5 });
  return writer.finish();
}
