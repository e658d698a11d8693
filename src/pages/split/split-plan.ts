/** Which pages make which part of a document that is split, and what the parts are called. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { partFileName, stripExtension } from '../../formats/file-names.ts';
import { pageRun, parsePageRange } from '../page-range.ts';

/**
 * Each start begins a part that runs up to the next start, the last one up to the end, so the
 * parts cover every page once. With 10 pages and starts [8, 0, 4] the firsts are 0, 4 and 8, and
 * the parts have 4, 4 and 2 pages.
 */
function splitAtStarts(pageCount: number, starts: readonly number[]): number[][] {
  // Page 0 is put in so that pages before the first start aren't lost. The set drops duplicates,
  // and the comparison is needed because a plain `sort` would put 10 before 2.
  const firsts = [...new Set([0, ...starts.filter((start) => start > 0 && start < pageCount)])].sort((a, b) => a - b);
  return firsts.map((first, index) => pageRun(first, (firsts[index + 1] ?? pageCount) - first));
}

/**
 * Starts a part at each multiple of `size`, which must be at least 1. Ten pages by 3 start at 0,
 * 3, 6 and 9, so the last part has a single page.
 */
export function chunkPages(pageCount: number, size: number): number[][] {
  return splitAtStarts(
    pageCount,
    pageRun(0, pageCount).filter((index) => index % size === 0),
  );
}

/** Megabytes as typed, in bytes. */
function parsePartSize(text: string): number {
  // Takes a decimal comma or point: "2,5" becomes 2.5 and gives 2,621,440 bytes. Empty text
  // becomes 0 and is refused below along with negative numbers.
  const megabytes = Number(text.trim().replace(',', '.'));
  if (!Number.isFinite(megabytes) || megabytes <= 0) throw new Error('Gib an, wie groß ein Teil höchstens sein darf.');
  return Math.round(megabytes * 1024 * 1024);
}

type Bookmarked = Pick<PDFDocumentProxy, 'numPages' | 'getOutline' | 'getDestination' | 'getPageIndex'>;

/** Sorted by page, which counts from 0. */
async function topLevelOutlineStarts(proxy: Bookmarked): Promise<{ title: string; page: number }[]> {
  const starts: { title: string; page: number }[] = [];
  for (const { title, dest } of (await proxy.getOutline()) ?? []) {
    // Caught for each bookmark on its own, so that one broken destination doesn't cost the others.
    try {
      // A destination is either a name to look up or the array itself. Its first entry tells the
      // page, as an index or as a reference that has to be resolved; without one the bookmark is
      // skipped.
      const [first] = (typeof dest === 'string' ? await proxy.getDestination(dest) : dest) ?? [];
      if (first != null)
        starts.push({ title, page: typeof first === 'number' ? first : await proxy.getPageIndex(first) });
    } catch {
      // A bookmark that leads nowhere begins no part.
    }
  }
  // The sort is stable, so bookmarks on the same page keep their order in the outline.
  return starts.sort((a, b) => a.page - b.page);
}

export type SplitMode = 'every' | 'bookmarks' | 'selected' | 'ranges' | 'size';

/** The dialog's fields as typed. */
export interface SplitChoice {
  /**
   * Says which of the other fields counts; the rest are ignored.
   */
  mode: SplitMode;
  every: string;
  ranges: string;
  size: string;
  /**
   * Page indices from 0, in any order.
   */
  selected: readonly number[];
}

interface PlannedPart {
  name: string;
  pages: number[];
}

/** Parts by size are found only by trying. `limit` is in bytes. */
export type SplitPlan = { parts: PlannedPart[] } | { limit: number; sizeText: string };

export const numberedPartName = (documentName: string, index: number) =>
  `${stripExtension(documentName)} (Teil ${index + 1}).pdf`;

/**
 * Bookmarks are what remains after the other modes. `size` doesn't get here, since `planSplit`
 * answers it first.
 */
async function planParts(name: string, proxy: Bookmarked, choice: SplitChoice): Promise<PlannedPart[]> {
  const { numPages } = proxy;
  const numbered = (lists: number[][]) => lists.map((pages, index) => ({ name: numberedPartName(name, index), pages }));
  if (choice.mode === 'every') {
    const size = Number.parseInt(choice.every, 10);
    // Negated so that it also catches NaN, which empty text gives and `size < 1` would let
    // through.
    if (!(size >= 1)) throw new Error('Gib an, nach wie vielen Seiten geteilt wird.');
    return numbered(chunkPages(numPages, size));
  }
  if (choice.mode === 'selected') {
    if (choice.selected.length === 0) throw new Error('Wähle die Seiten, mit denen ein neuer Teil beginnt.');
    return numbered(splitAtStarts(numPages, choice.selected));
  }
  if (choice.mode === 'ranges') {
    // Doubled or trailing semicolons make no empty parts.
    const pieces = choice.ranges.split(';').filter((piece) => piece.trim());
    if (pieces.length === 0) throw new Error('Gib die Teile an, getrennt durch Semikolon. Beispiel: 1-3; 4-10; 11-');
    // Unlike in the other modes, parts may overlap or leave pages out, just as they were typed.
    return numbered(pieces.map((piece) => parsePageRange(piece, numPages)));
  }
  const starts = await topLevelOutlineStarts(proxy);
  if (starts.length === 0) throw new Error('Dieses Dokument hat keine Lesezeichen, an denen es sich teilen lässt.');
  return splitAtStarts(
    numPages,
    starts.map(({ page }) => page),
  ).map((pages) => {
    // The first bookmark on the page gives the title. Only a part that begins at page 0 can lack
    // one: with bookmarks at 2 and 8, pages 0 and 1 become "Anfang".
    const title = starts.find(({ page }) => page === pages[0])?.title ?? 'Anfang';
    return { name: `${stripExtension(name)} - ${partFileName(title)}.pdf`, pages };
  });
}

/** Fails with the sentence to show in the dialog. */
export async function planSplit(documentName: string, proxy: Bookmarked, choice: SplitChoice): Promise<SplitPlan> {
  if (choice.mode === 'size') return { limit: parsePartSize(choice.size), sizeText: choice.size.trim() };
  const parts = await planParts(documentName, proxy, choice);
  // One range alone is useful, as it takes out some pages. In the other modes a single part would
  // be the whole document again.
  if (parts.length < 2 && choice.mode !== 'ranges') {
    throw new Error('Daraus entsteht nur ein Teil. Wähle eine kleinere Anzahl oder andere Seiten.');
  }
  return { parts };
}
