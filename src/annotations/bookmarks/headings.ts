/** The headings of a document, and the bookmarks they make. */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import type { OutlineNode } from '../../pdf/outline/outline.ts';
import { readPageLines } from '../../pdf/text/page-blocks.ts';
import { collectFromPages, type PageWalk } from '../collect-from-pages.ts';
import { findSectionHeadings } from './section-headings.ts';

const LONGEST_TITLE = 120;

export interface Heading {
  title: string;
  /** Counts from 0. */
  page: number;
  /** In points; absent on a turned page, where no height of the page leads to it. */
  top?: number;
  /** 1 has the largest type. */
  level: number;
}

/** The numbered sections of a contract count, however small their headings are set. */
const SECTION_LEVEL = 2;

export async function headingsOfPage(proxy: PDFDocumentProxy, pageNumber: number): Promise<Heading[]> {
  const page = await proxy.getPage(pageNumber);
  if (page.isPureXfa) return [];
  const { blocks, stretches } = await readPageLines(proxy, page);
  const sections = findSectionHeadings(stretches.map(({ lines }) => lines));
  return blocks.flatMap(({ kind, lines, text, top, level = 3 }) => {
    const ofSections = lines.flatMap((line) => {
      const title = sections.get(line);
      return title ? { title, top: Math.round((line.origin[1] + line.size) * 100) / 100, level: SECTION_LEVEL } : [];
    });
    const whole = { title: text, top, level: ofSections.length > 0 ? Math.min(level, SECTION_LEVEL) : level };
    return (kind === 'heading' ? [whole] : ofSections).map((heading) => ({
      title: Array.from(heading.title).slice(0, LONGEST_TITLE).join(''),
      page: pageNumber - 1,
      top: page.rotate ? undefined : heading.top,
      level: heading.level,
    }));
  });
}

/** Those of the first two levels. `onSmaller` is told how many others there are. */
export async function headingsOfDocument(
  proxy: PDFDocumentProxy,
  walk?: PageWalk,
  onSmaller?: (count: number) => void,
): Promise<Heading[]> {
  const all = await collectFromPages(proxy.numPages, (pageNumber) => headingsOfPage(proxy, pageNumber), walk);
  const headings = all.filter(({ level }) => level <= 2);
  onSmaller?.(all.length - headings.length);
  return headings;
}

export function outlineFromHeadings(headings: readonly Heading[]): OutlineNode[] {
  const nodes: OutlineNode[] = [];
  const above: { level: number; node: OutlineNode }[] = [];
  for (const { title, page, top, level } of headings) {
    const node: OutlineNode = { title, target: { kind: 'page', page, top }, children: [], open: level === 1 };
    while (above.length > 0 && above.at(-1)!.level >= level) above.pop();
    (above.at(-1)?.node.children ?? nodes).push(node);
    above.push({ level, node });
  }
  return nodes;
}
