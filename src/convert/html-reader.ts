/** Reads a web page as a flow document. Nothing in it runs and nothing is fetched. */

import { decodeLatin1 } from '../formats/bytes.ts';
import { declaredXmlEncoding, decodeTextFile } from '../formats/text-decoding.ts';
import { isEmbeddedPicture, readEmbeddedPicture } from './embedded-picture.ts';
import { appendList, atItem } from './flow-blocks.ts';
import type { FlowAlign, FlowBlock, FlowCell, FlowDocument, FlowImage, FlowList, FlowRun } from './flow-document.ts';
import { LINE_BREAK, normalizeRuns, shifted, splitLineSeparators } from './flow-runs.ts';
import { Gaps } from './gaps.ts';
import { hiddenByStyles } from './hidden-by-styles.ts';
import { listFormats } from './list-formats.ts';
import { formulaText } from './package/formula-text.ts';
import { isElement } from './package/office-package.ts';
import { withTypedSigns } from './package/symbol-fonts.ts';
import { struckByStyles } from './struck-by-styles.ts';
import { FORMAT_BY_SIGN, numberText } from './texts/number-text.ts';
import { writeTextsFromStyles } from './texts-from-styles.ts';
import { webLink } from './web-link.ts';

/**
 * Turns a list written with single blanks into a set. A double blank would add the empty string to
 * it.
 */
const words = (text: string) => new Set(text.split(' '));

/**
 * `isSkipped` leaves these out with all they hold. `input` is not among them, because tick boxes
 * are still written as signs.
 */
const SKIPPED = words(
  'script style noscript template head nav iframe svg button select textarea datalist video audio canvas',
);
const BLOCKS = words(
  'p div section article main header footer aside blockquote address figure figcaption dl dt dd center body li details summary',
);
/** Their texts never run together. */
const APART = words(
  'p div section article li ul ol table tr td th dt dd h1 h2 h3 h4 h5 h6 blockquote pre address summary',
);
/** An element around one of these is more than a piece of a line. */
const HELD_BLOCKS = 'p, div, section, article, ul, ol, dl, table, h1, h2, h3, h4, h5, h6, blockquote, pre';

/** Above the line, as in 10². */
const OFFSETS: Record<string, number> = { sup: 1, sub: -1 };

/** A few cells that reach over many rows and columns could stand for billions. */
const MOST_JOINED_CELLS = 200_000;

/**
 * A CSS pixel is 1/96 of an inch and a point 1/72, and 72 / 96 = 0.75.
 */
const POINTS_PER_PIXEL = 0.75;

/** In letters. Forms to fill in say less. */
const LONG_FORM = 1000;

/** Nobody misses what they hold. */
const EMPTY_INPUTS = words('hidden submit button image reset password search');

const isTickBox = (element: Element) =>
  element.localName === 'input' && /^(checkbox|radio)$/i.test(element.getAttribute('type') ?? '');

/**
 * Tells whether leaving out a field loses something that was filled in. Empty fields lose nothing,
 * and tick boxes don't count, since `inline` writes them as ☒ or ☐.
 */
function isFilledField(element: Element): boolean {
  if (element.localName === 'textarea' || element.localName === 'select') return /\S/.test(element.textContent ?? '');
  if (element.localName !== 'input' || EMPTY_INPUTS.has(element.getAttribute('type')?.toLowerCase() ?? ''))
    return false;
  return !isTickBox(element) && !!element.getAttribute('value')?.trim();
}

/** Nothing inside has a size of its own. */
const holdsOnlyText = (element: Element) => Array.from(element.children).every(({ localName }) => localName === 'br');

/**
 * Pressed to no height, written too small to be seen, or moved off the page: the line that mails show in the list of messages
 * alone. Room inside a flat element keeps its content visible, as pages do with pictures.
 */
