/** The one loop over pages that the panel and the actions share. `text-layer.ts` writes what it finds. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { withRenderDocument } from '../pages/with-render-document.ts';
import { breathe } from '../pdf/pause.ts';
import type { GrayImage } from '../pdf/raster/gray-page.ts';
import { READABLE_SLANT, straighten } from '../pdf/raster/straighten.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import { countKnownLetters } from '../pdf/text/numbered-fonts.ts';
import { readTextContent } from '../pdf/text/page-text-items.ts';
import { pageTurn, turnPoint } from '../pdf/text/page-turn.ts';
import { offerBrokenIbans } from './figures/account-numbers.ts';
import { mendAmountMarks } from './figures/amount-marks.ts';
import { mendCodes } from './figures/codes.ts';
import { hasCoveredCells } from './figures/covered-cells.ts';
import { offerCutFigures } from './figures/cut-figures.ts';
import { offerDisputedFigures } from './figures/disputed-figures.ts';
import { checkFigures } from './figures/figures.ts';
import { offerImpossibleFigures } from './figures/impossible-figures.ts';
import { readLitres } from './figures/litres.ts';
import { addLostDots } from './figures/lost-dots.ts';
import { addLostMinus } from './figures/lost-minus.ts';
import { readPowersOfTen } from './figures/powers-of-ten.ts';
import { readFiguresAgain } from './figures/second-reading.ts';
import { readSingleDigits, withoutTurnedColumns } from './figures/single-digits.ts';
import { joinSplitAmounts } from './figures/split-amounts.ts';
import { checkSums } from './figures/sums.ts';
import { checkUnits } from './figures/units.ts';
import { checkVatNumbers } from './figures/vat-numbers.ts';
import { DEFAULT_LANGUAGES } from './languages.ts';
import { createOcrWorker, type OcrWorker, PICTURE_DPI } from './ocr-worker.ts';
import { invertDarkAreas } from './picture/dark-areas.ts';
import { turnOfSheet } from './picture/lying-sheet.ts';
import { deepenPaleInk, findLetters } from './picture/pale-ink.ts';
import { toReadableGray } from './picture/picture-file.ts';
import { enlargementForWords } from './picture/print-size.ts';
import { drawEnlarged, drawSheet } from './picture/sheet-picture.ts';
import { soften } from './picture/soften.ts';
import { clearStampedText } from './picture/stamped-text.ts';
import { addAccents } from './words/accents.ts';
import { readBoxedWords } from './words/boxed-words.ts';
import { hasCoveredText } from './words/covered-text.ts';
import { addLostBlanks } from './words/lost-blanks.ts';
import { mayBeSentence, withoutFlatWords, withoutRulings, withoutScribbles } from './words/not-text.ts';
import { blurredFigures, insertLine, readLightLetters, readPassedOver } from './words/passed-over.ts';
import { readLines } from './words/read-lines.ts';
import { mendSectionSigns } from './words/section-signs.ts';
import { mendSharpS } from './words/sharp-s.ts';
import { readShortWords } from './words/short-words.ts';
import { withoutShownText } from './words/shown-text.ts';
import { mendByContext } from './words/told-by-context.ts';
import { readUnderStamps } from './words/under-stamps.ts';
import { hasUnreadBoxes, unreadPrint } from './words/unread-print.ts';
import { hasUnreadSigns } from './words/unread-signs.ts';
import { readUnsurePrint } from './words/unsure-print.ts';
import {
  assessWords,
  type OcrPageResult,
  type RecognizedLine,
  withoutNonsense,
  wordsFromRecognition,
} from './words/words.ts';

const MAX_PIXELS = 30_000_000;
/** A page number or a stamp on a scan is no text yet. */
const MOST_LETTERS_WITHOUT_TEXT = 20;
const TESTED_AT_ONCE = 8;
/** Each takes a core and some 150 MB. */
const MOST_WORKERS = 4;

async function pageHasText(proxy: PDFDocumentProxy, pageNumber: number): Promise<boolean> {
  const { items } = await readTextContent(await proxy.getPage(pageNumber));
  return countKnownLetters(items) > MOST_LETTERS_WITHOUT_TEXT;
}

async function pagesWithoutText(proxy: PDFDocumentProxy, pageNumbers: readonly number[], signal: AbortSignal) {
  const found: number[] = [];
  for (let from = 0; from < pageNumbers.length; from += TESTED_AT_ONCE) {
    signal.throwIfAborted();
    const some = pageNumbers.slice(from, from + TESTED_AT_ONCE);
    const hasText = await Promise.all(some.map((pageNumber) => pageHasText(proxy, pageNumber)));
    found.push(...some.filter((_, index) => !hasText[index]));
  }
  return found;
}

const PICTURE = { dotsPerInch: PICTURE_DPI, maxPixels: MAX_PIXELS };

async function drawPage(proxy: PDFDocumentProxy, pageNumber: number, signal: AbortSignal) {
  const page = await proxy.getPage(pageNumber);
  const drawn = await drawSheet(page, { ...PICTURE, signal });
  page.cleanup();
  return { page, ...drawn };
}

