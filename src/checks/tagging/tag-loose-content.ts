/** Marks what a tagged document paints without a tag: lines and surfaces as artifacts, texts and pictures as content. */

import { PDFArray, type PDFDict, type PDFDocument, PDFNull, type PDFPage, PDFRef } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { dictEntry, operandNumber } from '../../pdf/content/operands.ts';
import { type ContentEdit, readPageContent, spliceContent } from '../../pdf/content/page-content.ts';
import { interpretTextRuns } from '../../pdf/content/text-runs.ts';
import { writePageContents } from '../../pdf/content/write-contents.ts';
import { pageFontResolver } from '../../pdf/fonts/font-lookup.ts';
import { flattenNumberTree, resolveDict, resolveItems } from '../../pdf/object-readers.ts';
import { dictAt, dictsAt, entryAt, hasName, numberAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { addToParentTree } from '../../pdf/objects/tag-tree.ts';
import { breathe } from '../../pdf/pause.ts';
import { pageResources, rewriteForms } from '../../pdf/resources/stream-content.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import { hasContentId, opensArtifact } from '../marked-content.ts';
import {
  ARTIFACT,
  assignContentSpans,
  type ContentSpan,
  drawnName,
  ownerKey,
  type SpanOwner,
} from './content-spans.ts';
import { drawsTagged, drawsText, opensMark } from './form-contents.ts';
import { dropInnerArtifacts } from './old-marks.ts';
import { findPageSpans } from './page-spans.ts';
import { runOnLine } from './run-on-line.ts';

/** One more than the highest id on the page. */
function firstFreeId(ops: readonly ContentOp[], named: PDFDict | undefined): number {
  const ids = ops.map(({ operator, operands: [, properties] }) => {
    if (operator !== 'BDC') return -1;
    if (properties?.type === 'dict') return operandNumber(dictEntry(properties.entries, 'MCID'), -1);
    return properties?.type === 'name' ? (numberAt(dictAt(named, properties.value), 'MCID') ?? -1) : -1;
  });
  return ids.reduce((highest, id) => Math.max(highest, id), -1) + 1;
}

/** The page that the first content below the element stands on. */
function pageOf(doc: PDFDocument, element: PDFDict | undefined, depth = 0): PDFRef | undefined {
  const page = element?.get(pdfName('Pg'));
  if (page instanceof PDFRef || !element || depth > MAX_DEPTH) return page instanceof PDFRef ? page : undefined;
  const kids = element.get(pdfName('K'));
  for (const kid of [kids, ...resolveItems(doc, kids)]) {
    const found = pageOf(doc, resolveDict(doc, kid), depth + 1);
    if (found) return found;
  }
  return undefined;
}

const MAX_DEPTH = 30;

/** Puts elements behind the last one of their page. */
function placeElements(doc: PDFDocument, root: PDFDict, page: PDFPage, elements: readonly PDFRef[]): void {
  const rootRef = doc.catalog.get(pdfName('StructTreeRoot'));
  const [first] = resolveItems(doc, root.get(pdfName('K')));
  const top = first ?? root.get(pdfName('K'));
  const isGroup = top instanceof PDFRef && resolveDict(doc, top) !== undefined;
  const parent = isGroup ? resolveDict(doc, top)! : root;
  const stored = parent.get(pdfName('K'));
  const kids = entryAt(parent, 'K') instanceof PDFArray ? resolveItems(doc, stored) : stored ? [stored] : [];
  const last = kids.findLastIndex((kid) => pageOf(doc, resolveDict(doc, kid)) === page.ref);
  const at = last < 0 ? kids.length : last + 1;
  parent.set(pdfName('K'), doc.context.obj([...kids.slice(0, at), ...elements, ...kids.slice(at)]));
  for (const element of elements) resolveDict(doc, element)?.set(pdfName('P'), isGroup ? top : rootRef!);
}

/** The list that leads from the page's ids to their elements. */
function idList(doc: PDFDocument, root: PDFDict, page: PDFPage): PDFArray {
  const known = flattenNumberTree(doc, dictAt(root, 'ParentTree')).get(
    numberAt(page.node, 'StructParents') ?? Number.NaN,
  );
  const list = doc.context.lookup(known);
  if (list instanceof PDFArray) return list;
  const added = doc.context.obj([]);
  const ref = doc.context.register(added);
  page.node.set(pdfName('StructParents'), doc.context.obj(addToParentTree(doc, root, ref)));
  return added;
}

function tagSpans(
  doc: PDFDocument,
  root: PDFDict,
  page: PDFPage,
  spans: readonly ContentSpan[],
  firstId: number,
): string[] {
  const { context } = doc;
  const list = idList(doc, root, page);
  const elements = new Map<string, { ref: PDFRef; ids: PDFArray }>();
  let next = Math.max(firstId, list.size());
  const marks = spans.map(({ owner }) => {
    if (owner.kind === 'artifact') return '/Artifact BMC ';
    const role = owner.kind === 'figure' ? 'Figure' : 'P';
    const known = elements.get(ownerKey(owner));
    const ids = known?.ids ?? context.obj([]);
    const element = known ?? {
      ids,
      ref: context.register(context.obj({ Type: 'StructElem', S: role, Pg: page.ref, K: ids })),
    };
    elements.set(ownerKey(owner), element);
    const id = next++;
    ids.push(context.obj(id));
    while (list.size() < id) list.push(PDFNull);
    list.push(element.ref);
    return `/${role} <</MCID ${id}>> BDC `;
  });
  const refs = Array.from(elements.values(), ({ ref }) => ref);
  if (refs.length > 0) placeElements(doc, root, page, refs);
  return marks;
}

const isMarkedIn = (resources: PDFDict | undefined) => (op: ContentOp) =>
  opensArtifact(op) || hasContentId(op, dictAt(resources, 'Properties'));

const taggedOwners = (ops: readonly ContentOp[], isTagged: (op: ContentOp) => boolean) =>
  new Map<number, SpanOwner>(ops.flatMap((op, index) => (isTagged(op) ? [[index, { kind: 'tagged' }]] : [])));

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
  const known = contents.find((content) => content?.get(pdfName('Stm')) instanceof PDFRef);
  const pageRef = elements.map((element) => pageOf(doc, element)).find((ref) => ref !== undefined);
  const page = doc.getPages().find(({ ref }) => ref === pageRef);
  if (!known || !page) return undefined;
  let next = Math.max(firstId, list.size());
  const added: PDFRef[] = [];
  const marks = spans.map(({ owner }) => {
    if (owner.kind === 'artifact') return '/Artifact BMC ';
    const role = owner.kind === 'figure' ? 'Figure' : 'P';
    const content = known.clone();
    content.set(pdfName('MCID'), context.obj(next));
    const element = context.register(context.obj({ Type: 'StructElem', S: role, Pg: page.ref, K: content }));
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
    if (!ops.some((op) => (isMarked(op) && !opensArtifact(op)) || drawsTagged(doc, op, resources))) return undefined;
    const tagged = taggedOwners(ops, (op) => drawsTagged(doc, op, resources) || drawsText(doc, op, resources));
    const pictures = ops
      .map(drawnName)
      .filter((name) => hasName(dictAt(dictAt(resources, 'XObject'), name), 'Subtype', 'Image'));
    const spans = assignContentSpans(ops, tagged, new Set(pictures), isMarked).filter(
      ({ owner }) => owner.kind !== 'tagged',
    );
    if (spans.length === 0) return undefined;
    const firstId = firstFreeId(ops, dictAt(resources, 'Properties'));
    const marks = tagSpansInForm(doc, root, form, spans, firstId);
    if (marks) return spliceContent(content, markEdits(ops, spans, marks));
    const lines = spans.filter(({ owner }) => owner.kind === 'artifact');
    const plain = lines.map(() => '/Artifact BMC ');
    return lines.length > 0 ? spliceContent(content, markEdits(ops, lines, plain)) : undefined;
  });
}

