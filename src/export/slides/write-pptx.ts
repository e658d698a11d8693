/** Writes presentations: each slide is the picture of a page, fitted and centred, with text boxes over it. */

import { escapeXml } from '../../formats/xml.ts';
import { mapBreathing } from '../../pdf/pause.ts';
import type { LayoutParagraph } from '../layout/paragraphs/layout-paragraphs.ts';
import { firstIndent, paragraphBox, paragraphLineHeight } from '../layout/paragraphs/paragraph-box.ts';
import type { StyledRun } from '../layout/paragraphs/placed-paragraphs.ts';
import {
  corePart,
  emu,
  type PackagePart,
  type Relationship,
  relationshipsPart,
  writeOoxmlPackage,
} from '../ooxml-package.ts';
import { DECK_PARTS, LAYOUT_TARGET, MASTER_COLORS, PRESENTATION_NAMESPACES, shapeTreeXml } from './deck-parts.ts';

/**
 * Every function here takes width before height.
 */
type Size = readonly [width: number, height: number];

export interface SlideSource {
  png: Uint8Array;
  /** Describes a picture that has no text boxes over it. */
  text: string;
  /** In points. */
  size: Size;
  /**
   * An empty list makes the page picture the whole content: it is then named "Seite" and described
   * by `text`. Otherwise it counts as a mere background without a description.
   */
  texts: readonly LayoutParagraph[];
}

/** How a page lies on its slide; the offsets in points. */
interface Fit {
  /**
   * Slide points for each page point. Boxes, font sizes, spacing and indents are all multiplied by
   * it, so they stay in step with the picture.
   */
  scale: number;
  left: number;
  top: number;
}

const PRESENTATION_PATH = 'ppt/presentation.xml';
/** PowerPoint takes slides from 1 to 56 inches; in points. */
const SHORTEST_SIDE = 72;
const LONGEST_SIDE = 4032;
const LONGEST_DESCRIPTION = 2000;

/** Text above or below the line is shown this much smaller than it says. */
const RAISED_SHARE = 2 / 3;
/**
 * The values that the `algn` attribute of a paragraph takes.
 */
const ALIGNMENTS = { left: 'l', right: 'r', center: 'ctr', both: 'just' };

/**
 * Where `least` exceeds `most`, `most` wins, as it is applied last. `slideSizeFor` relies on this
 * for very long pages.
 */
const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/**
 * Keeps a size that is within the limits and otherwise scales both sides alike. A page of 10 ×
 * 1000 points can't meet both limits: it would need a scale of 7.2 but gets 4.032, which gives
 * 40.32 × 4032, and the second clamp widens that to 72 × 4032. The slide then has other
 * proportions than its page, which `slideXml` evens out by centring.
 */
function slideSizeFor([width, height]: Size): Size {
  const scale = clamp(1, SHORTEST_SIDE / Math.min(width, height), LONGEST_SIDE / Math.max(width, height));
  return [clamp(width * scale, SHORTEST_SIDE, LONGEST_SIDE), clamp(height * scale, SHORTEST_SIDE, LONGEST_SIDE)];
}

function rectangleXml(box: ReturnType<typeof paragraphBox>, degrees: number, { scale, left, top }: Fit): string {
  // The format counts in 60000ths of a degree and the sum brings negative angles into range: -90
  // becomes 270 and is written as 16200000. Zero leaves the attribute out.
  const rotation = Math.round(((degrees + 360) % 360) * 60000);
  // The backslashes at the line ends keep line breaks out of the XML. A side that rounds to
  // nothing still gets one unit.
  return `<a:xfrm${rotation ? ` rot="${rotation}"` : ''}>\
<a:off x="${emu(left + box.x * scale)}" y="${emu(top + box.y * scale)}"/>\
<a:ext cx="${Math.max(1, emu(box.width * scale))}" cy="${Math.max(1, emu(box.height * scale))}"/></a:xfrm>\
<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>`;
}

function runXml({ text, size, color, font, bold, italic, spacing, rise, struck }: StyledRun, scale: number): string {
  const typeface = escapeXml(font);
  // The size before the reduction: a raised text of 8 points is written as 12, with a rise of 4 as
  // a baseline of 33333, a third of that size in thousandths of a percent.
  const fullSize = rise ? size / RAISED_SHARE : size;
  // Size and letter spacing are in hundredths of a point. Spacing is rounded down so that the text
  // doesn't outgrow its box, and the tiny addend makes up for floating point: 0.29 * 100 gives
  // 28.999999999999996 and would otherwise lose a step.
  const look = `<a:rPr lang="de-DE" sz="${clamp(Math.round(fullSize * scale * 100), 100, 400_000)}"\
${bold ? ' b="1"' : ''}${italic ? ' i="1"' : ''}${struck ? ' strike="sngStrike"' : ''} kern="0"${spacing ? ` spc="${Math.floor(spacing * scale * 100 + 1e-6)}"` : ''}\
${rise ? ` baseline="${Math.round((100_000 * rise) / fullSize)}"` : ''} dirty="0">\
<a:solidFill><a:srgbClr val="${color}"/></a:solidFill><a:latin typeface="${typeface}"/><a:cs typeface="${typeface}"/></a:rPr>`;
  const lines = text.split('\n');
  // An empty line gives no run, only the breaks around it, so "a\n\nb" becomes a run, two breaks
  // and a run. Breaks carry the same look, since they have a font size of their own.
  return lines.map((line) => line && `<a:r>${look}<a:t>${escapeXml(line)}</a:t></a:r>`).join(`<a:br>${look}</a:br>`);
}

