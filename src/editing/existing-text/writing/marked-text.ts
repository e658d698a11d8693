/** Keeps the marked content around changed text true: its tags, its layers, and the text that it claims to hold. */

import { PDFArray, type PDFDict, PDFName, PDFNumber, type PDFObject, type PDFPage, PDFRef } from '@cantoo/pdf-lib';
import type { ContentOperand } from '../../../pdf/content/content-lexer.ts';
import type { ContentOp } from '../../../pdf/content/content-ops.ts';
import { serializeOperation } from '../../../pdf/content/content-write.ts';
import { dictEntry } from '../../../pdf/content/operands.ts';
import type { ContentEdit } from '../../../pdf/content/page-content.ts';
import { flattenNumberTree, resolveDict, resolveObject } from '../../../pdf/object-readers.ts';

const [KIDS, MCID] = ['K', 'MCID'].map((name) => PDFName.of(name));

const entriesOf = ({ operands }: ContentOp) => (operands[1]?.type === 'dict' ? operands[1].entries : []);

/** Properties that stand in the page's resources. */
function namedProperties(page: PDFPage, { operands: [, name] }: ContentOp): PDFDict | undefined {
  const all = resolveDict(page.doc, page.node.Resources()?.get(PDFName.of('Properties')));
  return name?.type === 'name' ? resolveDict(page.doc, all?.get(PDFName.of(name.value))) : undefined;
}

function contentId(page: PDFPage, mark: ContentOp): number | undefined {
  const inline = dictEntry(entriesOf(mark), 'MCID');
  const named = namedProperties(page, mark)?.lookup(MCID);
  return inline?.type === 'number' ? inline.value : named instanceof PDFNumber ? named.asNumber() : undefined;
}

/** The structure element of each content id of the page. */
function ownersOfContent({ doc, node }: PDFPage): PDFArray | undefined {
  const key = node.lookup(PDFName.of('StructParents'));
  const root = resolveDict(doc, doc.catalog.get(PDFName.of('StructTreeRoot')));
  if (!root || !(key instanceof PDFNumber)) return undefined;
  const tree = flattenNumberTree(doc, resolveDict(doc, root.get(PDFName.of('ParentTree'))));
  const owners = resolveObject(doc, tree.get(key.asNumber()));
  return owners instanceof PDFArray ? owners : undefined;
}

function withEntries(mark: ContentOp, entries: [string, ContentOperand][]): string {
  return serializeOperation({ operator: 'BDC', operands: [mark.operands[0], { type: 'dict', entries }] });
}

/** The structure elements that these marks of the page fill with content. */
export function markedElements(page: PDFPage, marks: Iterable<ContentOp>): PDFDict[] {
  const owners = ownersOfContent(page);
  const ids = Array.from(marks, (mark) => contentId(page, mark));
  return ids.flatMap((id) => (id === undefined ? [] : (resolveDict(page.doc, owners?.get(id)) ?? [])));
}

/**
 * Readers take replacement text instead of the glyphs, and would go on reading the old words. `texts` are the entries
 * that hold such words.
 */
export function dropReplacementTexts(
  page: PDFPage,
  marks: ReadonlySet<ContentOp>,
  texts: readonly string[] = ['ActualText'],
): ContentEdit[] {
  if (marks.size === 0) return [];
  for (const dict of [...markedElements(page, marks), ...Array.from(marks, (mark) => namedProperties(page, mark))])
    for (const text of texts) dict?.delete(PDFName.of(text));
  return [...marks].flatMap((mark) => {
    const entries = entriesOf(mark).filter(([key]) => !texts.includes(key));
    return entries.length < entriesOf(mark).length
      ? [{ start: mark.start, end: mark.end, text: withEntries(mark, entries) }]
      : [];
  });
}

/** Opens marked content again at another place of the page. An id may stand only once, so its tag gets a new one. */
export function markReopener(page: PDFPage, ops: readonly ContentOp[]): (mark: ContentOp) => string {
  const owners = ownersOfContent(page);
  const ids = ops.filter(({ operator }) => operator === 'BDC').map((mark) => contentId(page, mark) ?? -1);
  let nextId = ids.reduce((next, id) => Math.max(next, id + 1), owners?.size() ?? 0);
  /** The last id that took over from each old one. */
  const successors = new Map<number, number>();
  return (mark) => {
    const id = contentId(page, mark);
    const entries = entriesOf(mark).filter(([key]) => key !== 'MCID' && key !== 'ActualText');
    if (id === undefined)
      return mark.operands[1]?.type === 'dict' ? withEntries(mark, entries) : serializeOperation(mark);
    const owner = owners?.get(id);
    const element = resolveDict(page.doc, owner);
    if (!owners || !owner || !element || nextId > owners.size() + 10_000) return withEntries(mark, entries);
    while (owners.size() < nextId) owners.push(page.doc.context.obj(null));
    owners.push(owner);
    addContent(page, element, successors.get(id) ?? id, nextId);
    successors.set(id, nextId);
    return withEntries(mark, [...entries, ['MCID', { type: 'number', value: nextId++ }]]);
  };
}

function addContent(page: PDFPage, element: PDFDict, behind: number, id: number): void {
  const { context } = page.doc;
  const kids = element.lookup(KIDS);
  const list = kids instanceof PDFArray ? kids : context.obj(kids ? [element.get(KIDS) ?? kids] : []);
  const isThere = (kid: PDFObject) => {
    const reference = resolveDict(page.doc, kid);
    const number = reference ? reference.lookup(MCID) : resolveObject(page.doc, kid);
    const pageOfKid = reference?.get(PDFName.of('Pg')) ?? element.get(PDFName.of('Pg'));
    return (
      number instanceof PDFNumber &&
      number.asNumber() === behind &&
      (!(pageOfKid instanceof PDFRef) || pageOfKid === page.ref)
    );
  };
  const at = list.asArray().findIndex(isThere);
  list.insert(at < 0 ? list.size() : at + 1, context.obj({ Type: 'MCR', Pg: page.ref, MCID: id }));
  if (list !== kids) element.set(KIDS, list);
}
