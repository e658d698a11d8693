/** Reads one part of a Word file: the document itself, its notes, or a header or footer. */

import { atItem } from '../flow-blocks.ts';
import type { FlowBlock, FlowCell, FlowImage, FlowList, FlowRun } from '../flow-document.ts';
import { joinLines, joinRunText, joinWith, normalizeRuns } from '../flow-runs.ts';
import { chartTable } from '../package/chart-table.ts';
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
} from '../package/office-package.ts';
import { boxesAbove } from './boxes-above.ts';
import { boxesInRows } from './boxes-in-rows.ts';
import { type Drawings, joinDrawings, noDrawings, readDrawings } from './docx-drawings.ts';
import { type RunContext, readRuns } from './docx-runs.ts';
import { isOn, type ListLabel, type ParagraphStyle, readAlign } from './docx-styles.ts';
import { textsOfPages, withoutPageEnds } from './page-ends.ts';

/**
 * Column widths are stored in twentieths of a point, so a `w:w` of 1440 comes out as 72 points.
 */
const TWENTIETHS = 20;

/** Elements around blocks that count as if they weren't there. */
const BLOCK_WRAPPERS = new Set(['sdtContent', 'customXml', 'ins', 'moveTo', 'smartTag']);

/**
 * What the next item may continue. `numbering` is the id that the outermost list began with, even
 * while items of another id stand further in. Depths in `levels` rise strictly.
 */
interface OpenList {
  numbering: string;
  /** From the outermost to the innermost list that can still grow. */
  levels: { list: FlowList; depth: number }[];
}

/** A section's properties stand at its end and say how it began, so the next one's tell about the break. */
function goesOnBelow(section: Element): boolean {
  // The search begins at the section itself. Since `contains` is true for the element itself, it
  // passes over it and over any older properties nested inside, and stops at the next section. The
  // last section has none after it and is judged by its own type; without a type, the answer is no
  // and a page break follows.
  const sections = allBelow(section.ownerDocument.documentElement, 'w:sectPr');
  const next = sections.slice(sections.indexOf(section)).find((other) => !section.contains(other)) ?? section;
  return attribute(child(next, 'w:type'), 'w:val') === 'continuous';
}

/** The paragraph, table or other block beside this one. Between them may stand marks, such as those of comments. */
function blockBeside(block: Element, side: 'nextElementSibling' | 'previousElementSibling'): Element | null {
  let beside = block[side];
  // Elements without children count as marks and are skipped. An empty `w:p` may have no children
  // either but is still a block, so it ends the search.
  while (beside && !beside.firstElementChild && !isNamed(beside, 'w:p')) beside = beside[side];
  return beside;
}

/** A large first letter is a paragraph of its own, and so is text whose end somebody deleted. */
function goesOnInNext(paragraph: Element): boolean {
  if (!isNamed(paragraph, 'w:p')) return false;
  const properties = child(paragraph, 'w:pPr');
  const cap = attribute(child(properties, 'w:framePr'), 'w:dropCap') ?? 'none';
  // A deleted paragraph mark joins the text to the next paragraph, unless a section ends here.
  // `addParagraph` looks for `w:sectPr` only in the last part, so the section's end would be lost
  // in a join.
  if (cap === 'none' && (!child(child(properties, 'w:rPr'), 'w:del') || child(properties, 'w:sectPr'))) return false;
  const next = blockBeside(paragraph, 'nextElementSibling');
  return !!next && isNamed(next, 'w:p');
}

/** All that people see as one paragraph. Empty where its text goes on in the next one. */
function paragraphParts(last: Element): Element[] {
  // Callers visit each paragraph, so exactly one of a joined group may answer with the whole. With
  // a large "S" before "ehr geehrte Damen", the first call gives nothing and the second gives both
  // in reading order. The last one's properties then count for all.
  if (goesOnInNext(last)) return [];
  const parts = [last];
  for (let before = blockBeside(last, 'previousElementSibling'); before && goesOnInNext(before); ) {
    parts.unshift(before);
    before = blockBeside(before, 'previousElementSibling');
  }
  return parts;
}

