/**
 * Two patches of the engine's worker for saving large files, which it does as a whole copy. It asks the window for the
 * copy in one go, and sends another one back with its changes at the end: each time, hundreds of megabytes hold the
 * window. With the patches it asks for pieces, and sends only that end, which `saved-by-engine.ts` appends.
 */

import { find, pattern } from './engine-patterns.mjs';

/** Of those in which a file is asked for. */
const MOST_CHUNKS = 64;

export function withShortRequests(worker) {
  const [grouping, previous, , chunk, , first] = find(
    worker,
    pattern('ID>=0&&ID+1!==ID){ID.push({beginChunk:ID,endChunk:'),
  );
  const gap = `${previous}+1!==${chunk}`;
  return worker.replace(grouping, () => grouping.replace(gap, `(${gap}||${chunk}-${first}>=${MOST_CHUNKS})`));
}

export function withAppendedOnly(worker) {
  const [, isPureXfa] = find(worker, pattern('"SaveDocument",async function({isPureXfa:ID,'));
  const changes = [
    ['async function incrementalUpdate({', (found) => `${found}appendedOnly,`],
    [
      'return incrementalUpdate({originalData:ID.bytes,',
      (found) => found.replace('({', `({appendedOnly:!${isPureXfa},`),
    ],
    ['else if(0===ID.size)return ID.bytes', (found) => found.replace(/[\w$]+\.bytes/, '{appended:new Uint8Array()}')],
    [
      'const ID=ID.length+Math.sumPrecise(ID.map(ID=>ID.length)),ID=new Uint8Array(ID);ID.set(ID);',
      (found, _size, _before, parts) => `if (appendedOnly) {
        const appended = new Uint8Array(Math.sumPrecise(${parts}.map((part) => part.length)));
        let at = 0;
        for (const part of ${parts}) at = writeString(part, at, appended);
        return { appended };
      }
      ${found}`,
    ],
  ];
  return changes.reduce((code, [place, change]) => {
    const found = find(code, pattern(place));
    return code.replace(found[0], () => change(...found));
  }, worker);
}
