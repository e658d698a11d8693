/*
 * Merges and splits generated reports with the program's code, as work to set against another
 * program.
 */
import { mergePdfs } from '../../../src/pages/merge/merge-pdfs.ts';
import { splitIntoParts } from '../../../src/pages/split/split-document.ts';
import { chunkPages } from '../../../src/pages/split/split-plan.ts';
import { report } from '../merge-files/document.ts';
import type { PeerWork } from './peer-work.ts';

export const merge: PeerWork = {
  files: () => Promise.all(Array.from({ length: 30 }, () => report(20))),
  run: (files) => mergePdfs(files.map((bytes) => ({ bytes }))),
};

export const split: PeerWork = {
  files: async () => [await report(1000)],
  // 1,000 pages in chunks of 100 make ten parts. The other program's command has to name the same
  // 100.
  run: ([bytes]) => splitIntoParts(bytes, chunkPages(1000, 100)),
};
