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
import { isBoxAwaited, missTypeAhead, startTypeAhead } from '../../viewer/page-view/text-boxes/type-ahead.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { documentTaskQueue } from '../../workspace/documents/document-task.ts';
import { nearestWord, wordAfterEdit, wordAround } from '../direct/word-at-selection.ts';
import { findEditedLines } from '../existing-text/cell-paragraph.ts';
import { isNotInPage, readLines } from '../existing-text/edit-engine.ts';
import { type ExistingTextChange, editExistingText, isSameLine } from '../existing-text/edit-existing-text.ts';
import { baseStyle, offsetInRuns, richRunsOfLines, wordEndInRuns } from '../existing-text/line-look.ts';
import { loadPageTextLines } from '../existing-text/page-text-lines.ts';
import { SOFT_HYPHEN } from '../existing-text/reading/line-letters.ts';
import { type OldParagraph, readParagraph } from '../existing-text/reading/old-paragraph.ts';
import { TextEditError } from '../existing-text/run-tools.ts';
import type { ParagraphLayout } from '../existing-text/setting/paragraph-layout.ts';
import { sameJson } from '../placement/draft-layout.ts';
import { textPlacementStore } from '../placement/text-placement.ts';
import { sameColor } from '../rich-text/css-text.ts';
import type { BoxAlignment } from '../rich-text/editor-keys.ts';
import { mergeRuns, type RichRun, runsText, type TextStyle } from '../rich-text/rich-runs.ts';
import {
  awaitWriting,
  isKnownToFail,
  keepText,
  keepUnlessWritten,
  reopenKeptText,
} from '../text-editors/kept-texts.ts';
import { leaveTextVisible } from '../text-editors/leaving-text.ts';
import { placeOfLines } from './place-of-lines.ts';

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

/** For the device. The page's text is read anew when the editor opens again. */
export const recordOf = (edit: LineEdit) => ({ line: { ...edit, items: [] } });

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
  const start = offsetInRuns(paragraph, range[0]);
  const end = range[0] === range[1] ? start : wordEndInRuns(paragraph, range[1], start);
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
  startTypeAhead(isBoxAwaited(target.documentId), target.documentId);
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

const textOf = (lines: readonly TextLine[]) => lines.map(({ text }) => text).join(' ');

