/** Reads an OpenDocument text as a flow document: its text, structure and pictures, not its layout. */

import { appendList, atItem, blockLines } from '../flow-blocks.ts';
import type { FlowBlock, FlowCell, FlowDocument, FlowList, FlowRun } from '../flow-document.ts';
import {
  capitals,
  joinLines,
  joinRunText,
  joinWith,
  LINE_BREAK,
  normalizeRuns,
  shifted,
  splitLineSeparators,
} from '../flow-runs.ts';
import type { Gaps } from '../gaps.ts';
import { formulaText } from '../package/formula-text.ts';
import { cellsInColumns } from '../package/odf-cells.ts';
import { hasDrawnGround, type OdfColors } from '../package/odf-colors.ts';
import { isHiddenShape, readFrame } from '../package/odf-frames.ts';
import { embeddedChart, embeddedFormula } from '../package/odf-objects.ts';
import { labelText, type OdfStyle, type OdfStyles, readOdfStyles } from '../package/odf-styles.ts';
import {
  allBelow,
  attribute,
  below,
  child,
  isElement,
  isIn,
  isNamed,
  type OfficePackage,
  openPackage,
  textOf,
  type XmlName,
} from '../package/office-package.ts';
import { boxState, withTypedSigns } from '../package/symbol-fonts.ts';
import { type NumberFormats, readNumberFormats, withMinus } from '../package/unmarked-minus.ts';
import { webLink } from '../web-link.ts';
import { type TabbedRun, withFillLines } from './fill-lines.ts';
import { isFrameAbove } from './frames-above.ts';
import { markInText } from './note-numbers.ts';
import { countItem, innerPlace, ListCounts, listItems, placeAround } from './odt-numbers.ts';
import { isOnePage, marginBlocks, noteLaterMargins } from './page-margins.ts';
import { noteOdtColors } from './painted-tables.ts';
import { noteOdtChanges } from './tracked-changes.ts';

const NO_ODT = 'Die Datei ist kein OpenDocument-Text (.odt).';

/**
 * What a run takes from the styles around it. `capitals`, `white` and `grounded` serve only while
 * reading: textRuns() acts on them and leaves them out of the runs it returns.
 */
type Look = Omit<FlowRun, 'text'> & OdfColors & { capitals?: boolean };

/** Marks in the text without text of their own. */
const MARKS = new Set([
  'bookmark',
  'bookmark-start',
  'bookmark-end',
  'soft-page-break',
  'sequence-decls',
  'tracked-changes',
  // Reading aids above the line.
  'ruby-text',
]);

/** More don't fit into a line. */
const MOST_BLANKS = 200;

/**
 * Skipped only while withoutPageNumbers is set. In the text itself such a field is read like other
 * inline elements, by the text it holds.
 */
const PAGE_FIELDS = new Set(['page-number', 'page-count', 'page-continuation']);

/**
 * Elements that only group blocks. block() reads through these and the INDEXES below; other
 * elements of the text namespace that it doesn't know give nothing, so what stands in
 * `tracked-changes` stays out of the text.
 */
const SECTIONS = new Set(['section', 'index-body', 'index-title', 'numbered-paragraph']);
const INDEXES = /^(table-of-content|.*-index|bibliography)$/;

/** What a tick box or choice says in a form that came from Word. "" for other kinds of fields. */
function fieldText(field: Element): string {
  const type = field.getAttribute('field:type') ?? '';
  if (type.endsWith('FORMDROPDOWN')) {
    const values = (name: string) =>
      Array.from(field.children)
        .filter((setting) => setting.getAttribute('field:name') === name)
        .map((setting) => setting.getAttribute('field:value') ?? '');
    // The selected value is a position from 0: with the entries "Herr" and "Frau", "1" gives
    // "Frau". Without a selection the position is NaN, which finds no entry and gives "".
    return values('Dropdown_ListEntry')[Number(values('Dropdown_Selected')[0])] ?? '';
  }
  if (!type.endsWith('FORMCHECKBOX')) return '';
  const isTicked = Array.from(field.children).some(
    (setting) =>
      setting.getAttribute('field:name') === 'Checkbox_Checked' && setting.getAttribute('field:value') === 'true',
  );
  return isTicked ? '☒' : '☐';
}

