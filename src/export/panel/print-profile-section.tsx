/** The print shop's colour profile for PDF/X: chosen once, then kept on this device. */

import { useState } from 'react';
import { type PrintProfile, readPrintProfile } from '../../checks/pdfx/print-profile.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { errorMessage } from '../../ui/error-message.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { storeGet, storePut } from '../../workspace/documents/device-store.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import { showExportErrors } from './export-run.ts';

/**
 * Another key would leave profiles that are already stored unfound.
 */
const PRINT_PROFILE_KEY = 'druckprofil';

interface ProfileChoice {
  profile?: PrintProfile;
  choose: () => Promise<void>;
}

/**
 * The store holds the bytes of the profile and not what was read from them, so they are read anew
 * each time. An empty store, a failing one and unreadable bytes all give undefined.
 */
async function storedProfile(): Promise<PrintProfile | undefined> {
  try {
    const bytes = await storeGet<Uint8Array>(PRINT_PROFILE_KEY);
    return bytes && readPrintProfile(bytes);
  } catch {
    // The person is asked for one when it is needed.
    return undefined;
  }
}

/**
 * A profile chosen in this panel goes before the stored one, so a new choice counts at once
 * without loading the store again.
 */
export function usePrintProfile(documentId: string, isNeeded: boolean): ProfileChoice {
  const [chosen, setChosen] = useState<PrintProfile>();
  // The device store is asked only when a profile is needed; until it has answered, there is no
  // value.
  const stored = useLoaded(() => (isNeeded ? storedProfile() : undefined), [isNeeded]);
  const choose = async () => {
    const [picked] = await pickFiles({ multiple: false, kinds: ['icc'] });
    // Closing the file picker without a choice leaves the profile and the shown errors as they
    // are.
    if (!picked) return;
    // Without messages this empties the errors, and it also clears the changes noted for the last
    // export.
    showExportErrors(documentId);
    try {
      // Reading comes before storing: a file that is no usable profile throws here and can't
      // replace the one that was kept.
      const profile = readPrintProfile(await readFileBytes(picked.file));
      // Without storage it lasts as long as the panel is open.
      await storePut(PRINT_PROFILE_KEY, profile.bytes).catch(() => {});
      setChosen(profile);
    } catch (error) {
      // The message appears where the errors of an export do, and the profile used so far stays.
      showExportErrors(documentId, errorMessage(error));
    }
  };
  return { profile: chosen ?? stored.value, choose };
}

/**
 * Holds no state of its own: it shows what `usePrintProfile` returns and hands its `choose` to the
 * button.
 */
export function PrintProfileSection({ profile, choose }: ProfileChoice) {
  const identifier = profile?.condition.identifier;
  return (
    <PanelSection title="Farbprofil der Druckerei">
      {profile ? (
        <p className="text-label font-semibold wrap-anywhere">
          {profile.description}
          <span className="block text-caption font-normal text-muted">
            {identifier === 'Custom' ? 'Eigene Druckbedingung' : `Druckbedingung ${identifier}`}, CMYK
          </span>
        </p>
      ) : (
        <Hint>
          Das CMYK-Profil (ICC) aus den Datenanforderungen der Druckerei, zum Beispiel PSO Coated v3. Es bleibt auf
          diesem Gerät.
        </Hint>
      )}
      <Button size="sm" onClick={choose}>
        {profile ? 'Anderes Profil wählen…' : 'Farbprofil wählen…'}
      </Button>
      <Hint>
        Ergänzt Druckbedingung, Endformat und PDF/X-4-Kennung. RGB bleibt farbverwaltet, die Druckerei rechnet es mit
        ihrem Profil um. Kommentare und Felder, die mitdrucken, werden Teil der Seite; Skripte und Anlagen werden
        entfernt. Schriften müssen eingebettet sein.
      </Hint>
    </PanelSection>
  );
}
