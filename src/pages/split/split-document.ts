/** Makes the parts of a document. It is read once, however many parts are made or tried. */

import { breathe } from '../../pdf/pause.ts';
import { loadPageSource, pagesToNewPdf } from '../operations/insert-pages.ts';
import { pageRun } from '../page-range.ts';

interface SplitPart {
  pages: readonly number[];
  bytes: Uint8Array;
}

type Progress = (done: number, total: number) => void;

async function partMaker(bytes: Uint8Array, password: string | undefined) {
  const source = await loadPageSource(bytes, password);
  const makePart = async (pages: readonly number[], isFirst: boolean): Promise<SplitPart> => {
    await breathe();
    return { pages, bytes: await pagesToNewPdf(source, pages, { part: isFirst ? 'first' : 'later' }) };
  };
  return { pageCount: source.doc.getPageCount(), makePart };
}

/** One part for each list of page indices; `progress` counts parts. */
export async function splitIntoParts(
  bytes: Uint8Array,
  pageLists: readonly (readonly number[])[],
  password?: string,
  progress?: Progress,
): Promise<SplitPart[]> {
  const { makePart } = await partMaker(bytes, password);
  const parts: SplitPart[] = [];
  for (const pages of pageLists) {
    parts.push(await makePart(pages, parts.length === 0));
    progress?.(parts.length, pageLists.length);
  }
  return parts;
}

/** Runs of pages of at most `limit` bytes each; a page that is larger alone makes a part. `progress` counts pages. */
export async function splitBySize(
  bytes: Uint8Array,
  limit: number,
  password?: string,
  progress?: Progress,
): Promise<SplitPart[]> {
  const { pageCount, makePart } = await partMaker(bytes, password);
  const parts: SplitPart[] = [];
  for (let start = 0; start < pageCount; ) {
    const left = pageCount - start;
    let best = await makePart([start], start === 0);
    let tooLong: number | undefined;
    // Doubles the length until a part is too large, then halves the gap.
    while (best.pages.length + 1 < (tooLong ?? left + 1)) {
      const { length } = best.pages;
      const tried = tooLong ? Math.floor((length + tooLong) / 2) : Math.min(2 * length, left);
      const candidate = await makePart(pageRun(start, tried), start === 0);
      if (candidate.bytes.length <= limit) best = candidate;
      else tooLong = tried;
    }
    parts.push(best);
    start += best.pages.length;
    progress?.(start, pageCount);
  }
  return parts;
}
