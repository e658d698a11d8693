/** Comments for reading away from their document: as a table, and as a summary to print. */

import { csvText } from '../../../formats/csv.ts';
import { breathe } from '../../../pdf/pause.ts';
import { ReportWriter } from '../../../pdf/typesetting/report-page.ts';
import { formatDateTime } from '../../../ui/formats.ts';
import { type CommentItem, commentLabel, commentText, inThreadOrder } from '../comment-item.ts';

/** A reply carries the number of its thread. */
export function writeCommentsCsv(threads: readonly CommentItem[]): string {
  // The number is the thread's place in the given list, from 1: a second thread with one answer
  // gives two rows, both with a 2.
  const rows = threads.flatMap((thread, index) =>
    inThreadOrder([thread]).map((comment) => [
      String(index + 1),
      String(comment.page),
      comment === thread ? commentLabel(comment) : 'Antwort',
      comment.author,
      formatDateTime(comment.date).replace(',', ''),
      commentText(comment),
    ]),
  );
  // The headings must keep the order of the cells above.
  return csvText([['Nr.', 'Seite', 'Art', 'Autor', 'Datum', 'Text'], ...rows]);
}

function countLine(threads: readonly CommentItem[]): string {
  // The flattened list holds the threads and the answers at any depth: 2 threads that flatten to 5
  // comments have 3 answers.
  const replies = inThreadOrder(threads).length - threads.length;
  const comments = threads.length === 1 ? 'Ein Kommentar' : `${threads.length} Kommentare`;
  // The count is the index: 0 and 1 have wordings of their own, and from 2 on the lookup gives
  // undefined and the number is written out.
  const answers = ['keine Antworten', 'eine Antwort'][replies] ?? `${replies} Antworten`;
  return `${comments}, ${answers}. Erstellt am ${formatDateTime(new Date())}.`;
}

function writeThread(report: ReportWriter, thread: CommentItem): void {
  // Asked for once per thread, not per answer, so a long thread may run on to the next page.
  report.ensure(40);
  for (const comment of inThreadOrder([thread])) {
    const { author, date } = comment;
    const text = commentText(comment).trim();
    const isReply = comment !== thread;
    const who = isReply ? [`Antwort von ${author || 'Unbekannt'}`] : [commentLabel(comment), author];
    // One step for all answers, however deep, so an answer to an answer lines up with the one
    // above it.
    const indent = isReply ? 16 : 0;
    // Empty parts drop out with their separator, so a comment without an author reads as its kind
    // and date.
    const header = [...who, formatDateTime(date)].filter(Boolean).join(' · ');
    report.text(header, { size: isReply ? 9 : 9.5, strong: true, tone: 'muted', indent });
    if (text) report.text(text, { size: isReply ? 10 : 10.5, indent });
  }
  report.gap(8);
}

export async function buildCommentSummaryPdf(fileName: string, threads: readonly CommentItem[]): Promise<Uint8Array> {
  const title = `Kommentare zu ${fileName}`;
  const report = await ReportWriter.create(title);
  report.text(title, { size: 18, strong: true });
  report.gap(4);
  report.text(countLine(threads), { size: 10, tone: 'muted' });
  report.gap(10);

  // Sorts a copy, so the caller's list keeps its order. The sort is stable: threads on the same
  // page stay as they were given.
  const byPage = threads.toSorted((a, b) => a.page - b.page);
  for (const [index, thread] of byPage.entries()) {
    await breathe();
    // Before the first thread there is none to compare with, so its page differs from undefined
    // and gets a heading too.
    if (thread.page !== byPage[index - 1]?.page) {
      // With room for the first thread, so that the heading never ends a page.
      report.ensure(70);
      report.gap(6);
      report.text(`Seite ${thread.page}`, { size: 12, strong: true });
      report.rule({ thickness: 0.5, tone: 'muted', raise: 2 });
      report.gap(6);
    }
    writeThread(report, thread);
  }
  return report.finish();
}
