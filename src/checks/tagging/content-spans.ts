/** Cuts a page's operations into the stretches that each get one mark. */

import { type ContentOp, TEXT_SHOW_OPS } from '../../pdf/content/content-ops.ts';
import { dictEntry, operandFlag, operandNumber } from '../../pdf/content/operands.ts';
import type { TableCellRef } from '../../pdf/text/tables/text-tables.ts';
import { opensArtifact, sequenceWatcher } from '../marked-content.ts';

/**
 * "form" is a form that holds text of the page: `position` is its first block, `block` the one block that it holds if
 * there are no more; "extra" is text that belongs to nothing else; "tagged" is a form whose content has tags of its own.
 */
export type SpanOwner =
  | { kind: 'block' | 'figure'; index: number }
  | { kind: 'form'; index: number; position?: number; block?: number }
  | TableCellRef
  | { kind: 'artifact' | 'extra' | 'tagged' };

export interface ContentSpan {
  owner: SpanOwner;
  /** Indices of operations, both included. */
  first: number;
  last: number;
}

export const ARTIFACT: SpanOwner = { kind: 'artifact' };
export const EXTRA: SpanOwner = { kind: 'extra' };

const operators = (list: string): ReadonlySet<string> => new Set(list.split(' '));
const STATE_OPS = operators('Td TD Tm T* Tf Tc Tw Tz TL Ts Tr g G rg RG k K cs CS sc SC scn SCN gs d w J j M ri i');
const PATH_OPS = operators('m l c v y h re W W*');
const PAINT_OPS = operators('S s f F f* B B* b b* n');

export function ownerKey(owner: SpanOwner): string {
  if (owner.kind === 'cell') return `cell:${owner.table}:${owner.row}:${owner.col}`;
  return 'index' in owner ? `${owner.kind}:${owner.index}` : owner.kind;
}

const sameOwner = (a: SpanOwner, b: SpanOwner) => a === b || ownerKey(a) === ownerKey(b);

/** Some programs fill the rules of tables and fractions by drawing a mask of one pixel. */
function isRule({ operator, operands: [head] }: ContentOp): boolean {
  if (operator !== 'BI' || head?.type !== 'dict') return false;
  const entry = (long: string, short: string) => dictEntry(head.entries, long) ?? dictEntry(head.entries, short);
  const isPixel = operandNumber(entry('Width', 'W')) === 1 && operandNumber(entry('Height', 'H')) === 1;
  return isPixel && operandFlag(entry('ImageMask', 'IM'));
}

/** The name that a `Do` draws. */
export function drawnName({ operator, operands: [name] }: ContentOp): string {
  return operator === 'Do' && name?.type === 'name' ? name.value : '';
}

/**
 * `owners` are those of text and forms, by the index of their operation. What is marked as an artifact already, such as
 * a watermark, or as `isDone` says, gets no span. Artifacts that follow each other share one, or a drawing would get one for every stroke.
 */
export function assignContentSpans(
  ops: readonly ContentOp[],
  owners: ReadonlyMap<number, SpanOwner>,
  imageNames: ReadonlySet<string>,
  isDone: (opening: ContentOp) => boolean = opensArtifact,
): ContentSpan[] {
  const spans: ContentSpan[] = [];
  const isInArtifact = sequenceWatcher(isDone);
  let open: ContentSpan | undefined;
  let pathStart: number | undefined;
  let figures = 0;

  const add = (owner: SpanOwner, first: number, last: number) => {
    if (open && sameOwner(open.owner, owner)) open.last = last;
    else {
      open = { owner, first, last };
      spans.push(open);
    }
    pathStart = undefined;
  };

  for (const [index, op] of ops.entries()) {
    const { operator } = op;
    if (isInArtifact(op)) open = pathStart = undefined;
    else if (TEXT_SHOW_OPS.has(operator)) add(owners.get(index) ?? EXTRA, index, index);
    else if (PATH_OPS.has(operator)) pathStart ??= index;
    else if (PAINT_OPS.has(operator) || isRule(op)) add(ARTIFACT, pathStart ?? index, index);
    else if (operator === 'BI' || imageNames.has(drawnName(op)))
      add({ kind: 'figure', index: figures++ }, index, index);
    else if (operator === 'Do' || operator === 'sh') add(owners.get(index) ?? ARTIFACT, index, index);
    // A mark must not reach across the end of a text object, of a saved state or of another mark.
    else if (!STATE_OPS.has(operator)) open = pathStart = undefined;
  }
  return spans;
}
