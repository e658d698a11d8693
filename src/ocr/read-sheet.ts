/** Reads the text of one scanned sheet in its picture: seconds of arithmetic, so a worker does it. */

import { invertMatrix, type Matrix, transformPoint } from '../pdf/geometry/matrix.ts';
import type { GrayImage } from '../pdf/raster/gray-page.ts';
import type { Pixels } from '../pdf/raster/pixels.ts';
import { READABLE_SLANT, straighten } from '../pdf/raster/straighten.ts';
import { pageTurn, turnPoint } from '../pdf/text/page-turn.ts';
import { offerBrokenIbans } from './figures/account-numbers.ts';
import { mendAmountMarks } from './figures/amount-marks.ts';
import { mendCodes } from './figures/codes.ts';
import { hasCoveredCells } from './figures/covered-cells.ts';
import { offerCutFigures } from './figures/cut-figures.ts';
import { offerDisputedFigures } from './figures/disputed-figures.ts';
import { mendDoses } from './figures/doses.ts';
import { checkFigures } from './figures/figures.ts';
import { mendFractions } from './figures/fractions.ts';
import { offerImpossibleFigures } from './figures/impossible-figures.ts';
import { checkInsuranceNumbers } from './figures/insurance-numbers.ts';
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
import type { OcrWorker } from './ocr-worker.ts';
import { invertDarkAreas } from './picture/dark-areas.ts';
import { turnOfSheet } from './picture/lying-sheet.ts';
import { deepenPaleInk, findLetters } from './picture/pale-ink.ts';
import { toReadableGray } from './picture/picture-file.ts';
import { enlargementForWords } from './picture/print-size.ts';
import { clearShownThrough } from './picture/shown-through.ts';
import { soften } from './picture/soften.ts';
import { clearStampedText } from './picture/stamped-text.ts';
import { clearTableLines, inOrderOfTables } from './picture/table-lines.ts';
import { addAccents } from './words/accents.ts';
import { readBoxedWords } from './words/boxed-words.ts';
import { hasCoveredText } from './words/covered-text.ts';
import { addLostBlanks } from './words/lost-blanks.ts';
import {
  mayBeSentence,
  partEdgeRulings,
  withoutFlatWords,
  withoutRulings,
  withoutScribbles,
} from './words/not-text.ts';
import { blurredFigures, insertLine, readLightLetters, readPassedOver } from './words/passed-over.ts';
import { readLines } from './words/read-lines.ts';
import { inRowsOfTable } from './words/rows-of-table.ts';
import { mendSectionSigns } from './words/section-signs.ts';
import { mendSharpS } from './words/sharp-s.ts';
import { readShortWords } from './words/short-words.ts';
import { inTextColumns } from './words/text-columns.ts';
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

/**
 * `scale` has the enlargement in it: `preparePicture` divides it by `enlarged` to get the pixels
 * per point of the sheet itself.
 */
export interface DrawnSheet {
  pixels: Pixels;
  /** The sheet is so many times as large as its page. */
  enlarged: number;
  /** Pixels per point of the page. */
  scale: number;
  /** In degrees, as it was drawn. */
  rotation: number;
  /** From the page's points to pixels. */
  transform: Matrix;
  /** Of the page's points, in 1/72 inch. */
  userUnit: number;
}

/**
 * The rotation is the whole one for the new drawing, not a turn on top of the present one, so
 * callers add the two first.
 */
export type DrawAgain = (enlarged: number, rotation: number) => Promise<DrawnSheet>;

/** All that doesn't say which page it is. */
export type SheetReading = Omit<OcrPageResult, 'page' | 'objectNumber'>;

