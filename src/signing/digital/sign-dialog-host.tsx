/** Asks who signs, unless that is known; then how. */

import { useState } from 'react';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { SigningServiceForm } from '../remote/signing-service-form.tsx';
import { signingIdentityStore } from '../signing-identity-store.ts';
import { CertificateFileForm } from './certificate-file-form.tsx';
import { SignDialog } from './sign-dialog.tsx';

const METHODS = [
  {
    value: 'file',
    label: 'Zertifikatsdatei',
    description:
      'Eine Zertifikatsdatei (.p12, .pfx) enthält dein Zertifikat und den privaten Schlüssel. Beides bleibt auf diesem Gerät.',
    Form: CertificateFileForm,
  },
  {
    value: 'remote',
    label: 'Fernsignatur',
    description:
      'Ein Vertrauensdienst verwahrt deinen Schlüssel und signiert, auch qualifiziert. An ihn geht nur ein Hashwert, nie das Dokument.',
    Form: SigningServiceForm,
  },
];

function SignMethodDialog({ onClose }: { onClose: () => void }) {
  const [method, setMethod] = useState('file');
  const { description, Form } = METHODS.find(({ value }) => value === method)!;
  return (
    <Dialog open onOpenChange={onClose} width="sm" title="Digital signieren" description={description}>
      <div className="flex flex-col gap-4">
        <SegmentedControl label="Womit signieren" value={method} onChange={setMethod} options={METHODS} />
        <Form onClose={onClose} />
      </div>
    </Dialog>
  );
}

export function SignDialogHost({ doc, onClose }: { doc: OpenDocument; onClose: () => void }) {
  const { identity, remote } = signingIdentityStore();
  const signer = remote ?? identity;
  return signer ? <SignDialog doc={doc} signer={signer} onClose={onClose} /> : <SignMethodDialog onClose={onClose} />;
}
