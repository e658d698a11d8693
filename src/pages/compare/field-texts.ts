/** What stands in a page's form fields. The engine leaves it out of the page's text. */

import type { PDFPageProxy } from 'pdfjs-dist';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';

interface EngineField {
  subtype?: string;
  /** "Tx" for text, "Ch" for a choice. */
  fieldType?: string;
  fieldValue?: string | string[] | null;
  password?: boolean;
  rect: [x1: number, y1: number, x2: number, y2: number];
}

type Piece = Pick<PageTextItem, 'str' | 'hasEOL'>;

/** The page's text with each value behind the words that stand left of it, else at the end. */
export async function withFieldTexts(page: PDFPageProxy, items: readonly PageTextItem[]): Promise<Piece[]> {
  const fields = page.isPureXfa ? [] : ((await page.getAnnotations()) as EngineField[]);
  const behind = new Map<number, string[]>();
  for (const { subtype, fieldType, fieldValue, password, rect } of fields) {
    const value = [fieldValue ?? []].flat().join(' ').trim();
    if (subtype !== 'Widget' || !value || password || (fieldType !== 'Tx' && fieldType !== 'Ch')) continue;
    const [x1, y1, , y2] = rect;
    const label = items.findLastIndex(
      ({ str, transform: [, , , , x, y] }) => str.trim() && x < x1 && y > y1 - 2 && y < y2,
    );
    const at = label < 0 ? items.length - 1 : label;
    behind.set(at, [...(behind.get(at) ?? []), value]);
  }
  const values = (at: number) => (behind.get(at) ?? []).map((value): Piece => ({ str: ` ${value} ` }));
  return [...values(-1), ...items.flatMap((item, index) => [item, ...values(index)])];
}