/** Nothing was written here, as opposed to text that is hidden or deleted. */
function isEmpty(paragraph: Element): boolean {
  const mark = child(child(paragraph, 'w:pPr'), 'w:rPr');
  return !paragraph.textContent && !isOn(child(mark, 'w:vanish')) && !child(mark, 'w:del');
}

/** One part with text: the document itself, or its notes, headers and footers. */
export class DocxPart {
  private readonly opened: OfficePackage;
  private readonly context: RunContext;

  constructor(opened: OfficePackage, context: Omit<RunContext, 'relationships'>, path: string) {
    this.opened = opened;
    // Relationship ids are only unique within one part, so pictures, charts and diagrams must be
    // looked up with those of this `path`. The rest of the context is taken over as given, among
    // it the `styles` that hand out list numbers.
    this.context = { ...context, relationships: opened.relationships(path) };
  }

  private ownRuns(paragraph: Element): FlowRun[] {
    const styleId = attribute(child(child(paragraph, 'w:pPr'), 'w:pStyle'), 'w:val') ?? '';
    const { styles } = this.context;
    const isHeading = styles.paragraph(styleId).level !== undefined;
    const look = styles.character(styleId);
    // Runs of a heading take only capitals, hiddenness and font from the paragraph's style. The
    // rest of its look is left out, because `textBlock` already marks the whole block as a
    // heading.
    return readRuns(
      paragraph,
      this.context,
      isHeading ? { capitals: look.capitals, hidden: look.hidden, font: look.font } : look,
    );
  }

  /**
   * For cells, where page ends have no meaning and are dropped; `addParagraph` splits at them
   * instead. Parts are joined before normalizing, so a large first letter and the rest of its word
   * are treated as one text.
   */
  private runs(parts: readonly Element[]): FlowRun[] {
    return normalizeRuns(withoutPageEnds(parts.flatMap((part) => this.ownRuns(part))));
  }

  /** Page by page. */
  private drawings(parts: readonly Element[]): Drawings[] {
    // `readDrawings` adds to the last entry, so there has to be one from the start. The parts
    // share the array: a page that ends in the first part also moves the drawings of the second to
    // the next page.
    const found = [noDrawings()];
    for (const part of parts) readDrawings(this.opened, this.context.relationships, part, found);
    return found;
  }

  private numberingOf(paragraph: Element): { id: string; depth: number } | undefined {
    const properties = child(paragraph, 'w:pPr');
    const own = child(properties, 'w:numPr');
    const styleId = attribute(child(properties, 'w:pStyle'), 'w:val') ?? '';
    const { styles } = this.context;
    const style = styles.paragraph(styleId);
    // The id and the depth are looked up separately, each first in the paragraph and then in its
    // style, so a paragraph may change only its depth and keep the style's list. An own id of "0"
    // switches off the style's numbering.
    const id = attribute(child(own, 'w:numId'), 'w:val') ?? style.numbering;
    const given = attribute(child(own, 'w:ilvl'), 'w:val') ?? style.depth;
    const depth = Number(given ?? (id === undefined ? 0 : styles.depthOf(id, styleId)));
    // Depths run from 0 to 8. Anything else, including text that is no number, falls back to 0.
    return id === undefined || id === '0' ? undefined : { id, depth: depth >= 0 && depth < 9 ? depth : 0 };
  }

  private labelOf(paragraph: Element): ListLabel | undefined {
    const numbering = this.numberingOf(paragraph);
    // Asking for a label also counts the paragraph. Call this once per paragraph and in the order
    // of the document, or all later numbers shift.
    return numbering && this.context.styles.nextLabel(numbering.id, numbering.depth);
  }

