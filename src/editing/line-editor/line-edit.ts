/** The one open editor for text that a page already has. What is typed lives here, so that no redrawing can lose it. */

import type { ShownDocument } from '../../forms/slots/page-slots.ts';
import { loadPageRuns } from '../../pdf/content/page-runs.ts';
import { loadPdfForChange, pdfDocumentCache } from '../../pdf/document-cache.ts';
import type { Rgb } from '../../pdf/geometry/colors.ts';
import { PdfError } from '../../pdf/pdf-error.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { createStore } from '../../ui/create-store.ts';
import { notify } from '../../ui/notify.ts';
import { isCatchingKeys, missTypeAhead, startTypeAhead } from '../../viewer/page-view/type-ahead.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { documentTaskQueue } from '../../workspace/documents/document-task.ts';
import { wordAround } from '../direct/word-at-selection.ts';
import { isNotInPage, readLines } from '../existing-text/edit-engine.ts';
import { type ExistingTextChange, editExistingText, isSameLine } from '../existing-text/edit-existing-text.ts';
import { baseStyle, offsetInRuns, richRunsOfLines } from '../existing-text/line-look.ts';
import { loadPageTextLines } from '../existing-text/page-text-lines.ts';
import { SOFT_HYPHEN } from '../existing-text/reading/line-letters.ts';
import { type OldParagraph, readParagraph } from '../existing-text/reading/old-paragraph.ts';
import { TextEditError } from '../existing-text/run-tools.ts';
import type { ParagraphLayout } from '../existing-text/setting/paragraph-layout.ts';
import { sameJson } from '../placement/draft-layout.ts';
import { sameColor } from '../rich-text/css-text.ts';
import type { BoxAlignment } from '../rich-text/editor-keys.ts';
import { mergeRuns, type RichRun, runsText, type TextStyle } from '../rich-text/rich-runs.ts';
import { keepUnlessWritten } from '../text-editors/kept-texts.ts';
import { leaveTextVisible } from '../text-editors/leaving-text.ts';

export interface LineEditTarget {
  documentId: string;
  /** 1-based. */
  page: number;
  /** One line, or a paragraph from top to bottom. */
  lines: readonly TextLine[];
  /** The text wraps. */
  paragraph: boolean;
  /** The line that was hit; for a paragraph it can be edited alone. */
  line: TextLine;
  items: readonly PageTextItem[];
  /** Text to select at first. */
  select?: string;
  /** Characters to select at first, counted in the lines' texts joined by blanks. */
  selectAt?: readonly [start: number, end: number];
}

export interface LineEdit extends LineEditTarget {
  /** Points from the text's left edge to where its lines wrap. */
  room: number;
  /** State of the document in which the lines were found. */
  version: number;
  /** The look of most letters, which the whole text has where its runs say nothing else. */
  style: TextStyle;
  initial: RichRun[];
  /** What stands in the box now; null until something was typed. */
  runs: RichRun[] | null;
  /** How far the text was moved on the page, in points. */
  dx: number;
  dy: number;
  /** Points; nothing while unchanged. */
  width?: number;
  /** Distance of the baselines in points; nothing while unchanged. */
  leading?: number;
  align: BoxAlignment;
  /** The alignment that the lines have on the page. */
  oldAlign: BoxAlignment;
}

interface LineEditState {
  edit: LineEdit | null;
  /** Rises with every opening: the box starts afresh. */
  serial: number;
}

export const lineEditStore = createStore<LineEditState>(() => ({ edit: null, serial: 0 }));

export function patchLineEdit(changes: Partial<LineEdit>): void {
  lineEditStore.setState(({ edit }) => ({ edit: edit && { ...edit, ...changes } }));
}

const openLineEdit = (edit: LineEdit) => lineEditStore.setState(({ serial }) => ({ edit, serial: serial + 1 }));

