/** Parses endless lists of rows piece by piece: a browser parses a text in one go, and holds the window that long. */

import { parseXml } from '../../formats/xml.ts';
import { breathe } from '../../pdf/pause.ts';

/** In characters; parsed within a frame or two. */
const PIECE = 250_000;

/** The lists of cells and of texts in a spreadsheet, and what they consist of. */
const LIST = /<((?:[\w.-]+:)?)(sheetData|sst)(?:\s[^>]*)?>/;
const ITEMS: Record<string, string> = { sheetData: 'row', sst: 'si' };
const FIRST_TAG = /<([\w.:-]+)(?:\s[^>]*)?>/;

/** Undefined for a text without such a list, and for one that only the whole parser can judge. */
export async function parseInPieces(text: string): Promise<Element | undefined> {
  const list = LIST.exec(text);
  const root = FIRST_TAG.exec(text);
  if (!list || !root || list[0].endsWith('/>')) return undefined;
  const [, prefix, name] = list;
  const start = list.index + list[0].length;
  const end = text.lastIndexOf(`</${prefix}${name}>`);
  const whole = end < start ? undefined : parseXml(text.slice(0, start) + text.slice(end));
  const target = whole?.getElementsByTagNameNS('*', name)[0];
  if (!target) return undefined;
  const itemEnd = `</${prefix}${ITEMS[name]}>`;
  for (let at = start; at < end; ) {
    await breathe();
    const last = text.indexOf(itemEnd, at + PIECE);
    const next = last < 0 || last > end ? end : last + itemEnd.length;
    // With the names that the root declares.
    const piece = parseXml(`${root[0]}${text.slice(at, next)}</${root[1]}>`);
    if (!piece) return undefined;
    target.append(...piece.children);
    at = next;
  }
  return whole;
}
