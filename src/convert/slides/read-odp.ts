/** Reads an OpenDocument presentation: texts, pictures and tables at their places. */

import {
  type FlowAlign,
  type FlowCell,
  type FlowRun,
  type Slide,
  type SlideBox,
  type SlideDeck,
  type SlideItem,
  type SlideParagraph,
  turnedBox,
} from '../flow-document.ts';
import { capitals, joinWith, LINE_BREAK, normalizeRuns, shifted } from '../flow-runs.ts';
import type { Gaps } from '../gaps.ts';
import { rowsWithTitle } from '../package/chart-table.ts';
import { formulaText } from '../package/formula-text.ts';
import { cellsInColumns } from '../package/odf-cells.ts';
import { framePicture, isHiddenShape } from '../package/odf-frames.ts';
import { odfLength } from '../package/odf-length.ts';
import { embeddedChart, embeddedFormula } from '../package/odf-objects.ts';
import { type OdfStyles, readOdfStyles } from '../package/odf-styles.ts';
import { frameView, radiansOf } from '../package/odf-view.ts';
import {
  allBelow,
  attribute,
  below,
  child,
  children,
  isElement,
  isIn,
  isNamed,
  type OfficePackage,
  openPackage,
  textOf,
} from '../package/office-package.ts';
import { webLink } from '../web-link.ts';
import { withoutBackgrounds } from './backdrop.ts';
import { type NumberFormat, numberParagraphs } from './slide-numbers.ts';
import { LEVEL_SIZES } from './slide-paragraphs.ts';

const NO_ODP = 'Die Datei ist keine OpenDocument-Präsentation (.odp).';
/**
 * Longest page side that readOdp accepts, in the unit that odfLength returns; a longer one is cut
 * to this, not refused.
 */
const LARGEST_SIDE = 14_400;

interface TextStyle {
  size?: number;
  bold?: boolean;
  italic?: boolean;
  strike?: boolean;
}

type TextStyles = Map<string, TextStyle>;

interface Styles {
  /**
   * Looks as each style states them itself, without what it inherits. Sizes, bold, italic and
   * strikes come from here; offsets and capitals come from `all`.
   */
  texts: TextStyles;
  /** With what they inherit; only for alignment and direction. */
  all: OdfStyles['byName'];
  numbered: OdfStyles['numbered'];
  bullets: OdfStyles['bullets'];
}

interface Context extends Styles {
  opened: OfficePackage;
  /** What the fields for the slide's number and their count say. */
  numbers: Record<string, number>;
}

/**
 * Collects the text looks by style name. The first style with text properties keeps its name, so
 * content.xml, being read first, wins over styles.xml where both use the same one. A style without
 * text properties doesn't occupy its name.
 */
function readTextStyles(opened: OfficePackage): TextStyles {
  const styles: TextStyles = new Map();
  for (const path of ['content.xml', 'styles.xml']) {
    for (const style of allBelow(opened.part(path), 'style:style')) {
      const name = attribute(style, 'style:name') ?? '';
      const properties = below(style, 'style:text-properties');
      if (!properties || styles.has(name)) continue;
      const size = odfLength(attribute(properties, 'fo:font-size'));
      // Only what the style turns on gets a key. Spreading a span's style over its paragraph's
      // therefore adds to the look and can't reset it with an undefined value.
      styles.set(name, {
        ...(size > 0 && { size }),
        ...(attribute(properties, 'fo:font-weight') === 'bold' && { bold: true }),
        ...(attribute(properties, 'fo:font-style') === 'italic' && { italic: true }),
        ...(!/^(none)?$/.test(attribute(properties, 'style:text-line-through-style') ?? '') && { strike: true }),
      });
    }
  }
  return styles;
}

/** In points. */
const FOOTER_SIZE = 12;
/**
 * Sizes for paragraphs whose styles give none. Outlines take theirs from LEVEL_SIZES, and classes
 * that are missing here get 18.
 */
const CLASS_SIZES: Record<string, number> = { title: 36, subtitle: 20 };