/** With what was typed before the program ended. Its lines are looked up in the document as it is open now. */
export const reopenLineEdit = (edit: LineEdit) => openLineEdit({ ...edit, version: -1 });

/** Lines whose change is still being written. Their text on the screen is not the one that counts. */
const linesInWork = new Set<TextLine>();

async function readShownLines({ bytes, password }: ShownDocument, page: number, lines: readonly TextLine[]) {
  const [document, pageRuns] = await Promise.all([
    pdfDocumentCache(bytes, password),
    loadPageRuns(bytes, page - 1, password),
  ]);
  try {
    return readParagraph(document.getPage(page - 1), pageRuns, lines);
  } catch (error) {
    if (!isNotInPage(error)) throw error;
    return readLines(await loadPdfForChange(bytes, password), page - 1, lines);
  }
}

/** The look of lines, or the reason why they can't be changed. */
async function readLook(target: LineEditTarget) {
  const { documentId, page, lines } = target;
  const record = getDocument(documentId);
  if (!record) return null;
  const paragraph = await readShownLines(record, page, lines);
  const initial = richRunsOfLines(paragraph);
  return {
    style: baseStyle(paragraph),
    initial,
    room: paragraph.edge - Math.min(...paragraph.lines.map(({ left }) => left)),
    version: record.version,
    align: paragraph.align,
    oldAlign: paragraph.align,
    selectAt: firstSelection(target, paragraph, runsText(initial)),
  };
}

/** What the target wants selected, as the editing box counts: without line breaks. */
function firstSelection({ lines, select, selectAt }: LineEditTarget, paragraph: OldParagraph, text: string) {
  const wanted = select?.replace(/\s+/g, ' ').trim() ?? '';
  const found = wanted
    ? lines
        .map((line) => line.text)
        .join(' ')
        .indexOf(wanted)
    : -1;
  const range = selectAt ?? (found < 0 ? undefined : [found, found + wanted.length]);
  if (!range) return undefined;
  const [start, end] = range.map((offset) => offsetInRuns(paragraph, offset));
  // Half of a divided word means all of it.
  const isDivided = selectAt && [text[start - 1], text[end - 1]].includes(SOFT_HYPHEN);
  const [from, to] = ((isDivided && wordAround(text, start)) || [start, end]).map(
    (offset) => text.slice(0, offset).replaceAll('\n', '').length,
  );
  return [from, to] as const;
}

/** Opens the editor on lines of the page. Close any other one first. */
export async function startLineEdit(target: LineEditTarget): Promise<void> {
  // A press that had to wait for the page has caught keys already.
  startTypeAhead(isCatchingKeys());
  try {
    const current = target.lines.some((line) => linesInWork.has(line)) ? await findAgain(target) : target;
    const look = current && (await readLook(current));
    if (!current || !look) return missTypeAhead();
    openLineEdit({ ...current, ...look, runs: null, dx: 0, dy: 0 });
  } catch (error) {
    missTypeAhead();
    explainFailedEdit(error);
  }
}

/** A double-click never fails without a word. */
export function explainFailedEdit(error: unknown): undefined {
  const reason = error instanceof PdfError ? error.message : 'Der Inhalt der Seite lässt sich nicht lesen.';
  if (!(error instanceof TextEditError || error instanceof PdfError)) console.error(error);
  notify.error(error instanceof TextEditError ? error.message : `Dieser Text lässt sich nicht bearbeiten. ${reason}`);
}

/** The line that now stands where the person pressed, once its last change is written. */
async function findAgain(target: LineEditTarget): Promise<LineEditTarget | null> {
  await documentTaskQueue.get(target.documentId);
  const record = getDocument(target.documentId);
  if (!record) return null;
  const { lines, items } = await loadPageTextLines(record, target.page);
  const distance = ({ origin: [x, y] }: TextLine) => Math.hypot(x - target.line.origin[0], y - target.line.origin[1]);
  const line = lines.reduce<TextLine | null>(
    (best, next) => (best && distance(best) <= distance(next) ? best : next),
    null,
  );
  if (!line || distance(line) > target.line.size) return null;
  return {
    ...target,
    lines: [line],
    line,
    items,
    paragraph: false,
    select: undefined,
    selectAt: sameWord(target, line),
  };
}