  private addItem(
    blocks: FlowBlock[],
    open: OpenList | undefined,
    { id, depth }: { id: string; depth: number },
    label: ListLabel,
    runs: FlowRun[],
    pictures: FlowImage[],
  ): OpenList {
    // An item ends every list that lies deeper than itself: with depths 0, 1 and 2 open, an item
    // at depth 1 leaves 0 and 1. The filter makes a new array, so the changes below don't touch
    // the one in `open`.
    const levels = open?.levels.filter((level) => level.depth <= depth) ?? [];
    const inner = levels.at(-1);
    const newList = (): FlowList => ({
      kind: 'list',
      ordered: label.ordered,
      items: [],
      ...(label.ordered && label.number !== 1 && { start: label.number }),
    });
    let target: FlowList;
    // Inside another list the depth alone decides. Only the outermost list also has to have the
    // same numbering id, so that two separate lists that follow each other stay apart.
    if (inner && inner.depth === depth && (levels.length > 1 || open?.numbering === id)) target = inner.list;
    else if (inner && inner.depth < depth) {
      // Never -1, since every list gets its first item in the same call that creates it.
      const last = inner.list.items.length - 1;
      // An item has room for one list: one that began further in goes on with those that follow further out.
      target = inner.list.nested?.[last] ?? newList();
      inner.list.nested = atItem(inner.list.nested, last, target);
      // After items at depths 0, 2 and 1, the third joins the second in one nested list, which
      // from then on counts as depth 1.
      levels.push({ list: target, depth });
    } else {
      // Nothing open fits, so a new outermost list begins, whatever its depth. An item at depth 2
      // may well be the first.
      target = newList();
      blocks.push(target);
      levels.splice(0, levels.length, { list: target, depth });
    }
    const position = target.items.push(runs) - 1;
    // True where a plain count would show the same label: in a list that starts at 3, the item at
    // position 1 is "4.". Labels such as "4)" or "2.1." don't match and are kept in `labels`.
    const isCounted = label.ordered && target.ordered && label.text === `${(target.start ?? 1) + position}.`;
    const isTelling = label.done === undefined && label.text !== '•';
    // A plain "•" is kept only inside an ordered list, where the item would otherwise appear with
    // a number.
    if (!isCounted && (label.ordered || target.ordered || isTelling)) {
      target.labels ??= [];
      target.labels[position] = label.text;
    }
    if (label.done !== undefined) target.done = atItem(target.done, position, label.done);
    // `nested` runs parallel to `items`, so a new item needs its own empty place there.
    if (target.nested) target.nested[position] = undefined;
    if (pictures.length > 0) target.pictures = atItem(target.pictures, position, pictures);
    return { numbering: levels.length > 1 ? open!.numbering : id, levels };
  }

