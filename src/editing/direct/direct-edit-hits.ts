/** What a pointer on a page means for direct editing. Every test gives null when there is nothing. */

import { boxContains } from '../../forms/detection/word-boxes.ts';
import { loadPageSlots, type PageSlots } from '../../forms/slots/page-slots.ts';
import { openSlot, type Slot, slotAt, tickNear } from '../../forms/slots/slot.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { isTextEntryTarget } from '../../ui/shortcut.ts';
import { FINGER_TARGET } from '../../ui/taps.ts';
import { getPageView, getViewer, type PageView, pixelsPerPoint } from '../../viewer/registry.ts';
import type { PageHit } from '../../viewer/selection/page-hit.ts';
import { caretRangeAt } from '../../viewer/selection/selection.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { loadPageTextLines, type PageTextLines } from '../existing-text/page-text-lines.ts';
import { NOT_IN_PAGE } from '../existing-text/reading/line-letters.ts';
import { TextEditError } from '../existing-text/run-tools.ts';
import { explainFailedEdit } from '../line-editor/line-edit.ts';
import { lineAtPoint } from '../line-editor/line-screen-box.ts';
import { ownTextAtPoint } from '../own-text/own-text-hits.ts';
import { groupStart, upToNextEntry } from '../placement/letter-row.ts';
import { placementAt, type TextPlacement } from '../placement/text-placement.ts';
import { entryAt } from '../placement/written-entry.ts';
import { openLines, openPlacement } from '../text-editors/open-text.ts';
import { caretInOwnText, nearestWord, wordAtSelection } from './word-at-selection.ts';

/** They lie over the text that they mark and take its pointer. */
const TEXT_MARKS = ['highlight', 'underline', 'squiggly', 'strikeout'].map((kind) => `.${kind}Annotation`).join();

/** Fields and open editors keep their own pointer. */
export function isEntry({ target }: Pick<Event, 'target'>): boolean {
  return target instanceof Element && isTextEntryTarget(target);
}

/** Whether a pointer means the text of the page. Links, fields and notes above it keep their own clicks. */
export function isOnText(target: EventTarget | null): target is Element {
  return target instanceof Element && target.closest(`.textLayer, ${TEXT_MARKS}`) !== null;
}

/** The caret's place in the text of the page, also beneath marks. */
export function textCaretAt(event: Pick<MouseEvent, 'clientX' | 'clientY' | 'target'>): Range | null {
  const layer = event.target instanceof Element ? event.target.closest<HTMLElement>('.annotationLayer') : null;
  if (!layer) return caretRangeAt(event);
  const { visibility } = layer.style;
  layer.style.visibility = 'hidden';
  const caret = caretRangeAt(event);
  layer.style.visibility = visibility;
  return caret;
}

export function viewOfHit(documentId: string, { page }: PageHit): PageView | undefined {
  return getPageView(getViewer(documentId), page);
}

/** The hit in points of the page. */
export function pointOfHit(documentId: string, hit: PageHit): [x: number, y: number] | null {
  const view = viewOfHit(documentId, hit);
  return view ? (view.viewport.convertToPdfPoint(hit.x, hit.y) as [number, number]) : null;
}

export async function slotsAtHit(documentId: string, { page }: PageHit): Promise<PageSlots | null> {
  const record = getDocument(documentId);
  return record ? loadPageSlots(record, page).catch(() => null) : null;
}

/** A slot that a click can fill or tick. */
export async function openSlotAt(documentId: string, hit: PageHit): Promise<Slot | null> {
  const point = pointOfHit(documentId, hit);
  const slots = await slotsAtHit(documentId, hit);
  const slot = point && slots && openSlot(slotAt(slots.slots, ...point));
  if (!slot) return null;
  const record = getDocument(documentId);
  // A line reaches up to the entry on the one above.
  if (!boxContains(slot, ...point) && record && (await entryAt(record, hit.page, point).catch(() => null))) return null;
  return upToNextEntry(groupStart(slot, slots.slots), slots.slots);
}

