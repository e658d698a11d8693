/** The part of the settings in which the trusted list is loaded and removed. */

import { useEffect, useState } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { formatDate, pluralCount } from '../../ui/formats.ts';
import { notify } from '../../ui/notify.ts';
import { readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles } from '../../workspace/files/pick-files.ts';
import type { TrustList } from './trust-list.ts';
import { trustListStore } from './trust-list-store.ts';

function describeList(list: TrustList | null): string {
  if (!list) {
    return 'Nicht geladen. Mit ihr zeigt Parvela, ob Signaturen und Zeitstempel qualifiziert nach eIDAS sind. Sie bleibt in diesem Browser.';
  }
  const services = pluralCount(list.services.length, 'Dienst', 'Dienste');
  // The entry for the EU isn't counted as a country: with entries for DE, FR and EU the text
  // speaks of two.
  const countries = pluralCount(list.lists.filter((entry) => entry?.territory !== 'EU').length, 'Land', 'Ländern');
  return `Stand ${formatDate(Date.parse(list.built), false)}: ${services} aus ${countries}, Signaturen der Listen geprüft. Damit zeigt Parvela, ob Signaturen und Zeitstempel qualifiziert nach eIDAS sind.`;
}

/**
 * Shows what the store holds and offers to replace or remove it. The list itself lives in
 * trustListStore; only the busy flag is kept here.
 */
export function TrustListSection() {
  const { status, store, bundled, init, importBytes, loadBundled, clear } = trustListStore();
  const [busy, setBusy] = useState(false);
  // React takes whatever an effect returns for its cleanup function, so void drops the result of
  // init.
  useEffect(() => void init(), [init]);

  // Both ways of loading run through here. The work must reject when it fails, as anything else is
  // reported as success. While it runs, busy locks all the buttons, so no second load or removal
  // can be started from them.
  const load = async (work: () => Promise<unknown>) => {
    setBusy(true);
    try {
      await work();
      notify.ok('EU-Vertrauensliste geladen.');
    } catch (error) {
      // Anything thrown that isn't an Error, or has an empty message, gets the general text.
      notify.error((error instanceof Error && error.message) || 'Die Vertrauensliste ließ sich nicht laden.');
    } finally {
      setBusy(false);
    }
  };
  const loadFromFile = async () => {
    const [picked] = await pickFiles({ multiple: false, kinds: ['trustlist'] });
    // Reading the file happens inside load, so a read error is reported too. With nothing picked,
    // no message appears.
    if (picked) await load(async () => importBytes(await readFileBytes(picked.file)));
  };

  return (
    <div className="flex flex-col gap-2.5 py-4">
      <div>
        <h4 className="text-label font-semibold">EU-Vertrauensliste</h4>
        <p aria-live="polite" className="mt-0.5 max-w-xl text-caption text-pretty text-muted">
          {status === 'unknown' || status === 'loading' ? 'Wird geladen …' : describeList(store)}
        </p>
      </div>
      <div className="flex flex-wrap gap-2">
        {bundled && (
          <Button size="sm" disabled={busy} onClick={() => load(loadBundled)}>
            {store ? 'Mitgelieferte Fassung laden' : 'Laden (etwa 3 MB)'}
          </Button>
        )}
        <Button size="sm" variant={bundled ? 'ghost' : 'secondary'} disabled={busy} onClick={loadFromFile}>
          Aus Datei laden
        </Button>
        {store && (
          <Button size="sm" variant="ghost" disabled={busy} onClick={clear}>
            Entfernen
          </Button>
        )}
      </div>
    </div>
  );
}
