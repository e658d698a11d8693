/** One page as a Word section: what stands alone on its lines flows, everything else is pinned to its place. */

import type { LayoutPage, LayoutParagraph } from '../layout/layout-paragraphs.ts';
import {
  paragraphBottom,
  paragraphHeight,
  paragraphLeft,
  paragraphRight,
  paragraphTop,
} from '../layout/paragraph-box.ts';
import { anchoredTextBoxXml, backgroundPictureXml } from './anchor-xml.ts';
import { layoutParagraphXml, pinnedParagraphXml, twips } from './paragraph-xml.ts';

/** In points. */
interface PageMargins {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

/** Of the paragraphs that hold the drawings and end the section. */
const SPACER_HEIGHT = 1;

/** What two paragraphs may share of their height: in text sizes where one stands below the other, else in points. */
const LARGEST_OVERLAP = { below: 0.25, beside: 0.5 };

const areBelow = (a: LayoutParagraph, b: LayoutParagraph) =>
  paragraphLeft(a) < paragraphRight(b) && paragraphLeft(b) < paragraphRight(a);

/** `sorted` goes from top to bottom. */
function overlappingParagraphs(sorted: readonly LayoutParagraph[]): Set<LayoutParagraph> {
  const overlapping = new Set<LayoutParagraph>();
  let lowest = sorted[0];
  for (const paragraph of sorted.slice(1)) {
    const shared = Math.min(paragraphBottom(lowest), paragraphBottom(paragraph)) - paragraphTop(paragraph);
    const { below, beside } = LARGEST_OVERLAP;
    if (shared > (areBelow(lowest, paragraph) ? below * paragraph.size : beside))
      overlapping.add(lowest).add(paragraph);
    if (paragraphBottom(paragraph) > paragraphBottom(lowest)) lowest = paragraph;
  }
  return overlapping;
}

/** Text at the very edge has no room beside the spacers, and would begin a page of its own. */
function flowingParagraphs(upright: readonly LayoutParagraph[], page: LayoutPage): LayoutParagraph[] {
  const overlapping = overlappingParagraphs(upright);
  const fits = (paragraph: LayoutParagraph) =>
    paragraphTop(paragraph) >= SPACER_HEIGHT && paragraphBottom(paragraph) <= page.height - 3 * SPACER_HEIGHT;
  return upright.filter((paragraph) => !overlapping.has(paragraph) && fits(paragraph));
}

/** Where the foot of a page begins, as a share of its height, and the least space above it in text sizes. */
const FOOT = { top: 0.88, gap: 2 };

/** The first paragraph of the foot among those that flow from top to bottom; their count where the page has none. */
function footStart(flowing: readonly LayoutParagraph[], { height }: LayoutPage): number {
  const start = flowing.findIndex(
    (paragraph, index) =>
      index > 0 &&
      paragraphTop(paragraph) > FOOT.top * height &&
      paragraphTop(paragraph) - paragraphBottom(flowing[index - 1]) > FOOT.gap * paragraph.size,
  );
  return start < 0 ? flowing.length : start;
}

function pageMargins(page: LayoutPage, upright: LayoutParagraph[], flowing: LayoutParagraph[]): PageMargins {
  const margin = (most: number, side: number, rooms: number[]) =>
    Math.max(
      0,
      rooms.reduce((least, room) => Math.min(least, room), Math.min(most, side / 4)),
    );
  const rooms = {
    left: upright.map((paragraph) => paragraphLeft(paragraph) - 1),
    right: upright.map((paragraph) => page.width - paragraphRight(paragraph) - 12),
    top: flowing.map((paragraph) => paragraphTop(paragraph) - 2),
    bottom: flowing.map((paragraph) => page.height - paragraphBottom(paragraph) - 6),
  };
  return {
    left: margin(72, page.width, rooms.left),
    right: margin(72, page.width, rooms.right),
    top: margin(36, page.height, rooms.top),
    bottom: margin(28, page.height, rooms.bottom),
  };
}

function sectionXml({ width, height }: LayoutPage, { top, right, bottom, left }: PageMargins): string {
  return `<w:sectPr><w:type w:val="nextPage"/>\
<w:pgSz w:w="${twips(width)}" w:h="${twips(height)}"${width > height ? ' w:orient="landscape"' : ''}/>\
<w:pgMar w:top="${twips(top)}" w:right="${twips(right)}" w:bottom="${twips(bottom)}" w:left="${twips(left)}" \
w:header="0" w:footer="0" w:gutter="0"/></w:sectPr>`;
}

function spacerParagraphXml(content: string, section = ''): string {
  return `<w:p><w:pPr><w:spacing w:before="0" w:after="0" w:line="${twips(SPACER_HEIGHT)}" w:lineRule="exact"/>\
<w:rPr><w:sz w:val="2"/></w:rPr>${section}</w:pPr>${content}</w:p>`;
}

/** `nextId` gives each text box a number that no other drawing of the file has. */
export function pageBodyXml(page: LayoutPage, pageNumber: number, isLast: boolean, nextId: () => number): string {
  const sorted = page.paras.toSorted((a, b) => paragraphTop(a) - paragraphTop(b) || a.x - b.x);
  const upright = sorted.filter(({ center }) => !center);
  const flowing = flowingParagraphs(upright, page);
  const margins = pageMargins(page, upright, flowing);

  const boxes = sorted.filter((paragraph) => !flowing.includes(paragraph));
  const drawings =
    (page.background ? backgroundPictureXml(page, pageNumber) : '') +
    boxes.map((paragraph) => anchoredTextBoxXml(paragraph, page, nextId())).join('');

  let cursor = margins.top + SPACER_HEIGHT;
  const foot = footStart(flowing, page);
  const flow = flowing.map((paragraph, index) => {
    if (index >= foot) return pinnedParagraphXml(paragraph);
    const before = Math.max(0, paragraphTop(paragraph) - cursor);
    cursor += before + paragraphHeight(paragraph);
    return layoutParagraphXml(paragraph, { left: margins.left, right: page.width - margins.right, before });
  });

  const section = sectionXml(page, margins);
  const end = isLast ? spacerParagraphXml('') + section : spacerParagraphXml('', section);
  return spacerParagraphXml(drawings) + flow.join('') + end;
}
