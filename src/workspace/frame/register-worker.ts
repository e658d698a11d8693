/** The program works without a net after the first visit, and offers a new version instead of taking it under people's hands. */

import { notify } from '../../ui/notify.ts';
import { desktopBridge } from '../files/desktop/desktop-bridge.ts';

/** The version that waits. Only one notice stands for it, however many came since. */
let newest: ServiceWorker | undefined;
let reloading = false;

function takeNewVersion() {
  reloading = true;
  if (newest?.state === 'installed') newest.postMessage('skipWaiting');
  // Another window has taken it already.
  else location.reload();
}

function offer(worker: ServiceWorker) {
  if (!newest) {
    notify.lasting('Eine neue Version von Parvela ist da. Speichere deine Dokumente und lade dann neu.', {
      label: 'Neu laden',
      run: takeNewVersion,
    });
  }
  newest = worker;
}

async function register(updating: boolean) {
  const registration = await navigator.serviceWorker.register('/sw.js');
  if (registration.waiting && updating) offer(registration.waiting);
  registration.addEventListener('updatefound', () => {
    const worker = registration.installing;
    worker?.addEventListener('statechange', () => {
      if (worker.state === 'installed' && navigator.serviceWorker.controller) offer(worker);
    });
  });
}

export function registerServiceWorker(): void {
  if (import.meta.env.DEV || !('serviceWorker' in navigator) || desktopBridge) return;
  // On the very first visit the worker just takes over: nothing is new, nothing needs loading again.
  const updating = navigator.serviceWorker.controller !== null;
  // Other windows go on with the version that they run: nobody asked them.
  navigator.serviceWorker.addEventListener('controllerchange', () => {
    if (!reloading) return;
    // The person may decline to leave the page; the next version is then somebody else's wish again.
    reloading = false;
    location.reload();
  });
  const start = () => void register(updating).catch(() => {});
  if (document.readyState === 'complete') start();
  else window.addEventListener('load', start, { once: true });
}
