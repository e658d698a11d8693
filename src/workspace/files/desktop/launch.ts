/** Opens what comes from outside: the desktop host's files, and what the operating system hands to the installed web app. */

import type { DesktopBridge, OpenedFile } from '../../../preload/bridge.ts';
import { documentStore, isConfidential, type OpenDocument } from '../../documents/document-store.ts';
import { platformFileHandle } from '../file-handle.ts';
import { reportUnreadable } from '../open-document.ts';
import { openFiles, openFilesFromPicker } from '../open-files.ts';
import type { PickedFile } from '../pick-files.ts';
import { desktopBridge } from './desktop-bridge.ts';
import { desktopFileHandle, fileFromHost } from './desktop-file-handle.ts';

/** TypeScript's platform types don't know the launch queue yet. */
interface LaunchWindow {
  launchQueue?: { setConsumer(consume: (launch: { files?: readonly FileSystemFileHandle[] }) => void): void };
}

async function openHandles(handles: readonly FileSystemFileHandle[]) {
  const files: PickedFile[] = [];
  for (const native of handles) {
    try {
      files.push({ file: await native.getFile(), handle: platformFileHandle(native) });
    } catch (error) {
      reportUnreadable(native.name, error);
    }
  }
  await openFiles(files);
}

/** Only a PDF is saved back to its file; everything else becomes a new document. */
function pickedFromHost(bridge: DesktopBridge, opened: OpenedFile): PickedFile {
  const file = fileFromHost(opened);
  return file.type ? { file, handle: desktopFileHandle(bridge, opened) } : { file };
}

const hasProtectedChanges = (record: OpenDocument) => record.dirty && isConfidential(record);

export function wireLaunchAndDesktop(): void {
  (window as LaunchWindow).launchQueue?.setConsumer(({ files }) => {
    if (files?.length) void openHandles(files);
  });
  const bridge = desktopBridge;
  if (!bridge) return;
  bridge.onOpenFiles((files) => void openFiles(files.map((file) => pickedFromHost(bridge, file))));
  bridge.onOpenRequest(() => void openFilesFromPicker());
  documentStore.subscribe(({ docs }, before) => {
    const exist = docs.some(hasProtectedChanges);
    if (exist !== before.docs.some(hasProtectedChanges)) bridge.reportProtectedChanges(exist);
  });
}
