/** Reads a version for the comparison, in one pass: its page texts, and the same text with its styles. */

import { AnnotationMode, normalizeUnicode, OPS, type PDFDocumentProxy } from 'pdfjs-dist';
import { withoutSubsetTag } from '../../pdf/fonts/subset-tag.ts';
import { loadedFont, waitForFonts } from '../../pdf/text/loaded-fonts.ts';
import { knownTexts } from '../../pdf/text/numbered-fonts.ts';
import { type PageTextItem, readTextContent } from '../../pdf/text/page-text-items.ts';
import { joinTextItems } from '../../viewer/search/page-text.ts';
import { withFieldTexts } from './field-texts.ts';
import { findFootnotes } from './footnotes.ts';
import { withMarginsInPlace } from './margins-in-place.ts';
import { withRaisedNumbers } from './raised-numbers.ts';
import { findStruckText } from './struck-text.ts';
import { STRUCK, type StyledText } from './text-changes.ts';

export interface VersionText {
  /** Of each page. Form feeds stand before and behind its footnotes. */
  texts: string[];
  styled: StyledText[];
  /** Pages with words whose letters nobody knows. These words are missing in the texts. */
  incomplete: number[];
  /** Pages without text, or with no more than what is added to scans: a running head, a page number. */
  bare: number[];
}

interface EngineFont {
  name?: string;
  bold?: boolean;
  italic?: boolean;
}

const PAGES_AT_ONCE = 8;

/** Gives the style for a size: "Arial, 10,5 pt, fett". */
function styleOfFont(id: string, font: EngineFont | undefined): (size: number) => string {
  // The engine's ids begin with the number of the document, which would make the same font two.
  const name = withoutSubsetTag(font?.name || id.replace(/^g_d\d+_/, ''));
  const family = name.split(/[-,]/)[0].replace(/(MT|PS)$/, '') || 'Unbekannte Schrift';
  const bold = font?.bold || /bold|black|heavy|demi/i.test(name) ? ', fett' : '';
  const italic = font?.italic || /italic|oblique/i.test(name) ? ', kursiv' : '';
  return (size) => `${family}, ${String(Math.round(size * 2) / 2).replace('.', ',')} pt${bold}${italic}`;
}

const INVISIBLE = 3;

/** The ids of the fonts that only recognised text has, which lies unseen over its scan: nobody chose their look. */
function hiddenFonts({ fnArray, argsArray }: { fnArray: number[]; argsArray: unknown[][] }): Set<string> {
  const hidden = new Set<string>();
  const seen = new Set<string>();
  const saved: { font: string; mode: number }[] = [];
  let now = { font: '', mode: 0 };
  for (const [index, operator] of fnArray.entries()) {
    if (operator === OPS.save) saved.push(now);
    else if (operator === OPS.restore) now = saved.pop() ?? now;
    else if (operator === OPS.setFont) now = { ...now, font: String(argsArray[index][0]) };
    else if (operator === OPS.setTextRenderingMode) now = { ...now, mode: Number(argsArray[index][0]) };
    else if (operator === OPS.showText) (now.mode === INVISIBLE ? hidden : seen).add(now.font);
  }
  return new Set([...hidden].filter((font) => !seen.has(font)));
}

/** A ligature in one version and two letters in the other is no change, and neither is another code for a hyphen. */
function plain(text: string): string {
  // Most pieces have nothing to change, and there are thousands.
  if (!/[^\0-\x7f]/.test(text)) return text;
  return (normalizeUnicode(text) as string).normalize('NFC').replace(/[\u00ad\u2010\u2011]/g, '-');
}

const goesOn = (before: PageTextItem, item: PageTextItem) =>
  !before.hasEOL && /\S$/.test(before.str) && /^\S/.test(item.str);

