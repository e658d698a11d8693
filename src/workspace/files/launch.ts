/** Opens what the operating system hands to the installed web app. */

import { platformFileHandle } from './file-handle.ts';
import { openFiles } from './open-files.ts';

/** TypeScript's platform types don't know the launch queue yet. */
interface LaunchWindow {
  launchQueue?: { setConsumer(consume: (launch: { files?: readonly FileSystemFileHandle[] }) => void): void };
}

async function openHandles(handles: readonly FileSystemFileHandle[]) {
  await openFiles(
    await Promise.all(
      handles.map(async (native) => ({ file: await native.getFile(), handle: platformFileHandle(native) })),
    ),
  );
}

export function wireLaunchAndDesktop(): void {
  (window as LaunchWindow).launchQueue?.setConsumer(({ files }) => {
    if (files?.length) void openHandles(files);
  });
}
