/** Values copied from a spreadsheet go into the places of a form as if typed there: a column aside, a row below. */

import type { PageSlots } from '../../forms/slots/page-slots.ts';
import { loadTypingSlots } from '../../forms/slots/typing-slots.ts';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import type { Box } from '../../pdf/geometry/rect.ts';
import { notify } from '../../ui/notify.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { addOwnText, randomId } from '../own-text/own-text.ts';
import { drawableText } from '../rich-text/drawable-text.ts';
import { keepUnlessWritten } from '../text-editors/kept-texts.ts';
import { leaveTextVisible } from '../text-editors/leaving-text.ts';
import { layoutOfDraft, type TextDraft } from './draft-layout.ts';
import { fittedTextSize } from './draft-measure.ts';
import { nextPlace } from './finish-placement.ts';
import { settlePlacement } from './sought-place.ts';
import { draftFor, isTall, placementAsRead, type TextPlacement, textPlacementStore } from './text-placement.ts';

/** Points between the boxes of neighbouring cells. */
const CELL_GAP = 4;
/** Points: smaller letters can't be read on paper. */
const LEAST_SIZE = 6;

interface Value {
  place: TextPlacement;
  text: string;
}

const copiedRows = (text: string): string[][] =>
  text
    .replace(/\r\n?/g, '\n')
    .replace(/\n+$/, '')
    .split('\n')
    .map((row) => row.split('\t').map((value) => drawableText(value).trim()));

function neighbour(slots: PageSlots, from: TextPlacement, direction: 'right' | 'down'): TextPlacement | null {
  const place = nextPlace(slots, from, direction);
  const before = placementAsRead(from).cell;
  const cell = place && placementAsRead(place).cell;
  if (!before || !cell || place.slot?.letterPlaces) return null;
  // Written cells are passed by, and what belongs into them must not come into the next one.
  const gap = direction === 'right' ? cell.x1 - before.x2 : before.y1 - cell.y2;
  const offset = direction === 'right' ? cell.y1 - before.y1 : cell.x1 - before.x1;
  const most = direction === 'right' ? CELL_GAP : before.y2 - before.y1;
  const isNext = gap > -CELL_GAP && gap < most && Math.abs(offset) < CELL_GAP;
  return isNext ? place : null;
}

/** The place of each value; those of `left` have none. */
export function placeRows(slots: PageSlots, start: TextPlacement, rows: readonly (readonly string[])[]) {
  const placed: Value[] = [];
  const left: string[] = [];
  let first: TextPlacement | null = start;
  for (const [index, row] of rows.entries()) {
    if (index > 0) first = first && neighbour(slots, first, 'down');
    let place = first;
    for (const [column, text] of row.entries()) {
      if (column > 0) place = place && neighbour(slots, place, 'right');
      if (place) placed.push({ place, text });
      else if (text) left.push(text);
    }
  }
  return { placed: placed.filter(({ text }) => text), left };
}

/** A row that is named at its left, as in "Allergien", asks for one answer, and the row below for another one. */
export function isInNamedRow({ words }: PageSlots, place: TextPlacement): boolean {
  const { cell } = placementAsRead(place);
  const isBeside = ({ x2, y1, y2 }: Box) => x2 <= cell!.x1 + 1 && y1 + y2 > 2 * cell!.y1 && y1 + y2 < 2 * cell!.y2;
  return !!cell && words.some((word) => /\p{L}/u.test(word.str) && isBeside(word));
}

/** Whether the text would run out of its place, or has columns. */
function isForPlaces(place: TextPlacement, draft: TextDraft, rows: readonly string[][]): boolean {
  if (!place.cell || place.replace || place.letters || place.slot?.letterPlaces || draft.text.trim()) return false;
  if (rows.some((row) => row.length > 1)) return true;
  if (rows.length === 1) return false;
  return !isTall(place) || fittedTextSize({ ...draft, text: rows.flat().join('\n') }, place) < LEAST_SIZE;
}

async function writeValues(open: TextPlacement, draft: TextDraft, values: readonly Value[]): Promise<void> {
  const { documentId, page } = open;
  const texts = values.map(({ place, text }) => ({ place, draft: { ...draftFor(place), text } }));
  const writing = editDocument(documentId, 'Text hinzufügen', async (document) => {
    for (const { place, draft } of texts) {
      const { family, bold, italic, color, text } = draft;
      const style = { font: { family, bold, italic }, size: fittedTextSize(draft, place), color: hexToRgb(color) };
      const at = [place.x, place.y] as const;
      await addOwnText(document, page - 1, at, text, style, place.angle, randomId(), layoutOfDraft(draft));
    }
  });
  const reopen = () => textPlacementStore.getState().set(open, draft);
  const written = keepUnlessWritten(documentId, writing, draft, { place: { open, draft } }, reopen);
  leaveTextVisible(documentId, page, written, false);
  textPlacementStore.getState().set(null);
  await written;
}

/** False when the text belongs into the open place as it is. Otherwise `insert` gets what only that place can take. */
export function pasteRows(copied: string, insert: (text: string) => void): boolean {
  const { open, draft, serial } = textPlacementStore.getState();
  const rows = copiedRows(copied);
  // Spreadsheets end even a single value with a new line.
  if (open?.pressed && (rows.length > 1 || rows[0].length > 1)) {
    void settlePlacement().then(() => pasteRows(copied, insert) || insert(drawableText(copied)));
    return true;
  }
  if ((open?.cell || open?.pressed) && rows.flat().length === 1) {
    insert(drawableText(copied).replace(/\n+$/, ''));
    return true;
  }
  if (!open || !isForPlaces(open, draft, rows)) return false;
  const paste = async () => {
    const record = getDocument(open.documentId);
    const slots = record && (await loadTypingSlots(record, open.page).catch(() => null));
    if (textPlacementStore.getState().serial !== serial) return;
    const isList = slots && (rows.some((row) => row.length > 1) || !isInNamedRow(slots, open));
    const { placed, left } = isList ? placeRows(slots, open, rows) : { placed: [], left: [] };
    if (placed.length < 2) return insert(rows.map((row) => row.join(' ')).join(isTall(open) ? '\n' : ' '));
    await writeValues(open, { ...draft, text: drawableText(copied) }, placed);
    if (left.length > 0) notify.info(`Kein Platz mehr war für: ${left.join(', ')}`);
  };
  void paste();
  return true;
}
