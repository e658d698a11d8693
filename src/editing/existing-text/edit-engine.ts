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
import { assertLeftToRight, NOT_IN_PAGE } from './reading/line-letters.ts';
import { type OldParagraph, readParagraph } from './reading/old-paragraph.ts';
import { type LineAnchor, TextEditError } from './run-tools.ts';
import { type NewText, newLetters, type StyleOverride, withOldMarks } from './setting/new-letters.ts';
import { layOut, type ParagraphLayout } from './setting/paragraph-layout.ts';
import { setLetters } from './setting/set-letters.ts';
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

async function replace(paragraph: OldParagraph, text: NewText, layout: ParagraphLayout): Promise<void> {
  if (!text.text.trim()) return writeParagraph(paragraph, []);
  assertLeftToRight(text.text);
  const letters = await setLetters(
    paragraph.page.page.doc,
    paragraph,
    newLetters(paragraph, text),
    !text.override.font,
  );
  const lines = layOut(paragraph, letters, layout);
  writeParagraph(paragraph, lines);
  const { page } = paragraph.page;
  for (const mark of moveMarks(paragraph, lines)) await redrawAnnotation(page.doc, mark, page);
}
