/** Reads a PowerPoint file: texts, pictures and tables at their places, inherited from layout and master. */

import {
  ConversionError,
  type FlowCell,
  type FlowRun,
  type Slide,
  type SlideBox,
  type SlideDeck,
  type SlideItem,
  type SlideParagraph,
  turnedBox,
} from '../flow-document.ts';
import { joinLines } from '../flow-runs.ts';
import type { Gaps } from '../gaps.ts';
import { chartTable, rowsWithTitle } from '../package/chart-table.ts';
import { diagramTexts } from '../package/diagram-texts.ts';
import {
  allBelow,
  attribute,
  below,
  child,
  children,
  isIn,
  isNamed,
  type OfficePackage,
  openPackage,
  textOf,
} from '../package/office-package.ts';
import { pictureView } from '../package/picture-view.ts';
import { webLink } from '../web-link.ts';
import { withoutBackgrounds } from './backdrop.ts';
import { type LevelStyles, levelProperties, type Placeholder, readSlideParagraphs } from './slide-paragraphs.ts';
import { inColumns, type TextColumns } from './text-columns.ts';

/**
 * Turns a presentation package into a deck of slides whose items carry boxes in points. readPptx
 * goes through the slide list in order and gives each visible slide a SlideReader, whose walk
 * descends the shape tree and collects text, image and table items. A Transform travels down with
 * it, so that what stands in groups lands in the coordinates of the slide. What a placeholder
 * leaves open is looked up in a PlaceholderIndex, first of the layout, then of the master. Layouts
 * and masters also pass through a reader for their own backdrop. Slide numbers are written into a
 * tree before it is walked.
 */
const NO_PPTX = 'Die Datei ist keine PowerPoint-Präsentation (.pptx).';
const MAIN = 'ppt/presentation.xml';
const EMU_PER_POINT = 12700;
/**
 * In points. readPptx cuts the width and the height down to it, each for itself.
 */
const LARGEST_SIDE = 14_400;

type Transform = (box: SlideBox) => SlideBox;

/**
 * 914400 EMU give 72 points. A missing element gives NaN, but a missing attribute on an element
 * that is there gives 0.
 */
const points = (element: Element | undefined, name: string) => Number(element?.getAttribute(name)) / EMU_PER_POINT;

/**
 * Needs both offset and extent and four finite numbers. Callers take undefined to mean that the
 * element has no place of its own and look further up.
 */
function boxOf(transform: Element | undefined): SlideBox | undefined {
  const offset = child(transform, 'a:off');
  const extent = child(transform, 'a:ext');
  if (!offset || !extent) return undefined;
  const box = { x: points(offset, 'x'), y: points(offset, 'y'), w: points(extent, 'cx'), h: points(extent, 'cy') };
  return Object.values(box).every(Number.isFinite) ? box : undefined;
}

/**
 * Without a type it counts as "body" and inherits as such. Without an idx it gets "", which
 * PlaceholderIndex does not store, so that it is found by its type.
 */
function placeholderOf(shape: Element): Placeholder | undefined {
  const element = below(shape, 'p:ph');
  return element && { type: element.getAttribute('type') ?? 'body', idx: element.getAttribute('idx') ?? '' };
}

/** What a text body says about itself, such as where it stands in its box ("t", "ctr" or "b"). */
const bodyProperty = (shape: Element | undefined, name: 'anchor' | 'vert') =>
  child(child(shape, 'p:txBody'), 'a:bodyPr')?.getAttribute(name) ?? undefined;

/**
 * A count above this is not cut down but read as one column.
 */
const MOST_COLUMNS = 16;

/**
 * Unusable values fall back to plain text: numCol "2.7" gives 2 columns, while "0", "40" or a word
 * give 1. A fontScale of 62500 becomes 0.625, and a missing one 1.
 */
