/** Types over one word the way the editor does, and lets MuPDF, poppler and qpdf judge the result. */

import { replaceParagraphText } from '../../src/editing/existing-text/edit-engine.ts';
import { richRunsOfLines } from '../../src/editing/existing-text/line-look.ts';
import { loadPageTextLines } from '../../src/editing/existing-text/page-text-lines.ts';
import { readParagraph } from '../../src/editing/existing-text/reading/old-paragraph.ts';
import { TextEditError } from '../../src/editing/existing-text/run-tools.ts';
import { runsText } from '../../src/editing/rich-text/rich-runs.ts';
import { readPageRuns } from '../../src/pdf/content/page-runs.ts';
import { modifyPdf } from '../../src/pdf/document.ts';
import { boundingRect, type Rect } from '../../src/pdf/geometry/rect.ts';
import { openRenderDocument } from '../../src/pdf/render-document.ts';
import { findParagraphLines } from '../../src/pdf/text/paragraphs.ts';
import type { TextLine } from '../../src/pdf/text/text-lines.ts';
import {
  changesBeside,
  contrastIn,
  type DrawnGlyph,
  type DrawnPage,
  drawnPage,
  isInRect,
} from '../judges/drawn-page.ts';
import { runJudge } from '../judges/judge.ts';
import { expectQpdfAccepts } from '../judges/pdf-judges.ts';
import { NotApplicable, Refused } from './step.ts';

const PAGES_TO_TRY = 3;
/**
 * At least three letters that touch no further letter, digit, hyphen or soft hyphen. "well-known"
 * and "abc1" give no match, so half of a divided word is never chosen.
 */
const WORD = /(?<![\p{L}\p{N}\u00ad-])\p{L}{3,}(?![\p{L}\p{N}\u00ad-])/gu;

/**
 * `chooseWord` makes it, `typeOver` carries it out and `judgeWordEdit` checks against it, so all
 * three speak of the same lines and the same area.
 */
export interface WordEdit {
  pageNumber: number;
  lines: TextLine[];
  old: string;
  typed: string;
  /** All that may change, on the page as shown: the lines across the whole page, and room for two more below. */
  area: Rect;
}

/** A word from the middle of the first page that has one: in a paragraph of several lines, or in a line by itself. */
export async function chooseWord(bytes: Uint8Array, inParagraph: boolean, typed: string): Promise<WordEdit> {
  const proxy = await openRenderDocument(bytes);
  try {
    for (let pageNumber = 1; pageNumber <= Math.min(PAGES_TO_TRY, proxy.numPages); pageNumber++) {
      const { lines: all, barriers } = await loadPageTextLines({ bytes, proxy }, pageNumber);
      const choices = all.filter(({ text }) => text.match(WORD));
      const middle = choices.length >> 1;
      // The search starts at the middle line, runs to the end and then takes the first half: five
      // choices are tried in the order 2, 3, 4, 0, 1.
      for (const line of [...choices.slice(middle), ...choices.slice(0, middle)]) {
        const lines = findParagraphLines(all, line, barriers);
        if (inParagraph && lines.length < 2) continue;
        // In a paragraph the word is taken from its first line, so that a longer or shorter one
        // shifts the lines below. If that line has no word, the chosen line has one, as it passed
        // the filter.
        const words = (inParagraph ? lines[0] : line).text.match(WORD) ?? line.text.match(WORD)!;
        const viewport = (await proxy.getPage(pageNumber)).getViewport({ scale: 1 });
        const edited = inParagraph ? lines : [line];
        // Corners are laid out along the line's own direction and at right angles to it, so turned
        // text works too, then converted to the page as shown. With size 10 the area reaches 12
        // above the baseline, and 40 below it in a paragraph or 5 for a single line.
        const corners = edited.flatMap(({ origin: [x, y], dir: [ux, uy], size }) =>
          [-3000, 3000].flatMap((along) =>
            [1.2 * size, (inParagraph ? -4 : -0.5) * size].map(
              (up) =>
                viewport.convertToViewportPoint(x + ux * along - uy * up, y + uy * along + ux * up) as [number, number],
            ),
          ),
        );
        return { pageNumber, lines: edited, old: words[words.length >> 1], typed, area: boundingRect(corners) };
      }
    }
    throw new NotApplicable(inParagraph ? 'no paragraph' : 'no word');
  } finally {
    // The document is also closed when a word is returned from inside the loop or when a page
    // throws.
    await proxy.loadingTask.destroy();
  }
}