/** With the letters that are seen in the picture, dark ones and light ones. `scale` is pixels per point. */
async function readPicture(worker: OcrWorker, picture: GrayImage, scale: number) {
  // Words in boxes are taken out first. The steps below work on the rest of the picture, and the
  // boxed lines come back near the end.
  const { lines: boxed, rest } = await readBoxedWords(worker, picture, scale);
  // The lines of tables go before letters are looked for. What is learned of the tables orders the
  // lines read, and `paper` may be undefined.
  const { image, tables, paper } = clearTableLines(rest, scale);
  const { letters, single } = findLetters(image, scale, paper?.ground, paper?.noise);
  const whole = inOrderOfTables(await readLines(worker, image), tables);
  // From here on `read` is the one list that the steps share. They change it in place and their
  // results are mostly not used, so their order counts.
  const read = withoutTurnedColumns(withoutFlatWords(whole), [...letters, ...single]);
  addLostBlanks(image, read);
  partEdgeRulings(image, read);
  addAccents(image, read);
  const lightLetters = await readLightLetters(worker, image, read, scale);
  // Takes `read` as the light letters have left it, so it comes after them. Blurred figures are
  // picked from the single signs and join the letters to be looked at.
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
  // Only where German is among the languages of the engine.
  if (worker.languages.includes('deu')) mendSharpS(read);
  await readPowersOfTen(worker, image, read);
  checkUnits(image, read);
  readLitres(image, read);
  mendCodes(image, read);
  mendSectionSigns(image, read);
  mendFractions(image, read);
  mendByContext(read);
  // Gives back the list that is used from here on: what is added or mended below has to go into
  // `lines`, not `read`.
  const lines = withoutRulings(image, read);
  mendDoses(image, lines, [...letters, ...single]);
  addLostMinus(image, lines);
  await readUnsurePrint(worker, image, lines, letters);
  // Boxed lines join after the steps that look into the picture, which no longer holds them, but
  // before the checks below, so that an account number in boxes is checked as well.
  for (const line of boxed) insertLine(lines, line);
  offerImpossibleFigures(lines);
  offerBrokenIbans(lines);
  checkVatNumbers(lines);
  checkInsuranceNumbers(lines);
  checkSums(lines);
  // Dark and light letters stay two groups, as `readPrepared` asks of each group by itself whether
  // print was left unread.
  return { lines, seen: [letters, lightLetters], single };
}

/**
 * Runs as a default value of `preparePicture`, thus only where no straightened sheet is handed in.
 */
const straightened = ({ pixels: { data, width, height } }: DrawnSheet) =>
  straighten(new ImageData(data, width, height), READABLE_SLANT);

/** The picture as it is read, and what it is made from. */
function preparePicture(drawn: DrawnSheet, straight = straightened(drawn)) {
  // Of the sheet, in whose points all lengths are.
  const scale = drawn.scale / drawn.enlarged;
  // Kept next to the deepened picture, since `readPrepared` looks for minus signs and cut figures
  // in these grays.
  const gray = toReadableGray(straight.pixels);
  // Each step works on the result of the one before: stamped text is cleared, then pale ink is
  // deepened, then dark areas are inverted. `found` comes from the second step.
  const stamped = clearStampedText(straight.pixels, gray, scale);
  const { image: deepened, found, ground } = deepenPaleInk(stamped.image, scale);
  return { drawn, scale, straight, gray, stamped, image: invertDarkAreas(deepened), found, ground };
}

type PreparedSheet = ReturnType<typeof preparePicture>;

/**
 * Prepares the sheet a second time if print from the back was cleared. It starts from the same
 * `straight` that `clearShownThrough` was given, so the sheet isn't straightened twice.
 */
async function withoutBack(worker: OcrWorker, prepared: PreparedSheet): Promise<PreparedSheet> {
  const { drawn, scale, straight, stamped, ground, found } = prepared;
  const seen = { image: stamped.image, ground, letters: found.letters };
  return (await clearShownThrough(worker, straight.pixels, seen, scale)) ? preparePicture(drawn, straight) : prepared;
}

/**
 * Reads a prepared sheet and tells how far the reading can be relied on. `lines` is changed by
 * several steps on the way, so it is assessed once to decide on a second try and again at the end.
 */
