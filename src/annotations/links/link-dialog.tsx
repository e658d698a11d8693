/** Asks where a link leads: to a web page, an e-mail address or a page of the document. */

import { useState } from 'react';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { linkSelection } from './link-commands.ts';
import { type TypedKind, targetAsTyped, typedTarget } from './link-input.ts';
import type { LinkInfo, LinkTarget } from './links.ts';

const KINDS: { value: TypedKind; label: string }[] = [
  { value: 'web', label: 'Webseite' },
  { value: 'mail', label: 'E-Mail' },
  { value: 'page', label: 'Seite' },
];

interface LinkDialogProps {
  pages: number;
  initial?: LinkInfo['target'];
  onClose: () => void;
  onSave: (target: LinkTarget) => void;
}

export function LinkDialog({ pages, initial, onClose, onSave }: LinkDialogProps) {
  const [typed, setTyped] = useState(() => targetAsTyped(initial));
  const target = typedTarget(typed, pages);
  const fields = {
    // Not of the type "url", which would hold back an address without a scheme.
    web: { label: 'Webadresse', inputMode: 'url', placeholder: 'www.beispiel.de' },
    mail: { label: 'E-Mail-Adresse', inputMode: 'email', placeholder: 'name@beispiel.de' },
    page: { label: `Seite (1 bis ${pages})`, type: 'number', min: 1, max: pages },
  } as const;
  return (
    <FormDialog
      width="sm"
      title={initial ? 'Link ändern' : 'Link einfügen'}
      submitLabel="Speichern"
      canSubmit={!!target}
      onClose={onClose}
      onSubmit={() => {
        if (target) onSave(target);
        onClose();
      }}
    >
      <SegmentedControl
        label="Ziel"
        options={KINDS}
        value={typed.kind}
        onChange={(kind) => kind !== typed.kind && setTyped({ kind, text: '' })}
      />
      <TextField
        {...fields[typed.kind]}
        spellCheck={false}
        autoCapitalize="none"
        value={typed.text}
        onChange={({ target }) => setTyped({ ...typed, text: target.value })}
      />
    </FormDialog>
  );
}

interface SelectionProps {
  documentId: string;
  parts: PageQuads[];
  onClose: () => void;
}

export function SelectionLinkDialog({ documentId, parts, onClose }: SelectionProps) {
  return (
    <LinkDialog
      pages={getDocument(documentId)?.proxy.numPages ?? 1}
      onClose={onClose}
      onSave={(target) => void linkSelection(documentId, parts, target)}
    />
  );
}
