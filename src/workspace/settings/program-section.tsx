/** What the desktop program adds to the settings: the program for PDF files, the print dialog's entry, and updates. */

import { type ReactNode, useEffect, useState } from 'react';
import type { DefaultAppStatus, DesktopBridge, ServiceStatus, UpdateState } from '../../preload/bridge.ts';
import { Button } from '../../ui/controls/button.tsx';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { desktopBridge } from '../files/desktop/desktop-bridge.ts';
import { SettingRow } from './settings-section.tsx';

/**
 * Looked up by `bridge.platform`. An entry without `action`, as for `darwin`, gives a row with its
 * hint and no button.
 */
const CHOOSE_DEFAULT: Record<string, { hint: string; action?: string }> = {
  win32: {
    hint: 'Parvela steht im Explorer unter „Öffnen mit“. Als Standard legt Windows es nur auf deinen Wunsch fest: in den Einstellungen unter „Standard-Apps“ bei „.pdf“ Parvela wählen.',
    action: 'Standard-Apps öffnen',
  },
  darwin: {
    hint: 'Parvela steht im Finder unter „Öffnen mit“. Als Standard: eine PDF-Datei auswählen, „Informationen“, unter „Öffnen mit“ Parvela wählen und „Alle ändern“.',
  },
};
/**
 * Used for each platform that has no entry above, such as `linux`.
 */
const CHOOSE_DEFAULT_ELSEWHERE = { hint: 'Parvela als Programm für PDF-Dateien festlegen.', action: 'Festlegen' };

/**
 * Shared by the phases in which a search can be started. `as const` keeps `run` the literal
 * `check`, which the type of the button demands.
 */
const CHECK = { label: 'Jetzt suchen', variant: 'ghost', run: 'check' } as const;

/**
 * `run` is the name of the method of `bridge.updates` that the button calls. A phase without a
 * button leaves nothing to press.
 */
interface UpdateRow {
  hint: string;
  button?: { label: string; variant?: 'ghost'; run: 'check' | 'install' };
}

/**
 * The rows of all phases are built on each call and one is picked, so `version` and `percent` need
 * defaults for phases that carry neither. The Record type makes a new phase fail to compile until
 * it has a row. A `percent` of 37.6 is shown as 38.
 */
function updateRow({ phase, version = '', percent = 0 }: UpdateState): UpdateRow {
  const rows: Record<UpdateState['phase'], UpdateRow> = {
    off: { hint: 'Updates kommen mit einer neuen Installationsdatei; diese Fassung sucht nicht selbst.' },
    idle: { hint: 'Parvela sucht regelmäßig nach einer neuen Fassung.', button: CHECK },
    checking: { hint: 'Es wird nach einer neuen Fassung gesucht …' },
    current: { hint: 'Parvela ist auf dem neuesten Stand.', button: CHECK },
    available: {
      hint: `Fassung ${version} ist da.`,
      button: { label: 'Laden und neu starten', run: 'install' },
    },
    downloading: { hint: `Fassung ${version} wird geladen: ${Math.round(percent)} %.` },
    ready: {
      hint: `Fassung ${version} ist geladen und kommt beim nächsten Start; deine Dokumente und Einstellungen bleiben.`,
      button: { label: 'Jetzt neu starten', run: 'install' },
    },
  };
  return rows[phase];
}

/** View hook: the answer to a question that the host gets once, until a later one is set. */
function useAnswer<Value>(ask: () => Promise<Value>): [Value | null, (value: Value) => void] {
  const first = useLoaded(() => ask(), []).value;
  const [later, setLater] = useState<Value>();
  // A value set later wins over the first answer; null means that there is no answer yet.
  return [later ?? first ?? null, setLater];
}

function DefaultProgramRow({ bridge }: { bridge: DesktopBridge }) {
  const [status, setStatus] = useAnswer<DefaultAppStatus>(bridge.defaults.status);
  const { hint, action } = CHOOSE_DEFAULT[bridge.platform] ?? CHOOSE_DEFAULT_ELSEWHERE;
  // Without an answer `status` is null and counts as not being the default, so the hint is shown
  // from the start, with its button where there is one.
  const isDefault = status?.isDefault === true;
  // The host answers with the new status, which replaces the first one. A failure is dropped on
  // purpose of the empty handler, and the row stays as it was.
  const choose = () => bridge.defaults.choose().then(setStatus, () => {});
  return (
    <SettingRow label="Programm für PDF-Dateien" hint={isDefault ? 'Parvela öffnet PDF-Dateien.' : hint}>
      {!isDefault && action && (
        <Button size="sm" onClick={choose}>
          {action}
        </Button>
      )}
    </SettingRow>
  );
}

function PrintDialogRow({ bridge }: { bridge: DesktopBridge }) {
  const [status, setStatus] = useAnswer<ServiceStatus>(bridge.pdfService.status);
  // Nothing is shown until the host has answered, nor where it doesn't support the entry, so the
  // row never flashes up and goes.
  if (!status?.supported) return null;
  const change = async () => {
    try {
      // Both calls resolve to the status after the change, which turns the button into its
      // opposite: with `installed` false it installs, and then offers the removal. If the call
      // throws, the old status stays and a message says why.
      const next = await (status.installed ? bridge.pdfService.remove() : bridge.pdfService.install());
      setStatus(next);
      // Only an installation is announced; after a removal the changed row is the sign.
      if (next.installed) notify.ok('„In Parvela öffnen“ steht jetzt im PDF-Menü jedes Druckdialogs.');
    } catch (error) {
      notify.error(errorMessage(error));
    }
  };
  return (
    <SettingRow
      label="Parvela im Druckdialog"
      hint={
        status.installed
          ? 'Eingerichtet: im Druckdialog jedes Programms unter „PDF“ → „In Parvela öffnen“.'
          : 'Aus jedem Programm über den Druckdialog ein PDF machen und gleich in Parvela bearbeiten.'
      }
    >
      <Button size="sm" onClick={change}>
        {status.installed ? 'Entfernen' : 'Einrichten'}
      </Button>
    </SettingRow>
  );
}

function UpdatesRow({ bridge }: { bridge: DesktopBridge }) {
  // Stands until the host reports its first state; `off` has no button, so nothing can be started
  // before that.
  const [state, setState] = useState<UpdateState>({ phase: 'off' });
  // `onState` returns the function that ends the subscription, and the arrow hands it to React as
  // the cleanup. With braces and no return, the listener would outlive the row.
  useEffect(() => bridge.updates.onState(setState), [bridge]);
  const { hint, button } = updateRow(state);
  return (
    <SettingRow label={`Updates · Fassung ${bridge.version}`} hint={hint}>
      {button && (
        <Button size="sm" variant={button.variant} onClick={() => bridge.updates[button.run]()}>
          {button.label}
        </Button>
      )}
    </SettingRow>
  );
}

function Block({ title, children }: { title: string; children: ReactNode }) {
  return (
    <div className="pt-4">
      <h4 className="text-label font-semibold text-muted">{title}</h4>
      <div className="flex flex-col divide-y divide-line">{children}</div>
    </div>
  );
}

export function ProgramSection() {
  // In a browser there is no bridge. Checked once here, so that the rows can rely on having one.
  if (!desktopBridge) return null;
  return (
    <Block title="Programm auf diesem Computer">
      <DefaultProgramRow bridge={desktopBridge} />
      <PrintDialogRow bridge={desktopBridge} />
      <UpdatesRow bridge={desktopBridge} />
    </Block>
  );
}
