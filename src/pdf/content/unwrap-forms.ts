/** Puts what forms draw into the page's own content. The page looks as before; a form for which it wouldn't stays. */

import { PDFDict, type PDFDocument, type PDFObject, type PDFPage, PDFRawStream } from '@cantoo/pdf-lib';
import { concatBytes } from '../../formats/bytes.ts';
import { cmOperator, type Matrix, multiplyMatrix } from '../geometry/matrix.ts';
import { resolveDict, resolveObject } from '../object-readers.ts';
import { dictAt, entryAt, flagAt, nameAt, numberArray, numberAt, pdfName } from '../objects/dict-entries.ts';
import { ensurePageResources, tryDecodeStream, uniqueResourceName } from '../resources/stream-content.ts';
import { type ContentOp, parseContentOps } from './content-ops.ts';
import { formatPdfNumber, serializeOperation } from './content-write.ts';
import { type ContentEdit, isolateContent, readPageContent, spliceContent, writePageContent } from './page-content.ts';
import { matrixOf, type PlacedForm } from './placed-forms.ts';
import { NAMING_OPERATORS } from './unused-resources.ts';

/**
 * The list of naming operators used for cleaning up leaves colour spaces out, but a renamed one
 * has to be renamed in `cs` and `CS` too, so they join a separate map here.
 */
const COLOR_SPACE = ['ColorSpace', -1] as const;
const NAMING = new Map<string, readonly [kind: string, operand: number]>(NAMING_OPERATORS);
for (const operator of ['cs', 'CS']) NAMING.set(operator, COLOR_SPACE);

/**
 * A blend mode for which `nameAt` gives no name counts as blending, so in doubt the form stays.
 */
const blends = (state: PDFDict | undefined) =>
  entryAt(state, 'BM') !== undefined && !['Normal', 'Compatible'].includes(nameAt(state, 'BM') ?? '');

/**
 * A missing `ca` or `CA` stands for 1, fully opaque; 0.5 makes the state transparent.
 */
const isTransparent = (state: PDFDict) =>
  blends(state) || dictAt(state, 'SMask') !== undefined || ['ca', 'CA'].some((key) => (numberAt(state, key) ?? 1) < 1);

function canUnwrap(doc: PDFDocument, { form: { dict }, states }: PlacedForm, ops: readonly ContentOp[]): boolean {
  const resources = dictAt(dict, 'Resources');
  const colors = dictAt(resources, 'ColorSpace')?.keys() ?? [];
  // They apply without being named, and inline images name them where no operator does.
  const hasHiddenUse =
    ops.some(({ operator }) => operator === 'BI') || colors.some((key) => /^.?Default/.test(`${key}`));
  // With the form gone, nothing would carry its `OC` entry, which decides whether it shows at all.
  // A default colour space taken over would act on the whole page, and the names within inline
  // images are out of reach for the renaming in `unwrapped`.
  if (entryAt(dict, 'OC') || (colors.length > 0 && hasHiddenUse)) return false;
  // What is drawn in one go looks the same drawn piece by piece, unless it is transparent as a whole.
  const group = dictAt(dict, 'Group');
  const inner = dictAt(resources, 'ExtGState')?.values() ?? [];
  // Without a group the pieces are painted one by one anyway. With one, a knockout, a transparent
  // state around the form or a blend mode inside it gives another result once the pieces meet the
  // page directly.
  return (
    !group ||
    !(flagAt(group, 'K') || states.some(isTransparent) || inner.some((state) => blends(resolveDict(doc, state))))
  );
}

/** A pattern lies on the space of the content that names it. */
function movedPattern(doc: PDFDocument, value: PDFObject, matrix: Matrix): PDFObject {
  const pattern = resolveObject(doc, value);
  const old = resolveDict(doc, value);
  if (!pattern || !old) return value;
  // Works on a clone, since other content may name the same pattern and needs its old matrix.
  const dict = old.clone();
  dict.set(pdfName('Matrix'), doc.context.obj(multiplyMatrix(matrixOf(old), matrix)));
  return doc.context.register(pattern instanceof PDFRawStream ? PDFRawStream.of(dict, pattern.contents) : dict);
}

