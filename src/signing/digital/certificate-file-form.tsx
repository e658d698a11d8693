/** Picks a certificate file and opens it with its password. */

import { type SubmitEvent, useRef, useState } from 'react';
import { CertificateFileError, WrongPasswordError } from '../../crypto/password-based.ts';
import { readPkcs12 } from '../../crypto/pkcs12.ts';
import { FileChoice } from '../../ui/controls/file-choice.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { useRun } from '../../ui/use-run.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { signingIdentityStore } from '../signing-identity-store.ts';
import { FormActions } from './form-actions.tsx';

async function openCertificateFile(file: File, password: string) {
  try {
    // Many files, such as those of the tax office, hold a second key that is only for encryption.
    return await readPkcs12(await readFileBytes(file), password, ({ canSign }) => canSign);
  } catch (cause) {
    if (cause instanceof WrongPasswordError || cause instanceof CertificateFileError) throw cause;
    throw new Error('Die Datei lässt sich nicht öffnen. Ist es eine Zertifikatsdatei (.p12, .pfx)?', { cause });
  }
}

export function CertificateFileForm({ onClose }: { onClose: () => void }) {
  const [file, setFile] = useState<File>();
  const [password, setPassword] = useState('');
  const passwordInput = useRef<HTMLInputElement>(null);
  const run = useRun();

  const choose = async () => {
    const [picked] = await pickFiles({ multiple: false, kinds: ['certificate'] });
    if (!picked) return;
    setFile(picked.file);
    run.cancel();
    passwordInput.current?.focus();
  };
  const open = async (event: SubmitEvent) => {
    event.preventDefault();
    const identity = file && (await run.start(() => openCertificateFile(file, password)));
    if (identity) signingIdentityStore.getState().remember(identity, file.name);
  };

  return (
    <form onSubmit={open} className="flex flex-col gap-4">
      <FileChoice name={file?.name} onChoose={choose} />
      <TextField
        ref={passwordInput}
        label="Kennwort der Datei"
        type="password"
        autoComplete="off"
        value={password}
        error={run.error}
        onChange={({ target }) => setPassword(target.value)}
      />
      <FormActions label={run.busy ? 'Öffnet …' : 'Öffnen'} disabled={!file || run.busy} onCancel={onClose} />
    </form>
  );
}
