/** The last section of the properties. The checks behind it load when the button is pressed. */

import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { runReadingTask } from '../../workspace/documents/document-task.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { CheckSection } from '../finding-list.tsx';

/**
 * Serves as the heading of the section and as the name of the task.
 */
const TITLE = 'Konformitätsnachweis';

export function ConformanceEvidenceSection({ doc }: DocumentProps) {
  // The import stands inside the task, so loading the module is part of the work that the task
  // covers. Its signal is passed on so that a cancelled run opens no report.
  const create = () =>
    runReadingTask(doc.id, TITLE, async (record, { signal }) =>
      (await import('./open-evidence.ts')).openEvidence(record, signal),
    );
  // Unsaved changes don't block the button; they only add a sentence about the checksum. A task
  // already running on the document does disable it.
  return (
    <CheckSection title={TITLE}>
      <Hint>
        Fasst PDF/A, Barrierefreiheit, Signaturen, E-Rechnung und Sicherheit in einem Bericht zusammen, mit der
        Prüfsumme der Datei.
        {doc.dirty && ' Speichere vorher, damit die Prüfsumme zur gespeicherten Datei passt.'}
      </Hint>
      <Button size="sm" disabled={doc.busy !== null} onClick={create}>
        Nachweis erstellen
      </Button>
    </CheckSection>
  );
}