const styleName = (element: Element) =>
  attribute(element, isNamed(element, 'table:table') ? 'table:style-name' : 'text:style-name');

/** The paragraph, heading or table with which a text begins. */
function firstBlock(parent: Element): Element | undefined {
  for (const element of parent.children) {
    if (['text:p', 'text:h', 'table:table'].some((name) => isNamed(element, name as XmlName))) return element;
    // Goes down into sections and lists in document order, but not into drawings: a frame before
    // the first paragraph doesn't decide on which kind of page the text begins.
    const inner = isIn(element, 'text') && !MARKS.has(element.localName) ? firstBlock(element) : undefined;
    if (inner) return inner;
  }
  return undefined;
}

/** Fields may take their whole paragraph away, such as a fee that only some of a series of letters are to name. */
function isHiddenByField(paragraph: Element): boolean {
  // The length is tested because every() is true for an empty list: without it, a paragraph
  // without such fields would count as hidden. One field that isn't hidden keeps the paragraph.
  const fields = allBelow(paragraph, 'text:hidden-paragraph');
  return fields.length > 0 && fields.every((field) => attribute(field, 'text:is-hidden') === 'true');
}

/** A list where only lines have room. Its pictures go to `aside`. */
function labelledLines(list: FlowList, aside: FlowBlock[]): FlowRun[][] {
  // Turns each item into a line with its label in front, and puts the lines of its inner list
  // right behind it, by calling itself.
  return list.items.flatMap((runs, at) => {
    aside.push(...(list.pictures?.[at] ?? []));
    const done = list.done?.[at];
    const bullet = done === undefined ? (list.labels?.[at] ?? '•') : done ? '☒' : '☐';
    // A label of "" stays empty, as only a missing one is replaced by counting: with `start` 3 and
    // no label, the item at 1 gets "4.".
    const label = list.ordered ? (list.labels?.[at] ?? `${(list.start ?? 1) + at}.`) : bullet;
    const text = label && runs.length > 0 ? `${label} ` : label;
    const nested = list.nested?.[at];
    return [text ? [{ text }, ...runs] : runs, ...(nested ? labelledLines(nested, aside) : [])];
  });
}

/**
 * Holds the state of one document while it is read. blocks() sends each element through block() to
 * the methods for paragraphs, lists, tables and drawings, which call each other for what is
 * nested. Numbers of lists, headings and notes are counted on the way, so elements have to be read
 * once and in document order. `notes` fills up as their marks are met, and is complete only after
 * the text has been read.
 */
class OdtReader {
  private readonly opened: OfficePackage;
  private readonly styles: OdfStyles;
  /** Foot- and endnotes in the order of their marks. */
  readonly notes: { mark: string; body: Element }[] = [];
  private readonly counts = new ListCounts();
  /** Of headings in lists that say how they are numbered. */
  private readonly headingLabels = new Map<Element, string>();
  /** The numbers of the last heading, by level. */
  private headings: number[] = [];
  /** While what stands at the margins of every page is read. */
  private withoutPageNumbers = false;
  /** Undefined until white text asks. */
  private drawnGround?: boolean;
  /** While a cell is read. Columns such as "Pos." often hold nothing but the numbers of a list. */
  private inCell = false;
  /** Undefined until a cell holds a value. */
  private formats?: NumberFormats;

  constructor(opened: OfficePackage) {
    this.opened = opened;
    this.styles = readOdfStyles(opened);
  }

  private styleOf(element: Element): OdfStyle {
    return this.styles.byName.get(attribute(element, 'text:style-name') ?? '') ?? {};
  }

  private lookOf(element: Element): Look {
    const { bold, italic, underline, strike, capitals, white, grounded } = this.styleOf(element);
    // Only what the style states becomes a key. These looks are spread over inherited ones, where
    // a key with undefined would wipe out the outer value. `bold: false` is kept, so a span can
    // end the bold around it.
    return {
      ...(white !== undefined && { white }),
      ...(grounded && { grounded }),
      ...(capitals !== undefined && { capitals }),
      ...(bold !== undefined && { bold }),
      ...(italic !== undefined && { italic }),
      ...(underline !== undefined && { underline }),
      ...(strike !== undefined && { strike }),
    };
  }

