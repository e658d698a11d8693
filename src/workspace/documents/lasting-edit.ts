/**
 * Edits that are done the moment they are made, without an editor that would hold them: a shape, a mark, a moved picture.
 * Writing one into a large document takes seconds; after a crash in between it is written again from its record.
 */

import { keepWhileWriting } from './closed-drafts.ts';
import { registerDraftEditor } from './open-drafts.ts';

/** `watch` is for whoever waits for the edit now; after a crash nobody does. */
type Write<Edit, Written, Watch> = (documentId: string, edit: Edit, watch?: Watch) => Promise<Written>;

/**
 * `edit` has to be a plain record. The file that calls this stands under `name` among the `draftEditors` of its folder's
 * contributions, or nobody would write the record again.
 */
export function lastingEdit<Edit, Written, Watch>(
  name: string,
  write: Write<Edit, Written, Watch>,
): Write<Edit, Written, Watch> {
  const writeKept: typeof write = (documentId, edit, watch) => {
    const writing = write(documentId, edit, watch);
    void keepWhileWriting(documentId, { name, record: edit }, writing);
    return writing;
  };
  registerDraftEditor({
    name,
    writeClosed: (documentId, edit) => writeKept(documentId, edit as Edit),
    isTyping: () => false,
    write: async () => {},
    discard: () => {},
  });
  return writeKept;
}
