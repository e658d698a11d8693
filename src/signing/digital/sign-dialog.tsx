/** Collects reason, place and look of a signature, and a remote key's secrets. It closes before the signing starts. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { useId, useState } from 'react';
import type { FileIdentity, SigningIdentity } from '../../crypto/signing-identity.ts';
import { readableFieldName } from '../../forms/fields/field-names.ts';
import { ALLOWS, allowedChanges } from '../../pdf/certification.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { listRedactionMarks } from '../../protection/redaction/redaction-marks.ts';
import { Button } from '../../ui/controls/button.tsx';
import { GroupLabel } from '../../ui/controls/field.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { RadioGroup } from '../../ui/controls/radio-group.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { notify } from '../../ui/notify.ts';
import { askSecret } from '../../ui/prompt-store.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { useRun } from '../../ui/use-run.ts';
import type { OpenDocument } from '../../workspace/documents/document-store.ts';
import { createRemoteSigner, type RemoteKey, requestOtp } from '../remote/remote-signer.ts';
import { type WrongSecretError, withServiceErrorText } from '../remote/signing-service.ts';
import { signingIdentityStore } from '../signing-identity-store.ts';
import { CertificateSummary } from './certificate-summary.tsx';
import { placeStampAndSign, signWith } from './sign-commands.ts';
import { listUnsignedSignatureFields, type UnsignedSignatureField } from './signature-field.ts';

const SIGNING_REASONS = [
  'Ich bin der Verfasser dieses Dokuments',
  'Ich habe dieses Dokument geprüft',
  'Ich stimme dem Inhalt zu',
  'Freigegeben',
];

interface Appearance {
  value: string;
  label: string;
  hint?: string;
  field?: string;
}

function appearancesFor(fields: readonly UnsignedSignatureField[]): Appearance[] {
  return [
    ...fields.map(({ name, page }, index) => ({
      value: `field ${index}`,
      label: `In das Signaturfeld „${readableFieldName(name)}“`,
      hint: page ? `Seite ${page}` : undefined,
      field: name,
    })),
    { value: 'draw', label: 'Stempel auf der Seite platzieren', hint: 'Name, Datum und Grund, sichtbar auf der Seite' },
    { value: 'invisible', label: 'Unsichtbar signieren', hint: 'Nur in der Signaturliste zu sehen' },
  ];
}

function describeSource({ service, credential }: RemoteKey): string {
  return `Fernsignatur: ${new URL(service.url).host}${credential.description ? `, ${credential.description}` : ''}`;
}

function closingNote(remote: RemoteKey | undefined, isLocked: boolean): string {
  const appended = isLocked
    ? 'Das Dokument ist gegen jede Änderung zertifiziert. Andere Programme zeigen die Zertifizierung nach einer weiteren Signatur als ungültig.'
    : 'Die Signatur wird an die Datei angehängt, frühere Signaturen bleiben gültig.';
  if (!remote) {
    return `${appended} Mit einer Zertifikatsdatei entsteht eine fortgeschrittene elektronische Signatur; eine qualifizierte braucht eine Signaturkarte oder einen Fernsignaturdienst.`;
  }
  const qualified = remote.credential.certificate.qualified
    ? '; mit diesem qualifizierten Zertifikat entsteht eine qualifizierte elektronische Signatur'
    : '';
  return `${appended} Der Dienst signiert nur einen Hashwert des Dokuments${qualified}.`;
}

function readSigningPlaces(doc: PDFDocument) {
  return {
    fields: listUnsignedSignatureFields(doc),
    isLocked: allowedChanges(doc) === ALLOWS.nothing,
    hasMarks: listRedactionMarks(doc).some(({ rects }) => rects.length > 0),
  };
}

const REFUSED = {
  pin: { title: 'PIN eingeben', label: 'PIN' },
  otp: { title: 'Einmalkennwort eingeben', label: 'Einmalkennwort' },
};

/** The place of the stamp stays: only the secret is asked for again. */
async function askAgain(remote: RemoteKey, { secret, message }: WrongSecretError): Promise<string | null> {
  const isSent = secret === 'otp' && remote.credential.otpOnline;
  if (isSent) await requestOtp(remote);
  const error = isSent ? `${message} Der Dienst hat dir ein neues geschickt.` : message;
  return askSecret({ ...REFUSED[secret], error });
}

