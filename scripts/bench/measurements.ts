/** What people wait for, measured here and with the bare libraries. Each has its own folder with the two sides. */

export interface Side {
  /** Makes everything ready that isn't measured, and gives the work that is. */
  prepare(): Promise<() => Promise<unknown>>;
}

export interface Measurement {
  name: string;
  /** One run takes so many seconds that it hardly varies: three are enough, and none is needed to warm up. */
  long?: boolean;
  here(): Promise<Side>;
  /**
   * The same work without the program's code. Each side runs in a page of its own, because the program repairs the
   * libraries as soon as it is loaded.
   */
  bare(): Promise<Side>;
}

export const MEASUREMENTS: readonly Measurement[] = [
  {
    name: 'Change a document of 300 pages and 60,000 objects',
    here: () => import('./big-document/here.ts'),
    bare: () => import('./big-document/bare.ts'),
  },
  {
    name: 'Change that document by writing page numbers on all its pages',
    here: () => import('./page-numbers/here.ts'),
    bare: () => import('./page-numbers/bare.ts'),
  },
  {
    name: 'Check and convert that document to PDF/A, against only loading and saving it',
    here: () => import('./archive/here.ts'),
    bare: () => import('./big-document/bare.ts'),
  },
  {
    name: 'Check and tag 300 pages, against only loading, reading the text and saving',
    here: () => import('./tagging/here.ts'),
    bare: () => import('./tagging/bare.ts'),
  },
  {
    name: 'One small edit of that document until its page stands again',
    here: () => import('./small-edit/here.ts'),
    bare: () => import('./small-edit/bare.ts'),
  },
  {
    name: 'Open a document of 300 pages until its first page is drawn',
    here: () => import('./first-page/here.ts'),
    bare: () => import('./first-page/bare.ts'),
  },
  {
    name: 'List and recalculate a form of 2,000 fields',
    here: () => import('./big-form/here.ts'),
    bare: () => import('./big-form/bare.ts'),
  },
  {
    name: 'Fill a form from 500 rows of a table',
    here: () => import('./mail-merge/here.ts'),
    bare: () => import('./mail-merge/bare.ts'),
  },
  {
    name: 'Open a Word file of 100 pages',
    here: () => import('./word-file/here.ts'),
    bare: () => import('./word-file/bare.ts'),
  },
  {
    name: 'Find the addresses on 300 pages',
    here: () => import('./find-addresses/here.ts'),
    bare: () => import('./search-text/bare.ts'),
  },
  {
    name: 'List 2,000 comments on 300 pages',
    here: () => import('./list-comments/here.ts'),
    bare: () => import('./list-comments/bare.ts'),
  },
  {
    name: 'Export 50 pages as PNG',
    here: async () => (await import('./export-pages/here.ts')).pictures,
    bare: async () => (await import('./export-pages/bare.ts')).pictures,
  },
  {
    name: 'Export 50 pages as a Word file that looks like them',
    here: async () => (await import('./export-pages/here.ts')).word,
    bare: async () => (await import('./export-pages/bare.ts')).word,
  },
  {
    name: 'Search through all text of a document of 300 pages',
    here: () => import('./search-text/here.ts'),
    bare: () => import('./search-text/bare.ts'),
  },
  {
    name: 'Redact an area on each of 50 pages',
    here: () => import('./redact/here.ts'),
    bare: () => import('./redact/bare.ts'),
  },
  {
    name: 'Merge twenty files of 50 pages',
    here: () => import('./merge-files/here.ts'),
    bare: () => import('./merge-files/bare.ts'),
  },
  {
    name: 'Split 300 pages into single ones',
    here: () => import('./split-pages/here.ts'),
    bare: () => import('./split-pages/bare.ts'),
  },
  {
    name: 'Sign a file of 100 MB and check its signature',
    here: () => import('./signing/here.ts'),
    bare: () => import('./signing/bare.ts'),
  },
  {
    name: 'Recognise ten scanned pages',
    long: true,
    here: () => import('./recognise/here.ts'),
    bare: () => import('./recognise/bare.ts'),
  },
  {
    name: 'Compare two versions of 300 pages, against only reading both texts',
    here: () => import('./compare/here.ts'),
    bare: () => import('./compare/bare.ts'),
  },
  {
    name: 'An action over 200 files, against its steps called one by one',
    here: async () => (await import('./action/sides.ts')).action,
    bare: async () => (await import('./action/sides.ts')).steps,
  },
];
