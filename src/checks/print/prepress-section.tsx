/** The check for the print shop in the properties, and the way to the output preview. */

import { useState } from 'react';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { RunStatus } from '../../ui/controls/run-status.tsx';
import { lateView } from '../../ui/late-view.tsx';
import { currentBytes } from '../../workspace/documents/install-bytes.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { CheckSection, FindingList } from '../finding-list.tsx';
import { useDocumentCheck } from '../use-document-check.ts';

const LABELS = { ok: 'in Ordnung', warn: 'Hinweis', fail: 'Problem' };
/**
 * Serves as the name of the task and as the label of its status line, so the two always agree.
 */
const TASK = 'Druckvorstufe prüfen';

/**
 * The preview's code is loaded through a dynamic import, apart from the properties panel.
 */
const OutputPreview = lateView(async () => (await import('./output-preview.tsx')).OutputPreview);

export function PrepressSection({ doc }: DocumentProps) {
  const [showsPreview, setShowsPreview] = useState(false);
  // The check's module is also imported only when a run starts. The document is read from the
  // record's current bytes at that moment, not from the `doc` of the render, and whether it is
  // protected is passed along from the record.
  const { run, start, result } = useDocumentCheck(doc, TASK, async (record, context) => {
    const { checkPrintReadiness } = await import('./print-readiness.ts');
    const pdf = await pdfDocumentCache(await currentBytes(record), record.password);
    return checkPrintReadiness(pdf, { ...context, isEncrypted: record.protection !== undefined });
  });
  // This return has to stay below the hooks, since React needs them in the same order on each
  // render.
  if (doc.proxy.isPureXfa) {
    return (
      <CheckSection title="Druckvorstufe">
        <Hint>
          Ein dynamisches XFA-Formular hat keine festen Seiten. Für die Druckerei bitte zuerst in ein PDF-Formular
          umwandeln.
        </Hint>
      </CheckSection>
    );
  }
  // The preview is mounted only while it is open. Each opening therefore starts afresh on the
  // document's current page, with all inks on and the usual limit.
  return (
    <CheckSection title="Druckvorstufe">
      {result ? (
        <FindingList items={result} labels={LABELS} />
      ) : (
        <Hint>
          Schriften, Bildauflösung, Farben, Transparenz, Endformat und Anschnitt, bevor das Dokument in die Druckerei
          geht.
        </Hint>
      )}
      <div className="flex flex-col gap-2">
        <Button size="sm" onClick={start}>
          {result ? 'Erneut prüfen' : 'Für den Druck prüfen'}
        </Button>
        <Button size="sm" onClick={() => setShowsPreview(true)}>
          Ausgabevorschau
        </Button>
      </div>
      <RunStatus run={run} label={TASK} />
      {showsPreview && <OutputPreview doc={doc} onClose={() => setShowsPreview(false)} />}
    </CheckSection>
  );
}
