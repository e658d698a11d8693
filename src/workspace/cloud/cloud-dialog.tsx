/** "Nextcloud und WebDAV": connecting to a server, then choosing a document there. */

import { Cloud } from 'lucide-react';
import { useEffect } from 'react';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { CloudBrowser } from './cloud-browser.tsx';
import { CloudConnectForm } from './cloud-connect-form.tsx';
import { cloudStore } from './cloud-store.ts';

export function CloudDialog() {
  const { loaded, connection } = cloudStore();
  // The store keeps the promise of its first `load`, so opening the dialog again reads nothing
  // twice. `void` drops that promise, as React expects an effect to return a cleanup function or
  // nothing.
  useEffect(() => void cloudStore.getState().load(), []);
  // Until the device's store was read, a remembered login would look like none, and the form would
  // flash up before the browser.
  if (!loaded) return null;
  return (
    <Dialog
      open
      onOpenChange={(open) => !open && dialogStore.getState().close()}
      width="lg"
      icon={<Cloud aria-hidden />}
      title="Nextcloud und WebDAV"
      description={
        connection
          ? 'Wähle ein Dokument; es wird auf diesem Gerät geöffnet.'
          : 'Verbinde Parvela mit deiner Nextcloud oder einem WebDAV-Server. Die Zugangsdaten bleiben auf diesem Gerät.'
      }
    >
      {connection ? <CloudBrowser connection={connection} /> : <CloudConnectForm />}
    </Dialog>
  );
}
