/** What the dialogs for page marks have in common: controls beside a live picture, and the way to be rid of old marks. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import type { ReactNode } from 'react';
import { removeMarks } from '../../../pdf/content/stamp-markers.ts';
import type { Loss } from '../../../ui/close-after-asking.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { FormDialog } from '../../../ui/controls/form-dialog.tsx';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { editDocument } from '../../../workspace/documents/edit-document.ts';
import { findMarks, type MarkChoice } from '../earlier-marks.ts';
import { StampPreview } from './stamp-preview.tsx';

export interface MarkDialogProps {
  doc: OpenDocument;
  onClose: () => void;
}

interface MarkDialogFrameProps extends MarkDialogProps {
  kind: MarkChoice;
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
  /** As in every form dialog. */
  loss?: Loss | false;
  /** Why the last try to confirm failed. */
  error?: string | null;
  children: ReactNode;
}

export function MarkDialogFrame({ doc, onClose, kind, count, ...props }: MarkDialogFrameProps) {
  const remove = () => {
    onClose();
    void editDocument(doc.id, props.removalLabel, (loaded) =>
      removeMarks(loaded, (index) => findMarks(loaded, index, kind)),
    );
  };
  return (
    <FormDialog
      width="lg"
      title={props.title}
      description={props.description}
      aside={
        count > 0 && (
          <Button variant="ghost" styleClass="text-danger!" onClick={remove}>
            Vorhandene entfernen
          </Button>
        )
      }
      submitLabel={props.confirmLabel}
      canSubmit={props.canConfirm}
      error={props.error}
      loss={props.loss}
      noValidate
      onSubmit={props.onConfirm}
      onClose={onClose}
    >
      <div className="flex flex-col gap-6 sm:flex-row">
        <div className="flex min-w-0 flex-1 flex-col gap-4">{props.children}</div>
        <div className="flex shrink-0 justify-center">
          <StampPreview
            doc={doc}
            page={props.previewPage}
            settings={JSON.stringify(props.options)}
            apply={props.apply}
          />
        </div>
      </div>
    </FormDialog>
  );
}
