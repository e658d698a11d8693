/**
 * Patch of the engine's worker for what is marked, written or drawn on a page. As a comment it gets the name by which other
 * copies of the document know it, if its record gives one, and a time that says its zone: others take it for their own.
 */

import { find, pattern } from './engine-patterns.mjs';

/** Pop-ups are made otherwise, and need neither. */
const KIND = /(?=static createNewDict\([\w$]+,[\w$]+,\{)/;
const TIME = /"CreationDate",`D:\$\{[\w$]+\([\w$]+\)\}/;

export function withNamedComments(worker) {
  const [before, ...kinds] = worker.split(KIND);
  const named = kinds.map((kind) => {
    const [, record] = find(kind, pattern('(ID,'));
    const [author, dict, encode] = find(kind, pattern('ID.setIfDefined("T",ID(ID));'));
    const [time] = find(kind, TIME);
    return kind
      .replace(author, () => `${author}${dict}.setIfDefined("NM",${encode}(${record}.name));`)
      .replace(time, () => `${time}Z`);
  });
  return [before, ...named].join('');
}
