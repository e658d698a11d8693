/** The checks of how tags stand to each other and to the annotations. `structure-checks.ts` lists them. */

import { type PDFDocument, PDFName } from '@cantoo/pdf-lib';
import { listWithMore } from '../../formats/list-text.ts';
import { entryAt, itemsOf, nameAt } from '../../pdf/objects/dict-entries.ts';
import { decodePdfText } from '../../pdf/pdf-strings.ts';
import { readStructAttribute, statedText, textAt } from '../catalog-readers.ts';
import { annotationTag } from '../structure-tables.ts';
import { fail, type Outcome, pass, repairable, warn } from './check-item.ts';
import { annotationElements, annotationsOf, isOutOfSight } from './links-and-fields.ts';
import { elementsOfType, isHeadingLevel, membersOf, ownerOf, type StructNode, type StructTree } from './struct-tree.ts';

/**
 * Many elements with the same fault give the same text, and the set keeps it once, in the order of
 * first appearance.
 */
const listProblems = (problems: Iterable<string>) => fail(`${listWithMore([...new Set(problems)], 4)}.`);

/**
 * The second character of the type is the level, so "H3" gives 3. The order is that of `elems`,
 * which `checkHeadings` relies on to compare neighbours.
 */
export function headingLevels({ elems }: StructTree): number[] {
  return elems.filter(({ type }) => isHeadingLevel(type)).map(({ type }) => Number(type[1]));
}

/**
 * Without any numbered heading it gives undefined, and `runChecks` then leaves the line out
 * instead of passing it.
 */
export function checkHeadings(tree: StructTree): Outcome | undefined {
  const levels = headingLevels(tree);
  if (levels.length === 0) return undefined;
  if (levels[0] !== 1) return fail(`Die erste Überschrift ist H${levels[0]}, nicht H1.`);
  // `slice(1)` shifts the index by one, so `levels[index]` is the heading before `level`. For 1,
  // 2, 4 the last step compares 4 with 2 + 1 and reports "H2 → H4". Going back up, as from 4 to 2,
  // is allowed over any distance.
  const skips = levels
    .slice(1)
    .flatMap((level, index) => (level > levels[index] + 1 ? [`H${levels[index]} → H${level}`] : []));
  if (skips.length > 0) return fail(`Ebenen werden übersprungen: ${listWithMore(skips)}.`);
  return pass(`${levels.length} Überschriften in lückenloser Folge.`);
}

const ROW_GROUPS = ['THead', 'TBody', 'TFoot'];
const NESTED_TYPES = new Set(['Table', ...ROW_GROUPS, 'TR', 'TH', 'TD', 'L', 'LI', 'Lbl', 'LBody', 'TOC', 'TOCI']);

/**
 * A type listed here must have one of `parents` as its owner. `place` completes the German
 * sentence in `nestingProblem`, so it has to stay in the genitive.
 */
const PLACES = [
  { types: ['TR'], parents: ['Table', ...ROW_GROUPS], place: 'einer Tabelle' },
  { types: ['TH', 'TD'], parents: ['TR'], place: 'einer Zeile (TR)' },
  { types: ROW_GROUPS, parents: ['Table'], place: 'einer Tabelle' },
  { types: ['LI'], parents: ['L'], place: 'einer Liste (L)' },
  { types: ['LBody'], parents: ['LI'], place: 'eines Listeneintrags (LI)' },
  { types: ['TOCI'], parents: ['TOC'], place: 'eines Inhaltsverzeichnisses (TOC)' },
];

/**
 * `checkNesting` compares problems with this very text to tell whether a repair can be offered, so
 * both places must use the constant.
 */
const LOOSE_LIST_ITEM = 'Listeneintrag (LI) mit anderem Inhalt als Lbl und LBody';