  /**
   * Collects the text below an element, with each inner span's look laid over the one handed down.
   * Tabs, capitals and white text are only marked here; textRuns() deals with them once the runs
   * are complete.
   */
  private runs(element: Element, look: Look = {}, aroundHidden = false): (TabbedRun & Look)[] {
    const runs: (TabbedRun & Look)[] = [];
    // The element's own style decides if it says anything about hiding; otherwise what surrounds
    // it does. In a hidden element only spans are looked into, since their style may say that they
    // show.
    const hidden = this.styleOf(element).hidden ?? aroundHidden;
    for (const node of element.childNodes) {
      // A piece of a hidden text may show again.
      if (hidden) {
        if (isElement(node) && isNamed(node, 'text:span'))
          runs.push(...this.runs(node, { ...look, ...this.lookOf(node) }, true));
        continue;
      }
      if (node.nodeType === 3) runs.push({ text: node.nodeValue ?? '', ...look });
      if (!isElement(node)) continue;
      // A formula belongs into the line, so its frame is read here. What other frames hold is left
      // to aside(), as the test for the text namespace below passes over them.
      const formula = isNamed(node, 'draw:frame') ? embeddedFormula(node, this.opened) : undefined;
      if (formula) runs.push({ text: formulaText(formula), ...look });
      if (node.localName === 'fieldmark') runs.push({ text: fieldText(node), ...look });
      if (node.localName === 'content-control') runs.push(...this.runs(node, look));
      if (!isIn(node, 'text')) continue;
      const { localName } = node;
      if (localName === 's') {
        // One element stands for a run of blanks. A count that is missing, 0 or no number gives
        // one blank, and 5000 gives 200.
        const count = Math.max(1, Math.min(MOST_BLANKS, Number(attribute(node, 'text:c') ?? 1) || 1));
        runs.push({ text: ' '.repeat(count), ...look });
      } else if (localName === 'tab') runs.push({ text: ' ', ...look, isTab: true });
      else if (localName === 'line-break') runs.push({ text: LINE_BREAK, ...look });
      else if (localName === 'span') {
        const inner = this.runs(node, { ...look, ...this.lookOf(node) });
        const { offset = 0, font = '' } = this.styleOf(node);
        // Offset and font aren't part of the look, so they are applied to the text of the span
        // after its inner runs are read.
        runs.push(...inner.map((run) => ({ ...run, text: shifted(withTypedSigns(run.text, font), offset) })));
      } else if (localName === 'a') {
        // If webLink() gives no link, the words stay as text without one.
        const link = webLink(attribute(node, 'xlink:href'));
        runs.push(...this.runs(node, link ? { ...look, link } : look));
      } else if (localName === 'note') {
        const body = child(node, 'text:note-body');
        // A file that was written without being laid out says "0" for every note.
        const written = textOf(child(node, 'text:note-citation'));
        // A mark written in the file, such as "*", is kept. Otherwise the note's position counts:
        // with two notes already gathered, a citation of "0" becomes "3". This has to come before
        // the push below, which changes the length.
        const mark = written && written !== '0' ? written : String(this.notes.length + 1);
        if (body) this.notes.push({ mark, body });
        runs.push({ text: markInText(mark), ...look });
      } else if (this.withoutPageNumbers && PAGE_FIELDS.has(localName)) continue;
      else if (!MARKS.has(localName)) runs.push(...this.runs(node, look));
    }
    return runs;
  }

  /** Whether nothing but paper lies behind a paragraph of the text. */
  private isOnPaper(paragraph: Element): boolean {
    this.drawnGround ??= hasDrawnGround(this.opened);
    if (this.drawnGround) return false;
    // Goes up from the paragraph to the text's root, and stops at a drawing or at a table, cell or
    // section whose style has a ground. Headers and footers don't stand in `office:text`, so the
    // loop ends without finding it and their white text isn't taken for unseen.
    for (let at = paragraph.parentElement; at; at = at.parentElement) {
      if (isNamed(at, 'office:text')) return true;
      const style = attribute(at, isIn(at, 'table') ? 'table:style-name' : 'text:style-name');
      if (isIn(at, 'draw') || this.styles.byName.get(style ?? '')?.grounded) return false;
    }
    return false;
  }

