/** What the program gains by comments, links, bookmarks and their kin. */

import type { Contributions } from '../workspace/tools/contributions.ts';

export const annotations: Contributions = {};