/** The line that now stands where the person pressed, once its last change is written. */
async function findAgain(target: LineEditTarget): Promise<LineEditTarget | null> {
  await documentTaskQueue.get(target.documentId);
  const record = getDocument(target.documentId);
  if (!record) return null;
  const { lines, items, barriers } = await loadPageTextLines(record, target.page);
  const distance = ({ origin: [x, y] }: TextLine) => Math.hypot(x - target.line.origin[0], y - target.line.origin[1]);
  const line = lines.reduce<TextLine | null>(
    (best, next) => (best && distance(best) <= distance(next) ? best : next),
    null,
  );
  if (!line || distance(line) > target.line.size) return null;
  // The edit may have moved the word to another line.
  const paragraph = findEditedLines(lines, line, barriers);
  const moved = target.selectAt && wordAfterEdit(textOf(target.lines), textOf(paragraph), target.selectAt);
  if (moved) {
    const wraps = paragraph.length > 1;
    return { ...target, lines: paragraph, line, items, paragraph: wraps, select: undefined, selectAt: moved };
  }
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

/** The word that was to be selected, or else the one at its place, in a line that has changed since. */
function sameWord({ lines, line, selectAt }: LineEditTarget, now: TextLine): LineEditTarget['selectAt'] {
  const before = lines.slice(0, lines.indexOf(line)).reduce((length, { text }) => length + text.length + 1, 0);
  if (!selectAt) return undefined;
  const offset = Math.max(0, Math.min(selectAt[0] - before, now.text.length));
  const word = textOf(lines).slice(...selectAt);
  return nearestWord(now.text, word, offset) ?? wordAround(now.text, offset) ?? [offset, offset];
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

/** How an edit goes on from what was written of it. */
type GoOn = (edit: LineEdit) => LineEdit;

/** Lines that are being written while their editor stays open. Nothing comes when they failed or can't be found again. */
let saving: Promise<GoOn | undefined> | null = null;

const withoutBreaks = (text: string) => text.replaceAll(/[\s\u00ad]/g, '');

/** The lines that a text was written as; empty when they can't be told. */
function linesOfText(lines: readonly TextLine[], text: string, [x, y]: TextLine['origin']): TextLine[] {
  const found: TextLine[] = [];
  let rest = withoutBreaks(text);
  let from = [x, y];
  while (rest) {
    const distance = ({ origin }: TextLine) => Math.hypot(origin[0] - from[0], origin[1] - from[1]);
    // A word that is divided at the end of a line has got a hyphen there.
    const partOf = (line: TextLine) => {
      const part = withoutBreaks(line.text);
      return [part, part.replace(/-$/, '')].find((start) => start && rest.startsWith(start));
    };
    const next = lines
      .filter((line) => !found.includes(line) && partOf(line))
      .sort((a, b) => distance(a) - distance(b))[0];
    if (!next) return [];
    rest = rest.slice(partOf(next)!.length);
    from = [...next.origin];
    found.push(next);
  }
  return found;
}

async function findWritten(edit: LineEdit, change: ExistingTextChange): Promise<GoOn | undefined> {
  const { documentId, page, line, dx, dy, width, leading, align } = edit;
  const record = getDocument(documentId);
  if (!record) return undefined;
  const { lines: now, items } = await loadPageTextLines(record, page);
  const [first] = edit.lines;
  const lines = linesOfText(now, change.text, [first.origin[0] + dx, first.origin[1] + dy]);
  if (lines.length === 0) return undefined;
  return (latest) => ({
    ...latest,
    lines,
    line: lines[edit.lines.indexOf(line)] ?? lines[0],
    items,
    version: record.version,
    initial: edit.runs ? mergeRuns(edit.runs) : edit.initial,
    dx: latest.dx - dx,
    dy: latest.dy - dy,
    width: latest.width === width ? undefined : latest.width,
    leading: latest.leading === leading ? undefined : latest.leading,
    oldAlign: align,
  });
}

/** Writes what is typed so far and leaves the editor open. Where nothing is left of its lines, one for new text follows. */
export async function writeOpenLines(): Promise<boolean> {
  await saving;
  const { edit, serial } = lineEditStore.getState();
  const change = edit && changeOf(edit);
  if (!edit || !change) return true;
  if (!change.text.trim()) {
    const closing = closeLineEdit('apply');
    // At once: whoever has emptied the lines may be typing what comes in their place.
    textPlacementStore.getState().set(...placeOfLines(edit));
    await closing;
    return true;
  }
  const writing = editExistingText(edit.documentId, edit.version, edit.page, edit.lines, change);
  saving = writing.then((isDone) => (isDone ? findWritten(edit, change) : undefined)).catch(() => undefined);
  const isWritten = await awaitWriting(edit.documentId, writing, edit);
  const goOn = await saving;
  saving = null;
  const now = lineEditStore.getState();
  if (!isWritten || !now.edit || now.serial !== serial) return isWritten;
  if (goOn) lineEditStore.setState({ edit: goOn(now.edit) });
  else if (now.edit.runs === edit.runs) lineEditStore.setState({ edit: null });
  return true;
}

const changeFor = (edit: LineEdit, how: Closing) =>
  how === 'delete' ? { text: '', paragraph: edit.paragraph } : how === 'apply' ? changeOf(edit) : null;

/** What was typed since the lines were saved. */
async function writeRest(edit: LineEdit, how: Closing): Promise<true | undefined> {
  const change = changeFor(edit, how);
  return change ? editExistingText(edit.documentId, edit.version, edit.page, edit.lines, change) : true;
}

/** Closes the editor at once; the edit goes on behind it. */
export async function closeLineEdit(how: Closing): Promise<void> {
  const { edit } = lineEditStore.getState();
  if (!edit) return;
  const change = changeFor(edit, how);
  if (!change) {
    lineEditStore.setState({ edit: null });
    return;
  }
  const { documentId, page, lines, version } = edit;
  for (const line of lines) linesInWork.add(line);
  const writing = saving
    ? saving.then((goOn) => writeRest(goOn?.(edit) ?? edit, how))
    : editExistingText(documentId, version, page, lines, change);
  const record = recordOf(how === 'delete' ? { ...edit, runs: [] } : edit);
  const written = keepUnlessWritten(documentId, writing, edit, record, () => openLineEdit(edit));
  leaveTextVisible(documentId, page, written, !change.text.trim());
  lineEditStore.setState({ edit: null });
  await written;
  for (const line of lines) linesInWork.delete(line);
}

/** For whoever goes on elsewhere: what is known to fail isn't tried again, and waits. */
export async function leaveLines(): Promise<void> {
  const { edit } = lineEditStore.getState();
  if (!edit || !isKnownToFail(edit)) return closeLineEdit('apply');
  keepText(edit.documentId, () => openLineEdit(edit), recordOf(edit));
  lineEditStore.setState({ edit: null });
}

/** False when no change of these lines is waiting that couldn't be written. */
export function reopenKeptLines({ documentId, page, lines }: LineEditTarget): boolean {
  const isSame = (one: TextLine, other: TextLine) => one.text === other.text && `${one.origin}` === `${other.origin}`;
  return reopenKeptText(documentId, (record) => {
    const { line } = (record ?? {}) as Partial<ReturnType<typeof recordOf>>;
    return line?.page === page && lines.some((one) => line.lines.some((other) => isSame(one, other)));
  });
}

/** For an edit that was being written when the program ended. Its lines are looked up in the document as it is open now. */
export async function writeClosedLines(edit: LineEdit): Promise<void> {
  const change = changeOf(edit);
  if (!change) return;
  const writing = editExistingText(edit.documentId, -1, edit.page, edit.lines, change);
  await keepUnlessWritten(edit.documentId, writing, edit, recordOf(edit), () => reopenLineEdit(edit));
}