function columnsOf(shape: Element): TextColumns {
  const body = child(child(shape, 'p:txBody'), 'a:bodyPr');
  const count = Math.trunc(Number(body?.getAttribute('numCol') ?? 1));
  const scale = Number(child(body, 'a:normAutofit')?.getAttribute('fontScale') ?? 100_000) / 100_000;
  const gap = points(body, 'spcCol') || 0;
  return { count: count > 0 && count <= MOST_COLUMNS ? count : 1, gap, scale: scale > 0 ? scale : 1 };
}

/** Of the shape itself, clockwise in degrees. */
const angleOf = (shape: Element | undefined) =>
  Number(below(child(shape, 'p:spPr'), 'a:xfrm')?.getAttribute('rot')) / 60_000;

/** How text runs along its box; "horz" is the usual way. */
const DIRECTIONS: Record<string, number> = {
  vert: 90,
  eaVert: 90,
  mongolianVert: 90,
  wordArtVert: 90,
  wordArtVertRtl: 90,
  vert270: 270,
};

/**
 * "t" is left out on purpose of the lookup: a text at the top gets no anchor at all.
 */
const ANCHORS: Record<string, 'center' | 'bottom'> = { ctr: 'center', b: 'bottom' };

/**
 * The pattern is anchored at both ends, so "subTitle" is no title.
 */
const isTitle = (placeholder: Placeholder | undefined) => /^(title|ctrTitle)$/.test(placeholder?.type ?? '');

/**
 * Tried last, when a layout or master has no placeholder of the very type: a "ctrTitle" then takes
 * what the "title" has.
 */
const RELATED_TYPES: Record<string, string> = { ctrTitle: 'title', subTitle: 'body' };

/** The placeholders of a layout or master. */
class PlaceholderIndex {
  /**
   * The first shape of a type stays, while in byIdx a later shape with the same idx replaces the
   * earlier one.
   */
  private readonly byType = new Map<string, Element>();
  private readonly byIdx = new Map<string, Element>();

  constructor(part: Element | undefined) {
    for (const shape of allBelow(part, 'p:sp')) {
      const placeholder = placeholderOf(shape);
      if (!placeholder) continue;
      if (!this.byType.has(placeholder.type)) this.byType.set(placeholder.type, shape);
      if (placeholder.idx) this.byIdx.set(placeholder.idx, shape);
    }
  }

  /**
   * The idx goes before the type, since a layout can have several placeholders of one type and
   * only the idx tells them apart.
   */
  private find({ type, idx }: Placeholder): Element | undefined {
    return this.byIdx.get(idx) ?? this.byType.get(type) ?? this.byType.get(RELATED_TYPES[type] ?? '');
  }

  /**
   * As written in the layout or master, without the transform of a group around it. Undefined when
   * the placeholder is not found or has no place, so that placeOf can ask the next one.
   */
  box(placeholder: Placeholder): SlideBox | undefined {
    return boxOf(below(child(this.find(placeholder), 'p:spPr'), 'a:xfrm'));
  }

  /**
   * Undefined leaves the question to the next source, as addShape asks the layout before the
   * master.
   */
  bodyProperty(placeholder: Placeholder, name: 'anchor' | 'vert'): string | undefined {
    return bodyProperty(this.find(placeholder), name);
  }

  /** In degrees. */
  angle(placeholder: Placeholder): number {
    return angleOf(this.find(placeholder));
  }

  listStyle(placeholder: Placeholder): Element | undefined {
    return child(child(this.find(placeholder), 'p:txBody'), 'a:lstStyle');
  }
}

/** Where text goes that neither the slide nor its layout gives a place: the title above the rest. */
function usualPlace({ width, height }: { width: number; height: number }, title: boolean): SlideBox {
  const [top, share] = title ? [0.05, 0.15] : [0.25, 0.65];
  return { x: 0.05 * width, y: top * height, w: 0.9 * width, h: share * height };
}

