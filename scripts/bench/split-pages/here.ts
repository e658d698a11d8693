/*
 * Splits the same report with the program's own code; both 300s have to agree.
 */
import { splitIntoParts } from '../../../src/pages/split/split-document.ts';
import { chunkPages } from '../../../src/pages/split/split-plan.ts';
import { report } from '../merge-files/document.ts';

export async function prepare() {
  const bytes = await report(300);
  return () => splitIntoParts(bytes, chunkPages(300, 1));
}
