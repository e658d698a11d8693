/**
 * Writes a changed text into the page's content. Each glyph is drawn by the operation that drew it or its model, so it
 * keeps colour, transparency, layer and tag without anyone knowing them; operations that nothing touched stay byte for
 * byte. Only text that would be clipped or covered there moves behind the rest of the content.
 */

import {
  type ContentEdit,
  isolateAndAppend,
  spliceContent,
  writePageContent,
} from '../../../pdf/content/page-content.ts';
import { strokeOperators } from '../../../pdf/content/page-scene.ts';
import type { TextRun } from '../../../pdf/content/text-runs.ts';
import { type Matrix, multiplyMatrix, type Point, transformPoint } from '../../../pdf/geometry/matrix.ts';
import { isBlank } from '../reading/line-letters.ts';
import type { OldParagraph } from '../reading/old-paragraph.ts';
import type { PlacedGlyph, TextPage } from '../reading/text-page.ts';
import { TextEditError } from '../run-tools.ts';
import { signOfGlyph } from '../setting/letter-faces.ts';
import type { PlacedLetter, PlacedLine } from '../setting/placed-line.ts';
import { dropReplacementTexts, markReopener } from './marked-text.ts';
import { type Impression, showInstead, textBlockInRunFont } from './show-operators.ts';
import { moveFollowers, newBars } from './write-followers.ts';

interface HostedImpression extends Impression {
  host: PlacedGlyph;
  /** It is its host, at the old place or another. */
  isOld: boolean;
}

export function writeParagraph(paragraph: OldParagraph, lines: readonly PlacedLine[]): void {
  const { page } = paragraph;
  const impressions = lines.flatMap(({ letters, trailing }) =>
    [...letters, ...trailing].flatMap((letter) => impressionsOf(page, letter)),
  );
  const highlights = newBars(page, lines, 'highlight');
  const isOnTop = highlights.length > 0 || wouldBeHidden(paragraph, lines);
  const old = new Set(paragraph.lines.flatMap(({ glyphs }) => glyphs));

  const kept = new Set(impressions.filter(({ isOld }) => isOld).map(({ host }) => host));
  const reworded = [
    ...impressions.filter(({ isOld }) => !isOld).map(({ host }) => host),
    ...[...old].filter((glyph) => isOnTop || !kept.has(glyph)),
  ];
  const marks = new Set(reworded.flatMap(({ run }) => page.scene.settings.get(run.index)?.marks ?? []));
  const edits = [
    ...rewriteRuns(page, old, isOnTop ? [] : impressions),
    ...dropReplacementTexts(page.page, marks),
    ...moveFollowers(paragraph, lines),
  ];
  const added = [
    ...highlights,
    ...(isOnTop ? blocksOnTop(page, impressions) : []),
    ...newBars(page, lines, 'underline'),
    ...newBars(page, lines, 'strike'),
  ];
  const content = spliceContent(page.content, edits);
  writePageContent(page.page.doc, page.page, added.length > 0 ? isolateAndAppend(content, added.join('\n')) : content);
}

function impressionsOf({ toPage }: TextPage, { letter, x, y, squeeze }: PlacedLetter): HostedImpression[] {
  const place = multiplyMatrix([squeeze, 0, 0, 1, x, y], toPage);
  return letter.prints.map(({ host, sign, matrix, fill }) => ({
    host,
    sign,
    fill,
    matrix: multiplyMatrix(matrix, place),
    isOld: letter.isKept && sign.font === host.run.font && sign.code === host.code,
  }));
}

