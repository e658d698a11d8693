/** "Ausfüllen & Unterschreiben": everything to complete and sign a document that somebody else has made. */

import { ShieldCheck } from 'lucide-react';
import { useEffect, useState } from 'react';
import { displayName } from '../crypto/names.ts';
import { Button } from '../ui/controls/button.tsx';
import { Hint } from '../ui/controls/hint.tsx';
import { LinkButton } from '../ui/controls/link-button.tsx';
import { PanelSection } from '../ui/controls/panel-section.tsx';
import { OnlyFields } from '../viewer/only-fields.tsx';
import { placementModeStore, setPlacementMode } from '../viewer/placing/placement-mode.ts';
import { getDocument } from '../workspace/documents/document-store.ts';
import type { DocumentProps } from '../workspace/tools/contributions.ts';
import { SignDialogHost } from './digital/sign-dialog-host.tsx';
import { DYNAMIC_FORM } from './digital/sign-pdf.ts';
import { FillSection } from './fill-section.tsx';
import { SavedSignaturesSection } from './handwritten/saved-signatures-section.tsx';
import { signingIdentityStore } from './signing-identity-store.ts';

function DigitalSignatureSection({ doc }: DocumentProps) {
  // The store is shared by the whole program, so an identity opened for one document is shown, and
  // can be closed, in the panel of each other one.
  const { identity, remote, forget } = signingIdentityStore();
  const [signing, setSigning] = useState(false);
  // A remote key goes first, but the store holds at most one of the two: remembering either clears
  // the other. With neither, this is undefined and the hint is shown.
  const certificate = (remote?.credential ?? identity)?.certificate;
  const holder = certificate && displayName(certificate.subject);
  // Takes every document out of its placement mode, whatever is being placed there. Object.keys
  // gives a list of its own, so the loop doesn't depend on what happens to `byDoc` meanwhile.
  const close = () => {
    forget();
    // A stamp that waits for its place holds the key too, also in another document.
    for (const id of Object.keys(placementModeStore.getState().byDoc)) setPlacementMode(id, null);
  };
  return (
    <PanelSection title="Digitale Signatur">
      <Button variant="primary" icon={<ShieldCheck aria-hidden />} onClick={() => setSigning(true)}>
        Digital signieren
      </Button>
      {certificate ? (
        <p className="text-caption wrap-anywhere text-muted">
          {remote ? `Fernsignatur von ${holder} ist verbunden.` : `Zertifikat von ${holder} ist geöffnet.`}{' '}
          <LinkButton onClick={close}>Schließen</LinkButton>
        </p>
      ) : (
        <Hint>
          Weist mit deinem Zertifikat oder über einen Vertrauensdienst nach, wer signiert hat und dass sich nichts
          geändert hat.
        </Hint>
      )}
      {signing && <SignDialogHost doc={doc} onClose={() => setSigning(false)} />}
    </PanelSection>
  );
}

export function SignPanel({ doc }: DocumentProps) {
  // The effect depends on the id alone, so a new `doc` object for the same document doesn't run
  // its clean-up.
  const { id } = doc;
  // Whoever looks something up in another document goes on placing what was typed or chosen.
  useEffect(
    () => () => {
      // Asks the store at the time of leaving. A document that is still set to this tool keeps its
      // mode; one with another tool, or closed and so undefined, loses it.
      if (getDocument(id)?.tool !== 'sign') setPlacementMode(id, null);
    },
    [id],
  );
  // Has to stay below the effect, because React needs the same hooks in each render.
  if (doc.proxy.isPureXfa) return <OnlyFields>{DYNAMIC_FORM}</OnlyFields>;
  // The key mounts the sections anew for another document, so an open signing dialog doesn't go
  // over to it.
  return (
    <div key={id}>
      <PanelSection>
        <Hint>
          Formularfelder füllst du direkt auf der Seite aus. Unterschrift, Text und Zeichen werden fest in die Seite
          geschrieben.
        </Hint>
      </PanelSection>
      <DigitalSignatureSection doc={doc} />
      <SavedSignaturesSection documentId={id} kind="signature" />
      <SavedSignaturesSection documentId={id} kind="initials" />
      <FillSection documentId={id} />
      <PanelSection>
        <Hint>
          Eine gezeichnete Unterschrift ist eine einfache elektronische Signatur. Für Verträge mit Formvorschrift
          braucht es eine qualifizierte Signatur.
        </Hint>
      </PanelSection>
    </div>
  );
}
