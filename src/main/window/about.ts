/** The About box. */

import { PRODUCT_NAME, PUBLISHER } from '../identity.ts';
import type { HostWindow, Platform } from '../platform.ts';
import { hostText, type Language } from './strings.ts';

/**
 * The three detail texts become one, a line each. `runtimeVersions` goes in whole as the values:
 * its `electron` and `chrome` entries fill the text of 'about.runtime', and a name it lacked would
 * show in braces.
 */
export function showAbout(platform: Platform, language: Language, window: HostWindow | null): void {
  const { version, runtimeVersions } = platform;
  platform.showMessage(window, {
    type: 'info',
    title: hostText(language, 'about.title'),
    message: PRODUCT_NAME,
    detail: [
      hostText(language, 'about.version', { version }),
      hostText(language, 'about.publisher', { publisher: PUBLISHER }),
      hostText(language, 'about.runtime', runtimeVersions),
    ].join('\n'),
    buttons: [hostText(language, 'about.ok')],
    noLink: true,
  });
}
