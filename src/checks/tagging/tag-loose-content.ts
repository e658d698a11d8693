/** Marks what a tagged document paints without a tag: lines and surfaces as artifacts, texts and pictures as content. */

import {
  PDFArray,
  type PDFDict,
  type PDFDocument,
  PDFNull,
  type PDFObject,
  type PDFPage,
  PDFRef,
} from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { type ContentEdit, spliceContent } from '../../pdf/content/page-content.ts';
import { interpretTextRuns, type TextRun } from '../../pdf/content/text-runs.ts';
import { writePageContents } from '../../pdf/content/write-contents.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { flattenNumberTree, resolveDict, resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, dictsAt, entryAt, hasName, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { addToParentTree } from '../../pdf/objects/tag-tree.ts';
import { breathe } from '../../pdf/pause.ts';
import { pageResources, rewriteForms } from '../../pdf/resources/stream-content.ts';
import type { PageTextItem } from '../../pdf/text/page-text-items.ts';
import { walkStructTree } from '../accessibility/struct-tree.ts';
import { contentIdOf, opensArtifact, opensSequence, sequenceWatcher } from '../marked-content.ts';
import { PAINTING_OPERATORS } from '../structure-tables.ts';
import { elementFinders } from '../tagged-content.ts';
import { assignContentSpans, type ContentSpan, drawnName, type SpanOwner } from './content-spans.ts';
import { untangleMarks } from './crossed-marks.ts';
import { drawsTagged, drawsText, opensMark } from './form-contents.ts';
import { HeadingLevels } from './heading-levels.ts';
import { markPage, readPageSource } from './mark-page.ts';
import { contentIdRemovals } from './old-marks.ts';
import { addPageElements } from './page-elements.ts';
import { TreeBuilder } from './tree-builder.ts';

/** One more than the highest id on the page. */
function firstIdAbove(ops: readonly ContentOp[], named: PDFDict | undefined): number {
  // Starting at -1 makes a page without ids begin at 0; ids 0, 1 and 4 give 5.
  return ops.reduce((highest, op) => Math.max(highest, contentIdOf(op, named)), -1) + 1;
}

/** The page that the first content below the element stands on. */
function pageOf(doc: PDFDocument, element: PDFDict | undefined, depth = 0): PDFRef | undefined {
  const page = element?.get(pdfName('Pg'));
  // An element's own page wins over those of its contents. Otherwise the search goes down through
  // the contents in their order until one is found.
  if (page instanceof PDFRef || !element || depth > MAX_DEPTH) return page instanceof PDFRef ? page : undefined;
  const kids = element.get(pdfName('K'));
  for (const kid of [kids, ...resolveItems(doc, kids)]) {
    const found = pageOf(doc, resolveDict(doc, kid), depth + 1);
    if (found) return found;
  }
  return undefined;
}

/**
 * Keeps `pageOf` from running without end where elements contain each other.
 */
const MAX_DEPTH = 30;

/** Puts elements behind the last one of their page, or before `next`. */
function placeElements(
  doc: PDFDocument,
  root: PDFDict,
  page: PDFPage,
  elements: readonly PDFObject[],
  next?: PDFDict,
): void {
  const rootRef = doc.catalog.get(pdfName('StructTreeRoot'));
  const [first] = resolveItems(doc, root.get(pdfName('K')));
  const top = first ?? root.get(pdfName('K'));
  // The first element below the root serves as the parent if it is an object of its own; otherwise
  // the new elements go straight below the root. `gatherInDocument` has to run before, so that a
  // lone chart doesn't take them in.
  const isGroup = top instanceof PDFRef && resolveDict(doc, top) !== undefined;
  const parent = isGroup ? resolveDict(doc, top)! : root;
  const stored = parent.get(pdfName('K'));
  const kids = entryAt(parent, 'K') instanceof PDFArray ? resolveItems(doc, stored) : stored ? [stored] : [];
  const last = kids.findLastIndex((kid) => pageOf(doc, resolveDict(doc, kid)) === page.ref);
  const before = next ? kids.findIndex((kid) => resolveDict(doc, kid) === next) : -1;
  // With kids of pages 1, 1 and 2, elements of page 1 go in at place 2. A page that no kid belongs
  // to gets its elements at the end. A `next` that lies deeper than these kids isn't found and has
  // no effect.
  const at = before >= 0 ? before : last < 0 ? kids.length : last + 1;
  parent.set(pdfName('K'), doc.context.obj([...kids.slice(0, at), ...elements, ...kids.slice(at)]));
  // The link upwards must name the same parent that just took them in, whatever `P` they came
  // with.
  for (const element of elements) resolveDict(doc, element)?.set(pdfName('P'), isGroup ? top : rootRef!);
}

