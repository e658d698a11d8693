/** Hands out a file that is asked for on the page, by its icon or a link. Draws nothing. */

import { useEffect } from 'react';
import { type AskedFile, getViewer } from '../../viewer/registry.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';

async function handOut(documentId: string, { filename, bytes }: AskedFile): Promise<void> {
  const { isPdfName, openAttachment, saveAttachment } = await import('./attachment-commands.ts');
  await (isPdfName(filename) ? openAttachment(documentId, filename, bytes) : saveAttachment(filename, bytes));
}

export function PageAttachments({ documentId, viewId }: ViewPartProps) {
  useEffect(() => {
    const entry = getViewer(viewId);
    const onAsked = () => {
      for (const file of entry?.askedFiles.splice(0) ?? []) void handOut(documentId, file);
    };
    entry?.eventBus.on('attachmentasked', onAsked);
    // The page can be pressed before this part has come.
    onAsked();
    return () => entry?.eventBus.off('attachmentasked', onAsked);
  }, [documentId, viewId]);
  return null;
}
