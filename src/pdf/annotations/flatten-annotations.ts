/** Makes annotations and widgets part of their page. Taking fields out of the form is left to the caller. */

import { PDFArray, PDFDict, type PDFDocument, type PDFPage } from '@cantoo/pdf-lib';
import { preparePageDrawing } from '../content/page-content.ts';
import { cmOperator, type Matrix, multiplyMatrix, translateMatrix } from '../geometry/matrix.ts';
import { dictAt, ensureDict, entryAt, hasName, numberArray, pdfName } from '../objects/dict-entries.ts';
import { ensureOwnResources, ensurePageResources, uniqueResourceName } from '../resources/stream-content.ts';
import {
  ANNOT_FLAGS,
  annotFlags,
  appearanceMatrix,
  appearanceStreamOf,
  isPrintableAnnot,
  pageAnnots,
} from './annotation-look.ts';

/** An annotation that doesn't turn with its page stays upright, hanging from its upper left corner. */
function keepUpright(matrix: Matrix, annot: PDFDict, page: PDFPage): Matrix {
  const rect = numberArray(entryAt(annot, 'Rect'), 4);
  if (!rect || !(annotFlags(annot) & ANNOT_FLAGS.noRotate)) return matrix;
  const angle = (page.getRotation().angle * Math.PI) / 180;
  const [cos, sin] = [Math.round(Math.cos(angle)), Math.round(Math.sin(angle))];
  const [x, y] = [Math.min(rect[0], rect[2]), Math.max(rect[1], rect[3])];
  return multiplyMatrix(translateMatrix(matrix, -x, -y), [cos, sin, -sin, cos, x, y]);
}

/** Enters the appearance into the page's resources and gives the line that draws it. */
function drawingLine(doc: PDFDocument, page: PDFPage, annot: PDFDict, firstNumber: number): string | undefined {
  const appearance = appearanceStreamOf(doc, annot);
  const matrix = appearance && appearanceMatrix(annot, appearance.stream);
  if (!appearance || !matrix) return undefined;
  const { dict } = appearance.stream;
  dict.set(pdfName('Type'), pdfName('XObject'));
  dict.set(pdfName('Subtype'), pdfName('Form'));
  // Readers find the fonts of such a field in the form, but not those of a drawing in the page.
  if (hasName(annot, 'Subtype', 'Widget')) ensureOwnResources(dict, dictAt(dictAt(doc.catalog, 'AcroForm'), 'DR'));

  const resources = ensurePageResources(page);
  const forms = ensureDict(resources, 'XObject');
  const name = uniqueResourceName(forms, 'Annot', firstNumber);
  forms.set(pdfName(name), appearance.ref ?? doc.context.register(appearance.stream));
  const line = `q ${cmOperator(keepUpright(matrix, annot, page))} /${name} Do Q`;

  const layer = annot.get(pdfName('OC'));
  if (!layer) return line;
  const properties = ensureDict(resources, 'Properties');
  const layerName = uniqueResourceName(properties, 'AnnotLayer');
  properties.set(pdfName(layerName), layer);
  return `/OC /${layerName} BDC ${line} EMC`;
}

/** Draws the appearances over the page's content, whatever their flags say, and gives how many had one. */
export function drawAnnotsIntoPage(doc: PDFDocument, page: PDFPage, annots: readonly PDFDict[]): number {
  const lines: string[] = [];
  for (const annot of annots) {
    const line = drawingLine(doc, page, annot, lines.length + 1);
    if (line) lines.push(line);
  }
  if (lines.length === 0) return 0;
  preparePageDrawing(doc, page);
  const { context } = doc;
  const stored = page.node.get(pdfName('Contents'));
  const contents = context.lookup(stored);
  const before = contents instanceof PDFArray ? contents.asArray() : stored && contents ? [stored] : [];
  const drawing = context.register(context.flateStream(`\n${lines.join('\n')}\n`));
  // A new array: pages may share theirs.
  page.node.set(pdfName('Contents'), context.obj([...before, drawing]));
  return lines.length;
}

/** Takes the annotations off the page, each with its popup. */
export function removeAnnotsFromPage(doc: PDFDocument, page: PDFPage, annots: readonly PDFDict[]): void {
  const entries = entryAt(page.node, 'Annots');
  if (annots.length === 0 || !(entries instanceof PDFArray)) return;
  const gone = new Set(annots.flatMap((annot) => [annot, dictAt(annot, 'Popup')]));
  const kept = entries.asArray().filter((entry) => {
    const annot = doc.context.lookup(entry);
    if (!(annot instanceof PDFDict)) return true;
    const parent = hasName(annot, 'Subtype', 'Popup') ? dictAt(annot, 'Parent') : undefined;
    return !gone.has(annot) && !(parent && gone.has(parent));
  });
  if (kept.length > 0) page.node.set(pdfName('Annots'), doc.context.obj(kept));
  else page.node.delete(pdfName('Annots'));
}

/** Every annotation that prints is drawn, if it has an appearance, and removed. Gives the number drawn. */
export function flattenPageAnnots(
  doc: PDFDocument,
  page: PDFPage,
  leaveAlone: (annot: PDFDict) => boolean = () => false,
): number {
  const annots = pageAnnots(page).filter((annot) => isPrintableAnnot(annot) && !leaveAlone(annot));
  const drawn = drawAnnotsIntoPage(doc, page, annots);
  removeAnnotsFromPage(doc, page, annots);
  return drawn;
}
