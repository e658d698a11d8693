/** What the desktop host offers the interface. Its presence is the one test for running inside the desktop program. */

export const desktopBridge = (globalThis as { parvelaDesktop?: object }).parvelaDesktop;
