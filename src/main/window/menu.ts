/**
 * The application menu. An entry with a key that isn't registered only shows it: the key itself goes to the page. On
 * Windows and Linux the bar is hidden, and the entries matter for the keys they bring.
 */

import type { MenuItemConstructorOptions } from 'electron';
import { PRODUCT_NAME } from '../identity.ts';
import { hostText, type Language, type TextKey } from './strings.ts';

/**
 * Only what no Electron role does on the system at hand; the other entries rely on roles.
 */
interface MenuActions {
  open(): void;
  about(): void;
  /**
   * Used outside macOS only, where the `zoom` role is missing.
   */
  toggleMaximized(): void;
}

const SEPARATOR: MenuItemConstructorOptions = { type: 'separator' };

/**
 * Returns a plain template and installs nothing. On macOS the order is program, file, edit, view,
 * window; elsewhere the program menu is left out and help comes last.
 */
export function buildMenu(os: string, language: Language, actions: MenuActions): MenuItemConstructorOptions[] {
  const isMac = os === 'darwin';
  // The options are spread after the label, so a `label` among them would replace the translated
  // one.
  const entry = (key: TextKey, options: MenuItemConstructorOptions): MenuItemConstructorOptions => ({
    label: hostText(language, key),
    ...options,
  });
  // For keys the page handles itself: opening, undoing and redoing. Registering them would let the
  // menu take the key first.
  const shown = (accelerator: string) => ({ accelerator, registerAccelerator: false });
  // On macOS the keys for cut, copy, paste and select all work through the menu, so they are
  // registered there. Elsewhere the page gets them without it.
  const editing = (letter: string) => ({ accelerator: `CmdOrCtrl+${letter}`, registerAccelerator: isMac });
  // `about` and `quit` are built once and have one place on each system: the program menu on
  // macOS, otherwise help and file.
  const about = entry('menu.help.about', { click: actions.about });
  const quit = entry('menu.file.quit', { role: 'quit' });

  // Built on every system but handed out on macOS only, since roles such as `services` and
  // `unhide` exist just there.
  const program: MenuItemConstructorOptions = {
    label: PRODUCT_NAME,
    submenu: [
      about,
      SEPARATOR,
      entry('menu.mac.services', { role: 'services' }),
      SEPARATOR,
      entry('menu.mac.hide', { role: 'hide' }),
      entry('menu.mac.hideOthers', { role: 'hideOthers' }),
      entry('menu.mac.unhide', { role: 'unhide' }),
      SEPARATOR,
      quit,
    ],
  };
  const file = entry('menu.file', {
    submenu: [
      entry('menu.file.open', { ...shown('CmdOrCtrl+O'), click: actions.open }),
      SEPARATOR,
      entry('menu.file.closeWindow', { role: 'close' }),
      ...(isMac ? [] : [quit]),
    ],
  });
  // Each role has a default key of its own; the accelerator beside it replaces that, so that the
  // key shown is the one meant for this system.
  const edit = entry('menu.edit', {
    submenu: [
      entry('menu.edit.undo', { role: 'undo', ...shown('CmdOrCtrl+Z') }),
      entry('menu.edit.redo', { role: 'redo', ...shown(isMac ? 'Shift+Cmd+Z' : 'Ctrl+Y') }),
      SEPARATOR,
      entry('menu.edit.cut', { role: 'cut', ...editing('X') }),
      entry('menu.edit.copy', { role: 'copy', ...editing('C') }),
      entry('menu.edit.paste', { role: 'paste', ...editing('V') }),
      SEPARATOR,
      entry('menu.edit.selectAll', { role: 'selectAll', ...editing('A') }),
    ],
  });
  // These entries name no accelerator, so the default keys of their roles apply.
  const view = entry('menu.view', {
    submenu: [
      entry('menu.view.reload', { role: 'reload' }),
      SEPARATOR,
      entry('menu.view.fullScreen', { role: 'togglefullscreen' }),
      SEPARATOR,
      entry('menu.view.actualSize', { role: 'resetZoom' }),
      entry('menu.view.zoomIn', { role: 'zoomIn' }),
      entry('menu.view.zoomOut', { role: 'zoomOut' }),
      SEPARATOR,
      entry('menu.view.devTools', { role: 'toggleDevTools' }),
    ],
  });
  const window = entry('menu.window', {
    role: 'window',
    submenu: [
      entry('menu.window.minimize', { role: 'minimize' }),
      // Only macOS has this action of its own.
      entry('menu.window.zoom', isMac ? { role: 'zoom' } : { click: actions.toggleMaximized }),
      ...(isMac
        ? [SEPARATOR, entry('menu.mac.front', { role: 'front' })]
        : [entry('menu.window.close', { role: 'close' })]),
    ],
  });
  const help = entry('menu.help', { role: 'help', submenu: [about] });
  return [...(isMac ? [program] : []), file, edit, view, window, ...(isMac ? [] : [help])];
}
