/** Work for which people have other programs: both get the same files. */

import type { PeerWork } from './peers/peer-work.ts';

interface Peer {
  name: string;
  /** The other program and its arguments. `IN` stands for the files, `OUT` for the place of the result. */
  command: string[];
  load(): Promise<PeerWork>;
}

export const PEERS: readonly Peer[] = [
  {
    name: 'Compress ten gray scans, against Ghostscript',
    command: [
      'gs',
      '-q',
      '-dBATCH',
      '-dNOPAUSE',
      '-sDEVICE=pdfwrite',
      '-dPDFSETTINGS=/ebook',
      '-sOutputFile=OUT',
      'IN',
    ],
    load: async () => (await import('./peers/compress-scans.ts')).compressScans,
  },
  {
    name: 'Merge 30 files of 20 pages, against qpdf',
    command: ['qpdf', '--empty', '--pages', 'IN', '--', 'OUT'],
    load: async () => (await import('./peers/rearrange-pages.ts')).merge,
  },
  {
    name: 'Split 1,000 pages in ten, against qpdf',
    command: ['qpdf', '--split-pages=100', 'IN', 'OUT'],
    load: async () => (await import('./peers/rearrange-pages.ts')).split,
  },
];
