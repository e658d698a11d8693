/**
 * Takes the word list of Brotli out of the engine's worker. Hardly a document is packed that way, and the list is a fifth
 * of what the worker weighs on the line. The worker then reads it from beside itself when it first unpacks such a stream.
 */

import { runInNewContext } from 'node:vm';
import { find, pattern } from './engine-patterns.mjs';

export const WORD_LIST = 'brotli-words.txt';
const WORD_LIST_LENGTH = 122_784;

const STRING = String.raw`'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"`;

export function withoutBrotliWords(worker) {
  const [unpacking, texts] = find(worker, new RegExp(`\\}\\([\\w$]+,((?:${STRING}),(?:${STRING})),(?:${STRING}),`));
  const words = runInNewContext(`[${texts}].join('')`);
  if (words.length !== WORD_LIST_LENGTH) throw new Error("The rendering engine's word list for Brotli has changed");

  // Streams are unpacked in one go, so the list can't be waited for.
  const read = `(() => {
      const request = new XMLHttpRequest();
      request.open('GET', new URL('${WORD_LIST}', import.meta.url), false);
      request.send();
      if (request.responseText.length !== ${WORD_LIST_LENGTH}) throw new Error('${WORD_LIST} is not there');
      return request.responseText;
    })()`;
  // The decoder unpacks the list when it is made: now only when it is first used.
  const [start, decoder] = find(worker, pattern('let ID=(()=>{const ID=Int32Array.from([256,402,'));
  const [end] = find(worker, pattern('}})();class BrotliStream'));
  const [use] = find(worker, pattern(`=${decoder}(new Int8Array(`));
  const changed = worker
    .replace(start, () => start.replace('=(', ';const makeBrotliDecoder=('))
    .replace(end, () => end.replace('})()', '})'))
    .replace(use, () => `=(${decoder}??=makeBrotliDecoder())(new Int8Array(`)
    .replace(unpacking, () => unpacking.replace(texts, () => `${read},''`));
  return { worker: changed, words };
}
