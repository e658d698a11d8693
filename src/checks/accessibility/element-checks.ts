/** The checks of how tags stand to each other and to the annotations. `structure-checks.ts` lists them. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { listWithMore } from '../../formats/list-text.ts';
import { flattenNumberTree, resolveDict } from '../../pdf/object-readers.ts';
import { dictAt, nameAt, numberAt } from '../../pdf/objects/dict-entries.ts';
import { readStructAttribute, textAt } from '../catalog-readers.ts';
import { annotationTag } from '../structure-tables.ts';
import { fail, type Outcome, pass, repairable, warn } from './check-item.ts';
import { annotationsOf } from './links-and-fields.ts';
import { elementsOfType, isHeadingLevel, type StructNode, type StructTree } from './struct-tree.ts';

const listProblems = (problems: Iterable<string>) => fail(`${listWithMore([...new Set(problems)], 4)}.`);

export function headingLevels({ elems }: StructTree): number[] {
  return elems.filter(({ type }) => isHeadingLevel(type)).map(({ type }) => Number(type[1]));
}

export function checkHeadings(tree: StructTree): Outcome | undefined {
  const levels = headingLevels(tree);
  if (levels.length === 0) return undefined;
  if (levels[0] !== 1) return fail(`Die erste Überschrift ist H${levels[0]}, nicht H1.`);
  const skips = levels
    .slice(1)
    .flatMap((level, index) => (level > levels[index] + 1 ? [`H${levels[index]} → H${level}`] : []));
  if (skips.length > 0) return fail(`Ebenen werden übersprungen: ${listWithMore(skips)}.`);
  return pass(`${levels.length} Überschriften in lückenloser Folge.`);
}

const NESTED_TYPES = new Set(['Table', 'TR', 'TH', 'TD', 'L', 'LI', 'Lbl', 'LBody', 'TOC', 'TOCI']);
const ROW_GROUPS = ['THead', 'TBody', 'TFoot'];

const PLACES = [
  { types: ['TR'], parents: ['Table', ...ROW_GROUPS], place: 'einer Tabelle' },
  { types: ['TH', 'TD'], parents: ['TR'], place: 'einer Zeile (TR)' },
  { types: ROW_GROUPS, parents: ['Table'], place: 'einer Tabelle' },
  { types: ['LI'], parents: ['L'], place: 'einer Liste (L)' },
  { types: ['Lbl', 'LBody'], parents: ['LI', 'L', 'TOCI', 'BibEntry', 'Note'], place: 'eines Listeneintrags (LI)' },
  { types: ['TOCI'], parents: ['TOC'], place: 'eines Inhaltsverzeichnisses (TOC)' },
];

const LOOSE_LIST_ITEM = 'Listeneintrag (LI) mit anderem Inhalt als Lbl und LBody';

const CONTENTS = [
  { type: 'L', kids: ['LI', 'Caption', 'L'], problem: 'Liste (L) mit anderem Inhalt als Einträgen (LI)' },
  { type: 'Table', kids: ['TR', ...ROW_GROUPS, 'Caption'], problem: 'Tabelle mit anderem Inhalt als Zeilen' },
  { type: 'TR', kids: ['TH', 'TD'], problem: 'Tabellenzeile (TR) mit anderem Inhalt als Zellen' },
  { type: 'LI', kids: ['Lbl', 'LBody'], problem: LOOSE_LIST_ITEM },
  ...ROW_GROUPS.map((type) => ({ type, kids: ['TR'], problem: `${type} mit anderem Inhalt als Zeilen` })),
  { type: 'TOC', kids: ['TOC', 'TOCI', 'Caption'], problem: 'Verzeichnis (TOC) mit anderem Inhalt als Einträgen' },
];

function nestingProblem({ type, parent, kids }: StructNode): string[] {
  const allowed = PLACES.find(({ types }) => types.includes(type));
  if (allowed && !allowed.parents.includes(parent?.type ?? '')) return [`${type} außerhalb ${allowed.place}`];
  const content = CONTENTS.find((rule) => rule.type === type);
  return content && kids.some((kid) => !content.kids.includes(kid.type)) ? [content.problem] : [];
}

export const rowsOf = (table: StructNode) => partsOf(table).filter(({ type }) => type === 'TR');

/** Each cell takes the next free place in its row and reaches from there over further ones. */
function layOut(doc: PDFDocument, rows: readonly StructNode[]) {
  const taken = rows.map(() => new Set<number>());
  let overlaps = false;
  for (const [index, row] of rows.entries()) {
    let column = 0;
    for (const { dict } of row.kids) {
      const span = (key: string) => Math.max(1, Number(readStructAttribute(doc, dict, key) ?? 1) || 1);
      while (taken[index].has(column)) column++;
      const [across, down] = [Math.min(span('ColSpan'), MOST_COLUMNS), Math.min(span('RowSpan'), rows.length - index)];
      for (const reached of taken.slice(index, index + down))
        for (let at = column; at < column + across; at++) {
          overlaps ||= reached.has(at);
          reached.add(at);
        }
      column += across;
    }
  }
  return { widths: taken.map((places) => places.size), overlaps };
}