  private isUnseen({ text, white, grounded }: Look & FlowRun, paragraph: Element): boolean {
    // The cheap tests come first, so that the document is searched for drawn grounds only when
    // white letters or digits without a ground of their own turn up. A white dash or blank doesn't
    // count.
    if (!white || grounded || !/[\p{L}\d]/u.test(text) || !this.isOnPaper(paragraph)) return false;
    this.opened.gaps.hasWhiteText = true;
    return true;
  }

  /** Without the fields that say "no". */
  private textRuns(element: Element): FlowRun[] {
    if (isHiddenByField(element)) return [];
    const look = this.lookOf(element);
    const { capitals: isCapital, white, grounded } = look;
    // For a heading, bold, italic and the like from its own style are left out, as the block
    // already says that it is a heading. Spans inside it still bring theirs.
    const read = this.runs(element, isNamed(element, 'text:h') ? { capitals: isCapital, white, grounded } : look);
    const runs = read.map((run) => ({
      ...run,
      ...(run.capitals && { text: capitals(run.text) }),
      ...(this.isUnseen(run, element) && { unseen: true }),
    }));
    // The keys are picked one by one to drop what only served the reading, such as `isTab` and
    // `white`, and marks that are false. Tabs have to be turned into lines or gaps before that,
    // since withFillLines() needs `isTab`.
    return normalizeRuns(
      withFillLines(runs, element, this.styleOf(element).tabStops).map(
        ({ text, bold, italic, underline, strike, unseen, link, fillTo, tabStops }) => ({
          text,
          ...(unseen && { unseen }),
          ...(bold && { bold }),
          ...(italic && { italic }),
          ...(underline && { underline }),
          ...(strike && { strike }),
          ...(link !== undefined && { link }),
          ...(fillTo !== undefined && { fillTo }),
          ...(tabStops && { tabStops }),
        }),
      ),
    );
  }

  /** What is anchored in a paragraph: pictures, text boxes and shapes with text. */
  private aside(element: Element, isWanted = (_drawing: Element) => true): FlowBlock[] {
    // Searches spans and links too, as a drawing may be anchored inside them. Notes are passed
    // over because their bodies are read later, from `notes`; otherwise their pictures would come
    // twice.
    return Array.from(element.children).flatMap((inner) => {
      if (isNamed(inner, 'text:note')) return [];
      if (!isIn(inner, 'draw')) return this.aside(inner, isWanted);
      return isWanted(inner) ? this.drawing(inner) : [];
    });
  }

  private drawing(element: Element): FlowBlock[] {
    if (isHiddenShape(element)) return [];
    const chart = embeddedChart(element, this.opened);
    // A chart becomes its title in bold and a table of its values. The last call reads the
    // children as blocks, which reaches the text box in a frame and the shapes in a group.
    return [
      ...readFrame(element, this.opened),
      ...(chart?.title ? [{ kind: 'paragraph' as const, runs: [{ text: chart.title, bold: true }] }] : []),
      ...(chart ? this.table(chart.table) : []),
      ...this.blocks(element),
    ];
  }

  /** Everything an item or cell says, as lines; pictures go to `aside`. */
  private lines(parent: Element, aside: FlowBlock[]): FlowRun[][] {
    // Flattens whatever it meets: a paragraph gives one line, even if empty, an inner list its
    // labelled lines, and a row of an inner table one line with its cells side by side. Sections
    // and tables are read through.
    return Array.from(parent.children).flatMap((element): FlowRun[][] => {
      if (isNamed(element, 'text:p') || isNamed(element, 'text:h')) {
        aside.push(...this.aside(element));
        return [this.textRuns(element)];
      }
      if (isNamed(element, 'text:list')) {
        const list = this.list(element, aside);
        return list ? labelledLines(list, aside) : [];
      }
      if (isNamed(element, 'table:table-row')) {
        const cells = Array.from(element.children, (cell) => joinWith(' ', this.lines(cell, aside)));
        return [joinWith(' ', cells)];
      }
      return isIn(element, 'text') || isIn(element, 'table') ? this.lines(element, aside) : [];
    });
  }

