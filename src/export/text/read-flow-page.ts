/** Reads what the flowing text and the tables of a page are made from. */

import type { PDFPageProxy } from 'pdfjs-dist';
import { readPaintedBoxes } from '../../pdf/content/painted-boxes.ts';
import type { TextRun } from '../../pdf/content/text-runs.ts';
import type { Box } from '../../pdf/geometry/rect.ts';
import { iconBullets, withDrawnBullets } from '../../pdf/text/drawn-bullets.ts';
import { withInitialsInLine } from '../../pdf/text/initials.ts';
import { holdUnknownWords, withoutRecognised } from '../../pdf/text/numbered-fonts.ts';
import { readTextContent } from '../../pdf/text/page-text-items.ts';
import { withMarksInLine, withRaisedNumbers } from '../../pdf/text/raised-marks.ts';
import type { PlacedItems } from '../../pdf/text/running-lines.ts';
import type { Barriers } from '../../pdf/text/tables/rulings.ts';
import { signBoxes, withTickSigns } from '../../pdf/text/tick-signs.ts';
import { readHeavyTexts } from '../heavy-text.ts';
import { readFonts } from '../layout/fonts/engine-fonts.ts';
import { type EngineFont, parseFontName } from '../layout/fonts/export-fonts.ts';
import { withFormulasInLine } from '../layout/formulas/formulas-in-line.ts';
import { climbOfRows, inStraightRows } from '../layout/paragraphs/straight-rows.ts';
import { readSeenPage, type SeenPage, seenMatrix, seenRulings } from '../layout/seen-page.ts';
import { withAccountMinus } from '../layout/signs/account-minus.ts';
import { withDrawnEuros } from '../layout/signs/drawn-euros.ts';
import { withDrawnGaps } from '../layout/signs/drawn-gaps.ts';
import { doBoxesTouch, readTickBoxes } from '../layout/signs/tick-boxes.ts';
import { flowPageOf } from './flow-page.ts';
import type { FlowPage } from './flow-rows.ts';
import type { LeftOut } from './left-out.ts';
import { stretchesOf, withOtherRedDigits } from './red-numbers.ts';
import { redPrint } from './scanned-red.ts';
import { strikeOutComments } from './strike-out-comments.ts';
import { type StruckRow, struckRows } from './struck-rows.ts';
import { struckWords, withoutStrikes } from './struck-words.ts';
import { aroundUnknownSigns } from './unknown-signs.ts';

/**
 * The order matters: `withRaisedNumbers` works on what `withMarksInLine` returns.
 */
const inLine = ({ items }: SeenPage) => withRaisedNumbers(withMarksInLine(items));

/** For the search for headers and footers, which compares the lines of several pages. */
export async function readLineItems(page: PDFPageProxy): Promise<PlacedItems> {
  // The fonts come first because `readSeenPage` needs them.
  const fonts = await readFonts(page, (await readTextContent(page)).items);
  const seen = await readSeenPage(page, { fonts });
  return { items: inLine(seen), box: [0, 0, seen.width, seen.height] };
}

/** The ids of the bold ones. A single font has nothing to set apart. */
function boldFonts(fonts: ReadonlyMap<string, EngineFont>): Set<string> {
  // A font counts by its own flags or, where they say nothing, by its name; one without a name is
  // judged by the flags alone.
  const bold = [...fonts].filter(([, font]) => font.bold || font.black || parseFontName(font.name ?? '').bold);
  return new Set(fonts.size < 2 ? [] : bold.map(([id]) => id));
}

/**
 * For tables: the page, and how it would be read with other digits in its red numbers, which tells their cells from the
 * others; `undefined` where it has none.
 */
export async function readFlowPageWithReds(
  page: PDFPageProxy,
  barriers: Barriers | undefined,
  leftOut: LeftOut,
  redRuns: readonly TextRun[] = [],
): Promise<{ page: FlowPage; withOtherReds?: FlowPage }> {
  const text = await readPageText(page, barriers, leftOut);
  // Brings the runs into the coordinates of the items, as `withOtherRedDigits` compares the two
  // directly.
  const drawn = stretchesOf(redRuns, seenMatrix(page.getViewport({ scale: 1 })));
  // Takes the items as they were before their rows were straightened, since they have to lie over
  // the picture of the page. `climb` then moves the stretches found to the straightened items: at
  // 0.01, a number in an item that starts at x = 100 gets 1 lower.
  const printed = await redPrint(page, text.seen, text.climb);
  const items = withOtherRedDigits(text.items, [...drawn, ...printed]);
  // `withOtherRedDigits` returns the very same array if it changed no digit, so comparing identity
  // is enough to spare the second reading. A copy made on the way would make every page look as if
  // it had red numbers.
  return { page: flowPageOf(text), withOtherReds: items === text.items ? undefined : flowPageOf({ ...text, items }) };
}