export async function typeOver(bytes: Uint8Array, { pageNumber, lines, old, typed }: WordEdit): Promise<Uint8Array> {
  try {
    return await modifyPdf(bytes, (document) => {
      const page = document.getPage(pageNumber - 1);
      const runs = richRunsOfLines(readParagraph(page, readPageRuns(document, page), lines));
      // The same borders as in `WORD`, with the chosen word in place of the letters. It consists
      // of letters only, so nothing needs escaping. Without the `g` flag, `test` keeps no position
      // and one occurrence is replaced.
      const word = new RegExp(WORD.source.replace('\\p{L}{3,}', old), 'u');
      const run = runs.find(({ text }) => word.test(text));
      // A word spread over two runs matches in neither. `NotApplicable` passes through the `catch`
      // below unchanged.
      if (!run) throw new NotApplicable('the word is divided, or in several looks');
      // The run is changed in place before `runsText` is called, so the plain text and the runs
      // handed to the editor agree.
      run.text = run.text.replace(word, typed);
      return replaceParagraphText(
        document,
        pageNumber - 1,
        lines,
        runsText(runs),
        {},
        { wrap: lines.length > 1 },
        runs,
      );
    });
  } catch (error) {
    // The editor's own error means that it declined this text, which is a refusal and not a
    // failure.
    throw error instanceof TextEditError ? new Refused(error.message) : error;
  }
}

/** Those of `glyphs` that have no counterpart among `others`. */
function without(glyphs: readonly DrawnGlyph[], others: readonly DrawnGlyph[], keyOf: (glyph: DrawnGlyph) => string) {
  // Counting makes repeated glyphs matter: for a, a, b against a single a, the second a and the b
  // are left over.
  const counts = new Map<string, number>();
  for (const other of others) counts.set(keyOf(other), (counts.get(keyOf(other)) ?? 0) + 1);
  return glyphs.filter((glyph) => {
    const count = counts.get(keyOf(glyph)) ?? 0;
    counts.set(keyOf(glyph), count - 1);
    return count <= 0;
  });
}

const byLook = ({ text, look }: DrawnGlyph) => `${text} ${look}`;
/**
 * Positions are rounded to a tenth, so tiny differences in arithmetic don't count as a move.
 */
const byPlace = (glyph: DrawnGlyph) => `${byLook(glyph)} ${glyph.origin.map((value) => value.toFixed(1))}`;
/**
 * Hyphens are left out because wrapping a paragraph anew can add or remove them, which would upset
 * the letter counts below.
 */
const isLetter = ({ text }: DrawnGlyph) => !/[-\u00ad\u2010_.…]/.test(text);
/**
 * Normalising opens ligatures, so a single "ﬁ" glyph counts as the two letters "fi".
 */
const spelled = (glyphs: readonly DrawnGlyph[]) =>
  glyphs
    .map(({ text }) => text)
    .join('')
    .normalize('NFKC');
/**
 * Parts of longer words count too. That does no harm where only the counts before and after are
 * compared.
 */
const occurrences = (text: string, part: string) => text.split(part.normalize('NFKC')).length - 1;

function judgeGlyphs({ old, typed, area }: WordEdit, before: DrawnPage, after: DrawnPage): string | undefined {
  const beside = changesBeside(before, after, [area]);
  if (beside > 0) throw new Error(`${beside} pixels changed beside the text`);
  const [was, is] = [before, after].map(({ glyphs }) =>
    glyphs.filter((glyph) => isInRect(area, glyph.origin) && isLetter(glyph)),
  );
  // If the old word can't be found in the glyphs even before the edit, the later counts mean
  // nothing, so a remark is returned instead of an error.
  const oldCount = occurrences(spelled(was), old);
  if (oldCount === 0) return 'whose letters MuPDF can’t read';
  const word = typed.replaceAll(' ', '');
  // Counted as an increase, since the typed word may have stood in the area before. It can exceed
  // 1 where one word is drawn several times over.
  const copies = occurrences(spelled(is), word) - occurrences(spelled(was), word);
  if (copies < 1) throw new Error(`“${typed}” is not on the page`);
  // Replacing 5 letters by 8 in one copy must make the text exactly 3 letters longer. Another
  // difference means that letters stayed behind or went missing.
  if (spelled(is).length - spelled(was).length !== copies * (word.length - old.normalize('NFKC').length)) {
    throw new Error(`letters of “${old}” remain, or others are gone`);
  }
  if (occurrences(spelled(is), old) !== oldCount - copies) throw new Error(`“${old}” is still there`);
  // Letters whose look no longer occurs after the edit. Only the replaced ones may be among them:
  // for one copy of "house", five at most.
  const restyled = spelled(without(was, is, byLook));
  if (restyled.length > copies * old.normalize('NFKC').length)
    throw new Error(`other letters changed their look: ${restyled.slice(0, 40)}`);

  const moved = without(is, was, byPlace);
  // The measure is a quarter of the strongest contrast among the glyphs that left their place, but
  // no more than 40: 100 before asks for 25 now, 200 asks for 40. Faint text may thus stay faint.
  const legible = Math.min(40, Math.max(...without(was, is, byPlace).map(({ body }) => contrastIn(before, body))) / 4);
  // Only glyphs that are new at their place and occur in the typed word are examined.
  for (const glyph of moved.filter(({ text }) => word.includes(text))) {
    if (/^(0|\.notdef)$/.test(glyph.glyph)) throw new Error(`“${glyph.text}” is an empty box`);
    if (contrastIn(after, glyph.body) < legible) throw new Error(`“${glyph.text}” can't be seen`);
  }
  // A glyph clashes when the middle of its body lies inside that of a glyph with different text.
  // Equal letters are passed over, which also keeps a glyph from clashing with itself.
  const clashes = (glyphs: readonly DrawnGlyph[]) =>
    glyphs.filter(({ body: [x1, y1, x2, y2], text }) =>
      glyphs.some((other) => other.text !== text && isInRect(other.body, [(x1 + x2) / 2, (y1 + y2) / 2])),
    ).length;
  // Overlaps that the page had before are allowed. With several copies drawn over each other the
  // test would mislead, so it is skipped.
  if (copies === 1 && clashes(is) > clashes(was)) throw new Error('letters are printed over each other');
  return undefined;
}

