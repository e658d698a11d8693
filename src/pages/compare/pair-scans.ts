/** Pages without text have nothing to be paired by but their looks: an inserted scan would shift all that follow. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type GrayImage, renderGrayByWidth } from '../../pdf/raster/gray-page.ts';
import type { Pair } from './compare-versions.ts';
import type { PagePair } from './page-pairs.ts';

/** Pixels: enough for where the lines and pictures of a page stand. */
const WIDTH = 48;

/** The mean difference of the grays where both have some. */
function distance(a: GrayImage, b: GrayImage): number {
  const length = Math.min(a.data.length, b.data.length);
  let sum = 0;
  for (let at = 0; at < length; at++) sum += Math.abs(a.data[at] - b.data[at]);
  return sum / Math.max(1, length);
}

/** For each look of the shorter list its place in the longer one, in order and as alike as possible in all. */
function placeLooks(shorter: readonly GrayImage[], longer: readonly GrayImage[]): number[] {
  const spare = longer.length - shorter.length;
  /** By how many looks were skipped: the sum of differences so far, and the way there. */
  let ways: { cost: number; places: readonly number[] }[] = Array.from({ length: spare + 1 }, () => ({
    cost: 0,
    places: [],
  }));
  for (const [index, look] of shorter.entries()) {
    let best = { cost: Number.POSITIVE_INFINITY, places: [] as readonly number[] };
    ways = ways.map((way, skipped) => {
      if (way.cost < best.cost) best = way;
      const place = index + skipped;
      return { cost: best.cost + distance(look, longer[place]), places: [...best.places, place] };
    });
  }
  return [...ways.reduce((best, way) => (way.cost < best.cost ? way : best)).places];
}

/** Pairs anew what stands between pages with text, where one version has more pages without. */
export async function pairScans(
  proxies: Pair<PDFDocumentProxy>,
  pairs: readonly PagePair[],
  texts: Pair<readonly string[]>,
  signal: AbortSignal,
): Promise<readonly PagePair[]> {
  const hasNoText = texts.some((pages) => pages.every((text) => !text.trim()));
  const isScan = (pair: PagePair) =>
    hasNoText || pair.every((page, version) => !page || !texts[version][page - 1].trim());
  const lookOf = async (version: number, pageNumber: number) => {
    signal.throwIfAborted();
    const look = await renderGrayByWidth(proxies[version], pageNumber, WIDTH);
    (await proxies[version].getPage(pageNumber)).cleanup();
    return look;
  };
  const paired: PagePair[] = [];
  for (let from = 0, to = 0; from < pairs.length; from = to) {
    while (to < pairs.length && isScan(pairs[to])) to++;
    if (to === from) {
      paired.push(pairs[to++]);
      continue;
    }
    const run = pairs.slice(from, to);
    const pages = [0, 1].map((version) => run.flatMap((pair) => pair[version] ?? []));
    const short = pages[0].length < pages[1].length ? 0 : 1;
    const [few, many] = [pages[short], pages[1 - short]];
    if (few.length === many.length || few.length === 0) {
      paired.push(...run);
      continue;
    }
    const looks: GrayImage[][] = [[], []];
    for (const page of few) looks[0].push(await lookOf(short, page));
    for (const page of many) looks[1].push(await lookOf(1 - short, page));
    const places = placeLooks(looks[0], looks[1]);
    paired.push(
      ...many.map((page, place): PagePair => {
        const partner = few[places.indexOf(place)];
        return short === 0 ? [partner, page] : [page, partner];
      }),
    );
  }
  return paired;
}
