/** Takes out of one content stream what it draws beyond a part of its space: text, pictures, forms and whole paths. */

import type { PDFDict } from '@cantoo/pdf-lib';
import { isOwnTextMark } from '../../../editing/own-text/own-text.ts';
import type { ContentOp } from '../../../pdf/content/content-ops.ts';
import { serializeName, serializeOperation } from '../../../pdf/content/content-write.ts';
import { findImagePlacements } from '../../../pdf/content/image-placements.ts';
import { dictEntry, operandNumber } from '../../../pdf/content/operands.ts';
import type { ContentEdit } from '../../../pdf/content/page-content.ts';
import { readPageScene } from '../../../pdf/content/page-scene.ts';
import { findPlacedForms, type PlacedForm } from '../../../pdf/content/placed-forms.ts';
import { interpretTextRuns } from '../../../pdf/content/text-runs.ts';
import type { FontInfo } from '../../../pdf/fonts/font-info.ts';
import { intersection, shortSide } from '../../../pdf/geometry/crop-rect.ts';
import type { Matrix, Point } from '../../../pdf/geometry/matrix.ts';
import { boundingRect, growRect, type Rect } from '../../../pdf/geometry/rect.ts';
import { deleteEntries, dictAt, hasName, numberAt } from '../../../pdf/objects/dict-entries.ts';
import { textWithin } from './text-outside.ts';

