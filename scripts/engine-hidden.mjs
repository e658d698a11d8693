/**
 * A patch of the engine's worker for files that hide newer kinds of objects from old readers: their table calls them free,
 * and a list beside it tells where they are. Without it, the tags of such files are missing, or whole pages.
 */

import { find, pattern } from './engine-patterns.mjs';

/** That list counts for what its own table calls free, but brings nothing back that a later change has deleted. */
export function withHiddenObjects(worker) {
  const [list, , offset] = find(worker, pattern('this.#ID.add(ID);this.startXRefQueue.push(ID)}}else'));
  const [inTable, , , , entry] = find(
    worker,
    pattern('this.#ID[ID+ID]??=ID}ID.entryNum=0;ID.streamPos=ID.pos;ID.parserBuf1'),
  );
  const [inStream, entries, first, index, listed] = find(
    worker,
    pattern('this.#ID[ID+ID]??=ID}ID.entryNum=0;ID.streamPos=ID.pos;ID.splice(0,2)'),
  );
  const place = `this.#${entries}[${first}+${index}]`;
  return worker
    .replace(list, () => `(this.hidingTables ??= new Map()).set(${offset}, this.startXRefQueue[0]);${list}`)
    .replace(inTable, () => `if (${entry}.free) ${entry}.table = this.startXRefQueue[0];${inTable}`)
    .replace(
      inStream,
      () => `const table = this.hidingTables?.get(this.startXRefQueue[0]);
      if (table !== undefined && ${place}?.table === table) ${place} = ${listed};
      ${inStream}`,
    );
}
