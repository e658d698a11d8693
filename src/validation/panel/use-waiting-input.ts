/** Whether the pages show something that the checked bytes don't hold yet. */

import { viewStateOf } from '../../viewer/view-store.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';

/** View hook. What is being drawn reaches the document only when its tool lets go of it. */
export function useWaitingInput({ id, hasInput }: OpenDocument): boolean {
  const isDrawn = viewStateOf(id, (view) => view.editorUndo);
  return isDrawn || !!hasInput;
}
