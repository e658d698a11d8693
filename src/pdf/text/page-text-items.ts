/**
 * The one reader of the engine's text items. It asks for them exactly as the text layer on the screen does, so that
 * the item at index n is also the nth text span of the page's text layer, and offsets in their strings agree.
 */

import type { PDFPageProxy } from 'pdfjs-dist';
import type { Point } from '../geometry/matrix.ts';
import { endLines } from './line-ends.ts';

/** A piece of text as the engine reports it: part of a word, a few words, or only the blank between two. */
export interface PageTextItem {
  str: string;
  /** [a, b, c, d, e, f]: (e, f) is the start of the baseline on the page, (a, b) its direction, (c, d) the size. */
  transform: number[];
  /** Along the text direction, in points. */
  width: number;
  height: number;
  /** The engine's own name of the font, a key of the page's text styles. */
  fontName: string;
  /** "ltr", "rtl" or "ttb". */
  dir?: string;
  /** Whether a line ends after this item. */
  hasEOL?: boolean;
  /** How far its letters are set apart, as a share of the text size; only where that is more than usual. */
  letterGap?: number;
  /** It was entered into a form, beside its label. */
  isAnswer?: boolean;
  /**
   * Where each UTF-16 position of `str` starts, as a share (0 to 1) of the width; one entry more than `str` is long.
   * Only measured items carry it (`measuredTextItems`).
   */
  letterStops?: readonly number[];
  /** Beside `letterStops`: where each letter ends, before any space set between it and the next. */
  letterEnds?: readonly number[];
  /**
   * Only in measured items of hidden text, as recognition lays it over a picture: where the blank behind a word ends, by
   * the position at which the word does. Much of it is as wide as its word in the picture only together with that blank.
   */
  wordReach?: readonly (number | undefined)[];
  /**
   * For each character: how far it stands above the item's baseline. Only in measured items of hidden text, as the lines
   * of a scan may lie askew, and where letters climb beside the direction in which they stand.
   */
  letterRises?: readonly number[];
  /** Only in items measured with it: for each character, the corners around what it paints on the page. */
  letterInk?: readonly (readonly Point[] | undefined)[];
  /** Only in measured items: the width of the blank drawn behind the last letter, as a share of the text size. */
  endBlank?: number;
}

interface PageTextStyle {
  /** A CSS family: "serif", "sans-serif" or "monospace". */
  fontFamily: string;
  /** Shares of the text size above and below the baseline. */
  ascent: number;
  descent: number;
  vertical: boolean;
}

interface PageTextContent {
  items: readonly PageTextItem[];
  /** By `fontName` of the items. */
  styles: Readonly<Record<string, PageTextStyle>>;
}

interface ReadTextContent extends PageTextContent {
  /** Holds no text, or only what is added to scans too: running heads, page numbers and the like. */
  isBare: boolean;
}

const contents = new WeakMap<PDFPageProxy, Promise<PageTextContent>>();

/** The page's text items with the styles of their fonts; read once per page. The page of an XFA form has none. */
export function pageTextContent(page: PDFPageProxy): Promise<PageTextContent> {
  let content = contents.get(page);
  if (!content) {
    content = page.isPureXfa ? Promise.resolve({ items: [], styles: {} }) : readTextContent(page);
    contents.set(page, content);
    // A page that could not be read may be readable the next time, for instance after its document was reloaded.
    content.catch(() => contents.delete(page));
  }
  return content;
}

/** The page's text items in content order. */
export async function pageTextItems(page: PDFPageProxy): Promise<readonly PageTextItem[]> {
  return (await pageTextContent(page)).items;
}

/** Leaves out what the file marks as not being part of its text, such as running heads and page numbers. */
function withoutArtifacts<T extends object>(items: readonly T[]): T[] {
  const open: boolean[] = [];
  return items.filter((item) => {
    if (!('type' in item)) return !open.includes(true);
    if (item.type === 'endMarkedContent') open.pop();
    else open.push('tag' in item && item.tag === 'Artifact');
    return false;
  });
}

/** In characters. What is longer is text, however the file marks it. */
const LONGEST_MARKS = 300;

function isBarePage(items: readonly object[]): boolean {
  const lettersIn = (some: readonly object[]) =>
    some.reduce((sum, item) => sum + ('str' in item ? `${item.str}`.replace(/[^\p{L}\p{N}]/gu, '').length : 0), 0);
  return lettersIn(withoutArtifacts(items)) === 0 && lettersIn(items) <= LONGEST_MARKS;
}

/**
 * Reads the items anew and keeps nothing: for who goes through whole documents and needs only their letters. Those of
 * XFA forms come without a place.
 */
export async function readTextContent(page: PDFPageProxy, { artifacts = true } = {}): Promise<ReadTextContent> {
  const { items, styles } = await page.getTextContent({ includeMarkedContent: true, disableNormalization: true });
  const texts = (artifacts ? items : withoutArtifacts(items)).filter((item) => 'str' in item);
  return {
    items: page.isPureXfa ? texts.map((text) => ({ ...text, hasEOL: true })) : endLines(texts),
    styles: styles as Record<string, PageTextStyle>,
    isBare: isBarePage(items),
  };
}
