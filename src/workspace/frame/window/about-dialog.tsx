/** What the program is and whose work it stands on. */

import { Dialog } from '../../../ui/controls/dialog.tsx';
import { Hint } from '../../../ui/controls/hint.tsx';
import { AppIcon } from '../../../ui/controls/logo.tsx';
import { dialogStore } from '../../../ui/dialog-store.ts';

/**
 * Stays open for as long as it is rendered. Closing therefore goes through the store: when the
 * dialog reports false, `close` is called there, and a report of true is ignored. The component
 * keeps no state of its own that could disagree with the store.
 */
export function AboutDialog() {
  return (
    <Dialog open onOpenChange={(open) => !open && dialogStore.getState().close()} width="sm" title="Über Parvela">
      <div className="flex flex-col items-start gap-4">
        <AppIcon />
        <p>
          Parvela ist das PDF-Werkzeug der Halvern. Dokumente werden auf deinem Gerät geöffnet und bearbeitet; nichts
          davon verlässt den Browser.
        </p>
        <Hint>
          Darstellung mit PDF.js (Apache 2.0), Bearbeitung mit pdf-lib (MIT), Schrift Manrope (SIL OFL 1.1). Alle
          Lizenztexte stehen in der Datei lizenzen.txt, die dem Programm beiliegt.
        </Hint>
      </div>
    </Dialog>
  );
}
