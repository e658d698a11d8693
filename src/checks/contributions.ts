/** What the program gains by the checks against standards. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const checks: Contributions = {};
