/**
 * Puts the content of form objects into the page that draws them, where it can be changed like the rest. Only forms
 * that look the same there: no groups that are blended as a whole, unless they are pale text alone.
 */

import { PDFDict, type PDFDocument, type PDFName, type PDFObject, type PDFPage, PDFRawStream } from '@cantoo/pdf-lib';
import { concatBytes } from '../../formats/bytes.ts';
import {
  cmOperator,
  invertMatrix,
  type Matrix,
  multiplyMatrix,
  type Point,
  transformPoint,
} from '../geometry/matrix.ts';
import { normalizeRect } from '../geometry/rect.ts';
import {
  dictAt,
  dictsAt,
  ensureDict,
  entryAt,
  flagAt,
  numberArray,
  numberAt,
  pdfName,
} from '../objects/dict-entries.ts';
import { type ContentOp, parseContentOps } from './content-ops.ts';
import { formatPdfNumber, serializeName, serializeOperation } from './content-write.ts';
import { handOverTags } from './form-tags.ts';
import { dictEntry } from './operands.ts';
import {
  type ContentEdit,
  decodeStreamBytes,
  isolateContent,
  readPageContent,
  spliceContent,
  writePageContent,
} from './page-content.ts';
import { findPlacedForms, matrixOf, type PlacedForm } from './placed-forms.ts';
import { dropUnusedResources, NAMING_OPERATORS } from './unused-resources.ts';

const boxOf = (dict: PDFDict) => normalizeRect(numberArray(entryAt(dict, 'BBox'), 4) ?? [0, 0, 0, 0]);

/** Whether what is drawn under this graphics state takes other colours from what lies beneath it. */
function mixes(state: PDFDict): boolean {
  const mode = entryAt(state, 'BM');
  return mode !== undefined && mode !== pdfName('Normal') && mode !== pdfName('Compatible');
}

/** Whether what lies beneath shows through in another way than through pale colours. */
const isMasked = (state: PDFDict) => mixes(state) || dictAt(state, 'SMask') !== undefined;

/** Whether it shows through at all. */
function blends(state: PDFDict): boolean {
  const opacity = Math.min(numberAt(state, 'ca') ?? 1, numberAt(state, 'CA') ?? 1);
  return isMasked(state) || opacity < 1;
}

/** How pale the states make a form that is drawn under them. */
const opacityOf = (states: readonly PDFDict[]) =>
  states.reduce((opacity, state) => numberAt(state, 'ca') ?? opacity, 1);

const PAINTS_MORE = /^(?:[fFBbSs]\*?|sh|Do|BI|Tr)$/;

/** Letters stand side by side, so that each can be pale by itself. */
function isPaleText({ form, states }: PlacedForm, ops: readonly ContentOp[]): boolean {
  return (
    dictAt(form.dict, 'Group') !== undefined &&
    opacityOf(states) < 1 &&
    !ops.some((op) => PAINTS_MORE.test(op.operator))
  );
}

const DEFAULT_SPACES = ['DefaultGray', 'DefaultRGB', 'DefaultCMYK'].map(pdfName);

/** Whether the page shows the form's content as the form does. */
function looksAlike(placed: PlacedForm, ops: readonly ContentOp[], resources: PDFDict): boolean {
  const { form, states } = placed;
  const own = dictAt(form.dict, 'Resources');
  const group = dictAt(form.dict, 'Group');
  const mixesInside = flagAt(group, 'K') || dictsAt(own, 'ExtGState').some(mixes);
  if (group && (mixesInside || states.some(isPaleText(placed, ops) ? isMasked : blends))) return false;
  const [spaces, ownSpaces] = [dictAt(resources, 'ColorSpace'), dictAt(own, 'ColorSpace')];
  return !own || DEFAULT_SPACES.every((name) => spaces?.get(name) === ownSpaces?.get(name));
}

function covers({ form, matrix }: PlacedForm, point: Point): boolean {
  if (Math.abs(matrix[0] * matrix[3] - matrix[1] * matrix[2]) < 1e-9) return false;
  const [x1, y1, x2, y2] = boxOf(form.dict);
  const [x, y] = transformPoint(invertMatrix(matrix), point);
  return x >= x1 && x <= x2 && y >= y1 && y <= y2;
}

const hasTags = ({ dict }: PDFRawStream) => entryAt(dict, 'StructParents') !== undefined;

/** A pattern lies where its content's space does, so it needs the form's. */
function movedPattern(value: PDFObject, pattern: PDFObject | undefined, matrix: Matrix): PDFObject {
  const source = pattern instanceof PDFRawStream ? pattern.dict : pattern;
  if (!(source instanceof PDFDict)) return value;
  const dict = source.clone();
  dict.set(pdfName('Matrix'), dict.context.obj(multiplyMatrix(matrixOf(source), matrix)));
  return dict.context.register(pattern instanceof PDFRawStream ? PDFRawStream.of(dict, pattern.contents) : dict);
}

function freeName(list: PDFDict, wanted: PDFName): PDFName {
  let name = wanted;
  for (let count = 1; list.has(name); count++) name = pdfName(`${wanted.decodeText()}-${count}`);
  return name;
}

/** A state that says how opaque letters are says it of those in a group that is pale as a whole. */
function paleState(value: PDFObject, state: PDFObject | undefined, opacity: number): PDFObject {
  const own = state instanceof PDFDict ? numberAt(state, 'ca') : undefined;
  if (!(state instanceof PDFDict) || own === undefined || opacity === 1) return value;
  const pale = state.clone();
  pale.set(pdfName('ca'), pale.context.obj(own * opacity));
  return pale;
}