async function judgeReading({ pageNumber, old, typed }: WordEdit, original: Uint8Array, edited: Uint8Array) {
  // Each answer is a pair, the original's output first and the edited file's second; the
  // comparisons below rely on that order.
  const ask = (program: 'pdftotext' | 'pdfinfo' | 'pdffonts', ...args: string[]) =>
    Promise.all([original, edited].map(async (bytes) => (await runJudge(program, args, { 'a.pdf': bytes })).stdout));
  const pages = ['-f', `${pageNumber}`, '-l', `${pageNumber}`];
  const [texts, tags, xmp, fonts] = await Promise.all([
    ask('pdftotext', '-raw', ...pages, 'a.pdf', '-'),
    ask('pdfinfo', '-struct-text', 'a.pdf'),
    ask('pdfinfo', '-meta', 'a.pdf'),
    ask('pdffonts', ...pages, 'a.pdf'),
  ]);
  // Only an increase counts, so oddities that the original already had aren't held against the
  // edit.
  const grew = ([before, after]: string[], pattern: RegExp) =>
    (after.match(pattern)?.length ?? 0) > (before.match(pattern)?.length ?? 0);
  // Finds "exam- ple" within a line. A following word that begins like "und" or "or" is passed
  // over, as in "Vor- und Nachteile".
  if (grew(texts, /\p{Ll}[-\u00ad] (?!und|oder|and|or|to|bzw)\p{Ll}/gu))
    throw new Error('a division stands in mid-line');
  // Spaces, quotes and labels such as "P (block)" are removed, so a word split over several
  // elements can still be found.
  const [tagged, stillTagged] = tags.map((text) => text.replace(/[\s"]|\b\w+ \((?:block|inline)\)/g, ''));
  // Both signs are needed: fewer old words, and no trace of the first typed word.
  if (occurrences(stillTagged, old) < occurrences(tagged, old) && !stillTagged.includes(typed.split(' ')[0])) {
    throw new Error('the text left the structure tree');
  }
  // Applies only when the edited file's metadata names PDF/A, PDF/UA or PDF/X. The pattern finds
  // rows of the font table with "no" under embedded, followed by the columns for subset and
  // Unicode.
  if (/pdf(?:a|ua|x)id:/.test(xmp[1]) && grew(fonts, / no +(?:yes|no) +(?:yes|no) /g)) {
    throw new Error('a font is not embedded, against the standard that the file claims');
  }
}

/** Gives a word for an edit that could only be judged in part. */
export async function judgeWordEdit(
  edit: WordEdit,
  original: Uint8Array,
  edited: Uint8Array,
): Promise<string | undefined> {
  // Only the original may fail to be drawn. If MuPDF can draw that but not the edited file, the
  // error goes through and fails the edit.
  const before = await drawnPage(original, edit.pageNumber).catch(() => undefined);
  await expectQpdfAccepts(edited, { original });
  if (!before) return 'that MuPDF can’t draw';
  const remark = judgeGlyphs(edit, before, await drawnPage(edited, edit.pageNumber));
  // Runs even when the glyphs gave a remark, so a page that MuPDF can't read is still judged by
  // poppler.
  await judgeReading(edit, original, edited);
  return remark;
}
