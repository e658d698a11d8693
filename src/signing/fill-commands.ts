/** Puts signatures as pictures, texts, ticks and crosses where the person clicks. Each is an edit of its own. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { selectPlacedImage } from '../editing/edit-tool-store.ts';
import { lettersForBoxes } from '../editing/own-text/letters-for-boxes.ts';
import { addOwnText, randomId } from '../editing/own-text/own-text.ts';
import { writeLetters } from '../editing/own-text/own-text-edits.ts';
import { drawTickOrCross } from '../editing/own-text/tick-marks.ts';
import { upToNextEntry } from '../editing/placement/letter-row.ts';
import { fromBase64 } from '../formats/bytes.ts';
import { loadPageSlots } from '../forms/slots/page-slots.ts';
import { openSlot, slotAt } from '../forms/slots/slot.ts';
import { slotTextPosition } from '../forms/slots/slot-position.ts';
import { preparePageDrawing } from '../pdf/content/page-content.ts';
import { centeredRect, drawImageFitted, pageRotation } from '../pdf/drawing/page-placement.ts';
import type { Point } from '../pdf/geometry/matrix.ts';
import { oppositeTurn, turnPoint } from '../pdf/text/page-turn.ts';
import { INK } from '../pdf/typesetting/page-ink.ts';
import { notify } from '../ui/notify.ts';
import { forPointer } from '../ui/taps.ts';
import { type PlacePick, setPlacementMode } from '../viewer/placing/placement-mode.ts';
import { getDocument } from '../workspace/documents/document-store.ts';
import { editDocument } from '../workspace/documents/edit-document.ts';
import { lastingEdit } from '../workspace/documents/lasting-edit.ts';
import type { SavedSignature } from './handwritten/saved-signatures.ts';
import { SIGNATURE_KINDS } from './handwritten/signature-kinds.ts';
import { onSignatureLine } from './signature-line.ts';

/**
 * The part of a pick that drawing needs; `page` counts from 1.
 */
type Place = Pick<PlacePick, 'page' | 'start' | 'rect' | 'click'>;

const MARKS = {
  check: {
    label: 'Häkchen',
    hint: forPointer('Auf die Stellen für Häkchen klicken. Esc beendet.', 'Auf die Stellen für Häkchen tippen.'),
  },
  cross: {
    label: 'Kreuz',
    hint: forPointer('Auf die Stellen für Kreuze klicken. Esc beendet.', 'Auf die Stellen für Kreuze tippen.'),
  },
};
/**
 * Side of the square, in page units, that a tick or cross is centred in.
 */
const MARK_SIZE = 12;
/** A drag along a line has no height to fit a picture into, and counts as a click on its middle. */
const MIN_DRAGGED_SIDE = 4;

/**
 * `pageNumber` counts from 1, the library's pages from 0. Whoever draws straight onto the page
 * gets it from here, so that it is prepared first.
 */
function pageToDrawOn(doc: PDFDocument, pageNumber: number) {
  const page = doc.getPage(pageNumber - 1);
  preparePageDrawing(doc, page);
  return page;
}

/** Gives the rectangle that the picture was fitted into. */
async function drawSignatureImage(doc: PDFDocument, place: Place, saved: SavedSignature): Promise<readonly number[]> {
  const page = pageToDrawOn(doc, place.page);
  // What follows the comma of the data URL is the picture in base64.
  const image = await doc.embedPng(fromBase64(saved.dataUrl.slice(saved.dataUrl.indexOf(',') + 1)));
  const [x1, y1, x2, y2] = place.rect;
  // Both sides must reach the minimum: a drag of 150 by 2 is no box, and the picture goes to its
  // middle in the usual size.
  const isBox = !place.click && Math.min(x2 - x1, y2 - y1) >= MIN_DRAGGED_SIDE;
  const middle = place.click ? place.start : [(x1 + x2) / 2, (y1 + y2) / 2];
  const { width } = SIGNATURE_KINDS[saved.kind];
  // The kind sets the width, and the height follows the picture's proportions: at a width of 150,
  // a picture of 600 by 200 becomes 50 high.
  const target = isBox ? place.rect : centeredRect(page, middle, width, (width * saved.height) / saved.width);
  drawImageFitted(page, image, target);
  return target;
}

/**
 * An empty `places` means that the text is written in one piece at the click.
 */
interface LetterPlaces {
  places: readonly Point[];
  /** Printed between those of a date. */
  century?: string;
}

/** Where letters belong, on the baseline, when the click is in a row of boxes that takes one letter each. */
async function letterPlacesAt(documentId: string, { page, start }: Place, size: number): Promise<LetterPlaces> {
  // A closed document, slots that fail to load and a click outside such a row all end in an empty
  // list, so the text is still written, just not letter by letter.
  const record = getDocument(documentId);
  const found = record && (await loadPageSlots(record, page).catch(() => null));
  const box = found && openSlot(slotAt(found.slots, ...start));
  if (!found || !box?.letterPlaces) return { places: [] };
  const { turn = 0, century } = box;
  // The middles are x values in a frame where the row runs level, so the baseline is turned into
  // that frame to get the one y they share. Each finished point is then turned back to the page's
  // own coordinates.
  const baseline = slotTextPosition(box, size);
  const [, y] = turnPoint([baseline.x, baseline.y], turn);
  // The row is cut with regard to the page's other slots, so it can offer fewer places than the
  // box itself. The box was found to have letter places above, hence the assertion.
  const middles = upToNextEntry(box, found.slots).letterPlaces!;
  return { places: middles.map((x) => turnPoint([x, y], oppositeTurn(turn))), century };
}

