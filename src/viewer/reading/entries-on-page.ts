/** What people have entered on a page, in its text: the engine tells only what the page itself holds. */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { median } from '../../formats/arithmetic.ts';
import { type EngineField, isFieldTicked } from '../../pdf/engine-fields.ts';
import type { Box, Rect } from '../../pdf/geometry/rect.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { oppositeTurn, pageTurn, turnBox, turnItem } from '../../pdf/text/page-turn.ts';
import { type NewEntry, shownInField } from '../../pdf/text/typed-text.ts';
import { currentInput, drawnInput, storageOf } from '../../workspace/documents/pending-input.ts';

/**
 * In the page's coordinates, where y grows upwards: `y2` is the upper edge.
 */
interface Entry extends Box {
  text: string;
  /** Its text begins at the top instead of standing in the middle. */
  fromTop: boolean;
}

const boxOf = ([x1, y1, x2, y2]: Rect): Box => ({ x1, y1, x2, y2 });

/** Text boxes that the engine has yet to write, and the ids of those in the file that they replace. */
function drawnTextBoxes(proxy: PDFDocumentProxy, pageIndex: number): { entries: Entry[]; replaced: Set<string> } {
  // Each drawing is kept as JSON and counts its page from 0, while the engine's page numbers begin
  // at 1.
  const drawings = [...drawnInput(currentInput(proxy)).values()]
    .map((text) => JSON.parse(text))
    .filter((drawing) => drawing.pageIndex === pageIndex);
  // `replaced` also holds the ids of deleted drawings: the text box in the file then disappears
  // without a new one in its place.
  return {
    entries: drawings
      .filter(({ value, deleted }) => typeof value === 'string' && !deleted)
      .map(({ value, rect }) => ({ ...boxOf(rect), text: value, fromTop: true })),
    replaced: new Set(drawings.map(({ id }) => id)),
  };
}

/**
 * Collects text and ticks apart, since a tick becomes a sign only once its place among the text is
 * known. What was typed and not yet saved goes before the value in the file.
 */
async function readEntries(proxy: PDFDocumentProxy, page: PDFPageProxy) {
  const annotations: EngineField[] = await page.getAnnotations();
  const { entries, replaced } = drawnTextBoxes(proxy, page.pageNumber - 1);
  const ticks: (Box & { ticked: boolean })[] = [];
  for (const annotation of annotations) {
    const { id, subtype, fieldType, rect, checkBox, radioButton, hidden, password, textContent = [] } = annotation;
    const typed = storageOf(proxy).getRawValue(id) as NewEntry | undefined;
    if (hidden || replaced.has(id)) continue;
    if (subtype === 'FreeText') entries.push({ ...boxOf(rect), text: textContent.join(' '), fromTop: true });
    if (subtype !== 'Widget') continue;
    // An empty box is kept as well, as it is an answer too. A typed value counts only if it is a
    // boolean; otherwise the state in the file holds.
    if (checkBox || radioButton) {
      ticks.push({
        ...boxOf(rect),
        ticked: typeof typed?.value === 'boolean' ? typed.value : isFieldTicked(annotation),
      });
    } else if ((fieldType === 'Tx' || fieldType === 'Ch') && !password) {
      // Password fields are left out by the condition above, so that what they hold is neither
      // shown nor read aloud.
      entries.push({ ...boxOf(rect), text: shownInField(annotation, typed), fromTop: !!annotation.multiLine });
    }
  }
  return { entries: entries.filter(({ text }) => text.trim()), ticks };
}

/** Of a page without text. */
const USUAL_SIZE = 10;
/** In text sizes. */
const LINE_HEIGHT = 1.4;
const MIDDLE = 0.35;

/** In the size of the page's own text, as only its place matters. */
function itemOf({ text, fromTop, x1, y1, x2, y2 }: Entry, size: number): PageTextItem {
  // A single line stands in the middle of its field: for size 10 and a field from 500 to 518, the
  // baseline is 518 - 9 - 3.5 = 505.5. In a taller box that is filled from the top, only the first
  // line counts: with its top at 600, the baseline is 600 - 7 - 3.5 = 589.5.
  const lineHeight = fromTop ? Math.min(y2 - y1, LINE_HEIGHT * size) : y2 - y1;
  const transform = [size, 0, 0, size, x1, y2 - lineHeight / 2 - MIDDLE * size];
  return { str: text.replace(/\s+/g, ' ').trim(), transform, width: x2 - x1, height: size, fontName: '' };
}

/** The page's text with each entry beside its label. */
export async function withEntries(
  items: readonly PageTextItem[],
  page: PDFPageProxy,
  proxy: PDFDocumentProxy,
): Promise<readonly PageTextItem[]> {
  const { entries, ticks } = await readEntries(proxy, page);
  // Most of the modules below are of use only if something was entered, so they are loaded after
  // this check.
  if (entries.length + ticks.length === 0) return items;
  const [{ signOf, withTickSigns }, { joinEntries }, { isNearerToTextBefore }, { textSize }] = await Promise.all([
    import('../../pdf/text/tick-signs.ts'),
    import('../../pdf/text/join-entries.ts'),
    import('../../pdf/text/entry-labels.ts'),
    import('../../pdf/text/text-item-quad.ts'),
  ]);
  const turn = pageTurn(page.rotate);
  // Blank items don't count towards the median, as they would blur the size of the real text.
  const size = median(items.filter(({ str }) => str.trim()).map(textSize)) ?? USUAL_SIZE;
  // From here on, everything is compared in the turned position, the entries and ticks too. The
  // last step turns the joined text back, so callers get the coordinates that they passed in.
  const seen = items.map((item) => turnItem(item, turn));
  const boxes = ticks.map((tick) => turnBox(tick, turn));
  const signs = boxes.map((box) => itemOf({ ...box, text: signOf(box), fromTop: false }, size));
  const isAnswer = signs.map((sign) => isNearerToTextBefore(sign, seen));
  // Each tick goes one of two ways by `isAnswer`: here as a box, or below as a written sign that
  // is joined like an entry. Sharing the same index keeps any tick from showing up twice.
  const own = withTickSigns(seen, { fields: boxes.filter((_, index) => !isAnswer[index]), drawn: [] });
  const written = [
    ...entries.map((entry) => itemOf(turnBox(entry, turn), size)),
    ...signs.filter((_, index) => isAnswer[index]),
  ];
  return joinEntries(own, written).map((item) => turnItem(item, oppositeTurn(turn)));
}