interface Inherited {
  slide: { width: number; height: number };
  layout: PlaceholderIndex;
  master: PlaceholderIndex;
  /**
   * From the master, asked after the list styles of the placeholders themselves.
   */
  textStyles: Element | undefined;
}

/** Placeholders of the date, footer and header, which have none of the body's bullets. */
const AT_MARGIN = new Set(['dt', 'ftr', 'hdr']);

/**
 * The lists go from near to far: layout, master, then the text styles of the master. Titles take
 * the title style, and texts without a placeholder or at the margin the other style. The remaining
 * placeholders, a subtitle among them, take the body style.
 */
function levelStyles({ layout, master, textStyles }: Inherited, placeholder: Placeholder | undefined): LevelStyles {
  const isBody = placeholder && !AT_MARGIN.has(placeholder.type);
  const style = isTitle(placeholder) ? 'p:titleStyle' : isBody ? 'p:bodyStyle' : 'p:otherStyle';
  const lists = [
    placeholder && layout.listStyle(placeholder),
    placeholder && master.listStyle(placeholder),
    child(textStyles, style),
  ];
  // A list that lacks the level adds nothing, so the result holds only elements that exist.
  return (level) => lists.flatMap((list) => levelProperties(list, level));
}

/** Switched off in the list of what is on the slide. */
const isHidden = (element: Element) =>
  /^(1|true)$/.test(child(element.firstElementChild, 'p:cNvPr')?.getAttribute('hidden') ?? '');

/** From the group's own coordinates to those around it. */
function groupTransform(group: Element, outer: Transform): Transform {
  const transform = below(child(group, 'p:grpSpPr'), 'a:xfrm');
  const box = boxOf(transform);
  const offset = child(transform, 'a:chOff');
  const extent = child(transform, 'a:chExt');
  // Without a complete set of coordinates the children are placed as if the group were not there.
  if (!box || !offset || !extent) return outer;
  // The divisor 1 stands in for an extent of 0, as in a group of one vertical line, which would
  // otherwise give an infinite scale.
  const scaleX = box.w / (points(extent, 'cx') || 1);
  const scaleY = box.h / (points(extent, 'cy') || 1);
  // A group at x 100 with width 200 and inner coordinates from 0 to 400 has the scale 0.5, so a
  // child at x 40 with width 100 comes to x 120 with width 50. The result goes through `outer`
  // afterwards, so nested groups are resolved from the inside out.
  return ({ x, y, w, h }) =>
    outer({
      x: box.x + (x - points(offset, 'x')) * scaleX,
      y: box.y + (y - points(offset, 'y')) * scaleY,
      w: w * scaleX,
      h: h * scaleY,
    });
}

/**
 * Reads one part, be it slide, layout or master. Relationship ids hold only within their own part,
 * so each path needs a reader of its own.
 */
class SlideReader {
  private readonly opened: OfficePackage;
  private readonly relationships: ReturnType<OfficePackage['relationships']>;
  private readonly inherited: Inherited;
  /** Of a layout or master, whose placeholders only say where a slide's own texts go. */
  private readonly isBackdrop: boolean;
  /**
   * In the order of the shape tree, which decides what lies on top. It only grows, and walk relies
   * on its length to see whether something was added.
   */
  readonly items: SlideItem[] = [];

  constructor(opened: OfficePackage, path: string, inherited: Inherited, isBackdrop = false) {
    this.opened = opened;
    this.relationships = opened.relationships(path);
    this.inherited = inherited;
    this.isBackdrop = isBackdrop;
  }

  /**
   * Swaps relationship ids for web addresses. The id is taken off the run first, so a jump within
   * the deck, an unknown id or an address that webLink does not return leaves plain text and no id
   * reaches the result.
   */
  private withLinks(runs: readonly FlowRun[]): FlowRun[] {
    return runs.map(({ link, ...run }) => {
      const target = link === undefined ? undefined : this.relationships.get(link);
      const address = target?.external ? webLink(target.target) : undefined;
      return address ? { ...run, link: address } : run;
    });
  }