  /** Inner lists go by the style of the outermost one, unless they have their own. */
  private list(
    element: Element,
    aside: FlowBlock[],
    outer = this.counts.outermost(element),
    items = listItems(element),
  ): FlowList | undefined {
    const place = innerPlace(element, outer);
    const levels = this.styles.numbered.get(place.style) ?? [];
    // The style decides for each depth whether items are numbered, so a numbered list may hold one
    // with bullets and the other way round.
    const ordered = !!levels[place.depth];
    const list: FlowList = { kind: 'list', ordered, items: [] };
    for (const item of items) {
      const texts: FlowRun[][] = [];
      const anchored: FlowBlock[] = [];
      const inner: FlowList[] = [];
      // Changes the numbers that lists going on after each other share. It has to run once for
      // each item and before an empty one is skipped, or the items below would get numbers too
      // low.
      const number = countItem(item, place, levels);
      // Before the lists in it are counted.
      const ownLabel = labelText(levels, place.numbers.slice(0, place.depth + 1));
      for (const part of item.children) {
        if (isNamed(part, 'text:list')) {
          const nested = this.list(part, aside, placeAround(part, place));
          if (nested) inner.push(nested);
        } else if (isNamed(part, 'text:p') || isNamed(part, 'text:h')) {
          texts.push(this.textRuns(part));
          anchored.push(...this.aside(part));
        } else texts.push(...this.lines(part, anchored));
      }
      // Pictures stay with their item, which has room for them. Text boxes and other blocks go to
      // `aside` and end up behind the list.
      const pictures = anchored.filter((block) => block.kind === 'image');
      aside.push(...anchored.filter((block) => block.kind !== 'image'));
      const runs = normalizeRuns(joinWith(LINE_BREAK, texts));
      const isEmpty = runs.length === 0 && inner.length === 0 && pictures.length === 0;
      // It isn't drawn, but those below keep their numbers.
      if (isEmpty && !(ordered && this.inCell)) continue;
      // The position among the items that are kept, which may be lower than that in the file.
      // Labels, pictures, ticks and inner lists are stored by it.
      const at = list.items.push(runs) - 1;
      if (at === 0 && ordered && number !== 1) list.start = number;
      if (pictures.length > 0) list.pictures = atItem(list.pictures, at, pictures);
      const label = isNamed(item, 'text:list-header') || (texts.length === 0 && inner.length > 0) ? '' : ownLabel;
      // A label is stored only where plain counting would give another one. In a list that starts
      // at 3, the item at 1 needs none for "4.", but does for "b)" or "2.1". A list header gets ""
      // so that no number appears before it.
      if (isNamed(item, 'text:list-header') || (ordered && label !== `${(list.start ?? 1) + at}.`)) {
        list.labels ??= [];
        list.labels[at] = label;
      }
      const bullet = this.styles.bullets.get(place.style)?.[place.depth] ?? '•';
      const done = boxState(bullet);
      if (!ordered && done === undefined && bullet !== '•' && runs.length > 0)
        list.labels = atItem(list.labels, at, bullet);
      if (done !== undefined && runs.length > 0) list.done = atItem(list.done, at, done);
      // An item has room for one inner list, so several are put together into one.
      if (inner.length > 0) list.nested = atItem(list.nested, at, inner.reduce(appendList));
    }
    return list.items.length > 0 ? list : undefined;
  }

