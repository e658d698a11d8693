/** Exports the text of pages without their design: plain, or with headings and lists in one of four formats. */

import type { PDFDocumentProxy, PDFPageProxy } from 'pdfjs-dist';
import { readPaintedBoxes } from '../../pdf/content/painted-boxes.ts';
import { type Matrix, multiplyMatrix } from '../../pdf/geometry/matrix.ts';
import { withInitialsInPlace } from '../../pdf/text/initials.ts';
import { holdUnknownWords } from '../../pdf/text/numbered-fonts.ts';
import { sampleRunningLines } from '../../pdf/text/page-blocks.ts';
import { readTextContent } from '../../pdf/text/page-text-items.ts';
import {
  withEndsBehindMarks,
  withMarksInLine,
  withNotesApart,
  withRaisedNumbers,
} from '../../pdf/text/raised-marks.ts';
import { signBoxes, withTickSigns, withTypedTicks } from '../../pdf/text/tick-signs.ts';
import { joinTextItems } from '../../viewer/search/page-text.ts';
import { type ExportedFile, type ExportJob, largeBlobOf, mapPages, titleAndLanguage } from '../export-job.ts';
import { withFontSigns } from '../font-signs.ts';
import { readFonts } from '../layout/fonts/engine-fonts.ts';
import { withFormulasInLine } from '../layout/formulas/formulas-in-line.ts';
import { seenMatrix } from '../layout/seen-page.ts';
import { withDrawnEuros } from '../layout/signs/drawn-euros.ts';
import { withDrawnGaps } from '../layout/signs/drawn-gaps.ts';
import { readTickBoxes, readTickFields } from '../layout/signs/tick-boxes.ts';
import { isReadable, plainLetters } from '../plain-letters.ts';
import { withAllText } from '../text-copy/text-copy.ts';
import { readWholeWords } from '../whole-words.ts';
import { DOCX_TYPE } from '../word/word-styles.ts';
import { withCaptionsInPlace } from './captions-behind-text.ts';
import { withEntriesInPlace } from './entries-in-place.ts';
import { flowBlocks } from './flow-blocks.ts';
import { LeftOut } from './left-out.ts';
import { readFlowPageWithBullets, readLineItems } from './read-flow-page.ts';
import { strikeOutComments } from './strike-out-comments.ts';
import { type StruckRow, withStruckWords } from './struck-rows.ts';
import { struckWords } from './struck-words.ts';
import { joinPartedCells } from './tables/parted-cells.ts';
import { writeDocxFlow } from './write-docx-flow.ts';
import { writeHtml } from './write-html.ts';
import { ODT_TYPE, writeOdt } from './write-odt.ts';
import { writeRtf } from './write-rtf.ts';

/**
 * Shared by both exports. It accompanies a file that is written all the same and doesn't replace
 * it.
 */
export const NO_TEXT_NOTICE: ExportedFile['notice'] = {
  tone: 'info',
  text: 'Das Dokument enthält keinen lesbaren Text. Bei Scans erst die Texterkennung nutzen.',
};

/**
 * The key is both the format that a caller asks for and the ending of the file name. The writers
 * take the same kind of object, so `exportFlowText` can call them without knowing which one it
 * has.
 */
const FLOW_FORMATS = {
  docx: { write: writeDocxFlow, type: DOCX_TYPE },
  odt: { write: writeOdt, type: ODT_TYPE },
  html: { write: writeHtml, type: 'text/html;charset=utf-8' },
  rtf: { write: writeRtf, type: 'application/rtf' },
};

/** How many items are the page's own, where `page` is a copy with its entries written at the end. */
async function countOwnItems(page: PDFPageProxy, own: PDFDocumentProxy | undefined, typed = ''): Promise<number> {
  const { items } = await readTextContent(page);
  // With no document to compare with, just the typed letters can tell entries from the page's own
  // text.
  if (!own) return countBefore(items, typed);
  const texts = (await readTextContent(await own.getPage(page.pageNumber))).items;
  // The copy has to begin with the items of the own page, in the same order. Where one differs or
  // is missing, all items count as the page's own, and none is left to be placed as an entry.
  return texts.every(({ str }, index) => str === items[index]?.str) ? countBefore(texts, typed) : items.length;
}

/** How many items stand before these letters; all of them where the letters aren't the last. */
function countBefore(items: readonly { str: string }[], letters: string): number {
  // Goes back from the last item and takes its letters off the end of `rest`. With the items
  // `Name`, `Max ` and `Groß` and the letters `MaxGroß`, first `Max` is left and then nothing, so
  // 1 item stands before them. Empty letters skip the loop, and all items count.
  let [count, rest] = [items.length, letters];
  while (rest && count > 0) {
    // Blanks are dropped here but not from `letters`, which must hold none to be found. An item of
    // blanks alone becomes empty, fits any rest and is passed over.
    const text = items[count - 1].str.replace(/\s/g, '');
    if (!rest.endsWith(text)) return items.length;
    rest = rest.slice(0, rest.length - text.length);
    count--;
  }
  return rest ? items.length : count;
}

/**
 * `leftOut`, `heights` and `struck` are filled while the pages are read. Joining, striking and
 * writing come after the last page, as they need these complete.
 */
