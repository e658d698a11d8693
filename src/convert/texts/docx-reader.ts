/** Reads a Word file as a flow document: its text, structure and pictures, not its layout. */

import { blockLines } from '../flow-blocks.ts';
import { ConversionError, type FlowBlock, type FlowDocument, type FlowList } from '../flow-document.ts';
import { joinWith, LINE_BREAK, normalizeRuns, splitLineSeparators } from '../flow-runs.ts';
import type { Gaps } from '../gaps.ts';
import {
  allBelow,
  attribute,
  below,
  child,
  children,
  type OfficePackage,
  openPackage,
  textOf,
} from '../package/office-package.ts';
import { fillBoundContents } from './bound-contents.ts';
import { DocxPart } from './docx-part.ts';
import type { RunContext } from './docx-runs.ts';
import { isOn, readDocxStyles } from './docx-styles.ts';
import { countNotes } from './note-numbers.ts';
import { isOnePage, marginBlocks, noteLaterMargins } from './page-margins.ts';
import { noteWordColors } from './painted-tables.ts';
import { noteWordChanges } from './tracked-changes.ts';
import { plainPaper } from './white-text.ts';

const NO_DOCX = 'Die Datei ist kein Word-Dokument (.docx).';
const MAIN = 'word/document.xml';

/** They number paragraphs, and keep no number. */
const COUNTING_FIELD = /^\s*(LISTNUM|AUTONUM(LGL|OUT)?)\b/i;

/**
 * `content` is the note's own element from the footnotes or endnotes part. Its identity tells
 * whether a note already has a mark, and its name tells its kind.
 */
interface Note {
  mark: string;
  content: Element;
}

const kindOf = (content: Element) => (content.localName === 'endnote' ? 'endnote' : 'footnote');

/** Every header and footer that some page shows. */
function laterMargins(opened: OfficePackage, body: Element): Element[] {
  // The switch for even pages holds for the whole document, while each section decides on a first
  // page of its own.
  const hasEven = isOn(below(opened.part(opened.besideMain('settings')), 'w:evenAndOddHeaders'));
  return allBelow(body, 'w:sectPr').flatMap((section) => {
    const hasFirst = isOn(child(section, 'w:titlePg'));
    return [...children(section, 'w:headerReference'), ...children(section, 'w:footerReference')].filter((one) => {
      const type = attribute(one, 'w:type');
      // With titlePg off and even pages on, a section keeps its "even" and "default" references
      // and drops "first". A reference without a type counts like "default" and stays.
      return type === 'even' ? hasEven : type !== 'first' || hasFirst;
    });
  });
}

/** Programs that fill in a template leave its count of pages, also where they begin new ones. */
function beginsFurtherPage(body: Element): boolean {
  // The type of a section tells how that section itself begins, so the first one is skipped. A
  // later section without a type counts as a new page; only "continuous" does not.
  return (
    allBelow(body, 'w:br').some((one) => attribute(one, 'w:type') === 'page') ||
    allBelow(body, 'w:sectPr')
      .slice(1)
      .some((section) => attribute(child(section, 'w:type'), 'w:val') !== 'continuous')
  );
}

