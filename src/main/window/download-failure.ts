/** Says that an exported file is missing: the runtime, unlike a browser, has no list of downloads that would show it. */

import type { HostWindow, Platform } from '../platform.ts';
import { hostText, type Language } from './strings.ts';

export function showDownloadFailure(
  platform: Platform,
  language: Language,
  window: HostWindow | null,
  name: string,
): void {
  platform.showMessage(window, {
    type: 'error',
    message: hostText(language, 'download.failed', { name }),
    detail: hostText(language, 'download.failed.detail'),
  });
}
