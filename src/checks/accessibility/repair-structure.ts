/** Repairs of a document's tags that follow from the tags themselves. */

import { PDFArray, type PDFDict, type PDFDocument, type PDFObject, type PDFRef, PDFString } from '@cantoo/pdf-lib';
import { inherited } from '../../forms/fields/form-fields.ts';
import { asciiFileEntry } from '../../pdf/attachments/embedded-files.ts';
import { deleteEntries, dictAt, ensureDict, entryAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { walkDicts } from '../../pdf/objects/walk-dicts.ts';
import { decodePdfText, pdfText } from '../../pdf/pdf-strings.ts';
import { statedText } from '../catalog-readers.ts';
import { STANDARD_STRUCTURE_TYPES } from '../structure-tables.ts';
import { placedCells, rowsOf, rowWidths, scopeOf } from './element-checks.ts';
import { isLanguageTag } from './language-tag.ts';
import { annotationElements, boxesWithoutDescription } from './links-and-fields.ts';
import { isUnnamedField } from './mark-demands.ts';
import { elementsOfType, hangsInTree, NAMELESS, type StructNode, walkStructTree } from './struct-tree.ts';

function addKid({ dict }: StructNode, kid: PDFDict): PDFRef {
  const { context } = dict;
  const ref = context.register(kid);
  const kids = entryAt(dict, 'K');
  if (kids instanceof PDFArray) kids.push(ref);
  else dict.set(pdfName('K'), context.obj(kids ? [dict.get(pdfName('K'))!, ref] : [ref]));
  return ref;
}

/** Browsers put an inner list beside the text that it belongs to. */
function gatherListItems(doc: PDFDocument): void {
  for (const item of elementsOfType(walkStructTree(doc), 'LI')) {
    const stray = item.kids.filter(({ type, ref }) => ref && type !== 'Lbl' && type !== 'LBody');
    const kids = entryAt(item.dict, 'K');
    if (stray.length === 0 || !item.ref || !(kids instanceof PDFArray)) continue;
    const refs = new Set<PDFObject | undefined>(stray.map(({ ref }) => ref));
    item.dict.set(pdfName('K'), doc.context.obj(kids.asArray().filter((kid) => !refs.has(kid))));
    let body = item.kids.findLast(({ type }) => type === 'LBody');
    if (!body?.ref) {
      const dict = doc.context.obj({ Type: 'StructElem', S: 'LBody', P: item.ref });
      body = { ...item, dict, ref: addKid(item, dict), type: 'LBody' };
    }
    for (const { dict } of stray) dict.set(pdfName('P'), body.ref!);
    const own = entryAt(body.dict, 'K');
    const content = own instanceof PDFArray ? own.asArray() : own ? [body.dict.get(pdfName('K'))!] : [];
    body.dict.set(pdfName('K'), doc.context.obj([...content, ...stray.map(({ ref }) => ref!)]));
  }
}

/**
 * Some programs leave out the empty cells at the end of a row, let a cell reach below the last one, or say that it takes up
 * no column at all.
 */
function fillRows(doc: PDFDocument): void {
  for (const table of elementsOfType(walkStructTree(doc), 'Table')) {
    const rows = rowsOf(table);
    for (const { cell, row, down, across } of placedCells(doc, table)) {
      const isSound = down > 0 && across > 0 && row + down <= rows.length;
      if (isSound) continue;
      const size = doc.context.obj({
        O: 'Table',
        RowSpan: Math.min(Math.max(1, down), rows.length - row),
        ColSpan: Math.max(1, across),
      });
      const own = entryAt(cell.dict, 'A');
      const others = own instanceof PDFArray ? own.asArray() : own ? [cell.dict.get(pdfName('A'))!] : [];
      // The first one counts.
      cell.dict.set(pdfName('A'), doc.context.obj([size, ...others]));
    }
    const widths = rowWidths(doc, rows);
    const widest = Math.max(...widths);
    for (const [index, row] of rows.entries()) {
      if (!row.ref) continue;
      for (let missing = widest - widths[index]; missing > 0; missing--)
        addKid(row, doc.context.obj({ Type: 'StructElem', S: 'TD', P: row.ref }));
    }
  }
}

export function repairNesting(doc: PDFDocument): void {
  gatherListItems(doc);
  fillRows(doc);
}

/** The words of programs for standard tags. */
const SYNONYMS: Record<string, string> = {
  Article: 'Art',
  Section: 'Sect',
  Paragraph: 'P',
  Heading: 'H1',
  Image: 'Figure',
  Picture: 'Figure',
  List: 'L',
  ListItem: 'LI',
  Row: 'TR',
  Cell: 'TD',
  Footnote: 'Note',
  Textbox: 'Sect',
};

/** What is around other tags is a part of the document, what is around content a paragraph. */
function fittingType(nodes: readonly StructNode[]): string {
  if (nodes.some(({ kids }) => kids.length > 0)) return 'Div';
  return nodes.some(({ parent }) => /^(P|H\d?|Span|TD|TH|LBody)$/.test(parent?.type ?? '')) ? 'Span' : 'P';
}

/** Own tags are led to standard ones, and those without a name get one. */
export function mapOwnTypes(doc: PDFDocument): void {
  const { root, elems, unknownTypes } = walkStructTree(doc);
  if (!root) return;
  for (const node of elems) if (node.raw === NAMELESS) node.dict.set(pdfName('S'), pdfName(fittingType([node])));
  unknownTypes.delete(NAMELESS);
  if (unknownTypes.size === 0) return;
  const roles = ensureDict(root, 'RoleMap');
  for (const raw of unknownTypes)
    roles.set(pdfName(raw), pdfName(SYNONYMS[raw] ?? fittingType(elems.filter((node) => node.raw === raw))));
}

/** A head cell in the first row, or in a row of such cells, stands for its column. */
export function scopeHeads(doc: PDFDocument): void {
  for (const table of elementsOfType(walkStructTree(doc), 'Table'))
    for (const [index, { kids }] of rowsOf(table).entries())
      for (const cell of kids) {
        const { dict, type } = cell;
        if (type !== 'TH' || scopeOf(doc, cell)) continue;
        const isHeadRow = index === 0 || kids.every((one) => one.type === 'TH');
        const scope = doc.context.obj({ O: 'Table', Scope: isHeadRow ? 'Column' : 'Row' });
        const attributes = entryAt(dict, 'A');
        if (attributes instanceof PDFArray) attributes.push(scope);
        else dict.set(pdfName('A'), attributes ? doc.context.obj([dict.get(pdfName('A'))!, scope]) : scope);
      }
}

/** A mere mention of another file needs no names. */
export const isEmbeddedFile = (dict: PDFDict) => dictAt(dict, 'EF') !== undefined;

export function nameFiles(doc: PDFDocument): void {
  walkDicts(doc, (file) => {
    if (!isEmbeddedFile(file)) return;
    const name = decodePdfText(entryAt(file, 'UF')) || decodePdfText(entryAt(file, 'F')) || 'Anlage';
    if (!statedText(file, 'F')) file.set(pdfName('F'), asciiFileEntry(name));
    if (!statedText(file, 'UF')) file.set(pdfName('UF'), pdfText(name));
  });
}

/** Those that the form doesn't list have no other place for a description than their tag. */
function nameFields(doc: PDFDocument): void {
  const elementOf = annotationElements(doc);
  for (const box of boxesWithoutDescription(doc))
    elementOf(box)?.set(pdfName('Alt'), pdfText(decodePdfText(inherited(box, 'T')).trim() || 'Formularfeld'));
}

/** Each tag names the one around it, and each mark says what it is: else content isn't found in the tree. */
export function linkTags(doc: PDFDocument): void {
  const { root, elems, untypedMarks } = walkStructTree(doc);
  root?.set(pdfName('Type'), pdfName('StructTreeRoot'));
  for (const mark of untypedMarks) mark.set(pdfName('Type'), pdfName(entryAt(mark, 'Obj') ? 'OBJR' : 'MCR'));
  for (const { dict, parent } of elems) {
    const above = parent ? parent.ref : doc.catalog.get(pdfName('StructTreeRoot'));
    if (!hangsInTree(dict) && above) dict.set(pdfName('P'), above);
  }
}

/** What nobody sees and the mark asks for all the same. */
export function tidyStructure(doc: PDFDocument): void {
  linkTags(doc);
  const { root, elems } = walkStructTree(doc);
  const roles = dictAt(root, 'RoleMap');
  // A standard tag means what it means; word processors map it to itself.
  for (const key of roles?.keys() ?? []) if (STANDARD_STRUCTURE_TYPES.has(key.decodeText())) roles!.delete(key);
  for (const { dict } of elems)
    if (entryAt(dict, 'Lang') && !isLanguageTag(decodePdfText(entryAt(dict, 'Lang')))) deleteEntries(dict, 'Lang');
  for (const node of elems)
    if (isUnnamedField(doc, node)) node.dict.set(pdfName('A'), doc.context.obj({ O: 'PrintField', Role: 'tv' }));

  nameFields(doc);

  const ids = new Set(elems.map(({ dict }) => decodePdfText(entryAt(dict, 'ID'))));
  const seen = new Set<string>();
  const named: [string, StructNode][] = [];
  for (const node of elems.filter(({ type }) => type === 'Note')) {
    const id = decodePdfText(entryAt(node.dict, 'ID'));
    if (id && !seen.has(id)) {
      seen.add(id);
      continue;
    }
    let number = named.length + 1;
    while (ids.has(`note${number}`)) number++;
    ids.add(`note${number}`);
    node.dict.set(pdfName('ID'), PDFString.of(`note${number}`));
    named.push([`note${number}`, node]);
  }
  // Readers find an element by its name there; others are listed already or never looked up.
  if (root && named.length > 0 && !entryAt(root, 'IDTree')) {
    const names = named
      .sort(([a], [b]) => (a < b ? -1 : 1))
      .flatMap(([id, { ref }]) => (ref ? [PDFString.of(id), ref] : []));
    root.set(pdfName('IDTree'), doc.context.obj({ Names: names }));
  }
}
