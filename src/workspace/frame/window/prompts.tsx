/** The dialogs that answer pending questions: a document's password, a certificate file, a choice. They may lie over another dialog. */

import { FileKey2 } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../../../ui/controls/button.tsx';
import { classes } from '../../../ui/controls/classes.ts';
import { Dialog } from '../../../ui/controls/dialog.tsx';
import { FormDialog } from '../../../ui/controls/form-dialog.tsx';
import { TextField } from '../../../ui/controls/text-input.tsx';
import {
  type CertificatePrompt,
  type ConfirmPrompt,
  type PasswordPrompt,
  promptStore,
  type SecretPrompt,
} from '../../../ui/prompt-store.ts';
import { readFileBytes } from '../../files/files.ts';
import { pickFiles } from '../../files/pick-files.ts';

/**
 * Closing answers null, submitting answers the typed text. An empty password can't be sent, so
 * whoever waits on `resolve` gets null or at least one character.
 */
function PasswordDialog({ name, wrong, resolve }: PasswordPrompt) {
  const [password, setPassword] = useState('');
  return (
    <FormDialog
      width="sm"
      submitLabel="Öffnen"
      title="Kennwort eingeben"
      description={`„${name}“ ist mit einem Kennwort geschützt.`}
      canSubmit={password !== ''}
      onClose={() => resolve(null)}
      onSubmit={() => resolve(password)}
    >
      <TextField
        label="Kennwort"
        type="password"
        name="document-password"
        autoComplete="off"
        value={password}
        onChange={(event) => setPassword(event.target.value)}
        error={wrong ? 'Das Kennwort stimmt nicht. Versuche es noch einmal.' : undefined}
      />
    </FormDialog>
  );
}

/**
 * Keeps the same contract as the password dialog, null for closing and a non-empty text for
 * submitting, but takes title, label and error text from the prompt.
 */
function SecretDialog({ title, label, error, resolve }: SecretPrompt) {
  const [secret, setSecret] = useState('');
  return (
    <FormDialog
      width="sm"
      submitLabel="Signieren"
      title={title}
      canSubmit={secret !== ''}
      onClose={() => resolve(null)}
      onSubmit={() => resolve(secret)}
    >
      <TextField
        label={label}
        type="password"
        autoComplete="off"
        value={secret}
        onChange={(event) => setSecret(event.target.value)}
        error={error}
      />
    </FormDialog>
  );
}

interface CertificateFile {
  bytes: Uint8Array;
  name: string;
}

/**
 * The prompt itself, plus the file that `Prompts` keeps for the dialog.
 */
interface CertificateDialogProps extends CertificatePrompt {
  chosen: CertificateFile | null;
  onChoose: (file: CertificateFile) => void;
}

/**
 * Only the file is required here: the password may be empty and is passed on as it is. The file
 * comes in from the parent, while the password is local and goes when the dialog unmounts.
 */
function CertificateDialog({ name, error, resolve, chosen, onChoose }: CertificateDialogProps) {
  const [password, setPassword] = useState('');
  const choose = async () => {
    // If nothing is picked, `picked` is undefined and the file chosen before stays.
    const [picked] = await pickFiles({ multiple: false, kinds: ['certificate'] });
    // The bytes are read before the choice is reported, so the button shows the new name, and
    // submitting uses the new file, only once it is in memory.
    if (picked) onChoose({ bytes: await readFileBytes(picked.file), name: picked.file.name });
  };
  return (
    <FormDialog
      width="sm"
      submitLabel="Öffnen"
      title="Für Zertifikate verschlüsselt"
      description={`„${name}“ lässt sich nur mit einem der Zertifikate öffnen, für die es verschlüsselt wurde. Wähle deine Zertifikatsdatei und gib ihr Kennwort ein; sie bleibt auf diesem Gerät.`}
      canSubmit={chosen !== null}
      onClose={() => resolve(null)}
      onSubmit={() => chosen && resolve({ file: chosen.bytes, fileName: chosen.name, password })}
    >
      <Button icon={<FileKey2 aria-hidden />} onClick={choose}>
        <span className="truncate">{chosen?.name ?? 'Zertifikatsdatei wählen (.p12, .pfx)'}</span>
      </Button>
      <TextField
        label="Kennwort der Zertifikatsdatei"
        type="password"
        name="certificate-password"
        autoComplete="off"
        value={password}
        onChange={(event) => setPassword(event.target.value)}
        error={error}
      />
    </FormDialog>
  );
}

/**
 * Answers with the key of the pressed choice, or null when the dialog is closed without one.
 */
function ConfirmDialog({ title, body, choices, resolve }: ConfirmPrompt) {
  // With three choices or more the first one is the way aside, apart from the answer and its refusal.
  const apart = choices.length > 2;
  // Two choices give the small width and plain buttons. Three give the medium width, buttons of
  // full width on small screens, and `mr-auto` on index 0, which pushes the other two to the far
  // side.
  return (
    <Dialog
      open
      onOpenChange={(open) => !open && resolve(null)}
      width={apart ? 'md' : 'sm'}
      title={title}
      description={body}
      footer={choices.map(({ key, label, variant }, index) => (
        <Button
          key={key}
          variant={variant}
          styleClass={apart ? classes('max-sm:w-full', index === 0 && 'mr-auto') : undefined}
          onClick={() => resolve(key)}
        >
          {label}
        </Button>
      ))}
    />
  );
}

/**
 * Each kind of prompt has its own slot in the store, so several can be mounted side by side. A
 * dialog goes as soon as its slot is empty, and its typed text with it.
 */
export function Prompts() {
  // The certificate file is held here because this component outlives the dialog. It is therefore
  // still chosen when a later certificate prompt appears, even one for another document.
  const { secret, password, certificate, confirm } = promptStore();
  // Stays between tries, so that a wrong password costs only the password.
  const [certificateFile, setCertificateFile] = useState<CertificateFile | null>(null);
  return (
    <>
      {secret && <SecretDialog {...secret} />}
      {password && <PasswordDialog {...password} />}
      {certificate && <CertificateDialog {...certificate} chosen={certificateFile} onChoose={setCertificateFile} />}
      {confirm && <ConfirmDialog {...confirm} />}
    </>
  );
}
