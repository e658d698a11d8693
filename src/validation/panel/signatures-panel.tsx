/** The sidebar panel with one card per signature. */

import { FileCheck2, Signature } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { Waiting } from '../../ui/controls/hint.tsx';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { SidePanel } from '../../ui/controls/side-panel.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { showPanel } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { type CheckedSignatures, rateSignatures } from '../signature-checks.ts';
import { trustListStore } from '../trust/trust-list-store.ts';
import { SignatureCard } from './signature-card.tsx';
import { openSignatureReport } from './signature-commands.ts';
import { type Findings, useCheckedSignatures } from './use-checked-signatures.ts';
import { useEndsOnSaving } from './use-ends-on-saving.ts';

/**
 * The shown signatures travel together with the checked ones because the two can be different
 * objects: with input waiting, value is what withWaitingInput returned, while checked holds what
 * the check itself gave.
 */
interface ListProps extends DocumentProps, Pick<Findings, 'checked'> {
  value: CheckedSignatures;
}

/**
 * Pairs two lists by position: a long-term result is looked up by the shown signature, a rating by
 * the entry of checked.signatures at the same index. Both lists must therefore keep the same
 * order, or a card would show the rating of another signature.
 */
function SignatureList({ doc, value: { signatures, longTerm }, checked }: ListProps) {
  const { password } = doc;
  const { bytes } = checked;
  const { status, store, init } = trustListStore();
  // The void hides the result of init from React, which expects an effect to return nothing or a
  // cleanup function.
  useEffect(() => void init(), [init]);
  // Rates the bytes in checked instead of doc.bytes, because after a switch to the saved file
  // these differ and the ratings must belong to the signatures used for the lookup below. Without
  // a store nothing is rated, and the cards appear without ratings.
  const eidas = useLoaded(() => store && rateSignatures(bytes, store, password), [bytes, store, password]).value;
  return (
    <ol aria-live="polite">
      {signatures.map((signature, index) => (
        <SignatureCard
          key={index}
          doc={doc}
          signature={signature}
          index={index}
          longTerm={longTerm.get(signature)}
          eidas={eidas?.get(checked.signatures[index])}
        />
      ))}
      {status === 'none' && (
        <li className="flex flex-col items-start gap-2 border-t border-line p-4 text-caption text-muted">
          Ob Signaturen qualifiziert nach eIDAS sind, zeigt Parvela mit der EU-Vertrauensliste.
          <Button size="sm" onClick={() => dialogStore.getState().open('settings', 'trust')}>
            Vertrauensliste laden
          </Button>
        </li>
      )}
    </ol>
  );
}

export function SignaturesPanel({ doc }: DocumentProps) {
  const { id } = doc;
  const { value, error, loading, checked } = useCheckedSignatures(doc);
  const willEnd = useEndsOnSaving(doc);
  // A missing value counts as not signed here, but the empty state below asks for value as well.
  // So a document is called unsigned only after a check that found no signature, not when the
  // check failed.
  const isSigned = value !== undefined && value.signatures.length > 0;
  const report = isSigned && (
    <IconButton size="sm" label="Prüfbericht als PDF" disabled={!!doc.busy} onClick={() => openSignatureReport(id)}>
      <FileCheck2 aria-hidden />
    </IconButton>
  );
  return (
    <SidePanel title="Signaturen" onClose={() => showPanel(id, null)} actions={report}>
      {loading && <Waiting>Prüft …</Waiting>}
      <ErrorLine styleClass="p-4">{error}</ErrorLine>
      {isSigned && willEnd && (
        <div className="px-4 pt-4">
          <Note tone="warn">
            Der Schutz des Dokuments ist geändert. In der gespeicherten Datei sind die Signaturen dadurch ungültig.
          </Note>
        </div>
      )}
      {isSigned && <SignatureList doc={doc} value={value} checked={checked} />}
      {value && !isSigned && (
        <EmptyState icon={<Signature aria-hidden />} title="Keine digitalen Signaturen">
          Signaturen mit Zertifikat erscheinen hier mit dem Ergebnis ihrer Prüfung.
        </EmptyState>
      )}
    </SidePanel>
  );
}
