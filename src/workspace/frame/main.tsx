/** The interface starts here, with what the first screen needs. The frame never waits for what comes after it. */

import './load-early.ts';
import { createRoot } from 'react-dom/client';
import { notify, toastStore } from '../../ui/notify.ts';
import '../../ui/look/theme.css';
import { recentStore } from '../files/recent/recent-store.ts';
import { AppRoot } from './app-root.tsx';
import { keepCombinedSignals } from './combined-signals.ts';
import { contributeAll } from './contributions.ts';

const PART_MISSING = 'Ein Teil von Parvela ließ sich nicht laden. Prüfe die Verbindung und versuche es noch einmal.';

/** Most of the program loads when first used, so a broken line can show at any click, and every second while typing. */
window.addEventListener('vite:preloadError', () => {
  if (!toastStore.getState().toasts.some(({ text }) => text === PART_MISSING)) notify.error(PART_MISSING);
});

// Set by `first-paint.js`, which then says what is wrong.
if (!document.documentElement.dataset.tooOld) {
  keepCombinedSignals();
  contributeAll();
  void recentStore.getState().load();
  createRoot(document.getElementById('root')!).render(<AppRoot />);
}
