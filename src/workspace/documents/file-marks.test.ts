import { expect, test } from 'vitest';
import { encodeLatin1 } from '../../formats/bytes.ts';
import { hasByteRange, isSigned } from './file-marks.ts';

const RIGHTS = '<</ByteRange[0 1 2 3]/Reference[<</TransformMethod /UR3>>]>>';
const CERTIFIED = '<</ByteRange[0 1 2 3]/Reference[<</TransformMethod/DocMDP>>]>>';

test.each([
  ['<</Type/Page>>', false, false],
  [RIGHTS, true, false],
  [CERTIFIED, true, true],
  [RIGHTS + CERTIFIED, true, true],
])('%s: has a range %s, is signed %s', (text, hasRange, signed) => {
  const bytes = encodeLatin1(text);
  expect([hasByteRange(bytes), isSigned(bytes)]).toEqual([hasRange, signed]);
});