  private addText(
    box: SlideBox,
    paragraphs: readonly SlideParagraph[],
    title = false,
    anchorName = '',
    turned = 0,
    shrunk = false,
  ): void {
    // Empty paragraphs between written ones stay, but a text without a single run gives no item,
    // so callers need not check for that.
    if (!paragraphs.some(({ runs }) => runs.length > 0)) return;
    const linked = paragraphs.map((paragraph) => ({ ...paragraph, runs: this.withLinks(paragraph.runs) }));
    // The name comes from the file, and hasOwn keeps one such as "constructor" from finding what
    // every object inherits.
    const anchor = Object.hasOwn(ANCHORS, anchorName) ? ANCHORS[anchorName] : undefined;
    this.items.push({
      kind: 'text',
      box,
      ...(title && { title }),
      ...(anchor && { anchor }),
      ...(turned && { turned }),
      ...(shrunk && { shrunk }),
      paragraphs: linked,
    });
  }

  /** Where it stands itself, else where the placeholder that it fills does. */
  private placeOf(element: Element, transform: Transform): SlideBox {
    // Only a place of its own is in the coordinates of the group and needs the transform. The
    // boxes from layout, master and usualPlace are returned as they are.
    const own = boxOf(below(child(element, 'p:spPr'), 'a:xfrm'));
    if (own) return transform(own);
    const placeholder = placeholderOf(element);
    const { layout, master, slide } = this.inherited;
    const given = placeholder && (layout.box(placeholder) ?? master.box(placeholder));
    return given ?? usualPlace(slide, isTitle(placeholder));
  }

  /**
   * A picture that fills the shape is added before its text, so that the text comes later in the
   * items and is not covered.
   */
  private addShape(shape: Element, transform: Transform): void {
    const placeholder = placeholderOf(shape);
    // Every page gets a number of its own.
    if (placeholder && (this.isBackdrop || placeholder.type === 'sldNum')) return;
    const box = this.placeOf(shape, transform);
    // Tiled ones are mere texture.
    if (child(child(child(shape, 'p:spPr'), 'a:blipFill'), 'a:stretch')) this.addPicture(shape, transform);
    const { layout, master } = this.inherited;
    const textBox = /^(1|true)$/.test(child(child(shape, 'p:nvSpPr'), 'p:cNvSpPr')?.getAttribute('txBox') ?? '');
    const styles = levelStyles(this.inherited, placeholder);
    const paragraphs = readSlideParagraphs(child(shape, 'p:txBody'), placeholder, textBox, styles);
    // Each property is looked up for itself: the anchor may come from the slide while the
    // direction comes from the master.
    const property = (name: 'anchor' | 'vert') =>
      bodyProperty(shape, name) ??
      (placeholder && (layout.bodyProperty(placeholder, name) ?? master.bodyProperty(placeholder, name)));
    const direction = DIRECTIONS[property('vert') ?? ''] ?? 0;
    // The angle belongs to the place: a placeholder that has no transform here takes both from
    // layout or master.
    const isPlacedHere = !placeholder || !!below(child(shape, 'p:spPr'), 'a:xfrm');
    const angle = isPlacedHere ? angleOf(shape) : layout.angle(placeholder) || master.angle(placeholder);
    // Brings the sum into 0 to 359: a shape turned by 90 with text at 270 gives 720 % 360 = 0, so
    // the two cancel out, and an angle of -90 becomes 270.
    const turned = Math.round(angle + direction + 360) % 360;
    const columns = columnsOf(shape);
    // Columns are laid side by side along x, which fits only text that is not turned. A text
    // direction sends the box through turnedBox, an angle of the shape alone does not.
    const parts =
      columns.count > 1 && !turned
        ? inColumns(box, paragraphs, columns)
        : [{ box: direction ? turnedBox(box) : box, paragraphs }];
    for (const part of parts) {
      this.addText(part.box, part.paragraphs, isTitle(placeholder), property('anchor'), turned, columns.scale < 1);
    }
  }