  /** The paragraphs, lists, tables and pictures of an element, in order. */
  blocks(parent: Element | undefined): FlowBlock[] {
    const blocks: FlowBlock[] = [];
    let open: OpenList | undefined;
    // Breaks that follow each other directly become one, for example when a section ends and the
    // next paragraph asks for a new page. No list goes on across a break.
    const breakPage = () => {
      open = undefined;
      if (blocks.at(-1)?.kind !== 'pagebreak') blocks.push({ kind: 'pagebreak' });
    };

    const addBoxes = (some: readonly Element[]) => {
      const all = boxesInRows(some);
      // The contents of a box are read by a `blocks` call of their own, so lists inside never join
      // the list outside, though both draw their numbers from the same `styles`.
      blocks.push(...all.flatMap((box) => (Array.isArray(box) ? this.boxTable(box) : this.blocks(box))));
    };

    const addParagraph = (paragraph: Element) => {
      const parts = paragraphParts(paragraph);
      if (parts.length === 0) return;
      const properties = child(paragraph, 'w:pPr');
      const style = this.context.styles.paragraph(attribute(child(properties, 'w:pStyle'), 'w:val') ?? '');
      const texts = textsOfPages(parts.flatMap((part) => this.ownRuns(part)));
      // At the very beginning there is no page to end, and a break would leave an empty one in
      // front.
      if (blocks.length > 0 && isOn(child(properties, 'w:pageBreakBefore'))) breakPage();
      // Empty items aren't drawn, but those below them keep their numbers.
      const isCounted =
        texts.some(({ length }) => length > 0) || (isEmpty(paragraph) && !child(properties, 'w:sectPr'));
      // Paragraphs whose text is all hidden or deleted get no numbering and must not reach
      // `nextLabel`, or they would use up a number. Truly empty ones do reach it, unless they only
      // end a section.
      const numbering = isCounted ? this.numberingOf(paragraph) : undefined;
      let label = numbering && this.context.styles.nextLabel(numbering.id, numbering.depth);
      const drawings = this.drawings(parts);
      // Texts and drawings were split at the same page ends, so one index serves both. Either may
      // have more entries than the other.
      for (let page = 0; page < Math.max(texts.length, drawings.length); page++) {
        if (page > 0) breakPage();
        const runs = texts[page] ?? [];
        const drawn = drawings[page] ?? noDrawings();
        const { images, boxes } = drawn;
        // Numbered headings are no items; their label goes to `textBlock`. The label is gone once
        // a page with text used it, so the rest of an item on the next page becomes a plain
        // paragraph.
        const isItem = runs.length > 0 && !!numbering && !!label && style.level === undefined;
        const above = runs.length > 0 && !isItem ? boxesAbove(boxes, paragraph) : [];
        // Rows of boxes stay together.
        const isSplit = above.length === boxes.length || !boxesInRows(boxes).some(Array.isArray);
        // If only some boxes stand above and the boxes form a table, nothing is written here and
        // all of them follow after the text.
        if (isSplit) addBoxes(above);
        if (isItem) {
          open = this.addItem(blocks, open, numbering, label!, runs, images);
        } else {
          // An empty paragraph leaves the list open, so items on both sides of it stay in one list
          // and keep counting.
          if (runs.length > 0 || images.length > 0) open = undefined;
          if (runs.length > 0) blocks.push(this.textBlock(runs, style, properties, label));
          blocks.push(...images);
        }
        // What goes on on the next page isn't numbered again.
        if (runs.length > 0) label = undefined;
        addBoxes(isSplit ? boxes.filter((box) => !above.includes(box)) : boxes);
        this.addDrawnTexts(blocks, drawn);
      }
      const section = child(properties, 'w:sectPr');
      // The section's notes belong to its end and so must be added before the page break.
      const notes = (section && this.context.sectionNotes?.(section)) ?? [];
      if (notes.length > 0) open = undefined;
      blocks.push(...notes);
      if (section && !goesOnBelow(section)) breakPage();
    };

    // Wrappers are walked with the same `open`, so a list continues into and out of a content
    // control. Of an `mc:AlternateContent` only the first version is read, as the others repeat
    // the same content. Elements not named here are passed over.
    const walk = (element: Element) => {
      for (const inner of element.children) {
        if (isNamed(inner, 'w:p')) addParagraph(inner);
        else if (isNamed(inner, 'w:tbl')) {
          open = undefined;
          blocks.push(...this.table(inner));
        } else if (isNamed(inner, 'w:sdt')) walk(child(inner, 'w:sdtContent') ?? inner);
        else if (isNamed(inner, 'w:altChunk') || isNamed(inner, 'w:subDoc')) {
          this.opened.gaps.note('Kapitel', 'als eigene Datei eingefügt');
        } else if (isNamed(inner, 'mc:AlternateContent')) walk(inner.firstElementChild ?? inner);
        else if (isIn(inner, 'w') && BLOCK_WRAPPERS.has(inner.localName)) walk(inner);
      }
    };
    if (parent) walk(parent);
    return blocks;
  }

  private addDrawnTexts(blocks: FlowBlock[], { letters, diagrams, charts }: Drawings): void {
    for (const text of letters) if (text.trim()) blocks.push({ kind: 'paragraph', runs: [{ text, bold: true }] });
    for (const diagram of diagrams) {
      const items = diagramTexts(this.opened, this.context.relationships, diagram);
      if (items.length > 0) blocks.push({ kind: 'list', ordered: false, items });
    }
    for (const frame of charts) {
      const chart = chartTable(this.opened, this.context.relationships, frame);
      if (chart?.title) blocks.push({ kind: 'paragraph', runs: [{ text: chart.title, bold: true }] });
      if (chart) blocks.push({ kind: 'table', rows: chart.rows, sheet: true });
    }
  }

  private boxTable(boxes: readonly (Element | undefined)[][]): FlowBlock[] {
    const pictures: FlowImage[] = [];
    // `cellLines` also fills `pictures`, so the rows have to be built before the pictures are
    // added behind the table.
    const rows = boxes.map((row) => row.map((box) => (box ? joinLines(this.cellLines(box, pictures)) : [])));
    // Boxes that hold only a bullet, each with one box beside it, are a list drawn by hand: "•"
    // and "Lieferung" become the item "Lieferung".
    const isList = rows.every(([mark, ...rest]) => rest.length === 1 && /^[•▪◦–-]$/.test(joinRunText(mark).trim()));
    return [
      isList
        ? { kind: 'list', ordered: false, items: rows.map(([, item]) => item) }
        : { kind: 'table', rows: rows.map((row) => row.map((runs) => ({ runs }))) },
      ...pictures,
    ];
  }

