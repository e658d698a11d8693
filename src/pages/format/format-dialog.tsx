/** The frame of the small dialogs that change the format of pages. They close before their work begins. */

import { type FormEvent, type ReactNode, useId } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { Dialog } from '../../ui/controls/dialog.tsx';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';

export interface PagesDialogProps extends DocumentProps {
  /** Indices, never none. */
  pages: readonly number[];
  onClose: () => void;
}

interface FormatDialogProps {
  title: string;
  description: string;
  action: string;
  /** Absent while the fields don't allow it. */
  run?: () => unknown;
  onClose: () => void;
  children: ReactNode;
}

export function FormatDialog({ title, description, action, run, onClose, children }: FormatDialogProps) {
  const formId = useId();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onClose();
    run?.();
  };
  const footer = (
    <>
      <Button variant="ghost" onClick={onClose}>
        Abbrechen
      </Button>
      <Button variant="primary" type="submit" form={formId} disabled={!run}>
        {action}
      </Button>
    </>
  );
  return (
    <Dialog open onOpenChange={onClose} width="sm" title={title} description={description} footer={footer}>
      <form id={formId} onSubmit={submit} className="flex flex-col gap-4">
        {children}
      </form>
    </Dialog>
  );
}