async function identityOf(
  signer: FileIdentity | RemoteKey,
  pin: string,
  otp: string,
  signal: AbortSignal,
): Promise<SigningIdentity> {
  if (!('credential' in signer)) return signer;
  if (signer.credential.pin && !pin) throw new Error('Bitte die PIN deines Signaturschlüssels eingeben.');
  if (signer.credential.otp && !otp) throw new Error('Bitte das Einmalkennwort eingeben.');
  const asked = { ...signer, service: { ...signer.service, signal } };
  return withServiceErrorText(() => createRemoteSigner(asked, { pin, otp }, (refused) => askAgain(signer, refused)));
}

interface SignDialogProps {
  doc: OpenDocument;
  signer: FileIdentity | RemoteKey;
  onClose: () => void;
}

export function SignDialog({ doc: { id, bytes, password }, signer, onClose }: SignDialogProps) {
  const { fileName, forget } = signingIdentityStore();
  const remote = 'credential' in signer ? signer : undefined;
  const { certificate } = 'credential' in signer ? signer.credential : signer;
  const reasonsId = useId();
  const [input, setInput] = useState({ pin: '', otp: '', reason: '', location: '' });
  const [chosen, setChosen] = useState<string>();
  const run = useRun();
  const { value: found } = useLoaded(
    () => pdfDocumentCache(bytes, password).then(readSigningPlaces, () => undefined),
    [bytes, password],
  );
  const appearances = appearancesFor(found?.fields ?? []);
  const appearance = appearances.find(({ value }) => value === chosen) ?? appearances[0];

  const bind = (name: keyof typeof input) => ({
    value: input[name],
    onChange: ({ target }: { target: HTMLInputElement }) => setInput({ ...input, [name]: target.value }),
  });
  const askForOtp = (key: RemoteKey) =>
    run.start(async ({ signal }) => {
      await withServiceErrorText(() => requestOtp({ ...key, service: { ...key.service, signal } }));
      notify.ok('Der Dienst hat dir ein Einmalkennwort geschickt.');
    });
  const submit = async () => {
    const identity = await run.start(({ signal }) => identityOf(signer, input.pin, input.otp, signal));
    if (!identity) return;
    const options = { identity, reason: input.reason, location: input.location, field: appearance.field };
    onClose();
    if (appearance.value === 'draw') placeStampAndSign(id, options);
    else await signWith(id, options);
  };

  return (
    <FormDialog
      title={remote ? 'Mit Fernsignatur signieren' : 'Mit Zertifikat signieren'}
      submitLabel={appearance.value === 'draw' ? 'Weiter zum Platzieren' : 'Signieren'}
      canSubmit={!run.busy}
      error={run.error}
      onSubmit={submit}
      onClose={onClose}
    >
      <CertificateSummary
        certificate={certificate}
        source={remote ? describeSource(remote) : fileName}
        onChange={forget}
      />
      {remote?.credential.pin && (
        <TextField label="PIN" type="password" inputMode="numeric" autoComplete="off" {...bind('pin')} />
      )}
      {remote?.credential.otp && (
        <div className="flex flex-wrap items-end gap-2">
          <TextField
            label="Einmalkennwort"
            inputMode="numeric"
            autoComplete="one-time-code"
            styleClass="flex-1 basis-40"
            {...bind('otp')}
          />
          {remote.credential.otpOnline && (
            <Button variant="ghost" disabled={run.busy} onClick={() => askForOtp(remote)}>
              Einmalkennwort anfordern
            </Button>
          )}
        </div>
      )}

      <div className="grid gap-4 sm:grid-cols-[3fr_2fr]">
        <TextField label="Grund" list={reasonsId} placeholder="Optional" autoComplete="off" {...bind('reason')} />
        <TextField label="Ort" placeholder="Optional" autoComplete="off" {...bind('location')} />
      </div>
      <datalist id={reasonsId}>
        {SIGNING_REASONS.map((reason) => (
          <option key={reason} value={reason} />
        ))}
      </datalist>
      <GroupLabel label="Darstellung">
        <RadioGroup
          // Tab would still lead to the option that came first before the fields were found.
          key={appearances.length}
          label="Darstellung"
          value={appearance.value}
          onChange={setChosen}
          options={appearances}
          styleClass="flex flex-col wrap-anywhere"
        />
      </GroupLabel>
      {found?.hasMarks && (
        <Note tone="warn">
          Im Dokument sind Schwärzungen markiert, aber nicht angewendet. Der Text darunter bleibt lesbar, und wendest du
          sie nach dem Signieren an, wird die Signatur ungültig.
        </Note>
      )}
      <Hint>{closingNote(remote, found?.isLocked ?? false)}</Hint>
    </FormDialog>
  );
}
