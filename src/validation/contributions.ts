/** What the program gains by checking signatures. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const validation: Contributions = {};