function textBoxShapeXml(paragraph: LayoutParagraph, number: number, fit: Fit): string {
  const { lines, align, runs, rotation = 0 } = paragraph;
  // In hundredths of a point, up to the 1584 points that the format allows.
  const spacing = Math.min(158_400, Math.round(paragraphLineHeight(paragraph) * fit.scale * 100));
  // Negative for a hanging indent. The left margin then takes the same amount: with -18 points the
  // first line starts at the edge of the box and the following ones 18 points further in.
  const indent = emu(firstIndent(paragraph) * fit.scale);
  // Shape ids must differ within a slide. The picture has 2, so the boxes go on from 3. A single
  // line must not wrap, or a slightly wider substitute font would break it in two.
  return `<p:sp><p:nvSpPr><p:cNvPr id="${number + 2}" name="Text ${number}"/><p:cNvSpPr txBox="1"/><p:nvPr/></p:nvSpPr>\
<p:spPr>${rectangleXml(paragraphBox(paragraph), rotation, fit)}<a:noFill/></p:spPr><p:txBody>\
<a:bodyPr wrap="${lines > 1 ? 'square' : 'none'}" lIns="0" tIns="0" rIns="0" bIns="0" rtlCol="0" anchor="t">\
<a:noAutofit/></a:bodyPr><a:lstStyle/><a:p><a:pPr marL="${Math.max(0, -indent)}" indent="${indent}" algn="${ALIGNMENTS[align]}">\
<a:lnSpc><a:spcPts val="${spacing}"/></a:lnSpc></a:pPr>${runs.map((run) => runXml(run, fit.scale)).join('')}</a:p></p:txBody></p:sp>`;
}

function slideXml({ size: [w, h], text, texts }: SlideSource, number: number, [width, height]: Size): string {
  // The smaller ratio keeps the whole page visible. A page of 400 × 800 on a slide of 800 × 400
  // gets 0.5, hence 200 × 400 with 300 points free on either side.
  const scale = Math.min(width / w, height / h);
  const fit = { scale, left: (width - w * scale) / 2, top: (height - h * scale) / 2 };
  const name = `${texts.length > 0 ? 'Hintergrund' : 'Seite'} ${number}`;
  const description = texts.length > 0 ? '' : text.replace(/\s+/g, ' ').trim().slice(0, LONGEST_DESCRIPTION) || name;
  const picture = `<p:pic><p:nvPicPr><p:cNvPr id="2" name="${name}" descr="${escapeXml(description)}"/>\
<p:cNvPicPr><a:picLocks noChangeAspect="1"/></p:cNvPicPr><p:nvPr/></p:nvPicPr>\
<p:blipFill><a:blip r:embed="rId2"/><a:stretch><a:fillRect/></a:stretch></p:blipFill>\
<p:spPr>${rectangleXml({ x: 0, y: 0, width: w, height: h }, 0, fit)}</p:spPr></p:pic>`;
  // Pale text lies behind the rest, since it is no longer transparent.
  const ordered = texts.toSorted((a, b) => Number(b.pale) - Number(a.pale));
  // Later shapes lie over earlier ones, so the picture has to come first.
  const shapes = picture + ordered.map((box, index) => textBoxShapeXml(box, index + 1, fit)).join('');
  return `<p:sld ${PRESENTATION_NAMESPACES}><p:cSld>${shapeTreeXml(shapes)}</p:cSld>${MASTER_COLORS}</p:sld>`;
}

/**
 * The slide refers to its picture as `rId2`, so that id has to stay the same here and in
 * `slideXml`.
 */
function slideParts(source: SlideSource, number: number, slideSize: Size): PackagePart[] {
  const path = `ppt/slides/slide${number}.xml`;
  return [
    { path: `ppt/media/page${number}.png`, content: source.png },
    { path, type: 'presentationml.slide', content: slideXml(source, number, slideSize) },
    relationshipsPart(path, [
      ['rId1', 'slideLayout', LAYOUT_TARGET],
      ['rId2', 'image', `../media/page${number}.png`],
    ]),
  ];
}

/** The slides get the size of the first page. */
export async function writePptx(sources: readonly SlideSource[], title: string, created?: Date): Promise<Uint8Array> {
  // Needs at least one source. Later pages of another size are fitted into this one.
  const slideSize = slideSizeFor(sources[0].size);
  const [cx, cy] = slideSize.map(emu);
  // Slide ids may not be below 256. The first two relationships belong to master and theme, so
  // slides start at `rId3`, here as in the relationships below.
  const presentation = `<p:presentation ${PRESENTATION_NAMESPACES}>\
<p:sldMasterIdLst><p:sldMasterId id="2147483648" r:id="rId1"/></p:sldMasterIdLst>\
<p:sldIdLst>${sources.map((_, index) => `<p:sldId id="${256 + index}" r:id="rId${index + 3}"/>`).join('')}</p:sldIdLst>\
<p:sldSz cx="${cx}" cy="${cy}"/><p:notesSz cx="${cy}" cy="${cx}"/></p:presentation>`;
  return writeOoxmlPackage(PRESENTATION_PATH, [
    corePart(title, created),
    { path: PRESENTATION_PATH, type: 'presentationml.presentation.main', content: presentation },
    relationshipsPart(PRESENTATION_PATH, [
      ['rId1', 'slideMaster', 'slideMasters/slideMaster1.xml'],
      ['rId2', 'theme', 'theme/theme1.xml'],
      ...sources.map((_, index): Relationship => [`rId${index + 3}`, 'slide', `slides/slide${index + 1}.xml`]),
    ]),
    ...DECK_PARTS,
    ...(await mapBreathing(sources, (source, index) => slideParts(source, index + 1, slideSize))).flat(),
  ]);
}
