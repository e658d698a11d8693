/** Marking as undoable steps, and the marks of a document as its views list them. */

import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import type { Rect } from '../../../pdf/geometry/rect.ts';
import { delay } from '../../../pdf/pause.ts';
import { createStore } from '../../../ui/create-store.ts';
import { notify } from '../../../ui/notify.ts';
import type { PageQuads } from '../../../viewer/selection/selection-quads.ts';
import { keepWhileWriting } from '../../../workspace/documents/closed-drafts.ts';
import { documentStore, getDocument, type OpenDocument } from '../../../workspace/documents/document-store.ts';
import { editDocument } from '../../../workspace/documents/edit-document.ts';
import { registerDraftEditor } from '../../../workspace/documents/open-drafts.ts';
import { createToolState } from '../../../workspace/documents/tool-state.ts';
import { askBeforeSaving } from '../../../workspace/files/saving/settle-drafts.ts';
import { currentAuthor } from '../../../workspace/settings/settings.ts';
import { onRealLetters } from '../finding/selected-letters.ts';
import {
  addRedactionMark,
  countAreas,
  listRedactionMarks,
  type RedactionMarkOptions,
  rectAround,
} from '../redaction-marks.ts';

/** What the person chooses for new marks. */
export type MarkLook = Omit<RedactionMarkOptions, 'author'>;

type Place = { page: number } & Parameters<typeof addRedactionMark>[2];

interface PlacedMarks {
  label: string;
  places: readonly Place[];
  look: MarkLook;
}

const NAME = 'redactionMarks';

/** Documents whose next saved file is the first with some of their marks. */
const newlyMarked = new Set<string>();

/** Documents whose panel asks the last question before the marks are applied. */
export const applyQuestionStore = createToolState<true>('redact');

/** How many marks are being written, by document. Whoever marks and applies at once needn't wait for them. */
export const marksInWorkStore = createStore<Record<string, number | undefined>>(() => ({}));

async function noteMarksInWork(documentId: string, writing: Promise<unknown>): Promise<void> {
  const add = (more: number) =>
    marksInWorkStore.setState((works) => ({ [documentId]: (works[documentId] ?? 0) + more || undefined }));
  add(1);
  try {
    await writing;
    const record = getDocument(documentId);
    // Until then the panel still shows the count before.
    if (record) await redactionMarksOf(record);
    await delay(0);
  } catch {
    // The edit, or the panel, tells what went wrong.
  } finally {
    add(-1);
  }
}

/** Leads to the panel. Where it is open already, only its question is left. */
export const applyingNow = (documentId: string) => ({
  label: 'Jetzt anwenden',
  run: async () => {
    const record = getDocument(documentId);
    if (record?.tool !== 'redact') return documentStore.getState().patch(documentId, { tool: 'redact' });
    const { count } = await redactionMarksOf(record);
    if (count > 0) applyQuestionStore.setState({ [documentId]: true });
  },
});

/** All in one step. `page` counts from 1. */
export function markPlaces(
  documentId: string,
  label: string,
  places: readonly Place[] | Promise<readonly Place[]>,
  look: MarkLook,
): Promise<true | undefined> {
  const options = { ...look, author: currentAuthor() };
  const writing = editDocument(documentId, label, async (doc) => {
    for (const place of await places) addRedactionMark(doc, place.page - 1, place, options);
  });
  // Where the letters really stand is known a moment later than where the pointer has selected them.
  const keep = (known: readonly Place[]) => {
    const record: PlacedMarks = { label, places: known.map(({ page, rect, quads }) => ({ page, rect, quads })), look };
    return keepWhileWriting(documentId, { name: NAME, record }, writing);
  };
  // Whoever waits for the edit hears of a failure.
  Promise.resolve(places).then(keep, () => {});
  newlyMarked.add(documentId);
  void noteMarksInWork(documentId, writing);
  return writing;
}

// Marks may be saved, but whoever takes them for the redaction would hand out what lies below.
askBeforeSaving(async (documentId) => {
  const record = getDocument(documentId);
  if (!record || !newlyMarked.has(documentId)) return true;
  const count = await redactionMarksOf(record).then(
    (overview) => overview.count,
    () => 0,
  );
  // A mark that is still being written is told about with the next file.
  if (count > 0 || !record.busy) newlyMarked.delete(documentId);
  if (count > 0) {
    notify.info(
      'Die Schwärzungen sind erst markiert. In der gespeicherten Datei bleibt der Text darunter lesbar.',
      applyingNow(documentId),
    );
  }
  return true;
});

registerDraftEditor({
  name: NAME,
  writeClosed: (documentId, record) => {
    const { label, places, look } = record as PlacedMarks;
    return markPlaces(documentId, label, places, look);
  },
  isTyping: () => false,
  write: async () => {},
  discard: () => {},
});

export async function markSelection(documentId: string, label: string, parts: readonly PageQuads[], look: MarkLook) {
  const record = getDocument(documentId);
  if (!record) return undefined;
  const { proxy, bytes, password } = record;
  const placing = pdfDocumentCache(bytes, password).then((doc) => onRealLetters({ proxy, doc }, parts));
  const done = await markPlaces(documentId, label, placing, look);
  if (done && (await placing).some(({ isSure }) => !isSure)) {
    notify.info('Der erkannte Text liegt hier neben der Schrift im Bild. Prüfe, ob die Markierung alles bedeckt.');
  }
  return done;
}

export async function markForRedaction(documentId: string, parts: readonly PageQuads[]): Promise<true | undefined> {
  const done = await markSelection(documentId, 'Zum Schwärzen vormerken', parts, { reason: '' });
  if (done) {
    notify.info(
      'Zum Schwärzen vorgemerkt. Endgültig weg ist der Text erst mit „Schwärzungen anwenden“.',
      applyingNow(documentId),
    );
  }
  return done;
}

export interface MarkRow {
  key: string;
  pageNumber: number;
  /** The mark's reference as text. */
  ref: string;
  reason: string;
  overlay: string;
  /** Around all its areas. */
  rect: Rect;
}

export interface RedactionOverview {
  /** Of areas. */
  count: number;
  pages: number;
  rows: MarkRow[];
}

export async function redactionMarksOf({
  bytes,
  password,
}: Pick<OpenDocument, 'bytes' | 'password'>): Promise<RedactionOverview> {
  const marks = listRedactionMarks(await pdfDocumentCache(bytes, password)).filter(({ rects }) => rects.length > 0);
  return {
    count: countAreas(marks),
    pages: new Set(marks.map(({ pageIndex }) => pageIndex)).size,
    rows: marks.map(({ pageIndex, ref, reason, overlay, rects }, index) => ({
      key: `${pageIndex}:${index}`,
      pageNumber: pageIndex + 1,
      ref: ref.toString(),
      reason,
      overlay,
      rect: rectAround(rects),
    })),
  };
}