type DrawnPage = Awaited<ReturnType<typeof drawPage>>;

/** With the letters that are seen in the picture, dark ones and light ones. `scale` is pixels per point. */
async function readPicture(worker: OcrWorker, picture: GrayImage, scale: number) {
  const { lines: boxed, rest: image } = await readBoxedWords(worker, picture, scale);
  const { letters, single } = findLetters(image, scale);
  const read = withoutTurnedColumns(withoutFlatWords(await readLines(worker, image)), [...letters, ...single]);
  addLostBlanks(image, read);
  addAccents(image, read);
  const lightLetters = await readLightLetters(worker, image, read, scale);
  await readPassedOver(worker, image, read, [...letters, ...blurredFigures(single, read)]);
  await readSingleDigits(worker, image, read, single);
  await readShortWords(worker, image, read, letters);
  joinSplitAmounts(image, read);
  await checkFigures(worker, image, read);
  await readFiguresAgain(worker, image, read, letters);
  // Some parts are only now known to be figures.
  joinSplitAmounts(image, read);
  mendAmountMarks(read);
  addLostDots(image, read);
  if (worker.languages.includes('deu')) mendSharpS(read);
  await readPowersOfTen(worker, image, read);
  checkUnits(image, read);
  readLitres(image, read);
  mendCodes(image, read);
  mendSectionSigns(image, read);
  mendByContext(read);
  const lines = withoutRulings(image, read);
  addLostMinus(image, lines);
  await readUnsurePrint(worker, image, lines, letters);
  for (const line of boxed) insertLine(lines, line);
  offerImpossibleFigures(lines);
  offerBrokenIbans(lines);
  checkVatNumbers(lines);
  checkSums(lines);
  return { lines, seen: [letters, lightLetters], single };
}

/** The picture as it is read, and what it is made from. */
async function preparePicture(drawn: DrawnPage) {
  // Of the sheet, in whose points all lengths are.
  const scale = drawn.viewport.scale / drawn.enlarged;
  const straight = straighten(drawn.pixels, READABLE_SLANT);
  await breathe();
  const gray = toReadableGray(straight.pixels);
  const stamped = clearStampedText(straight.pixels, gray, scale);
  await breathe();
  const { image: deepened, found } = deepenPaleInk(stamped.image, scale);
  await breathe();
  const image = invertDarkAreas(deepened);
  await breathe();
  return { ...drawn, scale, straight, gray, stamped, image, found };
}

type PreparedPage = Awaited<ReturnType<typeof preparePicture>>;

async function recognizePage(worker: OcrWorker, prepared: PreparedPage): Promise<OcrPageResult> {
  const { page, viewport, enlarged, scale, straight, gray, stamped, image } = prepared;
  const turn = pageTurn(viewport.rotation);
  const toPdf = (x: number, y: number) =>
    turnPoint(viewport.convertToPdfPoint(...straight.toSlanted(x, y)) as [number, number], turn);
  const assess = (some: readonly RecognizedLine[]) =>
    assessWords(wordsFromRecognition(some, toPdf, viewport.scale * page.userUnit, enlarged));
  let { lines, seen, single } = await readPicture(worker, image, scale);
  let whole = assess(lines);
  if (whole.isIllegible) {
    // The broken letters of a fax look like nonsense, too.
    const softer = await readPicture(worker, soften(image), scale);
    offerDisputedFigures(softer.lines, lines);
    const again = assess(softer.lines);
    if (!again.isIllegible) [{ lines, seen, single }, whole] = [softer, again];
  }
  const isUncovered = whole.isIllegible || (await readUnderStamps(worker, stamped, lines));
  // In a blurred photo a minus runs into its digit once pale ink is deepened.
  addLostMinus(gray, lines);
  const hasCutFigures = !whole.isIllegible && offerCutFigures(gray, lines);
  const legible = withoutNonsense(lines);
  const kept = withoutScribbles(legible);
  const boxes = kept.flatMap(({ words }) => words.map(({ bbox }) => bbox));
  const found = whole.isIllegible ? whole : assess(kept);
  const isPartlyIllegible =
    !whole.isIllegible &&
    (!isUncovered ||
      hasCutFigures ||
      hasCoveredCells(gray, lines) ||
      hasCoveredText(found.words, enlarged) ||
      legible.length < lines.length ||
      legible.some(mayBeSentence) ||
      seen.some((some) => unreadPrint(some, boxes).length > 0) ||
      hasUnreadBoxes(single, kept) ||
      hasUnreadSigns(image, single, kept));
  return { page: page.pageNumber, objectNumber: page.ref?.num, turn, ...found, isPartlyIllegible };
}

/**
 * A sheet that lies on its head or side is turned to be read. In strongly reduced print the engine passes over most of a
 * table, and reads it in a larger picture.
 */