function isSqueezed(element: Element): boolean {
  const style = element.getAttribute('style') ?? '';
  // "height:0;padding-bottom:56%" isn't flat, as the padding makes the room, but the padding is
  // noticed only when it is written behind the height. "line-height:0" doesn't match, because a
  // hyphen stands in front of "height". Being flat isn't enough by itself: without
  // `overflow:hidden` the content still shows.
  const isFlat = /(?:^|[;\s])(?:max-height\s*:\s*0|height\s*:\s*0(?![\s\S]*padding))(?:px)?\s*(?:!|;|$)/i.test(style);
  if (isFlat && /overflow\s*:\s*hidden/i.test(style)) return true;
  // Four digits are asked for, so "left:-9999px" counts as off the page and "left:-100px" doesn't.
  if (/position\s*:\s*absolute/i.test(style) && /(?:left|top)\s*:\s*-\d{4}/i.test(style)) return true;
  // Layouts set a size of 0 around elements that then choose their own, so this counts only where
  // there is nothing inside but line breaks. "0.9em" doesn't match, since a unit or the end must
  // follow the 0.
  return /font-size\s*:\s*(?:0(?:px|pt)?|1px)\s*(?:!|;|$)/i.test(style) && holdsOnlyText(element);
}

/** How much an element says beside its fields and buttons. */
function writtenLetters(element: Element): number {
  // The copy is needed because elements are removed from it, and the page itself may be read a
  // second time.
  const copy = element.cloneNode(true) as Element;
  for (const inner of copy.querySelectorAll([...SKIPPED].join())) inner.remove();
  return copy.textContent!.replace(/\s+/g, '').length;
}

/**
 * What a run looks like without its text. It is handed down through nested elements, and each
 * level spreads its own look over it.
 */
type Look = Omit<FlowRun, 'text'>;

/**
 * Gives just what this element adds. The caller merges it with the look from further out, so
 * `<b><i>` ends up both bold and italic. A link without a usable address adds nothing and stays
 * plain text.
 */
function lookOf(name: string, element: Element): Look {
  if (name === 'b' || name === 'strong' || name === 'th') return { bold: true };
  if (name === 'i' || name === 'em' || name === 'cite') return { italic: true };
  if (name === 'u' || name === 'ins') return { underline: true };
  if (name === 's' || name === 'del' || name === 'strike') return { strike: true };
  const link = name === 'a' ? webLink(element.getAttribute('href')) : undefined;
  return link ? { link } : {};
}

/** Counters and lines, which nobody misses. */
const isDot = (element: Element) => ['width', 'height'].some((side) => Number(element.getAttribute(side) || 9) < 4);

/** `missing` gets the reason why a picture can't be had. */
function readPicture(element: Element, missing: (string | undefined)[]): FlowImage | undefined {
  const address = element.getAttribute('src')?.trim() ?? '';
  const isInside = isEmbeddedPicture(address);
  const picture = isInside ? readEmbeddedPicture(address) : null;
  if (!picture) {
    // The reason pushed here becomes the words in brackets. An unreadable embedded picture pushes
    // `undefined`, for which `Gaps.note` puts in "beschädigt". Other data addresses give their
    // format, "data:image/svg+xml" becoming "SVG", and web addresses count as not in the file.
    const format = /^data:image\/(\w+)/i.exec(address)?.[1];
    if (address && !isDot(element))
      missing.push(isInside ? undefined : (format?.toUpperCase() ?? 'nicht in der Datei enthalten'));
    return undefined;
  }
  // A width of 200 pixels becomes 150 points. A missing attribute gives 0 and "50%" gives NaN.
  // Both fail the test for `width > 0`, so no width is set.
  const width = Number(element.getAttribute('width')) * POINTS_PER_PIXEL;
  const alt = element.getAttribute('alt') || undefined;
  return { kind: 'image', ...picture, alt, ...(width > 0 && { width }) };
}