const CONTENTS = [
  { type: 'L', kids: ['LI', 'Caption', 'L'], problem: 'Liste (L) mit anderem Inhalt als Einträgen (LI)' },
  { type: 'Table', kids: ['TR', ...ROW_GROUPS, 'Caption'], problem: 'Tabelle mit anderem Inhalt als Zeilen' },
  { type: 'TR', kids: ['TH', 'TD'], problem: 'Tabellenzeile (TR) mit anderem Inhalt als Zellen' },
  { type: 'LI', kids: ['Lbl', 'LBody'], problem: LOOSE_LIST_ITEM },
  ...ROW_GROUPS.map((type) => ({ type, kids: ['TR'], problem: `${type} mit anderem Inhalt als Zeilen` })),
  { type: 'TOC', kids: ['TOC', 'TOCI', 'Caption'], problem: 'Verzeichnis (TOC) mit anderem Inhalt als Einträgen' },
];

/**
 * Gives one problem at most, and a wrong place hides wrong content. An element without an owner
 * compares as an empty type, which is in no list of parents. A TD right below a Table is reported
 * as outside a row.
 */
function nestingProblem(node: StructNode): string[] {
  const { type } = node;
  const allowed = PLACES.find(({ types }) => types.includes(type));
  if (allowed && !allowed.parents.includes(ownerOf(node)?.type ?? '')) return [`${type} außerhalb ${allowed.place}`];
  const content = CONTENTS.find((rule) => rule.type === type);
  return content && membersOf(node).some((kid) => !content.kids.includes(kid.type)) ? [content.problem] : [];
}

/**
 * Includes the rows inside THead, TBody and TFoot, since `partsOf` descends into them, but not
 * those of a table within a cell.
 */
export const rowsOf = (table: StructNode) => partsOf(table).filter(({ type }) => type === 'TR');

interface PlacedCell {
  cell: StructNode;
  row: number;
  column: number;
  /** How many rows and columns it takes up. Some programs state none. */
  down: number;
  across: number;
}

/** Each cell takes the next free place in its row and reaches from there over further ones, if need be below the table. */
function layOut(doc: PDFDocument, rows: readonly StructNode[]) {
  // One set of occupied columns for each row. It grows when a RowSpan reaches below the last row,
  // so it can end up longer than `rows`.
  const taken = rows.map(() => new Set<number>());
  const cells: PlacedCell[] = [];
  let overlaps = false;
  for (const [row, node] of rows.entries()) {
    let column = 0;
    for (const cell of membersOf(node)) {
      // A missing or unreadable span counts as 1, and others are held between 0 and `MOST_PLACES`.
      // A cell with a span of 0 is still listed in `cells` but occupies nothing.
      const span = (key: string) => {
        const stated = Number(readStructAttribute(doc, cell.dict, key, 'Table') ?? 1);
        return Number.isNaN(stated) ? 1 : Math.min(Math.max(0, stated), MOST_PLACES);
      };
      // Passes over places that a RowSpan from above has claimed. If the first cell of row 0 has
      // RowSpan 2, the first cell of row 1 starts in column 1.
      while (taken[row].has(column)) column++;
      const [across, down] = [span('ColSpan'), span('RowSpan')];
      for (let reached = row; reached < row + down; reached++) {
        taken[reached] ??= new Set();
        for (let at = column; at < column + across; at++) {
          // Has to be asked before the place is added, or each cell would overlap itself. Only the
          // start of a cell is sure to be free: if column 1 is claimed from above, a cell with
          // ColSpan 2 that starts in column 0 runs into it.
          overlaps ||= taken[reached].has(at);
          taken[reached].add(at);
        }
      }
      cells.push({ cell, row, column, down, across });
      column += across;
    }
  }
  return { widths: taken.map((places) => places.size), overlaps, cells };
}

/**
 * Bounds the loops in `layOut`, which visit each place that a cell covers. A file may state a span
 * of a billion.
 */
const MOST_PLACES = 1000;

export const placedCells = (doc: PDFDocument, table: StructNode) => layOut(doc, rowsOf(table)).cells;

