/** A small dialog around a few fields: Enter in a one-line field confirms, and Strg+Enter anywhere. */

import { type KeyboardEvent, type ReactNode, useId } from 'react';
import { Button } from '../ui/controls/button.tsx';
import { Dialog } from '../ui/controls/dialog.tsx';

interface FormDialogProps {
  title: string;
  description?: string;
  submitLabel: string;
  canSubmit?: boolean;
  onSubmit: () => void;
  onClose: () => void;
  children: ReactNode;
}

export function submitOnControlEnter(event: KeyboardEvent<HTMLFormElement>): void {
  // metaKey is the Command key on a Mac.
  if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return;
  event.preventDefault();
  // Unlike submit(), this checks the fields and fires the submit event, so the form's onSubmit
  // handler runs.
  event.currentTarget.requestSubmit();
}

export function FormDialog({
  submitLabel,
  canSubmit = true,
  onSubmit,
  onClose,
  children,
  ...heading
}: FormDialogProps) {
  // The confirming button stands in the footer, outside the form element. Only this id, given to
  // both, makes it submit the form.
  const formId = useId();
  return (
    <Dialog
      {...heading}
      open
      onOpenChange={onClose}
      width="sm"
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            Abbrechen
          </Button>
          <Button variant="primary" type="submit" form={formId} disabled={!canSubmit}>
            {submitLabel}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        className="flex flex-col gap-4"
        onKeyDown={submitOnControlEnter}
        onSubmit={(event) => {
          // Keeps the browser from sending the form and loading a page.
          event.preventDefault();
          // Asked again here, because requestSubmit() isn't held back by the disabled button.
          if (canSubmit) onSubmit();
        }}
      >
        {children}
      </form>
    </Dialog>
  );
}