/** The list that leads from the page's ids to their elements. */
function idList(doc: PDFDocument, root: PDFDict, page: PDFPage): PDFArray | undefined {
  const number = numberAt(page.node, 'StructParents') ?? Number.NaN;
  const list = doc.context.lookup(flattenNumberTree(doc, dictAt(root, 'ParentTree')).get(number));
  return list instanceof PDFArray ? list : undefined;
}

/**
 * Gives the page an empty list under a new number, which replaces one it had. A copied page
 * thereby stops sharing the list of the first.
 */
function addIdList(doc: PDFDocument, root: PDFDict, page: PDFPage): PDFArray {
  const list = doc.context.obj([]);
  const number = addToParentTree(doc, root, doc.context.register(list));
  page.node.set(pdfName('StructParents'), doc.context.obj(number));
  return list;
}

/**
 * Owners by the index of their operation. `tagged` keeps these operations apart from loose
 * content, so that no second mark is put round them.
 */
const taggedOwners = (ops: readonly ContentOp[], isTagged: (op: ContentOp) => boolean) =>
  new Map<number, SpanOwner>(ops.flatMap((op, index) => (isTagged(op) ? [[index, { kind: 'tagged' }]] : [])));

/**
 * Both edits insert without removing anything, so the painting stays as it was. `marks` runs
 * parallel to `spans`: a filtered list of spans needs marks of the same length.
 */
function markEdits(ops: readonly ContentOp[], spans: readonly ContentSpan[], marks: readonly string[]): ContentEdit[] {
  return spans.flatMap(({ first, last }, index) => [
    { start: ops[first].start, end: ops[first].start, text: marks[index] },
    { start: ops[last].end, end: ops[last].end, text: ' EMC' },
  ]);
}

/**
 * Content of a form is named together with the form, as the tags that it has already name theirs. Without such a tag the
 * content stays loose, for the check to find.
 */
function tagSpansInForm(
  doc: PDFDocument,
  root: PDFDict,
  form: PDFDict,
  spans: readonly ContentSpan[],
  firstId: number,
): string[] | undefined {
  const { context } = doc;
  const numbers = flattenNumberTree(doc, dictAt(root, 'ParentTree'));
  const list = context.lookup(numbers.get(numberAt(form, 'StructParents') ?? Number.NaN));
  if (!(list instanceof PDFArray)) return undefined;
  const elements = resolveItems(doc, list).map((element) => resolveDict(doc, element));
  const contents = elements.flatMap((element) => [dictAt(element, 'K'), ...dictsAt(element, 'K')]);
  // A mention that names its stream shows how this form's content is addressed. It is cloned for
  // the new elements, where only the id changes.
  const known = contents.find((content) => content?.get(pdfName('Stm')) instanceof PDFRef);
  const pageRef = elements.map((element) => pageOf(doc, element)).find((ref) => ref !== undefined);
  const page = doc.getPages().find(({ ref }) => ref === pageRef);
  if (!known || !page) return undefined;
  // An element's place in the list is its id, so the new ids start above both those in the content
  // and the list's end: with a first free id of 4 and 6 entries, at 6.
  let next = Math.max(firstId, list.size());
  const added: PDFRef[] = [];
  const marks = spans.map(({ owner }) => {
    if (owner.kind === 'artifact') return '/Artifact BMC ';
    const role = owner.kind === 'figure' ? 'Figure' : 'P';
    const content = known.clone();
    content.set(pdfName('MCID'), context.obj(next));
    const element = context.register(context.obj({ Type: 'StructElem', S: role, Pg: page.ref, K: content }));
    // With 6 entries and 9 as the next id, nulls fill places 6 to 8, so that the element lands at
    // 9.
    while (list.size() < next) list.push(PDFNull);
    list.push(element);
    added.push(element);
    return `/${role} <</MCID ${next++}>> BDC `;
  });
  if (added.length > 0) placeElements(doc, root, page, added);
  return marks;
}