/** For text that is read on, whose lists keep their bullets. */
export async function readFlowPageWithBullets(
  page: PDFPageProxy,
  {
    runningKeys,
    barriers,
    leftOut,
    ownCount,
    struck,
  }: {
    runningKeys: ReadonlySet<string>;
    barriers?: Barriers;
    leftOut: LeftOut;
    ownCount?: number;
    /** Gets the rows with struck words. */
    struck: StruckRow[];
  },
): Promise<FlowPage> {
  const text = await readPageText(page, barriers, leftOut, { inFormulas: withFormulasInLine, ownCount, struck });
  // The shapes come without tick boxes, which `readPageText` has taken out, so that these can't be
  // taken for bullets.
  const shapes = [...text.shapes, ...iconBullets(text.icons)];
  return flowPageOf(
    { ...text, items: withDrawnBullets(withDrawnGaps(text.items, text.strokes), shapes) },
    runningKeys,
    leftOut,
  );
}

/** Tables come without formulas: there, a line between two numbers is that above a sum. */
async function readPageText(
  page: PDFPageProxy,
  barriers?: Barriers,
  leftOut?: LeftOut,
  {
    inFormulas = (items) => items,
    ownCount,
    struck,
  }: { inFormulas?: typeof withFormulasInLine; ownCount?: number; struck?: StruckRow[] } = {},
) {
  // The steps build on each other: heavy texts and fonts go into the seen page, and its matrix
  // brings painted boxes, ticks and comments into the coordinates of the items. `seen.items` stays
  // as it was read, because strikes, unknown words and red print are looked for there, while the
  // changed items go on to `flowPageOf`.
  const isHeavy = await readHeavyTexts(page);
  const fonts = await readFonts(page, (await readTextContent(page)).items);
  const seen = await readSeenPage(page, { exactly: true, isHeavy, fonts, ownCount });
  const { shapes, strokes } = await readPaintedBoxes(page, seen.matrix);
  const ticks = await readTickBoxes(page, seen.matrix, { strokes, signs: signBoxes(seen.icons) });
  const whole = withInitialsInLine(seen.items);
  const climb = climbOfRows(whole);
  // Rows are straightened first, so that formulas are looked for in level lines. `climb` is handed
  // on for `redPrint`, which starts from the unstraightened items.
  const written = inFormulas(inStraightRows(whole, climb), strokes);
  // Without barriers there are no rulings at all, not even the size of the page, and
  // `pagesOnSheet` then takes the sheet for a single page.
  const drawn = barriers && withoutStrikes(seenRulings(barriers, seen), seen.items);
  const rulings = drawn && { ...drawn, width: seen.width, height: seen.height };
  const signed = withAccountMinus(inLine({ ...seen, items: written }), rulings);
  const items = withDrawnEuros(withTickSigns(signed, ticks), strokes);
  const boxes = [...ticks.drawn, ...ticks.fields];
  for (const text of aroundUnknownSigns(withoutRecognised(seen.icons, seen.items), items, boxes))
    leftOut?.note('Unlesbares Zeichen', text);
  // Drawn euro signs are put in before the search, so that their strokes meet a sign and aren't
  // taken for lines through text. Lines from comments count like painted ones. The caller's array
  // is filled in place.
  if (struck) {
    const lines = [...strokes, ...(await strikeOutComments(page, seen.matrix))];
    struck.push(...struckRows(withDrawnEuros(seen.items, strokes), lines));
  }
  // Only where nobody collects struck rows, as for tables: the words lose their line there, so
  // they are noted as left out.
  for (const text of leftOut && !struck ? struckWords(seen.items, strokes) : []) leftOut?.note('Durchstreichung', text);
  if (holdUnknownWords([...seen.icons, ...seen.items])) leftOut?.noteUnreadable(page.pageNumber);
  // One touch is enough: a shape that belongs to a tick box is dropped even if it is only a part
  // of it.
  const isTick = (shape: Box) => boxes.some((tick) => doBoxesTouch(tick, shape));
  return {
    items,
    seen: seen.items,
    climb,
    icons: seen.icons,
    shapes: shapes.filter((shape) => !isTick(shape)),
    strokes,
    rulings,
    boldFonts: boldFonts(fonts),
  };
}
