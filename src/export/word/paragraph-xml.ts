/** One placed paragraph as Word's XML, in the flow of its page or inside a text box. */

import { escapeXml } from '../../formats/xml.ts';
import type { StyledRun } from '../layout/placed-paragraphs.ts';
import type { LayoutParagraph } from './layout-paragraphs.ts';
import { SOFT_HYPHEN } from './layout-runs.ts';

/** The share of the text size that Word leaves below the baseline in a line of exact height. */
const DESCENT_RATIO = 0.212;
const LARGEST_HALF_POINTS = 3276;
const RIGHT_TO_LEFT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u;
const SIGNS: Record<string, string> = { '\t': '<w:tab/>', '\n': '<w:br/>', [SOFT_HYPHEN]: '<w:softHyphen/>' };

export const twips = (points: number): number => Math.round(points * 20);

function paragraphLineHeight({ lines, leading, size }: LayoutParagraph): number {
  return lines > 1 ? leading : Math.max(leading, 1.17 * size);
}

export function paragraphTop(paragraph: LayoutParagraph): number {
  return paragraph.baseline - (paragraphLineHeight(paragraph) - DESCENT_RATIO * paragraph.size);
}

export const paragraphHeight = (paragraph: LayoutParagraph) => paragraphLineHeight(paragraph) * paragraph.lines;
export const paragraphBottom = (paragraph: LayoutParagraph) => paragraphTop(paragraph) + paragraphHeight(paragraph);
export const paragraphLeft = ({ x, first }: LayoutParagraph) => x + Math.min(0, first);
export const paragraphRight = ({ x, first, width }: LayoutParagraph) => x + Math.max(0, first) + width;

/** Room beyond the widest line. A single line must never break; with several, more room would move words up. */
export function slackOf({ lines, align, width, size }: LayoutParagraph): number {
  if (lines === 1) return 0.1 * width + size;
  return (align === 'both' ? 0.1 : 0.2) * size;
}

export function fontsXml(family: string): string {
  const name = escapeXml(family);
  return `<w:rFonts w:ascii="${name}" w:hAnsi="${name}" w:cs="${name}" w:eastAsia="${name}"/>`;
}

export const textXml = (text: string) => `<w:t xml:space="preserve">${escapeXml(text)}</w:t>`;

function layoutRunXml({ text, font, bold, italic, color, size, spacing = 0, scale }: StyledRun): string {
  const halfPoints = Math.min(LARGEST_HALF_POINTS, Math.max(2, size * 2));
  const letterSpacing = twips(spacing);
  const content = text
    .split(/([\t\n\u00ad])/)
    .map((piece) => (Object.hasOwn(SIGNS, piece) ? SIGNS[piece] : piece && textXml(piece)));
  return `<w:r><w:rPr>${fontsXml(font)}${bold ? '<w:b/><w:bCs/>' : ''}${italic ? '<w:i/><w:iCs/>' : ''}\
<w:color w:val="${color}"/>${letterSpacing ? `<w:spacing w:val="${letterSpacing}"/>` : ''}\
${scale ? `<w:w w:val="${scale}"/>` : ''}<w:sz w:val="${halfPoints}"/><w:szCs w:val="${halfPoints}"/>${RIGHT_TO_LEFT.test(text) ? '<w:rtl/>' : ''}</w:rPr>\
${content.join('')}</w:r>`;
}

/** The text area that a paragraph stands in, from the page's left edge, and the space above the paragraph. */
interface Placement {
  left: number;
  right: number;
  before: number;
}

/** Between which edges Word breaks the lines. The slack goes where it doesn't move the text. */
export function lineEdges(paragraph: LayoutParagraph): [left: number, right: number] {
  const [left, right, slack] = [paragraphLeft(paragraph), paragraphRight(paragraph), slackOf(paragraph)];
  if (paragraph.align === 'center') return [left - slack / 2, right + slack / 2];
  return paragraph.align === 'right' ? [left - slack, right] : [left, right + slack];
}

export function layoutParagraphXml(paragraph: LayoutParagraph, area: Placement): string {
  const { align, tabs, runs } = paragraph;
  const [left, right] = lineEdges(paragraph);
  // Where lines are centred or set right, their differing starts are no indent.
  const first = align === 'center' || align === 'right' ? 0 : paragraph.first;
  const stops = tabs.map(
    ({ at, leader }) =>
      `<w:tab w:val="left"${leader ? ` w:leader="${leader}"` : ''} w:pos="${twips(at - area.left)}"/>`,
  );
  return `<w:p><w:pPr>${stops.length > 0 ? `<w:tabs>${stops.join('')}</w:tabs>` : ''}\
<w:spacing w:before="${twips(area.before)}" w:after="0" w:line="${twips(paragraphLineHeight(paragraph))}" w:lineRule="exact"/>\
<w:ind w:left="${twips(left - Math.min(0, first) - area.left)}" w:right="${twips(area.right - right)}" \
w:${first < 0 ? 'hanging' : 'firstLine'}="${twips(Math.abs(first))}"/>\
<w:jc w:val="${align}"/></w:pPr>${runs.map(layoutRunXml).join('')}</w:p>`;
}
