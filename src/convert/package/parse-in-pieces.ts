/** Parses endless lists of rows piece by piece: a browser parses a text in one go, and holds the window that long. */

import { parseXml } from '../../formats/xml.ts';
import { breathe } from '../../pdf/pause.ts';

/** In characters; parsed within a frame or two. */
const PIECE = 250_000;

/** What holds the rows of a sheet, or the texts of all its cells. */
const LISTS = /<((?:[\w.-]+:)?)(sheetData|sst|table)(?:\s[^>]*)?>/g;
const ITEMS: Record<string, string> = { sheetData: 'row', sst: 'si', table: 'table-row' };
const FIRST_TAG = /<([\w.:-]+)(?:\s[^>]*)?>/;
/** Stands for the rows until they are parsed. */
const MARK = 'rows-of-this-list';

/** Where such a list's items stand in the text. */
interface Stretch {
  start: number;
  end: number;
  itemEnd: string;
}

function longLists(text: string): Stretch[] {
  const found: Stretch[] = [];
  for (const { index, 0: tag, 1: prefix, 2: name } of text.matchAll(LISTS)) {
    if (index < (found.at(-1)?.end ?? 0) || tag.endsWith('/>')) continue;
    const item = `${prefix}${ITEMS[name]}`;
    const itemEnd = `</${item}>`;
    const start = text.indexOf(`<${item}`, index + tag.length);
    const end = text.lastIndexOf(itemEnd, text.indexOf(`</${prefix}${name}>`, index)) + itemEnd.length;
    if (start > 0 && end - start > PIECE) found.push({ start, end, itemEnd });
  }
  return found;
}

/** Undefined for a text without long lists, and for one that only the whole parser can judge. */
export async function parseInPieces(text: string): Promise<Element | undefined> {
  const lists = longLists(text);
  const root = FIRST_TAG.exec(text);
  if (lists.length === 0 || !root) return undefined;
  let rest = '';
  let at = 0;
  for (const { start, end } of lists) {
    rest += `${text.slice(at, start)}<${MARK}/>`;
    at = end;
  }
  const whole = parseXml(rest + text.slice(at));
  const marks = Array.from(whole?.getElementsByTagNameNS('*', MARK) ?? []);
  if (marks.length !== lists.length) return undefined;
  for (const [index, { start, end, itemEnd }] of lists.entries()) {
    for (let from = start; from < end; ) {
      await breathe();
      const last = text.indexOf(itemEnd, from + PIECE);
      const next = last < 0 || last > end ? end : last + itemEnd.length;
      // With the names that the root declares. Rows in groups may not fit into one piece.
      const piece = parseXml(`${root[0]}${text.slice(from, next)}</${root[1]}>`);
      if (!piece) return undefined;
      marks[index].before(...piece.children);
      from = next;
    }
    marks[index].remove();
  }
  return whole;
}