/** A word in two styles counts whole, as in the page's text. Its style is that of its start, or of its struck part. */
function addStyled(styled: StyledText[], piece: StyledText, isInWord: boolean): void {
  const last = styled.at(-1);
  // Handing hundreds of thousands of pieces to a worker would hold the window.
  if (last?.page === piece.page && last.style === piece.style) {
    last.text += `${isInWord ? '' : '\n'}${piece.text}`;
    return;
  }
  const head = isInWord && last && /[\p{L}\p{N}]+$/u.exec(last.text)?.[0];
  const tail = head && /^[\p{L}\p{N}]+/u.exec(piece.text)?.[0];
  if (tail && piece.style.endsWith(STRUCK)) {
    last.text = last.text.slice(0, -head.length);
    piece.text = head + piece.text;
  } else if (tail) {
    last.text += tail;
    piece.text = piece.text.slice(tail.length);
  }
  styled.push(piece);
}

const finished = new WeakMap<PDFDocumentProxy, VersionText>();

/** For a document that no view shows. `onPage` is called once for each page that is read. */
export async function readVersionText(
  proxy: PDFDocumentProxy,
  signal?: AbortSignal,
  onPage?: () => void,
): Promise<VersionText> {
  const known = finished.get(proxy);
  if (known) return known;
  const styles = new Map<string, (size: number) => string>();
  const version: VersionText = { texts: [], styled: [], incomplete: [], bare: [] };
  const read = async (pageNumber: number) => {
    const page = await proxy.getPage(pageNumber);
    const { items: found, isBare } = await readTextContent(page);
    const { items: drawn, isComplete } = knownTexts(found);
    const items = withRaisedNumbers(withMarginsInPlace(drawn));
    const pieces = await withFieldTexts(page, items);
    return { page, items, isComplete, pieces, isBare: isBare && pieces.length === items.length };
  };
  const ahead: ReturnType<typeof read>[] = [];
  for (let pageNumber = 1; pageNumber <= proxy.numPages; pageNumber++) {
    signal?.throwIfAborted();
    while (ahead.length < PAGES_AT_ONCE && pageNumber + ahead.length <= proxy.numPages) {
      ahead.push(read(pageNumber + ahead.length));
      // A page that fails says so when its turn comes.
      ahead.at(-1)!.catch(() => {});
    }
    const { page, items, isComplete, pieces, isBare } = await ahead.shift()!;
    const notes = findFootnotes(items)?.map((index) => items[index]);
    const text = pieces.map((piece) =>
      notes?.includes(piece as PageTextItem) ? { ...piece, str: `\f${piece.str}` } : piece,
    );
    version.texts.push(plain(joinTextItems(text)));
    if (!isComplete) version.incomplete.push(pageNumber);
    if (isBare) version.bare.push(pageNumber);
    // The text of a dynamic form comes without fonts.
    const shown = items.filter(({ str, transform }) => transform && str.trim());
    const newFonts = [...new Set(shown.map(({ fontName }) => fontName))].filter((id) => !styles.has(id));
    if (newFonts.length > 0) {
      // Only this loads the fonts.
      const hidden = hiddenFonts(await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE }));
      await waitForFonts(page, newFonts);
      for (const id of newFonts) styles.set(id, hidden.has(id) ? () => '' : styleOfFont(id, loadedFont(page, id)));
    }
    const styled = shown.map((item) => ({
      item,
      style: styles.get(item.fontName)!(Math.hypot(item.transform[2], item.transform[3])),
    }));
    const piecesOf = await findStruckText(
      page,
      styled.flatMap(({ item, style }) => (style ? item : [])),
    );
    page.cleanup();
    const inWord = new Set(items.filter((item, index) => index > 0 && goesOn(items[index - 1], item)));
    for (const { item, style: look } of styled) {
      for (const [index, { text, isStruck }] of piecesOf(item).entries()) {
        const piece = { text: plain(text), page: pageNumber, style: isStruck ? `${look}${STRUCK}` : look };
        addStyled(version.styled, piece, index === 0 && inWord.has(item));
      }
    }
    onPage?.();
  }
  finished.set(proxy, version);
  return version;
}