/** Takes the form's resources over, and gives the new names of those whose own ones stand for something else. */
function adoptResources(doc: PDFDocument, target: PDFDict, { form, matrix }: PlacedForm): Map<string, string> {
  const renamed = new Map<string, string>();
  for (const [kind, stored] of dictAt(form.dict, 'Resources')?.entries() ?? []) {
    const list = resolveObject(doc, stored);
    // Entries that are no dictionaries, such as the `ProcSet` array, hold no names to take over.
    if (!(list instanceof PDFDict)) continue;
    // The page's list may be shared with other pages, so names are added to a clone.
    const known = resolveDict(doc, target.get(kind))?.clone() ?? doc.context.obj({});
    target.set(kind, known);
    for (const [key, value] of list.entries()) {
      const isPattern = kind === pdfName('Pattern');
      const taken = known.get(key);
      // If `F1` is free or already stands for the same object, it stays. If it stands for another
      // font, the form's one gets a fresh name and `renamed` maps `Font F1` to it. A pattern whose
      // name is taken is renamed even for the same object, because its moved copy differs.
      const name = taken && (isPattern || taken !== value) ? uniqueResourceName(known, 'U') : key.decodeText();
      if (name !== key.decodeText()) renamed.set(`${kind.decodeText()} ${key.decodeText()}`, name);
      known.set(pdfName(name), isPattern ? movedPattern(doc, value, matrix) : value);
    }
  }
  return renamed;
}

function unwrapped({ form }: PlacedForm, content: Uint8Array, ops: readonly ContentOp[], renamed: Map<string, string>) {
  const edits = ops.flatMap(({ operator, operands, start, end }): ContentEdit[] => {
    // Other operators get an empty kind, which matches no key in `renamed`. In `/F1 12 Tf`
    // position -2 picks `F1`; an `scn` that ends in a number names nothing and is left alone.
    const [kind, position] = NAMING.get(operator) ?? ['', 0];
    const operand = operands.at(position);
    const value = operand?.type === 'name' && renamed.get(`${kind} ${operand.value}`);
    if (!value) return [];
    const text = serializeOperation({ operator, operands: operands.with(position, { type: 'name', value }) });
    return [{ start, end, text }];
  });
  const [left, bottom, right, top] = numberArray(entryAt(form.dict, 'BBox'), 4) ?? [];
  // `re` wants width and height: a `BBox` of 10 20 110 70 becomes `10 20 100 50`. Without a `BBox`
  // this text is not used.
  const box = [left, bottom, right - left, top - bottom].map(formatPdfNumber).join(' ');
  // The matrix comes before the clip, as `BBox` is measured in the form's own space. `q` and `Q`
  // keep both from the content that follows.
  const start = `q ${cmOperator(matrixOf(form.dict))} ${top === undefined ? '' : `${box} re W n`}\n`;
  const encoder = new TextEncoder();
  return concatBytes(encoder.encode(start), isolateContent(spliceContent(content, edits)), encoder.encode('\nQ\n'));
}

/** `placed` are forms that the page's own content draws. Gives those unwrapped, as the resources go on listing them. */
export function unwrapForms(page: PDFPage, placed: readonly PlacedForm[]): PDFObject[] {
  // `placed` must be in the order of the content and without overlaps, because `position` only
  // moves forward. Everything between two forms is taken over byte for byte.
  const { doc } = page;
  const content = readPageContent(doc, page);
  // Names are collected in a clone, which is dropped if no form can be unwrapped.
  const resources = ensurePageResources(page).clone();
  const parts: Uint8Array[] = [];
  const done: PDFObject[] = [];
  let position = 0;
  for (const one of placed) {
    const inner = tryDecodeStream(doc, one.form);
    const ops = parseContentOps(inner ?? new Uint8Array());
    // Decided before any resources are adopted, so a form that stays adds no names. Its `Do` stays
    // too, since `position` doesn't move past it.
    if (!inner || !canUnwrap(doc, one, ops)) continue;
    // If `Do` and its operand span bytes 40 to 46, this adds the bytes up to 40 and the form's
    // content; the next piece starts at 46.
    parts.push(
      content.subarray(position, one.op.start),
      unwrapped(one, inner, ops, adoptResources(doc, resources, one)),
    );
    position = one.op.end;
    done.push(one.entry);
  }
  if (done.length === 0) return [];
  page.node.set(pdfName('Resources'), resources);
  writePageContent(doc, page, concatBytes(...parts, content.subarray(position)));
  return done;
}
