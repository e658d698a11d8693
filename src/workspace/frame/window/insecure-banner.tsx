/** Says what doesn't work over plain HTTP. Browsers treat the own machine as secure, so it stays away there. */

import { ShieldAlert } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../ui/controls/button.tsx';

export function InsecureConnectionBanner() {
  const [dismissed, setDismissed] = useState(false);
  if (window.isSecureContext || dismissed) return null;
  return (
    <div role="status" className="flex items-center gap-3 bg-warn-soft px-4 py-2 text-warn text-caption">
      <ShieldAlert className="size-4 shrink-0" aria-hidden />
      <p className="min-w-0 flex-1">
        Unverschlüsselte Verbindung: Bearbeiten und Speichern gehen, Signieren, Verschlüsseln und die Nutzung ohne Netz
        erst über HTTPS.
      </p>
      <Button size="sm" variant="ghost" onClick={() => setDismissed(true)}>
        Ausblenden
      </Button>
    </div>
  );
}
