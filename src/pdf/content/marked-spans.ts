/** Marked content whose properties tell what it is: what the program wrote into a page, found again. */

import type { ContentOperand } from './content-lexer.ts';
import type { ContentOp } from './content-ops.ts';

interface MarkedSpan<T> {
  value: T;
  /** Byte offsets of the BDC's first operand and behind the EMC. */
  start: number;
  end: number;
  /** Whether it stands inside another span that was recognised. */
  nested: boolean;
}

/**
 * The spans that `read` recognises by their inline properties, in the order in which they end. A sequence that is never
 * closed and one whose properties are only named are not found.
 */
export function findMarkedSpans<T>(
  ops: readonly ContentOp[],
  read: (properties: readonly [string, ContentOperand][]) => T | undefined,
): MarkedSpan<T>[] {
  const spans: MarkedSpan<T>[] = [];
  const open: { start: number; value: T | undefined; nested: boolean }[] = [];
  let recognised = 0;
  for (const { operator, operands, start, end } of ops) {
    if (operator === 'BDC' || operator === 'BMC') {
      const properties = operator === 'BDC' ? operands[1] : undefined;
      const value = properties?.type === 'dict' ? read(properties.entries) : undefined;
      open.push({ start, value, nested: recognised > 0 });
      if (value !== undefined) recognised++;
    } else if (operator === 'EMC') {
      const span = open.pop();
      if (span?.value === undefined) continue;
      recognised--;
      spans.push({ value: span.value, start: span.start, end, nested: span.nested });
    }
  }
  return spans;
}
