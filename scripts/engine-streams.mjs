/**
 * A patch of the engine's worker for streams that nothing closes, as in files that broke off or were written badly. Without
 * it, a page whose text lies in one stays empty.
 */

import { find, pattern } from './engine-patterns.mjs';

/** Such a stream ends with its object, or with the file. */
export function withOpenEndedStreams(worker) {
  const [, file, , , start] = find(worker, pattern('let ID=ID.stream;ID.skipToNextLine();const ID=ID.pos-1'));
  const [end, length] = find(worker, pattern('if(ID<0)throw new FormatError("Missing endstream command.")'));
  return worker.replace(
    end,
    () => `if (${length} < 0) {
      ${file}.pos = ${start};
      const rest = ${file}.getBytes();
      const isEnd = (at) => String.fromCharCode(...rest.subarray(at, at + 6)) === 'endobj';
      ${length} = rest.indexOf(101);
      while (${length} >= 0 && !isEnd(${length})) ${length} = rest.indexOf(101, ${length} + 1);
      if (${length} < 0) ${length} = rest.length;
      ${file}.pos = ${start} + ${length};
    }`,
  );
}