  private textBlock(
    runs: FlowRun[],
    { level, align: styleAlign, contents }: ParagraphStyle,
    properties: Element | undefined,
    label: ListLabel | undefined,
  ): FlowBlock {
    if (level !== undefined) {
      // A heading block has no field for its number, so "2.1" becomes part of its text. Bullets
      // are dropped.
      const number = label?.ordered ? [{ text: `${label.text} ` }] : [];
      return { kind: 'heading', level: Math.min(6, level), runs: normalizeRuns([...number, ...runs]) };
    }
    const align = readAlign(properties) ?? styleAlign;
    return { kind: 'paragraph', runs, ...(align && align !== 'left' && { align }), ...(contents && { contents }) };
  }

  /** A cell holds lines of text only; what stands in a table inside it becomes lines as well. */
  private cellLines(cell: Element, pictures: FlowImage[]): FlowRun[][] {
    const lines: FlowRun[][] = [];
    // A deleted cell keeps its place in the row but has no text.
    if (child(child(cell, 'w:tcPr'), 'w:cellDel')) return lines;
    const walk = (element: Element) => {
      for (const inner of element.children) {
        if (isNamed(inner, 'w:p')) {
          const parts = paragraphParts(inner);
          if (parts.length === 0) continue;
          const runs = this.runs(parts);
          // Counts the paragraph, so it is skipped for hidden or deleted text, which leaves just
          // an empty line.
          const label = runs.length > 0 || isEmpty(inner) ? this.labelOf(inner) : undefined;
          // Columns such as "Pos." often hold nothing but the numbers that Word counts.
          if (runs.length === 0) lines.push(label?.ordered ? [{ text: label.text }] : []);
          else lines.push(label ? [{ text: `${label.text} ` }, ...runs] : runs);
          const { images, boxes, letters, diagrams, charts } = joinDrawings(this.drawings(parts));
          pictures.push(...images);
          // Boxes add their lines right below those of the paragraph that holds them.
          for (const box of boxes) walk(box);
          for (const text of letters) if (text.trim()) lines.push([{ text, bold: true }]);
          for (const diagram of diagrams) {
            lines.push(...diagramTexts(this.opened, this.context.relationships, diagram));
          }
          for (const frame of charts) {
            const chart = chartTable(this.opened, this.context.relationships, frame);
            if (chart?.title) lines.push([{ text: chart.title, bold: true }]);
            for (const row of chart?.rows ?? [])
              lines.push(
                joinWith(
                  ' ',
                  row.map(({ runs }) => runs),
                ),
              );
          }
        } else if (isNamed(inner, 'w:tbl')) {
          // Each row of an inner table becomes one line: cells with "Netto" and "100" give "Netto
          // 100". Its pictures go to the outer cell.
          for (const row of this.rowsOf(inner)) {
            lines.push(
              joinWith(
                ' ',
                this.cellsOf(row).map((one) => joinWith(' ', this.cellLines(one, pictures))),
              ),
            );
          }
        } else if (isNamed(inner, 'mc:AlternateContent')) walk(inner.firstElementChild ?? inner);
        else if (isNamed(inner, 'w:sdt') || (isIn(inner, 'w') && BLOCK_WRAPPERS.has(inner.localName))) walk(inner);
      }
    };
    walk(cell);
    return lines;
  }

  private rowsOf(table: Element): Element[] {
    // Rows whose deletion was tracked are left out here, so neither their text nor their merged
    // cells count.
    return this.unwrapped(table, 'w:tr').filter((row) => !child(child(row, 'w:trPr'), 'w:del'));
  }

  private cellsOf(row: Element): Element[] {
    return this.unwrapped(row, 'w:tc');
  }

