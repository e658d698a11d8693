/** What the dialogs that change the format of pages are given. They close before their work begins. */

import type { DocumentProps } from '../../workspace/tools/contributions.ts';

export interface PagesDialogProps extends DocumentProps {
  /** Indices, never none. */
  pages: readonly number[];
  /** Runs the work with these pages once the document is idle, where they are by then. */
  run: (work: (pages: number[]) => Promise<unknown>) => void;
  onClose: () => void;
}
