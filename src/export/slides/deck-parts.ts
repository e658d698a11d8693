/** What every presentation needs before its first slide: a theme, a master and an empty layout. */

import { DRAWING_NS, type PackagePart, RELATIONS_NS, relationshipsPart } from '../ooxml-package.ts';

/**
 * Belongs on the root element of a part: the prefixes `a`, `r` and `p` used in the fragments below
 * are only valid inside it.
 */
export const PRESENTATION_NAMESPACES = `xmlns:a="${DRAWING_NS}" xmlns:r="${RELATIONS_NS}" \
xmlns:p="http://schemas.openxmlformats.org/presentationml/2006/main"`;

export const MASTER_COLORS = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>';
/**
 * Relative to the folder of the part that refers to it, so it fits parts in a folder directly
 * under "ppt", such as the master, and leads to `LAYOUT_PATH`.
 */
export const LAYOUT_TARGET = '../slideLayouts/slideLayout1.xml';

/**
 * The group itself takes id 1, so shapes handed in need other ids. Without shapes the tree is
 * empty but still complete, as the master and the layout need it.
 */
export function shapeTreeXml(shapes = ''): string {
  return `<p:spTree><p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>${shapes}</p:spTree>`;
}

/**
 * The keys become element names and their order is kept in the XML. The schema prescribes this
 * sequence, so entries must not be rearranged.
 */
const THEME_COLORS = Object.entries({
  dk1: '182236',
  lt1: 'FFFFFF',
  dk2: '2A3446',
  lt2: 'F5F7FB',
  accent1: 'B8243C',
  accent2: '3155E7',
  accent3: '067647',
  accent4: '8A5400',
  accent5: '59667A',
  accent6: 'DFE4ED',
  hlink: '3155E7',
  folHlink: '6B4FD8',
}).map(([name, color]) => `<a:${name}><a:srgbClr val="${color}"/></a:${name}>`);
/**
 * `phClr` stands for the colour of whichever shape uses the style.
 */
const FILL = '<a:solidFill><a:schemeClr val="phClr"/></a:solidFill>';
const FONT = '<a:latin typeface="Manrope"/><a:ea typeface=""/><a:cs typeface=""/>';

/**
 * The format scheme must offer at least three fills, lines, effects and backgrounds, hence the
 * repeated entries.
 */
const PPTX_THEME_XML = `<a:theme xmlns:a="${DRAWING_NS}" name="Parvela"><a:themeElements>\
<a:clrScheme name="Parvela">${THEME_COLORS.join('')}</a:clrScheme>\
<a:fontScheme name="Parvela"><a:majorFont>${FONT}</a:majorFont><a:minorFont>${FONT}</a:minorFont></a:fontScheme>\
<a:fmtScheme name="Parvela"><a:fillStyleLst>${FILL.repeat(3)}</a:fillStyleLst>\
<a:lnStyleLst>${[6350, 12700, 19050].map((width) => `<a:ln w="${width}">${FILL}</a:ln>`).join('')}</a:lnStyleLst>\
<a:effectStyleLst>${'<a:effectStyle><a:effectLst/></a:effectStyle>'.repeat(3)}</a:effectStyleLst>\
<a:bgFillStyleLst>${FILL.repeat(3)}</a:bgFillStyleLst></a:fmtScheme></a:themeElements></a:theme>`;

/**
 * The colour map makes `lt1` the background and `dk1` the text colour. The layout is named by
 * `rId1`, which must stay the id of the layout in the master's relationships.
 */
const PPTX_MASTER_XML = `<p:sldMaster ${PRESENTATION_NAMESPACES}><p:cSld>${shapeTreeXml()}</p:cSld>\
<p:clrMap bg1="lt1" tx1="dk1" bg2="lt2" tx2="dk2" ${[1, 2, 3, 4, 5, 6].map((n) => `accent${n}="accent${n}"`).join(' ')} \
hlink="hlink" folHlink="folHlink"/>\
<p:sldLayoutIdLst><p:sldLayoutId id="2147483649" r:id="rId1"/></p:sldLayoutIdLst></p:sldMaster>`;

const PPTX_LAYOUT_XML = `<p:sldLayout ${PRESENTATION_NAMESPACES} type="blank" preserve="1">\
<p:cSld name="Leer">${shapeTreeXml()}</p:cSld>${MASTER_COLORS}</p:sldLayout>`;

const MASTER_PATH = 'ppt/slideMasters/slideMaster1.xml';
const LAYOUT_PATH = 'ppt/slideLayouts/slideLayout1.xml';

/**
 * Master and layout refer to each other, and the master also to the theme; a path changed here has
 * to change in the relationships too.
 */
export const DECK_PARTS: readonly PackagePart[] = [
  { path: MASTER_PATH, type: 'presentationml.slideMaster', content: PPTX_MASTER_XML },
  relationshipsPart(MASTER_PATH, [
    ['rId1', 'slideLayout', LAYOUT_TARGET],
    ['rId2', 'theme', '../theme/theme1.xml'],
  ]),
  { path: LAYOUT_PATH, type: 'presentationml.slideLayout', content: PPTX_LAYOUT_XML },
  relationshipsPart(LAYOUT_PATH, [['rId1', 'slideMaster', '../slideMasters/slideMaster1.xml']]),
  { path: 'ppt/theme/theme1.xml', type: 'theme', content: PPTX_THEME_XML },
];
