/** What has a limit of its own instead of a bare side. */

interface Figure {
  name: string;
  /**
   * A function rather than a promise, so that a figure's modules are loaded when it is taken and
   * not together with the list.
   */
  load(): Promise<{ measure(): Promise<string> }>;
}

/**
 * The page takes a figure by its index here and gives out the names in the same order. The limits
 * stand in the names alone: measure gives a text, and nothing in this list compares it with them.
 */
export const FIGURES: readonly Figure[] = [
  {
    name: 'Longest block of the window in an edit of 60,000 objects (limit 150 ms)',
    load: () => import('./large-files/longest-block.ts'),
  },
  {
    name: 'The window’s work for a key press in a form of 2,000 fields (limit one frame, 16.7 ms)',
    load: () => import('./big-form/key-press.ts'),
  },
  {
    name: 'Memory after each of ten edits of a scan of 200 MB (levels off, limit 3.2 GB)',
    load: () => import('./large-files/memory.ts'),
  },
  {
    name: 'Memory after every 200 of 1,000 pages exported as Word (levels off, limit of a block 200 ms)',
    // The steps of 200 and the 1,000 pages are constants of the imported module, so a change there
    // has to be repeated in this name.
    load: () => import('./export-pages/memory.ts'),
  },
  {
    name: 'Two versions of many pages compared (grows with the pages, limit of a block 200 ms)',
    load: () => import('./compare/long-versions.ts'),
  },
  {
    name: 'Two wholly different texts of 10,000 words compared (limit 200 MB, the window stays free)',
    load: () => import('./compare/different-texts.ts'),
  },
  {
    name: 'Memory after every 25 of 200 scans in an action (levels off)',
    load: () => import('./action/memory.ts'),
  },
];
