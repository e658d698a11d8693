/** What the program gains by actions on many files. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const batch: Contributions = {};
