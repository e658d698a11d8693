/** The program works without a net after the first visit, and offers a new version instead of taking it under people's hands. */

import { notify } from '../../ui/notify.ts';
import { desktopBridge } from '../files/desktop/desktop-bridge.ts';

function offer(worker: ServiceWorker) {
  notify.info('Eine neue Version von Parvela ist da. Speichere deine Dokumente und lade dann neu.', {
    label: 'Neu laden',
    run: () => worker.postMessage('skipWaiting'),
  });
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
  let reloading = false;
  navigator.serviceWorker.addEventListener('controllerchange', () => {
    if (!updating || reloading) return;
    reloading = true;
    location.reload();
  });
  const start = () => void register(updating).catch(() => {});
  if (document.readyState === 'complete') start();
  else window.addEventListener('load', start, { once: true });
}