/** In forms with tags. */
function markLooseInForms(doc: PDFDocument, root: PDFDict): void {
  rewriteForms(doc, (content, resources, form) => {
    const ops = parseContentOps(content);
    const isMarked = opensMark(form, ops, resources);
    // Only forms that hold tagged content, or draw a form that does, are worked on; the rest stay
    // as they are, since there are no tags inside to complete.
    if (!ops.some((op) => (isMarked(op) && !opensArtifact(op)) || drawsTagged(doc, op, resources))) return undefined;
    // Nested forms that draw text count as tagged here, so no mark is put round their drawing:
    // their text is for their own content to mark.
    const tagged = taggedOwners(ops, (op) => drawsTagged(doc, op, resources) || drawsText(doc, op, resources));
    const pictures = ops
      .map(drawnName)
      .filter((name) => hasName(dictAt(dictAt(resources, 'XObject'), name), 'Subtype', 'Image'));
    const spans = assignContentSpans(ops, tagged, new Set(pictures), isMarked).filter(
      ({ owner }) => owner.kind !== 'tagged',
    );
    if (spans.length === 0) return undefined;
    const firstId = firstIdAbove(ops, dictAt(resources, 'Properties'));
    const marks = tagSpansInForm(doc, root, form, spans, firstId);
    if (marks) return spliceContent(content, markEdits(ops, spans, marks));
    // Without a tag to follow, texts and pictures stay unmarked, but lines and surfaces need none
    // and become artifacts all the same.
    const lines = spans.filter(({ owner }) => owner.kind === 'artifact');
    const plain = lines.map(() => '/Artifact BMC ');
    return lines.length > 0 ? spliceContent(content, markEdits(ops, lines, plain)) : undefined;
  });
}

/** Whether the text that the engine read begins on the run. */
function beginsOn(
  { transform: [, , , , x, y], height }: PageTextItem,
  { origin, dir, end, userSize }: TextRun,
): boolean {
  // With type of size 10 the tolerance is 3. On a level run from x 100 to 160, a text at 98 still
  // begins on it, and one at 165 doesn't.
  const tolerance = 0.3 * Math.max(height, userSize);
  const [dx, dy] = [x - origin[0], y - origin[1]];
  const along = dx * dir[0] + dy * dir[1];
  const length = Math.hypot(end[0] - origin[0], end[1] - origin[1]);
  return Math.abs(dy * dir[0] - dx * dir[1]) < tolerance && along > -tolerance && along < length + tolerance;
}

/** Some spreadsheets tag only their charts, and hang them directly below the root: what follows would become part of one. */
function gatherInDocument(doc: PDFDocument, root: PDFDict): void {
  const { elems } = walkStructTree(doc);
  const tops = elems.filter(({ parent }) => !parent);
  // A single chart at the top isn't a group, and neither are two sections side by side; both cases
  // get a Document above them.
  const hasGroup = tops.length === 1 && GROUPS.has(tops[0].type);
  if (tops.length === 0 || hasGroup || tops.some(({ ref }) => !ref)) return;
  const { context, catalog } = doc;
  const P = catalog.get(pdfName('StructTreeRoot'));
  const K = tops.map(({ ref }) => ref!);
  const document = context.register(context.obj({ Type: 'StructElem', S: 'Document', P, K }));
  for (const { dict } of tops) dict.set(pdfName('P'), document);
  root.set(pdfName('K'), context.obj([document]));
}

const GROUPS: ReadonlySet<string> = new Set(['Document', 'Part', 'Art', 'Sect', 'Div']);

