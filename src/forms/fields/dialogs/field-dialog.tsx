/** What the dialogs about fields have in common: a form that Enter confirms, with its error and its two buttons. */

import { type ReactNode, useId } from 'react';
import { Button } from '../../../ui/controls/button.tsx';
import { Dialog, type DialogProps } from '../../../ui/controls/dialog.tsx';
import { ErrorLine } from '../../../ui/controls/error-line.tsx';

/**
 * The dialog has no open state of its own: it is open as long as it is rendered, so `onClose` has
 * to make the caller stop rendering it.
 */
interface FieldDialogProps extends Pick<DialogProps, 'title' | 'description' | 'width'> {
  /** The text of the confirming button. */
  action: string;
  disabled?: boolean;
  error?: string;
  onSubmit: () => void;
  onClose: () => void;
  children: ReactNode;
}

export function FieldDialog({ action, disabled, error, onSubmit, onClose, children, ...dialog }: FieldDialogProps) {
  // Ties the confirming button to the form. The button sits in the footer, outside the form
  // element, and without this id neither a click on it nor Enter would submit through it.
  const formId = useId();
  return (
    <Dialog
      {...dialog}
      open
      onOpenChange={onClose}
      footer={
        <>
          <ErrorLine styleClass="w-full">{error}</ErrorLine>
          <Button variant="ghost" onClick={onClose}>
            Abbrechen
          </Button>
          <Button variant="primary" type="submit" form={formId} disabled={disabled}>
            {action}
          </Button>
        </>
      }
    >
      <form
        id={formId}
        autoComplete="off"
        className="flex flex-col gap-4"
        onSubmit={(event) => {
          // Otherwise the browser would send the form itself and load the page anew.
          event.preventDefault();
          onSubmit();
        }}
      >
        {children}
      </form>
    </Dialog>
  );
}
