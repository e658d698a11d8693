/** What the dialogs for page marks have in common: controls beside a live picture, and the way to be rid of old marks. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { ReactNode } from 'react';
import { removeStamps, type StampKind } from '../../../pdf/content/stamp-markers.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { Dialog } from '../../../ui/controls/dialog.tsx';
import { ErrorLine } from '../../../ui/controls/error-line.tsx';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { editDocument } from '../../../workspace/documents/edit-document.ts';
import { StampPreview } from './stamp-preview.tsx';

export interface MarkDialogProps {
  doc: OpenDocument;
  onClose: () => void;
}

interface MarkDialogFrameProps extends MarkDialogProps {
  kind: StampKind;
  /** Pages that carry such marks already. */
  count: number;
  title: string;
  description: string;
  removalLabel: string;
  confirmLabel: string;
  canConfirm?: boolean;
  onConfirm: () => void;
  /** Counts from 0. */
  previewPage: number;
  /** What `apply` writes; a change of it makes a new picture. */
  options: object;
  apply: (doc: PDFDocument) => unknown;
  /** Why the last try to confirm failed. */
  error?: string | null;
  children: ReactNode;
}

export function MarkDialogFrame({ doc, onClose, kind, count, ...props }: MarkDialogFrameProps) {
  const remove = () => {
    onClose();
    void editDocument(doc.id, props.removalLabel, (loaded) => removeStamps(loaded, kind));
  };
  return (
    <Dialog
      open
      onOpenChange={onClose}
      width="lg"
      title={props.title}
      description={props.description}
      footer={
        <>
          {count > 0 && (
            <Button variant="ghost" styleClass="mr-auto text-danger!" onClick={remove}>
              Vorhandene entfernen
            </Button>
          )}
          <Button variant="ghost" onClick={onClose}>
            Abbrechen
          </Button>
          <Button variant="primary" disabled={props.canConfirm === false} onClick={props.onConfirm}>
            {props.confirmLabel}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-6 sm:flex-row">
        <div className="flex min-w-0 flex-1 flex-col gap-4">
          {props.children}
          <ErrorLine>{props.error}</ErrorLine>
        </div>
        <div className="flex shrink-0 justify-center">
          <StampPreview
            doc={doc}
            page={props.previewPage}
            settings={JSON.stringify(props.options)}
            apply={props.apply}
          />
        </div>
      </div>
    </Dialog>
  );
}
