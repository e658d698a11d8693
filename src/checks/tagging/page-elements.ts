/** The structure elements for the content of one page, in reading order. */

import { PDFNumber, type PDFPage, type PDFRef } from '@cantoo/pdf-lib';
import { groupBy } from '../../formats/group-by.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { ownerKey, type SpanOwner } from './content-spans.ts';
import { NestedLists } from './nested-lists.ts';
import { blockOfOwner, type PageLayout, roleOf } from './page-layout.ts';
import type { Group, TreeBuilder } from './tree-builder.ts';

/** One owner for each element; a table is stood for by one of its cells. */
function inReadingOrder(marked: readonly SpanOwner[], { tables }: PageLayout): SpanOwner[] {
  const places = new Map<string, { owner: SpanOwner; position: number }>();
  let reached = -1;
  for (const owner of marked) {
    if (owner.kind === 'block' || owner.kind === 'cell') {
      const position = owner.kind === 'cell' ? tables[owner.table].position : owner.index;
      reached = Math.max(reached, position);
      places.set(owner.kind === 'cell' ? `table:${owner.table}` : ownerKey(owner), { owner, position });
    } else {
      // A picture comes directly behind the text that was drawn before it.
      const position = owner.kind === 'extra' ? Number.MAX_VALUE : reached + 0.1;
      places.set(ownerKey(owner), { owner, position: owner.kind === 'form' ? (owner.position ?? position) : position });
    }
  }
  return [...places.values()].sort((a, b) => a.position - b.position).map(({ owner }) => owner);
}

const reaches = (cell: Record<'row' | 'col' | 'rows' | 'cols', number>, row: number, col: number) =>
  row >= cell.row && row < cell.row + cell.rows && col >= cell.col && col < cell.col + cell.cols;

/**
 * `marked` holds the owner of each marked-content id, from `firstId` on. Gives the element of each, and the owners that
 * got a place in the document.
 */
export function addPageElements(
  tree: TreeBuilder,
  page: PDFPage,
  marked: readonly SpanOwner[],
  layout: PageLayout,
  firstId = 0,
): { owners: SpanOwner[]; elements: PDFRef[] } {
  const { context } = page.doc;
  const indicesByOwner = groupBy(marked.keys(), (index) => ownerKey(marked[index]));
  const elements: PDFRef[] = [];

  const addContent = (parent: Group, owner: SpanOwner, spans: Record<string, number> = {}): Group => {
    const indices = indicesByOwner.get(ownerKey(owner)) ?? [];
    const ids = indices.map((index) => firstId + index);
    const role = roleOf(owner, layout);
    const isBare = ids.length === 1 && parent === tree.document;
    const kids = context.obj(ids);
    const { ref, dict } = tree.addElement(parent, role, isBare ? PDFNumber.of(ids[0]) : kids, page);
    const attributes = { ...(role === 'TH' && { Scope: 'Column' }), ...spans };
    if (Object.keys(attributes).length > 0) dict.set(pdfName('A'), context.obj({ O: 'Table', ...attributes }));
    for (const index of indices) elements[index] = ref;
    return { ref, kids };
  };

  const addTable = (table: number) => {
    const { rows, columns, placed } = layout.tables[table];
    const group = tree.addGroup(tree.document, 'Table');
    for (const row of rows.keys()) {
      const line = tree.addGroup(group, 'TR');
      for (const col of columns.keys()) {
        const cell = placed?.find((other) => other.row === row && other.col === col);
        // One that reaches across several places leaves none for the others; a gap in the drawing is an empty cell.
        if (placed && !cell && placed.some((other) => reaches(other, row, col))) continue;
        const spans = {
          ...(cell && cell.cols > 1 && { ColSpan: cell.cols }),
          ...(cell && cell.rows > 1 && { RowSpan: cell.rows }),
        };
        addContent(line, { kind: 'cell', table, row, col }, spans);
      }
    }
  };

  const owners = inReadingOrder(marked, layout);
  let lists = new NestedLists(tree);
  for (const owner of owners) {
    const block = layout.blocks[blockOfOwner(owner) ?? -1];
    if (block && roleOf(owner, layout) === 'LBody') {
      lists.add(block, (item) => addContent(item, owner));
      continue;
    }
    lists = new NestedLists(tree);
    if (owner.kind === 'cell') addTable(owner.table);
    else addContent(tree.document, owner);
  }
  return { owners, elements };
}