/** Lists the form's resources with the page's. Gives the new names of those whose name was taken. */
function adoptResources(resources: PDFDict, { form, matrix, states }: PlacedForm): Map<string, string> {
  const opacity = dictAt(form.dict, 'Group') ? opacityOf(states) : 1;
  const renamed = new Map<string, string>();
  for (const [kind, own] of dictAt(form.dict, 'Resources')?.entries() ?? []) {
    const entries = own instanceof PDFDict ? own : form.dict.context.lookup(own);
    if (!(entries instanceof PDFDict)) continue;
    const list = ensureDict(resources, kind.decodeText());
    for (const [key, listed] of entries.entries()) {
      const isState = kind === pdfName('ExtGState');
      const value = isState ? paleState(listed, entries.lookup(key), opacity) : listed;
      const isPattern = kind === pdfName('Pattern');
      if (!isPattern && list.get(key) === value) continue;
      const name = freeName(list, key);
      list.set(name, isPattern ? movedPattern(value, entries.lookup(key), matrix) : value);
      if (name !== key) renamed.set(`${kind.decodeText()} ${key.decodeText()}`, name.decodeText());
    }
  }
  return renamed;
}

/** The name under which the page's marks call the layer. */
function listLayer(resources: PDFDict, layer: PDFObject): string {
  const layers = ensureDict(resources, 'Properties');
  const known = layers.entries().find(([, value]) => value === layer);
  const name = known?.[0] ?? freeName(layers, pdfName('Layer'));
  layers.set(name, layer);
  return name.decodeText();
}

const NAMING = new Map<string, readonly [string, number]>([
  ...NAMING_OPERATORS,
  ['cs', ['ColorSpace', -1]],
  ['CS', ['ColorSpace', -1]],
]);

function withNames(ops: readonly ContentOp[], renamed: ReadonlyMap<string, string>): ContentEdit[] {
  return ops.flatMap(({ operator, operands, start, end }) => {
    const [kind, position] = NAMING.get(operator) ?? [];
    const operand = position && operands.at(position);
    const name = operand && operand.type === 'name' ? renamed.get(`${kind} ${operand.value}`) : undefined;
    if (!name || !position) return [];
    const changed = operands.with(position, { type: 'name', value: name });
    return [{ start, end, text: serializeOperation({ operator, operands: changed }) }];
  });
}

/** A picture written into the content may name a colour space, and a mark may be taken for one of the page's tags. */
function isBound({ operator, operands }: ContentOp, isTagged: boolean): boolean {
  return operands.some((operand) => {
    if (operand.type !== 'dict') return false;
    if (operator !== 'BI') return isTagged && dictEntry(operand.entries, 'MCID') !== undefined;
    const space = dictEntry(operand.entries, 'CS') ?? dictEntry(operand.entries, 'ColorSpace');
    return space?.type === 'name' && !/^(?:Device)?(?:G|Gray|RGB|CMYK)$/.test(space.value);
  });
}

/** Says whether the page has changed. What is drawn at the point may lie in a further form inside. */
export function unfoldForms(doc: PDFDocument, page: PDFPage, at: Point): boolean {
  const content = readPageContent(doc, page);
  const resources = page.node.Resources();
  if (!resources) return false;
  const isTagged = entryAt(page.node, 'StructParents') !== undefined;
  const encoder = new TextEncoder();
  const parts: Uint8Array[] = [];
  const gone = new Set<PDFObject>();
  let position = 0;
  const forms = findPlacedForms(resources, parseContentOps(content));
  for (const placed of forms) {
    const { op, entry, form } = placed;
    // One tag for a whole drawing, or for content that is shown several times, can't go with the content.
    const isBoundByTags =
      entryAt(form.dict, 'StructParent') !== undefined ||
      (hasTags(form) && forms.filter((other) => other.form === form).length > 1);
    if (!covers(placed, at) || isBoundByTags) continue;
    const drawing = decodeStreamBytes(doc, form);
    const ops = drawing ? parseContentOps(drawing) : [];
    if (!looksAlike(placed, ops, resources)) continue;
    const hasText = ops.some(({ operator }) => operator === 'BT' || operator === 'Do');
    if (!drawing || !hasText || ops.some((inner) => isBound(inner, isTagged && !hasTags(form)))) continue;
    const tagEdits = hasTags(form) ? handOverTags(doc, page, placed, ops) : [];
    if (!tagEdits) continue;
    const [x1, y1, x2, y2] = boxOf(form.dict);
    const clip = [x1, y1, x2 - x1, y2 - y1].map(formatPdfNumber).join(' ');
    const edits = [...tagEdits, ...withNames(ops, adoptResources(resources, placed))];
    const own = isolateContent(edits.length > 0 ? spliceContent(drawing, edits) : drawing);
    const layer = form.dict.get(pdfName('OC'));
    const [open, close] = layer ? [`/OC ${serializeName(listLayer(resources, layer))} BDC\n`, 'EMC\n'] : ['', ''];
    const head = `\n${open}q\n${cmOperator(matrixOf(form.dict))}\n${clip} re W n\n`;
    parts.push(content.subarray(position, op.start), encoder.encode(head), own, encoder.encode(`\nQ\n${close}`));
    position = op.end;
    gone.add(entry);
  }
  if (position === 0) return false;
  writePageContent(doc, page, concatBytes(...parts, content.subarray(position)));
  // Else the old text could still be read out of the form.
  dropUnusedResources(doc, gone);
  return true;
}
