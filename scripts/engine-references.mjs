/** Patches of the engine's worker for files whose references and endings aren't as they should be. */

import { find, pattern } from './engine-patterns.mjs';

/**
 * Some programs write a wrong generation into references or before objects. The engine puts up with the first only where
 * it can't open a file at all; elsewhere that page would be missing.
 */
export function withWrongGenerations(worker) {
  const [fallback] = find(worker, pattern('this._generationFallback&&'));
  const [check, number, wanted, , , command] = find(worker, pattern('if(ID!==ID||ID!==ID||!(ID instanceof Cmd))throw'));
  return worker
    .replace(fallback, '')
    .replace(check, () => `if(${number}!==${wanted}||!(${command} instanceof Cmd))throw`);
}

/** Where a file breaks off before it says that it is encrypted, the engine would show blank pages. */
export function withoutLostLocks(worker) {
  const [, text] = find(worker, pattern(',ID=bytesToString(ID),ID=ID.length;let ID=ID.start;'));
  const [, isEncrypted] = find(worker, pattern('.has("Encrypt")&&(ID=!0)}}for(const'));
  const [search, , trailers] = find(worker, pattern('for(const ID of[...ID,"genFallback",...ID]){'));
  return worker.replace(
    search,
    () => `if (${trailers}.length && !${isEncrypted} && !this.topDict?.has('Encrypt') && /\\/Filter\\s*\\/(Standard|Adobe\\.PubSec)\\b/.test(${text}))
      throw new InvalidPDFException('The end is missing.');
    ${search}`,
  );
}