/** Word's pages write their bullets, ticks and smileys as letters of a font of signs. */
function writtenText({ nodeValue, parentElement }: Node): string {
  // The font is looked up at the direct parent alone, in its style first and then in `face`.
  // Without a font the text stays as it is.
  const style = parentElement?.getAttribute('style') ?? '';
  const font = /font-family\s*:\s*["']?([^;,"']+)/i.exec(style)?.[1] ?? parentElement?.getAttribute('face') ?? '';
  return font ? withTypedSigns(nodeValue ?? '', font.trim()) : (nodeValue ?? '');
}

/** The cells of a table that only places things, as in mails: frames around other tables, and single columns of blocks. */
function layoutCells(table: HTMLTableElement): HTMLTableCellElement[] | undefined {
  // A border or a header cell marks a real table. Otherwise, a table with at most one cell per row
  // counts as layout as soon as it holds any block, while one with several cells side by side must
  // hold another table. Undefined means that the table is to be read as data.
  const rows = Array.from(table.rows, ({ cells }) => Array.from(cells));
  const isDrawn =
    Number(table.getAttribute('border') || 0) > 0 || rows.flat().some(({ localName }) => localName === 'th');
  const places = table.querySelector(rows.every(({ length }) => length < 2) ? HELD_BLOCKS : 'table');
  return places && !isDrawn ? rows.flat() : undefined;
}

/**
 * Collects the blocks of one page in a single pass. `walk` handles what forms blocks and gathers
 * loose text in `pending`, which `flush` turns into a paragraph. `inline` handles text within a
 * line, and `textOf`, `list` and `rows` use it for content that must stay together. Pictures wait
 * in `pictures` until whoever holds the text takes them. The caller must flush once more at the
 * end, or the last paragraph is lost.
 */
class HtmlReader {
  readonly blocks: FlowBlock[] = [];
  private readonly withForms: boolean;
  /** Why pictures are missing, one entry each. */
  readonly missing: (string | undefined)[] = [];
  /** The paragraph being collected, and the pictures in its text. */
  private pending: FlowRun[] = [];
  /**
   * Must be emptied by each cell and list item that finishes. Otherwise its pictures would turn up
   * at the next one or behind the whole table.
   */
  private pictures: FlowImage[] = [];
  /** What forms say, and what was filled into them, isn't read. */
  skippedForms = 0;
  skippedLetters = 0;
  /** Drawings that say something, unlike mere signs. */
  readonly drawings = new Set<Element>();
  /**
   * A set, because `walk` and `inline` may both ask about the same element, which must count once.
   */
  readonly skippedFields = new Set<Element>();
  /**
   * Runs on over all tables of the page, so many small tables can't get round the limit together.
   */
  private joinedCells = 0;
  private readonly aroundBlocks = new Set<Element>();
  private readonly hidden: Set<Element>;
  private readonly struck: Set<Element>;
  private readonly formats: Map<Element, string>;

  constructor(page: Document, withForms: boolean) {
    this.withForms = withForms;
    this.hidden = hiddenByStyles(page);
    this.struck = struckByStyles(page);
    this.formats = listFormats(page);
    // Asking each element by itself would take minutes where thousands were never closed.
    for (const block of page.querySelectorAll(HELD_BLOCKS)) {
      // The climb stops at the first ancestor already known, since everything above it was added
      // along with it. Each element is thus added once, however deep the nesting.
      for (let at = block.parentElement; at && !this.aroundBlocks.has(at); at = at.parentElement) {
        this.aroundBlocks.add(at);
      }
    }
  }

  /**
   * Besides answering, this keeps count of what gets lost. The order matters: hidden elements
   * leave first, so that fields and drawings nobody could see aren't reported as missing.
   */
  private isSkipped(element: Element): boolean {
    if (this.hidden.has(element)) return true;
    const style = element.getAttribute('style') ?? '';
    if (element.hasAttribute('hidden') || /display\s*:\s*none|visibility\s*:\s*hidden/i.test(style)) return true;
    if (isSqueezed(element)) return true;
    if (element.localName === 'form' && !this.withForms) {
      // A form with nothing but fields and buttons has no letters. It is left out but not counted,
      // while the letters of the others later decide whether forms must be read after all.
      const letters = writtenLetters(element);
      if (letters > 0) this.skippedForms++;
      this.skippedLetters += letters;
      return true;
    }
    if (element.localName === 'dialog' && !element.hasAttribute('open')) return true;
    if (element.localName === 'svg' && /\S/.test(element.querySelector('text')?.textContent ?? ''))
      this.drawings.add(element);
    // Has to come before the last line, because filled `textarea` and `select` elements are
    // skipped there and would go unreported.
    if (isFilledField(element)) this.skippedFields.add(element);
    return SKIPPED.has(element.localName);
  }

  private struckLook({ parentElement }: Node): Look {
    return parentElement && this.struck.has(parentElement) ? { strike: true } : {};
  }

  /**
   * Ends the paragraph. Text that is nothing but white space makes none, yet its pictures are
   * still added. Left and unknown alignments are dropped, so `align` is set just for center and
   * right.
   */
  flush(align?: string): void {
    const runs = normalizeRuns(this.pending);
    const known: FlowAlign | undefined = align === 'center' || align === 'right' ? align : undefined;
    if (runs.length > 0) this.blocks.push({ kind: 'paragraph', runs, ...(known && { align: known }) });
    this.pending = [];
    this.addPictures();
  }

  private addPictures(): void {
    this.blocks.push(...this.pictures);
    this.pictures = [];
  }

  /**
   * Adds the texts of a node and of everything in it to `runs`. Pictures can't stand in runs, so
   * they go to `pictures` for the caller to collect.
   */
  private inline(node: Node, look: Look, runs: FlowRun[]): void {
    if (node.nodeType === 3) {
      // The direct parent decides: the "2" in `10<sup>2</sup>` becomes ², while in
      // `<sup><b>2</b></sup>` it stays a plain 2.
      const offset = OFFSETS[node.parentElement?.localName ?? ''] ?? 0;
      runs.push({ text: shifted(writtenText(node), offset), ...look, ...this.struckLook(node) });
    }
    if (!isElement(node)) return;
    const name = node.localName;
    if (this.isSkipped(node)) return;
    if (name === 'br') runs.push({ text: LINE_BREAK, ...look });
    else if (isTickBox(node)) runs.push({ text: node.hasAttribute('checked') ? '☒ ' : '☐ ', ...look });
    else if (name === 'math') runs.push({ text: formulaText(node), ...look });
    else if (name === 'img') {
      const picture = readPicture(node, this.missing);
      if (picture) this.pictures.push(picture);
    } else {
      // Cells are set apart by blanks, other blocks by line breaks, on both sides. Doubled ones do
      // no harm, as `normalizeRuns` and `withoutEmptyLines` reduce them.
      const apart = APART.has(name);
      if (apart) runs.push({ text: name === 'td' || name === 'th' ? ' ' : LINE_BREAK });
      const extended = { ...look, ...lookOf(name, node) };
      if (name === 'q') runs.push({ text: '„', ...extended });
      for (const child of node.childNodes) this.inline(child, extended, runs);
      if (name === 'q') runs.push({ text: '“', ...extended });
      if (apart) runs.push({ text: name === 'td' || name === 'th' ? ' ' : LINE_BREAK });
    }
  }

  /**
   * Gives the content of a cell or heading as one piece of text. The caller must take the pictures
   * found on the way, as they stay in `pictures`.
   */
  private textOf(element: Element, look: Look = {}): FlowRun[] {
    const runs: FlowRun[] = [];
    for (const child of element.childNodes) this.inline(child, look, runs);
    return withoutEmptyLines(normalizeRuns(runs));
  }

  private list(element: Element): FlowList | undefined {
    const list: FlowList = { kind: 'list', ordered: element.localName === 'ol', items: [] };
    const step = element.hasAttribute('reversed') ? -1 : 1;
    // A reversed list counts down to 1, so three items begin at 3.
    const first = step > 0 ? 1 : Array.from(element.children).filter(({ localName }) => localName === 'li').length;
    // A missing or unreadable `start` gives NaN and falls back to `first`, and so does 0.
    const start = Number.parseInt(element.getAttribute('start') ?? '', 10) || first;
    if (list.ordered && start > 1) list.start = start;
    const usual = this.formats.get(element) ?? FORMAT_BY_SIGN[element.getAttribute('type') ?? ''] ?? 'decimal';
    // One step before the start, because each item moves on before it is written.
    let number = start - step;
    for (const item of element.children) {
      const isList = /^[uo]l$/.test(item.localName);
      if (item.localName !== 'li' && !isList) continue;
      const runs: FlowRun[] = [];
      const inner: FlowList[] = [];
      const pictures: FlowImage[] = [];
      // A list that stands directly in this one is wrapped, so that the same loop reads it like
      // the content of an item.
      for (const child of isList ? [item] : item.childNodes) {
        const nested = isElement(child) && /^[uo]l$/.test(child.localName) ? this.list(child) : undefined;
        if (nested) inner.push(nested);
        else this.inline(child, {}, runs);
        pictures.push(...this.pictures);
        this.pictures = [];
      }
      const text = withoutEmptyLines(normalizeRuns(runs));
      // Leaves before the number moves on, so an empty item takes no number.
      if (text.length === 0 && inner.length === 0 && pictures.length === 0) continue;
      // Lists that stand directly in a list belong to the item before.
      const at = isList && list.items.length > 0 ? list.items.length - 1 : list.items.push(text) - 1;
      if (pictures.length > 0) list.pictures = atItem(list.pictures, at, pictures);
      if (list.ordered && !isList) {
        // An item with value="7" is number 7 and the next one follows with 8.
        number = Number.parseInt(item.getAttribute('value') ?? '', 10) || number + step;
        const written = numberText(number, this.formats.get(item) ?? usual);
        const label = written && `${written}.`;
        // A label is stored only where it differs from plain counting. In a list from 1 the third
        // item's "3." needs none, while type "a" stores "c.". A reversed list from 3 stores "2."
        // for its second item, where plain counting would say "4.".
        if (label !== `${start + at}.`) list.labels = atItem(list.labels, at, label);
      }
      if (inner.length === 0) continue;
      const known = list.nested?.[at];
      // An item can get lists from its inside and from direct neighbours that follow it. All are
      // merged into one, with the earlier ones in front.
      list.nested = atItem(list.nested, at, (known ? [known, ...inner] : inner).reduce(appendList));
    }
    return list.items.length > 0 ? list : undefined;
  }

  /**
   * Returns the rows with a placeholder wherever a cell from above reaches in, so that columns
   * stay in line. Head, body and foot each get a call of their own, and with it a fresh `taken`.
   */
  private rows(table: Element): FlowCell[][] {
    /** By column, how many further rows a cell above reaches into. None reaches out of its head, body or foot. */
    const taken: number[] = [];
    // The foot may be written before the rows that it stands below.
    const parts = Array.from(table.children).sort(
      (a, b) => Number(a.localName === 'tfoot') - Number(b.localName === 'tfoot'),
    );
    return parts.flatMap((element) => {
      if (this.isSkipped(element)) return [];
      if (/^(thead|tbody|tfoot)$/.test(element.localName)) return this.rows(element);
      if (element.localName !== 'tr') return [];
      const cells = Array.from(element.children).filter(
        (cell) => /^t[dh]$/.test(cell.localName) && !this.isSkipped(cell),
      );
      const row: FlowCell[] = [];
      let column = 0;
      // Runs before each cell and once behind the last. With a cell of rowspan 2 in column 0,
      // `taken` starts as [1], so the next row first gets a placeholder and its own first cell
      // lands in column 1. Once the limit is reached no more placeholders are made, and the cells
      // simply follow one another.
      const passTaken = () => {
        for (; taken[column] > 0 && this.joinedCells < MOST_JOINED_CELLS; column++) {
          taken[column]--;
          this.joinedCells++;
          row.push({ runs: [], joined: true });
        }
      };
      for (const cell of cells) {
        passTaken();
        const header = cell.localName === 'th';
        const span = Number.parseInt(cell.getAttribute('colspan') ?? '1', 10);
        const right = /^right$/i.test(cell.getAttribute('align') ?? '') || alignOf(cell) === 'right';
        // Unreadable spans and those above 100 count as a single column.
        const width = span > 1 && span <= 100 ? span : 1;
        const runs = this.textOf(cell, header ? { bold: true } : {});
        const pictures = this.pictures;
        this.pictures = [];
        row.push({
          runs,
          ...(pictures.length > 0 && { pictures }),
          ...(header && { header }),
          ...(right && { align: 'right' }),
          ...(width > 1 && { span: width }),
        });
        // A rowspan of 3 reaches into 2 further rows. Unreadable values give 0, and a rowspan of 0
        // gives -1, which `passTaken` treats like 0.
        const further = Number.parseInt(cell.getAttribute('rowspan') ?? '1', 10) - 1 || 0;
        for (const end = column + width; column < end; column++) taken[column] = further;
      }
      passTaken();
      return row.length > 0 ? [row] : [];
    });
  }

  /**
   * Goes through the page block by block. Each branch that makes a block flushes first, so that
   * text in front of it keeps its place. Headings, lists and tables don't take over `look`, while
   * plain blocks hand it on.
   */
  walk(node: Node, look: Look = {}): void {
    if (node.nodeType === 3) this.pending.push({ text: writtenText(node), ...look, ...this.struckLook(node) });
    if (!isElement(node)) return;
    const name = node.localName;
    if (this.isSkipped(node)) return;
    if (/^h[1-6]$/.test(name)) {
      this.flush();
      const runs = this.textOf(node);
      if (runs.length > 0) this.blocks.push({ kind: 'heading', level: Number(name[1]), runs });
      this.addPictures();
    } else if (name === 'ul' || name === 'ol') {
      this.flush();
      const list = this.list(node);
      if (list) this.blocks.push(list);
      this.addPictures();
    } else if (name === 'table') {
      this.flush();
      const caption = Array.from(node.children).find(({ localName }) => localName === 'caption');
      // The caption becomes a paragraph in front of the table. `rows` passes over it, so it isn't
      // read twice.
      if (caption) this.walk(caption);
      this.flush();
      const cells = layoutCells(node as HTMLTableElement);
      for (const cell of cells ?? []) {
        const around = [cell, cell.parentElement, cell.parentElement?.parentElement];
        // Hidden rows and sections hide their cells here. The table itself was asked about above.
        if (around.some((element) => element && element !== node && this.isSkipped(element))) continue;
        for (const child of cell.childNodes) this.walk(child);
        this.flush(alignOf(cell));
      }
      const rows = cells ? [] : this.rows(node);
      if (rows.length > 0) this.blocks.push({ kind: 'table', rows });
      this.addPictures();
    } else if (name === 'pre') {
      this.flush();
      // Keeps blanks and empty lines inside, as they carry meaning here, and so goes round
      // `normalizeRuns`.
      const lines = (node.textContent ?? '').replace(/\r\n?/g, '\n').replace(/^\n/, '').trimEnd().split('\n');
      if (lines.some((line) => line.trim())) this.blocks.push({ kind: 'code', lines });
    } else if (name === 'hr') this.flush();
    else if (BLOCKS.has(name)) {
      this.flush();
      for (const child of node.childNodes) this.walk(child, look);
      // The alignment reaches just the text still pending. Blocks inside have flushed theirs
      // already, with their own alignment or none.
      this.flush(name === 'center' ? 'center' : alignOf(node));
    } else if (this.aroundBlocks.has(node)) {
      // An inline element around blocks, such as a `<b>` around paragraphs, hands its look down
      // instead of squeezing the blocks into one line.
      for (const child of node.childNodes) this.walk(child, { ...look, ...lookOf(name, node) });
    } else this.inline(node, look, this.pending);
  }
}

/** Blocks inside an item or cell bring a break on both of their sides. */
function withoutEmptyLines(runs: FlowRun[]): FlowRun[] {
  // True at the start and after a break, when another break would make an empty line. The runs
  // "a⏎" and "⏎b", with ⏎ for the break, become "a⏎" and "b". A run that loses all its text leaves
  // the state as it was.
  let ended = true;
  return runs.flatMap((run) => {
    let text = run.text.replace(/\u2028(?:\s*\u2028)+/g, LINE_BREAK);
    if (ended) text = text.replace(/^[\s\u2028]+/, '');
    if (text) ended = text.endsWith(LINE_BREAK);
    return text ? [{ ...run, text }] : [];
  });
}

function alignOf(element: Element): string | undefined {
  const style = /text-align\s*:\s*(left|center|right)/i.exec(element.getAttribute('style') ?? '')?.[1];
  // The attribute wins over the style. Other words may come back too, such as "justify", which
  // callers ignore.
  return (element.getAttribute('align') ?? style)?.toLowerCase();
}

/** Browsers nest no deeper, but take minutes to find that out. */
const DEEPEST = 500;
/** Those that end by themselves where the next one begins, and those that hold nothing. */
const ENDS_ITSELF = words(
  'p li dt dd td th tr thead tbody tfoot option optgroup a html head body colgroup caption rp rt ' +
    'area base br col embed hr img input link meta param source track wbr button nobr',
);
/**
 * Comments and the content of scripts, styles and the like are matched whole, so tags written in
 * them aren't counted. Where the end is missing, `$` lets the match run to the end of the text.
 * Thousands of open comments are thus one match rather than a new search from each.
 */
const TAGS =
  /<!--[\s\S]*?(?:-->|$)|<(script|style|textarea|title)\b[\s\S]*?(?:<\/\1\s*>|$)|<(\/?)([a-z][a-z\d]*)(?:\s[^<>]*)?>/gi;

/** Without the beginnings of elements that thousands of others, never closed, already stand around. */
function withoutEndlessNesting(text: string): string {
  const open = new Map<string, number>();
  return text.replace(TAGS, (tag, _, end, name) => {
    const key = name?.toLowerCase();
    if (!key || ENDS_ITSELF.has(key)) return tag;
    const count = open.get(key) ?? 0;
    // After 500 open `<i>` the next one is dropped, but the text behind it stays. Dropping counts
    // nothing as opened.
    if (!end && count >= DEEPEST) return '';
    // Never below zero, or stray end tags would allow that many more levels later.
    open.set(key, Math.max(0, count + (end ? -1 : 1)));
    return tag;
  });
}

/**
 * Works on a parsed copy in which scripts don't run. Texts from styles are written into the page
 * first, so that both possible readings see them.
 */
export function readHtml(text: string, gaps = new Gaps()): FlowDocument {
  const page = new DOMParser().parseFromString(withoutEndlessNesting(text), 'text/html');
  const root = page.documentElement;
  writeTextsFromStyles(page);
  // Each reading gets a fresh reader. Otherwise a second one would repeat the blocks and the
  // counts of the first.
  const read = (withForms: boolean) => {
    const reader = new HtmlReader(page, withForms);
    reader.walk(page.getElementsByTagName('body')[0] ?? root);
    reader.flush();
    return reader;
  };
  let reader = read(false);
  // Some servers put the whole page into one form, or all of it but its head.
  const isMostlyForm = reader.skippedLetters > LONG_FORM && reader.skippedLetters > writtenLetters(page.body) / 2;
  // With 1,500 of 2,500 letters inside forms, both limits are passed (1,000 and 1,250), and the
  // page is read again with its forms. So is a page that gave no blocks at all. The gaps noted
  // below come from the last reading.
  if (reader.blocks.length === 0 || isMostlyForm) reader = read(true);
  for (const why of reader.missing) gaps.note('Bild', why);
  for (const _ of reader.drawings) gaps.note('Bild', 'SVG');
  // Single fields are named only where no form was left out as a whole.
  if (reader.skippedForms > 0) gaps.note('Formular', 'nicht umgewandelt', reader.skippedForms);
  else gaps.note('Formularfeld', 'nicht umgewandelt', reader.skippedFields.size);
  return {
    title: page.getElementsByTagName('title')[0]?.textContent?.trim() || undefined,
    lang: root.getAttribute('lang') || undefined,
    blocks: splitLineSeparators(reader.blocks),
  };
}

const DECLARED_SET = /<meta[^>]{0,200}charset\s*=\s*["']?\s*([\w.:-]+)/i;

export function decodeHtml(bytes: Uint8Array): string {
  // An XML declaration goes first, then a `meta` element within the first 4,096 bytes. Latin-1
  // turns each byte into one character, so the ASCII letters of the name can be read before the
  // encoding is known.
  const declared = declaredXmlEncoding(bytes) ?? DECLARED_SET.exec(decodeLatin1(bytes.subarray(0, 4096)))?.[1];
  return decodeTextFile(bytes, declared);
}
