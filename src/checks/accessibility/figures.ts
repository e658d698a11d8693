/** The figures and formulas of the structure tree and their alternative texts. */

import type { PDFDocument, PDFObject } from '@cantoo/pdf-lib';
import { dictAt, dictsAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { textAt } from '../catalog-readers.ts';
import { type StructNode, type StructTree, walkStructTree } from './struct-tree.ts';

export interface FigureEntry {
  /** Names the element in later versions of the file too. */
  ref: string;
  pageIndex: number;
  /** Empty when it has none. */
  alt: string;
  isFormula: boolean;
}

const described = ({ elems }: StructTree) => elems.filter(({ type }) => type === 'Figure' || type === 'Formula');

/** An element that is written inside its parent has no reference of its own, only its place there. */
function addressOf(node: StructNode, tree: StructTree): string {
  const { ref, parent } = node;
  if (ref) return ref.tag;
  return parent ? `${addressOf(parent, tree)}/${parent.kids.indexOf(node)}` : `/${tree.elems.indexOf(node)}`;
}

export function listFigures(doc: PDFDocument, tree = walkStructTree(doc)): FigureEntry[] {
  const pages = new Map<PDFObject | undefined, number>(doc.getPages().map(({ ref }, index) => [ref, index]));
  const pageOf = (node: StructNode | undefined): number => {
    if (!node) return 0;
    // Some programs name the page only in the reference to the content.
    const holders = [node.dict, dictAt(node.dict, 'K'), ...dictsAt(node.dict, 'K').slice(0, 1)];
    return (
      holders.map((dict) => pages.get(dict?.get(pdfName('Pg')))).find((index) => index !== undefined) ??
      pageOf(node.parent)
    );
  };
  return described(tree).map((node) => ({
    ref: addressOf(node, tree),
    pageIndex: pageOf(node),
    alt: textAt(node.dict, 'Alt') ?? '',
    isFormula: node.type === 'Formula',
  }));
}

/** `texts` by the `ref` of their figures. An empty text removes the one that stands. */
export function setFigureAlts(doc: PDFDocument, texts: ReadonlyMap<string, string>): void {
  const tree = walkStructTree(doc);
  const figures = new Map(described(tree).map((node) => [addressOf(node, tree), node.dict]));
  for (const [ref, text] of texts) {
    const figure = figures.get(ref);
    if (!figure) throw new Error('Die Abbildung wurde nicht gefunden.');
    if (text.trim()) figure.set(pdfName('Alt'), pdfText(text.trim()));
    else figure.delete(pdfName('Alt'));
  }
}