  /** Contracts often number their headings and the paragraphs below them by one list. */
  private listBlocks(element: Element, outer = this.counts.outermost(element)): FlowBlock[] {
    // An item with a heading can't stay in a list, as a heading is a block of its own. The list is
    // therefore cut there: items between headings are gathered in `plain` and become lists, while
    // items with headings give their parts as blocks.
    const place = innerPlace(element, outer);
    const levels = this.styles.numbered.get(place.style);
    const blocks: FlowBlock[] = [];
    let plain: Element[] = [];
    const addPlain = () => {
      const aside: FlowBlock[] = [];
      // `outer` is handed on because asking ListCounts again would register the list a second
      // time, and could begin its numbers anew after a heading.
      const list = plain.length > 0 && this.list(element, aside, outer, plain);
      blocks.push(...(list ? [list] : []), ...aside);
      plain = [];
    };
    for (const item of listItems(element)) {
      if (!below(item, 'text:h')) {
        plain.push(item);
        continue;
      }
      // Waiting items are only counted when they become a list, so this has to come before the
      // heading is counted. After two plain items the heading gets 3; the other way round it would
      // get 1.
      addPlain();
      countItem(item, place, levels);
      const heading = child(item, 'text:h');
      if (heading && levels) {
        const isLabelled = isNamed(item, 'text:list-item');
        // Stored before the parts are read, as block() asks for the label as soon as it comes to
        // the heading. The "" of a list header is stored too, and keeps the outline from giving it
        // a number.
        this.headingLabels.set(heading, isLabelled ? labelText(levels, place.numbers.slice(0, place.depth + 1)) : '');
      }
      for (const part of item.children) {
        blocks.push(
          ...(isNamed(part, 'text:list') ? this.listBlocks(part, placeAround(part, place)) : this.block(part)),
        );
      }
    }
    addPlain();
    return blocks;
  }

  private row(row: Element, inHeader: boolean, aside: FlowBlock[]): FlowCell[] {
    const cells: FlowCell[] = [];
    for (const { cell, span, count } of cellsInColumns(row)) {
      // Stands for a place without a cell of its own, which keeps the later cells in their
      // columns.
      let read: FlowCell = { runs: [], joined: true };
      if (cell) {
        const paragraph = child(cell, 'text:p');
        // The first paragraph speaks for the whole cell: its style decides on the alignment, and
        // can make the cell a header outside the header rows.
        const style = paragraph && this.styleOf(paragraph);
        const header = inHeader || !!style?.tableHeading;
        const anchored: FlowBlock[] = [];
        // Makes list() keep empty numbered items, whose number is all that such a cell shows.
        this.inCell = true;
        const runs = this.withMinus(cell, joinLines(this.lines(cell, anchored)));
        this.inCell = false;
        const pictures = anchored.filter((block) => block.kind === 'image');
        aside.push(...anchored.filter((block) => block.kind !== 'image'));
        read = {
          runs,
          ...(pictures.length > 0 && { pictures }),
          ...(header && { header }),
          ...(style?.align === 'right' && { align: 'right' }),
          ...(span > 1 && { span }),
        };
      }
      // A repeated cell is the same object each time, so a change to one of them would show in the
      // others.
      for (let at = 0; at < count; at++) cells.push(read);
    }
    return cells;
  }

  private withMinus(cell: Element, runs: FlowRun[]): FlowRun[] {
    if (attribute(cell, 'office:value') === undefined) return runs;
    this.formats ??= readNumberFormats(this.opened);
    const format = this.styles.byName.get(attribute(cell, 'table:style-name') ?? '')?.numberFormat;
    const text = joinRunText(runs);
    // Calls the imported function, not this method. It only tells whether a minus is lacking; the
    // sign is then put into the runs, so that their looks are kept.
    const isUnmarked = withMinus(text, cell, format, this.formats) !== text;
    const first = runs.findIndex((run) => /\d/.test(run.text));
    // The sign goes before the first digit, not before the text: "€ 12,50" becomes "€ -12,50".
    // Without a digit `first` is -1, and nothing changes.
    return runs.map((run, at) => (isUnmarked && at === first ? { ...run, text: run.text.replace(/\d/, '-$&') } : run));
  }

  private table(table: Element): FlowBlock[] {
    const aside: FlowBlock[] = [];
    const rows: FlowCell[][] = [];
    // Rows may stand in groups, also within each other. What lies in the header rows passes
    // `header` on to its cells.
    const addRows = (parent: Element, header: boolean) => {
      for (const element of parent.children) {
        if (isNamed(element, 'table:table-header-rows')) addRows(element, true);
        else if (isNamed(element, 'table:table-rows') || isNamed(element, 'table:table-row-group'))
          addRows(element, header);
        else if (isNamed(element, 'table:table-row')) {
          rows.push(this.row(element, header, aside));
        }
      }
    };
    addRows(table, false);
    const filled = rows.filter((row) => row.length > 0);
    return filled.length > 0 ? [{ kind: 'table', rows: filled }, ...aside] : aside;
  }