/** One for each row, and for those that cells claim below the last. */
export const rowWidths = (doc: PDFDocument, rows: readonly StructNode[]) => layOut(doc, rows).widths;

/** The first row counts; a later one without any cell says nothing. */
function hasUnevenRows(doc: PDFDocument, table: StructNode): boolean {
  // Places claimed from above count towards the width, so a row with one cell beside a RowSpan is
  // 2 wide. A span that reaches below the last row adds a row here: widths of 3, 3 and 1 are
  // uneven.
  const [first, ...others] = rowWidths(doc, rowsOf(table));
  return others.some((width) => width > 0 && width !== first);
}

/** Head and foot rows only make sense beside a body, and a table has one caption at most, at its edge. */
function hasMisplacedParts(table: StructNode): boolean {
  const kids = membersOf(table);
  const count = (type: string) => kids.filter((kid) => kid.type === type).length;
  // The index is -1 without a caption and 0 for one at the start, and neither is above 0. Among
  // four kids only the places 1 and 2 are wrong.
  const caption = kids.findIndex(({ type }) => type === 'Caption');
  return (
    count('THead') > 1 ||
    count('TFoot') > 1 ||
    (count('THead') + count('TFoot') > 0 && count('TBody') === 0) ||
    count('Caption') > 1 ||
    (caption > 0 && caption < kids.length - 1)
  );
}

/**
 * Stricter than for tables: a caption at the end counts as late, and so does a second one.
 */
const hasLateCaption = (list: StructNode) => membersOf(list).some(({ type }, index) => index > 0 && type === 'Caption');

export function checkNesting(doc: PDFDocument, tree: StructTree): Outcome | undefined {
  const { elems } = tree;
  if (!elems.some(({ type }) => NESTED_TYPES.has(type))) return undefined;
  const problems = elems.flatMap(nestingProblem);
  if ([...elementsOfType(tree, 'L'), ...elementsOfType(tree, 'TOC')].some(hasLateCaption))
    problems.push('Liste oder Verzeichnis mit einer Beschriftung (Caption), die nicht am Anfang steht');
  if (elementsOfType(tree, 'Table').some((table) => layOut(doc, rowsOf(table)).overlaps))
    problems.push('Tabelle mit Zellen, die ineinander reichen');
  // Counted before the uneven rows are added, so that these don't stand in the way of a repair.
  // Loose list items with uneven rows leave 0 others and stay repairable, while a single TD
  // outside a row makes it 1. Misplaced parts are added later too, but `isMisplaced` rules the
  // repair out for them.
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
  // Only kids are tested for being a table, so the table that the search starts from is searched
  // itself. Each part comes before its own kids, which keeps rows in document order.
  for (const kid of node.kids) {
    if (kid.type === 'Table') continue;
    found.push(kid);
    partsOf(kid, found);
  }
  return found;
}

/** As strict readers take it: only a name counts. */
export const scopeOf = (doc: PDFDocument, { dict }: StructNode): string | undefined => {
  const scope = readStructAttribute(doc, dict, 'Scope', 'Table');
  return scope instanceof PDFName ? scope.decodeText() : undefined;
};

/** Whether each data cell finds a head, by its names or above and left of it by their scope. */
function areHeadsFound(doc: PDFDocument, table: StructNode): boolean {
  const cells = placedCells(doc, table);
  const heads = cells.filter(({ cell }) => cell.type === 'TH');
  // `Headers` refers to heads by their ID. Only heads of the same table are gathered, so a name
  // from another table isn't found.
  const names = new Set(heads.map(({ cell }) => decodePdfText(entryAt(cell.dict, 'ID'))));
  return cells.every((one) => {
    if (one.cell.type !== 'TD') return true;
    const named = itemsOf(readStructAttribute(doc, one.cell.dict, 'Headers', 'Table')).map(decodePdfText);
    // A cell that names heads is judged by the names alone. One that is empty or unknown fails the
    // table, even where a head with a scope stands above.
    if (named.length > 0) return named.every((name) => name && names.has(name));
    return heads.some((head) => {
      const scope = scopeOf(doc, head.cell);
      // Only the first place of the data cell has to lie within the head's span. A head in column
      // 1 that is 2 across serves cells starting in columns 1 and 2 of later rows, but not in
      // column 3.
      const isAbove = head.row < one.row && head.column <= one.column && one.column < head.column + head.across;
      const isLeft = head.column < one.column && head.row <= one.row && one.row < head.row + head.down;
      return (isAbove && /^(Column|Both)$/.test(scope ?? '')) || (isLeft && /^(Row|Both)$/.test(scope ?? ''));
    });
  });
}

