/** Earlier states of the document, from this session and from earlier saves, to compare, open and bring back. */

import { Columns2, ExternalLink, History, RotateCcw, Trash2 } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../../ui/controls/button.tsx';
import { Checkbox } from '../../../ui/controls/checkbox.tsx';
import { EmptyState } from '../../../ui/controls/empty-state.tsx';
import { firstPress } from '../../../ui/controls/first-press.ts';
import { Hint } from '../../../ui/controls/hint.tsx';
import { IconButton } from '../../../ui/controls/icon-button.tsx';
import { PanelSection } from '../../../ui/controls/panel-section.tsx';
import { SidePanel } from '../../../ui/controls/side-panel.tsx';
import { formatByteSize } from '../../../ui/formats.ts';
import { type OpenDocument, togglePanel } from '../../documents/document-store.ts';
import { savedVersions, sessionVersions, type VersionEntry } from '../../documents/versions/version-entries.ts';
import { listVersions, versionStore } from '../../documents/versions/version-store.ts';
import { settingsStore } from '../../settings/settings.ts';
import { compareWithVersion, openVersion, restoreVersion } from './version-commands.ts';

/**
 * The rows act on doc, while the entries may come from its undo history or from the saved
 * versions.
 */
interface VersionListProps {
  doc: OpenDocument;
  /**
   * The rows are keyed by `at`, so no two entries of one list may share it.
   */
  entries: readonly VersionEntry[];
  /** Only for versions that can be deleted. */
  onDelete?: (entry: VersionEntry) => void;
}

/**
 * Serves both sections of the panel: the session list passes no onDelete and so shows no bin. The
 * labels name the version through entry.what, since icon buttons in several rows would otherwise
 * sound alike to a screen reader. The clicks start the commands and don't wait for them.
 */
function VersionList({ doc, entries, onDelete }: VersionListProps) {
  return (
    <ul>
      {entries.map((entry) => (
        <li key={entry.at} className="border-line py-2.5 not-last:border-b">
          <p className="text-label font-semibold wrap-anywhere">{entry.title}</p>
          <div className="flex items-center">
            <p className="min-w-0 flex-1 text-caption text-muted">{entry.detail}</p>
            <IconButton
              size="sm"
              label={`Mit der Fassung ${entry.what} vergleichen`}
              onClick={() => void compareWithVersion(doc, entry)}
            >
              <Columns2 aria-hidden />
            </IconButton>
            <IconButton size="sm" label={`Fassung ${entry.what} öffnen`} onClick={() => void openVersion(doc, entry)}>
              <ExternalLink aria-hidden />
            </IconButton>
            <IconButton
              size="sm"
              label={`Fassung ${entry.what} wiederherstellen`}
              onClick={() => void restoreVersion(doc, entry)}
            >
              <RotateCcw aria-hidden />
            </IconButton>
            {onDelete && (
              <IconButton size="sm" label={`Fassung ${entry.what} löschen`} onClick={firstPress(() => onDelete(entry))}>
                <Trash2 aria-hidden />
              </IconButton>
            )}
          </div>
        </li>
      ))}
    </ul>
  );
}

/**
 * Saved versions go by file name and not by open document: loading, listing and deleting take
 * doc.name, so documents of the same name share this list. forget gets a time when one version is
 * to go, and just the name for the whole list.
 */
function SavedSection({ doc }: { doc: OpenDocument }) {
  const { name } = doc;
  const keepVersions = settingsStore((state) => state.keepVersions);
  // Subscribed to, so that the list is drawn again when the map is replaced.
  const byName = versionStore((state) => state.byName);
  // Taken without a subscription, because actions are called and not displayed.
  const { load, forget } = versionStore.getState();
  useEffect(() => {
    // Nothing is loaded while keeping is switched off; switching it on or a new name runs the
    // effect again.
    if (keepVersions) void load(name);
  }, [keepVersions, name, load]);

  // With keeping switched off the list is empty, which also takes away the button that deletes the
  // lot. The checkbox handler itself changes just the setting and doesn't call forget.
  const entries = keepVersions ? savedVersions(name, listVersions(byName, name)) : [];
  return (
    <PanelSection styleClass="gap-0!" title="Gespeicherte Fassungen">
      {keepVersions && entries.length === 0 && (
        <p className="py-2 text-caption text-muted">
          Beim nächsten Speichern legt Parvela hier die gespeicherte Fassung ab.
        </p>
      )}
      <VersionList doc={doc} entries={entries} onDelete={({ at }) => void forget(name, at)} />
      <div className="mt-3 flex flex-col items-start gap-2">
        <Checkbox
          checked={keepVersions}
          onChange={(checked) => settingsStore.getState().update({ keepVersions: checked })}
          hint="Bei jedem Speichern, bis zu 10 je Dateiname, nur in diesem Browser. Geschützte Dokumente bleiben außen vor."
        >
          Fassungen auf diesem Gerät aufbewahren
        </Checkbox>
        {entries.length > 0 && (
          <Button size="sm" variant="ghost" styleClass="max-w-full" onClick={() => void forget(name)}>
            {/* A long name gives way, not what the button does. */}
            <span className="flex min-w-0 whitespace-pre">
              {'Alle für '}
              <span className="truncate">{name}</span>
              {' löschen'}
            </span>
          </Button>
        )}
      </div>
    </PanelSection>
  );
}

/**
 * Shows the session's states above the saved ones. The current version gets a row of its own
 * without buttons, because the entries hold earlier states; with no earlier state the empty notice
 * replaces that row as well.
 */
export function VersionsPanel({ doc }: { doc: OpenDocument }) {
  // Worked out on each render from the undo history, so an edit or an undo shows up as soon as the
  // panel gets the new doc.
  const entries = sessionVersions(doc.name, doc.undo);
  return (
    <SidePanel title="Versionen" onClose={() => togglePanel(doc.id, null)}>
      <PanelSection styleClass="gap-0!" title="Diese Sitzung">
        {entries.length > 0 ? (
          <>
            <div className="border-b border-line py-2.5">
              <p className="text-label font-semibold">Aktuelle Fassung</p>
              <Hint>{formatByteSize(doc.bytes.length)}</Hint>
            </div>
            <VersionList doc={doc} entries={entries} />
          </>
        ) : (
          <EmptyState icon={<History aria-hidden />} title="Noch keine früheren Fassungen">
            Jede Änderung legt hier die Fassung davor ab, solange das Dokument geöffnet ist.
          </EmptyState>
        )}
      </PanelSection>
      <SavedSection doc={doc} />
    </SidePanel>
  );
}