const MOST_COLUMNS = 1000;

export const rowWidths = (doc: PDFDocument, rows: readonly StructNode[]) => layOut(doc, rows).widths;

const hasUnevenRows = (doc: PDFDocument, table: StructNode) => new Set(rowWidths(doc, rowsOf(table))).size > 1;

/** Head and foot rows only make sense beside a body, and a table has one caption at most, at its edge. */
function hasMisplacedParts({ kids }: StructNode): boolean {
  const count = (type: string) => kids.filter((kid) => kid.type === type).length;
  const caption = kids.findIndex(({ type }) => type === 'Caption');
  return (
    count('THead') > 1 ||
    count('TFoot') > 1 ||
    (count('THead') + count('TFoot') > 0 && count('TBody') === 0) ||
    count('Caption') > 1 ||
    (caption > 0 && caption < kids.length - 1)
  );
}

export function checkNesting(doc: PDFDocument, tree: StructTree): Outcome | undefined {
  const { elems } = tree;
  if (!elems.some(({ type }) => NESTED_TYPES.has(type))) return undefined;
  const problems = elems.flatMap(nestingProblem);
  if (elementsOfType(tree, 'Table').some((table) => layOut(doc, rowsOf(table)).overlaps))
    problems.push('Tabelle mit Zellen, die ineinander reichen');
  const others = problems.filter((problem) => problem !== LOOSE_LIST_ITEM).length;
  if (elementsOfType(tree, 'Table').some((table) => hasUnevenRows(doc, table)))
    problems.push('Tabelle mit ungleich langen Zeilen');
  const isMisplaced = elementsOfType(tree, 'Table').some(hasMisplacedParts);
  if (isMisplaced) problems.push('Tabelle mit falsch gesetzten Teilen');
  if (problems.length > 0 && others === 0 && !isMisplaced) return repairable(listProblems(problems));
  return problems.length > 0
    ? listProblems(problems)
    : pass('Tabellen, Listen und Verzeichnisse sind richtig verschachtelt.');
}

/** Everything in a table apart from what belongs to a table inside it. */
function partsOf(node: StructNode, found: StructNode[] = []): StructNode[] {
  for (const kid of node.kids) {
    if (kid.type === 'Table') continue;
    found.push(kid);
    partsOf(kid, found);
  }
  return found;
}

export function checkScope(doc: PDFDocument, tree: StructTree): Outcome | undefined {
  const tables = elementsOfType(tree, 'Table');
  if (tables.length === 0) return undefined;
  let [total, missing] = [0, 0];
  for (const table of tables) {
    const cells = partsOf(table);
    const heads = cells.filter(({ type }) => type === 'TH');
    total += heads.length;
    if (cells.some(({ type, dict }) => type === 'TD' && readStructAttribute(doc, dict, 'Headers'))) continue;
    missing += heads.filter(({ dict }) => !readStructAttribute(doc, dict, 'Scope')).length;
  }
  if (total === 0) {
    const advice =
      'Für Datentabellen braucht es Köpfe; eine Tabelle nur für das Layout sollte nicht als Tabelle getaggt sein.';
    return { ...warn(`Tabellen ohne Kopfzellen (TH). ${advice}`), rule: 'WCAG 1.3.1' };
  }
  if (missing === 0) return pass('Alle Kopfzellen nennen ihren Bereich.');
  return repairable(
    fail(`${missing} von ${total} Kopfzellen (TH) sagen nicht, ob sie für Zeile oder Spalte stehen (Scope).`),
  );
}

const HIDDEN = 2;

export function checkAnnotations(doc: PDFDocument, { root, elems }: StructTree): Outcome | undefined {
  const parents = flattenNumberTree(doc, dictAt(root, 'ParentTree'));
  const types = new Map(elems.map(({ dict, type }) => [dict, type]));
  const problems: string[] = [];
  let count = 0;
  for (const [index, page] of doc.getPages().entries()) {
    for (const annotation of annotationsOf(page)) {
      const subtype = nameAt(annotation, 'Subtype') ?? 'Annot';
      const expected = annotationTag(subtype);
      if (!expected || (numberAt(annotation, 'F') ?? 0) & HIDDEN) continue;
      count++;
      const report = (problem: string) => problems.push(`${subtype} auf Seite ${index + 1} ${problem}`);
      const element = resolveDict(doc, parents.get(numberAt(annotation, 'StructParent') ?? Number.NaN));
      if (!element) {
        report('ist nicht im Tag-Baum');
        continue;
      }
      const type = types.get(element) ?? textAt(element, 'S') ?? '?';
      if (type !== expected) report(`steht in ${type}, nicht in ${expected}`);
      if (expected === 'Annot' && !textAt(annotation, 'Contents') && !textAt(element, 'Alt'))
        report('hat keine Beschreibung');
    }
  }
  if (count === 0) return undefined;
  if (problems.length > 0) return listProblems(problems);
  return pass(
    count === 1
      ? 'Der Eintrag steht im Tag-Baum am richtigen Platz.'
      : `Alle ${count} stehen im Tag-Baum am richtigen Platz.`,
  );
}