/** `itemsOf` gives the engine's text of a page; `runningKeys` tell headers and footers, which become artifacts. */
export async function tagLooseContent(
  doc: PDFDocument,
  itemsOf: (pageIndex: number) => Promise<readonly PageTextItem[]> = async () => [],
  runningKeys: ReadonlySet<string> = new Set(),
): Promise<void> {
  const root = dictAt(doc.catalog, 'StructTreeRoot');
  if (!root) return;
  await untangleMarks(doc);
  gatherInDocument(doc, root);
  const headings = new HeadingLevels();
  const elementsIn = elementFinders(doc);
  const numbers = new Set<number>();
  await writePageContents(async (write) => {
    for (const [pageIndex, page] of doc.getPages().entries()) {
      await breathe();
      const source = readPageSource(page);
      const { content, ops } = source;
      const resources = pageResources(page);
      // A copy of a page has its marks, but the tags only lead to the first.
      const number = numberAt(page.node, 'StructParents');
      const isCopy = number !== undefined && numbers.has(number);
      if (number !== undefined) numbers.add(number);
      const elementOf = elementsIn(page.node, resources);
      // In a copy only artifacts keep their marks; its ids count as leading nowhere, and its
      // content is tagged anew.
      const isMarked = (op: ContentOp) => opensArtifact(op) || (!isCopy && elementOf(op) !== undefined);
      const isInMark = sequenceWatcher(isMarked);
      const inMarks = new Set(ops.filter(isInMark));
      // Comes after the page's number is noted, so that a later copy is recognised even if this
      // page needs nothing.
      if (ops.every((op) => inMarks.has(op) || !PAINTING_OPERATORS.has(op.operator))) continue;
      const runs = interpretTextRuns(ops, pageFontResolver(doc, page));
      const [tagged, loose] = [true, false].map((isTagged) =>
        runs.filter((run) => inMarks.has(ops[run.index]) === isTagged),
      );
      const items = loose.length > 0 ? await itemsOf(pageIndex) : [];
      // Text that begins on a tagged run is taken out, or the loose part would be laid out with
      // words that have a tag already.
      const text = {
        runs: loose,
        items: items.filter((item) => !tagged.some((run) => beginsOn(item, run))),
        runningKeys,
        headings,
      };
      const known = isCopy ? undefined : idList(doc, root, page);
      // The list can be longer than the ids in the content show, so both bound the first free id:
      // ids up to 4 and 8 entries give 8.
      const firstFreeId = Math.max(firstIdAbove(ops, dictAt(resources, 'Properties')), known?.size() ?? 0);
      const forms = taggedOwners(ops, (op) => drawsTagged(doc, op, resources));
      const { edits, marked, layout } = markPage(page, source, text, { isMarked, forms, firstFreeId });
      // An id that leads nowhere may become another content's.
      const dead = contentIdRemovals(ops.filter((op) => opensSequence(op) && !isMarked(op)));
      const changes = [...edits, ...dead];
      // Written even if no element follows, since a page may gain only artifacts or lose only dead
      // ids.
      if (changes.length > 0) write(page, spliceContent(content, changes));
      if (marked.length === 0) continue;
      const list = known ?? addIdList(doc, root, page);
      // Nulls close the gap up to the first new id, since the elements pushed below must stand at
      // the place of their id.
      while (list.size() < firstFreeId) list.push(PDFNull);
      // Only its elements are wanted, which go into the tree that stands.
      const tree = new TreeBuilder(doc);
      for (const element of addPageElements(tree, page, marked, layout, firstFreeId).elements) list.push(element);
      // Spreadsheets draw their cells before their charts, and some invoices their letterhead before all that has tags.
      const named = dictAt(resources, 'Properties');
      // Where the loose text ends. Without loose text nothing follows, and the new elements go
      // behind the page's last.
      const end = loose.at(-1)?.index ?? ops.length;
      const following = ops.slice(end + 1).find((op) => contentIdOf(op, named) >= 0);
      const next = following && resolveDict(doc, list.get(contentIdOf(following, named)));
      // Also true for a page without tagged text, as `every` holds for an empty list. Loose text
      // that ends among or behind tagged text goes behind the page's last element, unless a figure
      // comes next.
      const isBeforeNext = hasName(next, 'S', 'Figure') || tagged.every(({ index }) => index > end);
      placeElements(doc, root, page, tree.document.kids.asArray(), isBeforeNext ? next : undefined);
    }
  });
  // Comes last, so that elements for content in forms are placed behind those that the pages just
  // got.
  markLooseInForms(doc, root);
}