  /** Rows and cells may stand in content controls. */
  private unwrapped(parent: Element, name: 'w:tr' | 'w:tc'): Element[] {
    // Wrappers may be nested, hence the recursion. Anything else, such as the table's properties,
    // gives nothing.
    return Array.from(parent.children).flatMap((inner) => {
      if (isNamed(inner, name)) return [inner];
      if (isNamed(inner, 'w:sdt')) return this.unwrapped(child(inner, 'w:sdtContent') ?? inner, name);
      return isIn(inner, 'w') && BLOCK_WRAPPERS.has(inner.localName) ? this.unwrapped(inner, name) : [];
    });
  }

  private table(table: Element): FlowBlock[] {
    const styledHeader = this.hasStyledHeader(table);
    /** Where the row above has cells that may go on downwards. */
    let mergedAbove = new Set<number>();
    // Rows must be read from top to bottom, since each needs `mergedAbove` from the one before and
    // list numbers in cells go on counting.
    const rows = this.rowsOf(table).map((row, index): FlowCell[] => {
      const properties = child(row, 'w:trPr');
      const header = !!child(properties, 'w:tblHeader') || (styledHeader && index === 0);
      const skipped = Number(attribute(child(properties, 'w:gridBefore'), 'w:val') ?? 0);
      const merged = new Set<number>();
      // Counts columns of the grid, not cells: after one skipped column and a cell that spans two,
      // the next cell is in column 3. Only so do merged cells of different rows meet.
      let column = skipped;
      const cells = this.cellsOf(row).map((cell): FlowCell => {
        const cellProperties = child(cell, 'w:tcPr');
        const span = Number(attribute(child(cellProperties, 'w:gridSpan'), 'w:val') ?? 1);
        const merge = child(cellProperties, 'w:vMerge');
        // A `w:vMerge` without "restart" continues the cell above.
        const joined = !!merge && attribute(merge, 'w:val') !== 'restart';
        const paragraph = below(cell, 'w:p');
        const pictures: FlowImage[] = [];
        // Only the first of the merged cells shows its text.
        const isCovered = joined && mergedAbove.has(column);
        // Has to come before `column` moves on. Beginning and continuing cells are both noted, so
        // a merge can run through many rows. Where the row above has no merge in this column, a
        // continuing cell shows its own text.
        if (merge) merged.add(column);
        column += span;
        // `runs` must stay first, because `cellLines` fills the `pictures` that the next property
        // checks. Covered cells aren't read at all, so they use up no list numbers.
        return {
          runs: isCovered ? [] : joinLines(this.cellLines(cell, pictures)),
          ...(pictures.length > 0 && { pictures }),
          ...(header && { header }),
          ...(joined && { joined }),
          ...(readAlign(child(paragraph, 'w:pPr')) === 'right' && { align: 'right' as const }),
          ...(span > 1 && span <= 63 && { span }),
        };
      });
      mergedAbove = merged;
      // Columns left free at the start become one empty cell, so that the others stay in place: a
      // `w:gridBefore` of 2 gives a cell with span 2.
      return skipped > 0 && skipped <= 63 ? [{ runs: [], ...(skipped > 1 && { span: skipped }) }, ...cells] : cells;
    });
    const widths = children(child(table, 'w:tblGrid'), 'w:gridCol').map(
      (column) => Number(attribute(column, 'w:w') ?? 0) / TWENTIETHS,
    );
    const filled = rows.filter((row) => row.length > 0);
    return filled.length > 0 ? [{ kind: 'table', rows: filled, widths }] : [];
  }

  /** The table's style sets its first row apart, and the table makes use of that. */
  private hasStyledHeader(table: Element): boolean {
    const properties = child(table, 'w:tblPr');
    const look = child(properties, 'w:tblLook');
    // Older files keep these switches only as bits of a hexadecimal number: "04A0" shifted by 5 is
    // 37, which is odd, so the first row is set apart. An explicit `w:firstRow` goes first.
    const firstRow =
      attribute(look, 'w:firstRow') ?? String((Number.parseInt(attribute(look, 'w:val') ?? '0', 16) >> 5) & 1);
    if (!/^(1|true|on)$/.test(firstRow)) return false;
    return this.context.styles.hasHeaderRow(attribute(child(properties, 'w:tblStyle'), 'w:val') ?? '');
  }
}