/**
 * Upright as the page is seen, with the click at about half the height of its letters. `places` are for one letter
 * each: borders would cross a text that is written over them.
 */
export async function drawFillText(
  doc: PDFDocument,
  { page, start }: Place,
  text: string,
  size: number,
  { places, century }: LetterPlaces = { places: [] },
): Promise<void> {
  const style = { font: { family: 'sans', bold: false, italic: false } as const, size, color: INK.ink };
  const angle = pageRotation(doc.getPage(page - 1));
  // The count is taken after this split, not from the raw text: `03.04.2026` becomes eight letters
  // and so fits eight boxes.
  const letters = lettersForBoxes(text, places.length, century);
  // A single letter, or more letters than places, is written as ordinary text instead. Nine
  // letters for eight boxes therefore stay together at the click, and none is lost.
  if (letters.length > 1 && letters.length <= places.length)
    return writeLetters(doc, page, places, letters, style, angle, letters.map(randomId));
  // Moves the baseline down as the reader sees it, which is another direction in page coordinates
  // for each turn. With size 12 the drop is 4.2: a click at (100, 200) gives (100, 195.8) unturned
  // and (104.2, 200) at 90 degrees.
  const [drop, turn] = [0.35 * size, (angle * Math.PI) / 180];
  const baseline = [start[0] + drop * Math.sin(turn), start[1] - drop * Math.cos(turn)] as const;
  // Takes the page counted from 0, while `writeLetters` above takes it counted from 1.
  await addOwnText(doc, page - 1, baseline, text, style, angle);
}

/**
 * One edit to make; the three commands below each set exactly one of `signature`, `text` and
 * `mark`.
 */
interface Filling {
  label: string;
  place: Place;
  /** One of them. */
  signature?: SavedSignature;
  text?: { text: string; size: number };
  mark?: keyof typeof MARKS;
}

/** `onDrawn` is given the rectangle that a picture was fitted into. */
const fillIn = lastingEdit(
  'filling',
  (documentId, { label, place, signature, text, mark }: Filling, onDrawn?: (target: readonly number[]) => void) =>
    editDocument(documentId, label, async (doc) => {
      // Called while the edit is still running, so the rectangle alone doesn't tell that the edit
      // succeeded.
      if (signature) onDrawn?.(await drawSignatureImage(doc, place, signature));
      // The boxes are looked up through the open document's record, not in the `doc` being edited.
      if (text)
        await drawFillText(doc, place, text.text, text.size, await letterPlacesAt(documentId, place, text.size));
      if (!mark) return;
      const page = pageToDrawOn(doc, place.page);
      // Centred on the press; the pick's rectangle plays no part for marks.
      drawTickOrCross(page, mark, centeredRect(page, place.start, MARK_SIZE, MARK_SIZE), INK.ink);
    }),
);

/**
 * Copies just the four fields that a filling needs and leaves out whatever else the pick carries.
 */
const placeOf = ({ page, start, rect, click }: PlacePick): Place => ({ page, start, rect, click });

/**
 * Arms the placing mode and returns at once; the drawing happens in `onPlace`. Unlike the two
 * commands below it doesn't ask for a sticky mode.
 */
export function placeSignatureImage(documentId: string, saved: SavedSignature): void {
  const { hint, edit } = SIGNATURE_KINDS[saved.kind];
  const onPlace = async (asked: PlacePick) => {
    // The pick that comes back replaces the asked one from here on, for drawing as well as for
    // selecting, since the two must agree on the page and the spot.
    const { pick, told } = await onSignatureLine(getDocument(documentId), asked);
    // Overwritten with the rectangle really used. After a click the pick's own rectangle doesn't
    // have the picture's size, so selecting by it would miss the picture.
    let target: readonly number[] = pick.rect;
    const isDone = await fillIn(documentId, { label: edit, place: placeOf(pick), signature: saved }, (drawn) => {
      target = drawn;
    });
    // Without a finished edit there is no picture to select, and the message would speak of
    // something that didn't happen.
    if (!isDone) return;
    selectPlacedImage(documentId, pick.page, target);
    if (told) notify.info(told);
  };
  setPlacementMode(documentId, { mode: 'drag', fitsClick: true, preview: 'rect', hint, onPlace });
}

export function placeTextByClick(documentId: string, label: string, text: string, size: number): void {
  const hint = forPointer(
    'Auf die Stellen klicken, an denen der Text stehen soll. Esc beendet.',
    'Auf die Stellen tippen, an denen der Text stehen soll.',
  );
  // Runs for each click while the mode lasts, and every click is an edit of its own. Nobody waits
  // for the result, as there is nothing to select afterwards.
  const onPlace = (pick: PlacePick) => void fillIn(documentId, { label, place: placeOf(pick), text: { text, size } });
  setPlacementMode(documentId, { mode: 'click', sticky: true, leavesFields: true, hint, onPlace });
}

/**
 * Works like the text command, with label and hint taken from `MARKS`, so a new kind needs an
 * entry there and a shape in `drawTickOrCross`.
 */
export function placeMarkByClick(documentId: string, kind: keyof typeof MARKS): void {
  const { label, hint } = MARKS[kind];
  const onPlace = (pick: PlacePick) => void fillIn(documentId, { label, place: placeOf(pick), mark: kind });
  setPlacementMode(documentId, { mode: 'click', sticky: true, leavesFields: true, hint, onPlace });
}