  /** The kinds of page that blocks of the text begin. */
  private mastersUsed(body: Element | undefined): Set<string | undefined> {
    const blocks = (['text:p', 'text:h', 'table:table'] as const).flatMap((name) => allBelow(body, name));
    return new Set(blocks.map((block) => this.styles.byName.get(styleName(block) ?? '')?.masterPage));
  }

  /** What the page on which `body` begins prints above or below the text. */
  margin(body: Element | undefined, kind: 'style:header' | 'style:footer'): FlowBlock[] {
    const masters = allBelow(this.opened.part('styles.xml'), 'style:master-page');
    const first = body && firstBlock(body);
    // A first block whose style names no page begins on "Standard". Should the file have no page
    // of that name, its first one is taken.
    const name = (first && this.styles.byName.get(styleName(first) ?? '')?.masterPage) || 'Standard';
    const master = masters.find((one) => attribute(one, 'style:name') === name) ?? masters[0];
    // The version for the first page goes before the usual one, unless the file says not to
    // display it.
    const part = ([`${kind}-first`, kind] as const)
      .map((one) => child(master, one))
      .find((one) => one && attribute(one, 'style:display') !== 'false');
    // Has to stay set until the other margins are read too, so that they can be compared without
    // page numbers.
    this.withoutPageNumbers = true;
    const read = (one: Element | undefined) => (one ? marginBlocks(this.blocks(one)) : []);
    const blocks = read(part);
    // The kind of page that follows the first one. If none is named, the same kind goes on.
    const nextName = attribute(master, 'style:next-style-name') ?? name;
    const next = masters.find((one) => attribute(one, 'style:name') === nextName) ?? master;
    const used = this.mastersUsed(body);
    const later = [next, ...masters.filter((one) => used.has(attribute(one, 'style:name')))];
    // What later pages may print: the usual version beside that for the first page, those for left
    // pages, and those of other kinds of page in use. They are only noted as gaps, and not
    // returned.
    const others = [
      child(master, kind),
      ...later.flatMap((one) => [child(one, kind), child(one, `${kind}-left`)]),
    ].filter((one) => one !== part && attribute(one, 'style:display') !== 'false');
    const statistic = this.opened.part('meta.xml')?.querySelector('*|document-statistic');
    // The Set keeps a part from being read twice, as the following page is often of the same kind
    // as the first.
    if (!isOnePage(statistic?.getAttribute('meta:page-count'), body))
      noteLaterMargins(this.opened.gaps, blocks, [...new Set(others)].flatMap(read));
    this.withoutPageNumbers = false;
    return blocks;
  }

  /** Headings are numbered by the document's outline, or by a list around them. */
  private headingLabel(heading: Element, level: number): string {
    // Returns before counting, so that the next heading gets the number this one would have had.
    if (attribute(heading, 'text:is-list-header') === 'true') return '';
    const levels = this.styles.outline;
    const number = (this.headings[level - 1] ?? (levels[level - 1]?.start ?? 1) - 1) + 1;
    // Cuts off deeper levels, so that they begin anew, and takes 1 for outer levels that were left
    // out. After [2, 3], a heading of level 2 gives [2, 4], one of level 1 then [3], and one of
    // level 3 after that [3, 1, 1].
    this.headings = Array.from({ length: level }, (_, at) => (at === level - 1 ? number : (this.headings[at] ?? 1)));
    return this.headingLabels.get(heading) ?? labelText(levels, this.headings);
  }

  blocks(parent: Element): FlowBlock[] {
    return Array.from(parent.children).flatMap((element) => this.block(element));
  }