  /** `element` is the picture itself, or a shape that is filled with one. */
  private addPicture(element: Element, transform: Transform): void {
    const blip = below(element, 'a:blip');
    const source = this.relationships.get(attribute(blip, 'r:embed') ?? '');
    // A picture that is only linked cannot be shown, so it is noted as a gap instead of vanishing
    // silently.
    const isElsewhere = blip && !source && attribute(blip, 'r:link');
    if (isElsewhere) this.opened.gaps.note('Bild', 'nicht in der Datei enthalten');
    const picture = source && this.opened.picture(source.target);
    if (!blip || !picture) return;
    const properties = below(element, 'p:cNvPr');
    // An empty description counts as none and gives way to the title.
    const alt = properties?.getAttribute('descr') || properties?.getAttribute('title') || '';
    const seen = pictureView(blip);
    // With an odd number of quarter turns the box goes through turnedBox before the transform of
    // the group, which may scale width and height differently. A box from layout or master gets
    // neither.
    const isTurned = (seen.view?.turns ?? 0) % 2 === 1;
    const box = this.placeOf(element, isTurned ? (own) => transform(turnedBox(own)) : transform);
    this.items.push({ kind: 'image', box, ...picture, ...seen, alt });
  }

  /**
   * The order decides what a frame becomes: a chart as a table of its values, else the preview
   * picture of an embedded file, else the texts of a diagram, unless there is a real table, which
   * is read at the end.
   */
  private addFrame(frame: Element, transform: Transform): void {
    // A frame has its place directly in p:xfrm and not in p:spPr, where placeOf looks. That method
    // serves here for frames that fill a placeholder.
    const own = boxOf(child(frame, 'p:xfrm'));
    const box = own ? transform(own) : this.placeOf(frame, transform);
    const table = below(frame, 'a:tbl');
    const chart = table ? undefined : chartTable(this.opened, this.relationships, frame);
    if (chart) {
      this.items.push({ kind: 'table', box, rows: rowsWithTitle(chart.title, chart.rows) });
      return;
    }
    const preview = below(frame, 'p:pic');
    if (preview) {
      // An embedded file, such as a spreadsheet, with a picture of what it shows.
      this.addPicture(preview, transform);
      return;
    }
    if (!table) {
      // The shapes of a diagram become one flat list with bullets in the box of the frame. Without
      // any text, addText adds nothing.
      const texts = diagramTexts(this.opened, this.relationships, frame);
      const paragraphs = texts.map((runs) => ({ runs, size: 18, level: 0, bullet: '•' }));
      this.addText(box, paragraphs);
      return;
    }
    const hasHeader = /^(1|true)$/.test(child(table, 'a:tblPr')?.getAttribute('firstRow') ?? '');
    // Cells covered from the left disappear, and the span of the first one stands for them: three
    // cells, the first with gridSpan 2 and the second covered, give two. Cells covered from above
    // stay as empty joined ones, so that those after them keep their columns.
    const rows = children(table, 'a:tr').map((row, index) =>
      children(row, 'a:tc').flatMap((cell): FlowCell[] => {
        // Covered by the cell on its left.
        if (/^(1|true)$/.test(cell.getAttribute('hMerge') ?? '')) return [];
        const joined = /^(1|true)$/.test(cell.getAttribute('vMerge') ?? '');
        // Covered by the cell above, whatever a program left in it.
        const body = joined ? undefined : child(cell, 'a:txBody');
        // Read as a text box without inherited styles, so a line gets a bullet only when the cell
        // itself asks for one. The bullet becomes ordinary text, since a table cell has runs but
        // no paragraphs.
        const lines = readSlideParagraphs(body, undefined, true).map(({ runs, bullet }) =>
          bullet ? [{ text: `${bullet} ` }, ...runs] : runs,
        );
        // Only values from 2 to 99 are passed on. A value that is no number fails both comparisons
        // and leaves the cell single.
        const span = Number(cell.getAttribute('gridSpan') ?? 1);
        return [
          {
            runs: this.withLinks(joinLines(lines)),
            ...(joined && { joined }),
            ...(hasHeader && index === 0 && { header: true }),
            ...(span > 1 && span < 100 && { span }),
          },
        ];
      }),
    );
    // One width for each column of the grid, not for each cell, so a row with spans has fewer
    // cells than there are widths.
    const widths = children(child(table, 'a:tblGrid'), 'a:gridCol').map((column) => points(column, 'w'));
    if (rows.length > 0) this.items.push({ kind: 'table', box, rows, widths });
  }

