/** A patch of the engine's worker for encrypted files that state the length of their key in bytes. It would refuse them. */

import { find, pattern } from './engine-patterns.mjs';

export function withKeysInBytes(worker) {
  const [check, length] = find(worker, pattern('if(!Number.isInteger(ID)||ID<40||ID%8!=0)throw'));
  return worker.replace(check, () => `if(${length}<40)${length}*=8;${check}`);
}