  private block(element: Element): FlowBlock[] {
    if (isNamed(element, 'table:table')) return this.table(element);
    if (isIn(element, 'draw')) return this.drawing(element);
    if (!isIn(element, 'text')) return [];
    const { localName } = element;
    if (attribute(element, 'text:display') === 'none' || attribute(element, 'text:is-hidden') === 'true') return [];
    if (localName === 'h' || localName === 'p') {
      const runs = this.textRuns(element);
      // Without text a paragraph may still hold pictures. Hidden by a field, it takes them away
      // with it.
      if (runs.length === 0) return isHiddenByField(element) ? [] : this.aside(element);
      const isAbove = (drawing: Element) => !!textOf(drawing) && isFrameAbove(drawing, element, this.opened);
      // The same test sorts the drawings before and behind the paragraph, so each of them comes
      // exactly once.
      const before = this.aside(element, isAbove);
      const after = this.aside(element, (drawing) => !isAbove(drawing));
      const { align, title, outlineLevel } = this.styleOf(element);
      // A paragraph whose style has an outline level counts as a heading as well. A title doesn't:
      // it becomes a heading of level 1 further down, without a label and without raising the
      // numbers of the others.
      if (localName === 'h' || (outlineLevel && !title)) {
        const asked = localName === 'h' ? Number(attribute(element, 'text:outline-level') ?? 1) : outlineLevel;
        // Levels beyond 6 become 6, and a level that can't be read becomes 1. The headings are
        // also counted by this level.
        const level = Math.min(6, Math.max(1, asked || 1));
        const label = this.headingLabel(element, level);
        const numbered = label ? normalizeRuns([{ text: `${label} ` }, ...runs]) : runs;
        return [...before, { kind: 'heading', level, runs: numbered }, ...after];
      }
      if (title) return [...before, { kind: 'heading', level: 1, runs }, ...after];
      return [...before, { kind: 'paragraph', runs, ...(align && align !== 'left' && { align }) }, ...after];
    }
    if (localName === 'list') return this.listBlocks(element);
    if (localName === 'table-of-content') {
      return this.blocks(element).map((block) => (block.kind === 'paragraph' ? { ...block, contents: true } : block));
    }
    return SECTIONS.has(localName) || INDEXES.test(localName) ? this.blocks(element) : [];
  }
}

function languageOf(opened: OfficePackage): string | undefined {
  const text = below(below(opened.part('styles.xml'), 'style:default-style'), 'style:text-properties');
  const part = (name: 'fo:language' | 'fo:country') => {
    const value = attribute(text, name);
    return value && value !== 'none' ? value : undefined;
  };
  // "de" and "AT" give "de-AT", and "de" alone stays "de". A country without a language gives
  // undefined.
  const language = part('fo:language');
  const country = part('fo:country');
  return language && country ? `${language}-${country}` : language;
}

export function readOdt(bytes: Uint8Array, gaps?: Gaps): FlowDocument {
  const opened = openPackage(bytes, 'content.xml', NO_ODT, gaps);
  const body = below(opened.part('content.xml'), 'office:text');
  const reader = new OdtReader(opened);
  // The text is read before the margins, because the reader's counts go on from one call to the
  // next: a numbered heading in the header would otherwise raise those of the text.
  const blocks = body ? reader.blocks(body) : [];
  opened.gaps.note('Formularfeld', 'nicht umgewandelt', allBelow(body, 'draw:control').length);
  opened.gaps.noteAside('Kommentar', allBelow(body, 'office:annotation').length);
  noteOdtChanges(opened.gaps, body);
  noteOdtColors(opened, body);
  blocks.unshift(...reader.margin(body, 'style:header'));
  const footer = reader.margin(body, 'style:footer');
  // The notes follow the text behind a rule, as a list whose labels are their marks. Each note
  // becomes one item, with its paragraphs divided by line breaks.
  if (reader.notes.length > 0) {
    const list: FlowList = { kind: 'list', ordered: true, items: [], labels: [] };
    for (const { mark, body: note } of reader.notes) {
      const runs = reader.blocks(note).flatMap(blockLines);
      list.items.push(normalizeRuns(joinWith(LINE_BREAK, runs)));
      list.labels!.push(mark);
    }
    blocks.push({ kind: 'rule' }, list);
  }
  // Added last, so that the footer stands below the notes too.
  if (footer.length > 0) blocks.push({ kind: 'rule' }, ...footer);
  return {
    title: textOf(below(opened.part('meta.xml'), 'dc:title')),
    lang: languageOf(opened),
    blocks: splitLineSeparators(blocks),
  };
}
