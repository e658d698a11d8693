/** The pre-check for PDF/A in the properties. */

import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { currentBytes } from '../../workspace/documents/install-bytes.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { CheckSection, FindingList } from '../finding-list.tsx';
import { useDocumentCheck } from '../use-document-check.ts';
import { type PdfaPrecheck, precheckPdfABytes } from './rules/precheck.ts';

const LABELS = { ok: 'bestanden', fail: 'nicht bestanden' };

function summary({ claim, checks }: PdfaPrecheck): string {
  const failed = checks.filter(({ ok }) => !ok).length;
  const claimed = claim
    ? `Das Dokument gibt PDF/A-${claim.part}${claim.conformance.toLowerCase()} an.`
    : 'Das Dokument gibt keinen PDF/A-Teil an.';
  const outcome = failed
    ? `${failed} von ${checks.length} Prüfungen nicht bestanden.`
    : `Alle ${checks.length} Prüfungen bestanden.`;
  return `${claimed} ${outcome}`;
}

export function PdfaCheckSection({ doc }: DocumentProps) {
  const { start, result } = useDocumentCheck(doc, 'PDF/A prüfen', async (record) =>
    precheckPdfABytes(await currentBytes(record), record.password, record.protection !== undefined),
  );
  return (
    <CheckSection title="PDF/A">
      {result ? (
        <>
          <p className="text-label">{summary(result)}</p>
          <FindingList
            labels={LABELS}
            items={result.checks.map(({ id, ok, text, detail }) => ({
              id,
              verdict: ok ? 'ok' : 'fail',
              title: text,
              detail,
            }))}
          />
        </>
      ) : (
        <Hint>Prüft die Regeln von PDF/A, an denen Dateien am häufigsten scheitern.</Hint>
      )}
      <Button size="sm" onClick={start}>
        {result ? 'Erneut prüfen' : 'PDF/A vorprüfen'}
      </Button>
      <Hint>Eine Vorprüfung. Den förmlichen Nachweis liefert veraPDF im Dokumentdienst.</Hint>
    </CheckSection>
  );
}
