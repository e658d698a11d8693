/** What the operator that opens a marked-content sequence says about it. */

import type { PDFDict } from '@cantoo/pdf-lib';
import type { ContentOp } from '../pdf/content/content-ops.ts';
import { dictEntry, operandNumber } from '../pdf/content/operands.ts';
import { dictAt, entryAt, numberAt } from '../pdf/objects/dict-entries.ts';

export const opensSequence = ({ operator }: ContentOp) => operator === 'BMC' || operator === 'BDC';

export const hasTag = ({ operands: [tag] }: ContentOp, name: string) => tag?.type === 'name' && tag.value === name;

export const opensArtifact = (op: ContentOp) => hasTag(op, 'Artifact');

/** `named` is the Properties dictionary of the resources. */
export function hasContentId({ operator, operands: [, properties] }: ContentOp, named?: PDFDict): boolean {
  if (operator !== 'BDC') return false;
  if (properties?.type === 'dict') return dictEntry(properties.entries, 'MCID') !== undefined;
  return properties?.type === 'name' && entryAt(dictAt(named, properties.value), 'MCID') !== undefined;
}

/** -1 for an operation that opens no content with an id. */
export function contentIdOf({ operator, operands: [, properties] }: ContentOp, named?: PDFDict): number {
  if (operator !== 'BDC') return -1;
  if (properties?.type === 'dict') return operandNumber(dictEntry(properties.entries, 'MCID'), -1);
  return properties?.type === 'name' ? (numberAt(dictAt(named, properties.value), 'MCID') ?? -1) : -1;
}

/** Give it every operation in turn: it says whether this one stands inside a sequence that `counts`. */
export function sequenceWatcher(counts: (opening: ContentOp) => boolean): (op: ContentOp) => boolean {
  const inside: boolean[] = [];
  return (op) => {
    if (opensSequence(op)) inside.push(inside.at(-1) || counts(op));
    else if (op.operator === 'EMC') inside.pop();
    return inside.at(-1) ?? false;
  };
}