/** The word at the place that was to be selected, in a line that has changed since. */
function sameWord({ lines, line, selectAt }: LineEditTarget, now: TextLine) {
  const before = lines.slice(0, lines.indexOf(line)).reduce((length, { text }) => length + text.length + 1, 0);
  const offset = selectAt && selectAt[0] - before;
  if (offset === undefined || offset < 0) return undefined;
  return wordAround(now.text, Math.min(offset, now.text.length)) ?? undefined;
}

/** After another edit the same lines belong to a new engine document, which also brings the page's fonts anew. */
export async function followNewVersion(): Promise<void> {
  const { edit, serial } = lineEditStore.getState();
  const record = edit && getDocument(edit.documentId);
  if (!record || record.version === edit.version || edit.page > record.proxy.numPages) return;
  const { lines: now, items } = await loadPageTextLines(record, edit.page);
  const again = (line: TextLine) => now.find((other) => isSameLine(line, other));
  const lines = edit.lines.flatMap((line) => again(line) ?? []);
  const line = again(edit.line);
  if (!line || lines.length < edit.lines.length || lineEditStore.getState().serial !== serial) return;
  patchLineEdit({ lines, line, items, version: record.version });
}

/** The editor's own ink: text in it says nothing about its colour. */
const INK: Rgb = [24 / 255, 34 / 255, 54 / 255];

/** Null when nothing was changed. */
export function changeOf(edit: LineEdit): ExistingTextChange | null {
  const { runs, initial, paragraph, style, dx, dy, width, leading, align, oldAlign } = edit;
  const text = runsText(runs ?? initial);
  const layout: ParagraphLayout = {
    ...(width && { width }),
    ...(leading && { leading }),
    ...((dx || dy) && { dx, dy }),
    ...(align !== oldAlign && { align }),
  };
  const isArranged = Object.keys(layout).length > 0;
  if (!isArranged && (!runs || sameJson(mergeRuns(runs), initial))) return null;
  const named = runs
    ? runs.map((run) => (sameColor(style.color, INK) ? run : { color: style.color, ...run }))
    : initial;
  const isStyled = text.trim() !== '' && [...named, ...initial].some((run) => Object.keys(run).length > 1);
  return { text, paragraph, ...(isArranged && { layout }), ...(isStyled && { runs: mergeRuns(named) }) };
}

/** Goes on with the line that was hit instead of its paragraph. What was typed so far is written first. */
export async function editSingleLine(): Promise<void> {
  const { edit } = lineEditStore.getState();
  if (!edit) return;
  const { documentId, page, line, items } = edit;
  void closeLineEdit('apply');
  await startLineEdit({ documentId, page, lines: [line], line, items, paragraph: false });
}

export type Closing = 'apply' | 'delete' | 'cancel';

/** Closes the editor at once; the edit goes on behind it. */
export async function closeLineEdit(how: Closing): Promise<void> {
  const { edit } = lineEditStore.getState();
  if (!edit) return;
  const change = how === 'delete' ? { text: '', paragraph: edit.paragraph } : how === 'apply' ? changeOf(edit) : null;
  if (!change) {
    lineEditStore.setState({ edit: null });
    return;
  }
  const { documentId, page, lines, version } = edit;
  for (const line of lines) linesInWork.add(line);
  const writing = editExistingText(documentId, version, page, lines, change);
  const written = keepUnlessWritten(documentId, writing, edit, () => openLineEdit(edit));
  leaveTextVisible(documentId, page, written, !change.text.trim());
  lineEditStore.setState({ edit: null });
  await written;
  for (const line of lines) linesInWork.delete(line);
}