async function readPrepared(worker: OcrWorker, sheet: PreparedSheet): Promise<SheetReading> {
  const { drawn, scale, straight, gray, stamped, image } = await withoutBack(worker, sheet);
  const { enlarged } = drawn;
  const turn = pageTurn(drawn.rotation);
  const toPoints = invertMatrix(drawn.transform);
  // Goes back the way the picture was made: from the straightened picture to the slanted one, from
  // its pixels to the points of the page, and then by the turn of the page.
  const toPdf = (x: number, y: number) => turnPoint(transformPoint(toPoints, straight.toSlanted(x, y)), turn);
  const assess = (some: readonly RecognizedLine[]) =>
    assessWords(wordsFromRecognition(some, toPdf, drawn.scale * drawn.userUnit, enlarged));
  let { lines, seen, single } = await readPicture(worker, image, scale);
  let whole = assess(lines);
  if (whole.isIllegible) {
    // The broken letters of a fax look like nonsense, too.
    const softer = await readPicture(worker, soften(image), scale);
    // Compares both readings before it is settled which one is kept.
    offerDisputedFigures(softer.lines, lines);
    const again = assess(softer.lines);
    // The lines, the letters seen and the assessment change together, so that the checks below
    // don't compare one reading with the letters of the other.
    if (!again.isIllegible) [{ lines, seen, single }, whole] = [softer, again];
  }
  // An illegible sheet isn't searched under its stamps. The value is then true, which has no
  // effect, as `isPartlyIllegible` is false for such a sheet anyway.
  const isUncovered = whole.isIllegible || (await readUnderStamps(worker, stamped, lines));
  // In a blurred photo a minus runs into its digit once pale ink is deepened.
  addLostMinus(gray, lines);
  // Stands before the last assessment and not in the condition below, where an earlier reason
  // would keep it from running.
  const hasCutFigures = !whole.isIllegible && offerCutFigures(gray, lines);
  // Two steps, as both lists are needed: fewer lines in `legible` than in `lines` mark the sheet
  // as partly illegible, while scribbles are left out without that effect.
  const legible = withoutNonsense(lines);
  const kept = withoutScribbles(legible);
  const boxes = kept.flatMap(({ words }) => words.map(({ bbox }) => bbox));
  // The lines have changed since the first assessment, so they are assessed anew, first put in
  // rows of tables and then in columns of text. An illegible sheet keeps its first assessment.
  const found = whole.isIllegible ? whole : assess(inTextColumns(inRowsOfTable(kept)));
  // One reason is enough, and a sheet that is illegible as a whole is not called partly illegible
  // as well.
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
  return { turn, ...found, isPartlyIllegible };
}

/**
 * A sheet that lies on its head or side is turned to be read. In strongly reduced print the engine passes over most of a
 * table, and reads it in a larger picture.
 */
export async function readSheet(worker: OcrWorker, drawn: DrawnSheet, drawAgain: DrawAgain): Promise<SheetReading> {
  // Draws again at most twice: once to turn the sheet, and once to enlarge it.
  let prepared = preparePicture(drawn);
  const { letters, single } = prepared.found;
  const turn = await turnOfSheet(worker, prepared.image, [...letters, ...single]);
  // The letters found before lie in the old picture, so everything is prepared anew from the new
  // drawing.
  if (turn) prepared = preparePicture(await drawAgain(drawn.enlarged, pageTurn(drawn.rotation + turn)));
  const reading = await readPrepared(worker, prepared);
  // Only a sheet still at its usual size is enlarged, so there is one such step and no loop.
  const enlarged = drawn.enlarged === 1 ? enlargementForWords(reading.words) : 1;
  if (enlarged === 1) return reading;
  // `reading.turn` already holds the turn found above, so the larger picture is drawn upright
  // without looking for it again.
  const larger = await readPrepared(worker, preparePicture(await drawAgain(enlarged, reading.turn)));
  // The larger picture has to yield more words to win. With 120 words in both, the first reading
  // stays.
  return larger.words.length > reading.words.length ? larger : reading;
}
