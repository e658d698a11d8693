/**
 * The larger half of the program: everything that works on documents. It arrives once the first screen stands, brings
 * the window's keys and takes up what was handed over or left from the last time.
 */

import { startRenderEngine } from '../../pdf/render-document.ts';
import { hasWorkInDialog } from '../../ui/close-after-asking.ts';
import { dialogStore } from '../../ui/dialog-store.ts';
import { isTouchScreen } from '../../ui/taps.ts';
import { startAccount } from '../account/start-account.ts';
import { documentStore } from '../documents/document-store.ts';
import { finishInput } from '../documents/pending-input.ts';
import { restoreSession } from '../documents/recovery/restore-session.ts';
import { hasUnsavedWork, saveSessionNow } from '../documents/recovery/session.ts';
import { wireLaunchAndDesktop } from '../files/desktop/launch.ts';
import { runShortcut } from './keys/shortcuts.ts';
import { registerServiceWorker } from './register-worker.ts';
import { keepBackInside } from './window/back-gesture.ts';
import { keepFocusInSight } from './window/focus-in-sight.ts';
import { focusPressedControls } from './window/focus-pressed.ts';
import { keepPagesInViewWhenNarrow } from './window/narrowed-window.ts';
import { keepTextFromPictures } from './window/paste-text.ts';
import './document/document-workspace.tsx';

/** The browser asks before the page goes while work would be lost. */
function guardUnsavedWork(event: BeforeUnloadEvent) {
  // A drawing counts only once it is ended.
  for (const { proxy } of documentStore.getState().docs) finishInput(proxy, true);
  if (!hasUnsavedWork() && !hasWorkInDialog()) return;
  saveSessionNow();
  event.preventDefault();
  event.returnValue = '';
}

/** For what the first document brings after its first page. */
const PAUSE_BEFORE_KEEPING = 5000;

/** The service worker fetches the whole program. On a slow line that must not hold up the first document. */
async function keepForOffline() {
  await startRenderEngine().catch(console.error);
  setTimeout(registerServiceWorker, PAUSE_BEFORE_KEEPING);
}

/** Phones end a page while another app is in front, such as the camera. The dialog brings back what it held. */
async function goOnInDialog() {
  const { hasKeptPhotos } = await import('../../pages/scan/kept-photos.ts');
  const { keptInvoice } = await import('../../einvoice/dialog/kept-invoice.ts');
  const dialog = (await hasKeptPhotos()) ? 'scan' : keptInvoice() && 'invoice';
  if (dialog && !dialogStore.getState().current) dialogStore.getState().open(dialog);
}

async function startOnTouchScreen() {
  if (isTouchScreen()) (await import('./window/touch-screen.ts')).startOnTouchScreen();
}

export function startDocuments(): void {
  window.addEventListener('keydown', runShortcut);
  window.addEventListener('beforeunload', guardUnsavedWork);
  keepBackInside();
  keepFocusInSight();
  focusPressedControls();
  keepTextFromPictures();
  keepPagesInViewWhenNarrow();
  wireLaunchAndDesktop();
  void startAccount();
  void restoreSession().then(goOnInDialog).catch(console.error);
  void startOnTouchScreen().catch(console.error);
  void keepForOffline();
}
