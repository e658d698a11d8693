/**
 * A patch of the engine's worker for colour profiles made for another number of inks than the PDF states. Without it, the
 * colours are wrong, or the rest of the page is missing.
 */

import { find, pattern } from './engine-patterns.mjs';

/** The engine then takes the colours that stand in for the profile, as for one that it can't read. */
export function withFittingProfiles(worker) {
  const [made, , file, count] = find(worker, pattern('new ID(ID.getBytes(),"ICCBased",ID)'));
  const checked = `(profile => {
    const inks = { GRAY: 1, 'RGB ': 3, CMYK: 4 }[String.fromCharCode(...profile.subarray(16, 20))];
    if (inks && inks !== ${count}) throw new Error('The profile has another number of inks');
    return profile;
  })(${file}.getBytes())`;
  return worker.replace(made, () => made.replace(`${file}.getBytes()`, () => checked));
}
