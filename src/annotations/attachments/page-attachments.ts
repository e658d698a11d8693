/** Hands out a file that is asked for on the page, by its icon or a link. Draws nothing. */

import { useEffect } from 'react';
import { getViewer } from '../../viewer/registry.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';

interface AskedFile {
  filename: string;
  bytes: Uint8Array;
}

async function handOut(documentId: string, { filename, bytes }: AskedFile): Promise<void> {
  const { isPdfName, openAttachment, saveAttachment } = await import('./attachment-commands.ts');
  await (isPdfName(filename) ? openAttachment(documentId, filename, bytes) : saveAttachment(filename, bytes));
}

export function PageAttachments({ documentId, viewId }: ViewPartProps) {
  useEffect(() => {
    const eventBus = getViewer(viewId)?.eventBus;
    const onAsked = (file: AskedFile) => handOut(documentId, file);
    eventBus?.on('attachmentasked', onAsked);
    return () => eventBus?.off('attachmentasked', onAsked);
  }, [documentId, viewId]);
  return null;
}