/** What stands written where a click could else fill. The caret goes between the pressed letters, or behind them all. */
export async function entryAtHit(documentId: string, hit: PageHit, pressed: Range | null) {
  const [record, point] = [getDocument(documentId), pointOfHit(documentId, hit)];
  const entry = record && point && (await entryAt(record, hit.page, point).catch(() => null));
  if (!entry) return null;
  const node = ownTextAtPoint([entry], point) && pressed?.startContainer;
  const [shown, offset] = node instanceof Text ? [node.data, pressed!.startOffset] : ['', 0];
  return { ...entry, caret: caretInOwnText(entry.text.text, shown, offset) };
}

/** A printed tick box that a finger means, also when it comes down beside it. */
export async function tickAtTap(documentId: string, hit: PageHit): Promise<Slot | null> {
  const [view, point] = [viewOfHit(documentId, hit), pointOfHit(documentId, hit)];
  const slots = await slotsAtHit(documentId, hit);
  if (!view || !point || !slots) return null;
  return tickNear(slots.slots, ...point, FINGER_TARGET / pixelsPerPoint(view.viewport));
}

export interface LineHit {
  line: TextLine;
  paragraph: TextLine[];
  text: PageTextLines;
  view: PageView;
}

export async function lineAtHit(documentId: string, hit: PageHit): Promise<LineHit | null> {
  const record = getDocument(documentId);
  const view = viewOfHit(documentId, hit);
  if (!record || !view) return null;
  const text = await loadPageTextLines(record, hit.page);
  const found = lineAtPoint(view.viewport, text.lines, [hit.x, hit.y], text.barriers);
  return found && { ...found, text, view };
}

interface Preselection {
  /** Text to select in the editor. */
  select?: string;
  /** A caret whose word is selected. */
  caret?: Range | null;
  /** That word as it was pressed. The caret is lost when an edit draws the page anew meanwhile. */
  word?: string;
}

/** Never all of the text for a word that was pressed: what is typed right after it would take the place of everything. */
function pressedWord({ caret = null, word }: Preselection, hit: PageHit, { line, paragraph, text, view }: LineHit) {
  const found = wordAtSelection(caret, paragraph, text.items, text.elements) ?? undefined;
  const shown = paragraph.map((each) => each.text).join(' ');
  if (!word || (found && shown.slice(...found).includes(word))) return found;
  const [x, y] = view.viewport.convertToPdfPoint(hit.x, hit.y);
  const along = line.dir[0] * (x - line.origin[0]) + line.dir[1] * (y - line.origin[1]);
  const above = paragraph.slice(0, paragraph.indexOf(line)).reduce((length, each) => length + each.text.length + 1, 0);
  const offset = above + (along / line.width) * line.text.length;
  return nearestWord(shown, word, offset) ?? found ?? ([shown.length, shown.length] as const);
}

/** Opens the paragraph at a hit, or its only line. */
export async function openLineAt(documentId: string, hit: PageHit, preselection: Preselection = {}): Promise<void> {
  const { select, caret } = preselection;
  const found = await lineAtHit(documentId, hit).catch(explainFailedEdit);
  const isOnLetters =
    caret?.startContainer.parentElement?.matches('.textLayer span:hover') && caret.startContainer.textContent?.trim();
  if (found === null && (select || isOnLetters)) explainFailedEdit(new TextEditError(NOT_IN_PAGE));
  if (!found) return;
  const { line, paragraph, text } = found;
  const selectAt = pressedWord(preselection, hit, found);
  getSelection()?.removeAllRanges();
  await openLines({
    documentId,
    page: hit.page,
    lines: paragraph,
    line,
    items: text.items,
    paragraph: paragraph.length > 1,
    select,
    selectAt,
  });
}

/** Where typing begins for a hit; without slots that is the point itself. */
async function placementForHit(documentId: string, hit: PageHit): Promise<TextPlacement | null> {
  const point = pointOfHit(documentId, hit);
  const slots = await slotsAtHit(documentId, hit);
  const angle = viewOfHit(documentId, hit)?.pdfPageRotate;
  return point && placementAt(documentId, slots, hit.page, ...point, angle);
}

export async function openPlacementAt(documentId: string, hit: PageHit): Promise<void> {
  const place = await placementForHit(documentId, hit);
  if (place) openPlacement(place);
}
