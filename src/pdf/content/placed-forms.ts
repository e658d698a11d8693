/** The form objects that content draws: pages printed onto a sheet, letterheads, drawings. */

import { type PDFDict, type PDFObject, PDFRawStream } from '@cantoo/pdf-lib';
import { IDENTITY_MATRIX, type Matrix, multiplyMatrix, type Point, transformPoint } from '../geometry/matrix.ts';
import { cornersOf } from '../geometry/rect.ts';
import { dictAt, entryAt, hasName, numberArray, pdfName } from '../objects/dict-entries.ts';
import type { ContentOp } from './content-ops.ts';
import { operandsMatrix } from './operands.ts';

export interface PlacedForm {
  op: ContentOp;
  /** How the resources list it. */
  entry: PDFObject;
  form: PDFRawStream;
  /** From the form's space to the page's. */
  matrix: Matrix;
  /** The graphics states set where it is drawn. */
  states: readonly PDFDict[];
}

/** Of a form or a pattern. */
export const matrixOf = (dict: PDFDict) =>
  (numberArray(entryAt(dict, 'Matrix'), 6) as Matrix | undefined) ?? IDENTITY_MATRIX;

/** Of the area on the page that a form may paint. */
export const formCorners = ({ form, matrix }: PlacedForm): Point[] =>
  cornersOf(numberArray(entryAt(form.dict, 'BBox'), 4) ?? [0, 0, 0, 0]).map((corner) => transformPoint(matrix, corner));

/** `start` is what the content itself is drawn through. */
export function findPlacedForms(
  resources: PDFDict | undefined,
  ops: readonly ContentOp[],
  start = IDENTITY_MATRIX,
): PlacedForm[] {
  const objects = dictAt(resources, 'XObject');
  const listed = dictAt(resources, 'ExtGState');
  const forms: PlacedForm[] = [];
  if (!objects) return forms;
  let now: { ctm: Matrix; states: readonly PDFDict[] } = { ctm: start, states: [] };
  const saved: (typeof now)[] = [];
  for (const op of ops) {
    const [first] = op.operands;
    if (op.operator === 'q') saved.push(now);
    else if (op.operator === 'Q') now = saved.pop() ?? now;
    else if (op.operator === 'cm') now = { ...now, ctm: multiplyMatrix(operandsMatrix(op.operands), now.ctm) };
    if (first?.type !== 'name') continue;
    const state = op.operator === 'gs' ? dictAt(listed, first.value) : undefined;
    if (state) now = { ...now, states: [...now.states, state] };
    const entry = op.operator === 'Do' ? objects.get(pdfName(first.value)) : undefined;
    const form = entry && objects.context.lookup(entry);
    if (!entry || !(form instanceof PDFRawStream) || !hasName(form.dict, 'Subtype', 'Form')) continue;
    forms.push({ op, entry, form, matrix: multiplyMatrix(matrixOf(form.dict), now.ctm), states: now.states });
  }
  return forms;
}
