/** What the dialogs that change the format of pages are given. They close before their work begins. */

import type { DocumentProps } from '../../workspace/tools/contributions.ts';

export interface PagesDialogProps extends DocumentProps {
  /** Indices, never none. */
  pages: readonly number[];
  onClose: () => void;
}