/** Headers and footers are read on no page. */
function runningOwners(page: PDFPage, ops: readonly ContentOp[], lines: readonly TextLine[]): [number, SpanOwner][] {
  if (lines.length === 0) return [];
  const runs = interpretTextRuns(ops, pageFontResolver(page.doc, page));
  return runs.filter((run) => lines.some((line) => runOnLine(line, run))).map(({ index }) => [index, ARTIFACT]);
}

/** `runningLinesOn` gives a page's headers and footers, which become artifacts. */
export async function tagLooseContent(
  doc: PDFDocument,
  runningLinesOn: (pageIndex: number) => Promise<readonly TextLine[]> = async () => [],
): Promise<void> {
  const root = dictAt(doc.catalog, 'StructTreeRoot');
  if (!root) return;
  await writePageContents(async (write) => {
    for (const [pageIndex, page] of doc.getPages().entries()) {
      await breathe();
      const content = readPageContent(doc, page);
      const ops = parseContentOps(content);
      const resources = pageResources(page);
      const tagged = taggedOwners(ops, (op) => drawsTagged(doc, op, resources));
      const running = runningOwners(page, ops, await runningLinesOn(pageIndex));
      const owners = new Map([...running, ...tagged]);
      const spans = findPageSpans(page, ops, owners, isMarkedIn(resources)).filter(
        ({ owner }) => owner.kind !== 'tagged',
      );
      if (spans.length === 0) continue;
      dropInnerArtifacts(page, ops, spans);
      const marks = tagSpans(doc, root, page, spans, firstFreeId(ops, dictAt(resources, 'Properties')));
      write(page, spliceContent(content, markEdits(ops, spans, marks)));
    }
  });
  markLooseInForms(doc, root);
}
