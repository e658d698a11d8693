/** Tells of what was cropped away and goes along with pages that leave their document. */

import type { PDFPage } from '@cantoo/pdf-lib';
import { croppedWarning } from '../protection/sanitising/cropped-text.ts';
import { notify } from '../ui/notify.ts';

/** Looking at scans takes a while, for which no task needs to wait. */
export async function noteCropped(going: readonly PDFPage[]): Promise<void> {
  const cropped = await croppedWarning(going).catch(() => undefined);
  if (cropped) notify.info(cropped);
}