  /**
   * Calls itself for groups with the transform extended. Elements that match no branch, such as
   * the properties of the group, are passed over.
   */
  walk(tree: Element | undefined, transform: Transform): void {
    for (const element of tree?.children ?? []) {
      if (isNamed(element, 'mc:AlternateContent')) {
        // The fallback is read only when the preferred choice added no item. Reading both would
        // show the same thing twice.
        const before = this.items.length;
        this.walk(child(element, 'mc:Choice'), transform);
        if (this.items.length === before) this.walk(child(element, 'mc:Fallback'), transform);
      }
      // A hidden group is skipped with all that it holds, as the walk does not go into it.
      if (!isIn(element, 'p') || isHidden(element)) continue;
      if (element.localName === 'sp') this.addShape(element, transform);
      else if (element.localName === 'pic') this.addPicture(element, transform);
      else if (element.localName === 'graphicFrame') this.addFrame(element, transform);
      else if (element.localName === 'grpSp') this.walk(element, groupTransform(element, transform));
    }
  }
}

/**
 * Many programs leave "<number>" in such a field for the one that shows the slide. Says whether one stands outside the
 * placeholders, which a master only shows to its editor.
 */
function putSlideNumber(root: Element | undefined, count: number): boolean {
  const fields = root ? allBelow(root, 'a:fld').filter((field) => field.getAttribute('type') === 'slidenum') : [];
  // Changes the tree itself, so it must run before a reader takes the texts out, and again for the
  // next slide on the same layout.
  for (const field of fields) {
    const text = child(field, 'a:t');
    if (text) text.textContent = String(count);
  }
  // A field outside any shape, as in a table, counts as outside the placeholders too, because
  // closest finds nothing there.
  return fields.some((field) => !field.closest('*|sp')?.querySelector('*|nvPr > *|ph'));
}

/** What a page of notes has of itself, beside what somebody wrote. */
const ON_EVERY_NOTES_PAGE = /^(sldImg|sldNum|dt|hdr|ftr)$/;

/**
 * A shape without a placeholder counts as written by somebody, provided that it has text.
 */
const hasNotes = (page: Element | undefined) =>
  allBelow(page, 'p:sp').some(
    (shape) =>
      !ON_EVERY_NOTES_PAGE.test(below(shape, 'p:ph')?.getAttribute('type') ?? '') && textOf(child(shape, 'p:txBody')),
  );

/**
 * Shown unless switched off: a missing attribute or part counts as yes.
 */
const showsMaster = (part: Element | undefined) => !/^(0|false)$/.test(part?.getAttribute('showMasterSp') ?? '');

/**
 * Unreadable and hidden slides are left out of the deck but noted in the gaps.
 */