export function exportFlowText(job: ExportJob, format: keyof typeof FLOW_FORMATS): Promise<ExportedFile> {
  return withAllText(job, async (proxy, { rulingsOf, own, typed, scans }) => {
    // Sampled before any page is read, since each reading takes the keys of the running lines.
    const runningKeys = await sampleRunningLines(proxy, readLineItems);
    const leftOut = new LeftOut();
    const heights: number[] = [];
    const struck: StruckRow[] = [];
    const pages = await mapPages(proxy, job, async (page) => {
      // Pushed before the first `await`, so the heights keep the order in which `mapPages` starts
      // the pages.
      heights.push(page.getViewport({ scale: 1 }).height);
      // Where `own` is the document itself, a comparison would find no difference, so just the
      // typed letters count.
      const ownCount = await countOwnItems(page, own === proxy ? undefined : own, typed?.get(page.pageNumber));
      const barriers = rulingsOf?.(page.pageNumber);
      return readFlowPageWithBullets(page, { runningKeys, barriers, leftOut, ownCount, struck });
    });
    const hasText = (page: (typeof pages)[number]) => page.some((stretch) => stretch.length > 0);
    // The index ties a result to its page number, so `pages` has to be in the order of
    // `job.pageNumbers`.
    leftOut.noteTextless(
      pages.map((page, index) => ({ pageNumber: job.pageNumbers[index], hasText: hasText(page) })),
      scans,
    );
    // Parted cells are joined while the pages are still lists of their own, because `flowBlocks`
    // returns a single list for the whole document.
    const plain = await flowBlocks(joinPartedCells(pages), leftOut, heights);
    const blocks = withStruckWords(plain, struck, (text) => leftOut.note('Durchstreichung', text));
    const { write, type } = FLOW_FORMATS[format];
    return {
      name: `${job.baseName}.${format}`,
      blob: await largeBlobOf(await write({ ...(await titleAndLanguage(proxy, job)), blocks }), type),
      notice: blocks.length > 0 ? undefined : NO_TEXT_NOTICE,
      changes: leftOut.changes(),
    };
  });
}

/** One to either side of a box to tick, except at the ends of a line. */
const withBlanks = (text: string) => text.replace(/ *([☐☒]) */g, ' $1 ').replace(/^ (?=[☐☒])|(?<=[☐☒]) $/gm, '');

/** `own` is the document without its entries, where `page` is of a copy with them. */
export async function plainPageText(
  page: PDFPageProxy,
  own?: PDFDocumentProxy,
  leftOut?: LeftOut,
  typed?: string,
): Promise<string> {
  const words = await readWholeWords(page);
  if (holdUnknownWords(words)) leftOut?.noteUnreadable(page.pageNumber);
  const fonts = await readFonts(page, words);
  const items = words.map((item) => withFontSigns(item, fonts.get(item.fontName)));
  const matrix = seenMatrix(page.getViewport({ scale: 1 }));
  const { strokes } = await readPaintedBoxes(page, matrix);
  // Brings the items into the same coordinates as the strokes, which were read with this matrix.
  // The later steps compare the two by position.
  const seen = items.map((item) => ({
    ...item,
    transform: [...multiplyMatrix(item.transform as unknown as Matrix, matrix)],
  }));
  // This serves the notes alone, so callers without `leftOut` are spared reading the comments.
  if (leftOut) {
    const lines = [...strokes, ...(await strikeOutComments(page, matrix))];
    for (const text of struckWords(seen, lines)) leftOut.note('Durchstreichung', text);
  }
  // From here on the count returned with `ticked` applies, not the one passed in, as it has to fit
  // the new list.
  const { items: ticked, ownCount } = withTypedTicks(seen, await countOwnItems(page, own, typed));
  // Captions and initials are put in place among the page's own items alone. The entries are added
  // again behind them, and `inPlace.length` then serves as the count, whatever these steps did to
  // the number of items.
  const inPlace = withInitialsInPlace(
    withCaptionsInPlace(ticked.slice(0, ownCount), await readTickFields(page, matrix)),
  );
  const written = withFormulasInLine(
    withEntriesInPlace([...inPlace, ...ticked.slice(ownCount)], inPlace.length),
    strokes,
  );
  const marked = withEndsBehindMarks(withMarksInLine(written));
  // Takes just the letters and line ends from the marked items and the other fields from
  // `written`. This relies on the steps for marks keeping the number and order of the items.
  const letters = withNotesApart(withRaisedNumbers(marked)).map(({ str, hasEOL }, index) => ({
    ...written[index],
    str,
    hasEOL,
  }));
  const signs = signBoxes(letters.filter(({ str }) => !isReadable(str)));
  const withSigns = withTickSigns(letters, await readTickBoxes(page, matrix, { strokes, signs }));
  const text = joinTextItems(withDrawnGaps(withDrawnEuros(withSigns, strokes), strokes));
  // Blanks around boxes come last, on the joined text: `Ja☐Nein☒` becomes `Ja ☐ Nein ☒`, without a
  // blank at the end of the line.
  return plainLetters(withBlanks(text)).trim();
}

export function exportText(job: ExportJob): Promise<ExportedFile> {
  return withAllText(job, async (proxy, { own, typed, scans }) => {
    const leftOut = new LeftOut();
    const texts = await mapPages(proxy, job, async (page) => ({
      number: page.pageNumber,
      text: await plainPageText(page, own === proxy ? undefined : own, leftOut, typed?.get(page.pageNumber)),
    }));
    leftOut.noteTextless(
      texts.map(({ number, text }) => ({ pageNumber: number, hasText: text !== '' })),
      scans,
    );
    // Each page ends with a line break and `join` adds another, so an empty line parts the pages.
    // The number is that of the page in the document, not its place in the export.
    const content = texts.map(({ number, text }) => `--- Seite ${number} ---\n${text}\n`).join('\n');
    // The notice asks `texts` and not `content`, which has a heading for each page even where no
    // text was found.
    return {
      name: `${job.baseName}.txt`,
      blob: await largeBlobOf(content, 'text/plain;charset=utf-8'),
      notice: texts.some(({ text }) => text) ? undefined : NO_TEXT_NOTICE,
      changes: leftOut.changes(),
    };
  });
}
