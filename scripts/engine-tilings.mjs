/** A patch of the engine's worker for patterns whose tiles have no distance. Without it, such a page stays empty. */

import { find, pattern } from './engine-patterns.mjs';

/** The tiles then lie side by side. */
export function withTileSteps(worker) {
  const [, box] = find(
    worker,
    pattern('if(!ID||ID[2]-ID[0]===0||ID[3]-ID[1]===0)throw new FormatError("Invalid getTilingPatternIR'),
  );
  return ['XStep', 'YStep'].reduce((code, name, at) => {
    const [read] = find(code, pattern(`=ID.get("${name}");if("number"!=typeof ID)`));
    const [value, check] = read.split(';');
    return code.replace(read, () => `${value}||${box}[${at + 2}]-${box}[${at}];${check}`);
  }, worker);
}
