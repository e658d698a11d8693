/** A page rebuilt by redacting carries this point. Its free places are black areas of a picture, where nobody is to write. */

import type { ContentOp } from './content-ops.ts';

const TAG = 'BlackedOut';

export const REDACTED_POINT = `/${TAG} MP`;

/** Follows it where the page was a scan: what recognition misread there is misread still. */
export const SCANNED_POINT = '/Scanned MP';

export function isRedacted(ops: readonly ContentOp[]): boolean {
  return ops.some(({ operator, operands: [tag] }) => operator === 'MP' && tag?.type === 'name' && tag.value === TAG);
}