/** Of a shape's text: its own, which counts against the clock, else that of its style or its first paragraph's. */
function directionOf(shape: Element, styles: Styles['all']): number {
  // The shape's own angle counts only when it lays the text on its side. 90 becomes 360 - 90 = 270
  // and -90 becomes 450 % 360 = 90, both clockwise; 0 or 180 leaves the choice to the styles.
  const own = Number(attribute(child(shape, 'draw:enhanced-geometry'), 'draw:text-rotate-angle') ?? 0);
  if (Math.abs(own % 180) === 90) return (360 - (own % 360)) % 360;
  const names = [
    attribute(shape, 'presentation:style-name'),
    attribute(shape, 'draw:style-name'),
    attribute(below(shape, 'text:p'), 'text:style-name'),
  ];
  // A direction of 0 counts as none here, so the search goes on to the next style name and ends at
  // 0 when none of them turns the text.
  return names.map((name) => styles.get(name ?? '')?.direction).find((one) => one) ?? 0;
}

/** The paragraph's own alignment, else that of the frame around it. */
function alignOf(element: Element, styles: Styles['all']): FlowAlign | undefined {
  // Climbs from the paragraph through its frame and groups, and the nearest style with an
  // alignment wins. The slide itself is not asked.
  for (let at: Element | null = element; at && !isNamed(at, 'draw:page'); at = at.parentElement) {
    for (const name of ['text:style-name', 'presentation:style-name', 'draw:style-name'] as const) {
      const align = styles.get(attribute(at, name) ?? '')?.align;
      // "left" ends the search although it comes back as undefined. Without that, a left-aligned
      // paragraph in a centred frame would be centred.
      if (align) return align === 'left' ? undefined : align;
    }
  }
  return undefined;
}

/**
 * Walks through the paragraph's nodes in order and collects runs, each with the look of the spans
 * and links around it. The size belongs to the whole paragraph: the largest that its own style or
 * any span names. With 18 for the paragraph and 24 for one span, all of it gets 24.
 */
function readParagraph(
  element: Element,
  { texts, all, numbers }: Context,
  level: number,
  presentationClass: string,
): SlideParagraph {
  const runs: FlowRun[] = [];
  const styleOf = (one: Element): TextStyle => texts.get(attribute(one, 'text:style-name') ?? '') ?? {};
  const own = styleOf(element);
  let size = own.size ?? 0;
  const walk = (parent: Element, look: Omit<FlowRun, 'text'>, around = false) => {
    // Capitals pass down to inner elements until a style says otherwise. The offset doesn't: an
    // element whose style names none starts again at 0.
    const { offset = 0, capitals: inCapitals = around } = all.get(attribute(parent, 'text:style-name') ?? '') ?? {};
    for (const node of parent.childNodes) {
      const text = node.nodeValue ?? '';
      if (node.nodeType === 3) runs.push({ text: shifted(inCapitals ? capitals(text) : text, offset), ...look });
      // Skips comments and other office elements, whose words would otherwise run into the slide's
      // text.
      if (!isElement(node) || isIn(node, 'office')) continue;
      if (node.localName === 's') runs.push({ text: ' ', ...look });
      else if (node.localName === 'line-break') runs.push({ text: LINE_BREAK, ...look });
      else if (node.localName === 'tab') runs.push({ text: ' ', ...look });
      else if (Object.hasOwn(numbers, node.localName)) runs.push({ text: String(numbers[node.localName]), ...look });
      else if (node.localName === 'span') {
        // The size is taken out of the look, since runs carry none; it only raises the
        // paragraph's.
        const { size: larger = 0, ...added } = styleOf(node);
        size = Math.max(size, larger);
        walk(node, { ...look, ...added }, inCapitals);
      } else if (node.localName === 'a') {
        // Where webLink gives nothing, the words stay and only the link is lost.
        const link = webLink(attribute(node, 'xlink:href'));
        walk(node, link ? { ...look, link } : look, inCapitals);
      } else walk(node, look, inCapitals);
    }
  };
  const { size: _, ...look } = own;
  walk(element, look);
  const usual =
    presentationClass === 'outline' ? LEVEL_SIZES[Math.min(level, 8)] : (CLASS_SIZES[presentationClass] ?? 18);
  const align = alignOf(element, all);
  // A size of 0 means that no style named one, and only then does the usual size apply.
  return { runs: normalizeRuns(runs), size: size || usual, level, ...(align && { align }) };
}

/** Of lists without a style. */
const PLAIN_NUMBERS: NumberFormat = { format: 'decimal', before: '', after: '.', start: 1 };

/**
 * Reads paragraphs and nested lists of a shape or table cell into one flat list, in which `level`
 * keeps the depth. The counter is made anew on each call, so numbers don't run on from one shape
 * to the next.
 */