async function recognizeSheet(worker: OcrWorker, drawn: DrawnPage, signal: AbortSignal): Promise<OcrPageResult> {
  const { page } = drawn;
  const drawAgain = async (enlarged: number, rotation: number) => {
    const again = await drawEnlarged(page, { ...PICTURE, rotation, signal }, enlarged);
    page.cleanup();
    return preparePicture({ page, ...again });
  };
  let prepared = await preparePicture(drawn);
  const { letters, single } = prepared.found;
  const turn = await turnOfSheet(worker, prepared.image, [...letters, ...single]);
  if (turn) prepared = await drawAgain(drawn.enlarged, pageTurn(drawn.viewport.rotation + turn));
  const result = await recognizePage(worker, prepared);
  const enlarged = drawn.enlarged === 1 ? enlargementForWords(result.words) : 1;
  if (enlarged === 1) return result;
  const larger = await recognizePage(worker, await drawAgain(enlarged, result.turn));
  return larger.words.length > result.words.length ? larger : result;
}

export interface OcrProgress {
  /** Pages finished, of `total` to be recognised. */
  done: number;
  total: number;
  /** Of the whole run, 0 to 1. */
  fraction: number;
}

interface RecognizeOptions {
  password?: string;
  /** Counted from 1; all when absent. */
  pageNumbers?: readonly number[];
  /** Also reads pages that have text already. */
  includeText?: boolean;
  /** The run fails at once with its reason. */
  signal?: AbortSignal;
  onProgress?: (progress: OcrProgress) => void;
  /** Gets each page as it is finished, for callers that keep these when the run fails later. */
  onPage?: (result: OcrPageResult) => void;
}

/** Starts its workers with the first pages that need them and keeps them for further files, one file at a time. */
export class Recognizer {
  private readonly languages: readonly string[];
  private workers: OcrWorker[] = [];
  private life = new AbortController();
  /** Of the page that each worker is reading, 0 to 1. */
  private fractions: number[] = [];
  private onFraction: (() => void) | undefined;

  constructor(languages = DEFAULT_LANGUAGES) {
    this.languages = languages;
  }

  /** No results when no page needed it. Opens the bytes itself: an edit would close the view's document under it. */
  async recognize(bytes: Uint8Array, options: RecognizeOptions = {}): Promise<OcrPageResult[]> {
    const { password, signal } = options;
    signal?.throwIfAborted();
    const life = this.life.signal;
    const cancel = () => this.terminate(signal?.reason);
    signal?.addEventListener('abort', cancel);
    try {
      const open = (data: Uint8Array) => openRenderDocument(data, { password });
      return await withRenderDocument({ open }, bytes, (proxy) => this.readPages(proxy, options, life));
    } catch (error) {
      // The next file gets fresh workers.
      if (!life.aborted) this.terminate();
      throw error;
    } finally {
      signal?.removeEventListener('abort', cancel);
    }
  }

  /** Ends the workers, and a run with them. */
  terminate(reason?: unknown): void {
    this.life.abort(reason);
    this.life = new AbortController();
    this.workers = [];
    this.fractions = [];
  }

  private async workerAt(index: number, life: AbortSignal): Promise<OcrWorker> {
    const { fractions } = this;
    const showFraction = (fraction: number) => {
      fractions[index] = fraction;
      this.onFraction?.();
    };
    this.workers[index] ??= await createOcrWorker(this.languages, showFraction, life);
    return this.workers[index];
  }

  private async readPages(proxy: PDFDocumentProxy, options: RecognizeOptions, life: AbortSignal) {
    // The pages of a dynamic form are laid out when it is shown; none of them is a scan.
    if (proxy.isPureXfa) return [];
    const listed = options.pageNumbers ?? Array.from({ length: proxy.numPages }, (_, index) => index + 1);
    const pageNumbers = options.includeText ? listed : await pagesWithoutText(proxy, listed, life);
    const total = pageNumbers.length;
    const { fractions } = this;
    const results: OcrPageResult[] = [];
    this.onFraction = () => {
      const underWay = fractions.reduce((sum, fraction) => sum + fraction, 0);
      options.onProgress?.({ done: results.length, total, fraction: (results.length + underWay) / total });
    };
    const waiting = [...pageNumbers];
    const drawNext = () => {
      const pageNumber = waiting.shift();
      const drawing = pageNumber === undefined ? undefined : drawPage(proxy, pageNumber, life);
      // A page that fails says so when its turn comes.
      drawing?.catch(() => {});
      return drawing;
    };
    let ahead = drawNext();
    // One page ahead of all workers, so that none of them waits.
    const takePage = () => {
      const drawing = ahead;
      ahead = drawNext();
      return drawing;
    };
    const readWith = async (index: number) => {
      for (let drawing = takePage(); drawing; drawing = takePage()) {
        const worker = await this.workerAt(index, life);
        const drawn = await drawing;
        const result = await withoutShownText(drawn.page, await recognizeSheet(worker, drawn, life));
        life.throwIfAborted();
        fractions[index] = 0;
        results.push(result);
        options.onPage?.(result);
        this.onFraction?.();
      }
    };
    if (total > 0) this.onFraction();
    const count = Math.min(total, MOST_WORKERS, Math.ceil(navigator.hardwareConcurrency / 2));
    await Promise.all(Array.from({ length: count }, (_, index) => readWith(index)));
    return results.sort((one, other) => one.page - other.page);
  }
}
