/** The pictures of one kind in the panel, to place, remove or add to. */

import { Plus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { placeSignatureImage } from '../fill-commands.ts';
import { type SignatureKind, savedSignaturesStore } from './saved-signatures.ts';
import { SignatureCreatorDialog } from './signature-creator-dialog.tsx';
import { draftSignature, signatureDraftStore } from './signature-draft.ts';
import { SIGNATURE_KINDS } from './signature-kinds.ts';

/**
 * Lists the saved pictures of one kind and places one on a click. The store holds both kinds in
 * one list, hence the filter. The dialog for a new picture opens by the button or by a draft of
 * this kind, and what it creates is placed straight away, like a click on a saved one.
 */
export function SavedSignaturesSection({ documentId, kind }: { documentId: string; kind: SignatureKind }) {
  const { list, remove } = savedSignaturesStore();
  // Reduced to a boolean, so another stroke, which replaces the draft, doesn't change the result.
  // A draft of the other kind doesn't count here.
  const isDrawn = signatureDraftStore((drafts) => drafts[documentId]?.kind === kind);
  const [creating, setCreating] = useState(isDrawn);
  // After a crash the draft may arrive behind the panel.
  if (isDrawn && !creating) setCreating(true);
  // Both steps are needed: if the draft stayed, `isDrawn` would still be true and the next render
  // would open the dialog again.
  const close = () => {
    draftSignature(documentId, undefined);
    setCreating(false);
  };
  const { heading, create } = SIGNATURE_KINDS[kind];
  return (
    <PanelSection title={heading}>
      {list
        .filter((saved) => saved.kind === kind)
        .map((saved) => (
          <div key={saved.id} className="flex items-center gap-1">
            <button
              type="button"
              aria-label={`${heading} setzen`}
              className="min-w-0 flex-1 rounded-field border border-line-strong bg-white p-2 transition hover:border-faint"
              onClick={() => placeSignatureImage(documentId, saved)}
            >
              <img src={saved.dataUrl} alt="" draggable={false} className="h-11 w-full object-contain" />
            </button>
            <IconButton size="sm" label={`${heading} entfernen`} onClick={firstPress(() => remove(saved.id))}>
              <Trash2 aria-hidden />
            </IconButton>
          </div>
        ))}
      <Button size="sm" icon={<Plus aria-hidden />} onClick={() => setCreating(true)}>
        {create}
      </Button>
      {creating && (
        <SignatureCreatorDialog
          documentId={documentId}
          kind={kind}
          onClose={close}
          onCreated={(saved) => {
            // The dialog has already put the picture into the store, so dropping the draft here
            // loses nothing.
            close();
            placeSignatureImage(documentId, saved);
          }}
        />
      )}
    </PanelSection>
  );
}