/** Where a sign surely has ink, in sizes above the baseline. Some programs clip each letter to just its own shape. */
const INKED: readonly [signs: RegExp, heights: readonly [number, number]][] = [
  [/^[.,_…‚„]/, [0.02, 0.08]],
  [/^[-\u2010-\u2015\u00ad·]/, [0.22, 0.25]],
  [/^['"*°’‘“”]/, [0.5, 0.6]],
  [/^[acegm-suv-z:;]/, [0.1, 0.4]],
  [/^/, [0.1, 0.55]],
];

function wouldBeHidden({ page, around, letters }: OldParagraph, lines: readonly PlacedLine[]): boolean {
  const isClipped = (run: TextRun, points: Point[]) => {
    const clip = page.scene.settings.get(run.index)?.clip;
    const isOutside = ([x, y]: Point) => clip && (x < clip[0] || y < clip[1] || x > clip[2] || y > clip[3]);
    return points.some((point) => isOutside(transformPoint(page.toPage, point)));
  };
  const isCovered = (run: TextRun, points: Point[]) =>
    around.covers.some(
      ({ op, x1, y1, x2, y2 }) => op > run.index && points.some(([x, y]) => x > x1 && x < x2 && y > y1 && y < y2),
    );
  const body = (x: number, y: number, width: number, [bottom, top]: readonly number[]): Point[] => [
    [x + 0.15 * width, y + bottom],
    [x + 0.85 * width, y + top],
  ];
  const middle = (text: string, size: number) => INKED.find(([signs]) => signs.test(text))![1].map((up) => up * size);
  /** A clip may be just as high as the old letters, and cut off what is taller among the new ones. */
  const whole = (text: string, size: number) => [
    (/[gjpqy,;]/.test(text) ? -0.12 : 0.1) * size,
    (/[^acegm-suv-z.,]/.test(text) ? 0.66 : 0.45) * size,
  ];
  const wasEver = (test: typeof isClipped) =>
    letters.some(
      (old) => !isBlank(old) && test(old.models[0].run, body(old.x, old.y, old.width, middle(old.text, old.look.size))),
    );
  const placed = lines.flatMap((line) => line.letters).filter(({ letter }) => !isBlank(letter));
  const isNow = (test: typeof isClipped, now = placed, heights = middle) =>
    now.some(({ letter, x, y, width }) =>
      letter.prints.some(({ host }) => test(host.run, body(x, y, width, heights(letter.text, letter.size)))),
    );
  const typed = placed.filter(({ letter }) => !letter.isKept);
  // On top, what the page cuts off on purpose would come to light.
  if (wasEver(isClipped)) {
    if (!isNow(isClipped, typed)) return false;
    throw new TextEditError('Die Seite schneidet diesen Text ab; die Änderung wäre nicht ganz zu sehen.');
  }
  return isNow(isClipped) || isNow(isClipped, typed, whole) || (isNow(isCovered) && !wasEver(isCovered));
}

const isSamePlace = (a: Matrix, b: Matrix) => a.every((value, index) => Math.abs(value - b[index]) < 0.002);

/** The `old` glyphs go, the impressions come; each run keeps what it draws of other text. */
function rewriteRuns(
  page: TextPage,
  old: ReadonlySet<PlacedGlyph>,
  impressions: readonly HostedImpression[],
): ContentEdit[] {
  const runs = new Map(
    [...old].map(({ run }) => [run, { glyphs: [] as PlacedGlyph[], hosted: [] as HostedImpression[] }]),
  );
  for (const glyph of page.glyphs) runs.get(glyph.run)?.glyphs.push(glyph);
  for (const impression of impressions) runs.get(impression.host.run)?.hosted.push(impression);
  return [...runs].flatMap(([run, { glyphs, hosted }]) => {
    let next = 0;
    const shown = glyphs.flatMap((glyph): Impression[] => {
      if (!old.has(glyph)) return [{ sign: signOfGlyph(glyph), matrix: glyph.matrix }];
      const from = next;
      while (next < hosted.length && hosted[next].host.index <= glyph.index) next++;
      return hosted.slice(from, next);
    });
    const isSame = ({ sign, matrix, fill }: Impression, index: number) =>
      !fill && sign.font === run.font && sign.code === glyphs[index].code && isSamePlace(matrix, glyphs[index].matrix);
    if (shown.length === glyphs.length && shown.every(isSame)) return [];
    const { start, end } = page.ops[run.index];
    return [{ start, end, text: showInstead(page.ops, run, shown) }];
  });
}

/** In reading order, but text that is drawn twice one copy after the other, as before. */
function blocksOnTop(page: TextPage, impressions: readonly HostedImpression[]): string[] {
  const reopen = markReopener(page.page, page.ops);
  const byRun = new Map<TextRun, HostedImpression[]>();
  for (const impression of impressions) {
    const { run } = impression.host;
    byRun.set(run, [...(byRun.get(run) ?? []), impression]);
  }
  return [...byRun]
    .sort(([a], [b]) => a.index - b.index)
    .flatMap(([run, shown]) => {
      const setting = page.scene.settings.get(run.index)!;
      const stroke = run.renderMode === 0 ? [] : strokeOperators(setting, run.ctm);
      const block = ['q', ...stroke, ...textBlockInRunFont(run, shown), 'Q'];
      return [...setting.marks.map(reopen), ...block, ...setting.marks.map(() => 'EMC')];
    });
}