export function checkScope(doc: PDFDocument, tree: StructTree): Outcome | undefined {
  const tables = elementsOfType(tree, 'Table');
  if (tables.length === 0) return undefined;
  let [total, missing] = [0, 0];
  for (const table of tables) {
    const heads = partsOf(table).filter(({ type }) => type === 'TH');
    total += heads.length;
    const bare = heads.filter((head) => !scopeOf(doc, head)).length;
    // Heads without a scope are excused when every data cell of their table finds a head in
    // another way, such as through `Headers`.
    if (bare > 0 && !areHeadsFound(doc, table)) missing += bare;
  }
  // The total is for all tables together, so this warning needs a document in which no table has a
  // head.
  if (total === 0) {
    const advice =
      'Für Datentabellen braucht es Köpfe; eine Tabelle nur für das Layout sollte nicht als Tabelle getaggt sein.';
    // `runChecks` spreads the outcome over the check, so this rule replaces the one from the table
    // of checks.
    return { ...warn(`Tabellen ohne Kopfzellen (TH). ${advice}`), rule: 'WCAG 1.3.1' };
  }
  if (missing === 0) return pass('Alle Kopfzellen nennen ihren Bereich.');
  return repairable(
    fail(`${missing} von ${total} Kopfzellen (TH) sagen nicht, ob sie für Zeile oder Spalte stehen (Scope).`),
  );
}

export function checkAnnotations(doc: PDFDocument, { elems }: StructTree): Outcome | undefined {
  const elementOf = annotationElements(doc);
  // Looked up by dictionary further down. An element that isn't among `elems` falls back to the
  // type in its own `S` entry.
  const types = new Map(elems.map(({ dict, type }) => [dict, type]));
  const problems: string[] = [];
  let count = 0;
  for (const [index, page] of doc.getPages().entries()) {
    for (const annotation of annotationsOf(page)) {
      const subtype = nameAt(annotation, 'Subtype') ?? 'Annot';
      const expected = annotationTag(subtype);
      const element = elementOf(annotation);
      if (isOutOfSight(page, annotation)) continue;
      // Two annotations of one subtype with the same problem on the same page give equal texts,
      // which `listProblems` merges.
      const report = (problem: string) => problems.push(`${subtype} auf Seite ${index + 1} ${problem}`);
      const isNamed = statedText(annotation, 'Contents') || statedText(element, 'Alt');
      // With no tag expected, none present and a description given, there is nothing to judge, so
      // it isn't counted either. If only such annotations exist, the check doesn't apply.
      if (!expected && !element && isNamed) continue;
      count++;
      if (!expected && !isNamed) report('hat keine Beschreibung');
      if (!expected && !element) continue;
      // Past the line above, a missing `expected` means that an element exists which shouldn't. A
      // TrapNet with an expected tag is refused whether or not it has an element.
      if (!expected || subtype === 'TrapNet') {
        report(expected ? 'ist in PDF/UA nicht erlaubt' : 'gehört nicht in den Tag-Baum');
        continue;
      }
      if (!element) {
        report('ist nicht im Tag-Baum');
        continue;
      }
      const type = types.get(element) ?? textAt(element, 'S') ?? '?';
      if (type !== expected) report(`steht in ${type}, nicht in ${expected}`);
      if (expected === 'Annot' && !isNamed) report('hat keine Beschreibung');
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
