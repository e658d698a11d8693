/** A page as a text edit sees it: turned so that the text runs from left to right, with its start at (0, 0). */

import type { PDFPage } from '@cantoo/pdf-lib';
import { type Glyph, glyphOrigin, pageGlyphs } from '../../../pdf/content/page-glyphs.ts';
import type { PageRuns } from '../../../pdf/content/page-runs.ts';
import { type PageScene, readPageScene } from '../../../pdf/content/page-scene.ts';
import { invertMatrix, type Matrix, type Point, transformPoint } from '../../../pdf/geometry/matrix.ts';
import { type Box, boundingBox } from '../../../pdf/geometry/rect.ts';
import type { LineAnchor } from '../run-tools.ts';
import { type PageAlphabets, readAlphabets } from './page-alphabets.ts';

export interface PlacedGlyph extends Glyph {
  /** Where it starts in the text's frame. */
  x: number;
  y: number;
  /** It runs in the direction of the text. */
  isAlong: boolean;
}

export interface TextPage extends PageRuns {
  page: PDFPage;
  scene: PageScene;
  glyphs: PlacedGlyph[];
  alphabets: PageAlphabets;
  /** From the text's frame to the page, and back. */
  toPage: Matrix;
  toFrame: Matrix;
}

export function readTextPage(page: PDFPage, pageRuns: PageRuns, { origin, dir: [ux, uy] }: LineAnchor): TextPage {
  const toPage: Matrix = [ux, uy, -uy, ux, origin[0], origin[1]];
  const toFrame = invertMatrix(toPage);
  const glyphs = pageGlyphs(pageRuns).map((glyph) => {
    const [x, y] = transformPoint(toFrame, glyphOrigin(glyph));
    return Object.assign(glyph, { x, y, isAlong: glyph.run.dir[0] * ux + glyph.run.dir[1] * uy > 0.95 });
  });
  const scene = readPageScene(pageRuns.ops);
  return { ...pageRuns, page, scene, glyphs, alphabets: readAlphabets(glyphs), toPage, toFrame };
}

/** The bounds of page points in the text's frame. */
export function boxInFrame({ toFrame }: TextPage, points: readonly Point[]): Box {
  return boundingBox(points.map((point) => transformPoint(toFrame, point)));
}
