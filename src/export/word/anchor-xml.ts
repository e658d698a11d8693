/** What is pinned to a Word page: its picture, and text boxes. Word refuses any other order of these elements. */

import type { LayoutPage, LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { lineEdges, paragraphBox } from '../layout/paragraphs/paragraph-box.ts';
import { emu } from '../ooxml-package.ts';
import { layoutParagraphXml } from './paragraph-xml.ts';

export const PICTURE_NS = 'http://schemas.openxmlformats.org/drawingml/2006/picture';
export const SHAPE_NS = 'http://schemas.microsoft.com/office/word/2010/wordprocessingShape';

interface Anchor {
  /** In points from the page's top left corner. */
  x: number;
  y: number;
  /** How far down the paragraph begins that it moves with; without one it stays at its place on the page. */
  movesWith?: number;
  width: number;
  height: number;
  /** Higher ones cover lower ones. */
  layer: number;
  behindText: boolean;
  locked: boolean;
}

const extentOf = ({ width, height }: { width: number; height: number }) => `cx="${emu(width)}" cy="${emu(height)}"`;
const RECTANGLE = '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>';

function anchoredRunXml(anchor: Anchor, content: string): string {
  return `<w:r><w:rPr><w:sz w:val="2"/></w:rPr><w:drawing>\
<wp:anchor distT="0" distB="0" distL="0" distR="0" simplePos="0" relativeHeight="${anchor.layer}" \
behindDoc="${Number(anchor.behindText)}" locked="${Number(anchor.locked)}" layoutInCell="1" allowOverlap="1">\
<wp:simplePos x="0" y="0"/>\
<wp:positionH relativeFrom="page"><wp:posOffset>${emu(anchor.x)}</wp:posOffset></wp:positionH>\
<wp:positionV relativeFrom="${anchor.movesWith === undefined ? 'page' : 'paragraph'}">\
<wp:posOffset>${emu(anchor.y - (anchor.movesWith ?? 0))}</wp:posOffset></wp:positionV>\
<wp:extent ${extentOf(anchor)}/><wp:effectExtent l="0" t="0" r="0" b="0"/><wp:wrapNone/>\
${content}</wp:anchor></w:drawing></w:r>`;
}

/** A stretch of the page's picture, from its left to its right edge. */
export interface PictureBand {
  /** In points from the page's top. */
  from: number;
  to: number;
  /** No other drawing of the file has it. */
  id: number;
  movesWith?: number;
}

export function backgroundPictureXml(page: LayoutPage, pageNumber: number, band: PictureBand): string {
  const { from, to, id, movesWith } = band;
  const size = { width: page.width, height: to - from };
  /** In thousandths of a percent. */
  const cut = (points: number) => Math.round((points / page.height) * 100_000);
  const isWhole = from === 0 && to === page.height;
  return anchoredRunXml(
    { x: 0, y: from, movesWith, ...size, layer: 0, behindText: true, locked: true },
    `<wp:docPr id="${id}" name="Seite ${pageNumber}" descr=""/>\
<wp:cNvGraphicFramePr><a:graphicFrameLocks noChangeAspect="1"/></wp:cNvGraphicFramePr>\
<a:graphic><a:graphicData uri="${PICTURE_NS}"><pic:pic>\
<pic:nvPicPr><pic:cNvPr id="${id}" name="seite${pageNumber}.png"/><pic:cNvPicPr/></pic:nvPicPr>\
<pic:blipFill><a:blip r:embed="page${pageNumber}"/>\
${isWhole ? '' : `<a:srcRect t="${cut(from)}" b="${cut(page.height - to)}"/>`}<a:stretch><a:fillRect/></a:stretch></pic:blipFill>\
<pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${extentOf(size)}/></a:xfrm>${RECTANGLE}</pic:spPr>\
</pic:pic></a:graphicData></a:graphic>`,
  );
}

/** Not every program turns the text along with its box, but all know text that runs down or up. */
const QUARTER_TURNS: Record<number, string> = { 90: 'vert', [-90]: 'vert270' };

function textBoxPlace(paragraph: LayoutParagraph, page: LayoutPage): Pick<Anchor, 'x' | 'y' | 'width' | 'height'> {
  const { x, y, width, height } = paragraphBox(paragraph);
  // A box that reaches beyond the page is pushed back onto it, with its text.
  if (!paragraph.center) return { x, y, width: Math.max(1, Math.min(width, page.width - x)), height };
  if (!QUARTER_TURNS[paragraph.rotation ?? 0]) return { x, y, width, height };
  return { x: x + (width - height) / 2, y: y + (height - width) / 2, width: height, height: width };
}

/** Paragraphs below each other in one box, so that each moves when the one above it grows. */
export function anchoredTextBoxXml(
  paragraphs: readonly LayoutParagraph[],
  page: LayoutPage,
  id: number,
  movesWith?: number,
): string {
  const [first] = paragraphs;
  const places = paragraphs.map((paragraph) => textBoxPlace(paragraph, page));
  const [x, { y }] = [Math.min(...places.map((place) => place.x)), places[0]];
  const width = Math.max(...places.map((place) => place.x + place.width)) - x;
  const height = Math.max(...places.map((place) => place.y + place.height)) - y;
  const [left, end] = lineEdges(first);
  const area = first.center ? { left, right: end } : { left: x, right: x + width };
  const direction = QUARTER_TURNS[first.rotation ?? 0];
  const rotation = direction ? 0 : first.rotation;
  let cursor = y;
  const texts = paragraphs.map((paragraph, index) => {
    const before = Math.max(0, places[index].y - cursor);
    cursor += before + places[index].height;
    return layoutParagraphXml(paragraph, { ...area, before });
  });
  return anchoredRunXml(
    { x, y, movesWith, width, height, layer: id + 2, behindText: Boolean(first.pale), locked: false },
    `<wp:docPr id="${id}" name="Text ${id}"/><wp:cNvGraphicFramePr/>\
<a:graphic><a:graphicData uri="${SHAPE_NS}"><wps:wsp><wps:cNvSpPr txBox="1"/>\
<wps:spPr><a:xfrm${rotation ? ` rot="${Math.round(rotation * 60000)}"` : ''}><a:off x="0" y="0"/>\
<a:ext ${extentOf({ width, height })}/></a:xfrm>${RECTANGLE}<a:noFill/><a:ln><a:noFill/></a:ln></wps:spPr>\
<wps:txbx><w:txbxContent>${texts.join('')}</w:txbxContent></wps:txbx>\
<wps:bodyPr rot="0" vert="${direction ?? 'horz'}" wrap="square" lIns="0" tIns="0" rIns="0" bIns="0" anchor="t" anchorCtr="0">\
<a:${direction ? 'noAutofit' : 'spAutoFit'}/></wps:bodyPr></wps:wsp></a:graphicData></a:graphic>`,
  );
}
