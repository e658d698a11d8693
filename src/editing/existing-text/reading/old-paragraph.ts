/** Lines of a page read as one text, with all that an edit has to keep. Refuses what can't be edited soundly. */

import type { PDFPage } from '@cantoo/pdf-lib';
import { isInvisible } from '../../../pdf/content/page-glyphs.ts';
import type { PageRuns } from '../../../pdf/content/page-runs.ts';
import { isStampMark } from '../../../pdf/content/stamp-markers.ts';
import type { BoxAlignment } from '../../rich-text/editor-keys.ts';
import { DEFAULT_LEADING } from '../../rich-text/rich-runs.ts';
import { type LineAnchor, TextEditError } from '../run-tools.ts';
import { columnBeside, RUNNING_TEXT } from './column-beside.ts';
import { type Follower, findFollowers } from './followers.ts';
import { findJoints, type Joint, reachWithNextWords } from './line-joints.ts';
import { isBlank, type Letter, type OldLine, readLine, SCAN, SOFT_HYPHEN } from './line-letters.ts';
import { findOwnColumn, standsInProse } from './own-column.ts';
import { learnLetters } from './page-alphabets.ts';
import { levelStandIns } from './stand-ins.ts';
import {
  columnEdge,
  edgeAroundMiddle,
  freeRoom,
  hasMarker,
  lineDistance,
  readSurroundings,
  type Surroundings,
} from './surroundings.ts';
import { evenEdge, findAlignment } from './text-alignment.ts';
import { type PlacedGlyph, readTextPage, type TextPage } from './text-page.ts';

export interface ParagraphLine extends OldLine {
  /** How the text goes on behind it; the last line ends with a break. Its last letter is the blank or the break. */
  joint: Joint;
  /** Every glyph of the line. */
  glyphs: PlacedGlyph[];
}

export interface OldParagraph {
  page: TextPage;
  /** From top to bottom. */
  lines: ParagraphLine[];
  /** Of all lines; the last one is a break that no editor shows. */
  letters: Letter[];
  align: BoxAlignment;
  /** Between two baselines. */
  pitch: number;
  /** Where lines wrap. */
  edge: number;
  /** Where they look best to end: as far as other text of the column, or as far from the page's edge as on the left. */
  margin: number;
  around: Surroundings;
  followers: Follower[];
}

const STAMP_REFUSAL =
  'Das ist ein Wasserzeichen oder eine Kopf- oder Fußzeile von Parvela. Du ersetzt oder entfernst sie im Werkzeug „Bearbeiten“ unter „Einfügen und gestalten“.';

export function readParagraph(pdfPage: PDFPage, pageRuns: PageRuns, anchors: readonly LineAnchor[]): OldParagraph {
  const [ux, uy] = anchors[0].dir;
  const height = ({ origin: [x, y] }: LineAnchor) => ux * y - uy * x;
  const sorted = anchors.toSorted((a, b) => height(b) - height(a));
  const page = readTextPage(pdfPage, pageRuns, sorted[0]);
  const own = new Set<PlacedGlyph>();
  const read = sorted.map((anchor) => readLine(page, anchor, own));
  assertTextEditable(page, read);
  for (const { letters } of read) levelStandIns(letters);
  const shown = read.flatMap(({ letters }) => letters);
  learnLetters(
    page.alphabets,
    // An accent drawn by itself is missing from the glyph that stands for the letter.
    shown.flatMap(({ text, glyphs, models }) =>
      isBlank({ text }) || glyphs.length > models.length ? [] : { text, glyph: models[0] },
    ),
  );

  const followers = findFollowers(page, read);
  const surroundings = readSurroundings(page, own, followers, read[0].size);
  const align = findAlignment(surroundings, read);
  const beside = columnBeside(surroundings, read);
  const around = { ...surroundings, beside, column: findOwnColumn(surroundings, read) };
  const free = Math.min(...read.map((line) => freeRoom(around, line)[1]));
  const column = columnEdge(around, read);
  const pageText = [...around.texts, ...sorted].map(({ text }) => text).join(' ');
  // Beyond the column of running text there may be room, but no word goes there.
  const end = standsInProse(around, read, column) ? Math.min(free, column) : free;
  const joints = findJoints(read, { column, free: end, align, isItem: (line) => hasMarker(around, line) }, pageText);
  const lines = read.map((line, index) => withJoint(line, joints[index] ?? 'break'));
  const widest = align === 'justify' ? evenEdge(read) : Math.max(...read.map(({ right }) => right));
  const flows = joints.some((joint) => joint !== 'break');
  const outermost = Math.max(around.page.x2 - 3 * read[0].size, widest);
  const wider = column > widest + 8 * read[0].size || column > (around.page.x2 * 2) / 3 ? column : outermost;
  // The end of a line alone says nothing about its column: the page's margins are about as wide on both sides.
  const leftMargin = Math.min(...around.texts.map(({ x1 }) => x1), ...read.map(({ left }) => left)) - around.page.x1;
  // The cells of a table are wider than their short texts.
  const isRunning = column - read[0].left > RUNNING_TEXT * read[0].size;
  const isInColumn = isRunning && beside !== undefined && column > widest && column < beside;
  const onPage = column > widest ? wider : Math.min(outermost, Math.max(wider, around.page.x2 - leftMargin));
  const alone = isInColumn ? column : onPage;
  const isAroundMiddle = align === 'center' && !flows;
  const wraps = isAroundMiddle
    ? edgeAroundMiddle(around, read)
    : flows
      ? flowingEdge(read, joints, align, column)
      : alone;
  const edge = Math.max(widest, Math.min(free, wraps));
  const margin = isAroundMiddle ? edge : Math.max(widest, column, around.page.x2 - leftMargin);
  const letters = lines.flatMap((line) => line.letters);
  return { page, lines, letters, align, pitch: pitchOf(around, read), edge, margin, around, followers };
}

