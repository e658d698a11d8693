/** Carries a suggestion out: the line on the page is rewritten, and the suggestion goes. */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { findEditedLines } from '../../editing/existing-text/cell-paragraph.ts';
import { readLines, replaceLineText, replaceParagraphText } from '../../editing/existing-text/edit-engine.ts';
import { noteInvoiceData } from '../../editing/existing-text/invoice-data-note.ts';
import { offsetInRuns, richRunsOfLines, wordEndInRuns } from '../../editing/existing-text/line-look.ts';
import { TextEditError } from '../../editing/existing-text/run-tools.ts';
import { runsText } from '../../editing/rich-text/rich-runs.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { joinBrokenLines } from '../../pdf/text/broken-lines.ts';
import { measuredTextItems } from '../../pdf/text/measured-text-items.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { findRulings } from '../../pdf/text/tables/rulings.ts';
import { groupTextLines, type TextLine } from '../../pdf/text/text-lines.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { caretPoint } from '../appearances/note-and-caret.ts';
import { between, cornersOf, distance } from '../appearances/text-markup.ts';
import { confirmSettling } from './confirm-settling.ts';
import { findLineAtPoint, lettersBefore, suggestedText } from './suggested-line.ts';
import { findSuggestion, removeSuggestion, type SuggestionItem } from './suggestions.ts';

/** Inside the struck text, one point from its start. */
function struckPoint(annot: PDFDict): Point {
  // Only the first quad is read.
  const [[upperLeft, upperRight, lowerLeft, lowerRight]] = cornersOf(annot);
  const [start, end] = [between(lowerLeft, upperLeft, 0.4), between(lowerRight, upperRight, 0.4)];
  // The share is one over the length: for 50 units it is 0.02, which is one unit in. Math.max
  // keeps the share at 1 or below, so text shorter than a unit gives its end, and a length of zero
  // is no division by zero.
  return between(start, end, 1 / Math.max(1, distance(start, end)));
}

/** `items` are the engine's for that page. */
export async function applySuggestion(
  doc: PDFDocument,
  pageIndex: number,
  id: string,
  items: readonly PageTextItem[],
): Promise<void> {
  const found = findSuggestion(doc, pageIndex, id);
  if (!found) throw new Error('Der Vorschlag wurde nicht gefunden.');
  // The same point serves twice: it finds the line, and it tells how many letters stand before the
  // mark.
  const point = found.item.kind === 'replace' ? struckPoint(found.dict) : caretPoint(found.dict);
  // Without the borders, the cells of a table's row would be rewritten as one text.
  const borders = findRulings(doc, pageIndex);
  const lines = joinBrokenLines(groupTextLines(items, borders), borders);
  const line = findLineAtPoint(lines, point);
  if (!line)
    throw new Error('Die Zeile des Vorschlags wurde nicht gefunden. Vielleicht hat sich der Text inzwischen geändert.');
  // The count decides between equal words: in "der Hund und der Mann" with 10 letters before the
  // mark, the second "der" is meant. This throws when the anchor is gone from the line, before the
  // page is touched.
  const text = suggestedText(line.text, found.item, lettersBefore(line, items, point));
  const paragraph = findEditedLines(lines, line, borders);
  // A paragraph of one line has nothing to flow into. A longer one is tried as a whole first, and
  // the line alone is rewritten only if flowsOn gives false.
  if (paragraph.length === 1 || !(await flowsOn(doc, pageIndex, paragraph, line, text)))
    await replaceLineText(doc, pageIndex, line, text);
  // Last, so that an error in the rewriting leaves the suggestion in place.
  removeSuggestion(doc, pageIndex, id);
}

/** What stands between the letters that two texts have in common. */
function changedPart(before: string, after: string): { start: number; end: number; insert: string } {
  const shorter = Math.min(before.length, after.length);
  let [start, tail] = [0, 0];
  while (start < shorter && before[start] === after[start]) start++;
  // Start and tail together stay within the shorter text, or a letter could count for both: from
  // "aa" to "aaa" the start takes 2, the tail 0, and "a" is inserted.
  while (start + tail < shorter && before.at(-1 - tail) === after.at(-1 - tail)) tail++;
  // From "Hallo Welt" to "Hallo liebe Welt", start and end are both 6 and the insert is "liebe ".
  return { start, end: before.length - tail, insert: after.slice(start, after.length - tail) };
}

/** Gives one line of a paragraph a new text, and the paragraph new line ends. False when it has no room for that. */
async function flowsOn(
  doc: PDFDocument,
  pageIndex: number,
  paragraph: readonly TextLine[],
  line: TextLine,
  text: string,
): Promise<boolean> {
  try {
    const old = readLines(doc, pageIndex, paragraph);
    const whole = runsText(richRunsOfLines(old));
    const { start, end, insert } = changedPart(line.text, text);
    // Each line above counts one more than its letters, for the break after it: lines of 10 and 12
    // letters give 24. `line` must be the very object in `paragraph`, as indexOf compares
    // identity.
    const before = paragraph.slice(0, paragraph.indexOf(line)).reduce((sum, { text }) => sum + text.length + 1, 0);
    const first = start === end ? undefined : offsetInRuns(old, before + start);
    const to = /^\s/.test(insert) ? offsetInRuns(old, before + end) : wordEndInRuns(old, before + end, first);
    // In a pure insertion both ends fall together, so no old letter is dropped.
    const from = first ?? to;
    await replaceParagraphText(doc, pageIndex, paragraph, whole.slice(0, from) + insert + whole.slice(to));
    return true;
  } catch (error) {
    // Only an edit that the engine declines leads to the fallback; other errors end the whole
    // step.
    if (error instanceof TextEditError) return false;
    throw error;
  }
}

export async function acceptSuggestion(documentId: string, suggestion: SuggestionItem): Promise<void> {
  const { pageIndex, id } = suggestion;
  const isDone = await editDocument(documentId, 'Vorschlag übernehmen', async (doc) => {
    await confirmSettling(documentId, doc, suggestion);
    // Read only now: a suggestion accepted just before may have changed the same line.
    const page = await getDocument(documentId)?.proxy.getPage(pageIndex + 1);
    // The page comes from the open document and the change goes into `doc`. If the document is no
    // longer open, nothing is applied.
    if (page) await applySuggestion(doc, pageIndex, id, await measuredTextItems(page));
  });
  if (isDone) void noteInvoiceData(documentId);
}