function readParagraphs(container: Element, context: Context, presentationClass: string): SlideParagraph[] {
  const paragraphs: SlideParagraph[] = [];
  const isParagraph = ({ localName }: Element) => localName === 'p' || localName === 'h';
  const numbers = numberParagraphs();
  const addList = (list: Element, level: number, outerStyle?: string) => {
    // An inner list without a style goes on with that of the list around it, read at its own
    // deeper level.
    const style = attribute(list, 'text:style-name') ?? outerStyle;
    const marked = presentationClass === 'outline' || style !== undefined;
    // Undefined means bullets: the style has no numbering at this level, or it is an outline
    // without a style. Only unstyled lists outside outlines get plain numbers.
    const numbering = marked ? context.numbered.get(style ?? '')?.[level] : PLAIN_NUMBERS;
    for (const item of list.children) {
      for (const element of item.children) {
        if (isParagraph(element)) {
          const paragraph = readParagraph(element, context, level, presentationClass);
          if (paragraph.runs.length > 0)
            paragraph.bullet = numbering
              ? numbers.next(level, numbering) || undefined
              : (context.bullets.get(style ?? '')?.[level] ?? '•');
          // An empty or bulleted paragraph breaks the count at its level, as an ordinary paragraph
          // between two lists does at level 0 below.
          if (paragraph.runs.length === 0 || !numbering) numbers.interrupt(level);
          paragraphs.push(paragraph);
        } else if (element.localName === 'list') addList(element, level + 1, style);
      }
    }
  };
  for (const element of container.children) {
    if (isParagraph(element)) {
      paragraphs.push(readParagraph(element, context, 0, presentationClass));
      numbers.interrupt(0);
    } else if (element.localName === 'list') addList(element, 0);
  }
  // Empty paragraphs at the end go, while those between others stay as gaps. A shape with nothing
  // but empty ones yields an empty list.
  while (paragraphs.at(-1)?.runs.length === 0) paragraphs.pop();
  return paragraphs;
}

/** "rotate (0.5) translate (1cm 2cm)" stands in place of a turned shape's corner; this is the corner before turning. */
function turnedCorner(transform: string, w: number, h: number): [x: number, y: number] {
  const angle = radiansOf(transform);
  const [, x, y] = /translate\s*\(\s*(\S+?)[\s,]+(\S+?)\s*\)/.exec(transform) ?? [];
  const [sine, cosine] = [Math.sin(angle), Math.cos(angle)];
  // Turning keeps the middle in place, so the corner follows from it. For 100 by 40, sine 1,
  // cosine 0 and a translation to (130, 170), x is 130 + (40 - 100) / 2 = 100 and y is 170 + (-100
  // - 40) / 2 = 100. Without a turn both additions are 0.
  return [odfLength(x) + (w * cosine + h * sine - w) / 2, odfLength(y) + (h * cosine - w * sine - h) / 2];
}

/** Room for the words on a line or an arrow, around its middle. */
const LINE_TEXT = { w: 72, h: 24 };

function boxOf(element: Element): SlideBox | undefined {
  if (/^(line|connector|measure)$/.test(element.localName)) {
    const ends = (['svg:x1', 'svg:y1', 'svg:x2', 'svg:y2'] as const).map((name) => odfLength(attribute(element, name)));
    const [x1, y1, x2, y2] = ends;
    // Short or upright lines get the full 72 as well. From x 100 to 120 the box starts at (220 -
    // 72) / 2 = 74 and so stays centred on the line.
    const w = Math.max(Math.abs(x2 - x1), LINE_TEXT.w);
    if (!ends.every(Number.isFinite)) return undefined;
    return { x: (x1 + x2 - w) / 2, y: (y1 + y2 - LINE_TEXT.h) / 2, w, h: LINE_TEXT.h };
  }
  const length = (name: 'svg:x' | 'svg:y' | 'svg:width' | 'svg:height') => odfLength(attribute(element, name));
  const [w, h] = [length('svg:width'), length('svg:height')];
  const transform = attribute(element, 'draw:transform');
  const [x, y] = transform ? turnedCorner(transform, w, h) : [length('svg:x'), length('svg:y')];
  // A shape with any measure missing or unreadable has no box, and readItem then leaves it out.
  return [x, y, w, h].every(Number.isFinite) ? { x, y, w, h } : undefined;
}

