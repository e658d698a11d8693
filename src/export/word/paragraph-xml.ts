/** One placed paragraph as Word's XML, in the flow of its page or inside a text box. */

import { escapeXml } from '../../formats/xml.ts';
import { SOFT_HYPHEN } from '../layout/paragraphs/divided-words.ts';
import type { LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { firstIndent, lineEdges, paragraphLineHeight } from '../layout/paragraphs/paragraph-box.ts';
import type { StyledRun } from '../layout/paragraphs/placed-paragraphs.ts';

const LARGEST_HALF_POINTS = 3276;
const RIGHT_TO_LEFT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u;
const SIGNS: Record<string, string> = { '\t': '<w:tab/>', '\n': '<w:br/>', [SOFT_HYPHEN]: '<w:softHyphen/>' };

export const twips = (points: number): number => Math.round(points * 20);

export function fontsXml(family: string): string {
  const name = escapeXml(family);
  return `<w:rFonts w:ascii="${name}" w:hAnsi="${name}" w:cs="${name}" w:eastAsia="${name}"/>`;
}

const textXml = (text: string) => `<w:t xml:space="preserve">${escapeXml(text)}</w:t>`;

/** Tabs, line breaks and optional hyphens are elements of their own. */
export function signedTextXml(text: string): string {
  return text
    .split(/([\t\n\u00ad])/)
    .map((piece) => (Object.hasOwn(SIGNS, piece) ? SIGNS[piece] : piece && textXml(piece)))
    .join('');
}

function layoutRunXml({ text, font, bold, italic, color, size, spacing = 0, scale, rise, struck }: StyledRun): string {
  const halfPoints = Math.min(LARGEST_HALF_POINTS, Math.max(2, size * 2));
  const letterSpacing = twips(spacing);
  return `<w:r><w:rPr>${fontsXml(font)}${bold ? '<w:b/><w:bCs/>' : ''}${italic ? '<w:i/><w:iCs/>' : ''}${struck ? '<w:strike/>' : ''}\
<w:color w:val="${color}"/>${letterSpacing ? `<w:spacing w:val="${letterSpacing}"/>` : ''}\
${scale ? `<w:w w:val="${scale}"/>` : ''}${rise ? `<w:position w:val="${2 * rise}"/>` : ''}\
<w:sz w:val="${halfPoints}"/><w:szCs w:val="${halfPoints}"/>${RIGHT_TO_LEFT.test(text) ? '<w:rtl/>' : ''}</w:rPr>\
${signedTextXml(text)}</w:r>`;
}

/** The text area that a paragraph stands in, from the page's left edge, and the space above the paragraph. */
interface Placement {
  left: number;
  right: number;
  before: number;
  /** Where it isn't the paragraph's own. */
  lineHeight?: number;
}

/** `frame` are the properties of the frame that it stands in. */
export function layoutParagraphXml(paragraph: LayoutParagraph, area: Placement, frame = ''): string {
  const { align, tabs, runs } = paragraph;
  const [left, right] = lineEdges(paragraph);
  const first = firstIndent(paragraph);
  const stops = tabs.map(
    ({ at, leader }) =>
      `<w:tab w:val="left"${leader ? ` w:leader="${leader}"` : ''} w:pos="${twips(at - area.left)}"/>`,
  );
  return `<w:p><w:pPr>${frame}${stops.length > 0 ? `<w:tabs>${stops.join('')}</w:tabs>` : ''}\
<w:spacing w:before="${twips(area.before)}" w:after="0" w:line="${twips(area.lineHeight ?? paragraphLineHeight(paragraph))}" w:lineRule="exact"/>\
<w:ind w:left="${twips(left - Math.min(0, first) - area.left)}" w:right="${twips(area.right - right)}" \
w:${first < 0 ? 'hanging' : 'firstLine'}="${twips(Math.abs(first))}"/>\
<w:jc w:val="${align}"/></w:pPr>${runs.map(layoutRunXml).join('')}</w:p>`;
}
