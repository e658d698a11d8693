/** What pages show and flowing text leaves out. The person reads it beside the finished file. */

import { describePageList } from '../../pages/page-texts.ts';
import { inRows, placeLine } from '../../pdf/text/placed-lines.ts';
import { type TextLine, withSingleBlanks } from '../../pdf/text/text-lines.ts';
import type { ExportedFile } from '../export-job.ts';

export const PAGE_NUMBER = /^(?:Seite|Page|S\.)?[\s–-]*(?:\d+|[ivxlc]+)(?:\s*(?:von|of|\/)\s*\d+)?[\s–-]*$/i;

type Kind = 'Kopf- oder Fußzeile' | 'Gedrehter Text' | 'Unlesbares Zeichen' | 'Durchstreichung';

/** On one sheet, which may hold two pages. */
const MOST_PAGE_NUMBERS = 2;

/** More of them are counted. */
const MOST_NOTES = 8;

const MOST_RED_NUMBERS = 3;

export class LeftOut {
  /** By their text without its numbers, which change from page to page. */
  private readonly notes = new Map<string, string>();
  private readonly struck = new Set<string>();
  private readonly redNumbers = new Set<string>();
  /** Indices. */
  private readonly unreadablePages: number[] = [];
  private readonly textlessPages: number[] = [];

  note(kind: Kind, text: string): void {
    const clean = withSingleBlanks(text).trim();
    const note = `${kind}: „${clean}“`;
    // Each price that is struck out is one of its own.
    const isOwn = kind === 'Durchstreichung';
    if (isOwn) this.struck.add(clean);
    const key = isOwn ? note : `${kind} ${clean.replace(/\d+/g, '#').toLowerCase()}`;
    if (clean && (isOwn || !PAGE_NUMBER.test(clean)) && !this.notes.has(key)) this.notes.set(key, note);
  }

  /** As in "199 149 €", where the price was 199 and is 149: no number with a blank between its thousands. */
  isStruckBefore(cell: string): boolean {
    const [first, ...others] = withSingleBlanks(cell).trim().split(' ');
    return others.length > 0 && this.struck.has(first);
  }

  noteLines(kind: Kind, lines: readonly TextLine[]): void {
    const isNumber = ({ line }: { line: TextLine }) => PAGE_NUMBER.test(line.text.trim());
    const numbers = lines.filter((line) => PAGE_NUMBER.test(line.text.trim()));
    // A page has one number; the days in the head of a calendar are many.
    if (kind === 'Gedrehter Text' && numbers.length > MOST_PAGE_NUMBERS) {
      const first = numbers.slice(0, MOST_PAGE_NUMBERS).map(({ text }) => text.trim());
      this.note(kind, `${first.join(', ')} und ${numbers.length - first.length} weitere`);
    }
    for (const row of inRows(lines.map((line) => placeLine(line)))) {
      this.note(kind, row.flatMap((placed) => (isNumber(placed) ? [] : placed.line.text.trim())).join(' · '));
    }
  }

  /** Nobody can tell whether they are minus or only stand out. */
  noteRedNumbers(texts: readonly string[]): void {
    for (const text of texts) this.redNumbers.add(withSingleBlanks(text).trim());
  }

  noteUnreadable(pageNumber: number): void {
    this.unreadablePages.push(pageNumber - 1);
  }

  /** Among pages with text, a scanned one would be missing without a word; `scans` may have a note or a stamp on them. */
  noteTextless(pages: readonly { pageNumber: number; hasText: boolean }[], scans?: ReadonlySet<number>): void {
    if (!pages.some(({ hasText }) => hasText)) return;
    const missing = pages.filter(({ pageNumber, hasText }) => !hasText || scans?.has(pageNumber));
    this.textlessPages.push(...missing.map(({ pageNumber }) => pageNumber - 1));
  }

  changes(): ExportedFile['changes'] {
    const pages = this.unreadablePages;
    const unreadable = pages.length > 0 ? [`Unlesbarer Text: ${describePageList(pages)}`] : [];
    const scans = this.textlessPages;
    const textless =
      scans.length > 0 ? [`Ohne Text: ${describePageList(scans)}. Bei Scans erst die Texterkennung nutzen.`] : [];
    const red = [...this.redNumbers];
    const rest = red.length - MOST_RED_NUMBERS;
    const named = red.slice(0, MOST_RED_NUMBERS).map((text) => `„${text}“`);
    const inRed =
      red.length > 0
        ? [
            `Rote Zahlen ohne Minuszeichen zählen als Plus: ${named.join(', ')}${rest > 0 ? ` und ${rest} weitere` : ''}`,
          ]
        : [];
    const all = [...unreadable, ...textless, ...inRed, ...this.notes.values()];
    const more = all.length - MOST_NOTES;
    const notes = more > 1 ? [...all.slice(0, MOST_NOTES), `und ${more} weitere`] : all;
    return notes.length > 0 ? { heading: 'Nicht übernommen', notes } : undefined;
  }
}
