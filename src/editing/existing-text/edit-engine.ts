/**
 * Replaces text that a page already has, in three steps: `reading/` finds its glyphs and what surrounds them,
 * `setting/` works out which letters are new and where all of them go, `writing/` changes the page's content. Letters
 * that the person didn't touch keep their glyphs. Every refusal comes before anything is written.
 */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { redrawAnnotation } from '../../annotations/appearances/redraw.ts';
import { readPageRuns } from '../../pdf/content/page-runs.ts';
import { unfoldForms } from '../../pdf/content/unfold-forms.ts';
import { withWholeLetters } from '../../pdf/text/loose-accents.ts';
import type { RichRun } from '../rich-text/rich-runs.ts';
import { baseStyle } from './line-look.ts';
import { withBullets } from './reading/bullets.ts';
import { assertLeftToRight, NOT_IN_PAGE } from './reading/line-letters.ts';
import { type OldParagraph, readParagraph } from './reading/old-paragraph.ts';
import { endOfDrawnRow, hasNeighbours, standsInRow } from './reading/surroundings.ts';
import { endOfRow } from './reading/text-below.ts';
import { type LineAnchor, TextEditError } from './run-tools.ts';
import { type NewText, newLetters, type StyleOverride, withOldMarks } from './setting/new-letters.ts';
import { isNoRoom, layOut, layOutWithRoom, missingHeight, type ParagraphLayout } from './setting/paragraph-layout.ts';
import type { PlacedLine } from './setting/placed-line.ts';
import { type SetLetter, setLetters } from './setting/set-letters.ts';
import { moveBelow } from './writing/move-below.ts';
import { moveMarks } from './writing/write-followers.ts';
import { writeParagraph } from './writing/write-paragraph.ts';

/** Replaces one line on a page (0-based); a blank text deletes it. Footnote marks stay with their words. */
export async function replaceLineText(
  document: PDFDocument,
  pageIndex: number,
  anchor: LineAnchor,
  text: string,
  override: StyleOverride = {},
): Promise<void> {
  const paragraph = readLines(document, pageIndex, [anchor]);
  const line = text.replace(/[\t\n\v\f\r]+/g, ' ');
  const whole = line.trim() && withWholeLetters(withOldMarks(paragraph, line));
  await replace(paragraph, { text: whole, override }, { wrap: false });
}

/**
 * Replaces the lines as one paragraph; a blank text deletes them. The text is compared with that of `richRunsOfLines`,
 * and `runs` say where its look differs from `baseStyle`.
 */
export async function replaceParagraphText(
  document: PDFDocument,
  pageIndex: number,
  anchors: readonly LineAnchor[],
  text: string,
  override: StyleOverride = {},
  layout: ParagraphLayout = {},
  runs?: readonly RichRun[],
): Promise<void> {
  if (anchors.length > 0) await replace(readLines(document, pageIndex, anchors), { text, runs, override }, layout);
}

/** Forms inside forms are unfolded one after the other. */
const DEEPEST_FORM = 8;

/** Text that the page draws through a form object is put into the page first, so the document may have changed. */
export function readLines(
  document: PDFDocument,
  pageIndex: number,
  anchors: readonly LineAnchor[],
  depth = 0,
): OldParagraph {
  const page = document.getPage(pageIndex);
  try {
    return readParagraph(page, readPageRuns(document, page), anchors);
  } catch (error) {
    if (!isNotInPage(error) || depth === DEEPEST_FORM) throw error;
    const unfolded = anchors.filter(({ origin: [x, y], dir: [ux, uy], size }) =>
      unfoldForms(document, page, [x + 0.3 * size * (ux - uy), y + 0.3 * size * (uy + ux)]),
    );
    if (unfolded.length === 0) throw error;
    return readLines(document, pageIndex, anchors, depth + 1);
  }
}

export const isNotInPage = (error: unknown) => error instanceof TextEditError && error.message === NOT_IN_PAGE;

const lettersFor = (paragraph: OldParagraph, text: NewText) =>
  setLetters(paragraph.page.page.doc, paragraph, newLetters(paragraph, text), !text.override.font);

const withinMargins = (paragraph: OldParagraph) => ({
  ...paragraph,
  edge: Math.min(paragraph.edge, paragraph.margin),
});

/** What a taller cell beside the text leaves below it. */
function roomInRow({ around, lines }: OldParagraph): number {
  const { y } = lines[lines.length - 1];
  return y - (endOfRow(around, lines) ?? y);
}

/** Text that needs a line more takes what stands below it further down. Gives the paragraph as it then is. */
function withRoomBelow(paragraph: OldParagraph, missing: number): OldParagraph | undefined {
  if (missing > 0 && !moveBelow(paragraph, missing)) return undefined;
  const { page } = paragraph.page;
  const anchors = paragraph.lines.map(({ anchor }) => anchor);
  return withinMargins(readParagraph(page, readPageRuns(page.doc, page), anchors));
}

