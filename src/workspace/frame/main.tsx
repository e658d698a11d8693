/** The interface starts here. The frame never waits for what comes after it: files handed over, work kept from the last time. */

import { createRoot } from 'react-dom/client';
import '../../ui/theme.css';
import { restoreSession } from '../documents/restore-session.ts';
import { wireLaunchAndDesktop } from '../files/launch.ts';
import { recentStore } from '../files/recent-store.ts';
import { AppRoot } from './app-root.tsx';
import { registerServiceWorker } from './register-worker.ts';
import { registerUpperFloors } from './registrations.ts';
import { registerToolViews } from './tool-views.ts';

registerUpperFloors();
registerToolViews();
void recentStore.getState().load();
createRoot(document.getElementById('root')!).render(<AppRoot />);
registerServiceWorker();
wireLaunchAndDesktop();
void restoreSession();
