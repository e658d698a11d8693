/** Reads what the flowing text and the tables of a page are made from. */

import { AnnotationMode, type PDFPageProxy } from 'pdfjs-dist';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import type { Barriers } from '../../pdf/text/tables/rulings.ts';
import { readHeavyTexts } from '../heavy-text.ts';
import { iconBullets, withDrawnBullets } from '../layout/drawn-bullets.ts';
import { parseFontName } from '../layout/export-fonts.ts';
import { fontObjectOf } from '../layout/page-layers.ts';
import { readPaintedBoxes } from '../layout/painted-boxes.ts';
import { withMarksInLine, withRaisedNumbers } from '../layout/raised-marks.ts';
import { readSeenPage, type SeenPage, seenRulings } from '../layout/seen-page.ts';
import { flowPageOf } from './flow-page.ts';
import type { FlowPage } from './flow-rows.ts';
import type { LeftOut } from './left-out.ts';

/** In milliseconds. */
const LONGEST_FONT_WAIT = 2000;

const inLine = ({ items }: SeenPage) => withRaisedNumbers(withMarksInLine(items));

/** For the search for headers and footers, which compares the lines of several pages. */
export async function readLineItems(page: PDFPageProxy): Promise<readonly PageTextItem[]> {
  return inLine(await readSeenPage(page));
}

/** The ids of the bold fonts. A page with a single font has nothing to set apart, and needn't be taken apart. */
async function boldFonts(page: PDFPageProxy, items: readonly PageTextItem[]): Promise<Set<string>> {
  const ids = [...new Set(items.map(({ fontName }) => fontName))];
  if (ids.length < 2) return new Set();
  await page.getOperatorList({ annotationMode: AnnotationMode.DISABLE });
  // The browser still has to take the fonts in; one that it never reports is no reason to wait for long.
  const loaded = ids.map((id) => new Promise((done) => page.commonObjs.get(id, done)));
  await Promise.race([Promise.all(loaded), new Promise((done) => setTimeout(done, LONGEST_FONT_WAIT))]);
  const isBold = (id: string) => {
    const font = fontObjectOf(page, id);
    return Boolean(font && (font.bold || font.black || parseFontName(font.name ?? '').bold));
  };
  return new Set(ids.filter(isBold));
}

export async function readFlowPage(
  page: PDFPageProxy,
  runningKeys: ReadonlySet<string>,
  barriers?: Barriers,
): Promise<FlowPage> {
  return flowPageOf(await readPageText(page, barriers), runningKeys);
}

/** The same for text that is read on, whose lists keep their bullets. */
export async function readFlowPageWithBullets(
  page: PDFPageProxy,
  { runningKeys, barriers, leftOut }: { runningKeys: ReadonlySet<string>; barriers?: Barriers; leftOut: LeftOut },
): Promise<FlowPage> {
  const text = await readPageText(page, barriers);
  const { shapes } = await readPaintedBoxes(page, text.matrix);
  shapes.push(...iconBullets(text.icons));
  return flowPageOf({ ...text, items: withDrawnBullets(text.items, shapes) }, runningKeys, leftOut);
}

async function readPageText(page: PDFPageProxy, barriers?: Barriers) {
  const seen = await readSeenPage(page, { exactly: true, isHeavy: await readHeavyTexts(page) });
  const items = inLine(seen);
  const rulings = barriers && { ...seenRulings(barriers, seen), width: seen.width, height: seen.height };
  return { items, icons: seen.icons, rulings, boldFonts: await boldFonts(page, items), matrix: seen.matrix };
}