/** Shares of the size that a text may shrink to where it has filled its table cell or frame. */
const SMALLER = [0.9, 0.8, 0.75];
/** Letters may be this much narrower before the next smaller size looks better. */
const LEAST_SQUEEZE = 0.9;

function layOutIfItFits(...text: Parameters<typeof layOut>): PlacedLine[] | undefined {
  try {
    return layOut(...text);
  } catch (error) {
    if (error instanceof TextEditError) return undefined;
    throw error;
  }
}

async function setInPlace(
  paragraph: OldParagraph,
  text: NewText,
  letters: readonly SetLetter[],
  layout: ParagraphLayout,
): Promise<PlacedLine[]> {
  try {
    return layOut(paragraph, letters, layout);
  } catch (error) {
    const { around, lines } = paragraph;
    const isCell =
      layout.wrap === false
        ? hasNeighbours(around, lines[0])
        : standsInRow(around, lines) || endOfDrawnRow(around, lines) !== undefined;
    if (!isNoRoom(error) || !isCell || text.override.size) throw error;
    let smallest: PlacedLine[] | undefined;
    const { size } = baseStyle(paragraph);
    for (const room of [withinMargins(paragraph), paragraph])
      for (const share of SMALLER) {
        const smaller = { ...text, override: { ...text.override, size: share * size } };
        const lines = layOutIfItFits(room, await lettersFor(paragraph, smaller), layout);
        if (lines?.every(({ letters }) => letters.every(({ squeeze }) => squeeze > LEAST_SQUEEZE))) return lines;
        smallest = lines ?? smallest;
      }
    if (!smallest) throw error;
    return smallest;
  }
}

/** A long word in a narrow cell fits into no line, however small: the row grows by the lines that the word is cut into. */
async function setInTallerRow(
  neat: OldParagraph,
  text: NewText,
  letters: readonly SetLetter[],
  layout: ParagraphLayout,
) {
  if (endOfRow(neat.around, neat.lines) === undefined) return undefined;
  const missing = missingHeight(neat, letters, layout, true);
  const paragraph = missing ? withRoomBelow(neat, missing - roomInRow(neat)) : undefined;
  return paragraph && { paragraph, lines: layOutWithRoom(paragraph, await lettersFor(paragraph, text), layout, true) };
}

/** In text sizes: texts of a table's row that stand closer read as one, and would be edited together from then on. */
const BETWEEN_CELLS = 0.95;

const keptApart = (paragraph: OldParagraph) => ({
  ...paragraph,
  around: { ...paragraph.around, clearance: BETWEEN_CELLS },
});

/** Words that would come close to the next cell of their row go on in a further line where the row can grow. */
async function setApart(neat: OldParagraph, text: NewText, letters: readonly SetLetter[], layout: ParagraphLayout) {
  const hasWords = (text.text.match(/\p{L}{2,}/gu) ?? []).length > 1;
  if (layout.wrap !== false || !hasWords || endOfRow(neat.around, neat.lines) === undefined) return undefined;
  // Borders keep them apart anyhow.
  if (endOfDrawnRow(neat.around, neat.lines) !== undefined) return undefined;
  const apart = keptApart(neat);
  const missing = missingHeight(apart, letters, layout);
  if (!missing) {
    const lines = layOutIfItFits(apart, letters, layout);
    return lines && { paragraph: apart, lines };
  }
  const roomy = withRoomBelow(apart, missing - roomInRow(apart));
  if (!roomy) return undefined;
  const paragraph = keptApart(roomy);
  return { paragraph, lines: layOutWithRoom(paragraph, await lettersFor(paragraph, text), layout) };
}

async function setText(old: OldParagraph, text: NewText, layout: ParagraphLayout) {
  const letters = await lettersFor(old, text);
  const neat = withinMargins(old);
  const apart = await setApart(neat, text, letters, layout);
  if (apart) return apart;
  const missing = missingHeight(neat, letters, layout);
  const roomy = missing ? withRoomBelow(neat, missing - roomInRow(neat)) : undefined;
  // Where its column alone has no room, all of the page may.
  if (!roomy && missing && old.around.column) {
    return setText({ ...old, around: { ...old.around, column: undefined } }, text, layout);
  }
  if (roomy) return { paragraph: roomy, lines: layOutWithRoom(roomy, await lettersFor(roomy, text), layout) };
  // Where no line more has room, the lines may be a little longer instead.
  const paragraph = missing === 0 ? neat : old;
  try {
    return { paragraph, lines: await setInPlace(paragraph, text, letters, layout) };
  } catch (error) {
    const taller = isNoRoom(error) ? await setInTallerRow(neat, text, letters, layout) : undefined;
    if (!taller) throw error;
    return taller;
  }
}

async function replace(old: OldParagraph, text: NewText, layout: ParagraphLayout): Promise<void> {
  if (!text.text.trim()) return writeParagraph(withBullets(old), []);
  assertLeftToRight(text.text);
  const { paragraph, lines } = await setText(old, text, layout);
  writeParagraph(paragraph, lines);
  const { page } = paragraph.page;
  for (const mark of moveMarks(paragraph, lines)) await redrawAnnotation(page.doc, mark, page);
}