function readTable(table: Element, context: Context): FlowCell[][] {
  return allBelow(table, 'table:table-row').map((row) =>
    Array.from(cellsInColumns(row)).flatMap(({ cell, span, count }): FlowCell[] => {
      // Only the runs of a cell's paragraphs are kept, joined by line breaks; their sizes, bullets
      // and alignment are dropped.
      const lines = cell ? readParagraphs(cell, context, '').map(({ runs }) => runs) : [];
      const runs = normalizeRuns(joinWith(LINE_BREAK, lines));
      // Repeated cells are one and the same object, so changing one of them later would change
      // them all.
      return Array(count).fill({ runs, ...(!cell && { joined: true }), ...(span > 1 && { span }) });
    }),
  );
}

/**
 * The order of the cases matters: a frame with a table, chart or formula may also hold an image as
 * a substitute for it. Asked first, that image would take the place of the readable content.
 */
function readItem(element: Element, context: Context): SlideItem | undefined {
  const { opened } = context;
  const box = boxOf(element);
  if (!box) return undefined;
  const table = child(element, 'table:table');
  if (table) return { kind: 'table', box, rows: readTable(table, context) };
  const chart = embeddedChart(element, opened);
  if (chart) return { kind: 'table', box, rows: rowsWithTitle(chart.title, readTable(chart.table, context)) };
  const formula = embeddedFormula(element, opened);
  if (formula) {
    return { kind: 'text', box, paragraphs: [{ runs: [{ text: formulaText(formula) }], size: 18, level: 0 }] };
  }
  const image = child(element, 'draw:image');
  if (image) {
    const picture = framePicture(element, opened);
    const alt = textOf(child(element, 'svg:desc') ?? child(element, 'svg:title')) ?? '';
    if (!picture) return undefined;
    const seen = frameView(element, picture.bytes, opened);
    // An odd number of turns swaps width and height, so the box has to follow; after two turns it
    // still fits.
    const isTurned = (seen.view?.turns ?? 0) % 2 === 1;
    return { kind: 'image', box: isTurned ? turnedBox(box) : box, ...picture, ...seen, alt };
  }
  const presentationClass = attribute(element, 'presentation:class') ?? '';
  const paragraphs = readParagraphs(child(element, 'draw:text-box') ?? element, context, presentationClass);
  // Every page gets a number of its own.
  if (presentationClass === 'page-number' || !paragraphs.some(({ runs }) => runs.length > 0)) return undefined;
  const direction = directionOf(element, context.all);
  const angle = Math.round((radiansOf(attribute(element, 'draw:transform')) * 180) / Math.PI);
  // The text's direction counts clockwise and the shape's turn the other way, hence the
  // subtraction. Direction 90 and angle 30 give 60; direction 0 and angle 90 give 270.
  const turned = (direction - angle + 360) % 360;
  return {
    kind: 'text',
    box: direction ? turnedBox(box) : box,
    ...(presentationClass === 'title' && { title: true }),
    ...(turned && { turned }),
    paragraphs,
  };
}

/** Not part of what the slide shows. */
const ASIDE = new Set(['notes', 'annotation', 'forms', 'animations']);

/** On a master, frames with a class only say where a slide's own texts go. */
const isOwnContent = (element: Element) => attribute(element, 'presentation:class') === undefined;

/**
 * Groups and links are opened up in place, so their shapes keep the order of the file. `counts` is
 * asked of single shapes only, never of a group, and a hidden group takes its content with it.
 */
function readItems(parent: Element, context: Context, counts: (element: Element) => boolean = () => true): SlideItem[] {
  return Array.from(parent.children).flatMap((element) => {
    if (isHiddenShape(element)) return [];
    if (isNamed(element, 'draw:g') || isNamed(element, 'draw:a')) return readItems(element, context, counts);
    if (!isIn(element, 'draw') || ASIDE.has(element.localName) || !counts(element)) return [];
    return readItem(element, context) ?? [];
  });
}

function masterOf(page: Element | undefined, opened: OfficePackage): Element | undefined {
  const name = attribute(page, 'draw:master-page-name');
  return allBelow(opened.part('styles.xml'), 'style:master-page').find((one) => attribute(one, 'style:name') === name);
}

function pageProperties(page: Element): Element | undefined {
  const style = allBelow(page.ownerDocument.documentElement, 'style:style').find(
    (one) => attribute(one, 'style:name') === attribute(page, 'draw:style-name'),
  );
  return below(style, 'style:drawing-page-properties');
}

