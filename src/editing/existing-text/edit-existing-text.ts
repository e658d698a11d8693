/** Changes lines that a page already has, as one undoable step. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { toolFontOverride } from '../edit-tool-store.ts';
import type { RichRun } from '../rich-text/rich-runs.ts';
import { replaceParagraphText } from './edit-engine.ts';
import { noteInvoiceData } from './invoice-data-note.ts';
import { loadPageTextLines } from './page-text-lines.ts';
import { TextEditError } from './run-tools.ts';
import type { ParagraphLayout } from './setting/paragraph-layout.ts';

export interface ExistingTextChange {
  /** Blank deletes the lines. */
  text: string;
  /** The lines become one paragraph that wraps. */
  paragraph: boolean;
  /** Only what the person changed. */
  layout?: ParagraphLayout;
  /** Only when the look of single words counts. */
  runs?: readonly RichRun[];
}

const wordsOf = (text: string) => text.split(/\s+/).filter(Boolean).join(' ');

function labelOfChange({ text, layout, runs }: ExistingTextChange, before: string): string {
  if (!text.trim()) return 'Text löschen';
  // Runs also come along when a word changes in a line of several looks.
  if (wordsOf(text) !== wordsOf(before)) return 'Text bearbeiten';
  if (runs) return 'Text formatieren';
  return layout ? 'Text anordnen' : 'Text bearbeiten';
}

/** `page` counts from 1; `version` is the state of the document in which the lines were found. */
export async function editExistingText(
  documentId: string,
  version: number,
  page: number,
  lines: readonly TextLine[],
  change: ExistingTextChange,
): Promise<true | undefined> {
  const { text, paragraph, layout, runs } = change;
  const before = lines.map((line) => line.text).join(' ');
  const isDone = await editDocument(documentId, labelOfChange(change, before), async (document: PDFDocument) => {
    await assertStillThere(documentId, version, page, lines);
    const wrap = paragraph || layout?.width !== undefined || text.includes('\n');
    return replaceParagraphText(document, page - 1, lines, text, toolFontOverride(), { ...layout, wrap }, runs);
  });
  if (isDone && wordsOf(text) !== wordsOf(before)) void noteInvoiceData(documentId);
  return isDone;
}

/** Whether two states of a page hold the line unchanged. */
export function isSameLine(a: TextLine, b: TextLine): boolean {
  return a.text === b.text && Math.hypot(a.origin[0] - b.origin[0], a.origin[1] - b.origin[1]) < 1;
}

/** Another edit may have changed the lines since they were read; what stands there now must not be overwritten. */
async function assertStillThere(documentId: string, version: number, page: number, lines: readonly TextLine[]) {
  const record = getDocument(documentId);
  if (!record || record.version === version) return;
  const now = page <= record.proxy.numPages ? (await loadPageTextLines(record, page)).lines : [];
  if (!lines.every((line) => now.some((other) => isSameLine(line, other))))
    throw new TextEditError('Der Text auf der Seite hat sich inzwischen geändert.');
}
