/** Hands out a file that is asked for on the page, by its icon or a link. Draws nothing. */

import { useEffect } from 'react';
import { getViewer } from '../../viewer/registry.ts';
import type { ViewPartProps } from '../../workspace/tools/contributions.ts';

async function handOut({ filename, bytes }: { filename: string; bytes: Uint8Array }): Promise<void> {
  const { isPdfName, openAttachment, saveAttachment } = await import('./attachment-commands.ts');
  await (isPdfName(filename) ? openAttachment : saveAttachment)(filename, bytes);
}

export function PageAttachments({ viewId }: ViewPartProps) {
  useEffect(() => {
    const eventBus = getViewer(viewId)?.eventBus;
    eventBus?.on('attachmentasked', handOut);
    return () => eventBus?.off('attachmentasked', handOut);
  }, [viewId]);
  return null;
}
