/** Opening files, for the parts of the frame that stand before the larger half of the program has arrived. */

import { whileOpening } from '../files/opening-store.ts';
import { type PickedFile, pickDocuments } from '../files/pick-files.ts';
import type { RecentEntry } from '../files/recent/recent-store.ts';
import type { ToolId } from '../tools/tool-id.ts';

export async function openPicked(files: PickedFile[], tool?: ToolId): Promise<void> {
  // Begins here, since the code that opens files may still have to arrive.
  await whileOpening(files[0].file.name, async () => {
    const { openFiles } = await import('../files/open-files.ts');
    await openFiles(files, { tool });
  });
}

/** Asks at once: browsers show a file picker only shortly after the click. */
export async function pickAndOpen(): Promise<void> {
  const files = await pickDocuments();
  if (!files.length) return;
  // The next keys are meant for the opened pages, not for the button.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  await openPicked(files);
}

export async function openRecent(entry: RecentEntry): Promise<void> {
  await whileOpening(entry.name, async () => {
    const { openRecentEntry } = await import('../files/recent/open-recent.ts');
    await openRecentEntry(entry);
  });
}
