/** The words beneath highlights and lines that say nothing themselves: away from the document these are all they mean. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { quadRect } from '../../../pdf/geometry/quad.ts';
import type { Rect } from '../../../pdf/geometry/rect.ts';
import { measuredTextItems } from '../../../pdf/text/measured-text-items.ts';
import { joinBlockLines } from '../../../pdf/text/page-blocks.ts';
import { indexTextItems, type PageText } from '../../../pdf/text/text-index.ts';
import { textItemQuad } from '../../../pdf/text/text-item-quad.ts';
import type { CommentItem } from '../comment-item.ts';

const MARKS = ['Highlight', 'Underline', 'Squiggly', 'StrikeOut'];

function areasOf({ quadPoints = [] }: CommentItem): Rect[] {
  return Array.from({ length: Math.floor(quadPoints.length / 8) }, (_, index) =>
    quadRect(quadPoints.slice(8 * index, 8 * index + 8)),
  );
}

/** The letters whose middle lies in one of the areas, as flowing text, with a blank for what lies between them. */
function wordsIn({ text, spans }: PageText, areas: readonly Rect[]): string {
  let words = '';
  let end = 0;
  for (const { start, item } of spans) {
    for (let at = 0; at < item.str.length; at++) {
      const [x1, y1, x2, y2] = quadRect(textItemQuad(item, at, at + 1));
      const [x, y] = [(x1 + x2) / 2, (y1 + y2) / 2];
      if (!areas.some((area) => x >= area[0] && x <= area[2] && y >= area[1] && y <= area[3])) continue;
      if (start + at > end) words += text.slice(end, start + at).includes('\n') ? '\n' : ' ';
      words += text[start + at];
      end = start + at + 1;
    }
  }
  return joinBlockLines(words.split('\n'));
}

/** The threads, with the marked words in quotation marks where a comment has no text. */
export async function withMarkedWords(
  proxy: PDFDocumentProxy,
  threads: readonly CommentItem[],
): Promise<readonly CommentItem[]> {
  const pages = new Map<number, PageText>();
  const told: CommentItem[] = [];
  for (const thread of threads) {
    const isSilent = MARKS.includes(thread.subtype) && !thread.contents.trim();
    if (isSilent && !pages.has(thread.page))
      pages.set(thread.page, indexTextItems(await measuredTextItems(await proxy.getPage(thread.page))));
    const words = isSilent ? wordsIn(pages.get(thread.page)!, areasOf(thread)) : '';
    told.push(words ? { ...thread, contents: `„${words}“` } : thread);
  }
  return told;
}
