/** The end of the export panel: what the last export said, the progress, and the button, which stays in sight. */

import { useEffect, useRef } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { PanelFooter, PanelSection } from '../../ui/controls/panel-section.tsx';
import { ProgressBar } from '../../ui/controls/progress-bar.tsx';
import { exportStore } from './export-run.ts';

/**
 * Shows the state that `exportStore` holds for this document. Its main button is of type submit
 * and has no click handler: it works only inside a form, whose `onSubmit` starts the export, as in
 * `ExportPanel`.
 */
export function ExportFooter({ documentId }: { documentId: string }) {
  // A document without an entry in the store yet gives an empty object, so neither messages nor
  // progress show and the button is enabled.
  const { running, progress, errors, changes } = exportStore((states) => states[documentId]) ?? {};
  const outcome = useRef<HTMLDivElement>(null);
  // Runs after rendering, when the messages are already in the page. With "nearest" the panel
  // scrolls only as far as needed, and `scroll-mb-20` on the same element keeps a margin below it,
  // so that the footer doesn't cover the end.
  useEffect(() => {
    if (errors?.length || changes) outcome.current?.scrollIntoView({ block: 'nearest' });
  }, [errors, changes]);

  return (
    <>
      <div ref={outcome} className="flex-1 scroll-mb-20">
        {errors?.map((error) => (
          <ErrorLine key={error} styleClass="px-4 pb-4">
            {error}
          </ErrorLine>
        ))}
        <div aria-live="polite">
          {changes && (
            <PanelSection title={changes.heading} styleClass="border-t">
              <ul className="flex list-disc flex-col gap-1.5 pl-4 text-label wrap-anywhere">
                {changes.notes.map((note) => (
                  <li key={note}>{note}</li>
                ))}
              </ul>
            </PanelSection>
          )}
        </div>
      </div>
      <PanelFooter>
        {running && (
          <div className="flex items-center gap-3">
            <ProgressBar label="Fortschritt des Exports" value={progress ?? null} />
            <Button variant="ghost" size="sm" onClick={() => running.abort()}>
              Abbrechen
            </Button>
          </div>
        )}
        <Button type="submit" variant="primary" disabled={Boolean(running)}>
          Exportieren
        </Button>
      </PanelFooter>
    </>
  );
}