/** What the slide puts into the master's frames for footer and date. */
function footersOf(page: Element, master: Element | undefined, context: Context): SlideItem[] {
  const properties = pageProperties(page);
  return (['footer', 'date-time'] as const).flatMap((kind): SlideItem[] => {
    // Only an explicit "false" hides the footer or date; a missing attribute shows it, provided
    // there is a text and the master has a frame with a box.
    const shows = attribute(properties, `presentation:display-${kind}`);
    const name = attribute(page, `presentation:use-${kind}-name`);
    const declared = allBelow(page.ownerDocument.documentElement, `presentation:${kind}-decl`);
    const text = textOf(declared.find((one) => attribute(one, 'presentation:name') === name));
    const frame = children(master, 'draw:frame').find((one) => attribute(one, 'presentation:class') === kind);
    const box = frame && boxOf(frame);
    if (shows === 'false' || !text || !box) return [];
    const align = alignOf(below(frame, 'text:p') ?? frame, context.all);
    return [
      { kind: 'text', box, paragraphs: [{ runs: [{ text }], size: FOOTER_SIZE, level: 0, ...(align && { align }) }] },
    ];
  });
}

/** Notes and handouts have page layouts as well, so the first slide's master says which one counts. */
function slideLayout(opened: OfficePackage): Element | undefined {
  const styles = opened.part('styles.xml');
  const master = masterOf(below(opened.part('content.xml'), 'draw:page'), opened);
  const layoutName = attribute(master, 'style:page-layout-name');
  const layout = allBelow(styles, 'style:page-layout').find((one) => attribute(one, 'style:name') === layoutName);
  return below(layout ?? styles, 'style:page-layout-properties');
}

/** What a page of notes has of itself, beside what somebody wrote. */
const ON_EVERY_NOTES_PAGE = /^(page|page-number|date-time|header|footer)$/;

const hasNotes = (page: Element) =>
  allBelow(child(page, 'presentation:notes'), 'draw:frame').some(
    (frame) => !ON_EVERY_NOTES_PAGE.test(attribute(frame, 'presentation:class') ?? '') && textOf(frame),
  );

/**
 * Styles and page size are read once, then each page becomes a slide from its own items, its
 * footers and its master's backdrop. Hidden slides stay in the deck and are only listed in the
 * gaps, counted from 1.
 */
export function readOdp(bytes: Uint8Array, gaps?: Gaps): SlideDeck {
  const opened = openPackage(bytes, 'content.xml', NO_ODP, gaps);
  const { byName, numbered, bullets } = readOdfStyles(opened);
  const styles: Styles = { texts: readTextStyles(opened), all: byName, numbered, bullets };
  const layout = slideLayout(opened);
  // The last step catches 0 as well as NaN, which Math.min and Math.abs pass through, so a missing
  // size ends in `instead`.
  const side = (name: 'fo:page-width' | 'fo:page-height', instead: number) =>
    Math.min(LARGEST_SIDE, Math.abs(odfLength(attribute(layout, name)))) || instead;
  const [width, height] = [side('fo:page-width', 792), side('fo:page-height', 446)];
  const backdrops = new Map<Element | undefined, SlideItem[]>();
  const slides = allBelow(opened.part('content.xml'), 'draw:page').map((page, index, pages): Slide => {
    const context: Context = {
      ...styles,
      opened,
      numbers: { 'page-number': index + 1, 'page-count': pages.length },
    };
    const master = masterOf(page, opened);
    // Has to be asked before this slide's backdrop is stored below, or it would be true for the
    // first slide too.
    const repeatsBackdrop = backdrops.has(master);
    const isNumbered = !!below(master, 'text:page-number');
    // A master that shows the page number is read again for each slide, since its text differs;
    // any other is read once and shared by its slides.
    const backdrop =
      (isNumbered ? undefined : backdrops.get(master)) ??
      withoutBackgrounds(master ? readItems(master, context, isOwnContent) : [], width, height);
    backdrops.set(master, backdrop);
    const items = [...readItems(page, context), ...footersOf(page, master, context)];
    opened.gaps.noteAside('Kommentar', allBelow(page, 'office:annotation').length);
    opened.gaps.noteAside('Foliennotiz', hasNotes(page) ? 1 : 0);
    if (attribute(pageProperties(page), 'presentation:visibility') === 'hidden')
      opened.gaps.hiddenSlides.push(index + 1);
    return { items, ...(backdrop.length > 0 && { backdrop, repeatsBackdrop }) };
  });
  return {
    title: textOf(below(opened.part('meta.xml'), 'dc:title')),
    width,
    height,
    slides,
  };
}
