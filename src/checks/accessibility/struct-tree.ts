/** The one walk over a document's tags, with their types mapped to the standard ones. */

import { PDFArray, PDFDict, type PDFDocument, type PDFObject, PDFRef } from '@cantoo/pdf-lib';
import { resolveObject } from '../../pdf/object-readers.ts';
import { dictAt, entryAt, hasName, nameAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { DEEPEST_TAG } from '../../pdf/objects/tag-tree.ts';
import { isTagged, statedText, textAt } from '../catalog-readers.ts';
import { STANDARD_STRUCTURE_TYPES } from '../structure-tables.ts';

export interface StructNode {
  dict: PDFDict;
  /** Absent for an element that is written inside its parent. */
  ref?: PDFRef;
  /** After role mapping. */
  type: string;
  /** As written, or `NAMELESS`. */
  raw: string;
  parent?: StructNode;
  kids: StructNode[];
}

export interface StructTree {
  root?: PDFDict;
  /** Parents before their children. */
  elems: StructNode[];
  /** As written. */
  unknownTypes: Set<string>;
  /** Marks for content and comments that don't say that they are some; strict readers take them for tags. */
  untypedMarks: PDFDict[];
  /** Whether some element was reached twice. */
  cycles: boolean;
}

/** Stands for the type of an element that names none. */
export const NAMELESS = '(ohne Art)';

const MAX_MAPPING_STEPS = 10;

/** Names may lead to one another before one has a fixed meaning. */
export function mapRole(roles: PDFDict | undefined, raw: string): string {
  let type = raw;
  for (let step = 0; step < MAX_MAPPING_STEPS && !STANDARD_STRUCTURE_TYPES.has(type); step++) {
    type = textAt(roles, type) ?? type;
  }
  return type;
}

/** Marks for content and comments may lack their own type, but say what they lead to. */
const isElement = (dict: PDFDict) =>
  (!dict.has(pdfName('Type')) || hasName(dict, 'Type', 'StructElem')) &&
  !dict.has(pdfName('MCID')) &&
  !dict.has(pdfName('Obj'));

export function walkStructTree(doc: PDFDocument): StructTree {
  const root = dictAt(doc.catalog, 'StructTreeRoot');
  const tree: StructTree = { root, elems: [], unknownTypes: new Set(), untypedMarks: [], cycles: false };
  const roles = dictAt(root, 'RoleMap');
  const seen = new Set<PDFDict>();
  const openLists = new Set<PDFArray>();

  const visit = (value: PDFObject | undefined, parent: StructNode | undefined, depth: number) => {
    const object = resolveObject(doc, value);
    if (depth > DEEPEST_TAG) return;
    if (object instanceof PDFArray) {
      if (openLists.has(object)) tree.cycles = true;
      else {
        openLists.add(object);
        for (const item of object.asArray()) visit(item, parent, depth);
        openLists.delete(object);
      }
    }
    if (!(object instanceof PDFDict) || hasName(object, 'Type', 'MCR') || hasName(object, 'Type', 'OBJR')) return;
    const raw = textAt(object, 'S') || (isElement(object) ? NAMELESS : undefined);
    if (!raw) {
      if (!nameAt(object, 'Type')) tree.untypedMarks.push(object);
      return;
    }
    if (seen.has(object)) {
      tree.cycles = true;
      return;
    }
    seen.add(object);
    const type = mapRole(roles, raw);
    if (!STANDARD_STRUCTURE_TYPES.has(type)) tree.unknownTypes.add(raw);
    const node = { dict: object, ref: value instanceof PDFRef ? value : undefined, type, raw, parent, kids: [] };
    parent?.kids.push(node);
    tree.elems.push(node);
    visit(object.get(pdfName('K')), node, depth + 1);
  };
  visit(root?.get(pdfName('K')), undefined, 0);
  return tree;
}

export function elementsOfType({ elems }: StructTree, wanted: string): StructNode[] {
  return elems.filter(({ type }) => type === wanted);
}

/** These only group: for their parents and children it is as if they weren't there. */
const GROUPING: ReadonlySet<string> = new Set(['Div', 'Part', 'NonStruct']);

export function ownerOf({ parent }: StructNode): StructNode | undefined {
  return parent && GROUPING.has(parent.type) ? ownerOf(parent) : parent;
}

export const membersOf = ({ kids }: StructNode): StructNode[] =>
  kids.flatMap((kid) => (GROUPING.has(kid.type) ? membersOf(kid) : [kid]));

/** Whether the element or one around it says which language its texts are in. */
export function namesLanguage(element: PDFDict | undefined, depth = 0): boolean {
  if (!element || depth > DEEPEST_TAG) return false;
  return textAt(element, 'Lang') !== undefined || namesLanguage(dictAt(element, 'P'), depth + 1);
}

/** Through the tags around it, as each names its own. */
export function hangsInTree(element: PDFDict | undefined, depth = 0): boolean {
  if (!element || depth > DEEPEST_TAG) return false;
  return hasName(element, 'Type', 'StructTreeRoot') || hangsInTree(dictAt(element, 'P'), depth + 1);
}

export const isHeadingLevel = (type: string) => /^H[1-6]$/.test(type);

/** An empty replacement text is one too: it says that there is nothing to read. */
export function lacksAlt({ dict }: StructNode): boolean {
  return !statedText(dict, 'Alt')?.trim() && !entryAt(dict, 'ActualText');
}

export interface TagSummary {
  /** Has a tree and says so. */
  tagged: boolean;
  hasTree: boolean;
  figures: number;
  figuresWithoutAlt: number;
  /** Those among them with a text that consists of blanks, which satisfies PDF/UA but nobody who listens. */
  figuresWithBlankAlt: number;
  headings: number;
  tables: number;
}

export function summarizeTags(doc: PDFDocument, tree = walkStructTree(doc)): TagSummary {
  const figures = elementsOfType(tree, 'Figure');
  return {
    tagged: isTagged(doc),
    hasTree: tree.root !== undefined,
    figures: figures.length,
    figuresWithoutAlt: figures.filter(lacksAlt).length,
    figuresWithBlankAlt: figures.filter((figure) => lacksAlt(figure) && statedText(figure.dict, 'Alt')).length,
    headings: tree.elems.filter(({ type }) => /^H\d?$/.test(type)).length,
    tables: elementsOfType(tree, 'Table').length,
  };
}
