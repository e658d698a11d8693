/** The one window: its place, what its page may do, and the question before unsaved work is lost. */

import { join } from 'node:path';
import type { MessageBoxOptions } from 'electron';
import { CONTEXT_ARGUMENT, type DesktopContext } from '../../preload/bridge.ts';
import { PRODUCT_NAME } from '../identity.ts';
import { log } from '../log.ts';
import { decideLink, isAppUrl } from '../page/links.ts';
import type { HostWindow, Platform } from '../platform.ts';
import { hostText, type Language } from './strings.ts';
import { clampToDisplays, MIN_HEIGHT, MIN_WIDTH, readWindowState, writeWindowState } from './window-state.ts';

/** Chromium's code for a load that something newer replaced. */
const ABORTED = -3;

/**
 * What the window tells its owner. All but `hasProtectedChanges` are plain notices.
 */
interface WindowReports {
  painted(): void;
  loaded(): void;
  /** The person keeps the page, which blocked its unloading. */
  stayed(): void;
  /**
   * Asked at the moment of leaving, and it only chooses the wording of the question.
   */
  hasProtectedChanges(): boolean;
  closed(): void;
}

/**
 * The order of the buttons is a contract with `leaving`: 0 stays and 1 leaves. Both the default
 * and the cancel button are 0, so that Enter or Escape keeps the document.
 */
function unloadQuestion(language: Language, isProtected: boolean): MessageBoxOptions {
  return {
    type: 'question',
    message: hostText(language, isProtected ? 'unload.message' : 'unload.unkept.message'),
    detail: hostText(language, isProtected ? 'unload.detail' : 'unload.unkept.detail'),
    buttons: [hostText(language, 'unload.stay'), hostText(language, 'unload.leave')],
    defaultId: 0,
    cancelId: 0,
  };
}

/** Doesn't load the interface yet. */
export function createWindow(platform: Platform, language: Language, reports: WindowReports): HostWindow {
  const stateFile = join(platform.dataFolder(), 'window-state.json');
  // `maximized` is split off because it is no part of the bounds; `painted` applies it later.
  const { maximized, ...place } = clampToDisplays(readWindowState(stateFile), platform.workAreas());
  // Reaches the preload script as JSON behind a known prefix in its process arguments.
  const context: DesktopContext = { platform: platform.os, version: platform.version, language };

  // Tells whether the address counted as external, not whether opening worked: a failure there is
  // swallowed.
  const openOutside = (address: string) => {
    const link = decideLink(address);
    if (link.kind === 'external') void platform.openExternal(link.url).catch(() => {});
    return link.kind === 'external';
  };

  // The handlers below use `window` itself, so none of them may run before this call has returned.
  const window = platform.createWindow(
    {
      ...place,
      minWidth: MIN_WIDTH,
      minHeight: MIN_HEIGHT,
      title: PRODUCT_NAME,
      autoHideMenuBar: true,
      backgroundColor: '#f5f7fb',
      show: false,
      webPreferences: {
        preload: platform.bridgeScript,
        additionalArguments: [CONTEXT_ARGUMENT + JSON.stringify(context)],
        contextIsolation: true,
        nodeIntegration: false,
        sandbox: true,
        webSecurity: true,
        spellcheck: true,
        // Printing shows a PDF in a frame, and the viewer for that counts as a plugin.
        plugins: true,
      },
    },
    {
      painted() {
        // Not earlier: maximising shows the window.
        if (maximized) window.toggleMaximized();
        // The window was created hidden; shown at this point, it doesn't flash up empty.
        window.show();
        reports.painted();
      },
      loaded: reports.loaded,
      // A replaced load is no failure, so it isn't logged.
      loadFailed(code, description, address) {
        if (code !== ABORTED) log(`load failed: ${description} (${code}) for ${address}`);
      },
      // Only the program's own addresses may load in this window. An external link is opened
      // outside and refused here; anything else is refused and logged.
      navigating(address) {
        if (isAppUrl(address)) return true;
        if (!openOutside(address)) log(`blocked navigation: ${address}`);
        return false;
      },
      windowRefused: openOutside,
      // The answer is needed at once, so `ask` has to block. Any result but 1 counts as staying.
      leaving() {
        const leave = platform.ask(window, unloadQuestion(language, reports.hasProtectedChanges())) === 1;
        if (!leave) reports.stayed();
        return leave;
      },
      // Done while the window still exists and can be measured. The normal bounds are stored even
      // when it is maximised, so that restoring it next time leads back to the earlier size.
      closing() {
        const { x, y, width, height } = window.normalBounds();
        writeWindowState(stateFile, { x, y, width, height, maximized: window.isMaximized() });
      },
      closed: reports.closed,
    },
  );
  return window;
}
