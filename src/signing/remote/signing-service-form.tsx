/** Connects to a signing service and picks one of its keys. The address is remembered, the token never. */

import { type SubmitEvent, useState } from 'react';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { SelectField } from '../../ui/controls/labelled-choice.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { useRun } from '../../ui/use-run.ts';
import { FormActions } from '../digital/form-actions.tsx';
import { signingIdentityStore } from '../signing-identity-store.ts';
import { listCredentials, loadCredential, type RemoteKey } from './remote-signer.ts';
import { type SigningService, SigningServiceError, serviceFromInput, withServiceErrorText } from './signing-service.ts';

const ADDRESS_KEY = 'parvela.signaturdienst';

/** The address is stored as plain text. Without storage it is typed again. */
function withStorage<Result>(use: () => Result): Result | undefined {
  try {
    return use();
  } catch {
    return undefined;
  }
}

/** The key, or the ids of all when the person has to choose. */
async function connect({ url, token, signal }: SigningService, chosen?: string): Promise<RemoteKey | string[]> {
  const known = serviceFromInput(url, token);
  const service = { ...known, signal };
  const ids = chosen === undefined ? await listCredentials(service) : [chosen];
  if (ids.length === 0)
    throw new SigningServiceError('Für dieses Zugangstoken hat der Dienst keinen Signaturschlüssel.');
  return ids.length > 1 ? ids.map(String) : { service: known, credential: await loadCredential(service, ids[0]) };
}

export function SigningServiceForm({ onClose }: { onClose: () => void }) {
  const [input, setInput] = useState(() => ({
    url: withStorage(() => localStorage.getItem(ADDRESS_KEY)) ?? '',
    token: '',
  }));
  const [keys, setKeys] = useState<{ ids: string[]; chosen: string }>();
  const run = useRun();

  // The keys belong to the address and the token they were listed with.
  const change = (part: Partial<typeof input>) => {
    setInput({ ...input, ...part });
    setKeys(undefined);
    run.cancel();
  };
  const submit = async (event: SubmitEvent) => {
    event.preventDefault();
    const found = await run.start(({ signal }) =>
      withServiceErrorText(() => connect({ ...input, signal }, keys?.chosen)),
    );
    if (Array.isArray(found)) setKeys({ ids: found, chosen: found[0] });
    else if (found) {
      withStorage(() => localStorage.setItem(ADDRESS_KEY, found.service.url));
      signingIdentityStore.getState().rememberRemote(found);
    }
  };

  return (
    <form onSubmit={submit} className="flex flex-col gap-4">
      <TextField
        label="Adresse des Signaturdienstes"
        placeholder="https://…/csc/v2"
        autoComplete="url"
        inputMode="url"
        spellCheck={false}
        value={input.url}
        onChange={({ target }) => change({ url: target.value })}
      />
      <TextField
        label="Zugangstoken"
        type="password"
        autoComplete="off"
        hint="Vom Vertrauensdienst; es bleibt nur bis zum Schließen von Parvela im Speicher."
        value={input.token}
        onChange={({ target }) => change({ token: target.value })}
      />
      {keys && (
        <SelectField
          label="Signaturschlüssel"
          value={keys.chosen}
          options={keys.ids.map((id) => ({ value: id, label: id }))}
          onChange={(chosen) => setKeys({ ...keys, chosen })}
        />
      )}
      <ErrorLine>{run.error}</ErrorLine>
      <FormActions
        label={run.busy ? 'Verbindet …' : keys ? 'Verwenden' : 'Verbinden'}
        disabled={run.busy}
        onCancel={onClose}
      />
    </form>
  );
}
