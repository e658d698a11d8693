/** The sidebar's list of the files that the document carries. */

import { Download, File, FolderOpen, Paperclip, Plus, Trash2 } from 'lucide-react';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { EntryRow } from '../../ui/controls/lists/entry-row.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { SidePanel } from '../../ui/controls/side-panel.tsx';
import { useLoaded } from '../../ui/use-loaded.ts';
import { showPanel } from '../../workspace/documents/document-store.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import {
  attachChosenFiles,
  isPdfName,
  openAttachment,
  removeAttachment,
  saveAttachment,
} from './attachment-commands.ts';
import { type Attachment, attachmentBytes, listAttachments } from './list-attachments.ts';

/**
 * Lists what the engine finds in the document and leaves the work to the commands. Nothing here
 * changes the list after attaching or removing: it is loaded again when the document comes with
 * another `proxy`.
 */
export function AttachmentsPanel({ doc }: DocumentProps) {
  const { proxy } = doc;
  const { value: attachments, loading, error } = useLoaded(() => listAttachments(proxy), [proxy], { keep: true });

  // Draws one entry for the virtual list. The bytes are fetched on a press, not while drawing, and
  // their promise is passed on as it is, so the command reports a failure. Removal goes by `id`,
  // because two files can share a filename, and is disabled while a list is loading or the
  // document is busy. Only names ending in .pdf get the button for opening.
  const row = ({ id, filename, description }: Attachment) => (
    <EntryRow icon={<File aria-hidden />} title={filename} detail={description}>
      {isPdfName(filename) && (
        <IconButton
          size="sm"
          label={`${filename} öffnen`}
          onClick={() => openAttachment(doc.id, filename, attachmentBytes(proxy, id))}
        >
          <FolderOpen aria-hidden />
        </IconButton>
      )}
      <IconButton
        size="sm"
        label={`${filename} speichern`}
        onClick={() => saveAttachment(filename, attachmentBytes(proxy, id))}
      >
        <Download aria-hidden />
      </IconButton>
      <IconButton
        size="sm"
        label={`${filename} entfernen`}
        disabled={loading || !!doc.busy}
        onClick={firstPress(() => removeAttachment(doc.id, id))}
      >
        <Trash2 aria-hidden />
      </IconButton>
    </EntryRow>
  );

  // The empty state needs a loaded list of length 0, so it doesn't flash up while `attachments` is
  // still undefined. The double negation before the list matters: a bare length of 0 would be
  // drawn as the digit.
  return (
    <SidePanel
      title="Anlagen"
      onClose={() => showPanel(doc.id, null)}
      actions={
        <IconButton size="sm" label="Datei anhängen" onClick={() => attachChosenFiles(doc.id)}>
          <Plus aria-hidden />
        </IconButton>
      }
    >
      {error && <ErrorLine styleClass="p-4">Die Anlagen dieses Dokuments lassen sich nicht lesen.</ErrorLine>}
      {attachments?.length === 0 && (
        <EmptyState icon={<Paperclip aria-hidden />} title="Keine Anlagen">
          Mit Plus hängst du Dateien an, etwa eine Tabelle mit den Zahlen. Eingebettete Dateien wie die XML einer
          E-Rechnung erscheinen ebenfalls hier.
        </EmptyState>
      )}
      {!!attachments?.length && (
        <div className="p-2">
          <VirtualList label="Anlagen" items={attachments} keyOf={({ id }) => id} rowHeight={34}>
            {row}
          </VirtualList>
        </div>
      )}
    </SidePanel>
  );
}
