/** Whether saving will write a signed document anew, because its protection was set, changed or removed. */

import { useLoaded } from '../../ui/use-loaded.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { isEncrypted } from '../../workspace/documents/plain-bytes.ts';

/** View hook. */
export function useEndsOnSaving({ bytes, protection, openedProtection }: OpenDocument): boolean {
  const isChanged = protection !== openedProtection;
  // An edit may already have taken off an encryption that was removed.
  return !!useLoaded(() => isChanged && (!!protection || isEncrypted(bytes)), [isChanged, protection, bytes]).value;
}