function pitchOf(around: Surroundings, lines: readonly OldLine[]): number {
  const [first, last] = [lines[0], lines[lines.length - 1]];
  const own = (first.y - last.y) / (lines.length - 1);
  return own || (lineDistance(around, first) ?? DEFAULT_LEADING * last.size);
}

/** Share of their width that ragged lines may grow by where nothing tells how wide their column is. */
const RAGGED_GROWTH = 0.1;

/** Ragged lines end before their column does: anywhere up to where the next word would have fitted on one of them. */
function flowingEdge(lines: readonly OldLine[], joints: readonly Joint[], align: BoxAlignment, column: number): number {
  if (align === 'justify') return evenEdge(lines);
  const widest = Math.max(...lines.map(({ right }) => right));
  const reach = Math.min(...reachWithNextWords(lines, align).filter((_, index) => joints[index] !== 'break'));
  const limit = reach - 0.5 * lines[0].size;
  if (align === 'left' && column > widest + 1 && column < limit) return column;
  const growth = Math.min(limit - widest, RAGGED_GROWTH * (widest - Math.min(...lines.map(({ left }) => left))));
  return widest + (align === 'center' ? growth / 2 : growth);
}

function assertTextEditable({ scene }: TextPage, lines: readonly OldLine[]): void {
  const runs = lines.flatMap(({ letters }) => letters.flatMap(({ models }) => models.map(({ run }) => run)));
  if (runs.every(isInvisible)) throw new TextEditError(SCAN);
  if (runs.some(({ index }) => scene.settings.get(index)?.marks.some(isStampMark))) {
    throw new TextEditError(STAMP_REFUSAL);
  }
}

function withJoint(line: OldLine, joint: Joint): ParagraphLine {
  const glyphs = [...line.letters.flatMap((letter) => letter.glyphs), ...line.trailing];
  const letters = [...line.letters];
  const last = letters[letters.length - 1];
  // A soft hyphen that ends the last line stays with the text as the hyphen that it shows.
  if (joint !== 'division' && last.text === SOFT_HYPHEN) last.text = '-';
  if (joint === 'division' && letters.length > 1) {
    letters.pop();
    letters[letters.length - 1].hyphen = last;
  } else if (joint !== 'tight') {
    const { models, look, y } = letters.findLast((letter) => !letter.look.script) ?? last;
    const [text, x] = [joint === 'break' ? '\n' : ' ', last.x + last.width];
    letters.push({
      text,
      glyphs: line.trailing,
      models,
      look,
      x,
      y,
      width: 0,
      pitch: 0,
      offset: line.anchor.text.length,
    });
  }
  return { ...line, letters, joint, glyphs };
}
