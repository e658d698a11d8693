/** How wide text is on the screen, and the size that fits into a cell. */

import type { FontStyle } from '../../pdf/fonts/standard-fonts.ts';
import { unkernedWidth } from '../../pdf/text/unkerned-width.ts';
import { wrapText } from '../../pdf/text/wrap-text.ts';
import { editToolStore } from '../edit-tool-store.ts';
import { EDITOR_FONT_STACKS } from '../rich-text/editor-tables.ts';
import type { TextDraft } from './draft-layout.ts';
import { isTall, placementAsRead, type TextPlacement } from './text-placement.ts';

let measuring: CanvasRenderingContext2D | null = null;

/** Pixels, as in the editing box; 0 where the platform can't measure. */
export function measureWidth(text: string, cssFont: string): number {
  measuring ??= document.createElement('canvas').getContext('2d');
  if (!measuring) return 0;
  measuring.font = cssFont;
  return unkernedWidth(measuring, text);
}

export function widestWordWidth(text: string, cssFont: string): number {
  return Math.max(0, ...text.split(/\s+/).map((word) => measureWidth(word, cssFont)));
}

const baselines = new Map<string, number>();

/** How far below the top of a line its baseline runs. Browsers round here, so a real line is asked. */
export function baselineInLine(cssFont: string, lineHeight: number): number {
  const key = `${lineHeight} ${cssFont}`;
  const known = baselines.get(key);
  if (known !== undefined) return known;
  const line = document.createElement('div');
  const mark = document.createElement('span');
  line.style.cssText = `position:fixed;visibility:hidden;white-space:pre;font:${cssFont.replaceAll('"', "'")}`;
  line.style.lineHeight = `${lineHeight}px`;
  mark.style.display = 'inline-block';
  line.append('x', mark);
  document.body.append(line);
  const baseline = mark.getBoundingClientRect().bottom - line.getBoundingClientRect().top;
  line.remove();
  if (baselines.size > 200) baselines.clear();
  baselines.set(key, baseline);
  return baseline;
}

export function fontShorthand({ bold, italic }: Omit<FontStyle, 'family'>, sizePx: number, stack: string): string {
  return `${italic ? 'italic ' : ''}${bold ? 700 : 400} ${sizePx}px ${stack}`;
}

/** As new text will stand on the page: what a PDF's standard fonts lack comes from others of the same look. */
export function draftFont(font: FontStyle, sizePx: number): string {
  return fontShorthand(font, sizePx, EDITOR_FONT_STACKS[font.family]);
}

/** Width in pixels of the draft's widest line. */
export function measureDraftWidth(draft: TextDraft, sizePx: number): number {
  const font = draftFont(draft, sizePx);
  return Math.max(...draft.text.split('\n').map((line) => measureWidth(line, font)));
}

/** The largest size at which the wrapped text ends within `depth` below its first baseline. */
function sizeForHeight(draft: TextDraft, width: number, depth: number): number {
  const fits = (size: number) => {
    const font = draftFont(draft, size);
    const lines = wrapText(draft.text, (line) => measureWidth(line, font), width).length;
    return ((lines - 1) * draft.leading + 0.25) * size <= depth;
  };
  let { size } = draft;
  while (size > 5 && !fits(size)) size = Math.max(5, size - 0.5);
  return size;
}

/** The size to write with: text that would leave its cell gets smaller, in half points down to 5. */
export function fittedTextSize(draft: TextDraft, placement: TextPlacement): number {
  const { x, y, cell } = placementAsRead(placement);
  if (!cell || !draft.text || !editToolStore.getState().autoSize || placement.slot?.letterPlaces) return draft.size;
  if (draft.width && isTall(placement)) return sizeForHeight(draft, draft.width, y - cell.y1);
  // What is centred in a low cell has a width to stand in, but no room for a second line.
  const room = draft.width ? draft.width - 0.5 : cell.x2 - x - 2;
  const widest = measureDraftWidth(draft, draft.size);
  if (widest <= room || room <= 0) return draft.size;
  return Math.max(5, Math.floor(((draft.size * room) / widest) * 2) / 2);
}