/** What repeats the words of marked content. */
const REPEATING = ['ActualText', 'E', 'T'];
const PATH_ENDS = /^(?:[fFsSn]|[fbB]\*|[bB])$/;
const PATH_PARTS = /^(?:[mlcvyh]|re)$/;
const PAINTS = /^(?:T[jJ]|['"]|Do|BI|sh|[fFsS]|[fbB]\*|[bB])$/;
/** Sharp corners of a line reach further than half its width. */
const MITER = 5;

/** Content that lost something, by the number under which the tags know it. */
export interface LostContent {
  id: number;
  /** Nothing of it is left. */
  isEmpty: boolean;
}

interface Outside {
  edits: ContentEdit[];
  lost: LostContent[];
}

interface Drawing {
  ops: readonly ContentOp[];
  resources: PDFDict | undefined;
  font: (name: string) => FontInfo | null;
}

interface Narrowing {
  /** Gives the name of what is drawn instead of the form, "" when nothing is, `undefined` when it stays. */
  narrowForm(form: PlacedForm): string | undefined;
  /** Gives the operators that draw instead what is seen of a picture; `undefined` when it stays. */
  narrowPicture(name: string, matrix: Matrix): string | undefined;
}

type Fate = { text: string; isGone: boolean };

export const isApart = (points: readonly Point[], part: Rect) =>
  shortSide(intersection(boundingRect(points), part)) < 0;

/** What becomes of each operation that draws text, a picture or a form; those that stay aren't listed. */
function fatesOf({ ops, resources, font }: Drawing, part: Rect, { narrowForm, narrowPicture }: Narrowing) {
  const fates = new Map<number, Fate>();
  for (const run of interpretTextRuns(ops, font)) {
    const fate = textWithin(ops, run, part);
    if (fate) fates.set(run.index, fate);
  }
  const objects = dictAt(resources, 'XObject');
  const isPicture = (name: string) => hasName(dictAt(objects, name), 'Subtype', 'Image');
  const pictures = (objects?.keys() ?? []).map((key) => key.decodeText()).filter(isPicture);
  for (const { op, name, matrix, corners } of findImagePlacements(
    ops,
    new Map(pictures.map((listed) => [listed, [1, 1]])),
  )) {
    if (isApart(corners, part)) fates.set(op, { text: '', isGone: true });
    else {
      const text = name === null ? undefined : narrowPicture(name, matrix);
      if (text) fates.set(op, { text, isGone: false });
    }
  }
  const forms = findPlacedForms(resources, ops);
  const indices = new Map(forms.length > 0 ? ops.map((op, index) => [op, index]) : []);
  for (const placed of forms) {
    const name = narrowForm(placed);
    if (name !== undefined)
      fates.set(indices.get(placed.op)!, { text: name && `${serializeName(name)} Do`, isGone: !name });
  }
  return fates;
}

/** The ranges of operations that draw paths of which nothing is seen. Paths that clip what follows stay. */
function pathsBeyond(ops: readonly ContentOp[], part: Rect): { first: number; last: number }[] {
  const widest = ops.reduce(
    (width, { operator, operands }) => (operator === 'w' ? Math.max(width, operandNumber(operands[0])) : width),
    1,
  );
  const { shapes, clips } = readPageScene(ops);
  const clipping = new Set(clips.map(({ first }) => first));
  const seen = new Set<number>();
  const starts = new Map<number, number>();
  for (const { first, last, ctm, points, stroked } of shapes) {
    let end = last;
    while (end < ops.length && !PATH_ENDS.test(ops[end].operator)) end++;
    const reach = stroked ? MITER * widest * Math.max(Math.hypot(ctm[0], ctm[1]), Math.hypot(ctm[2], ctm[3])) : 0;
    if (clipping.has(first) || !isApart(points, growRect(part, reach))) seen.add(end);
    starts.set(end, Math.min(first, starts.get(end) ?? first));
  }
  // Some programs set colours between a path and its painting, which then hold for what follows.
  const isPathAlone = (first: number, last: number) =>
    ops.slice(first, last).every(({ operator }) => PATH_PARTS.test(operator));
  return [...starts].flatMap(([last, first]) => (seen.has(last) || !isPathAlone(first, last) ? [] : [{ first, last }]));
}

/** Marked content that is empty now goes, and what is left of the rest no longer claims to be the whole. */
function markEdits({ ops, resources }: Drawing, fates: ReadonlyMap<number, Fate>): Outside {
  const outside: Outside = { edits: [], lost: [] };
  const named = dictAt(resources, 'Properties');
  const open: { mark: ContentOp; hasLost: boolean; isSeen: boolean }[] = [];
  for (const [index, op] of ops.entries()) {
    if (op.operator === 'BDC' || op.operator === 'BMC') open.push({ mark: op, hasLost: false, isSeen: false });
    else if (PAINTS.test(op.operator)) {
      const fate = fates.get(index);
      for (const around of open) {
        around.hasLost ||= !!fate;
        around.isSeen ||= !fate?.isGone;
      }
    } else if (op.operator === 'EMC') {
      const { mark, hasLost, isSeen } = open.pop() ?? {};
      if (!mark || !hasLost) continue;
      const [tag, properties] = mark.operands;
      const entries = properties?.type === 'dict' ? properties.entries : [];
      const listed = properties?.type === 'name' ? dictAt(named, properties.value) : undefined;
      deleteEntries(listed, ...REPEATING);
      const id = operandNumber(dictEntry(entries, 'MCID'), numberAt(listed, 'MCID') ?? -1);
      if (id >= 0) outside.lost.push({ id, isEmpty: !isSeen });
      if (!isSeen) outside.edits.push({ ...mark, text: '' }, { ...op, text: '' });
      else if (isOwnTextMark(mark)) outside.edits.push({ ...mark, text: '/Span BMC' });
      else if (entries.some(([key]) => REPEATING.includes(key))) {
        const kept = entries.filter(([key]) => !REPEATING.includes(key));
        const operands = [tag, { type: 'dict' as const, entries: kept }];
        outside.edits.push({ ...mark, text: serializeOperation({ operator: 'BDC', operands }) });
      }
    }
  }
  return outside;
}

export function contentOutside(drawing: Drawing, part: Rect, narrowing: Narrowing): Outside {
  const { ops } = drawing;
  const fates = fatesOf(drawing, part, narrowing);
  const paths = pathsBeyond(ops, part);
  const edits = Array.from(fates, ([index, { text }]) => ({ start: ops[index].start, end: ops[index].end, text }));
  for (const { first, last } of paths) {
    edits.push({ start: ops[first].start, end: ops[last].end, text: '' });
    fates.set(last, { text: '', isGone: true });
  }
  if (edits.length === 0) return { edits, lost: [] };
  const marks = markEdits(drawing, fates);
  return { edits: [...edits, ...marks.edits], lost: marks.lost };
}
