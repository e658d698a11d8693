/** The tool "Schützen". It only notes the protection; saving encrypts. */

import { ShieldCheck, UserPlus } from 'lucide-react';
import { useState } from 'react';
import { isCertificateProtection } from '../../../pdf/encryption/protection-record.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { ErrorLine } from '../../../ui/controls/error-line.tsx';
import { Hint } from '../../../ui/controls/hint.tsx';
import { LabelledChoice } from '../../../ui/controls/labelled-choice.tsx';
import { Note } from '../../../ui/controls/note.tsx';
import { PanelSection } from '../../../ui/controls/panel-section.tsx';
import { useRun } from '../../../ui/use-run.ts';
import { pickFiles } from '../../../workspace/files/pick-files.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { RecipientCopiesSection } from '../../sharing/recipient-copies-section.tsx';
import { describeProtection } from './password-choice.ts';
import { PasswordSection } from './password-section.tsx';
import { addRecipients, setProtection } from './protection-commands.ts';

/**
 * The values are what ProtectPanel compares its state with, so a renamed one must be changed there
 * too.
 */
const METHODS = [
  { value: 'password', label: 'Kennwort' },
  { value: 'certificates', label: 'Zertifikate' },
];

/**
 * Shows what the next saving will do, read from the document's record and not from the form below,
 * whose input counts only once it is submitted.
 */
function ProtectionState({ doc: { id, protection } }: DocumentProps) {
  if (!protection) return <Hint>Verschlüsselt mit AES-256 beim Speichern.</Hint>;
  // Passing undefined is what removes the protection. It goes through setProtection, so the notice
  // offers to undo it.
  const remove = () =>
    setProtection(id, undefined, 'Schutz entfernt. Beim Speichern wird das Dokument ohne Kennwort geschrieben.');
  return (
    <Note
      tone="ok"
      icon={ShieldCheck}
      title="Geschützt mit AES-256"
      action={
        <Button size="sm" onClick={remove}>
          Schutz entfernen
        </Button>
      }
    >
      {describeProtection(protection)}
    </Note>
  );
}

/**
 * Each pick adds to the recipients already there. The names come from the document's protection,
 * so the list grows when addRecipients has patched the record; nothing is kept here.
 */
function CertificateProtectionSection({ doc: { id, protection } }: DocumentProps) {
  const run = useRun();
  const add = async () => {
    const files = (await pickFiles({ kinds: ['publicCertificate'] })).map(({ file }) => file);
    // Choosing no file starts nothing. The run supplies the busy state that locks the button, so a
    // second batch can't be started from it while the first is being added, and the error shown
    // above the button.
    if (files.length > 0) await run.start(() => addRecipients(id, files));
  };
  // While a password protects the document there is no list, as that protection has no names. The
  // index serves as key because two certificates may bear the same name, and new ones are added at
  // the end.
  return (
    <>
      <Hint>
        Nur wer eines der Zertifikate besitzt, kann das Dokument öffnen. Kein Kennwort muss weitergegeben werden.
      </Hint>
      {isCertificateProtection(protection) && (
        <ul aria-label="Empfänger" className="divide-y divide-line rounded-panel border border-line">
          {protection.names.map((name, index) => (
            <li key={index} className="px-3 py-2 text-label font-medium wrap-anywhere">
              {name}
            </li>
          ))}
        </ul>
      )}
      <ErrorLine>{run.error}</ErrorLine>
      <Button variant="primary" icon={<UserPlus aria-hidden />} disabled={run.busy} onClick={add}>
        {run.busy ? 'Verschlüsselt …' : 'Empfänger hinzufügen …'}
      </Button>
      <Hint>
        Zertifikate als .cer, .crt oder .pem, mit RSA- oder EC-Schlüssel. Nimm auch dein eigenes auf, sonst kannst du
        die gespeicherte Datei selbst nicht mehr öffnen.
      </Hint>
    </>
  );
}

export function ProtectPanel({ doc }: DocumentProps) {
  // The protection only decides which method is shown first; React ignores this value after the
  // first render. Switching the method changes nothing about the document until a password is
  // submitted or a recipient added.
  const [method, setMethod] = useState(isCertificateProtection(doc.protection) ? 'certificates' : 'password');
  // Only the section of the chosen method is mounted. Switching away from the password drops its
  // error and hides the passwords again, as both are state of that section.
  return (
    <>
      <PanelSection>
        <ProtectionState doc={doc} />
        <LabelledChoice label="Schutz durch" value={method} onChange={setMethod} options={METHODS} />
        {method === 'password' ? <PasswordSection doc={doc} /> : <CertificateProtectionSection doc={doc} />}
      </PanelSection>
      <RecipientCopiesSection doc={doc} />
    </>
  );
}