export function readDocx(bytes: Uint8Array, gaps?: Gaps): FlowDocument {
  const opened = openPackage(bytes, MAIN, NO_DOCX, gaps);
  const body = below(opened.part(opened.main), 'w:body');
  if (!body) throw new ConversionError(NO_DOCX);
  // Has to come before the body is read, or the blocks would miss what it fills in.
  fillBoundContents(opened, body);
  const styles = readDocxStyles(opened);
  /** Those that are still to be written. */
  let notes: Note[] = [];
  const marked = new Map<Element, string>();
  const contents = new Map<string, Element>();
  for (const kind of ['footnote', 'endnote'] as const) {
    for (const note of children(opened.part(opened.besideMain(`${kind}s`)), `w:${kind}`)) {
      // The kind is part of the key because a footnote and an endnote may have the same id.
      contents.set(`${kind} ${attribute(note, 'w:id')}`, note);
    }
  }
  const numbering = countNotes(opened, body);
  // Marks are given in the order of the calls, so the order in which parts are read decides the
  // numbers. References to notes 2, 3 and 2 again give two entries, and the third call returns the
  // mark of the first. An unknown id gives an empty mark and no entry.
  const noteMark: RunContext['noteMark'] = (kind, id, own) => {
    const content = contents.get(`${kind} ${id}`);
    if (!content) return '';
    // A note that is referred to twice is written once.
    const known = marked.get(content);
    if (known !== undefined) return known;
    // A mark chosen by the writer leaves the count where it is, as `next` is not called for it.
    const mark = own ?? numbering.next(kind, id);
    marked.set(content, mark);
    notes.push({ mark, content });
    return mark;
  };
  const sectionNotes: RunContext['sectionNotes'] = (section) => {
    const isOwn = ({ content }: Note) => numbering.isOwnOf(section, kindOf(content));
    const own = notes.filter(isOwn);
    // Taken out before the list is read, so that they are not written again at the end. Notes that
    // turn up while these are read join the remaining ones and wait for a later list.
    notes = notes.filter((note) => !isOwn(note));
    return own.length > 0 ? [{ kind: 'rule' }, ...noteList(opened, { styles, noteMark }, own)] : [];
  };
  const isPaper = plainPaper(opened, body);
  const isOnPaper = (run: Element) => {
    const isPlain = isPaper(run);
    // White spaces or punctuation alone are not worth a report; a letter or digit is needed.
    if (isPlain && /[\p{L}\d]/u.test(run.textContent ?? '')) opened.gaps.hasWhiteText = true;
    return isPlain;
  };
  const main = new DocxPart(opened, { styles, noteMark, sectionNotes, isOnPaper }, opened.main);
  // The body comes before headers and footers, so its notes get their marks first.
  const blocks = main.blocks(body);
  opened.gaps.noteAside('Kommentar', allBelow(body, 'w:commentReference').length);
  noteWordChanges(opened.gaps, body);
  noteWordColors(opened.gaps, body);
  opened.gaps.note('Formularfeld', 'nicht umgewandelt', allBelow(body, 'w:control').length);
  const countedByWord = allBelow(body, 'w:instrText').filter((code) => COUNTING_FIELD.test(code.textContent ?? ''));
  opened.gaps.note('Nummer', 'zählt nur Word', countedByWord.length);
  const references = opened.relationships(opened.main);
  const firstSection = below(body, 'w:sectPr');
  const marginType = isOn(child(firstSection, 'w:titlePg')) ? 'first' : 'default';
  const marginPath = (reference: Element | undefined) =>
    references.get(attribute(reference, 'r:id') ?? '')?.target ?? '';
  // Sections often share a header or footer. By path, each part is filled and turned into blocks
  // once, and its notes are not asked for again.
  const marginsRead = new Map<string, FlowBlock[]>();
  const marginPart = (path: string) => {
    const part = new DocxPart(opened, { styles, noteMark, withoutPageNumbers: true }, path);
    const known = marginsRead.get(path);
    if (known) return known;
    fillBoundContents(opened, opened.part(path));
    const read = marginBlocks(part.blocks(opened.part(path)));
    marginsRead.set(path, read);
    return read;
  };
  const atMargin = (name: 'w:headerReference' | 'w:footerReference') =>
    marginPart(marginPath(children(firstSection, name).find((one) => attribute(one, 'w:type') === marginType)));
  const header = atMargin('w:headerReference');
  blocks.unshift(...header);
  const footer = atMargin('w:footerReference');
  const pages = opened.part('docProps/app.xml')?.querySelector('Pages')?.textContent;
  if (!isOnePage(pages, body) || beginsFurtherPage(body)) {
    // These blocks serve only the comparison with the margins already shown; they are not added to
    // the document.
    const later = laterMargins(opened, body).flatMap((reference) => marginPart(marginPath(reference)));
    noteLaterMargins(opened.gaps, [...header, ...footer], later);
  }
  // Stands after the body and the margins have been read, since each of them may add notes. Those
  // that a section has already written are gone from the list.
  if (notes.length > 0) blocks.push({ kind: 'rule' }, ...noteList(opened, { styles, noteMark }, notes));
  if (footer.length > 0) blocks.push({ kind: 'rule' }, ...footer);
  const language = attribute(below(opened.part(opened.besideMain('styles')), 'w:lang'), 'w:val');
  return {
    title: textOf(below(opened.part('docProps/core.xml'), 'dc:title')),
    lang: language,
    blocks: splitLineSeparators(blocks),
  };
}

/**
 * Each kind has its own reader because links are looked up in the part that holds the note. When
 * `notes` is the caller's live array, entries added during the loop are still reached.
 */
function noteList(opened: OfficePackage, context: Omit<RunContext, 'relationships'>, notes: Note[]): FlowBlock[] {
  const readers = {
    footnote: new DocxPart(opened, context, opened.besideMain('footnotes')),
    endnote: new DocxPart(opened, context, opened.besideMain('endnotes')),
  };
  // `items` and `labels` run in parallel: the label at an index is the mark of the item there,
  // which may be a sign such as "*".
  const list: FlowList = { kind: 'list', ordered: true, items: [], labels: [] };
  // Reading a note may find further ones.
  for (const { mark, content } of notes) {
    const reader = readers[kindOf(content)];
    const texts = reader.blocks(content).flatMap(blockLines);
    // An item holds a single run list, so a note of two paragraphs becomes one item with a line
    // break between them.
    list.items.push(normalizeRuns(joinWith(LINE_BREAK, texts)));
    list.labels!.push(mark);
  }
  return [list];
}