export function readPptx(bytes: Uint8Array, gaps?: Gaps): SlideDeck {
  const opened = openPackage(bytes, MAIN, NO_PPTX, gaps);
  const presentation = opened.part(opened.main);
  const relationships = opened.relationships(opened.main);
  const size = below(presentation, 'p:sldSz');
  // A side of 12192000 EMU gives 960 points. Zero or an unreadable value gives the default, and a
  // negative one loses its sign.
  const side = (name: string, instead: number) => Math.min(LARGEST_SIDE, Math.abs(points(size, name))) || instead;
  const indexes = new Map<string, PlaceholderIndex>();
  // Kept by path, so that slides with the same layout do not search it again.
  const indexOf = (path: string) => {
    const known = indexes.get(path) ?? new PlaceholderIndex(opened.part(path));
    indexes.set(path, known);
    return known;
  };
  // The first relationship whose target contains the folder, or "" when there is none.
  const related = (path: string, folder: string) =>
    [...opened.relationships(path).values()].find(({ target }) => target.includes(folder))?.target ?? '';

  const width = side('cx', 960);
  const height = side('cy', 540);
  // By path, for all slides of the deck.
  const backdrops = new Map<string, SlideItem[]>();
  /** The texts and pictures that a layout or master puts on each of its slides. */
  const backdropOf = (path: string, inherited: Inherited) => {
    const root = opened.part(path);
    // The number is written first in any case. When it shows outside the placeholders, the stored
    // items carry the number of an earlier slide, so the part is read anew. `count` is declared
    // further down, which works because the first call comes from the loop.
    let items = putSlideNumber(root, count) ? undefined : backdrops.get(path);
    if (!items) {
      const reader = new SlideReader(opened, path, inherited, true);
      reader.walk(below(root, 'p:spTree'), (box) => box);
      items = withoutBackgrounds(reader.items, width, height);
      backdrops.set(path, items);
    }
    return items;
  };

  const slides: Slide[] = [];
  let count = 0;
  for (const entry of children(child(presentation, 'p:sldIdLst'), 'p:sldId')) {
    const path = relationships.get(attribute(entry, 'r:id') ?? '')?.target ?? '';
    // Counts before anything can be skipped, so later slides keep their numbers: after a hidden
    // third slide comes the fourth.
    const root = opened.needed(path, `Folie ${++count}`);
    if (!root) continue;
    if (/^(0|false)$/.test(root.getAttribute('show') ?? '')) {
      opened.gaps.noteHidden(`Folie ${count}`);
      continue;
    }
    putSlideNumber(root, count);
    const layout = related(path, 'slideLayouts/');
    const master = related(layout, 'slideMasters/');
    const inherited = {
      slide: { width, height },
      layout: indexOf(layout),
      master: indexOf(master),
      textStyles: below(opened.part(master), 'p:txStyles'),
    };
    const reader = new SlideReader(opened, path, inherited);
    reader.walk(below(root, 'p:spTree'), (box) => box);
    // The master comes first and thus lies beneath the layout. A slide that switches its master
    // off loses both, a layout that does so loses only the master.
    const behind = showsMaster(root) ? [...(showsMaster(opened.part(layout)) ? [master] : []), layout] : [];
    // Has to be asked before the next line, which fills the map. True means that an earlier slide
    // already had each of these parts behind it.
    const repeatsBackdrop = behind.every((one) => backdrops.has(one));
    const backdrop = behind.flatMap((one) => backdropOf(one, inherited));
    opened.gaps.noteAside('Kommentar', opened.part(related(path, 'comments/'))?.children.length ?? 0);
    opened.gaps.noteAside('Foliennotiz', hasNotes(opened.part(related(path, 'notesSlides/'))) ? 1 : 0);
    slides.push({ items: reader.items, ...(backdrop.length > 0 && { backdrop, repeatsBackdrop }) });
  }
  const missing = opened.gaps.text();
  // A presentation that has no slides and no gaps is no error and gives an empty deck.
  if (slides.length === 0 && missing) {
    throw new ConversionError(`Die Präsentation lässt sich nicht lesen: ${missing}.`);
  }
  return {
    title: textOf(below(opened.part('docProps/core.xml'), 'dc:title')),
    width,
    height,
    slides,
  };
}
